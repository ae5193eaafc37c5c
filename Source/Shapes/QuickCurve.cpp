#include "Source/Shapes/QuickCurve.h"

#include "Source/Core/Utilities.h"
#include "Source/Document/Undo/UndoItems.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/DocumentView/Redraw.h"
#include "Source/Scripting/TokenFields.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Selections/SelectionCommands.h"
#include "Source/Shapes/CurveFitting.h"
#include "Source/Shapes/PackedShape.h"
#include "Source/Shapes/PathStrings.h"
#include "Source/Shapes/PenTool.h"
#include "Source/Shapes/PointEditing.h"
#include "Source/Shapes/PointSelection.h"
#include "Source/Shapes/ShapeEdit.h"
#include "Source/Shapes/ShapeGeometry.h"
#include "Source/Shell/MenuBar.h"
#include "Source/strokes/Spooler.h"

namespace {

Fixed closing_reach(const UmbrEditArea& area) { return 4 * area.one_pixel(); }

// Takes the tremor out of the middle one of three samples, unless it is a corner.
fixed_pair smoothed(fixed_pair p0, fixed_pair p1, fixed_pair p2) {
    constexpr double kCorner = 5.0 * kFixedOne;
    const fixed_pair chord = p2 - p0, out = p1 - p0;
    const double across = std::abs(1.0 * chord[0] * out[1] - 1.0 * chord[1] * out[0]);
    return across < kCorner * GetDistance(p0, p2) ? halfway(halfway(p0, p2), p1) : p1;
}

// The samples of the pen in the window, until it is lifted.
std::vector<fixed_pair> follow_pen(const DocEvent& e) {
    const DrawingOverPicture drawing(*e.area);
    PenMode(patXor);
    const auto whole = [](Fixed v) { return static_cast<int16_t>((v + 0x8000) >> 16); };
    const auto trace = [&](fixed_pair a, fixed_pair b) {
        MoveTo(whole(a[0]), whole(a[1])), LineTo(whole(b[0]), whole(b[1]));
    };
    const fixed_pair origin((e.globalPoint.h - e.localPoint.h) * kFixedOne,
                            (e.globalPoint.v - e.localPoint.v) * kFixedOne);
    CSpooler& spooler = CSpooler::getInstance();
    spooler.mouseDown(e.localPoint, e.when);
    std::vector<fixed_pair> samples;
    int32_t lasttime = 0;
    for (BrushSavePnt packet; spooler.dragEvent(&packet);) {
        const fixed_pair place = fixed_pair(packet.x, packet.y) - origin;
        if (!samples.empty()) {
            const int dx = whole(place[0]) - whole(samples.back()[0]), dy = whole(place[1]) - whole(samples.back()[1]);
            if (dx * dx + dy * dy <= (packet.time - lasttime <= 2 ? 9 : 1)) continue;
        }
        if (samples.size() > 1) {
            samples.back() = smoothed(samples.end()[-2], samples.back(), place);
            trace(samples.end()[-2], samples.back());
        }
        samples.push_back(place);
        lasttime = packet.time;
    }
    spooler.mouseUp();
    for (size_t i = 2; i < samples.size(); ++i)
        trace(samples[i - 2], samples[i - 1]);
    return samples;
}

void continue_path(const UmbrEditArea& area, const point_hit& end, const shape& more) {
    shape* path = end.path;
    begin_shape_edit(kContinuePathCommand);
    add_shape_data_swap(path);
    if (end.index == 0) reverse_edges(path);
    std::vector<control_point> points(path->points().begin(), path->points().end() - 1);
    points.insert(points.end(), more.points().begin(), more.points().end());
    const bool closes = points.size() > 2 && within(points.front().point, points.back().point, closing_reach(area));
    if (closes) points.pop_back();
    if (!path->set_points(points) || !closes) return;
    path->set_flag(kPathOpen, false);
    paint_new_path(path);
}

void attach_quick_curve_data(const UmbrEditArea& area, std::unique_ptr<shape> fitted) {
    const RecordingPause pause;
    const point_hit end = selected_path_end();
    shape* path = end.path;
    do_selection_none(area.GetCanvas());
    if (path && fitted->is_open() && shape_pt_in_hotspot(area, fitted->at(0).point, path->at(end.index).point)) {
        continue_path(area, end, *fitted);
    } else {
        begin_shape_edit(token_quick_curve_data);
        insqueue(area.GetCanvas()->children.prev, path = fitted.release());
        add_undo_insert(path, nullptr);
        paint_new_path(path);
    }
    deselect_all_control_points();
    path->points().back().flags |= kPointSelected;
    path_changed(path);
    control_point_shape_selection_scan();
    layers_changed();
}

} // namespace

std::unique_ptr<shape> track_quick_curve(const DocEvent& e) {
    std::vector<fixed_pair> points = follow_pen(e);
    for (fixed_pair& p : points)
        e.area->window_fixed_to_picture_fixed(fixed_pair(p), p);
    return points2shape(e.canvas, std::move(points), closing_reach(*e.area));
}

void quick_curve_down(const DocEvent& e) {
    std::unique_ptr<shape> fitted = track_quick_curve(e);
    if (!fitted) {
        deselect_all_control_points();
        control_point_shape_selection_scan();
        return rec_full_selection_path();
    }
    const std::vector<uint8_t> packed = pack_shapes(fitted.get(), 1);
    rec_body_token(nullptr, token_quick_curve_data, 0, std::string(packed.begin(), packed.end()));
    attach_quick_curve_data(*e.area, std::move(fitted));
    rec_new_shape_attributes();
}

void close_straight(shape* path) {
    if (!path->is_open()) return;
    control_point& last = path->points().back();
    last = {last.flags | kPointCurve, last.point, last.point, path->at(0).point};
    path->set_flag(kPathOpen, false);
    path->repeat_first();
}

void quick_curve_close() {
    bool begun = false;
    for_each_selected_shape([&](shape* path) {
        if (!path->is_open() || path->n_points < 2) return;
        if (!std::exchange(begun, true)) begin_shape_edit(token_quick_curve_close);
        add_shape_data_swap(path);
        inval_shape_with_wings(path);
        close_straight(path);
        paint_new_path(path);
        path_changed(path);
    });
    if (begun) rec_token(token_quick_curve_close);
    menu_update();
}

void quick_curve_step(PointStep step) {
    const std::vector<point_hit> selected = control_point_scan();
    if (selected.size() != 1) return;
    const auto [path, index, part] = selected[0];
    const int last = path->n_points - 1, places[] = {0, last, std::min(index + 1, last), std::max(index - 1, 0)};
    path->at(index).flags &= ~kPointSelected;
    path->at(places[static_cast<int>(step)]).flags |= kPointSelected;
    path_changed(path);
    rec_full_selection_path();
}

bool proc_quick_curve_close(int16_t mode, session_channel* channel, token_header* header, char** cursor,
                            bool alternate) {
    return handle_command(token_quick_curve_close, mode, channel, header, cursor, alternate, quick_curve_close);
}

bool proc_quick_curve_data(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool) {
    std::string data;
    if (mode == kParseMode)
        return parse_token_body(cursor, BodyForm::hex, data) &&
               (rec_body_token(channel, token_quick_curve_data, 0, data), true);
    if (!get_token_body(channel, header, 0, data)) return false;
    if (mode == kPrintMode) print_token_body("quick_curve_data", BodyForm::hex, data);
    if (mode != kPlayMode) return true;

    rec_body_token(nullptr, token_quick_curve_data, 0, data);
    cruiser_group unpacked;
    const UmbrEditArea* area = UmbrEditArea::GetCurrent();
    if (!area || !unpack_shapes(std::vector<uint8_t>(data.begin(), data.end()), &unpacked.children)) return false;
    if (emptyqueue(&unpacked.children)) return true;
    std::unique_ptr<shape> fitted(static_cast<shape*>(unpacked.children.next));
    remqueue(fitted.get());
    if (fitted->n_points > 0) attach_quick_curve_data(*area, std::move(fitted));
    return true;
}
