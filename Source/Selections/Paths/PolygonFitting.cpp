// Fitting curves to the polygon of a selection path.
#include "Source/Document/Outlines/BezierPaths.h"

#include "Platform/Basics/Rounding.h"
#include "Source/Document/Outlines/PathPrimitives.h"
#include "Source/Selections/Paths/SelectionPath.h"
#include "Source/Shapes/CurveFitting.h"

#include <numbers>

namespace {

// Vectors are in pixels.

double divided(double value, double by) { return by == 0 ? value : value / by; }

struct save_point {
    vector2 at, in, out;  // and the unit tangents that arrive and leave
    double length = 0;    // to the next point
    double alignment = 0; // of its tangent with the next one's, and the sine between them
    double turn = 0;
    bool corner = false;
    bool line = false; // the way to the next point stays straight
};

class Fitting {
public:
    explicit Fitting(frisket& path) : path(path), n(path.edge_count()), points(n) {
        for (int i = 0; i < n; ++i)
            P(i).at = vector2(path.points[i].x, path.points[i].y) / double{kFixedOne};
        for (int i = 0; i < n; ++i) {
            P(i).length = std::abs(P(i + 1).at - P(i).at);
            P(i).out = P(i + 1).in = unit(P(i + 1).at - P(i).at);
        }
    }

    void convert_to_splines() {
        FindLines();
        FindCorners();
        SmoothTangents();
        path.control_points.clear();
        int start = 0;
        for (int i = 1; i <= n; ++i) {
            if (i < n && !P(i - 1).line && !P(i).line && !EndsCurve(i)) continue;
            // A corner at the last point is followed by a line.
            P(i - 1).line || (i == n && start == n - 1 && P(start).corner) ? makeline(i - 1) : makespline(start, i);
            start = i;
        }
    }

private:
    save_point& P(int i) { return points[(i + n) % n]; }
    double Straightness(int i) { return dot(P(i).in, P(i).out); }

    void FindLines() {
        const double size = (1.0 * path.bounds[2] - path.bounds[0] + path.bounds[3] - path.bounds[1]) / 2 / kFixedOne;
        const auto bend = [&](int i) {
            return divided(std::abs(cross(P(i).at - P(i - 1).at, P(i + 1).at - P(i).at)), P(i).length);
        };
        for (int i = 0; i < n; ++i)
            P(i).line = P(i).length > size / 3 ||
                        (bend(i) >= 0.1 && bend(i + 1) >= 0.1 && std::abs(bend(i) - bend(i + 1)) >= 2.5);
    }

    void FindCorners() {
        constexpr double kCos10 = 0.98481, kCos45 = 0.7071, kCos70 = 0.342;
        for (int i = 0; i < n; ++i)
            P(i).corner = Straightness(i) <= 0;
        const auto settled = [&](int i) { return Straightness(i) > kCos10 || P(i).corner; };
        // The tracing may cut a corner into several short pieces.
        const auto is_cut = [&](int piece, int side) { return 8 * P(piece).length < P(side).length; };
        for (int i = 0; i < n; ++i) {
            if (Straightness(i) < kCos45 && (settled(i + 1) || is_cut(i, i - 1)) &&
                (settled(i - 1) || is_cut(i - 1, i)))
                P(i).corner = true;
            for (const int end : {i, i + 1})
                if (P(i).line && Straightness(end) < kCos10) P(end).corner = true;
        }
        const auto sharp = [&](int i) { return Straightness(i) > 0 && Straightness(i) < kCos70; };
        for (int i = 0; i < n; ++i)
            if (3 * P(i).length <= std::min(P(i - 1).length, P(i + 1).length) && sharp(i) && sharp(i + 1))
                P(i).line = P(i).corner = P(i + 1).corner = true;
    }

    void SmoothTangents() {
        for (save_point& p : points)
            if (!p.corner) p.in = p.out = unit(p.in + p.out);
        constexpr double kWeights[] = {0.25, 0.5, 0.25};
        for (int i = 0; i < n; ++i)
            for (int k = -1; k <= 1; ++k) {
                P(i + k).turn += kWeights[k + 1] * cross(P(i).out, P(i + 1).in);
                P(i + k).alignment += kWeights[k + 1] * std::pow(std::max(dot(P(i).out, P(i + 1).in), 0.0), 32);
            }
    }

    // At a corner, an inflection, and where the outline runs level or upright.
    bool EndsCurve(int i) {
        const save_point &before = P(i - 1), &p = P(i), &after = P(i + 1);
        if (p.corner) return true;
        if (p.alignment > std::max(before.alignment, after.alignment) &&
            (p.turn * before.turn < 0 || p.turn * after.turn < 0))
            return true;
        const vector2 a = p.at - before.at, b = after.at - p.at;
        return i < n - 1 && (a.real() * b.real() > 0) != (a.imag() * b.imag() > 0);
    }

    void makeline(int i) { add_curve(path, P(i).at, P(i).at, P(i + 1).at); }

    void makespline(int a, int b) {
        const vector2 q0 = P(a).at, q3 = P(b).at, t0 = P(a).out, t3 = P(b).in, chord = q3 - q0;
        const double length = std::abs(chord);
        double alpha = length / 3, beta = alpha, least = 1000000, turning = 0;
        for (int j = a + 1; j < b; ++j) {
            turning += std::abs(P(j).turn);
            const curve_wings wings = wings_through({q0, t0}, {P(j).at, P(j).in}, {q3, t3});
            if (wings.out < 0 || wings.in < 0 || wings.miss >= least) continue;
            least = wings.miss, alpha = wings.out, beta = wings.in;
        }
        constexpr double kFarthestMiss = 0.75;
        if (b - a == 1) {
            // A straight side between curves: short wings keep it straight.
            const auto wing = [&](vector2 t) {
                return std::min(length / 3, kFarthestMiss / std::max(std::abs(cross(unit(chord), t)), 1e-6));
            };
            return add_curve(path, q0, q0 + wing(t0) * t0, q3 - wing(t3) * t3);
        }
        // The middles of the sides count, too: between far points a curve could leave them.
        const auto on_outline = [&](int k) { return (P(a + (k + 1) / 2).at + P(a + (k + 2) / 2).at) / 2.0; };
        const std::array curve{q0, q0 + alpha * t0, q3 - beta * t3, q3};
        if (turning <= std::numbers::pi / 2 && alpha * dot(unit(chord), t0) <= length &&
            beta * dot(unit(chord), t3) <= length &&
            farthest_from_curve(curve, 2 * (b - a) - 1, on_outline) <= kFarthestMiss)
            return add_curve(path, q0, curve[1], curve[2]);
        makespline(a, (a + b) / 2);
        makespline((a + b) / 2, b);
    }

    frisket& path;
    int n;
    std::vector<save_point> points;
};

} // namespace

void add_curve(frisket& path, vector2 anchor, vector2 c1, vector2 c2) {
    const auto fixed = [](vector2 v) {
        return CFixedPoint2(RoundHalfUp(v.real() * kFixedOne), RoundHalfUp(v.imag() * kFixedOne));
    };
    path.control_points.push_back({frisket_control_point::kHasSegment, fixed(anchor), fixed(c1), fixed(c2)});
}

void remove_coincident_points(frisket* path) {
    constexpr Fixed kNear = kFixedOne / 16;
    const auto product = [](double a, double b) { return Truncate<int64_t>(a * b / kFixedOne); };
    std::vector<CFixedPoint2> kept;
    for (const CFixedPoint2 c : path->points) {
        if (kept.size() > 1) {
            const CFixedPoint2 a = kept.end()[-2], b = kept.back();
            const double dx = 1.0 * c.x - b.x, dy = 1.0 * c.y - b.y;
            if ((std::abs(dx) < kNear && std::abs(dy) < kNear) ||
                product(1.0 * b.x - a.x, dy) == product(dx, 1.0 * b.y - a.y))
                kept.pop_back();
        }
        if (kept.empty() || kept.back() != c) kept.push_back(c);
    }
    path->points = std::move(kept);
}

void frisket_to_bezier(frisket* path) {
    remove_coincident_points(path);
    if (!path->group && path->edge_count() >= 3) {
        Fitting(*path).convert_to_splines();
        path->set(frisket::kBezierClosed | frisket::kControlPoints | frisket::kSelected, true);
    }
    for (frisket* hole : listed<frisket>(path->holes))
        frisket_to_bezier(hole);
    frisket_bounds(path);
}
