/*
 * Turns a drawn stroke into a path of few Bézier segments. points2shape thins the points, decides
 * whether the ends meet and gives the rest to Fitter. Measure finds tangents and corners there,
 * Fit cuts the stroke into runs at corners, inflections and extrema, and makespline fits each run
 * with one segment, halving it until farthest_from_curve is within the allowed miss. Segments are
 * added in the order of the stroke, each as its start point with the wings on both sides of the
 * segment.
 */
#include "Source/Shapes/CurveFitting.h"

#include "Platform/Basics/Rounding.h"
#include "Source/Document/Outlines/ShapeGeometry.h"

#include <numbers>

namespace {

// Vectors are in pixels.
fixed_pair fixed(vector2 v) { return {Truncate(v.real() * kFixedOne + 0.5), Truncate(v.imag() * kFixedOne + 0.5)}; }

struct save_point {
    // Unit vectors. On a smooth point both are the same, so comparing them exactly finds the
    // corners.
    vector2 at, in, out;               // the tangents, which differ at corners
    double straightness = 0, turn = 0; // towards the next one
};

// In pixels. It is the least distance between cuts other than corners, and the least span that
// counts as a straight side.
constexpr double kShortestRun = 20;

class Fitter {
public:
    Fitter(const std::vector<fixed_pair>& stroke, bool closed, double farthest_miss)
        : n(static_cast<int>(stroke.size())), closed(closed), farthest_miss(farthest_miss) {
        for (const fixed_pair& p : stroke)
            points.push_back({{p[0] / 65536.0, p[1] / 65536.0}, {}, {}});
        Measure();
    }

    std::vector<control_point> Fit() {
        int start = 0;
        for (int i = 1; i < n - !closed; ++i) {
            // Corners cut at any distance, inflections and extrema only far enough from the last
            // cut, so that small wiggles don't each become a segment.
            const bool ends_long_run = i < n - 1 && std::abs(at(i).at - at(start).at) >= kShortestRun;
            if (IsCorner(i) || (ends_long_run && (IsInflection(i) || IsExtremum(i))))
                makespline(std::exchange(start, i), i);
        }
        // On a closed stroke the last run ends at index n, which `at` wraps to the first point.
        makespline(start, closed ? n : n - 1);
        // No segment leaves the end of an open path, so its wings lie on it. A closed path needs
        // no such point.
        if (const fixed_pair end = fixed(at(n - 1).at); !closed) fitted.push_back({0, end, end, end});
        return fitted;
    }

private:
    // Wraps once below zero: at(-1) is the last point and at(n) the first.
    save_point& at(int i) { return points[(i + n) % n]; }
    bool IsCorner(int i) { return at(i).in != at(i).out; }
    // On an open stroke the two points at each end have too few neighbours for smoothing: with 10
    // points, 2 to 7 are inner.
    bool IsInner(int i) const { return closed || (i >= 2 && i <= n - 3); }

    void Measure() {
        for (int i = 0; i < n; ++i) {
            // The ends of an open stroke have one side only; the other is zero and leaves the
            // tangent to the first.
            const vector2 in = closed || i > 0 ? unit(at(i).at - at(i - 1).at) : 0;
            const vector2 out = closed || i < n - 1 ? unit(at(i + 1).at - at(i).at) : 0;
            const bool corner = in != 0.0 && out != 0.0 && dot(in, out) < SharpestBend(i);
            at(i).in = corner ? in : unit(in + out);
            at(i).out = corner ? out : unit(in + out);
        }
        for (int i = 0; i < n - !closed; ++i) {
            at(i).turn = cross(at(i).out, at(i + 1).in);
            // The 32nd power makes it fall quickly with the angle: a cosine of 0.99 gives about
            // 0.72, one of 0.9 only 0.03.
            at(i).straightness = std::pow(std::max(dot(at(i).out, at(i + 1).in), 0.0), 32);
        }
        // Written to a copy, so that each average uses its neighbours' unsmoothed values. Turns of
        // 0, 0.4 and 0 give 0.2 in the middle.
        std::vector<save_point> smoothed = points;
        for (int i = 0; i < n; ++i)
            for (const auto value : {&save_point::turn, &save_point::straightness})
                if (IsInner(i)) smoothed[i].*value = (at(i - 1).*value + 2 * (at(i).*value) + at(i + 1).*value) / 4;
        points = smoothed;
    }

    // The cosine of the turn from which a point is a corner. Beside a straight side a smaller one is meant.
    double SharpestBend(int i) {
        constexpr double kCornerOfCurves = 0.5, kCornerOfLines = 0.966, kShortestSide = 3;
        // A cosine of 0.966 is a turn of about 15 degrees, 0.5 one of 60. With a side under 3
        // pixels the limit is -1, which no cosine is below, so jitter makes no corner.
        if (IsStraight(i - 1) || IsStraight(i + 1)) return kCornerOfLines;
        const double shorter = std::min(std::abs(at(i).at - at(i - 1).at), std::abs(at(i + 1).at - at(i).at));
        return shorter < kShortestSide ? -1 : kCornerOfCurves;
    }
    // Thinning leaves points in line only on long sides.
    bool IsStraight(int i) {
        if (!closed && (i < 1 || i > n - 2)) return false;
        const vector2 in = at(i).at - at(i - 1).at, out = at(i + 1).at - at(i).at;
        return std::abs(in + out) >= kShortestRun && dot(unit(in), unit(out)) > 1 - 1e-7;
    }
    bool IsInflection(int i) {
        const save_point &before = at(i - 1), &p = at(i), &after = at(i + 1);
        // The straightest place among its neighbours, where the stroke goes from turning one way
        // to turning the other.
        return IsInner(i) && p.straightness > std::max(before.straightness, after.straightness) &&
               (p.turn * before.turn < 0 || p.turn * after.turn < 0);
    }
    bool IsExtremum(int i) {
        const vector2 in = at(i).at - at(i - 1).at, out = at(i + 1).at - at(i).at;
        // True if exactly one of x and y keeps its direction: from (3, 1) to (3, -1) x goes on and
        // y turns back. On a level line y has products of 0 at each point, which is why straight
        // places are left out first.
        return !IsStraight(i) && (in.real() * out.real() > 0) != (in.imag() * out.imag() > 0);
    }
    // Tries each point between the two as the middle of one segment. A run that turns or misses too far is halved.
    void makespline(int first, int last) {
        constexpr double kNoWings = 0.001;
        const vector2 v0 = at(first).at, v3 = at(last).at, t0 = at(first).out, t1 = at(last).in, chord = v3 - v0;
        const double length = std::abs(chord);
        // Without a usable middle point the wings are a third of the chord, which on a straight
        // run is a plain line.
        double turned = 0, least = 1e6, out = length / 3, in = out;
        for (int k = first + 1; k < last; ++k) {
            turned += std::abs(at(k).turn);
            const curve_wings wings = wings_through({v0, t0}, {at(k).at, at(k).in}, {v3, t1});
            if (wings.miss < least && wings.out >= 0 && wings.in >= 0 && wings.out + wings.in > kNoWings)
                least = wings.miss, out = wings.out, in = wings.in;
        }
        // Two neighbouring points have nothing between them, so no test here fails and the halving
        // ends. The limits on the wings keep them from reaching past the chord, which would make
        // loops.
        if (turned > std::numbers::pi / 2 || dot(unit(chord), t0) * out > length ||
            dot(unit(chord), t1) * in > length ||
            farthest_from_curve({v0, v0 + out * t0, v3 - in * t1, v3}, last - first - 1,
                                [&](int k) { return at(first + 1 + k).at; }) > farthest_miss) {
            // The first half goes first to keep the order of the points. Both use the same tangent
            // where they meet, so the join is smooth.
            makespline(first, (first + last) / 2);
            makespline((first + last) / 2, last);
        } else {
            fitted.push_back({kPointCurve, fixed(v0), fixed(v0 + out * t0), fixed(v3 - in * t1)});
        }
    }

    const int n;
    const bool closed;
    const double farthest_miss;
    std::vector<save_point> points;
    std::vector<control_point> fitted;
};

} // namespace

curve_wings wings_through(const curve_place& start, const curve_place& middle, const curve_place& end) {
    const auto [p, tangent] = middle;
    const vector2 leaves = start.tangent, arrives = end.tangent;
    // A wing is 4/3 of the way to where the middle's tangent crosses the end's, as a curve's
    // middle reaches 3/4 of the height of its wings. From (0, 0) up, through (4, 3) level, and
    // down to (8, 0), both wings are 4 long and the miss is 0. Parallel tangents don't cross, so
    // nothing is divided.
    const auto quotient = [](double a, double b) { return 4.0 / 3 * (b == 0 ? a : a / b); };
    const double out = quotient(cross(start.at - p, tangent), cross(tangent, leaves));
    const double in = quotient(cross(end.at - p, tangent), cross(arrives, tangent));
    // The curve at t = 1/2 is the middle of the chord plus 3/8 of the difference of the wings.
    // What is left is how far it passes from the point.
    const vector2 miss = p - (start.at + end.at) / 2.0 - 0.375 * (out * leaves - in * arrives);
    const vector2 direction = unit(end.at - start.at - (out * leaves + in * arrives) / 2.0);
    return {out, in, std::abs(cross(direction, miss)) + std::abs(dot(direction, miss))};
}

double farthest_from_curve(const plane_curve& b, int count, const std::function<vector2(int)>& point) {
    // The curve is measured as 16 straight pieces, and only from the stroke's points to it. With
    // no points the result is 0.
    constexpr int kPieces = 16;
    std::array<vector2, kPieces + 1> line;
    for (int i = 0; i <= kPieces; ++i)
        line[i] = point_on(b, static_cast<double>(i) / kPieces);
    double farthest = 0;
    for (int k = 0; k < count; ++k) {
        double nearest = 1e6;
        for (int i = 0; i < kPieces; ++i) {
            const vector2 piece = line[i + 1] - line[i], way = point(k) - line[i];
            // The lower limit avoids a division by zero when a piece has no length.
            const double along = std::clamp(dot(piece, way) / std::max(std::norm(piece), 1e-9), 0.0, 1.0);
            nearest = std::min(nearest, std::abs(way - along * piece));
        }
        farthest = std::max(farthest, nearest);
    }
    return farthest;
}

void remove_coincident_points(std::vector<fixed_pair>& points) {
    constexpr Fixed kSamePlace = kFixedOne / 16 + 1;
    // Long straight sides keep some of their points, by which the fit is measured.
    const auto in_line = [](fixed_pair a, fixed_pair b) {
        // Compares the slopes by products in 64 bits, since two Fixed numbers overflow 32.
        return int64_t{a[0]} * b[1] / kFixedOne == int64_t{b[0]} * a[1] / kFixedOne &&
               within(a + b, {}, static_cast<Fixed>(kShortestRun * kFixedOne));
    };
    std::vector<fixed_pair> kept;
    for (size_t i = 0; i < points.size(); ++i) {
        // The earlier of two close points is dropped, so the last point of the stroke is always
        // kept.
        if (i + 1 < points.size() && within(points[i], points[i + 1], kSamePlace)) continue;
        // Drops the middle one of three points in line if they span little. Points at 0, 8, 16, 24
        // and 32 pixels along a line become 0, 16 and 32.
        if (kept.size() > 1 && in_line(kept.back() - kept.end()[-2], points[i] - kept.back())) kept.pop_back();
        kept.push_back(points[i]);
    }
    points = std::move(kept);
}

std::unique_ptr<shape> points2shape(std::vector<fixed_pair> points, Fixed reach) {
    remove_coincident_points(points);
    if (points.empty()) return nullptr;
    const bool closed = within(points.front(), points.back(), reach);
    // The closing segment returns to the first point, so a last one in nearly the same place would
    // add a tiny side.
    if (closed) points.pop_back();
    // A single point counts as closed and is gone by now. Fitter needs at least two.
    if (points.size() < 2) return nullptr;
    auto path = std::make_unique<shape>(*shape_defaults);
    // Half of `reach`, in pixels, is the farthest miss: a reach of 4 pixels allows 2.
    if (!path->set_points(Fitter(points, closed, reach / 2.0 / kFixedOne).Fit())) return nullptr;
    path->set_flag(kPathOpen, !closed);
    orient_shape(path.get(), kPathClockwise);
    shape_bounds(path.get());
    return path;
}
