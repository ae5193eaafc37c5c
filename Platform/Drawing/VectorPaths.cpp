/*
 * Builds the current path of a context as contours in pixels. Points go through the transform as
 * they are added, so a later change of the transform does not move them. Curves become chords,
 * their number chosen by size on the pixels. Lines and arcs extend the last contour through
 * addPoint, while rectangles and ellipses are added as whole contours.
 */
#include "Platform/Drawing/VectorContext.h"

#include <numbers>

namespace {

constexpr float kPi = std::numbers::pi_v<float>;

void addPoint(CGContext& context, PathPoint p) {
    // A point that is not finite is dropped, and the path goes on from the one before.
    if (!std::isfinite(p.x) || !std::isfinite(p.y)) return;
    if (context.path.empty() || context.path.back().closed) {
        // After a closed contour drawing goes on from its start.
        Contour next;
        if (!context.path.empty()) next.points.push_back(context.path.back().points.front());
        context.path.push_back(std::move(next));
    }
    // Huge coordinates are held within a million pixels either way.
    context.path.back().points.push_back({std::clamp(p.x, -1e6f, 1e6f), std::clamp(p.y, -1e6f, 1e6f)});
}

bool hasPoint(const CGContext& context) { return !context.path.empty() && !context.path.back().points.empty(); }

// Chords stay within 1/50 pixel of a curve of this length that turns by two radians.
int stepsFor(float pixels) { return std::clamp(static_cast<int>(std::sqrt(pixels) * 3.5f) + 2, 4, 500); }
// Half the sweep times the arc's length, which equals the length at two radians. A full circle of
// radius 100 gets 157 chords.
int stepsForArc(float sweep, float radius) { return stepsFor(sweep * sweep * radius / 2); }

} // namespace

void CGContextBeginPath(CGContextRef context) { context->path.clear(); }

void CGContextMoveToPoint(CGContextRef context, CGFloat x, CGFloat y) {
    // The empty contour makes addPoint start afresh; it is removed again if the point was dropped.
    context->path.push_back({});
    addPoint(*context, context->state.transform.apply(x, y));
    if (context->path.back().points.empty()) context->path.pop_back();
}

void CGContextAddLineToPoint(CGContextRef context, CGFloat x, CGFloat y) {
    addPoint(*context, context->state.transform.apply(x, y));
}

void CGContextAddRect(CGContextRef context, CGRect rect) { context->path.push_back(context->rectPath(rect)[0]); }

void CGContextAddEllipseInRect(CGContextRef context, CGRect rect) {
    float rx = rect.size.width / 2, ry = rect.size.height / 2;
    float cx = rect.origin.x + rx, cy = rect.origin.y + ry;
    int steps = stepsForArc(2 * kPi, std::max(std::fabs(rx), std::fabs(ry)) * context->state.transform.scale());
    Contour ellipse{{}, true};
    for (int i = 0; i < steps; ++i) {
        float angle = 2 * kPi * i / steps;
        ellipse.points.push_back(context->state.transform.apply(cx + rx * std::cos(angle), cy + ry * std::sin(angle)));
    }
    context->path.push_back(std::move(ellipse));
}

void CGContextAddRoundRect(CGContextRef context, CGRect rect, CGFloat radius) {
    float l = rect.origin.x, b = rect.origin.y, r = l + rect.size.width, t = b + rect.size.height;
    // At most half of the shorter side: 10 by 4 with radius 5 gets radius 2.
    radius = std::min({radius, rect.size.width / 2, rect.size.height / 2});
    if (radius <= 0) return CGContextAddRect(context, rect);
    CGContextMoveToPoint(context, l + radius, b);
    // Each arc begins with a line from the current point, which draws the straight sides.
    CGContextAddArc(context, r - radius, b + radius, radius, -kPi / 2, 0, 0);
    CGContextAddArc(context, r - radius, t - radius, radius, 0, kPi / 2, 0);
    CGContextAddArc(context, l + radius, t - radius, radius, kPi / 2, kPi, 0);
    CGContextAddArc(context, l + radius, b + radius, radius, kPi, 3 * kPi / 2, 0);
    CGContextClosePath(context);
}

void CGContextAddArc(CGContextRef context, CGFloat x, CGFloat y, CGFloat radius, CGFloat startAngle, CGFloat endAngle,
                     int clockwise) {
    float sweep = endAngle - startAngle;
    // Brings the sweep into the wanted direction: from 0 to -90 degrees, not clockwise, becomes
    // 270. A full turn or more is drawn as one circle.
    if (std::fabs(sweep) < 2 * kPi - 1e-4f) {
        sweep = std::fmod(sweep, 2 * kPi);
        if (clockwise && sweep > 0) sweep -= 2 * kPi;
        if (!clockwise && sweep < 0) sweep += 2 * kPi;
    } else {
        sweep = clockwise ? -2 * kPi : 2 * kPi;
    }
    int steps = stepsForArc(sweep, std::fabs(radius) * context->state.transform.scale());
    // Both ends are included, so the arc has one point more than chords.
    for (int i = 0; i <= steps; ++i) {
        float angle = startAngle + sweep * i / steps;
        CGContextAddLineToPoint(context, x + radius * std::cos(angle), y + radius * std::sin(angle));
    }
}

void CGContextClosePath(CGContextRef context) {
    // Just marks the contour; the next point added opens a new one.
    if (hasPoint(*context)) context->path.back().closed = true;
}
