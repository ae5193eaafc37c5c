#include "Source/Selections/SelectionTools.h"

#include "Platform/Drawing/QuickDraw.h"
#include "Source/CanvasOps/TransformHandles.h"
#include "Source/Document/Display/CanvasDisplay.h"
#include "Source/Document/LayerTree.h"
#include "Source/Document/Picture.h"
#include "Source/Document/Undo/UndoItems.h"
#include "Source/Document/Undo/UndoStep.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/DocumentView/Redraw.h"
#include "Source/DocumentView/Tools/Tool.h"
#include "Source/Scripting/Recording.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Selections/FloatAndDrop.h"
#include "Source/Selections/FloaterPicking.h"
#include "Source/Selections/SelectionState.h"
#include "Source/Shapes/QuickCurve.h"
#include "Source/Shapes/ShapeSelections.h"
#include "Source/Shell/Cursors.h"
#include "Source/Shell/MenuBar.h"

using Tessary::Umbrane::CCursor;

namespace {

Rect SelectedRect() {
    static Rect all;
    all = {};
    for_all_selected_floaters([](cruiser* item) {
        Rect r;
        compute_item_rect(item, &r);
        UnionRect(&all, &r, &all);
    });
    return all;
}

// Shows the selected layers moved as far as the pointer, until the button is up.
void FollowDrag(const DocEvent& e) {
    constexpr int kDeadZone = 5;
    const UmbrEditArea& area = *e.area;
    const WindowRef window = e.window;
    const Rect start = SelectedRect();
    Point local = e.localPoint, anchor;
    area.window_point_to_picture_point(local, &anchor);
    Rect shown = start;
    bool moves = false;
    for (MouseTrackingResult result = 0; result != kMouseTrackingMouseUp;) {
        if (TrackMouseLocation(GetWindowPort(window), &local, &result) != noErr) break;
        if (UmbrEditArea::GetFromWindow(window) != &area) return;
        const Point from = e.localPoint;
        moves = moves || std::abs(local.h - from.h) >= kDeadZone || std::abs(local.v - from.v) >= kDeadZone;
        if (!moves) continue;
        Point now;
        area.window_point_to_picture_point(local, &now);
        drag_delta_x = static_cast<int16_t>(now.h - anchor.h);
        drag_delta_y = static_cast<int16_t>(now.v - anchor.v);
        Rect moved = start, changed;
        OffsetRect(&moved, drag_delta_x, drag_delta_y);
        UnionRect(&shown, &moved, &changed);
        const int margin = 4 * screen_pixel_picture_width(area);
        InsetRect(&changed, -margin, -margin);
        draw_picture(area, &changed, nullptr);
        shown = moved;
    }
}

void MoveSelected(bool partOfCopy) {
    tran_xoff = std::exchange(drag_delta_x, 0);
    tran_yoff = std::exchange(drag_delta_y, 0);
    if (tran_xoff == 0 && tran_yoff == 0) return;
    if (!partOfCopy) {
        init_operations_undo(token_float_delta_move);
        for_all_selected_floaters([](cruiser* item) { add_undo_trans(item, tran_xoff, tran_yoff); });
    }
    for_all_selected_floaters(translate_floater);
    rec_float_delta_move(tran_xoff, tran_yoff);
    update_layer_corner_info(true);
}

} // namespace

int16_t ptr_down(const DocEvent& e, bool copy, bool, bool) {
    int16_t handled = 0;
    if (floater_handles_proc(e, &handled)) return handled;
    CCursor::set_cursor(copy ? kCopyLayerCursor : kMoveLayerCursor, false, nullptr);
    const bool extend = e.modifiers & shiftKey;
    cruiser* target = floater_hit_test(e);
    if (!target) {
        if (!extend) deselect_floater(e.canvas, true);
        return 0;
    }
    if (target->flags & kCruiserLocked) return 0;
    select_floater(e.canvas, target, true, extend, true);
    if (!target->selected) return 0;
    if (copy) {
        const WaitCursor wait;
        init_operations_undo(token_float_duplicate);
        for_all_selected_floaters(option_copy_proc);
        e.canvas->dirty = true;
        rec_token(token_float_duplicate);
    }
    CCursor::set_cursor(kMoveLayerCursor, false, nullptr);
    FollowDrag(e);
    MoveSelected(copy);
    menu_update();
    return 0;
}

// --- Selecting

namespace {

// A second drawing takes the first away.
void XorShape(const DocEvent& e, const Rect& r, bool oval) {
    const DrawingOverPicture drawing(*e.area);
    PenMode(patXor);
    oval ? FrameOval(&r) : FrameRect(&r);
}

void Select(const DocEvent& e, SelectionStyle style, bool oval) {
    constexpr int kSmallest = 4; // pixels of the window
    canvas* doc = e.canvas;
    const WindowRef window = e.window;
    const Point start = e.localPoint;
    Point now = start;
    Rect band;
    // Shift that was held at the press adds; it makes squares once it is pressed anew.
    bool armed = !(GetCurrentKeyModifiers() & shiftKey);
    for (MouseTrackingResult result = 0; result != kMouseTrackingMouseUp;) {
        if (TrackMouseLocation(GetWindowPort(window), &now, &result) != noErr) break;
        if (UmbrEditArea::GetFromWindow(window) != e.area) return;
        const bool shift = GetCurrentKeyModifiers() & shiftKey;
        armed = armed || !shift;
        if (!EmptyRect(&band)) XorShape(e, band, oval);
        Point end = now;
        if (shift && armed) {
            const int dh = now.h - start.h, dv = now.v - start.v, side = std::min(std::abs(dh), std::abs(dv));
            end = {static_cast<int16_t>(start.v + (dv < 0 ? -side : side)),
                   static_cast<int16_t>(start.h + (dh < 0 ? -side : side))};
        }
        Pt2Rect(start, end, &band);
        if (!EmptyRect(&band) && result != kMouseTrackingMouseUp) XorShape(e, band, oval);
    }
    if (RectWidthOf(band) <= kSmallest && RectHeightOf(band) <= kSmallest) return void(do_selection_none(doc));
    Point a, b;
    e.area->window_point_to_picture_point({band.top, band.left}, &a);
    e.area->window_point_to_picture_point({band.bottom, band.right}, &b);
    Rect r;
    Pt2Rect(a, b, &r);
    oval ? make_oval_selection(doc, r, style) : make_rect_selection(doc, r, style);
}

} // namespace

void sel_down(const DocEvent& e, SelectionStyle style) { Select(e, style, false); }
void sel_oval_down(const DocEvent& e, SelectionStyle style) { Select(e, style, true); }

void lasso_down(const DocEvent& e, SelectionStyle style) {
    const std::unique_ptr<shape> fitted = track_quick_curve(e);
    if (!fitted) return void(do_selection_none(e.canvas));
    make_lasso_selection(e.canvas, shape_to_frisket(fitted.get(), false), style);
}
