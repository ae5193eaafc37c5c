/*
 * Paints rows of straight lines from click to click. The first press sets the origin of a row,
 * moves stretch a band to the pointer, and a release paints from `rubberlast` to the new end,
 * which becomes the next start. Painting feeds made-up pen points to the point processor, as if a
 * hand had drawn the line. A row has a number, so that its start and end can be kept elsewhere and
 * exchanged later. The window places serve the band and the picture places the paint, and both are
 * snapped.
 */
#include "Source/DocumentView/Tools/StraightLines.h"

#include "Platform/Basics/FixMath.h"
#include "Platform/Basics/Rounding.h"
#include "Platform/Drawing/QuickDraw.h"
#include "RIPLib/Source/BrushEngine/Animators.h"
#include "RIPLib/Source/BrushEngine/BrushState.h"
#include "RIPLib/Source/BrushEngine/EngineMath.h"
#include "Source/BrushLibrary/BrushDefinition.h"
#include "Source/CanvasOps/Layers/LayerWalk.h"
#include "Source/Document/Picture.h"
#include "Source/Document/Undo/UndoStep.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/DocumentView/Overlays/GridOverlay.h"
#include "Source/DocumentView/Overlays/Guides.h"
#include "Source/DocumentView/Redraw.h"
#include "Source/DocumentView/Tools/BrushTool.h"
#include "Source/DocumentView/Tools/StraightRuns.h"
#include "Source/Palettes/UpdateCategories.h"
#include "Source/brushcontrols/MediaControls.h"
#include "Source/strokes/StrokeDriver.h"

using Tessary::Umbrane::Tools::DrawPointProcessor;

bool segmented_strokes = false;

namespace {

bool has_origin = false; // clicks go on from rubberlast
uint32_t rows = 0;       // that were begun
bool mark_shown = false;
Fixed origin[2] = {};
Point band_start, band_end; // in the window
bool band_shown = false;
bool held = false; // to one of eight directions

// Drawn a second time it is gone.
void XorBand(const DocEvent& e) {
    // The same two points must be used for drawing and for removing, so callers take the band away
    // before they change either.
    const DrawingOverPicture drawing(*e.area);
    PenMode(patXor);
    MoveTo(band_start.h, band_start.v);
    LineTo(band_end.h, band_end.v);
    band_shown = !band_shown;
}

// The grid goes before the guides.
void Snap(const DocEvent& e, Point* window, Fixed* picture) {
    if (snaps_to_grid()) return e.canvas->SnapToGrid(window, picture, nullptr);
    // The picture place is worked out from the window point as it came, so this has to run before
    // the next line moves that point.
    std::copy_n(place_at_guides(*e.area, *window).at, 2, picture);
    snap_to_guides(e.canvas, window);
}

// On its way to the window and back the start is rounded, so what is held level or upright keeps the way that it goes
// in the window. A guide may end that way, but not bend it.
void EndHeld(const UmbrEditArea& area, Fixed* end) {
    Fixed from[2], to[2];
    area.window_point_to_picture_fixed(band_start, from);
    area.window_point_to_picture_fixed(band_end, to);
    const GuidedPlace guided = place_at_guides(area, band_end);
    for (const int axis : {0, 1}) {
        // An axis is along the line when the other one doesn't change. On a level line x may stop
        // at a guide, while y is exactly that of `rubberlast`. On a slanting line neither axis is
        // along, and guides are ignored.
        const bool along = to[1 - axis] == from[1 - axis];
        end[axis] = along && guided.on_guide[axis] ? guided.at[axis] : rubberlast[axis] + to[axis] - from[axis];
    }
}

// Sprays throw their drops at each step, a brush that takes up paint changes its colour from one to the next, and one
// that follows the speed is thin after a long one. A bending brush comes down in the first, for which it needs some
// way.
double StepOfHand(double length) { return follows_speed() ? 1 : bdef.is_deformable_brush() ? length : 16; }

void PaintLineTo(const Fixed* end) {
    const double length = std::hypot(end[0] - 1.0 * rubberlast[0], end[1] - 1.0 * rubberlast[1]) / kFixedOne;
    // With no way to go there would be no steps, and the shares below need at least one.
    if (length <= 0) return;
    DrawPointProcessor& points = DrawPointProcessor::Instance();
    BrushSavePnt p{.x = rubberlast[0],
                   .y = rubberlast[1],
                   .time = kLineStartTime,
                   .pressure = kFixedOne,
                   .tilt = to_fixed(bdef.mouse_tilt),
                   .bearing = to_fixed(bdef.mouse_bearing),
                   .wheel = global_mouse_wheel};
    points.QueueFirst(p);
    // A length of 40 pixels gives 40 steps when the brush follows the speed, one step when it
    // bends, and otherwise 40 / 16 = 2.5, rounded up to 3.
    const int steps = static_cast<int>(std::ceil(length / StepOfHand(length)));
    for (int i = 1; i <= steps; ++i) {
        const double share = 1.0 * i / steps;
        // Each place is worked out from both ends and not from the step before, so rounding
        // doesn't add up and the last point falls exactly on the end.
        p.x = rubberlast[0] + Truncate(share * (1.0 * end[0] - rubberlast[0]));
        p.y = rubberlast[1] + Truncate(share * (1.0 * end[1] - rubberlast[1]));
        // Time grows by one for each pixel of the way, which gives an even speed. The added 1
        // keeps the first step later than the starting point.
        p.time = kLineStartTime + static_cast<int32_t>(share * length) + 1;
        points.QueueNext(p);
        points.DrawRun();
    }
    points.DrawRemaining();
    draw_end();
    // Only now, because the loop measures from the old start.
    std::copy_n(end, 2, rubberlast);
}

// Brings the end onto the nearest of eight directions from the start.
void constrain45(Point start, Point* end) {
    constexpr Fixed kBands[] = {25558, 77331, 128450, 180222}; // near the middle between two directions
    const int dh = end->h - start.h, dv = end->v - start.v;
    // These already lie on one of the eight directions.
    if (dh == 0 || dv == 0 || std::abs(dh) == std::abs(dv)) return;
    // Without its sign the angle is the same above and below the start, so four limits are enough
    // for eight directions.
    const Fixed angle = std::abs(FixATan2(dh, -dv));
    int h = dh, v = dv;
    if (angle <= kBands[0] || angle > kBands[3]) {
        v = 0;
    } else if (angle >= kBands[1] && angle <= kBands[2]) {
        h = 0;
    } else {
        // Both sides become their mean. An offset of 100 and 60 lies between the first two limits
        // and ends as 80 and 80; 100 and 30 lies under the first and ends level, as 100 and 0.
        const int side = (std::abs(dh) + std::abs(dv)) / 2;
        h = dh > 0 ? side : -side;
        v = dv > 0 ? side : -side;
    }
    end->h = static_cast<int16_t>(start.h + h);
    end->v = static_cast<int16_t>(start.v + v);
}

} // namespace

bool track_down_segmented(const DocEvent& e) {
    band_shown = held = false;
    if (has_origin) {
        // The mark shows where a row began before it has a line, so the second press takes it
        // away.
        remove_segment_origin(*e.area);
        e.area->picture_fixed_to_window_point(rubberlast, &band_start);
        band_end = e.localPoint;
        return true;
    }
    has_origin = true;
    // Counting up first makes the first row 1, which leaves 0 free to say that no row is open.
    ++rows;
    band_start = band_end = e.localPoint;
    Snap(e, &band_start, rubberlast);
    std::copy_n(rubberlast, 2, origin);
    mark_shown = true;
    draw_segment_origin(*e.area);
    // False tells that this press began a row; true, above, that it goes on with one.
    return false;
}

void track_move_segmented(const DocEvent& e) {
    // The old band has to go while its end is still known.
    if (band_shown) XorBand(e);
    band_end = e.localPoint;
    Fixed snapped[2];
    Snap(e, &band_end, snapped);
    held = (e.modifiers & (cmdKey | shiftKey | optionKey)) == shiftKey;
    // This comes after snapping, which could bend the line again. The snapped picture place is not
    // used here, as the release works out its own.
    if (held) constrain45(band_start, &band_end);
    XorBand(e);
}

void track_up_segmented(const DocEvent& e) {
    if (band_shown) XorBand(e);
    // Forgetting the origin ends the row but leaves its place, so a release without an open row
    // paints back to the start and closes the shape.
    if (!has_origin) return PaintLineTo(origin);
    Fixed end[2];
    // With the grid on, a held line also ends on the grid.
    held && !snaps_to_grid() ? EndHeld(*e.area, end) : Snap(e, &band_end, end);
    PaintLineTo(end);
}

bool has_line_origin() { return has_origin; }

line_row open_row() {
    line_row row{.number = has_origin ? rows : 0};
    std::copy_n(origin, 2, row.start);
    std::copy_n(rubberlast, 2, row.end);
    return row;
}

// This sets only the state of the row, not its places. Equal start and end mean that no line has
// been painted yet, so the mark is due again.
void go_on_with_row(const line_row& row) {
    has_origin = row.number != 0;
    mark_shown = has_origin && std::equal(row.start, row.start + 2, row.end);
}

void exchange_open_row(line_row& kept) {
    const line_row now = open_row();
    // A row that has ended or been followed by another must not take over old places, so the
    // numbers have to agree.
    if (!now.number || kept.number != now.number) return;
    std::copy_n(kept.start, 2, origin);
    std::copy_n(kept.end, 2, rubberlast);
    // The places that were in use go back to the caller, so a second call undoes the first.
    kept = now;
}

void draw_segment_origin(const UmbrEditArea& area) {
    if (!mark_shown) return;
    const DrawingOverPicture drawing(area);
    Point p;
    area.picture_fixed_to_window_point(origin, &p);
    Rect r;
    SetRect(&r, p.h - 3, p.v - 3, p.h + 4, p.v + 4);
    constexpr Pattern kWhite{};
    FillOval(&r, &kWhite);
    FrameOval(&r);
    MoveTo(p.h - 6, p.v);
    LineTo(p.h + 6, p.v);
    MoveTo(p.h, p.v - 6);
    LineTo(p.h, p.v + 6);
}

void remove_segment_origin(UmbrEditArea& area) {
    // The flag is cleared before the repaint is asked for, so the repaint doesn't draw the mark
    // again.
    if (!std::exchange(mark_shown, false)) return;
    Point p;
    area.picture_fixed_to_window_point(origin, &p);
    Rect r;
    // The right and bottom edges of a rectangle lie outside it, so 7 is needed to cover arms that
    // reach 6. Both must change together.
    SetRect(&r, p.h - 6, p.v - 6, p.h + 7, p.v + 7);
    area.InvalidateWindow(r);
}

void forget_line_origin() {
    if (UmbrEditArea* area = UmbrEditArea::GetCurrent()) remove_segment_origin(*area);
    // `origin` and `rubberlast` keep their values, which the closing line needs.
    has_origin = false;
}

void external_set_draw_style_brush(bool straight) {
    segmented_strokes = straight;
    // The next click then begins a new row and doesn't go on from an old end.
    if (straight) forget_line_origin();
    canvas* const doc = canvas::main_buffer;
    const bool can_follow = !straight && doc && find_layer(doc, CruiserKind::Shape, nullptr);
    enable_disable_objects_in_updt_cat(can_follow, UpdateCategory::AlignToPath, false);
    // The value sent is 1 for freehand and 0 for straight lines, the reverse of the parameter.
    update_short_dispatcher(UpdateCategory::DrawStyle, !straight, false);
}
