/*
 * Implements the functions behind the suites and hands out their tables. Paths, styles and places
 * are translated on the way: y is flipped and RGB becomes inks, or the reverse. New art goes into
 * the document's layer tree at once, while the lists below remember what still needs finishing. A
 * compound path starts as a group that collects its paths, and finish_plugin_art turns it into one
 * shape after the message. Until then show_touched stays silent if anything was added on top.
 */
#include "Source/PluginHost/Suites.h"

#include "Platform/Basics/Text.h"
#include "Source/Dialogs/Progress.h"
#include "Source/Document/LayerTree.h"
#include "Source/Document/Outlines/Shape.h"
#include "Source/Document/Picture.h"
#include "Source/Document/Undo/UndoPool.h"
#include "Source/Document/Undo/UndoStep.h"
#include "Source/PluginHost/ExportSuite.h"
#include "Source/PluginHost/LayerSuite.h"
#include "Source/PluginHost/PluginBrushes.h"
#include "Source/PluginHost/PluginHost.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Shapes/ShapeEdit.h"

#include <algorithm>
#include <cstdlib>
#include <map>

namespace {

constexpr Fixed kOne = 1 << 16;
constexpr size_t kMostSegments = 8191;

// Of the running message.
std::vector<cruiser*> added_on_top;
std::vector<cruiser_group*> compounds;
// Filled by zelkNewArt. A null parent, or a group that this message did not make, reads as 0, so a
// group made there has depth 1 and one inside that has depth 2.
std::map<const cruiser*, int> group_depths;

// Its own inverse, so it serves both directions: in a document 600 high, 100.0 becomes 500.0 and
// 500.0 becomes 100.0. The product is 64 bits wide because a height of 32768 or more overflows 32
// bits in 16.16. Needs a current document.
Fixed Flipped(Fixed y) { return static_cast<Fixed>(int64_t{canvas::main_buffer->height} * kOne - y); }
AIFixedPoint ToPlugin(fixed_pair place) { return {place[0], Flipped(place[1])}; }
fixed_pair ToDocument(AIFixedPoint place) { return {place.x, Flipped(place.y)}; }

// Each ink is what its RGB level lacks of full light, and black stays 0. Level 51 gives 65536 -
// 13107 = 52429.
AIColor ToInks(uint32_t colour) {
    const auto ink = [&](int shift) { return kOne - static_cast<Fixed>(colour >> shift & 255) * kOne / 255; };
    return {.inks = {ink(16), ink(8), ink(0), 0}};
}

uint32_t ToRGB(const AIColor& colour) {
    // Black is taken from all three levels. The clamp catches ink and black that together exceed
    // 1, and half a unit is added to round: ink 52429 leaves light 13107, which comes back as
    // level 51.
    const auto level = [&](size_t ink) {
        const int64_t light = int64_t{kOne} - colour.inks[3] - (colour.grey ? 0 : colour.inks[ink]);
        return static_cast<uint32_t>((std::clamp<int64_t>(light, 0, kOne) * 255 + kOne / 2) / kOne);
    };
    return level(0) << 16 | level(1) << 8 | level(2);
}

// The document counts as a group, and so does a compound path until it is joined, which is why
// zelkNewArt can put paths into it. Null and other kinds of layer are unknown.
AIArtType zelkGetArtType(AIArtHandle art) {
    if (const shape* path = as_shape(art))
        return emptyqueue(&path->children) ? AIArtType::path : AIArtType::compoundPath;
    return art && (art->is_document || art->kind == CruiserKind::Group) ? AIArtType::group : AIArtType::unknown;
}

AIErr zelkNewArt(AIArtType type, AIArtHandle inside, AIArtHandle* art) {
    canvas* doc = canvas::main_buffer;
    if (!doc) return kAINoDocument;
    if (type == AIArtType::unknown) return kAINotImplemented;
    if (inside && zelkGetArtType(inside) != AIArtType::group) return kAIBadParameter;
    const int depth = group_depths[inside] + 1;
    // Paths are exempt from the limit, as they do not deepen the nesting of groups.
    if (type != AIArtType::path && depth > kDeepestGroup) return kAIBadParameter;
    cruiser* item = type == AIArtType::path ? static_cast<cruiser*>(make_shape(doc, nullptr, kPathShape, 1, 0))
                                            : make_empty_cruiser_group();
    if (!item) return kAINoMemory;
    if (shape* path = as_shape(item)) path->fill_opacity = path->stroke_opacity = UINT16_MAX; // not as the pen is set
    if (type != AIArtType::path) group_depths[item] = depth, name_this_layer(item);
    if (type == AIArtType::compoundPath) compounds.push_back(static_cast<cruiser_group*>(item));
    // Only art without a parent is listed; art inside a group is reached through that group.
    if (!inside) added_on_top.push_back(item);
    // The end of the queue is the top, since members are listed from the bottom up.
    insqueue((inside ? static_cast<cruiser_group*>(inside) : doc)->children.prev, item);
    *art = item;
    return 0;
}

void zelkDisposeArt(AIArtHandle art) {
    if (!art || art->is_document) return;
    // Each call unlinks the first child, so the loop ends when the group is empty.
    if (cruiser_group* group = as_container(art)) // nothing in it is joined later
        while (!emptyqueue(&group->children))
            zelkDisposeArt(static_cast<cruiser*>(group->children.next));
    // Both lists must forget the art before it is freed, or finish_plugin_art would use a dead
    // pointer.
    std::erase(added_on_top, art);
    std::erase(compounds, art);
    remqueue(art);
    dispose_cruiser(art);
}

// Gathers the members in a list of their own, so a caller such as join_compound can relink them
// while it walks through. Hidden layers and those of unknown type are left out of a group's list.
std::vector<AIArtHandle> zelkGetArtMembers(AIArtHandle art) {
    std::vector<AIArtHandle> members;
    if (shape* outline = as_shape(art))
        for_each_path(outline, [&](shape* path) { members.push_back(path); });
    else if (zelkGetArtType(art) == AIArtType::group)
        for (cruiser* member : listed<cruiser>(static_cast<cruiser_group*>(art)->children))
            if (zelkGetArtType(member) != AIArtType::unknown && !member->is_hidden()) members.push_back(member);
    return members;
}

// After the flip, top is the larger y. With a height of 600, a top of 100 and a bottom of 150
// become 500.0 and 450.0.
AIFixedRect zelkGetArtBounds(AIArtHandle art) {
    const Rect r = art->is_document ? canvas::main_buffer->whole() : art->bounds;
    return {r.left * kOne, Flipped(r.top * kOne), r.right * kOne, Flipped(r.bottom * kOne)};
}

AIErr zelkGetDocumentViewCenter(AIFixedPoint* centre) {
    const canvas* doc = canvas::main_buffer;
    if (!doc) return kAINoDocument;
    *centre = ToPlugin({doc->picture_centre[0], doc->picture_centre[1]});
    return 0;
}

std::vector<AIArtHandle> zelkGetMatchingArt() {
    std::vector<AIArtHandle> all;
    for_each_shape(canvas::main_buffer, [&](shape* item) { all.push_back(item); });
    return all;
}

AIPath zelkGetPath(AIArtHandle art) {
    const shape* item = as_shape(art);
    AIPath path{.closed = item && !item->is_open()};
    for (int i = 0; item && i < item->n_points; ++i) {
        // A point stores the incoming handle of the point after it, so a segment's own one is read
        // from the point before. The first point of an open path has none before it and uses its
        // anchor.
        const control_point &point = item->at(i), *before = item->before(i);
        path.segments.push_back({ToPlugin(point.point), ToPlugin(before ? before->next_in_wing : point.point),
                                 ToPlugin(point.out_wing), (point.flags & kPointCorner) != 0});
    }
    return path;
}

// Shows a path of the document before and after a plug-in changes it. New art is shown all at once, at the end.
void show_touched(shape* item) {
    if (!added_on_top.empty()) return;
    plugin_touched_art(item, true, true, false, true);
    plugin_touched_art(nullptr, false, false, true, true);
}

AIErr zelkSetPath(AIArtHandle art, const AIPath& path) {
    shape* item = as_shape(art);
    const size_t count = path.segments.size();
    if (!item || count == 0) return kAIBadParameter;
    if (count > kMostSegments) return kAITooManySegments;
    std::vector<control_point> points;
    for (size_t i = 0; i < count; ++i) {
        const AIPathSegment& segment = path.segments[i];
        // The reverse of zelkGetPath: each point takes the next segment's incoming handle. With 3
        // segments, point 2 takes that of segment 0. In an open path that last point has no curve
        // flag, as no curve leaves it.
        points.push_back({(path.closed || i + 1 < count ? kPointCurve : 0) | (segment.corner ? kPointCorner : 0),
                          ToDocument(segment.anchor), ToDocument(segment.out),
                          ToDocument(path.segments[(i + 1) % count].in)});
    }
    show_touched(item);
    item->set_flag(kPathOpen, !path.closed);
    if (!item->set_points(points)) return kAINoMemory;
    // The bounds are measured anew before the path is shown again, so that its new extent is
    // covered.
    shape_bounds(item);
    show_touched(item);
    return 0;
}

AIPathStyle zelkGetPathStyle(AIArtHandle art) {
    AIPathStyle style{.name = std::string(TextOf(art->name))};
    const shape* item = as_shape(art);
    if (!item) return style;
    style.fill_paint = item->is_filled(), style.stroke_paint = item->is_stroked();
    style.even_odd = item->is_even_odd();
    style.fill = ToInks(item->fill_color);
    style.stroke = {ToInks(item->stroke_color), item->stroke_width, item->miter_limit, item->cap(), item->join()};
    return style;
}

void zelkSetPathStyle(AIArtHandle art, const AIPathStyle& style) {
    // One byte of the name is left for the length that a Pascal string starts with.
    if (!style.name.empty()) SetPascal(art->name, style.name.substr(0, sizeof art->name - 1));
    shape* item = as_shape(art);
    if (!item) return;
    show_touched(item);
    item->set_flag(kCruiserFilled, style.fill_paint), item->set_flag(kCruiserStroked, style.stroke_paint);
    item->set_flag(kPathEvenOdd, style.even_odd);
    item->fill_color = ToRGB(style.fill), item->stroke_color = ToRGB(style.stroke.color);
    item->stroke_width = style.stroke.width, item->miter_limit = style.stroke.miter_limit;
    // Join sits in the upper four bits and cap in the lower: join 1 with cap 2 gives 0x12.
    item->cap_join = static_cast<uint8_t>(style.stroke.join << 4 | style.stroke.cap);
    shape_bounds(item);
    show_touched(item);
}

void zelkUpdateProgress(size_t done, size_t total) {
    if (total > 0) wk_fraction(static_cast<double>(done) / static_cast<double>(total), false);
}

// The first path takes the others as its holes, and the place of their group. A group with other things in it stays.
void join_compound(cruiser_group* group) {
    const std::vector<AIArtHandle> members = zelkGetArtMembers(group);
    // An empty group stays a group too. A nested compound passes the test, because it has already
    // become a shape.
    if (members.empty() || !std::ranges::all_of(members, as_shape)) return;
    shape* outline = as_shape(members.front());
    for (cruiser* member : members) {
        remqueue(member);
        // The first member leaves the group first and takes its place among the layers. The others
        // then join the end of its children and keep their order.
        insqueue(member == outline ? group : outline->children.prev, member);
    }
    // With this rule, a hole lying inside the outline stays open whichever way it was drawn.
    outline->set_flag(kPathEvenOdd, true);
    shape_bounds(outline);
    // Keeps the list of added art pointing at a living item, as the group is freed below.
    std::ranges::replace(added_on_top, static_cast<cruiser*>(group), static_cast<cruiser*>(outline));
    remqueue(group);
    dispose_cruiser(group);
}

// Inner groups come first, because the rectangle of an outer one depends on theirs.
void measure_groups(cruiser* art) {
    if (zelkGetArtType(art) != AIArtType::group) return;
    std::ranges::for_each(zelkGetArtMembers(art), measure_groups);
    compute_group_rect(static_cast<cruiser_group*>(art));
}

constexpr AIArtSuite kArt{zelkNewArt, zelkDisposeArt, zelkGetArtType, zelkGetArtMembers, zelkGetArtBounds};
constexpr AIBlockSuite kBlock{
    [](size_t size, void** block) { return (*block = std::calloc(1, size)) ? 0 : kAINoMemory; }};
constexpr AIDocumentViewSuite kView{zelkGetDocumentViewCenter};
constexpr AIExportSuite kExport;
constexpr AIFileFormatSuite kFileFormat{zelkAddFileFormat};
constexpr AIFilterSuite kFilter{zelkAddFilter};
constexpr AIGroupSuite kGroup{[](AIArtHandle) { return false; }, [](AIArtHandle, bool) {}};
// Handing out the document as art is why other functions here check is_document.
constexpr AILayerSuite kLayer{[]() -> AIArtHandle { return canvas::main_buffer; }};
constexpr AIMatchingArtSuite kMatchingArt{zelkGetMatchingArt};
constexpr AIPathSuite kPath{zelkGetPath, zelkSetPath};
constexpr AIPathStyleSuite kPathStyle{zelkGetPathStyle, zelkSetPathStyle};
constexpr AIUserSuite kUser{zelkUpdateProgress, test_abort};

// The tables are untyped, so a name and version must stand beside the table whose struct the
// plug-in expects.
const struct {
    std::string_view name;
    int32_t version;
    const void* table;
} kSuites[] = {
    {"AI Art Suite", 2, &kArt},
    {"AI Block Suite", 2, &kBlock},
    {"AI Brush Suite", 1, &brush_suite()},
    {"AI Document View Suite", 2, &kView},
    {"AI Export Suite", 1, &kExport},
    {"AI File Format Suite", 4, &kFileFormat},
    {"AI Filter Suite", 1, &kFilter},
    {"AI Floater Suite", 1, &kFloaterSuite},
    {"AI Group Suite", 2, &kGroup},
    {"AI Layer Suite", 4, &kLayer},
    {"AI Matching Art Suite", 2, &kMatchingArt},
    {"AI Path Suite", 2, &kPath},
    {"AI Path Style Suite", 2, &kPathStyle},
    {"AI User Suite", 2, &kUser},
};

} // namespace

AIErr zelkAcquireSuite(std::string_view name, int32_t version, const void** suite) {
    *suite = nullptr;
    // The version must match exactly: asking for version 3 of the art suite yields kAINoSuite,
    // though version 2 is served.
    for (const auto& served : kSuites)
        if (served.name == name && served.version == version) *suite = served.table;
    return *suite ? 0 : kAINoSuite;
}

void finish_plugin_art() {
    // Runs from the newest back. A compound inside another was made after it, so it is already a
    // path when the outer one is joined.
    for (; !compounds.empty(); compounds.pop_back())
        join_compound(compounds.back());
    // The keys are addresses, which later art may be given again.
    group_depths.clear();
    canvas* doc = canvas::main_buffer;
    // The list is emptied before the loop starts, so changes to paths are shown singly again from
    // here on.
    for (cruiser* item : std::exchange(added_on_top, {})) {
        measure_groups(item);
        // The step is given the item it inserted. Without a step the item still stays and is
        // shown.
        if (init_other_undo(doc, kUndoLayerInserted, token_paste, false)) newest_undo_step(doc)->position = item;
        done_with_undo();
        doc->dirty = true;
        doc->Invalidate();
        layers_changed();
    }
}
