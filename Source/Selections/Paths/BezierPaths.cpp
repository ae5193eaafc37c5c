/*
 * Turns chains of Bezier control points into short line segments and answers questions about
 * polygon, bounds and inside from the curves. flatten halves a curve until it is nearly straight,
 * bezier_segments runs it from each control point to the next, and the polygon and the inside test
 * receive the pieces through a callback. Holes are handled by recursion over the holes queue.
 */
#include "Source/Selections/Paths/BezierPaths.h"

#include "Platform/Basics/Companion.h"
#include "Platform/Basics/CoreFoundation.h"
#include "Platform/Basics/Files.h"
#include "Source/Document/LayerTree.h"
#include "Source/FileIO/Native/RiffFormat.h"
#include "Source/Scripting/Recording.h"
#include "Source/Selections/PathPrimitives.h"
#include "Source/Selections/Paths/SelectionPath.h"

#include <numeric>

namespace {

constexpr Fixed kFlatness = kFixedOne / 4;

// Control points form a ring: after the last comes the first. The argument must be an element of
// path.control_points itself, as it is found by its address.
const frisket_control_point& following(const frisket& path, const frisket_control_point& control) {
    return &control == &path.control_points.back() ? path.control_points.front() : (&control)[1];
}

void flatten(const std::array<CFixedPoint2, 4>& b, int depth, const std::function<void(CFixedPoint2)>& to) {
    if (b[0] == b[1] && b[2] == b[3]) return to(b[3]);
    const auto mid = [](CFixedPoint2 p, CFixedPoint2 q) { return CFixedPoint2(std::midpoint(p.x, q.x), std::midpoint(p.y, q.y)); };
    const CFixedPoint2 l1 = mid(b[0], b[1]), c = mid(b[1], b[2]), r2 = mid(b[2], b[3]), l2 = mid(l1, c), r1 = mid(c, r2), m = mid(l2, r1);
    const double dx = 1.0 * b[3].x - b[0].x, dy = 1.0 * b[3].y - b[0].y;
    // This is the distance of the curve's middle from the chord times the chord's length, so the
    // test below needs no division and a chord of length 0 does no harm.
    const double off = std::abs(dx * (1.0 * m.y - b[0].y) - dy * (1.0 * m.x - b[0].x));
    // The first split is unconditional, because the middle of an S-shaped curve can lie on its
    // chord. Depth 8 limits a curve to 256 parts of two segments each.
    if (depth == 8 || (depth > 0 && off < kFlatness * std::hypot(dx, dy))) return to(m), to(b[3]);
    flatten({b[0], l1, l2, m}, depth + 1, to);
    flatten({m, r1, r2, b[3]}, depth + 1, to);
}

} // namespace

void bezier_segments(const frisket* path, const std::function<void(CFixedPoint2, CFixedPoint2)>& piece) {
    for (const frisket_control_point& control : path->control_points) {
        CFixedPoint2 from = control.anchor;
        flatten({from, control.c1, control.c2, following(*path, control).anchor}, 0, [&](CFixedPoint2 to) { piece(std::exchange(from, to), to); });
    }
}

void bezier_to_frisket(frisket* path) {
    if (!path->group) {
        if (path->control_points.empty()) return;
        path->points.clear();
        // Only the starts are kept, since each end is the start of the next piece; the first point
        // is then repeated to close the polygon.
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
    // What lies in a child lies in a hole and so outside this path.
    if (in_a_child || !path->has(frisket::kBezierClosed)) return false;
    bezier_segments(path, [&](CFixedPoint2 a, CFixedPoint2 b) { inside ^= findcrossing(point, a, b) != 0; });
    return inside;
}

void bezier_frisket_bounds(const frisket* path, Fixed* bounds) {
    for (const frisket_control_point& control : path->control_points) {
        add_to_bounds(control.anchor, bounds);
        // c1 and c2 shape the curve to the next point, and an open path has none after its last.
        if (&control == &path->control_points.back() && !path->has(frisket::kBezierClosed)) break;
        add_to_bounds(control.c1, bounds);
        add_to_bounds(control.c2, bounds);
    }
}
