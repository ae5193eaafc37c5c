/*
 * Flattens the curves of selection paths into polygons, tests points against those curves, takes
 * bounds from control points, and turns the fill or stroke of a shape into a path. bezier_segments
 * feeds both the polygon maker and the point test, so the two see the same pieces. A fill starts
 * as control points and is then flattened; a stroke arrives as rings of points.
 */
#include "Source/Document/Outlines/BezierPaths.h"

#include "Source/Core/Utilities.h"
#include "Source/Document/Outlines/Flattening.h"
#include "Source/Document/Outlines/OutlineStroke.h"
#include "Source/Document/Outlines/PathPrimitives.h"
#include "Source/Document/Outlines/Shape.h"

namespace {

constexpr Fixed kFlatness = kFixedOne / 4;

// Finds the successor by address, so the control point must be an element of the path itself, not
// a copy.
const frisket_control_point& following(const frisket& path, const frisket_control_point& control) {
    return &control == &path.control_points.back() ? path.control_points.front() : (&control)[1];
}

} // namespace

// The last curve runs back to the first anchor even when the path is open. The callback runs while
// bezeval's shared array is being read, so it must not flatten anything.
void bezier_segments(const frisket* path, const std::function<void(CFixedPoint2, CFixedPoint2)>& piece) {
    for (const frisket_control_point& control : path->control_points) {
        const auto points =
            bezeval({control.anchor, control.c1, control.c2, following(*path, control).anchor}, kFlatness);
        for (size_t i = 1; i < points.size(); ++i)
            piece(points[i - 1].at, points[i].at);
    }
}

void bezier_to_frisket(frisket* path) {
    if (!path->group) {
        if (path->control_points.empty()) return;
        path->points.clear();
        // Pushing just the start of each piece avoids doubles, as its end starts the next. Four
        // straight sides give four points, and the repeated first makes five.
        bezier_segments(path, [&](CFixedPoint2 from, CFixedPoint2) { path->points.push_back(from); });
        path->points.push_back(path->points.front());
        path->set(frisket::kControlPoints | frisket::kRepresentative, false);
    }
    for (frisket* child : listed<frisket>(path->holes))
        bezier_to_frisket(child);
}

bool point_inside_bezier(const frisket* path, CFixedPoint2 point) {
    bool in_a_child = false, inside = false;
    for (const frisket* child : listed<const frisket>(path->holes))
        in_a_child = in_a_child || point_inside_bezier(child, point);
    // A group is the union of its members; in a plain path, a point within a hole is outside.
    if (path->group) return in_a_child;
    if (in_a_child || !path->has(frisket::kBezierClosed)) return false;
    bezier_segments(path, [&](CFixedPoint2 a, CFixedPoint2 b) { inside ^= findcrossing(point, a, b) != 0; });
    return inside;
}

// A curve stays within the hull of its four points, so the box holds it but may be larger.
void bezier_frisket_bounds(const frisket* path, Fixed* bounds) {
    for (const frisket_control_point& control : path->control_points) {
        add_to_bounds(control.anchor, bounds);
        if (&control == &path->control_points.back() && !path->has(frisket::kBezierClosed)) break;
        add_to_bounds(control.c1, bounds);
        add_to_bounds(control.c2, bounds);
    }
}

// --- Paths of shapes

namespace {

constexpr uint16_t kShown = frisket::kSelected | frisket::kRendered;

// The rings keep their directions, by which the winding rule leaves the inside of a closed path free.
std::unique_ptr<frisket> outline_frisket(shape* item) {
    std::unique_ptr<frisket> outline;
    for (const stroke_ring& ring : stroke_outline(item)) {
        auto path = std::make_unique<frisket>();
        path->flags = kShown | frisket::kWinding;
        path->points.assign(ring.begin(), ring.end());
        path->points.push_back(ring.front());
        // The comma brings the new ring's bounds up to date before the test. If the new ring
        // surrounds the first one, they change places and the old one becomes the hole; once a
        // hole is attached, the outer ring stays.
        if (outline && pt_in_frisket(outline->points.front(), (frisket_bounds(path.get()), path.get())) &&
            emptyqueue(&outline->holes))
            std::swap(outline, path);
        if (outline)
            append_frisket(outline->holes, path.release());
        else
            outline = std::move(path);
    }
    return outline;
}

std::unique_ptr<frisket> fill_frisket(const shape* item) {
    if (item->n_points == 0) return nullptr;
    auto path = std::make_unique<frisket>();
    path->flags = kShown | frisket::kBezierClosed | frisket::kControlPoints;
    path->set(frisket::kWinding, !item->is_even_odd());
    for (const control_point& cp : item->points())
        path->control_points.push_back({cp.flags, cp.point, cp.out_wing, cp.next_in_wing});
    // An open shape is closed by a straight side: with c1 on the last point and c2 on the first,
    // bezeval yields just its two ends.
    if (const fixed_pair last = item->points().back().point; item->is_open())
        path->control_points.back() = {kPointCurve, last, last, item->at(0).point};
    for (const shape* child : listed<const shape>(item->children))
        if (std::unique_ptr<frisket> hole = fill_frisket(child)) append_frisket(path->holes, hole.release());
    return path;
}

} // namespace

std::unique_ptr<frisket> shape_to_frisket(shape* item, bool stroke) {
    std::unique_ptr<frisket> path = stroke ? outline_frisket(item) : fill_frisket(item);
    if (!path) return nullptr;
    p32strcpy(path->name, item->name);
    if (!stroke) bezier_to_frisket(path.get());
    // Without holes the direction does not matter, as a lone contour fills alike either way round.
    if (!stroke && !emptyqueue(&path->holes)) orient_frisket(path.get(), false);
    frisket_bounds(path.get());
    return path;
}
