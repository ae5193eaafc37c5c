/*
 * Builds groups of in-between shapes for neighbouring selected items, from a command or a played
 * script. tweenproc checks the selection with legality, then hands neighbouring pairs to tween,
 * which works on duplicates and leaves the originals as they are. There the two copies are first
 * made to agree in paint and, when points are matched by length, in direction, starting place and
 * number of points. After that a step is a number-by-number mix of matching fields. for_each_pair
 * carries checking, preparing and mixing alike through nested groups and compound paths.
 */
#include "Platform/Basics/Rounding.h"
#include "RIPLib/Source/BrushEngine/EngineMath.h"
#include "Source/CanvasOps/Layers/FloatingLayers.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Document/LayerTree.h"
#include "Source/Document/Undo/UndoItems.h"
#include "Source/Document/Undo/UndoStep.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/DocumentView/Redraw.h"
#include "Source/Scripting/TokenFields.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Shapes/PointEditing.h"
#include "Source/Shapes/ShapeCommands.h"
#include "Source/Shapes/ShapeEdit.h"

namespace {

constexpr Fixed kFine = kFixedOne / 16;
constexpr Fixed kNearEnd = 256; // of a segment

constexpr token_field kFields[] = {
    {"perspective", kFloatField, offsetof(blend_options, perspective), 0.01, 100, {352}, false, "%8.5f"},
    {"count", kShortField, offsetof(blend_options, count), 1, 100, {353}},
    {"ramp_kind", kShortField, offsetof(blend_options, ramp_kind), 1, 4, {354}},
    {"color_space", kShortField, offsetof(blend_options, color_space), 1, 3, {355}},
    {"arc_length", kShortField, offsetof(blend_options, arc_length), 0, 1, {356}},
    {"align_starts", kShortField, offsetof(blend_options, align_starts), 0, 1, {357}},
};

queue& parts_of(cruiser* item) {
    return as_shape(item) ? as_shape(item)->children : static_cast<cruiser_group*>(item)->children;
}

// Visits the paths of two items side by side; false when they are not built alike, or the visitor says so.
bool for_each_pair(cruiser* a, cruiser* b, const std::function<bool(shape*, shape*)>& visit) {
    if (a->kind != b->kind || (a->kind != CruiserKind::Group && !as_shape(a))) return false;
    if (countqueue(&parts_of(a)) != countqueue(&parts_of(b)) || (as_shape(a) && !visit(as_shape(a), as_shape(b))))
        return false;
    queue* other = &parts_of(b);
    // Equal counts, checked above, let the second list be followed by bare next links: the first
    // move leaves the list head for its first part.
    for (cruiser* part : listed<cruiser>(parts_of(a)))
        if (!for_each_pair(part, static_cast<cruiser*>(other = other->next), visit)) return false;
    return true;
}

bool is_level_line(const shape* path, int index) {
    const bezier b = segment_between(path->at(index), path->at(index + 1));
    return is_straight(b) && b[0][1] == b[3][1];
}

// Makes a closed path start at its lowest place, or in the middle of a level edge there.
void orient_top(shape* path) {
    if (path->is_open() || path->n_points == 0) return;
    int index = 0;
    curve_point lowest{path->at(0).point, 0};
    for (int i = 0; i < path->n_points; ++i)
        for (const curve_point& p : bezeval(segment_between(path->at(i), path->at(i + 1)), kFine))
            if (p.at[1] > lowest.at[1]) lowest = p, index = i;
    for (const int edge : {0, path->n_points - 1})
        if (lowest.t == 0 && is_level_line(path, edge)) index = edge, lowest.t = kFixedOne / 2;
    // t is the parameter within segment index. Near 1, the next point becomes the start; near 0,
    // the point at index does; in between, a new point is added there, which then has number index
    // + 1. If add_point fails, the start falls back to the point at index.
    if (lowest.t > kFixedOne - kNearEnd || (lowest.t > kNearEnd && add_point(path, index, lowest.t))) ++index;
    std::ranges::rotate(path->points(), path->points().begin() + index);
    path->repeat_first();
}

// Where the segments end, as parts of the whole length; even parts when there is no length.
std::vector<double> segment_ends(const shape* path) {
    // An open path has no segment after its last point, so it gives one end fewer than it has
    // points. For a closed square with sides of 10, the running totals 10, 20, 30, 40 become 0.25,
    // 0.5, 0.75, 1.
    std::vector<double> ends;
    double total = 0;
    for (int i = 0; i < path->n_points && path->after(i); ++i) {
        fixed_pair last = path->at(i).point;
        for (const curve_point& p : bezeval(segment_between(path->at(i), *path->after(i)), kFine))
            total += GetDistance(std::exchange(last, p.at), p.at);
        ends.push_back(total);
    }
    for (size_t i = 0; i < ends.size(); ++i)
        ends[i] = total > 0 ? ends[i] / total : (i + 1.0) / static_cast<double>(ends.size());
    return ends;
}

// Gives each path the points that the other has, at the same part of its length.
bool equalize(shape* a, shape* b) {
    constexpr double kSamePlace = 0.01;
    struct cursor {
        shape* path;
        std::vector<double> ends;
        size_t segment = 0;
        double start = 0;
        bool more() const { return segment + 1 < ends.size(); }
        double end() const { return ends[segment]; }
        void advance() { start = ends[segment++]; }
    } one{a, segment_ends(a)}, other{b, segment_ends(b)};
    if (one.ends.empty() || other.ends.empty()) return a->n_points == b->n_points;
    // After a round both paths have a matching point at index + 1, found or inserted, so one index
    // serves both. With ends 0.5, 1 against 0.25, 1 the first path gets a point halfway along its
    // segment 0; then the second gets one at (0.5 - 0.25) / (1 - 0.25) = 1/3 of its segment 1, and
    // both have grown by one point.
    for (int index = 0; one.more() || other.more(); ++index) {
        if (one.more() && other.more() && std::abs(one.end() - other.end()) <= kSamePlace) {
            one.advance(), other.advance();
            continue;
        }
        // The last ends are both the whole length and need no matching, so a path that stands on
        // its last segment can't be the early one.
        const bool one_first = one.more() && (!other.more() || other.end() > one.end());
        cursor &early = one_first ? one : other, &late = one_first ? other : one;
        const double part = (early.end() - late.start) / (late.end() - late.start);
        if (!add_point(late.path, index, std::clamp(RoundHalfUp(part * kFixedOne), kNearEnd, kFixedOne))) return false;
        late.start = early.end();
        early.advance();
    }
    return true;
}

// What only the other one paints fades in from nothing.
void share_paint(shape* item, const shape* other) {
    // An unfilled shape blended with a red one takes red at opacity 0, so its steps change in
    // opacity without drifting in colour. tween calls this both ways round, as either side may
    // lack a paint.
    if (!item->is_stroked() && other->is_stroked()) item->stroke_width = 0, item->stroke_color = other->stroke_color;
    if (!item->is_filled() && other->is_filled()) item->fill_opacity = 0, item->fill_color = other->fill_color;
    item->flags |= other->flags & (kCruiserStroked | kCruiserFilled);
}

Fixed tween_fraction(double f, const blend_options& options) {
    // Bends the way between 0 and 1 but keeps both ends: a perspective of 4 turns 0.5 into log 2.5
    // / log 4, about 0.66. At 1 the divisor would be 0, so the fraction is then left alone.
    if (const double x = options.perspective; x != 1 && x > 0) f = std::log(f * (x - 1) + 1) / std::log(x);
    if (options.ramp_kind == blend_options::kEaseIn) f = f * f;
    if (options.ramp_kind == blend_options::kEaseOut) f = 1 - (1 - f) * (1 - f);
    if (options.ramp_kind == blend_options::kEaseInAndOut) f = f * f * (3 - 2 * f);
    return RoundHalfUp(f * kFixedOne);
}

uint32_t tween_color(uint32_t from, uint32_t to, Fixed t, int16_t space) {
    const bool by_hue = space != blend_options::kRgb;
    if (by_hue) from = rgb2hsv(from) >> 8, to = rgb2hsv(to) >> 8;
    uint32_t mixed = 0;
    for (const int shift : {0, 8, 16}) {
        const int start = from >> shift & 0xFF;
        int way = static_cast<int>(to >> shift & 0xFF) - start;
        // The hue is a circle of 256 steps. Rising from 200 to 20 gives -180 + 256 = 76, and at
        // nine tenths of the way 200 + 68 = 268, which the mask below brings back to 12.
        if (shift == 16 && space == blend_options::kHueRising && way < 0) way += 256;
        if (shift == 16 && space == blend_options::kHueFalling && way > 0) way -= 256;
        mixed |= static_cast<uint32_t>((start + ((way * t + 0x8000) >> 16)) & 0xFF) << shift;
    }
    return by_hue ? hsv2rgb(mixed << 8) & 0xFFFFFF : mixed;
}

Fixed mix(Fixed from, Fixed to, Fixed part) {
    // Equal ends are returned as they are, so that the rounding of two products can't shift a
    // value that should stand still.
    return from == to ? from : ZFixMul(from, kFixedOne - part) + ZFixMul(to, part);
}

// Sizes follow the ramp r, colours the even part t.
void tween_path(shape* step, const shape* to, Fixed r, Fixed t, int16_t space) {
    for (const auto colour : {&shape::fill_color, &shape::stroke_color})
        step->*colour = tween_color(step->*colour, to->*colour, t, space);
    for (const auto opacity : {&shape::fill_opacity, &shape::stroke_opacity})
        step->*opacity = static_cast<uint16_t>(mix(step->*opacity, to->*opacity, t));
    step->stroke_width = mix(step->stroke_width, to->stroke_width, r);
    // The index runs over the points of step and reads the other path at the same number, so equal
    // counts are a precondition. Either equalize or the strict form of legality has provided them.
    for (int i = 0; i < step->n_points; ++i)
        for (const auto place : {&control_point::point, &control_point::out_wing, &control_point::next_in_wing})
            for (const int axis : {0, 1})
                (step->at(i).*place)[axis] = mix((step->at(i).*place)[axis], (to->at(i).*place)[axis], r);
    step->repeat_first();
}

std::unique_ptr<cruiser_group> tween(cruiser* back, cruiser* front, const blend_options& options) {
    const std::unique_ptr<cruiser> a(duplicate_cruiser(back, nullptr)), b(duplicate_cruiser(front, nullptr));
    const auto prepare = [&](shape* from, shape* to) {
        share_paint(from, to), share_paint(to, from);
        if (!options.arc_length) return true;
        // Paths that run against each other would turn inside out on the way.
        if (!from->is_open() && boundary_orientation(from) != boundary_orientation(to)) reverse_boundary(to);
        if (options.align_starts) orient_top(from), orient_top(to);
        return equalize(from, to);
    };
    std::unique_ptr<cruiser_group> group(make_empty_cruiser_group());
    if (!a || !b || !group || !for_each_pair(a.get(), b.get(), prepare)) return nullptr;
    for (int i = 1; i <= options.count; ++i) {
        cruiser* step = duplicate_cruiser(a.get(), nullptr);
        if (!step) return nullptr;
        insqueue(group->children.prev, step);
        step->selected = false;
        // Three steps lie at 1/4, 1/2 and 3/4; 0 and 1 are the two originals, which aren't made
        // again.
        const double f = i / (options.count + 1.0);
        for_each_pair(step, b.get(), [&](shape* path, shape* to) {
            return tween_path(path, to, tween_fraction(f, options), RoundHalfUp(f * kFixedOne), options.color_space),
                   true;
        });
    }
    for_each_shape(group.get(), [](shape* item) { orient_shape(item, kPathClockwise), shape_bounds(item); });
    compute_group_rect(group.get());
    set_numbered_name(group.get(), 7, canvas::main_buffer, kBlendCounter);
    return group;
}

int legality(bool same_points) {
    const std::vector<cruiser*> items = selected_items();
    if (items.size() < 2) return 1;
    const auto depth = [](cruiser* item) {
        int levels = 0;
        while (item && item != canvas::main_buffer)
            item = find_tightest_enclosing_group(canvas::main_buffer, item), ++levels;
        return levels;
    };
    const auto similar = [&](shape* a, shape* b) {
        // The comparison with is_open() asks for at least one point on closed paths and two on
        // open ones, so that there is a segment for equalize to cut.
        const bool matchable = !same_points && std::min(a->n_points, b->n_points) > a->is_open();
        return a->is_open() == b->is_open() && (matchable || a->n_points == b->n_points);
    };
    for (size_t i = 1; i < items.size(); ++i)
        if (depth(items[i - 1]) != depth(items[i]) || depth(items[i]) + group_levels(items[i]) > kDeepestGroup ||
            !for_each_pair(items[i - 1], items[i], similar))
            return 2;
    return 0;
}

} // namespace

int tween_legal(const UmbrEditArea* area) { return area ? legality(false) : 1; }

bool tweenproc(const blend_options& chosen) {
    if (legality(false) != 0) return false;
    blend_options options = chosen;
    if (legality(true) != 0) options.arc_length = true; // unequal numbers of points can only be matched
    const std::vector<cruiser*> items = selected_items();
    begin_item_edit(token_tween);
    bool made = true;
    // Runs from the last pair to the first. When a pair fails, the groups already inserted for
    // later pairs stay in the document together with their undo entries.
    for (size_t i = items.size() - 1; made && i > 0; --i) {
        cruiser_group* steps = tween(items[i - 1], items[i], options).release();
        if (!(made = steps)) break;
        insqueue(items[i]->prev, steps);
        add_undo_insert(steps, nullptr);
        steps->selected = true;
        for_each_shape(steps, inval_shape_with_wings);
        inval_layer_choice(canvas::main_buffer, steps);
    }
    if (!made) stop_alert(kNoMemoryMessage);
    layers_changed();
    rec_fields(token_tween, kFields, &options);
    return made;
}

bool proc_tween(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool alternate) {
    blend_options options;
    if (!handle_fields(token_tween, kFields, &options, mode, channel, header, cursor, alternate)) return false;
    options.count = std::clamp<int16_t>(options.count, 1, 100);
    if (mode == kPlayMode) tweenproc(options);
    return true;
}
