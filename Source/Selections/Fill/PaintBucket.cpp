#include "Source/Selections/Fill/PaintBucket.h"

#include "Platform/Drawing/QuickDraw.h"
#include "RIPLib/Source/BrushEngine/CanvasVectors.h"
#include "RIPLib/Source/BrushEngine/EngineMath.h"
#include "Source/Colour/ColourState.h"
#include "Source/Document/Compositing/Span.h"
#include "Source/Document/PictureCreation.h"
#include "Source/Document/Undo/UndoStep.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/DocumentView/Redraw.h"
#include "Source/PluginHost/PluginLayers.h"
#include "Source/Scripting/Playback.h"
#include "Source/Scripting/TokenFields.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Selections/Fill/Region.h"
#include "Source/Selections/SelectionState.h"
#include "Source/Shell/Cursors.h"
#include "Source/Shell/MenuBar.h"
#include "Source/Shell/Preferences.h"

namespace {

constexpr int kTolerance = 32;
constexpr int16_t kFill = token_umbrane3_paintbucket_down;

struct Target {
    canvas* doc = nullptr;
    layer* item = nullptr; // null: the document itself

    picture& pixels() const { return item ? *item : static_cast<picture&>(*doc); }
    Point own(Point p) const {
        return item ? Point{static_cast<int16_t>(p.v - item->offset_v), static_cast<int16_t>(p.h - item->offset_h)} : p;
    }
};

std::optional<Target> CurrentTarget(canvas* doc) {
    if (!doc) return {};
    if (!is_floating(doc)) return Target{doc, nullptr};
    cruiser* item = doc->current_layer;
    const bool plain = item->kind == CruiserKind::Layer;
    if (item->kind == CruiserKind::Group || (!plain && !commit_to_floater_dialog(item))) return {};
    return Target{doc, static_cast<layer*>(doc->current_layer)};
}

// What the paint does to the transparency of a layer.
enum class Paint : int8_t { keeps, covers, goes_behind };

uint32_t Painted(uint32_t old, uint32_t color, int amount, Paint way) {
    constexpr int kWhole = 255;
    if (way == Paint::goes_behind) return mix_colors(old, color, static_cast<uint16_t>((old >> 24) * 257)) & 0xFFFFFF;
    if (amount == kWhole) return color;
    if (way == Paint::keeps) return mix_colors(old, color, static_cast<uint16_t>(amount * 257));
    uint8_t t, channels[3];
    if (!trans_mask_load(old, static_cast<uint32_t>(amount), t, channels[0], channels[1], channels[2])) return old;
    for (int i = 0; i < 3; ++i) {
        const int from = channels[i], to = static_cast<int>(color >> (16 - 8 * i) & 0xFF);
        channels[i] = static_cast<uint8_t>(from + (to - from) * amount / kWhole);
    }
    trans_mask_store(&old, t, channels[0], channels[1], channels[2]);
    return old;
}

// The shape is in the document's coordinates.
void PaintShape(const Target& target, Coverage& shape, Paint way, int16_t command = kFill) {
    const Rect& r = shape.bounds;
    const int width = RectWidthOf(r);
    if (target.item)
        save_floating_for_undo(target.doc, target.item, &r, command);
    else
        save_for_undo(target.doc, &r, command);
    std::vector<uint32_t> row(static_cast<size_t>(width));
    picture_database& plane = target.pixels().color_plane;
    for (int16_t y = r.top; y < r.bottom; ++y) {
        const Point start = target.own({y, r.left});
        read_span(plane, {false, start.v, start.h, width}, row.data());
        const uint8_t* amount = shape.row(y);
        for (size_t x = 0; x < row.size(); ++x)
            if (amount[x]) row[x] = Painted(row[x], fore_rgb_color, amount[x], way);
        if (way == Paint::keeps)
            plane->pb_put_nomask(start.v, start.h, width, row.data());
        else
            plane->pb_put(start.v, start.h, width, row.data());
    }
    done_with_undo();
    if (target.item && way != Paint::keeps) recompute_mask_bounds(target.item, false);
    inval_picture_rect(target.doc, &r);
    target.doc->dirty = true;
    menu_update();
}

// The selection, or all but it.
Coverage Selected(canvas* doc, bool outside) {
    Coverage found{outside ? doc->bounds : doc->selection_bounds, {}};
    if (!SectRect(&found.bounds, &doc->bounds, &found.bounds)) return {};
    const Rect& r = found.bounds;
    std::vector<uint32_t> row(static_cast<size_t>(RectWidthOf(r)));
    for (int y = r.top; y < r.bottom; ++y) {
        doc->color_plane->pb_get(y, r.left, RectWidthOf(r), row.data());
        for (const uint32_t p : row)
            found.bytes.push_back(static_cast<uint8_t>(outside ? p >> 24 : 255 - (p >> 24)));
    }
    return found;
}

// Fills around a place of the document, within a rectangle of it.
void Fill(const Target& target, Point click, Rect limit) {
    const WaitCursor wait;
    canvas* doc = target.doc;
    click = {std::clamp<int16_t>(click.v, 0, static_cast<int16_t>(doc->height - 1)),
             std::clamp<int16_t>(click.h, 0, static_cast<int16_t>(doc->width - 1))};
    const bool may_cover = target.item && !get_prefs_preserve_transparency();
    if (is_selection(doc, nullptr)) {
        uint32_t pixel = 0;
        doc->color_plane->pb_get(click.v, click.h, 1, &pixel);
        Coverage selected = Selected(doc, pixel >> 24 > 127);
        if (!selected.empty()) PaintShape(target, selected, may_cover ? Paint::covers : Paint::keeps);
        return;
    }
    picture& source = target.pixels();
    const Rect page = doc->bounds, own = source.whole();
    const Point origin = target.own({0, 0}), seed = target.own(click);
    if (!SectRect(&limit, &page, &limit)) return;
    OffsetRect(&limit, origin.h, origin.v);
    if (!SectRect(&limit, &own, &limit) || !PtInRect(seed, &limit)) return;
    const bool clear = may_cover && is_clear_at(source, seed);
    Coverage region = find_region(source, seed, limit, kTolerance);
    OffsetRect(&region.bounds, static_cast<int16_t>(-origin.h), static_cast<int16_t>(-origin.v));
    PaintShape(target, region, clear ? Paint::goes_behind : Paint::keeps);
}

constexpr token_field kClick[] = {
    {"x", kShortField, offsetof(Point, h), -32767, 32767},
    {"y", kShortField, offsetof(Point, v), -32767, 32767},
};

void FillAndRecord(const Target& target, Point click, const Rect& limit) {
    Fill(target, click, limit);
    const Point own = target.own(click);
    rec_fields(kFill, kClick, &own);
}

// The drag that limits a fill to a rectangle around its click.
struct {
    Target target;
    Point from;
    Rect frame; // in the window, drawn while it is not empty
} drag;

void XorFrame(const DocEvent& e) {
    if (EmptyRect(&drag.frame)) return;
    const DrawingOverPicture drawing(*e.area);
    PenMode(patXor);
    FrameRect(&drag.frame);
}

Point InPicture(const DocEvent& e, Point local) {
    Point p;
    e.area->window_point_to_picture_point(local, &p);
    return p;
}

} // namespace

bool bucket_down(const DocEvent& e) {
    const std::optional<Target> target = CurrentTarget(e.canvas);
    if (!target) return false;
    if (is_selection(e.canvas, nullptr)) {
        FillAndRecord(*target, InPicture(e, e.localPoint), e.canvas->bounds);
        return false;
    }
    drag = {*target, e.localPoint, {}};
    return true;
}

void bucket_move(const DocEvent& e) {
    XorFrame(e);
    const Point from = drag.from, now = e.localPoint;
    Pt2Rect(now, {static_cast<int16_t>(2 * from.v - now.v), static_cast<int16_t>(2 * from.h - now.h)}, &drag.frame);
    XorFrame(e);
}

void bucket_up(const DocEvent& e) {
    constexpr int kSmallest = 16;
    XorFrame(e);
    const Rect& frame = drag.frame;
    Rect limit = e.canvas->bounds;
    if (RectWidthOf(frame) >= kSmallest || RectHeightOf(frame) >= kSmallest)
        Pt2Rect(InPicture(e, {frame.top, frame.left}), InPicture(e, {frame.bottom, frame.right}), &limit);
    if (drag.target.doc == e.canvas) FillAndRecord(drag.target, InPicture(e, drag.from), limit);
    drag = {};
}

bool fill_selected(double opacity, int16_t command) {
    const std::optional<Target> target = CurrentTarget(canvas::main_buffer);
    if (!target || (target->item && target->item->flags & kCruiserLocked)) return false;
    const WaitCursor wait;
    canvas* doc = target->doc;
    Coverage shape;
    if (is_selection(doc, nullptr))
        shape = Selected(doc, false);
    else
        shape = {doc->bounds, std::vector<uint8_t>(size_t{1} * doc->height * doc->width, 255)};
    if (shape.empty()) return false;
    for (uint8_t& amount : shape.bytes)
        amount = static_cast<uint8_t>(amount * opacity + 0.5);
    const bool covers = target->item && !get_prefs_preserve_transparency();
    PaintShape(*target, shape, covers ? Paint::covers : Paint::keeps, command);
    return true;
}

bool proc_umbrane3_paintbucket_down(int16_t mode, session_channel* channel, token_header* header, char** cursor,
                                    bool alternate) {
    Point click;
    if (!handle_fields(kFill, kClick, &click, mode, channel, header, cursor, alternate)) return false;
    if (mode != kPlayMode) return true;
    const std::optional<Target> target = CurrentTarget(canvas::main_buffer);
    if (!target) return false;
    if (global_pbs) xform_pnt(global_pbs, &click);
    const Point origin = target->own({0, 0});
    FillAndRecord(*target, {static_cast<int16_t>(click.v - origin.v), static_cast<int16_t>(click.h - origin.h)},
                  target->doc->bounds);
    return true;
}
