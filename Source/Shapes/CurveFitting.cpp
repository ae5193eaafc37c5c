#include "Source/Shapes/CurveFitting.h"

#include "Platform/Basics/Rounding.h"
#include "Source/Shapes/ShapeGeometry.h"

#include <complex>
#include <numbers>

namespace {

using vector2 = std::complex<double>; // in pixels
double dot(vector2 a, vector2 b) { return (std::conj(a) * b).real(); }
double cross(vector2 a, vector2 b) { return (std::conj(a) * b).imag(); }
vector2 unit(vector2 v) { return v == 0.0 ? v : v / std::abs(v); }
fixed_pair fixed(vector2 v) { return {Truncate(v.real() * kFixedOne + 0.5), Truncate(v.imag() * kFixedOne + 0.5)}; }

struct save_point {
    vector2 at, tangent;
    double straightness = 0, turn = 0; // towards the next one
};

class Fitter {
public:
    Fitter(const std::vector<fixed_pair>& stroke, bool closed) : n(static_cast<int>(stroke.size())), closed(closed) {
        for (const fixed_pair& p : stroke)
            points.push_back({{p[0] / 65536.0, p[1] / 65536.0}, {}});
        Measure();
    }

    std::vector<control_point> Fit() {
        constexpr double kShortestRun = 20;
        int start = 0;
        for (int i = 1; i < n - 1; ++i) {
            if (std::abs(at(i).at - at(start).at) >= kShortestRun && (IsInflection(i) || IsExtremum(i)))
                makespline(std::exchange(start, i), i);
        }
        makespline(start, closed ? n : n - 1);
        if (const fixed_pair end = fixed(at(n - 1).at); !closed) fitted.push_back({0, end, end, end});
        return fitted;
    }

private:
    save_point& at(int i) { return points[(i + n) % n]; }
    bool IsInner(int i) const { return closed || (i >= 2 && i <= n - 3); }

    void Measure() {
        for (int i = 0; i < n; ++i) {
            const vector2 in = closed || i > 0 ? unit(at(i).at - at(i - 1).at) : 0;
            const vector2 out = closed || i < n - 1 ? unit(at(i + 1).at - at(i).at) : 0;
            at(i).tangent = unit(in + out);
        }
        for (int i = 0; i < n - !closed; ++i) {
            at(i).turn = cross(at(i).tangent, at(i + 1).tangent);
            at(i).straightness = std::pow(std::max(dot(at(i).tangent, at(i + 1).tangent), 0.0), 32);
        }
        std::vector<save_point> smoothed = points;
        for (int i = 0; i < n; ++i)
            for (const auto value : {&save_point::turn, &save_point::straightness})
                if (IsInner(i)) smoothed[i].*value = (at(i - 1).*value + 2 * (at(i).*value) + at(i + 1).*value) / 4;
        points = smoothed;
    }

    bool IsInflection(int i) {
        const save_point &before = at(i - 1), &p = at(i), &after = at(i + 1);
        return IsInner(i) && p.straightness > std::max(before.straightness, after.straightness) &&
               (p.turn * before.turn < 0 || p.turn * after.turn < 0);
    }
    bool IsExtremum(int i) {
        const vector2 in = at(i).at - at(i - 1).at, out = at(i + 1).at - at(i).at;
        return (in.real() * out.real() > 0) != (in.imag() * out.imag() > 0);
    }

    // Tries each point between the two as the middle of one segment; a run that turns too far is halved.
    void makespline(int first, int last) {
        const vector2 v0 = at(first).at, v3 = at(last).at, t0 = at(first).tangent, t1 = at(last).tangent,
                      chord = v3 - v0;
        const double length = std::abs(chord);
        const auto quotient = [](double a, double b) { return 4.0 / 3 * (b == 0 ? a : a / b); };
        double turned = 0, least = 1e6, out = length / 3, in = out;
        for (int k = first + 1; k < last; ++k) {
            const vector2 p = at(k).at, tangent = at(k).tangent;
            turned += std::abs(at(k).turn);
            const double a1 = quotient(cross(v0 - p, tangent), cross(tangent, t0));
            const double a2 = quotient(cross(v3 - p, tangent), cross(t1, tangent));
            const vector2 miss = p - (v0 + v3) / 2.0 - 0.375 * (a1 * t0 - a2 * t1);
            const vector2 direction = unit(chord - (a1 * t0 + a2 * t1) / 2.0);
            const double error = std::abs(cross(direction, miss)) + std::abs(dot(direction, miss));
            if (error < least && a1 >= 0 && a2 >= 0) least = error, out = a1, in = a2;
        }
        if (turned > std::numbers::pi / 2 || dot(unit(chord), t0) * out > length ||
            dot(unit(chord), t1) * in > length) {
            makespline(first, (first + last) / 2);
            makespline((first + last) / 2, last);
        } else {
            fitted.push_back({kPointCurve, fixed(v0), fixed(v0 + out * t0), fixed(v3 - in * t1)});
        }
    }

    const int n;
    const bool closed;
    std::vector<save_point> points;
    std::vector<control_point> fitted;
};

} // namespace

void remove_coincident_points(std::vector<fixed_pair>& points) {
    constexpr Fixed kSamePlace = kFixedOne / 16 + 1;
    const auto in_line = [](fixed_pair a, fixed_pair b) {
        return int64_t{a[0]} * b[1] / kFixedOne == int64_t{b[0]} * a[1] / kFixedOne;
    };
    std::vector<fixed_pair> kept;
    for (size_t i = 0; i < points.size(); ++i) {
        if (i + 1 < points.size() && within(points[i], points[i + 1], kSamePlace)) continue;
        if (kept.size() > 1 && in_line(kept.back() - kept.end()[-2], points[i] - kept.back())) kept.pop_back();
        kept.push_back(points[i]);
    }
    points = std::move(kept);
}

std::unique_ptr<shape> points2shape(std::vector<fixed_pair> points, Fixed closing) {
    remove_coincident_points(points);
    if (points.empty()) return nullptr;
    const bool closed = within(points.front(), points.back(), closing);
    if (closed) points.pop_back();
    if (points.size() < 2) return nullptr;
    auto path = std::make_unique<shape>(*shape_defaults);
    if (!path->set_points(Fitter(points, closed).Fit())) return nullptr;
    path->set_flag(kPathOpen, !closed);
    orient_shape(path.get(), kPathClockwise);
    shape_bounds(path.get());
    return path;
}
