/*
 * Shifts the picture of a repeating document round its edges, by a drag or from a script. Both
 * ways first save the page with save_page, then turn the visible planes with shift_planes, and end
 * in finish_shift. A drag does this in many small steps, so planes that are not seen wait for the
 * end and then go by the total at once. Shapes, texts, layers with handles and masks follow in a
 * second undo step, which CMetaUndo joins to the first. The pixels must be saved before the first
 * shift, because planes are turned in place.
 */
#include "Source/CanvasOps/ShiftPattern.h"

#include "Platform/Drawing/QuickDraw.h"
#include "RIPLib/Source/Raster/LayerSampling.h"
#include "Source/CanvasOps/GeometryUndo.h"
#include "Source/CanvasOps/Layers/LayerPixels.h"
#include "Source/CanvasOps/Layers/LayerWalk.h"
#include "Source/CanvasOps/MetaUndo.h"
#include "Source/ContentLibraries/PreviewDrag.h"
#include "Source/Core/Rectangles.h"
#include "Source/Core/ScopedValue.h"
#include "Source/Document/DigitalWet.h"
#include "Source/Document/EngineViews.h"
#include "Source/Document/LayerTree.h"
#include "Source/Document/Masks/LayerMasks.h"
#include "Source/Document/Picture.h"
#include "Source/Document/PictureCreation.h"
#include "Source/Document/PixelEdit.h"
#include "Source/Document/Undo/UndoPool.h"
#include "Source/Document/Undo/UndoStep.h"
#include "Source/Scripting/Playback.h"
#include "Source/Scripting/TokenFields.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Selections/FloatAndDrop.h"
#include "Source/Selections/FloatingSelection.h"
#include "Source/Selections/Paths/DrawingMode.h"
#include "Source/Selections/Paths/PathPicking.h"
#include "Source/Selections/SelectionState.h"
#include "Source/Shell/EventLoop.h"
#include "Source/WetMedia/LiquidInkLayer.h"

namespace {

// The remainder of a negative number is negative in C++, so the length is added and the remainder
// taken again: -3 in 10 gives -3, then 7, and stays 7. The length must be above 0.
int wrapped(int value, int length) { return (value % length + length) % length; }
// The shortest way to the same place; half of the length stays as it is.
int nearest(int shift, int length) {
    // The result lies between minus and plus half of the length. With a length of 10, 7 becomes -3
    // and -7 becomes 3, while 5 and -5 stay.
    shift %= length;
    return shift > length / 2 ? shift - length : shift < -(length / 2) ? shift + length : shift;
}

// The same shift by no more than half of the page, as scripts play it: what comes in from the next row or column of
// tiles stands aside by their offset.
Point nearest_way(const picture& pattern, Point by) {
    const bool rows = pattern.wrap_kind == kRowsShifted;
    if (!rows && pattern.wrap_kind != kColumnsShifted) return by;
    // Here far is the distance across the shifted rows or columns, the one that can carry them
    // over an edge. The other distance may stay long, since shift_pattern shortens it itself.
    const int length = rows ? pattern.height : pattern.width, far = rows ? by.v : by.h;
    // The difference between far and near is a whole number of pages, so the division is exact.
    // With shifted rows, a height of 100 and an offset of 30, a move of 80 down becomes 20 up, one
    // page less, and 30 is taken from the sideways move.
    const int near = nearest(wrapped(far, length), length), aside = (far - near) / length * pattern.wrap_shift;
    return rows ? Point{static_cast<int16_t>(near), static_cast<int16_t>(by.h - aside)}
                : Point{static_cast<int16_t>(by.v - aside), static_cast<int16_t>(near)};
}

// Each row or column by `by`. Those that the move across will carry over the edge go by the tiles' offset besides. In
// the plane the picture begins at `corner`.
void rotate_lines(const picture& p, IPictureDatabase& plane, Point corner, bool rows, int by, int across, int offset) {
    const int lines = rows ? p.height : p.width, length = rows ? p.width : p.height;
    std::vector<uint32_t> line(static_cast<size_t>(length));
    for (int i = 0; i < lines; ++i) {
        const int shift = wrapped(by + (i + across >= lines ? -offset : i + across < 0 ? offset : 0), length);
        if (!shift) continue;
        const int v = corner.v + (rows ? i : 0), h = corner.h + (rows ? 0 : i);
        rows ? plane.pb_get(v, h, length, line.data()) : plane.pb_get_column(v, h, length, line.data());
        // Turns the line forward: a b c d e by 2 becomes d e a b c. The shift is between 1 and
        // length - 1 here, so the middle iterator lies inside the line.
        std::rotate(line.begin(), line.end() - shift, line.end());
        rows ? plane.pb_put(v, h, length, line.data()) : plane.pb_put_column(v, h, length, line.data());
    }
}

// A layer with handles moves whole, and takes along what floats on it.
bool is_taken_along(canvas& doc, cruiser* item) {
    // Climbs from holder to holder, so an item on a plain layer counts too when that layer itself
    // floats on one with handles. Moving such an item by itself as well would move it twice.
    layer* holder = holder_of(&doc, item);
    return holder && (is_reference_layer(holder) || is_taken_along(doc, holder));
}

// The pixels of layers go round the page's edges like those of the canvas. Shapes and texts move whole.
std::vector<cruiser*> items_of(canvas& doc, bool pixels) {
    if (plays_script_before(kShippedItems)) return {}; // they stood still
    std::vector<cruiser*> items = with_members(&doc);
    std::erase_if(items, [&](cruiser* item) {
        // Documents and groups fall out of both lists, and the remaining items are split so that
        // none is in both. Callers that ask for pixels cast each item to layer, which rests on the
        // has_pixels test here.
        return item->is_document || item->kind == CruiserKind::Group ||
               (item->has_pixels() && !is_reference_layer(item)) != pixels || is_taken_along(doc, item);
    });
    return items;
}

// The selection moves with the colours.
void save_page(canvas& doc) {
    const ScopedValue ahead(saves_ahead, true);
    const Rect whole = doc.whole();
    // One row and one column more than the page: on a page 200 wide and 100 high, continue_ink
    // also writes column 200 and row 100, and undo has to bring those back.
    const DocumentRect and_beside(make_rect(0, 0, doc.height + 1, doc.width + 1)); // see continue_ink
    for (cruiser* item : items_of(doc, true))
        PixelEdit(PixelTarget(doc, *static_cast<layer*>(item)), and_beside, token_shift_pattern, PixelEdit::Covers)
            .commit();
    save_for_undo(&doc, &whole, token_shift_pattern);
    if (open_undo_step) open_undo_step->mask_only = true;
    save_frisket_undo(&doc);
}

// Of wet layers only the colours are seen. What these are made of can wait until the hand lets go.
void shift_picture(const canvas& doc, picture& p, int dx, int dy, bool seen) {
    // Splits the planes between two calls. With seen true, a wet layer gives its colour plane and
    // other pictures give all four; with seen false, a wet layer gives the remaining three and
    // others none. So no plane is shifted twice for the same distance.
    const bool wet = p.kind == CruiserKind::WaterColor || p.kind == CruiserKind::LiquidInk;
    // Planes count from the layer's own origin. For a layer with offset_h 40, the page's left edge
    // is column -40 of the plane.
    const Point corner{static_cast<int16_t>(-p.offset_v), static_cast<int16_t>(-p.offset_h)};
    for (const picture_plane plane :
         {&picture::color_plane, &picture::depth_plane, &picture::digital_wet_plane, &picture::wet_plane})
        if ((p.*plane).valid() && (!wet || plane == &picture::color_plane) == seen)
            shift_pattern(doc, *(p.*plane), dx, dy, corner);
    if (p.digital_wet) p.digital_wet->SetWetRect(&p);
}

// Runs at each step of a drag, so the steps must add up to the total that shift_hidden_planes gets
// later. Otherwise the colours of a wet layer would part from its other planes.
void shift_planes(canvas& doc, int dx, int dy) {
    shift_picture(doc, doc, dx, dy, true);
    for (cruiser* item : items_of(doc, true))
        shift_picture(doc, *static_cast<layer*>(item), dx, dy, true);
    inval_picture_rect(&doc, nullptr);
}

// Ink is drawn by what lies right of it and below: beside the page that is how the next tiles begin.
void continue_ink(canvas& doc, liquid_ink_layer& ink) {
    const PictureView tiles = view_picture(&doc);
    std::vector<uint32_t> row(doc.width + 1);
    for (const picture_plane plane : {&picture::depth_plane, &picture::wet_plane}) {
        IPictureDatabase& pixels = *(ink.*plane);
        const auto read = [&](int y, int x, int count, uint32_t* to) {
            pixels.pb_get(y - ink.offset_v, x - ink.offset_h, count, to);
        };
        // Down the page this writes the single pixel right of the edge. The last round, y equal to
        // the height, writes the whole row below with its corner, hence a buffer of width + 1.
        // Without wrapping nothing is written, but the ink is still drawn again.
        for (int y = 0; doc.wrap_on && y <= doc.height; ++y) {
            const int x = y < doc.height ? doc.width : 0, count = doc.width + 1 - x;
            read_repeating_row(tiles, y, x, count, row.data(), read, {});
            pixels.pb_put(y - ink.offset_v, x - ink.offset_h, count, row.data());
        }
    }
    ink.m2d_draw_R(nullptr);
}

// Takes the whole distance in one go, after the last shift_planes. The edge of liquid ink is
// continued after its planes have moved, as it is read from their new content.
void shift_hidden_planes(canvas& doc, int dx, int dy) {
    for (cruiser* item : items_of(doc, true)) {
        shift_picture(doc, *static_cast<layer*>(item), dx, dy, false);
        if (item->kind == CruiserKind::LiquidInk) continue_ink(doc, *static_cast<liquid_ink_layer*>(item));
    }
}

// Spreads the mask out to one long value a pixel over the page, so that shift_pattern can turn it
// like the colours, and packs it again into new pixels. When memory is short the mask stays as it
// was.
void shift_mask(const canvas& doc, layer_mask& mask, int dx, int dy) {
    const Rect& full = mask.GetFullRect();
    picture_database pixels, made;
    picture_database::new_database(pixels, nullptr, doc.width, doc.height, 0, kLongData, false, 0, 0);
    if (!pixels.valid() || !relay_mask(made, mask, full, full, mask.pixels.owner())) return;
    std::vector<uint8_t> values(doc.width);
    std::vector<uint32_t> row(values.size());
    for (int y = 0; y < doc.height; ++y) {
        get_mask_values(mask, full, mask.Outside(), y, 0, values);
        std::ranges::copy(values, row.begin());
        pixels->pb_put(y, 0, doc.width, row.data());
    }
    shift_pattern(doc, *pixels, dx, dy);
    for (int y = 0; y < doc.height; ++y) {
        pixels->pb_get(y, 0, doc.width, row.data());
        std::ranges::transform(row, values.begin(), [](uint32_t value) { return static_cast<uint8_t>(value); });
        // The new pixels count from the corner of the full rectangle: with its top at -10 and its
        // left at -20, page row 0 goes to row 10, from column 20 on.
        made->pb_put_mask_packed(y - full.top, -full.left, doc.width, values.data());
    }
    // The old pixels must go to undo before the next line replaces them.
    add_undo_item(kept_mask(mask));
    mask.pixels = made;
}

// How far an item goes that moves whole: the way round on which the middle of what is seen of it stays on the page, as
// the colours there do.
Point way_on_page(const picture& pattern, const Rect& item, int dx, int dy) {
    const int width = pattern.width, height = pattern.height;
    const Rect on_page = common_part(item, pattern.whole());
    // An item wholly beside the page has no visible part, so its own middle is used, brought onto
    // the page by wrapped.
    const Rect& seen = EmptyRect(&on_page) ? item : on_page;
    const int across = wrapped((seen.left + seen.right) / 2, width);
    const int down = wrapped((seen.top + seen.bottom) / 2, height);
    // On a page 200 wide, a middle at 170 moved by 60 reaches 230, which wraps to 30, so the item
    // goes by -140. The sum is kept unwrapped until the end, because the next two lines tell from
    // it whether an edge was crossed and the offset is due.
    int h = across + nearest(dx, width), v = down + nearest(dy, height);
    if (pattern.wrap_kind == kRowsShifted) h -= (v >= height ? 1 : v < 0 ? -1 : 0) * pattern.wrap_shift;
    if (pattern.wrap_kind == kColumnsShifted) v -= (h >= width ? 1 : h < 0 ? -1 : 0) * pattern.wrap_shift;
    return {static_cast<int16_t>(wrapped(v, height) - down), static_cast<int16_t>(wrapped(h, width) - across)};
}

// In a step of its own.
void shift_the_rest(canvas& doc, int dx, int dy) {
    if (items_of(doc, false).empty() && items_of(doc, true).empty()) return;
    // When no step can be begun, nothing here moves, as it could not be undone.
    if (!init_operations_undo(token_shift_pattern)) return;
    for (cruiser* item : items_of(doc, false)) {
        Rect covered;
        compute_item_rect(item, &covered);
        const Point by = way_on_page(doc, covered, dx, dy);
        move_floater(item, by.h, by.v);
        add_undo_trans(item, by.h, by.v);
    }
    for (cruiser* item : items_of(doc, true)) {
        if (item->layer_mask && layer_mask_cover_oversize(item, doc.whole()))
            shift_mask(doc, *item->layer_mask, dx, dy);
        // Done for layers without a mask too, since their pixels have also moved. The group
        // rectangles below depend on the items and so come after them.
        recompute_mask_bounds(static_cast<layer*>(item), false);
    }
    done_with_undo();
    recompute_group_rects(&doc);
    inval_picture_rect(&doc, nullptr);
    doc.dirty = true;
}

// The offsets point straight into a Point, so one table serves both recording in finish_shift and
// reading in proc_shift_pattern.
constexpr token_field kShift[] = {
    {"dx", kShortField, offsetof(Point, h), -INT16_MAX, INT16_MAX, {106}},
    {"dy", kShortField, offsetof(Point, v), -INT16_MAX, INT16_MAX, {107}},
};

void finish_shift(canvas& doc, Point total) {
    // Closes the step of the pixels first, because shift_the_rest opens another.
    done_with_undo();
    shift_hidden_planes(doc, total.h, total.v);
    shift_the_rest(doc, total.h, total.v);
    {
        // Dropping the selection is part of the shift and must not be recorded by itself. The
        // pause ends with this block, before the shift is recorded below.
        const RecordingPause pause;
        // The selection has moved with the pixels, also one that is out of force.
        delete_all_friskets(&doc);
        if (!EmptyRect(&doc.selection_bounds)) dirty_selection(nullptr);
        doc.rect_selection = false;
        fri_reset(true);
    }
    doc.dirty = true;
    rec_fields(token_shift_pattern, kShift, &total);
}

} // namespace

// The pass that adds the offset comes first, while lines still have their old numbers; the second
// is a plain turn the other way. Shortening both distances to half a page at most means a line
// crosses an edge no more than once, so one offset is enough.
void shift_pattern(const picture& pattern, IPictureDatabase& plane, int dx, int dy, Point corner) {
    dx = nearest(dx, pattern.width);
    dy = nearest(dy, pattern.height);
    if (pattern.wrap_kind == kColumnsShifted) {
        rotate_lines(pattern, plane, corner, false, dy, dx, pattern.wrap_shift);
        rotate_lines(pattern, plane, corner, true, dx, 0, 0);
    } else {
        rotate_lines(pattern, plane, corner, true, dx, dy, pattern.wrap_kind == kRowsShifted ? pattern.wrap_shift : 0);
        rotate_lines(pattern, plane, corner, false, dy, 0, 0);
    }
}

void pattern_shift_down(const DocEvent& e) {
    canvas& doc = *e.canvas;
    const PortGuard port(GetWindowPort(e.window));
    const CMetaUndo one_step(&doc, L"Undo", L"");
    save_page(doc);
    Point total;
    follow_pointer([&](Point now) {
        Point there;
        doc._window_point_to_picture_point(now, &there);
        const Point wanted{static_cast<int16_t>(there.v - e.docPoint.v), static_cast<int16_t>(there.h - e.docPoint.h)};
        // The planes already stand at total, so they get just the difference: with total at 12 and
        // the pointer at 15, the step is 3.
        const Point step =
            nearest_way(doc, {static_cast<int16_t>(wanted.v - total.v), static_cast<int16_t>(wanted.h - total.h)});
        shift_planes(doc, step.h, step.v);
        total = wanted;
        // Draws what shift_planes has marked, so that the shift is seen while the drag goes on.
        MainDispatcher::HandleOldUpdateEvents();
    });
    finish_shift(doc, nearest_way(doc, total));
}

bool proc_shift_pattern(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool alternate) {
    Point by;
    if (!handle_fields(token_shift_pattern, kShift, &by, mode, channel, header, cursor, alternate)) return false;
    canvas* doc = canvas::main_buffer;
    // In other modes handle_fields has done the work already. Playing without a document is no
    // error.
    if (mode != kPlayMode || !doc) return true;
    by = played_distance(by, played_state(cursor));
    by = {static_cast<int16_t>(wrapped(by.v, doc->height)), static_cast<int16_t>(wrapped(by.h, doc->width))};
    const CMetaUndo one_step(doc, L"Undo", L"");
    save_page(*doc);
    shift_planes(*doc, by.h, by.v);
    finish_shift(*doc, by);
    return true;
}

// Scripts can hold it; playing it changes nothing.
bool proc_super_soften(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool alternate) {
    struct values {
        int16_t wraps = 0;
        Fixed radius = 0;
    } read;
    static constexpr token_field kFields[] = {
        {"wraps", kShortField, offsetof(values, wraps), 0, 255, {105, list_row::kCheckBox}},
        {"radius", kFixedField, offsetof(values, radius), 0, 10000, {104, list_row::kSlider}, false, "%8.3f", true},
    };
    return handle_fields(token_super_soften, kFields, &read, mode, channel, header, cursor, alternate);
}
