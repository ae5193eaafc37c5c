#include "Source/Document/Outlines/BezierPaths.h"

#include "Source/Document/Outlines/Flattening.h"
#include "Source/Document/Outlines/PathPrimitives.h"
#include "Source/Selections/Paths/SelectionPath.h"

namespace {

constexpr Fixed kFlatness = kFixedOne / 4;

const frisket_control_point& following(const frisket& path, const frisket_control_point& control) {
    return &control == &path.control_points.back() ? path.control_points.front() : (&control)[1];
}

} // namespace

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
    if (path->group) return in_a_child;
    if (in_a_child || !path->has(frisket::kBezierClosed)) return false;
    bezier_segments(path, [&](CFixedPoint2 a, CFixedPoint2 b) { inside ^= findcrossing(point, a, b) != 0; });
    return inside;
}

void bezier_frisket_bounds(const frisket* path, Fixed* bounds) {
    for (const frisket_control_point& control : path->control_points) {
        add_to_bounds(control.anchor, bounds);
        if (&control == &path->control_points.back() && !path->has(frisket::kBezierClosed)) break;
        add_to_bounds(control.c1, bounds);
        add_to_bounds(control.c2, bounds);
    }
}
