/*
 * Copies, orients, measures, moves and hit-tests selection paths. They form trees: the members of
 * a group and the holes of a plain path hang from the same `holes` queue, and the recursive
 * functions descend through it. Edges are taken between neighbouring points only, so a polygon has
 * to end with its first point again. Bounds hold the least x and y and then the greatest, and are
 * inverted when empty; they are stored, so whatever moves points has to find them anew.
 */
#include "Source/Document/Outlines/PathPrimitives.h"

#include "Platform/Basics/Rounding.h"
#include "Source/Core/Utilities.h"
#include "Source/Document/Outlines/BezierPaths.h"
#include "Source/Document/Outlines/Shape.h"

namespace {

// The 16.16 product, towards zero.
int64_t product(double a, double b) { return Truncate<int64_t>(a * b / kFixedOne); }

// The range is symmetric, so a result can be negated without overflow.
Fixed saturated(int64_t value) { return static_cast<Fixed>(std::clamp<int64_t>(value, -INT32_MAX, INT32_MAX)); }

bool is_empty(const Fixed* bounds) { return bounds[0] > bounds[2]; }

} // namespace

// The copy belongs to no queue, because its links start afresh. Its holes are copied in depth,
// since copy_frisket_queue comes back here for each of them.
frisket::frisket(const frisket& other)
    : queue(), flags(other.flags), points(other.points), control_points(other.control_points),
      grouplevel(other.grouplevel), feather_radius(other.feather_radius), opacity(other.opacity), group(other.group),
      open(other.open) {
    std::ranges::copy(other.bounds, bounds);
    std::ranges::copy(other.name, name);
    copy_frisket_queue(&holes, &other.holes);
}

void free_frisket_queue(queue* paths) {
    if (paths->next) free_records<frisket>(*paths);
}

void copy_frisket_queue(queue* to, const queue* from) {
    initqueue(to);
    for (const frisket* path : listed<const frisket>(*from))
        append_frisket(*to, copyfrisket(path));
}

// A plain path answers for itself, whatever its holes are. A group's own flag is not read, and an
// empty group answers false.
bool are_rendered_friskets_in(const frisket* path) {
    if (!path->group) return path->has(frisket::kRendered);
    for (const frisket* member : listed<const frisket>(path->holes))
        if (are_rendered_friskets_in(member)) return true;
    return false;
}

void copy_rendered_frisket_queue(queue* to, const queue* from) {
    initqueue(to);
    for (const frisket* path : listed<const frisket>(*from))
        if (are_rendered_friskets_in(path)) append_frisket(*to, copyfrisket(path));
}

// `to` is not started anew, which lets the recursion gather the members of nested groups in one
// queue; the caller must have set it up.
void copy_rendered_friskets(const queue* from, queue* to) {
    for (const frisket* path : listed<const frisket>(*from)) {
        if (path->group) {
            copy_rendered_friskets(&path->holes, to);
        } else if (path->has(frisket::kRendered)) {
            frisket* copied = copyfrisket(path);
            copied->set(frisket::kSelected, false);
            append_frisket(*to, copied);
        }
    }
}

// An empty queue or group passes.
bool all_representative_friskets(const queue* paths) {
    for (const frisket* path : listed<const frisket>(*paths))
        if (!(path->group ? all_representative_friskets(&path->holes) : path->has(frisket::kRepresentative)))
            return false;
    return true;
}

// Sums twice the signed area, with y downwards. A 10 by 5 rectangle walked right, down, left and
// up gives 0, 0, -10 * 10 and 0, so it is clockwise. Heights are taken from the first point to
// keep the numbers small. A path without area counts as counter-clockwise.
bool pts_ort(const frisket* path) {
    const auto& p = path->points;
    double sum = 0;
    for (size_t i = 1; i < p.size(); ++i) {
        const double height = 1.0 * p[i].y + p[i - 1].y - 2.0 * p[0].y;
        sum += (1.0 * p[i].x - p[i - 1].x) / kFixedOne * (height / kFixedOne);
    }
    return sum >= 0;
}

void rev_pts(frisket* path) { std::ranges::reverse(path->points); }

void orient_frisket(frisket* path, bool counter_clockwise) {
    if (pts_ort(path) != counter_clockwise) rev_pts(path);
    for (frisket* hole : listed<frisket>(path->holes))
        orient_frisket(hole, !counter_clockwise);
}

int findcrossing(CFixedPoint2 p, CFixedPoint2 a, CFixedPoint2 b) {
    if (a.y == b.y) return 0;
    const int sign = a.y < b.y ? 1 : -1;
    const CFixedPoint2 low = sign > 0 ? b : a, high = sign > 0 ? a : b;
    // The upper end never counts, so that a ray through a corner counts once.
    if ((a.x < p.x && b.x < p.x) || p.y <= high.y || p.y > low.y) return 0;
    if (a.x > p.x && b.x > p.x) return sign;
    // Both products are negative or zero when p is to the right of the lower end and the edge
    // leans right. For p (2, 5) and an edge from (0, 10) up to (10, 0) they are -20 and -50, so
    // the edge passes to the right of p and counts. A point on the edge makes them equal and gives
    // 0.
    const int64_t across = product(1.0 * p.x - low.x, 1.0 * high.y - low.y);
    return across > product(1.0 * p.y - low.y, 1.0 * high.x - low.x) ? sign : 0;
}

// A point in a hole is outside, but one in a hole of that hole is not in the child and so is
// inside again. Where there are control points, point_inside_bezier decides alone and the polygon
// is not used.
bool pt_in_frisket(CFixedPoint2 point, const frisket* path) {
    if (path->has(frisket::kNoInside)) return false;
    const auto in_a_child = [&] {
        for (const frisket* child : listed<const frisket>(path->holes))
            if (pt_in_frisket(point, child)) return true;
        return false;
    };
    if (path->group) return in_a_child();
    if (path->has(frisket::kControlPoints)) return point_inside_bezier(path, point);
    bool inside = false;
    for (size_t i = 1; i < path->points.size(); ++i)
        inside ^= findcrossing(point, path->points[i], path->points[i - 1]) != 0;
    return inside && !in_a_child();
}

// The first match in queue order wins. A group is searched but never returned itself.
frisket* pt_in_frisket_queue(CFixedPoint2 point, queue* paths) {
    for (frisket* path : listed<frisket>(*paths)) {
        if (!path->group && path->has(frisket::kRendered) && pt_in_frisket(point, path)) return path;
        if (frisket* member = path->group ? pt_in_frisket_queue(point, &path->holes) : nullptr) return member;
    }
    return nullptr;
}

void add_to_bounds(CFixedPoint2 point, Fixed* bounds) {
    const Fixed xy[] = {point.x, point.y};
    add_point_to_bounds(xy, bounds);
}

Rect pixels_of_bounds(const Fixed* bounds) {
    if (is_empty(bounds)) return {};
    const auto down = [](Fixed v) { return static_cast<int16_t>(v >> 16); };
    // Rounds up, so 2.25 gives 3 and 3.0 stays 3. Saturating keeps the largest coordinates from
    // wrapping to negative ones.
    const auto up = [](Fixed v) { return static_cast<int16_t>(saturated(int64_t{v} + 0xFFFF) >> 16); };
    return {down(bounds[1]), down(bounds[0]), up(bounds[3]), up(bounds[2])};
}

bool frisket_bounds(frisket* path) {
    null_bounds(path->bounds);
    for (const CFixedPoint2& point : path->points)
        add_to_bounds(point, path->bounds);
    bezier_frisket_bounds(path, path->bounds);
    // Refreshes the stored bounds of each child on the way. Children that are not rendered count
    // too, unlike in compute_frisket_queue_bounds.
    for (frisket* child : listed<frisket>(path->holes))
        if (!frisket_bounds(child)) add_bounds_to_bounds(child->bounds, path->bounds);
    return is_empty(path->bounds);
}

void frisket_bounds_queue(queue* paths, bool groups_only) {
    for (frisket* path : listed<frisket>(*paths))
        if (path->group || !groups_only) frisket_bounds(path);
}

// The map must give equal points equal results, or a polygon would no longer end where it starts.
void process_frisket(frisket* path, const point_map& map) {
    for (CFixedPoint2& point : path->points)
        point = map(point);
    for (frisket_control_point& control : path->control_points)
        control = {control.fl, map(control.anchor), map(control.c1), map(control.c2)};
    for (frisket* child : listed<frisket>(path->holes))
        process_frisket(child, map);
}

void scale_feather(frisket* path, double growth) {
    // A radius of 3 grown by 1.5 becomes 5. A small one can round to 0, and no later growth brings
    // it back.
    path->feather_radius = RoundHalfUp(path->feather_radius * growth);
    for (frisket* child : listed<frisket>(path->holes))
        scale_feather(child, growth);
}

void translate_frisket(frisket* path, const Fixed* offset) {
    process_frisket(path, [&](CFixedPoint2 p) {
        return CFixedPoint2(saturated(int64_t{p.x} + offset[0]), saturated(int64_t{p.y} + offset[1]));
    });
    frisket_bounds(path);
}

// Reads the stored bounds of plain paths, which must be current, but works out those of a group
// from its members. With nothing rendered `out` stays inverted.
void compute_frisket_queue_bounds(const queue* paths, Fixed* out) {
    null_bounds(out);
    for (const frisket* path : listed<const frisket>(*paths)) {
        Fixed members[4];
        if (path->group) compute_frisket_queue_bounds(&path->holes, members);
        const Fixed* bounds = path->group ? members : path->bounds;
        if ((path->group || path->has(frisket::kRendered)) && !is_empty(bounds)) add_bounds_to_bounds(bounds, out);
    }
}

void translate_frisket_queue(queue* paths, const Fixed* offset) {
    for (frisket* path : listed<frisket>(*paths)) {
        if (path->group) {
            // The members move first, because the bounds of the group are then read from theirs.
            translate_frisket_queue(&path->holes, offset);
            compute_frisket_queue_bounds(&path->holes, path->bounds);
        } else if (path->has(frisket::kRendered)) {
            translate_frisket(path, offset);
        }
    }
}

// The offsets are doubles because the difference of two far points may not fit 32 bits. With a
// matrix of 0, 1, -1, 0 (in 16.16 ones) the offset (3, 2) becomes (-2, 3).
CFixedPoint2 transformed(CFixedPoint2 p, CFixedPoint2 from, const Fixed* matrix, CFixedPoint2 to) {
    const double dx = 1.0 * p.x - from.x, dy = 1.0 * p.y - from.y;
    return {saturated(product(matrix[0], dx) + product(matrix[2], dy) + to.x),
            saturated(product(matrix[1], dx) + product(matrix[3], dy) + to.y)};
}

void rotate_frisket_queue(queue* paths, const Fixed* old_centre, const Fixed* matrix, const Fixed* new_centre) {
    const CFixedPoint2 from(old_centre[0], old_centre[1]), to(new_centre[0], new_centre[1]);
    for (frisket* path : listed<frisket>(*paths)) {
        // Unlike a translation, this moves paths that are not rendered as well.
        process_frisket(path, [&](CFixedPoint2 p) { return transformed(p, from, matrix, to); });
        frisket_bounds(path);
    }
}

void scale_frisket_queue(queue* paths, const Fixed* old_centre, Fixed x_factor, Fixed y_factor,
                         const Fixed* new_centre) {
    // A single negative factor mirrors the paths, which reverses the direction that pts_ort finds.
    const Fixed matrix[] = {x_factor, 0, 0, y_factor};
    rotate_frisket_queue(paths, old_centre, matrix, new_centre);
}

frisket* make_rectangle_frisket(const Rect& r) {
    const Fixed left = r.left * kFixedOne, top = r.top * kFixedOne, right = r.right * kFixedOne,
                bottom = r.bottom * kFixedOne;
    auto* path = new frisket;
    path->flags = frisket::kRendered | frisket::kSelected;
    // The corners run clockwise on the screen, and the first is repeated to close the polygon.
    path->points = {{left, top}, {right, top}, {right, bottom}, {left, bottom}, {left, top}};
    frisket_bounds(path);
    return path;
}
