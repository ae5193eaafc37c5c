/*
 * Turns drags with the rectangle, oval and lasso tools into selections. The first two share
 * select_by_band: corner_at_guides places each end of the drag in the picture, dragged_rect makes
 * a rectangle of the two, and on release that rectangle is made a selection or, if too small,
 * taken for a click. The lasso leaves the tracking to track_quick_curve and turns the shape it
 * gets into a path. The corners keep apart whether they mean a pixel or a guide's line, since the
 * two enclose different pixels.
 */
#include "Source/Selections/SelectionTools.h"

#include "Platform/Events/EventQueue.h"
#include "Source/Core/Utilities.h"
#include "Source/Dialogs/Cursors.h"
#include "Source/Dialogs/Hints.h"
#include "Source/Document/LayerTree.h"
#include "Source/Document/Outlines/BezierPaths.h"
#include "Source/Document/Outlines/Shape.h"
#include "Source/Document/Picture.h"
#include "Source/DocumentView/DocEvent.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/DocumentView/Overlays/Guides.h"
#include "Source/DocumentView/Tracking.h"
#include "Source/Palettes/UpdateCategories.h"
#include "Source/Selections/FloatingSelection.h"
#include "Source/Selections/Marquee.h"
#include "Source/Selections/Paths/PathPicking.h"
#include "Source/Selections/SelectionCommands.h"
#include "Source/Selections/SelectionState.h"
#include "Source/Shapes/QuickCurve.h"
#include "Source/Shapes/ShapeSelections.h"

namespace {

using Tessary::Umbrane::CCursor;

// The pixels that end at a line begin so far before it.
int16_t last_pixel(int16_t at, bool is_line, int16_t first, int16_t pixel) {
    // A line at 50 lies between pixels 49 and 50. As the far end of a drag it stands for pixel 49,
    // with `pixel` 1, and as the near end for pixel 50, so a corner that isn't beyond `first` is
    // returned unchanged.
    return is_line && at > first ? static_cast<int16_t>(std::max(at - pixel, int{first})) : at;
}

void select_by_band(const DocEvent& e, SelectionStyle style, bool oval) {
    canvas* doc = e.canvas;
    UmbrEditArea& area = *e.area;
    // With nothing selected there is nothing to add to or take from, so the plain cursor is shown
    // whatever the style.
    const bool changes = is_selection(doc, nullptr) && style != SelectionStyle::replace;
    const bool adds = changes && style == SelectionStyle::add;
    CCursor::set_cursor(!changes ? kPlainCursor : adds ? kAddSelectionCursor : kSubtractSelectionCursor);
    settle_floaters(doc, doc->current_layer);

    const auto draw_band = oval ? oval_xor_marquee : xor_marquee;
    const int16_t pixel = screen_pixel_picture_width(area);
    const DragCorner anchor = corner_at_guides(area, e.localPoint);
    Rect band, on_screen;
    bool armed = !adds; // shift that was held for adding makes squares once it is pressed anew
    const bool followed = track_in_area(area, [&](Point local) {
        const bool shift = GetCurrentKeyModifiers() & shiftKey;
        // Once set it stays set. A drag begun with shift to add is therefore free until shift has
        // been seen released, and from then on shift makes a square.
        armed = armed || !shift;
        band = dragged_rect(*doc, anchor, corner_at_guides(area, local), pixel, shift && armed ? 1 : 0);
        area.screen_bounding_rect(&band, &on_screen);
        draw_band(area, &band, !legal_selection(area, on_screen));
        update_selection_rect_info(band, true);
    });
    // The floating layers have been settled by now, but the selection is left as it was.
    if (!followed) return;
    draw_band(area, &band, true);
    // Both rectangles come from the last step of the tracking, so what is selected is the band
    // that was last shown.
    if (legal_selection(area, on_screen)) {
        oval ? make_oval_selection(doc, band, style) : make_rect_selection(doc, band, style);
    } else {
        select_nothing(doc);
    }
    update_rt_corner_info(true);
}

} // namespace

DragCorner corner_at_guides(const UmbrEditArea& area, Point window) {
    const canvas* doc = area.GetCanvas();
    const GuidedPlace place = place_at_guides(area, window);
    DragCorner corner{{}, place.on_guide[0], place.on_guide[1]};
    area.window_point_to_picture_point(window, &corner.at);
    // A pixel has to lie inside the picture. This comes before the guides are applied, because a
    // line may also lie at the full width or height, and here it would be pulled back.
    scissor(doc, &corner.at, screen_pixel_picture_width(area));
    const auto line = [&](int axis, int size) {
        // Rounded to the nearest whole line: 49.6 gives 50.
        return static_cast<int16_t>(std::clamp((place.at[axis] + kFixedOne / 2) >> 16, 0, size));
    };
    if (corner.line_h) corner.at.h = line(0, doc->width);
    if (corner.line_v) corner.at.v = line(1, doc->height);
    return corner;
}

Rect dragged_rect(const canvas& doc, DragCorner anchor, DragCorner to, int16_t pixel, double ratio) {
    const auto pixel_of = [pixel](const DragCorner& corner, const DragCorner& other) {
        return Point{last_pixel(corner.at.v, corner.line_v, other.at.v, pixel),
                     last_pixel(corner.at.h, corner.line_h, other.at.h, pixel)};
    };
    const Point from = pixel_of(anchor, to), end = pixel_of(to, anchor);
    Rect r;
    ratio > 0 ? constrain_rect(&from, &end, &r, &doc.bounds, pixel, ratio) : Pt2Rect(from, end, &r);
    // So far the rectangle ends at the start of its last pixel. From pixel 10 to pixel 19 it is 10
    // to 19, and here becomes 10 to 20. A guide at 20 was turned into pixel 19 above, so it ends
    // at 20 as well, exactly on the guide.
    r.bottom = static_cast<int16_t>(r.bottom + pixel);
    r.right = static_cast<int16_t>(r.right + pixel);
    // Where a screen pixel covers several picture pixels, adding it can pass the edge of the
    // picture.
    SectRect(&r, &doc.bounds, &r);
    return r;
}

void sel_down(const DocEvent& e, SelectionStyle style) { select_by_band(e, style, false); }
void sel_oval_down(const DocEvent& e, SelectionStyle style) { select_by_band(e, style, true); }

bool makes_a_piece() {
    const cruiser* item = active_item();
    return item && item->kind != CruiserKind::Group;
}

void lasso_down(const DocEvent& e, SelectionStyle style) {
    constexpr int16_t kFollowsHand = 345;
    // Asked before the tracking, so that it tells of the moment of the press. The hint for a press
    // without a drag is kept for the case that there was no selection to end.
    const bool ends_one = is_selection(e.canvas, nullptr);
    const std::unique_ptr<shape> fitted = track_quick_curve(e);
    if (!fitted) return ends_one ? void() : show_hint(kFollowsHand);
    // The name goes in before the shape is converted, so that it is there for the path made from
    // it.
    p32strcpy(fitted->name, entry_frisket.name);
    make_lasso_selection(e.canvas, shape_to_frisket(fitted.get(), false), style);
}
