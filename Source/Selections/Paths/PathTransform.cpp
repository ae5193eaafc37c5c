#include "Source/Selections/Paths/PathTransform.h"

#include "Platform/Basics/FixMath.h"
#include "Platform/Basics/OpenResources.h"
#include "Platform/Basics/Rounding.h"
#include "Platform/Drawing/QuickDraw.h"
#include "Platform/Drawing/Regions.h"
#include "RIPLib/Source/Raster/PictureView.h"
#include "RIPLib/Source/Raster/RasterTypes.h"
#include "Source/Core/Queue.h"
#include "Source/Core/Utilities.h"
#include "Source/Dialogs/Cursors.h"
#include "Source/Dialogs/Hints.h"
#include "Source/Document/Outlines/BezierPaths.h"
#include "Source/Document/Outlines/PathPrimitives.h"
#include "Source/Document/Picture.h"
#include "Source/Document/Undo/StepCommands.h"
#include "Source/Document/Undo/UndoStep.h"
#include "Source/DocumentView/DocEvent.h"
#include "Source/DocumentView/DragAndDrop.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/DocumentView/Overlays/Guides.h"
#include "Source/DocumentView/Redraw.h"
#include "Source/Palettes/PaletteDrawing.h"
#include "Source/Palettes/UpdateCategories.h"
#include "Source/Selections/Marquee.h"
#include "Source/Selections/Paths/DrawingMode.h"
#include "Source/Selections/Paths/PathLibrary.h"
#include "Source/Selections/Paths/PathPicking.h"
#include "Source/Selections/Paths/PathRendering.h"
#include "Source/Selections/Paths/PathTokens.h"
#include "Source/Selections/Paths/SelectionPath.h"
#include "Source/Selections/SelectionState.h"

using Tessary::Umbrane::CCursor;

bool frisket_adjusting = false;

namespace {

CFixedPoint2 in_picture(const UmbrEditArea& area, Point local) {
    Fixed place[2];
    area.window_point_to_picture_fixed(local, place);
    return {place[0], place[1]};
}

Fixed whole_pixels(Fixed value) { return static_cast<Fixed>((int64_t{value} + kFixedOne / 2) & ~0xFFFF); }
Fixed ratio(double a, double b) { return Truncate(a / b * kFixedOne); }

void use_grey_xor_pen() {
    Pattern grey;
    PenPat(GetQDGlobalsGray(&grey));
    PenMode(patXor);
}

void map_selected_paths(const point_map& map) {
    trav_ss(
        [&](frisket* path) {
            path->set(frisket::kRepresentative, false);
            process_frisket(path, map);
        },
        false);
    frisket_bounds_queue(&canvas::main_buffer->friskets, false);
}

// The end of every change of the selected paths, for which a step of undo is open.
void paths_have_changed(canvas* doc) {
    invalidate_friskets();
    // Scripts keep only the curves, so the polygons come from those here too.
    trav_ss([](frisket* path) { bezier_to_frisket(path), frisket_bounds(path); }, false);
    if (are_selected_friskets_rendered()) change_friskets(doc);
    done_with_undo();
    rec_frisket_selection(true);
    if (!doc->selection_active) frisket_draw_select(kDrawInside); // it may have come back onto the page
    update_rt_corner_info(false);
}

// A drag of the selected paths. It shows their bounds as they would become, and changes the paths at its end.
class PathDrag {
public:
    PathDrag(const DocEvent& e, int16_t command)
        : area(*e.area), start(in_picture(area, e.localPoint)), command(command) {
        set_frisket_hotspot_display(area, false);
        null_bounds(bounds);
        trav_ss([&](frisket* path) { add_bounds_to_bounds(path->bounds, bounds); }, false);
    }

    void Show(point_map now) {
        Flip();
        map = std::move(now);
        Flip();
        const CFixedPoint2 a = map(hotspot_of(bounds, 0)), b = map(hotspot_of(bounds, 4));
        const Fixed shown[] = {whole_pixels(std::min(a.x, b.x)), whole_pixels(std::min(a.y, b.y)),
                               whole_pixels(std::max(a.x, b.x)), whole_pixels(std::max(a.y, b.y))};
        update_selection_rect_info(pixels_of_bounds(shown), true);
    }

    // The paths stay as they were, unless something is shown again.
    void Hide() {
        Flip();
        map = nullptr;
    }

    // Shows the paths multiplied by a matrix about a point.
    void Show(CFixedPoint2 anchor, std::array<Fixed, 4> matrix) {
        Show([=](CFixedPoint2 p) { return transformed(p, anchor, matrix.data(), anchor); });
    }

    void Finish(bool copy = false) {
        Flip();
        if (map) {
            canvas* doc = area.GetCanvas();
            save_frisket_only_undo(doc, command);
            invalidate_friskets();
            if (copy) copy_selected_friskets(&doc->friskets);
            if (copy || command == kRotatePathsCommand || command == kSkewPathsCommand ||
                countqueue(&doc->friskets) > 1)
                doc->rect_selection = false;
            map_selected_paths(map);
            if (command == kSkewPathsCommand) trav_ss([](frisket* path) { orient_frisket(path, false); }, false);
            paths_have_changed(doc);
        }
        show_hotspots_of_path_adjuster(area);
    }

    UmbrEditArea& area;
    const CFixedPoint2 start;
    Fixed bounds[4];

private:
    void Flip() const {
        if (!map) return;
        const DrawingOverPicture drawing(area);
        use_grey_xor_pen();
        std::vector<CFixedPoint2> corners;
        for (const int corner : {0, 6, 4, 2, 0})
            corners.push_back(map(hotspot_of(bounds, corner)));
        draw_picture_polyline(area, corners);
    }

    int16_t command;
    point_map map; // none until the pointer has moved
};

CFixedPoint2 opposite(const Fixed* bounds, int handle) { return hotspot_of(bounds, (handle + 4) % 8); }
bool is_top_or_bottom(int handle) { return handle % 4 == 3; }
bool is_left_or_right(int handle) { return handle % 4 == 1; }

// Scaling goes on from event to event.
struct {
    std::optional<PathDrag> drag;
    int handle = 0;
    Point last;
} scaling;

void frisket_adjust_down(const DocEvent& e, int16_t handle) {
    constexpr int kCursors[] = {kScaleLeftTopCursor,     kScaleWidthCursor, kScaleLeftBottomCursor, kScaleHeightCursor,
                                kScaleRightBottomCursor, kScaleWidthCursor, kScaleRightTopCursor,   kScaleHeightCursor};
    CCursor::set_cursor(kCursors[handle]);
    scaling.drag.emplace(e, kScalePathsCommand);
    scaling.handle = handle;
    scaling.last = e.localPoint;
    frisket_adjusting = true;
}

void frisket_rot_down(const DocEvent& e) {
    PathDrag drag(e, kRotatePathsCommand);
    CCursor::set_cursor(kRotateCursor);
    const CFixedPoint2 centre(hotspot_of(drag.bounds, 3).x, hotspot_of(drag.bounds, 1).y);
    const auto direction = [&](CFixedPoint2 p) { return FixATan2(p.y - centre.y, p.x - centre.x); };
    follow_pointer(e, true, [&](Point local) {
        const CFixedPoint2 p = in_picture(drag.area, local);
        if (p == centre) return;
        const Fixed angle = direction(p) - direction(drag.start);
        const Fixed cosine = FracCos(angle) >> 14, sine = FracSin(angle) >> 14;
        drag.Show(centre, {cosine, -sine, sine, cosine});
    });
    drag.Finish();
}

void frisket_skew_down(const DocEvent& e, int16_t handle) {
    PathDrag drag(e, kSkewPathsCommand);
    const bool along_x = is_left_or_right(handle);
    CCursor::set_cursor(along_x ? kSlantUpwardsCursor : kSlantSidewaysCursor);
    const CFixedPoint2 anchor = opposite(drag.bounds, handle);
    const auto reach = [&](CFixedPoint2 p) { return along_x ? 1.0 * p.x - anchor.x : 1.0 * p.y - anchor.y; };
    follow_pointer(e, true, [&](Point local) {
        const CFixedPoint2 p = in_picture(drag.area, local);
        if (reach(drag.start) == 0 || reach(p) == 0) return;
        const Fixed x = ratio(1.0 * p.x - drag.start.x, reach(drag.start));
        const Fixed y = ratio(1.0 * p.y - drag.start.y, reach(drag.start));
        drag.Show(anchor,
                  along_x ? std::array{kFixedOne + x, y, 0, kFixedOne} : std::array{kFixedOne, 0, x, kFixedOne + y});
    });
    drag.Finish();
}

// Both drags of a whole selection answer whether the pointer moved.
bool frisket_trans_down(const DocEvent& e) {
    PathDrag drag(e, kMovePathsCommand);
    const bool copy = e.modifiers & optionKey;
    CCursor::set_cursor(copy ? kCopySelectionCursor : kMoveSelectionCursor);
    const Rect pixels = pixels_of_bounds(drag.bounds);
    const Point press = e.docPoint;
    bool moved = false, into_portfolio = false;
    follow_pointer(e, false, [&](Point local) {
        moved = true;
        into_portfolio = is_over_list(UpdateCategory::SelectionList, global_point(e.window, local));
        if (into_portfolio) return drag.Hide();
        const Point pixel = snap_rect_to_guides(drag.area, &local, pixels, press.h - pixels.left, press.v - pixels.top);
        const CFixedPoint2 p = in_picture(drag.area, local);
        CFixedVector2 by(p.x - drag.start.x, p.y - drag.start.y);
        if (e.canvas->rect_selection) by = {(pixel.h - press.h) * kFixedOne, (pixel.v - press.v) * kFixedOne};
        drag.Show([by](CFixedPoint2 point) { return point + by; });
    });
    drag.Finish(copy);
    if (into_portfolio) save_frisket();
    return moved;
}

bool sel_trans_down(const DocEvent& e) {
    UmbrEditArea& area = *e.area;
    Rect frame;
    area.screen_bounding_rect(&e.canvas->selection_bounds, &frame);
    const auto flip = [&] {
        const DrawingOverPicture drawing(area);
        use_grey_xor_pen();
        FrameRect(&frame);
    };
    Point last = e.localPoint, from, to;
    flip();
    follow_pointer(e, false, [&](Point now) {
        flip();
        OffsetRect(&frame, now.h - last.h, now.v - last.v);
        last = now;
        flip();
    });
    flip();
    area.window_point_to_picture_point(e.localPoint, &from);
    area.window_point_to_picture_point(last, &to);
    if (to != from) sel_trans(area, to.h - from.h, to.v - from.v);
    return to != from;
}

} // namespace

int16_t frisket_pointer_down(const DocEvent& e, bool handles_allowed) {
    constexpr int16_t kDragMoves = 354;
    UmbrEditArea& area = *e.area;
    // A selection tool doesn't select here, which the press may have been meant for; a click always was.
    const auto tell_what_it_does = [handles_allowed](bool dragged) {
        if (!handles_allowed) dragged ? show_hint_once(kDragMoves) : show_hint(kDragMoves);
    };
    if (emptyqueue(&e.canvas->friskets)) {
        const bool converts = (e.modifiers & kToolModifiers) == (cmdKey | optionKey);
        if (!converts && in_a_selection(e.canvas, e.docPoint)) tell_what_it_does(sel_trans_down(e));
        return 0;
    }
    if (int16_t handle = 0; handles_allowed && rt_frisket_hotspots(area, e.localPoint, &handle)) {
        if (!(e.modifiers & cmdKey)) return frisket_adjust_down(e, handle), 1;
        handle % 2 ? frisket_skew_down(e, handle) : frisket_rot_down(e);
        return 0;
    }
    Point near;
    area.window_point_to_picture_point(snapped_to_guides(e.canvas, e.localPoint), &near);
    frisket* hit = frisket_at(area, near, e.docPoint);
    const bool shift = e.modifiers & shiftKey;
    if (!hit || shift || !hit->has(frisket::kSelected)) {
        pickstart(area, shift);
        if (!hit) return frisket_rt_select_down(e), 0;
        selfrisket(hit);
        show_hotspots_of_path_adjuster(area);
    }
    if (!shift) tell_what_it_does(frisket_trans_down(e));
    return 0;
}

void frisket_adjust_move(const DocEvent& e) {
    if (!scaling.drag || e.area != &scaling.drag->area) return;
    PathDrag& drag = *scaling.drag;
    const Point local = snapped_to_guides(e.canvas, e.localPoint);
    const CFixedPoint2 anchor = opposite(drag.bounds, scaling.handle), p = in_picture(drag.area, local);
    if (std::exchange(scaling.last, local) == local || p == anchor) return;
    const auto factor = [](bool scales, double now, double start, double fixed) {
        return scales && start != fixed ? ratio(now - fixed, start - fixed) : kFixedOne;
    };
    Fixed x = factor(!is_top_or_bottom(scaling.handle), p.x, drag.start.x, anchor.x);
    Fixed y = factor(!is_left_or_right(scaling.handle), p.y, drag.start.y, anchor.y);
    if (scaling.handle % 2 == 0 && e.modifiers & shiftKey) {
        const bool wide = 1.0 * drag.bounds[2] - drag.bounds[0] > 1.0 * drag.bounds[3] - drag.bounds[1];
        Fixed& follower = wide ? y : x;
        follower = Truncate(std::copysign(wide ? x : y, follower));
    }
    drag.Show([=, on_pixels = e.canvas->rect_selection](CFixedPoint2 point) {
        const Fixed matrix[] = {x, 0, 0, y};
        point = transformed(point, anchor, matrix, anchor);
        return on_pixels ? CFixedPoint2(whole_pixels(point.x), whole_pixels(point.y)) : point;
    });
}

void std_terminate(UmbrEditArea& area) {
    if (scaling.drag && &scaling.drag->area == &area) scaling.drag->Finish();
    scaling.drag.reset();
}

void nudge_friskets(canvas* doc, const Fixed* offset) {
    // Beyond the page only the handles of the path adjuster show it.
    if (!(is_selection(doc, nullptr) || frisket_hotspots_shown) || !are_selected_friskets(doc)) return;
    // A plain rectangle stays on whole pixels, and moves by one at least.
    const auto step = [&](Fixed by) {
        if (!doc->rect_selection || by == 0) return by;
        return (by < 0 ? -1 : 1) * std::max(whole_pixels(std::abs(by)), kFixedOne);
    };
    const CFixedVector2 by(step(offset[0]), step(offset[1]));
    UmbrEditArea& area = *doc->GetEditArea();
    set_frisket_hotspot_display(area, false);
    save_frisket_only_undo(doc, kMovePathsCommand);
    map_selected_paths([by](CFixedPoint2 point) { return point + by; });
    paths_have_changed(doc);
    show_hotspots_of_path_adjuster(area);
}

void sel_trans(UmbrEditArea& area, int16_t dh, int16_t dv) {
    canvas* doc = area.GetCanvas();
    const Rect whole = doc->whole();
    Rect moved = doc->selection_bounds;
    if (std::abs(dh) >= doc->width || std::abs(dv) >= doc->height) return;
    OffsetRect(&moved, dh, dv);
    if (!SectRect(&moved, &whole, &moved)) return;
    save_selection_undo(doc, kScalePathsCommand);
    inval_marquee(doc);
    delete_all_friskets(doc);
    translate_selection(doc, dh, dv);
    doc->selection_bounds = moved;
    if (doc->rect_selection) doc->effect_rect = moved;
    dirty_selection(&moved);
    done_with_undo();
    note_selection_change(doc);
    rec_translate_sel(dh, dv);
}

void force_floating_frisket(canvas* doc, cruiser* item) {
    if (!item || (item->kind != CruiserKind::Layer && item->kind != CruiserKind::WaterColor)) return;
    auto* target = static_cast<layer*>(item);
    if (target->mask_on || !emptyqueue(&target->friskets)) return;
    Rect whole = target->whole();
    clear_friskets(target, &whole);
    target->selection_from_paths = target->selection_pixels = false;
    frisket* path = make_rectangle_frisket(whole);
    name_freehand_path(path);
    append_frisket(target->friskets, path);
    const WaitCursor wait;
    render_frisket(target, path, &target->selection_bounds);
    target->mask_on = doc->floater_mask_on = true;
    doc->floater_mask_inverted = false;
}
