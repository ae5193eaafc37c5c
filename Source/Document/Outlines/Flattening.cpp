/*
 * Cuts cubic curves into chords and walks a shape, its own path before its children, handing
 * points to callbacks. Both process_shape and process_shape_select reach walk_points through
 * proc_edgequeue, and the flattened points come from bezeval. That function fills one shared
 * array, so a callback that flattens would overwrite the points being walked. A callback's true
 * counts only with kWalkStop; the place is then left in the shape_procs.
 */
#include "Source/Document/Outlines/Flattening.h"

#include "Platform/Basics/FixMath.h"
#include "Platform/Basics/Rounding.h"

#include <vector>

namespace {

constexpr int kDeepest = 9;
std::vector<curve_point> bezarray;

// How far the middle of a piece lies from its chord; from its start when it is a loop.
int64_t deviation(const bezier& b, fixed_pair middle) {
    const fixed_pair chord = b[3] - b[0], out = middle - b[0];
    const double length = FixedVectorLength(chord[0], chord[1]);
    if (length == 0) return FixedVectorLength(out[0], out[1]);
    const Fixed ux = Truncate(chord[0] / length * kFixedOne), uy = Truncate(chord[1] / length * kFixedOne);
    return std::abs(int64_t{ZFixMul(ux, out[1])} - ZFixMul(uy, out[0]));
}

void subdivide(const bezier& b, Fixed t0, Fixed t1, Fixed flatness, int depth) {
    const fixed_pair l1 = halfway(b[0], b[1]), centre = halfway(b[1], b[2]), r2 = halfway(b[2], b[3]);
    const fixed_pair l2 = halfway(l1, centre), r1 = halfway(centre, r2), middle = halfway(l2, r1);
    const Fixed tm = (t0 + t1) / 2;
    // The first level always splits, because the middle of a symmetrical S-curve lies on its chord
    // and hides the bulges. A curve therefore yields at least 5 points, and at most 513: 256
    // pieces of two points at depth 9, plus the start.
    if (depth == kDeepest || (depth > 1 && deviation(b, middle) < flatness)) {
        bezarray.push_back({middle, tm});
        bezarray.push_back({b[3], t1});
        return;
    }
    subdivide({b[0], l1, l2, middle}, t0, tm, flatness, depth + 1);
    subdivide({middle, r1, r2, b[3]}, tm, t1, flatness, depth + 1);
}

bool stopped(bool answer, shape* item, shape_procs& procs, int segment = -1, Fixed t = 0) {
    if (!answer || !(procs.flags & kWalkStop)) return false;
    procs.return_shape = item;
    procs.return_cpoint = static_cast<int16_t>(segment);
    procs.return_t = t;
    return true;
}

bool walk_points(shape* item, shape_procs& procs) {
    if (item->n_points == 0) return false;
    const bool flattens = procs.flags & kWalkCurves;
    curve_point first{item->at(0).point, 0};
    if (flattens && procs.fp_proc && stopped(procs.fp_proc(first), item, procs, 0)) return true;
    for (int i = 0; i < item->n_points; ++i) {
        control_point& cp = item->at(i);
        if (procs.flags & kWalkPoints && procs.cp_proc) {
            if (stopped(procs.cp_proc(cp, item->before(i)), item, procs)) return true;
        } else if (flattens && procs.np_proc && cp.has_segment() && item->after(i)) {
            // The start is skipped, since it was already handed out as the first point or the end
            // of the previous segment.
            for (curve_point p : bezeval(segment_between(cp, *item->after(i)), procs.flatness).subspan(1)) {
                const bool answer = procs.np_proc(p); // which may refine t
                if (stopped(answer, item, procs, i, p.t)) return true;
            }
        }
    }
    first.t = kFixedOne;
    if (item->is_open() && flattens && procs.flags & kWalkClose && procs.np_proc) procs.np_proc(first);
    return false;
}

} // namespace

std::span<const curve_point> bezeval(bezier curve, Fixed flatness) {
    bezarray.assign(1, {curve[0], 0});
    if (is_straight(curve))
        bezarray.push_back({curve[3], kFixedOne});
    else
        subdivide(curve, 0, kFixedOne, flatness, 1);
    return bezarray;
}

bool proc_edgequeue(shape* item, shape_procs& procs) {
    const bool took = lock_shape(item);
    const bool hit = walk_points(item, procs);
    unlock_shape(item, took);
    return hit || (procs.last_proc && stopped(procs.last_proc(item), item, procs));
}

bool process_shape(shape* item, shape_procs& procs) {
    const bool result = procs.flags & kWalkInvert;
    if (procs.start_proc) procs.start_proc(item);
    if (proc_edgequeue(item, procs)) return !result;
    if (procs.flags & kWalkNoChildren) return result;
    for (shape* child : listed<shape>(item->children)) {
        // With kWalkInvert and kWalkStop, a child that was not stopped answers true and makes its
        // parent answer false. So a point inside a hole is outside the shape.
        if (process_shape(child, procs) && procs.flags & kWalkStop) return !result;
        if (procs.up_proc) procs.up_proc(child, item);
    }
    if (procs.end_proc) procs.end_proc(item);
    return result;
}

bool process_shape_select(shape* item, shape_procs& procs) {
    if (procs.start_proc) procs.start_proc(item);
    const bool own = proc_edgequeue(item, procs) != static_cast<bool>(procs.flags & kWalkInvert);
    if (procs.flags & kWalkNoChildren) return own;
    int hits = 0;
    for (shape* child : listed<shape>(item->children)) {
        hits += process_shape_select(child, procs);
        if (procs.up_proc) procs.up_proc(child, item);
    }
    if (procs.end_proc) procs.end_proc(item);
    // Inside the own path, or under even-odd, an odd number of hits flips the answer: one hit is a
    // hole, two are filled again. Outside a winding shape, one hit is enough. That is why no hit
    // ends the loop early.
    return own || item->is_even_odd() ? own != (hits % 2 == 1) : hits > 0;
}
