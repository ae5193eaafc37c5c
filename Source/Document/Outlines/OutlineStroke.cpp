/*
 * Turns the paths of a shape into the polygons that bound its stroke, and tells whether a point
 * lies on that stroke or in the fill. The walk hands every flattened point to Stroker::Add; at the
 * end of a path EndPath builds a left and a right chain from the points, makes rings of them and
 * clears them for the next path. The stroke test counts crossings over the finished rings, while
 * the fill test counts them during the walk.
 */
#include "Source/Document/Outlines/OutlineStroke.h"

#include "Platform/Basics/Rounding.h"
#include "Source/Core/PlaneVectors.h"
#include "Source/Document/Outlines/Flattening.h"
#include "Source/Document/Outlines/OutlineShape.h"

#include <numbers>

namespace {

// Places and directions in pixels. Multiplying by kLeft turns a direction to the side of the left chain.
constexpr vector2 kLeft{0, 1};
constexpr double kHalfTurn = std::numbers::pi;

// Follows a flattened path with two chains of points, at half the stroke's width on either side.
class Stroker {
public:
    Stroker(const shape& style, Fixed flatness, std::vector<stroke_ring>& rings)
        : style(style), halfwidth(style.stroke_width / 2 / 65536.0), rings(rings) {
        // An arc step of sqrt(2 * flatness / halfwidth) radians strays from the circle by about a
        // quarter of the flatness. With a flatness of 0.25 and a half-width of 8 the step is 0.25,
        // which makes 25 steps to the full turn.
        const double steps = 2 * kHalfTurn / std::sqrt(2 * (flatness / 65536.0) / halfwidth);
        angdelta = 2 * kHalfTurn / std::clamp(Truncate(steps), 8, 100);
    }

    void Add(fixed_pair p) {
        const vector2 place(p[0] / 65536.0, p[1] / 65536.0);
        // A repeated point would give a direction of length zero, by which HalfWidthAlong divides.
        if (path.empty() || place != path.back()) path.push_back(place);
    }

    void EndPath(bool open) {
        // The joins find their neighbours modulo n, so a closed path must not repeat its first
        // point.
        if (!open && path.size() > 1 && path.back() == path.front()) path.pop_back();
        if (const size_t n = path.size(); n > 1) {
            if (open) Cap(path[0], path[0] - path[1]);
            for (size_t i = open; i < n - open; ++i)
                Join(path[i], path[i] - path[(i + n - 1) % n], path[(i + 1) % n] - path[i]);
            if (open) Cap(path[n - 1], path[n - 1] - path[n - 2]);
            // The left chain runs forwards and the reversed right chain runs back, so with the
            // caps they close into one ring.
            std::ranges::reverse(right);
            if (open)
                left.insert(left.end(), right.begin(), right.end());
            else
                rings.push_back(right);
            rings.push_back(left);
        }
        path.clear(), left.clear(), right.clear();
    }

private:
    static void Emit(stroke_ring& chain, vector2 p) {
        chain.emplace_back(RoundHalfEven(p.real() * kFixedOne), RoundHalfEven(p.imag() * kFixedOne));
    }
    vector2 HalfWidthAlong(vector2 direction) const { return direction * (halfwidth / std::abs(direction)); }

    void Arc(stroke_ring& chain, vector2 centre, vector2 from, double sweep) const {
        // Both ends are emitted: with 25 steps to the full turn, a quarter turn takes 6 steps and
        // 7 points.
        const int steps = std::max(RoundHalfUp(std::abs(sweep) / angdelta), 1);
        for (int k = 0; k <= steps; ++k)
            Emit(chain, centre + from * std::polar(1.0, sweep * k / steps));
    }

    // Caps go into the left chain: from the right side to the left at the start, and back at the end.
    void Cap(vector2 at, vector2 outwards) {
        const vector2 ahead = HalfWidthAlong(outwards);
        // Halfway through its sweep the arc points along `ahead`, so it bulges away from the path.
        if (style.cap() == kRoundCap) return Arc(left, at, ahead * kLeft, -kHalfTurn);
        if (style.cap() == kSquareCap) at += ahead;
        Emit(left, at + ahead * kLeft);
        Emit(left, at - ahead * kLeft);
    }

    void Join(vector2 at, vector2 in, vector2 out) {
        const vector2 turn = out * std::conj(in); // the dot product and the cross product
        if (turn.imag() == 0 && turn.real() > 0) {
            Emit(left, at + HalfWidthAlong(out) * kLeft);
            Emit(right, at - HalfWidthAlong(out) * kLeft);
            return;
        }
        // The outer sides meet `slope` half-widths further along the path and hypot(slope, 1)
        // half-widths from the corner. For a right angle these are 1 and 1.414, so a mitre needs a
        // limit of at least 92682.
        const double angle = std::arg(turn), slope = std::tan(std::abs(angle) / 2);
        stroke_ring &inner = angle > 0 ? left : right, &outer = angle > 0 ? right : left;
        const vector2 outwards = angle > 0 ? -kLeft : kLeft;
        const vector2 before = HalfWidthAlong(in) * outwards, after = HalfWidthAlong(out) * outwards;
        const vector2 miter = before + HalfWidthAlong(in) * slope;

        // Where the inner sides meet beyond a short neighbour they would leave a spike.
        if (halfwidth * slope <= std::min(std::abs(in), std::abs(out)) / 2)
            Emit(inner, at - miter);
        else
            Emit(inner, at - before), Emit(inner, at), Emit(inner, at - after);

        if (style.join() == kRoundJoin)
            Arc(outer, at, before, angle);
        else if (style.join() != kBevelJoin && std::round(std::hypot(slope, 1) * kFixedOne) <= style.miter_limit)
            Emit(outer, at + miter);
        else
            Emit(outer, at + before), Emit(outer, at + after);
    }

    const shape& style;
    const double halfwidth;
    double angdelta; // between the points of an arc
    std::vector<stroke_ring>& rings;
    std::vector<vector2> path;
    stroke_ring left, right;
};

bool is_inside(const shape* item, int crossings) { return item->is_even_odd() ? crossings % 2 != 0 : crossings != 0; }

bool pt_in_fill(fixed_pair point, shape* item, bool (*walk)(shape*, shape_procs&)) {
    int count = 0;
    fixed_pair last;
    shape_procs procs(kWalkStop | kWalkInvert | kWalkCurves | kWalkClose);
    procs.start_proc = [&](shape*) { count = 0; };
    procs.fp_proc = [&](curve_point& p) { return last = p.at, false; };
    // The crossing is counted before `last` moves on, because the edge runs from the previous
    // point to this one.
    procs.np_proc = [&](curve_point& p) { return count += FindCrossing(point, p.at, last), last = p.at, false; };
    // The fill rule is that of `item`, whichever shape the callback is given.
    procs.last_proc = [&](shape*) { return !is_inside(item, count); };
    return walk(item, procs);
}

} // namespace

std::vector<stroke_ring> stroke_outline(shape* item, Fixed flatness) {
    std::vector<stroke_ring> rings;
    // Below 2 the halved integer width is zero, and Stroker divides by it.
    if (item->stroke_width < 2) return rings;
    Stroker stroker(*item, flatness, rings);
    shape_procs procs(kWalkCurves, flatness);
    procs.fp_proc = procs.np_proc = [&](curve_point& p) { return stroker.Add(p.at), false; };
    procs.last_proc = [&](shape* path) { return stroker.EndPath(path->is_open()), false; };
    process_shape(item, procs);
    return rings;
}

bool pt_in_outline(fixed_pair point, shape* item) {
    int count = 0;
    // All rings share one count. Inside a closed path the two opposite rings cancel, which leaves
    // only the band between them.
    for (const stroke_ring& ring : stroke_outline(item, kFixedOne))
        for (size_t i = 0; i < ring.size(); ++i)
            count += FindCrossing(point, ring[(i + 1) % ring.size()], ring[i]);
    return count != 0;
}

bool pt_in_shape(fixed_pair point, shape* item) { return pt_in_fill(point, item, process_shape); }

bool pt_in_shape_select(fixed_pair point, shape* item) { return pt_in_fill(point, item, process_shape_select); }
