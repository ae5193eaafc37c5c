/*
 * Moves the points of a stroke onto the nearest place of one path, and keeps the option that lets
 * strokes follow paths. The first point with snapping on picks a shape, by preference the one that
 * was used or named shortly before, and the stroke holds on to it until it ends or snapping goes
 * off. Each point is measured against the segments of that shape, at first all of them and then
 * those around the last one hit. The shape, the segment and the time of use are shared state, so
 * only one stroke can be followed at a time.
 */
#include "Source/DocumentView/Tools/SnapToShape.h"

#include "Platform/Basics/Time.h"
#include "Source/CanvasOps/Layers/LayerWalk.h"
#include "Source/Document/LayerTree.h"
#include "Source/Document/Outlines/Flattening.h"
#include "Source/Document/Outlines/ShapeGeometry.h"
#include "Source/Document/Picture.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/DocumentView/Tools/BrushTool.h"
#include "Source/Palettes/UpdateCategories.h"
#include "Source/Program/Preferences.h"

namespace {

bool align_to_path = false;
constexpr uint32_t kPreferredTicks = 300;

shape* snap_shape = nullptr;      // of this stroke
shape* preferred_shape = nullptr; // may have left the document
uint32_t last_usage = 0;
// It is -1 while the stroke is off the path, and then the next point searches all segments.
int current_segment = -1;

fixed_pair GetClosestPointSegment(fixed_pair a, fixed_pair b, fixed_pair p) {
    // The factor 1.0 makes these differences doubles, as places far apart could overflow in Fixed.
    const double dx = 1.0 * b[0] - a[0], dy = 1.0 * b[1] - a[1], square = dx * dx + dy * dy;
    // Both ends are the same place, and the division below would be by zero.
    if (square == 0) return a;
    // The share of the way from a to b, held to the segment. From (0, 0) to (10, 0), a point at
    // (4, 3) gives 0.4 and lands on (4, 0); one at (15, 3) gives 1.5, is cut to 1 and lands on b.
    const double t = std::clamp(((1.0 * p[0] - a[0]) * dx + (1.0 * p[1] - a[1]) * dy) / square, 0.0, 1.0);
    return {static_cast<Fixed>(std::lround(a[0] + t * dx)), static_cast<Fixed>(std::lround(a[1] + t * dy))};
}

// The pieces of a curve that are shorter than the snapping distance count by their corners.
fixed_pair GetClosestPointBezier(const control_point& from, const control_point& to, fixed_pair p) {
    const std::span<const curve_point> line = bezeval(segment_between(from, to), kFixedOne);
    if (line.size() == 2) return GetClosestPointSegment(line[0].at, line[1].at, p);
    fixed_pair closest = from.point;
    for (size_t k = 0; k < line.size(); ++k) {
        // The last point has no edge after it, so it counts as a corner like the short ones.
        const bool long_edge =
            k + 1 < line.size() && GetDistance(line[k].at, line[k + 1].at) > shapes_preferences.snap_distance;
        const fixed_pair q = long_edge ? GetClosestPointSegment(line[k].at, line[k + 1].at, p) : line[k].at;
        if (GetDistance(q, p) < GetDistance(closest, p)) closest = q;
    }
    return closest;
}

bool still_prefers_shape(const fixed_pair& pen) {
    // The preference lapses when the shape hasn't been used for this many ticks.
    if (last_usage + kPreferredTicks < TickCount()) return false;
    const auto goes_on = [](auto, cruiser* item, auto, auto) { return item != preferred_shape; };
    // The walk compares addresses only, so a shape that has been deleted is not touched.
    // IsShapeInDistance reads the shape and must therefore come second.
    return flo_list_traverse_deep(canvas::main_buffer, goes_on).stopped_at &&
           IsShapeInDistance(preferred_shape, pen, shapes_preferences.snap_distance, shapes_preferences.snap_hidden);
}

void SetSnapShape(const BrushSavePnt& p) {
    const fixed_pair pen{p.x, p.y};
    if (!still_prefers_shape(pen))
        preferred_shape = static_cast<shape*>(find_layer(canvas::main_buffer, CruiserKind::Shape, pen));
    // This may be null when no shape is near; Move then looks again at the next point.
    snap_shape = preferred_shape;
    last_usage = TickCount();
    current_segment = -1;
}

void ResetSnapShape() {
    snap_shape = nullptr;
    current_segment = -1;
}

// A stroke that is on a segment can only go on to its neighbours, so that it follows the path through crossings.
bool SnapPoint(BrushSavePnt& p) {
    if (!snap_shape) return false;
    const int n = snap_shape->n_points;
    // An open path has one segment less than points. With a single point `last` is -1, and the
    // loop below doesn't run.
    int first = 0, last = snap_shape->is_open() ? n - 2 : n - 1;
    if (current_segment >= 0 && snap_shape->is_open())
        first = std::max(current_segment - 1, 0), last = std::min(current_segment + 1, last);
    else if (current_segment >= 0)
        first = current_segment - 1, last = current_segment + 1;

    const fixed_pair pen{p.x, p.y};
    // The distance is one on the screen.
    const int64_t reach = int64_t{shapes_preferences.snap_distance} * kFixedOne / canvas::main_buffer->zoom;
    Fixed best = static_cast<Fixed>(std::min<int64_t>(reach, INT32_MAX));
    current_segment = -1;
    for (int i = first; i <= last; ++i) {
        const int segment = (i + n) % n;
        const fixed_pair q = GetClosestPointBezier(snap_shape->at(segment), snap_shape->at((segment + 1) % n), pen);
        // Distances are taken from `pen`, the place before snapping, since p moves with each
        // better hit. On a tie the earlier segment stays.
        if (GetDistance(q, pen) >= best) continue;
        best = GetDistance(q, pen);
        current_segment = segment;
        p.x = q[0], p.y = q[1];
    }
    // The stroke has left the path and p is unchanged. The caller must not draw it, and the next
    // hit begins anew.
    if (current_segment < 0) Tessary::Umbrane::Tools::SnapToShape::m_bNeedDrawStart = true;
    return current_segment >= 0;
}

} // namespace

namespace Tessary::Umbrane::Tools {

bool SnapToShape::m_bNeedDrawStart = false;

bool SnapToShape::Begin(BrushSavePnt& p, bool snap) {
    ResetSnapShape();
    return Move(p, snap);
}

bool SnapToShape::Move(BrushSavePnt& p, bool snap) {
    // Without snapping the point is drawn where it is. Dropping the shape makes a later point with
    // snapping on choose afresh.
    if (!snap) return ResetSnapShape(), true;
    if (!snap_shape) SetSnapShape(p);
    last_usage = TickCount();
    return SnapPoint(p);
}

bool SnapToShape::End(BrushSavePnt& p, bool snap) {
    if (!snap) return true;
    const bool snapped = SnapPoint(p);
    // The preferred shape is kept, so a stroke that begins soon and near enough follows the same
    // path.
    ResetSnapShape();
    last_usage = TickCount();
    return snapped;
}

} // namespace Tessary::Umbrane::Tools

void set_preferred_snap_path() {
    cruiser* const item = active_item();
    if (!item || item->kind != CruiserKind::Shape) return;
    // This is only a wish: the next stroke still checks the time, the document and the distance.
    preferred_shape = static_cast<shape*>(item);
    last_usage = TickCount();
}

bool get_toggle_to_path() { return align_to_path; }

bool can_align_to_path() {
    if (canvas::main_buffer && find_layer(canvas::main_buffer, CruiserKind::Shape, nullptr) &&
        !get_draw_style_brush_value())
        return true;
    // Asking has an effect: when the answer is no, the option goes off and the palettes are told.
    align_to_path = false;
    update_bool_dispatcher(UpdateCategory::AlignToPath, false, false);
    return false;
}

void toggle_align_to_path() {
    align_to_path = !align_to_path;
    // The option itself stays on with a tool that doesn't paint; it is just shown as off.
    update_bool_dispatcher(UpdateCategory::AlignToPath,
                           align_to_path && Tessary::Umbrane::Tools::CToolSelector::GetCurrentTool()->IsBrushingTool(),
                           false);
}

bool IsShapeInDistance(shape* item, const Fixed* point, Fixed tolerance, bool include_hidden) {
    const UmbrEditArea* area = UmbrEditArea::GetCurrent();
    if (!area || !item || !point || (item->is_hidden() && !include_hidden)) return false;
    const Fixed distance = GetDistanceBezier(item, {point[0], point[1]}, tolerance);
    // INT32_MAX means that no distance was found. Otherwise the picture distance is scaled to the
    // window: 5 at a zoom of 2 counts as 10, which a tolerance of 8 refuses.
    return distance != INT32_MAX && int64_t{distance} * area->GetCanvas()->zoom / kFixedOne < tolerance;
}
