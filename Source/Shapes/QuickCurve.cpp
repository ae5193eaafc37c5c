/*
 * Turns a freehand stroke into a fitted path, closes open paths and steps the selection along a
 * path. A live stroke runs through follow_pen, which leaves its points in entry_frisket, then
 * through the fit, the record and attach_quick_curve_data. A played stroke is unpacked instead and
 * joins the same road at the record. The record has to come before attaching, which pauses
 * recording and may change the very selection that decides whether a path is continued.
 */
#include "Source/Shapes/QuickCurve.h"

#include "Platform/Events/ClickMemory.h"
#include "Source/CanvasOps/Layers/LayerHints.h"
#include "Source/Dialogs/Hints.h"
#include "Source/Document/Outlines/ShapeGeometry.h"
#include "Source/Document/Undo/StepCommands.h"
#include "Source/Document/Undo/UndoItems.h"
#include "Source/Document/Undo/UndoStep.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/DocumentView/Redraw.h"
#include "Source/Scripting/Playback.h"
#include "Source/Scripting/TokenForms.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Selections/FloatingSelection.h"
#include "Source/Selections/Paths/PathPicking.h"
#include "Source/Selections/SelectionCommands.h"
#include "Source/Shapes/CurveFitting.h"
#include "Source/Shapes/PackedShape.h"
#include "Source/Shapes/PathStrings.h"
#include "Source/Shapes/PenTool.h"
#include "Source/Shapes/PointEditing.h"
#include "Source/Shapes/PointSelection.h"
#include "Source/Shapes/ShapeEdit.h"
#include "Source/strokes/Spooler.h"

namespace {

// The fit and continue_path share this distance, so both judge alike whether two ends meet.
Fixed closing_reach(const UmbrEditArea& area) { return 4 * area.one_pixel(); }

// Takes the tremor out of the middle one of three samples, unless it is a corner.
fixed_pair smoothed(fixed_pair p0, fixed_pair p1, fixed_pair p2) {
    // The cross product is the length of the chord times the distance of p1 from it, so this
    // compares that distance with 5 without dividing. For (0,0), (5,4), (10,0) the distance is 4
    // and the middle becomes (5,2); (5,6) stays as a corner. When p0 and p2 coincide, both sides
    // are 0 and p1 stays. The factor 1.0 keeps the products from overflowing.
    constexpr double kCorner = 5.0 * kFixedOne;
    const fixed_pair chord = p2 - p0, out = p1 - p0;
    const double across = std::abs(1.0 * chord[0] * out[1] - 1.0 * chord[1] * out[0]);
    return across < kCorner * GetDistance(p0, p2) ? halfway(halfway(p0, p2), p1) : p1;
}

// Hands the samples of the pen to the freehand path, one behind the pointer, and draws their trail. Returns whether it
// was drawn: the tip slips in a mere tap, too.
bool follow_pen(const DocEvent& e) {
    struct sample {
        fixed_pair at; // in the window
        int32_t time;
    };
    // Rounds to the nearest pixel: 2.4 gives 2 and 2.5 gives 3.
    const auto whole = [](Fixed v) { return static_cast<int16_t>((v + 0x8000) >> 16); };
    std::vector<sample> samples;
    const auto hand_on = [&](size_t i) {
        i == 0 ? frisket_first_point(*e.area, samples[i].at) : frisket_next_point(*e.area, samples[i].at);
        put_dig_point(entry_frisket.points.back());
        if (i == 0) return;
        const DrawingOverPicture drawing(*e.area);
        PenMode(patXor);
        MoveTo(whole(samples[i - 1].at[0]), whole(samples[i - 1].at[1]));
        LineTo(whole(samples[i].at[0]), whole(samples[i].at[1]));
    };
    // Global less local gives the corner of the window. With 300 global and 120 local it is 180,
    // so a packet at 310 lies at 130 in the window.
    const fixed_pair origin((e.globalPoint.h - e.localPoint.h) * kFixedOne,
                            (e.globalPoint.v - e.localPoint.v) * kFixedOne);
    const PortGuard port(GetWindowPort(e.window));
    CSpooler& spooler = CSpooler::getInstance();
    spooler.mouseDown(e.localPoint, e.when);
    entry_frisket_init();
    for (BrushSavePnt packet; spooler.dragEvent(&packet);) {
        const sample next{fixed_pair(packet.x, packet.y) - origin, packet.time};
        if (const size_t count = samples.size(); count > 0) {
            sample& last = samples.back();
            const int dx = whole(next.at[0]) - whole(last.at[0]), dy = whole(next.at[1]) - whole(last.at[1]);
            // A packet is measured against the last sample kept, so slow movement adds up until it
            // counts. Within 2 ticks it must be more than 3 pixels away, later more than 1: a step
            // of (2,2) has the square 8 and is dropped at first, but kept after 3 ticks.
            if (dx * dx + dy * dy <= (next.time - last.time <= 2 ? 9 : 1)) continue;
            // A sample can be smoothed only when its successor is known, which is why handing on
            // stays one behind. The first has no predecessor and stays as it is.
            if (count > 1) last.at = smoothed(samples[count - 2].at, last.at, next.at);
            hand_on(count - 1);
        }
        samples.push_back(next);
    }
    spooler.mouseUp();
    // With fewer than two samples nothing was handed on, so there is no trail to remove.
    if (samples.size() < 2) return false;
    hand_on(samples.size() - 1);
    // Has the area of the trail redrawn, for taps as well, since their trail was drawn too.
    inval_bounds(*e.area, entry_frisket.bounds);
    constexpr int32_t kLongestTap = 18; // ticks
    constexpr double kLongestSlip = 8;  // in the window; the way around a small loop is longer
    double length = 0;
    for (size_t i = 1; i < samples.size(); ++i)
        length += GetDistance(samples[i - 1].at, samples[i].at) / double{kFixedOne};
    const auto slips = [&](const sample& s) { return AreOnePlace({whole(s.at[1]), whole(s.at[0])}, e.localPoint, 0); };
    // One sign of intent is enough. A press of 10 ticks with 5 pixels of way, all of it near the
    // start, is a tap; the same way in 25 ticks is a stroke.
    return samples.back().time - samples[0].time > kLongestTap || length > kLongestSlip ||
           !std::ranges::all_of(samples, slips);
}

void continue_path(const UmbrEditArea& area, const point_hit& end, const shape& more) {
    shape* path = end.path;
    begin_item_edit(kContinuePathCommand);
    add_shape_data_swap(path);
    deselect_pixels_in_edit(area.GetCanvas());
    deselect_all_control_points();
    // New points are added at the back, so a path continued from its first point is turned round.
    if (end.index == 0) reverse_edges(path);
    // The old end gives way to the first new point, which brings the controls of the curve that
    // leaves it. A path of 4 points and a stroke of 3 make 6.
    std::vector<control_point> points(path->points().begin(), path->points().end() - 1);
    points.insert(points.end(), more.points().begin(), more.points().end());
    const bool closes = points.size() > 2 && within(points.front().point, points.back().point, closing_reach(area));
    // The last curve then arrives at the first point, and a second point in that place would be
    // one too many.
    if (closes) points.pop_back();
    if (!path->set_points(points) || !closes) return;
    path->set_flag(kPathOpen, false);
    paint_closed_path(path);
}

void attach_quick_curve_data(const UmbrEditArea& area, std::unique_ptr<shape> fitted) {
    // The callers have recorded the curve already, and this lasts until the function returns.
    const RecordingPause pause;
    const point_hit end = path_to_continue();
    shape* path = end.path;
    if (path && fitted->is_open() && shape_pt_in_hotspot(area, fitted->at(0).point, path->at(end.index).point)) {
        continue_path(area, end, *fitted);
    } else {
        // The document takes over the shape here. A continued path only copies the points, and the
        // fitted shape is freed on return.
        insert_new_shape(area.GetCanvas(), path = fitted.release(), token_quick_curve_data);
        paint_new_path(path);
    }
    take_in_hand(path);
    // Leaves the end selected, so that the next stroke can continue from it. The layers can follow
    // only after this flag is set.
    path->points().back().flags |= kPointSelected;
    path_changed(path);
    control_point_shape_selection_scan();
    layers_changed();
}

constexpr token_field kSizeField[] = {{"size", kLongField, 0, 0, 100000000, {0, list_row::kNone}}};
constexpr body_token kPackedCurve{token_quick_curve_data, kSizeField};

void rec_quick_curve(shape& fitted) {
    const std::vector<uint8_t> packed = pack_shapes(&fitted, 1);
    const auto size = static_cast<int32_t>(packed.size());
    rec_body(kPackedCurve, &size, packed);
}

// With one control on the last point and the other on the first, the closing curve is a straight
// line.
void close_straight(shape* path) {
    control_point& last = path->points().back();
    last = {last.flags | kPointCurve, last.point, last.point, path->at(0).point};
    path->set_flag(kPathOpen, false);
}

} // namespace

std::unique_ptr<shape> track_quick_curve(const DocEvent& e) {
    settle_floaters(e.canvas, e.canvas->current_layer);
    std::unique_ptr<shape> fitted;
    if (follow_pen(e))
        fitted = points2shape({entry_frisket.points.begin(), entry_frisket.points.end()}, closing_reach(*e.area));
    if (!fitted) {
        deselect_all_control_points();
        select_nothing(e.canvas);
    }
    return fitted;
}

void quick_curve_down(const DocEvent& e) {
    std::unique_ptr<shape> fitted = track_quick_curve(e);
    if (!fitted) {
        control_point_shape_selection_scan();
        return rec_full_selection_path();
    }
    make_shape_name(e.canvas, fitted.get(), kPathShape);
    // The selected points are recorded ahead of the curve, because playback looks at them to
    // choose between a new path and a continued one.
    rec_points_to_edit();
    rec_quick_curve(*fitted);
    attach_quick_curve_data(*e.area, std::move(fitted));
    rec_new_shape_attributes();
}

void quick_curve_close() {
    bool begun = false, closed = false;
    const shape* drawn = nullptr;
    // The path in hand must be known before the second pass, which changes the paths.
    for_each_marked_shape([&](shape* path) { drawn = is_in_hand(path) ? path : drawn; });
    for_each_marked_shape([&](shape* path) {
        closed = closed || !path->is_open();
        if (!path->is_open() || path->n_points < 2) return;
        // The undo step opens at the first path that can be closed, so a command that finds none
        // leaves no empty step.
        if (!std::exchange(begun, true)) begin_item_edit(token_quick_curve_close);
        add_shape_data_swap(path);
        inval_shape_with_wings(path);
        close_straight(path);
        if (path == drawn) paint_closed_path(path); // others keep their own colours
        path_changed(path);
    });
    constexpr int16_t kClosedAlready = 350;
    if (!begun) return closed ? show_hint(kClosedAlready) : tell_why_no_shape();
    rec_token(token_quick_curve_close);
    rec_new_shape_attributes();
}

void quick_curve_step(PointStep step) {
    const std::vector<point_hit> selected = control_point_scan();
    if (selected.size() != 1) return;
    const auto [path, index, part] = selected[0];
    // In the order of PointStep. Steps stop at the ends and do not wrap: with 5 points, next from
    // index 4 stays at 4.
    const int last = path->n_points - 1, places[] = {0, last, std::min(index + 1, last), std::max(index - 1, 0)};
    // Cleared before the other is set, so a step that goes nowhere leaves its point selected.
    path->at(index).flags &= ~kPointSelected;
    path->at(places[static_cast<int>(step)]).flags |= kPointSelected;
    path_changed(path);
    rec_full_selection_path();
}

COMMAND_HANDLER(quick_curve_close, quick_curve_close)

bool proc_quick_curve_data(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool) {
    int32_t size = 0;
    std::vector<uint8_t> packed;
    if (!handle_head(token_quick_curve_data, kSizeField, &size, mode, channel, cursor) ||
        !handle_body(kPackedCurve, &size, size, packed, mode, channel, header, cursor))
        return false;
    if (mode != kPlayMode) return true;

    cruiser_group unpacked;
    const UmbrEditArea* area = UmbrEditArea::GetCurrent();
    if (!area || !unpack_shapes(packed, &unpacked.children)) return false;
    if (emptyqueue(&unpacked.children)) return true;
    std::unique_ptr<shape> fitted(static_cast<shape*>(unpacked.children.next));
    // Taken out of the group, which would otherwise still hold a shape that the pointer owns.
    // Further shapes in the data are not used.
    remqueue(fitted.get());
    if (fitted->n_points == 0) return true;
    if (const playback_state& state = played_state(cursor); state.mapping)
        map_shape(fitted.get(), [&](fixed_pair place) {
            xform_fixed_pnt(&state, place);
            return place;
        });
    // Recorded after mapping, so the new record holds the places of this document.
    rec_quick_curve(*fitted);
    canvas* doc = area->GetCanvas();
    ++doc->name_counters[kShapeCounter]; // it has its name already
    settle_floaters(doc, doc->current_layer);
    attach_quick_curve_data(*area, std::move(fitted));
    return true;
}
