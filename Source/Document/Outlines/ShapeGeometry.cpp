/*
 * Measures shapes, maps and reverses their points, and finds distances to their paths. Measuring a
 * whole shape goes through process_shape, whose callbacks gather points into bounds or a sum,
 * while changes go straight to the control points and then renew the repeated first record. Bounds
 * don't follow such changes by themselves: shape_bounds has to run afterwards, and it derives the
 * pixel rectangle from the 16.16 bounds.
 */
#include "Source/Document/Outlines/ShapeGeometry.h"

#include "Platform/Basics/Rounding.h"
#include "Source/Core/Utilities.h"
#include "Source/Document/LayerTree.h"
#include "Source/Document/Outlines/OutlineShape.h"
#include "Source/Document/Undo/UndoItems.h"

namespace {

bool is_empty(const Fixed* bounds) { return bounds[0] > bounds[2] || bounds[1] > bounds[3]; }

void set_pixel_bounds(shape* item) {
    item->bounds = pixel_rect(item->bounds_fixed);
    item->offset_h = item->bounds.left;
    item->offset_v = item->bounds.top;
}

// Adds only the tips of mitred corners, to bounds that already include half the stroke width.
void quick_outline_bounds(shape* item) {
    const auto record = [](const control_point& cp) {
        return TControlPoint{cp.flags, cp.point, cp.out_wing, cp.next_in_wing};
    };
    shape_procs procs(kWalkPoints);
    procs.cp_proc = [&](control_point& cp, control_point* before) {
        CFixedPoint2 tip;
        if (before && cp.has_segment() &&
            MiterTip(record(*before), record(cp), item->stroke_width, item->miter_limit, tip))
            add_point_to_bounds(fixed_pair(tip), item->bounds_fixed);
        return false;
    };
    process_shape(item, procs);
}

} // namespace

// Left and top round down, right and bottom up: 1.5 to 2.25 becomes 1 to 3. Equal sides on a whole
// number give a rectangle without width.
Rect pixel_rect(const Fixed* bounds) {
    if (is_empty(bounds)) return {};
    const auto down = [](Fixed v) { return static_cast<int16_t>(v >> 16); };
    const auto up = [](Fixed v) { return Truncate<int16_t>(std::ceil(v / 65536.0)); };
    return {down(bounds[1]), down(bounds[0]), up(bounds[3]), up(bounds[2])};
}

void shape_bounds(shape* item) {
    // Follows the path that was started last, so all points of a path must come before its
    // children start.
    Fixed* measured = nullptr;
    // Finely enough that no sliver of a curve is cut off when it is drawn.
    shape_procs procs(kWalkCurves, kFixedOne / 4);
    procs.start_proc = [&](shape* path) { null_bounds(measured = path->bounds_fixed); };
    procs.fp_proc = procs.np_proc = [&](curve_point& p) { return add_point_to_bounds(p.at, measured), false; };
    procs.up_proc = [](shape* child, shape* parent) {
        add_bounds_to_bounds(child->bounds_fixed, parent->bounds_fixed);
    };
    process_shape(item, procs);

    Fixed* bounds = item->bounds_fixed;
    if (item->n_points == 1) add_point_to_bounds(item->at(0).out_wing, bounds);
    if (item->is_stroked() && !is_empty(bounds)) {
        Fixed reach = item->stroke_width / 2;
        // The corner of a square cap lies 1.41 times half the width away. For a width of 4.0 the
        // reach becomes 3.0, and the corner is at 2.83.
        if (item->is_open() && item->cap() == kSquareCap) reach += reach / 2;
        for (int side = 0; side < 4; ++side)
            bounds[side] = Truncate(1.0 * bounds[side] + (side < 2 ? -reach : reach));
        // The tips already include the stroke; added before the widening, they would be pushed out
        // once more.
        if (item->join() == kMiterJoin) quick_outline_bounds(item);
    }
    set_pixel_bounds(item);
}

void shape_wing_rect(shape* item, Fixed* bounds) {
    null_bounds(bounds);
    shape_procs procs(kWalkPoints);
    procs.cp_proc = [&](control_point& cp, control_point* before) {
        if (before) add_point_to_bounds(before->next_in_wing, bounds);
        add_point_to_bounds(cp.point, bounds);
        add_point_to_bounds(cp.out_wing, bounds);
        return false;
    };
    process_shape(item, procs);
}

// A curve stays within the hull of its four points, so these bounds hold it but may be larger than
// it needs.
void bezier_bounds(const bezier& curve, Fixed* bounds) {
    null_bounds(bounds);
    for (const fixed_pair& p : curve)
        add_point_to_bounds(p, bounds);
}

void map_shape(shape* item, const point_function& map) {
    for_each_path(item, [&](shape* path) {
        for (control_point& cp : path->points())
            for (fixed_pair* p : {&cp.point, &cp.out_wing, &cp.next_in_wing})
                *p = map(*p);
        path->repeat_first();
    });
}

// The offset is read again for each point, so it must not lie among the points being moved.
void translate_shape(shape* item, const Fixed* offset) {
    map_shape(item, [&](fixed_pair p) { return p + fixed_pair(offset[0], offset[1]); });
    shape_bounds(item);
}

// Undo records come before the change, the group's rectangle after its members. Items of other
// kinds are left alone.
void transform_shape(cruiser* item, const point_function& map) {
    if (shape* drawn = as_shape(item)) {
        for_each_path(drawn, add_shape_data_swap);
        map_shape(drawn, map);
        shape_bounds(drawn);
    } else if (item->kind == CruiserKind::Group) {
        auto* group = static_cast<cruiser_group*>(item);
        add_undo_group_bounds(group);
        for (cruiser* member : listed<cruiser>(group->children))
            transform_shape(member, map);
        compute_group_rect(group);
    }
}

// Sums twice the signed area, with y growing downwards. The square (0, 0), (0, 2), (2, 2), (2, 0)
// gives 2 * (2 + 2) = 8, so anticlockwise; a sum of 0 counts as clockwise. Taking heights from the
// first point keeps the products small and doesn't alter the sum of a closed path.
int16_t boundary_orientation(shape* item) {
    double sum = 0;
    fixed_pair first, last;
    shape_procs procs(kWalkCurves | kWalkNoChildren, 4 * kFixedOne);
    procs.fp_proc = [&](curve_point& p) { return first = last = p.at, false; };
    procs.np_proc = [&](curve_point& p) {
        sum += (1.0 * p.at[0] - last[0]) * (1.0 * p.at[1] + last[1] - 2.0 * first[1]);
        last = p.at;
        return false;
    };
    process_shape(item, procs);
    return sum > 0 ? kPathAnticlockwise : kPathClockwise;
}

void reverse_boundary(shape* item) {
    const int n = item->n_points;
    if (n < 2) return;
    std::ranges::reverse(item->points());
    item->repeat_first();
    // Record i + 1 still holds the curve between the two points, seen from its other end, so the
    // controls change places. The last point reads the repeated record, because record 0 is
    // already rewritten by then.
    for (int i = 0; i < n; ++i) {
        item->at(i).out_wing = item->at(i + 1).next_in_wing;
        item->at(i).next_in_wing = item->at(i + 1).out_wing;
    }
    item->repeat_first();
}

void orient_shape(shape* item, int16_t wanted) {
    if (item->is_open()) return;
    if (boundary_orientation(item) != wanted) reverse_boundary(item);
    for (shape* child : listed<shape>(item->children))
        orient_shape(child, static_cast<int16_t>(1 - wanted));
}

Fixed GetDistance(fixed_pair a, fixed_pair b) {
    return RoundHalfEven(std::hypot(1.0 * a[0] - b[0], 1.0 * a[1] - b[1]));
}

// The nearest place is held between the ends: from (0, 0) to (10, 0), the point (13, 4) gives 1.3,
// cut to 1.0, and a distance of 5. Equal ends are handled first, as they would divide by 0.
Fixed GetDistanceSegment(fixed_pair a, fixed_pair b, fixed_pair q) {
    if (a == b) return GetDistance(a, q);
    const double dx = 1.0 * b[0] - a[0], dy = 1.0 * b[1] - a[1];
    const double along =
        std::clamp(((1.0 * q[0] - a[0]) * dx + (1.0 * q[1] - a[1]) * dy) / (dx * dx + dy * dy), 0.0, 1.0);
    return GetDistance({RoundHalfEven(a[0] + along * dx), RoundHalfEven(a[1] + along * dy)}, q);
}

Fixed GetDistanceBezier(const bezier& curve, fixed_pair q, Fixed tolerance) {
    const std::span<const curve_point> points = bezeval(curve, kFixedOne);
    // Short pieces are measured from their first point only, so the end of the curve is taken
    // here.
    Fixed least = GetDistance(curve[3], q);
    for (size_t i = 1; i < points.size(); ++i) {
        const fixed_pair a = points[i - 1].at, b = points[i].at;
        least = std::min(least, GetDistance(a, b) > tolerance ? GetDistanceSegment(a, b, q) : GetDistance(a, q));
    }
    return least;
}

// Gives INT32_MAX when there is no segment, as for an open path of one point.
Fixed GetDistanceBezier(const shape* item, fixed_pair q, Fixed tolerance) {
    Fixed least = INT32_MAX;
    for (int i = 0; i < item->n_points && item->after(i); ++i)
        least = std::min(least, GetDistanceBezier(segment_between(item->at(i), *item->after(i)), q, tolerance));
    return least;
}
