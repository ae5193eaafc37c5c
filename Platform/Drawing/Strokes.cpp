/*
 * Turns paths into the outlines of their strokes. For each contour, Stroker walks the points and
 * offsets them to the left by half the width, then reverses them and does the same again, which
 * gives the other side. An open path becomes one outline with a cap at each end, a closed one two
 * outlines that run in opposite directions.
 */
#include "Platform/Drawing/PathFiller.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

// Longest miter corner, in half widths from the path's point.
constexpr float kMiterLimit = 10;

PathPoint operator+(PathPoint a, PathPoint b) { return {a.x + b.x, a.y + b.y}; }
PathPoint operator-(PathPoint a, PathPoint b) { return {a.x - b.x, a.y - b.y}; }
PathPoint operator*(PathPoint a, float f) { return {a.x * f, a.y * f}; }
float dot(PathPoint a, PathPoint b) { return a.x * b.x + a.y * b.y; }
float cross(PathPoint a, PathPoint b) { return a.x * b.y - a.y * b.x; }
float length(PathPoint a) { return std::hypot(a.x, a.y); }
// (1, 0) gives (0, -1), which is left of the direction of travel when y grows downward.
PathPoint leftOf(PathPoint direction) { return {direction.y, -direction.x}; }

class Stroker {
public:
    Stroker(float width, StrokeCap cap, StrokeJoin join) : half_(width / 2), cap_(cap), join_(join) {}

    void add(const Contour& contour, std::vector<Contour>& out) {
        points_.clear();
        // Drops points that nearly repeat the one before, since direction() divides by the
        // distance between neighbours.
        for (PathPoint p : contour.points)
            if (points_.empty() || length(p - points_.back()) > 1e-3f) points_.push_back(p);
        bool closed = contour.closed;
        if (closed && points_.size() > 1 && length(points_.front() - points_.back()) <= 1e-3f) points_.pop_back();
        if (points_.size() < 2) {
            if (!points_.empty() && cap_ == StrokeCap::round) out.push_back(dotAt(points_[0]));
            return;
        }
        // Two points enclose nothing, so the path is treated as an open line with caps.
        if (points_.size() == 2) closed = false;

        Contour outline{{}, true};
        addSide(closed, outline.points);
        if (closed) {
            out.push_back(std::move(outline));
            outline = {{}, true};
        } else {
            addCap(outline.points);
        }
        // addSide and addCap work on points_ in its present order, so after the reversal they
        // produce the other side and the cap at the path's start.
        std::reverse(points_.begin(), points_.end());
        addSide(closed, outline.points);
        if (!closed) addCap(outline.points);
        out.push_back(std::move(outline));
    }

private:
    PathPoint direction(size_t from, size_t to) const {
        PathPoint d = points_[to] - points_[from];
        return d * (1 / length(d));
    }

    // An open path has joins only at its inner points and a plain offset at both ends; a closed
    // one has a join at each point, with neighbours taken around the end.
    void addSide(bool closed, std::vector<PathPoint>& out) {
        size_t n = points_.size();
        if (!closed) out.push_back(points_[0] + leftOf(direction(0, 1)) * half_);
        for (size_t i = closed ? 0 : 1; i < (closed ? n : n - 1); ++i) {
            size_t before = (i + n - 1) % n, after = (i + 1) % n;
            float reach = std::min(length(points_[i] - points_[before]), length(points_[after] - points_[i]));
            addJoin(points_[i], direction(before, i), direction(i, after), reach, out);
        }
        if (!closed) out.push_back(points_[n - 1] + leftOf(direction(n - 2, n - 1)) * half_);
    }

    void addJoin(PathPoint at, PathPoint in, PathPoint next, float reach, std::vector<PathPoint>& out) {
        PathPoint a = leftOf(in) * half_, b = leftOf(next) * half_;
        float cosine = dot(in, next);
        // The point where the two offset edges meet. With half_ = 1, going right and then down
        // gives a = (0, -1), b = (1, 0) and corner (1, -1). Near a full reversal 1 + cosine
        // approaches zero, so a is used instead.
        PathPoint corner = cosine > -0.999f ? (a + b) * (1 / (1 + cosine)) : a;
        bool inner = cross(in, next) < 0;
        // Nearly straight joins need just one point whatever the style. On the inner side, the
        // corner is used only if it is no farther away than the shorter neighbouring segment is
        // long.
        if (cosine > 0.95f || (inner && length(corner) <= reach)) {
            out.push_back(at + corner);
        } else if (inner) {
            // The corner would overshoot a short segment, so the outline goes through the path's
            // own point instead.
            out.insert(out.end(), {at + a, at, at + b});
        } else if (join_ == StrokeJoin::round) {
            // Rounding can take the cosine just past 1 or -1, where acos has no result.
            addArc(at, a, std::acos(std::clamp(cosine, -1.f, 1.f)), out);
        } else if (join_ == StrokeJoin::miter && cosine > -0.999f && length(corner) <= kMiterLimit * half_) {
            out.push_back(at + corner);
        } else {
            // Bevel, also used for miters that are too long or turn back on themselves.
            out.insert(out.end(), {at + a, at + b});
        }
    }

    // Around the last point, from the left side to the right.
    void addCap(std::vector<PathPoint>& out) {
        size_t n = points_.size();
        // A round cap turns half a circle from the left side through the point ahead. A square one
        // adds two corners half a width further on, and the remaining style adds nothing, so the
        // sides are joined by a straight edge.
        PathPoint end = points_[n - 1], ahead = direction(n - 2, n - 1) * half_;
        if (cap_ == StrokeCap::round)
            addArc(end, leftOf(ahead), std::numbers::pi_v<float>, out);
        else if (cap_ == StrokeCap::square)
            out.insert(out.end(), {end + leftOf(ahead) + ahead, end - leftOf(ahead) + ahead});
    }

    void addArc(PathPoint centre, PathPoint from, float sweep, std::vector<PathPoint>& out) const {
        // More steps for larger radii, growing with the square root: half_ = 3 and half a turn
        // give ceil(9.42) = 10 steps. At least one step keeps the division below valid.
        int steps = std::max(1, static_cast<int>(std::ceil(sweep * std::sqrt(half_ + 1) * 1.5f)));
        for (int i = 0; i <= steps; ++i) {
            float angle = sweep * i / steps, c = std::cos(angle), s = std::sin(angle);
            out.push_back(centre + PathPoint{from.x * c - from.y * s, from.x * s + from.y * c});
        }
    }

    Contour dotAt(PathPoint centre) const {
        Contour circle{{}, true};
        addArc(centre, {half_, 0}, 2 * std::numbers::pi_v<float>, circle.points);
        return circle;
    }

    float half_;
    StrokeCap cap_;
    StrokeJoin join_;
    std::vector<PathPoint> points_;
};

} // namespace

// A contour can add nothing: an empty one does, and so does a single point unless the cap is
// round, which makes it a dot.
std::vector<Contour> StrokeContours(std::span<const Contour> contours, float width, StrokeCap cap, StrokeJoin join) {
    std::vector<Contour> outlines;
    Stroker stroker(width, cap, join);
    for (const Contour& contour : contours)
        stroker.add(contour, outlines);
    return outlines;
}
