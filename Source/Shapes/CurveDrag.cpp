/*
 * Finds the segment of an outline near a place and bends it by dragging. do_curve_move picks the
 * segment through rt_pick_path, which walks outlines with rt_pick_p_shape and yields the segment's
 * index and the parameter t on it. Each new pointer place is then applied to the segment as it was
 * when pressed, so errors don't add up during a drag. A curve gets new wings from move_curve,
 * while a straight segment is shifted as a whole. The undo step opens with the first move and is
 * dropped if the drag ends where it began.
 */
#include "Source/Shapes/CurveDrag.h"

#include "Platform/Basics/Rounding.h"
#include "Source/CanvasOps/Engines/RootSolvers.h"
#include "Source/CanvasOps/SavedStateGuard.h"
#include "Source/Core/PlaneVectors.h"
#include "Source/Core/Utilities.h"
#include "Source/Dialogs/Cursors.h"
#include "Source/Document/Outlines/ShapeGeometry.h"
#include "Source/Document/Undo/UndoItems.h"
#include "Source/Document/Undo/UndoStep.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Shapes/PointSelection.h"
#include "Source/Shapes/PointTokens.h"
#include "Source/Shapes/ShapeEdit.h"

namespace {

// The units stay those of Fixed, without scaling to pixels, so results go back through fixed with
// no factor.
vector2 real(fixed_pair p) { return {1.0 * p[0], 1.0 * p[1]}; }
fixed_pair fixed(vector2 v) { return {Truncate(v.real()), Truncate(v.imag())}; }

// For a segment without a wing at `bare`: the other wing keeps its direction, and the grabbed point slides.
bool move_curve_fixed_wing(fixed_pair bare, fixed_pair& wing, fixed_pair end, double t, vector2 d) {
    // The curve at t is end - u(1 - 3t² + 2t³) - 3t²(1 - t)w. The move d is split into alpha * w +
    // beta * u: beta gives the new parameter s, and alpha then gives the wing's length. With t =
    // 0.5, beta = 0 and alpha = -0.375, s stays 0.5 and the wing becomes twice as long.
    const vector2 u = real(end - bare), w = real(end - wing);
    // If both have one direction, or the wing is missing too, d can't be split.
    if (cross(u, w) == 0) return false;
    const double alpha = cross(u, d) / cross(u, w), beta = cross(w, d) / cross(w, u);
    // 3s² - 2s³ rises from 0 to 1, so it has one root there at most.
    double roots[3] = {}, imaginary[2];
    // While the constant term is between 0 and 1 there are three real roots: one below 0, one
    // between 0 and 1, one above 1. A drag that leaves this range goes past an end of the segment.
    if (solve_cubic(2, -3, 0, t * t * (3 - 2 * t) + beta, &roots[0], &roots[1], &roots[2], &imaginary[0],
                    &imaginary[1]) != 3)
        return false;
    const double* root = std::ranges::find_if(roots, [](double s) { return s > 0 && s < 1; });
    const double s = root == std::end(roots) ? 0 : RoundHalfUp(*root * kFixedOne) / double{kFixedOne};
    // Rounding may give exactly 0 or 1, by which the next line would divide by zero.
    if (s <= 0 || s >= 1) return false;
    wing = end - fixed(w * ((alpha + 3 * t * t * (t - 1)) / (3 * s * s * (s - 1))));
    return true;
}

} // namespace

outline_hit rt_pick_p_shape(const UmbrEditArea& area, shape* item, fixed_pair point) {
    const Fixed reach = 2 * area.one_pixel();
    curve_point last{};
    shape_procs procs(kWalkStop | kWalkCurves, reach / 4);
    procs.fp_proc = [&](curve_point& p) { return last = p, false; };
    procs.np_proc = [&](curve_point& p) {
        // A segment's end has t = 1, which the remainder turns into 0, the start of the next
        // segment.
        const curve_point from = std::exchange(last, {p.at, p.t % kFixedOne});
        // The first piece within reach ends the walk, even if a later one is nearer.
        if (GetDistanceSegment(from.at, p.at, point) > reach) return false;
        const vector2 step = real(p.at - from.at);
        const double along =
            from.at == p.at ? 0 : std::clamp(dot(step, real(point - from.at)) / std::norm(step), 0.0, 1.0);
        // Interpolates between the ends of the piece: halfway from t = 0.25 to 0.5 gives 0.375.
        p.t = from.t + Truncate((p.t - from.t) * along);
        return true;
    };
    if (!process_shape(item, procs)) return {};
    return {procs.return_shape, procs.return_cpoint, procs.return_t};
}

outline_hit rt_pick_path(const UmbrEditArea& area, fixed_pair point) {
    const fixed_pair reach(2 * area.one_pixel(), 2 * area.one_pixel());
    Fixed around[4];
    bezier_bounds({point, point, point - reach, point + reach}, around);
    // Shapes whose bounds are away from the place are passed over without walking along their
    // outlines.
    return frontmost_hit(area.GetCanvas(), point, [&](shape* item) {
        return bounds_outside_bounds(around, item->bounds_fixed) ? outline_hit{} : rt_pick_p_shape(area, item, point);
    });
}

bool move_curve(bezier& v, Fixed place, fixed_pair delta) {
    const double t = place / 65536.0;
    const vector2 d = real(delta), a = real(v[1] - v[0]), b = real(v[3] - v[2]);
    if (v[1] == v[0]) return move_curve_fixed_wing(v[0], v[2], v[3], t, d);
    // The same case seen from the other end, so t is counted from there.
    if (v[2] == v[3]) return move_curve_fixed_wing(v[3], v[1], v[0], 1 - t, d);

    double first, second; // by which the wings are scaled
    constexpr double kAlmostCollinear = 0.9;
    // Wings that are nearly parallel can't be solved for a move across them, so each wing is
    // changed by the length of d instead. With a wing of 30 and a move of 6 along it, `first` is
    // 1.2. The second has the opposite sign because b points from the wing to the end.
    if (std::abs(dot(a, b)) > kAlmostCollinear * std::abs(a) * std::abs(b)) {
        first = 1 + (dot(a, d) > 0 ? 1 : -1) * std::abs(d) / std::abs(a);
        second = 1 - (dot(b, d) > 0 ? 1 : -1) * std::abs(d) / std::abs(b);
    } else {
        // The shares of the two wings in the curve's place at t. The scales must make them add up
        // to the old shares plus d, two equations solved by Cramer's rule; with d = 0 both scales
        // are 1.
        const vector2 by_first = a * (3 * t * (1 - t) * (1 - t)), by_second = b * (-3 * t * t * (1 - t));
        const vector2 wanted = d + by_first + by_second;
        const double determinant = cross(by_first, by_second);
        if (determinant == 0) return false;
        first = cross(wanted, by_second) / determinant;
        second = cross(by_first, wanted) / determinant;
    }
    v[1] = v[0] + fixed(a * first);
    v[2] = v[3] - fixed(b * second);
    return true;
}

bool do_curve_move(const DocEvent* e, fixed_pair from, fixed_pair to) {
    const UmbrEditArea* area = e ? e->area : UmbrEditArea::GetCurrent();
    const outline_hit hit = area ? rt_pick_path(*area, from) : outline_hit{};
    // At exactly 0 or 1 the place is a control point, not the inside of a segment.
    if (!hit.path || hit.t <= 0 || hit.t >= kFixedOne) return false;
    const SavedStateGuard guard(area->GetCanvas());
    shape* path = hit.path;
    // Before anything changes, so that the old outline and its wings are redrawn too.
    inval_shape_with_wings(owner_of(path));
    deselect_all_control_points();

    control_point &a = path->at(hit.index), &b = *path->after(hit.index), *before = path->before(hit.index);
    a.flags |= kSegmentSelected;
    const bezier pressed = segment_between(a, b);
    // An open path may have no point before its first one. The outer wings belong to the
    // neighbouring segments, and only a straight segment takes them along.
    const fixed_pair wing_before = before ? before->next_in_wing : a.point, wing_after = b.out_wing;
    bool begun = false; // not by a mere click, which only selects and leaves Redo alone
    const auto move = [&](fixed_pair place) {
        if (!std::exchange(begun, true)) begin_item_edit(token_curve_move), add_shape_data_swap(path);
        const fixed_pair d = place - from;
        // Both ends move with their outer wings, which keep their length and direction, and the
        // inner wings lie on the points so that the segment stays straight.
        if (bezier bent = pressed; is_straight(pressed)) {
            if (before) before->next_in_wing = wing_before + d;
            b.out_wing = wing_after + d;
            a.point = a.out_wing = pressed[0] + d;
            b.point = a.next_in_wing = pressed[3] + d;
        } else if (place == from || move_curve(bent, hit.t, d)) {
            a.out_wing = bent[1], a.next_in_wing = bent[2];
        } else {
            return;
        }
        to = place;
    };
    if (e) {
        Tessary::Umbrane::CCursor::set_cursor(kDragPointCursor);
        follow_pointer(*e, {.steady = true}, move, [&] { xor_around_point(*area, path, hit.index); });
    } else {
        move(to);
    }
    path_changed(path);
    if (to != from)
        rec_drag(token_curve_move, from, to);
    else if (begun)
        discard_open_step();
    return true;
}
