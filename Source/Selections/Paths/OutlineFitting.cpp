// Fitting curves to a side of an outline as it was traced, with a point for nearly every pixel.
#include "Source/Document/Outlines/BezierPaths.h"

namespace {

// Vectors are in pixels.
vector2 in_pixels(CFixedPoint2 p) { return vector2(p.x, p.y) / double{kFixedOne}; }

// Works on one traced side and appends its curves to path, either one straight piece or curves
// that are split wherever they miss the points. The traced points must not be empty, as the first
// and last are read without a check.
class Side {
public:
    Side(frisket& path, const std::deque<CFixedPoint2>& traced)
        : path(path), last(static_cast<int>(traced.size()) - 1) {
        std::ranges::transform(traced, std::back_inserter(points), in_pixels);
        constexpr int kSmoothings = 4;
        for (int i = 0; i < kSmoothings; ++i)
            Smooth();
    }

    void Fit() {
        // The handles rest on the two ends, which flatten recognises as a straight line. The end
        // itself is not stored: it is the anchor of the next curve.
        if (IsStraight()) return add_curve(path, points[0], points[0], points[last]);
        const int reach = std::min(kReach, last);
        // Both directions point along the way of travel, so the handle at the far end is later
        // subtracted from it.
        vector2 leaving = unit(points[reach] - points[0]), arriving = unit(points[last] - points[last - reach]);
        constexpr double kCos45 = 0.7071;
        // A side that ends where it starts is a whole outline. If its two directions differ by
        // less than 45 degrees, they share their mean and the join is smooth; otherwise the corner
        // stays.
        if (points[0] == points[last] && dot(leaving, arriving) > kCos45) leaving = arriving = unit(leaving + arriving);
        Fit(0, last, leaving, arriving);
    }

private:
    static constexpr int kReach = 5; // of points that tell a direction

    // Curves are to pass by the steps of the pixels.
    void Smooth() {
        // The copy lets each point be averaged from old neighbours only. Heights 0, 1, 0 give 0.5
        // in the middle. The ends never move, so that neighbouring sides still meet.
        std::vector<vector2> smooth = points;
        for (int i = 1; i < last; ++i)
            smooth[i] = (points[i - 1] + 2.0 * points[i] + points[i + 1]) / 4.0;
        points = std::move(smooth);
    }

    bool IsStraight() const {
        constexpr double kFarthest = 0.3;
        const vector2 along = unit(points[last] - points[0]);
        // A side whose ends coincide has no direction and goes on to the curve fitting.
        return along != 0.0 && std::ranges::all_of(points, [&](vector2 p) {
                   return std::abs(cross(along, p - points[0])) <= kFarthest;
               });
    }

    // By least squares, with the points at these places along it.
    plane_curve Curve(int a, int b, vector2 leaving, vector2 arriving, const std::vector<double>& places) const {
        // The ends and directions are fixed, so only the lengths of the two handles are unknown.
        // The sums form two linear equations for them, and rest is the part of each point that the
        // ends alone do not explain.
        const vector2 from = points[a], to = points[b];
        double c00 = 0, c01 = 0, c11 = 0, x0 = 0, x1 = 0;
        for (int i = a + 1; i < b; ++i) {
            const double t = places[i - a], s = 1 - t;
            const vector2 first = 3 * s * s * t * leaving, second = -3 * s * t * t * arriving;
            const vector2 rest = points[i] - point_on({from, from, to, to}, t);
            c00 += dot(first, first), c01 += dot(first, second), c11 += dot(second, second);
            x0 += dot(first, rest), x1 += dot(second, rest);
        }
        const double length = std::abs(to - from), det = c00 * c11 - c01 * c01;
        double out = (x0 * c11 - x1 * c01) / det, in = (x1 * c00 - x0 * c01) / det;
        // A usable handle is between a hundredth of the chord and the whole of it, for a chord of
        // 30 from 0.3 to 30; otherwise both become a third, here 10. Without inner points the
        // division gives NaN, which fails the comparisons and ends up there too.
        const auto fits = [&](double wing) { return wing > length / 100 && wing < length; };
        if (!fits(out) || !fits(in)) out = in = length / 3;
        return {from, from + out * leaving, to - in * arriving, to};
    }

    void Fit(int a, int b, vector2 leaving, vector2 arriving) {
        constexpr double kFarthestMiss = 0.4;
        constexpr int kPasses = 4;
        std::vector<double> places{0};
        for (int i = a + 1; i <= b; ++i)
            places.push_back(places.back() + std::abs(points[i] - points[i - 1]));
        // The total stands in the last element, which is divided last, so all are divided by the
        // same length: 0, 2, 8 become 0, 0.25, 1.
        for (double& place : places)
            place /= std::max(places.back(), 1e-9);
        int middle = (a + b) / 2;
        for (int pass = 0; pass < kPasses; ++pass) {
            const plane_curve curve = Curve(a, b, leaving, arriving, places);
            double farthest = 0;
            // Two neighbouring points have nothing between them, so their curve is accepted at
            // once. That ends the recursion.
            for (int i = a + 1; i < b; ++i) {
                double& t = places[i - a];
                const vector2 miss = point_on(curve, t) - points[i];
                if (std::abs(miss) > farthest) farthest = std::abs(miss), middle = i;
                // The nearest place on the curve lies about there.
                const vector2 d0 = curve[1] - curve[0], d1 = curve[2] - curve[1], d2 = curve[3] - curve[2];
                const double s = 1 - t;
                const vector2 speed = 3.0 * (s * s * d0 + 2 * s * t * d1 + t * t * d2);
                // Moves t back by the part of the miss that lies along the curve: 1 pixel too far
                // at a speed of 10 takes off 0.1.
                t = std::clamp(t - dot(miss, speed) / std::max(std::norm(speed), 1e-9), 0.0, 1.0);
            }
            if (farthest <= kFarthestMiss) return add_curve(path, curve[0], curve[1], curve[2]);
        }
        // The halves meet at the worst point and share one direction there, so no corner appears.
        // reach is limited by the whole side, not by a and b.
        const int reach = std::min({kReach, middle, last - middle});
        const vector2 through = unit(points[middle + reach] - points[middle - reach]);
        Fit(a, middle, leaving, through);
        Fit(middle, b, through, arriving);
    }

    frisket& path;
    const int last;
    std::vector<vector2> points;
};

} // namespace

void fit_traced_side(frisket& path, const std::deque<CFixedPoint2>& side) { Side(path, side).Fit(); }
