/*
 * Paints a stroke as a ribbon of warped quadrilaterals, two for each segment, with fans of
 * triangles that round the outer side of a turn. A new point first settles the edges at the point
 * before it, and only then is the segment that ends there painted, so one segment is waiting at
 * any time. PaintSegment hands the warp a function that turns a place in a unit square, u along
 * and v across, into colour and amount. RenderLineEnd has to follow the last RenderLine, or the
 * waiting segment never appears.
 */
#include "RIPLib/Source/StrokeBrushes/MappedStroke.h"

#include "Platform/Basics/Rounding.h"
#include "RIPLib/Source/BrushEngine/BrushDefinitionRecord.h"
#include "RIPLib/Source/BrushEngine/CurrentBrush.h"
#include "RIPLib/Source/BrushEngine/EngineMath.h"
#include "RIPLib/Source/BrushEngine/PictureMips.h"
#include "RIPLib/Source/StrokeBrushes/Airbrush.h"

#include <cmath>
#include <numbers>

namespace {

bool has_pattern() { return brush().brush_source >= BrushSource::Pattern && *glbUmbrane.clone_source; }

// How much paint lies at a place between the edge, 0, and the middle, 1. Hard edges fade within a pixel.
float profile(float place, float radius) {
    // Place times radius is the distance from the edge in pixels: with a radius of 10, a place of
    // 0.05 lies half a pixel inside and gets half the paint.
    const int32_t profile = brush().profile;
    const bool hard = profile == DabProfile::WaterColor || profile == DabProfile::Trapezoid;
    return hard && place * radius < 1 ? place * radius : spray_profile(profile, place);
}

// A square end fades within a pixel, too. How far that lies beyond the end: where another stroke goes on, both together
// are as dark as each alone.
float beyond(float opacity) { return 1 / (1 + std::sqrt(std::max(0.0f, 1 - opacity))); }

CVector2D outward(CVector2D direction, int side) { return side == 0 ? direction.Left90() : direction.Right90(); }

} // namespace

// A pattern keeps its proportions: its height spans the ribbon.
float CMappedStroke::PatternStep(float width) const {
    // The result is in repeats of the pattern per pixel of way. A pattern 200 wide and 100 high on
    // a ribbon of 20 gives 100 / (200 * 20) = 0.025, one repeat every 40 pixels.
    if (!has_pattern()) return 1 / width;
    const PictureView view = glbFunc.view_picture(*glbUmbrane.clone_source);
    return static_cast<float>(view.height) / (static_cast<float>(std::max<int>(view.width, 1)) * width);
}

void CMappedStroke::RenderLine(RibbonPoint to, CRect& changed) {
    const float soft_edge = brush().profile == DabProfile::Trapezoid ? 0.5f : 0;
    // At least half a pixel, so that later divisions by radius and width do not meet zero.
    to.radius = std::max(to.radius + soft_edge, 0.5f);
    CVector2D direction = to.at - next_.point.at;
    const float length = direction.Unitize();
    // Without a length there is no direction, so the point is dropped; written this way round, the
    // test also catches a length that is not a number.
    if (!(length > 0)) return;
    if (!last_ && brush().brush_source == BrushSource::PatternOpacity) next_.along = start_;
    if (!last_) {
        next_.point.radius = std::max(next_.point.radius + soft_edge, 0.5f);
        // At an opacity of 0.75 the start moves back by 2/3 pixel. The fading end then has 2/3 *
        // 0.75 = 0.5 where two strokes meet, and two layers of 0.5 make 0.75 again.
        next_.point.at = next_.point.at + direction * -beyond(next_.point.opacity);
        next_.begins = true;
    }
    // Join compares with the direction and length of the waiting segment, so those are replaced
    // only at the end, and it fills the edges that PaintSegment needs.
    Join(direction, length, to);
    if (last_) PaintSegment(*last_, next_, changed);

    last_ = next_;
    next_ = {.point = to, .along = last_->along + PatternStep(last_->point.radius + to.radius) * length};
    direction_ = direction;
    length_ = length;
}

void CMappedStroke::RenderLineEnd(CRect& changed) {
    if (!last_) return;
    next_.point.at = next_.point.at + direction_ * beyond(next_.point.opacity);
    next_.ends = true;
    for (int side : {0, 1})
        next_.edges[side].before = next_.point.at + outward(direction_, side) * next_.point.radius;
    PaintSegment(*last_, next_, changed);
}

// Works out the edges where a segment begins that leads on from the one that waits.
void CMappedStroke::Join(CVector2D direction, float length, const RibbonPoint& to) {
    const CPoint2D at = next_.point.at;
    const float radius = next_.point.radius;
    const float turn = last_ ? std::acos(std::clamp(direction_.Dot(direction), -1.0f, 1.0f)) : 0;
    const float bend = last_ ? direction_.Cross(direction) : 0;
    CVector2D middle = last_ ? direction_ + direction : direction;
    middle.Unitize();
    if (turn == 0 || bend == 0) {
        for (int side : {0, 1})
            next_.edges[side].before = next_.edges[side].after = at + outward(middle, side) * radius;
        return;
    }
    // The inner edges meet; where that would lie far away, no farther than the segments are long.
    const int outer = bend < 0 ? 1 : 0, inner = 1 - outer;
    // Offset edges meet at radius / cos(turn / 2): 14.1 for a radius of 10 and a right angle. If
    // the shorter segment is 5 long, hypot(10, 5) = 11.2 caps this, level with that segment's far
    // end. Past 120 degrees, where factor exceeds 2, the cap is the shorter length itself.
    const float factor = std::abs(1 / std::cos(turn / 2));
    const float shorter = std::min(length, length_);
    const float reach = std::min(radius * factor, factor > 2 ? shorter : std::hypot(radius, shorter));
    next_.edges[inner].before = next_.edges[inner].after = at + outward(middle, inner) * reach;

    Edge& arc = next_.edges[outer];
    arc.arc = at + outward(middle, outer) * radius;
    // Where the width changes fast in a gentle turn, the three points fall together and no arc is
    // painted.
    const bool widens = std::abs(to.radius - radius) > 0.25f * length && turn < 1;
    arc.rounded = !widens;
    arc.before = widens ? arc.arc : at + outward(direction_, outer) * radius;
    arc.after = widens ? arc.arc : at + outward(direction, outer) * radius;
    next_.turn = turn;
}

void CMappedStroke::PaintSegment(const Joint& from, const Joint& to, CRect& changed) const {
    // How much the pattern is reduced across each half, at both ends.
    float levels[2][2] = {};
    for (int side = 0; side < 2 && has_pattern(); ++side) {
        const auto level = [half = glbFunc.view_picture(*glbUmbrane.clone_source).height / 2.0f](CVector2D across) {
            const float width = across.Unitize();
            return width < 1e-5f ? 0 : std::max(0.0f, std::log2(half / width));
        };
        levels[side][0] = level(to.edges[side].before - to.point.at);
        levels[side][1] = level(from.edges[side].after - from.point.at);
    }
    const float length = std::hypot(to.point.at.x - from.point.at.x, to.point.at.y - from.point.at.y);
    const WarpSource source = [&](CPoint2D place) -> WarpPaint {
        const float u = std::clamp(place.x, 0.0f, 1.0f), v = std::clamp(place.y, 0.0f, 1.0f);
        const float radius = std::lerp(from.point.radius, to.point.radius, u);
        float amount = std::lerp(from.point.opacity, to.point.opacity, u) * profile(1 - std::abs(2 * v - 1), radius);
        if (from.begins && length > 2) amount *= std::min(u * length, 1.0f);
        if (to.ends && length > 1) amount *= std::min((1 - u) * length, 1.0f);
        uint32_t color = mix_colors_float(from.point.color, to.point.color, u);
        const float along = std::lerp(from.along, to.along, u), repeated = along - std::floor(along);
        switch (brush().brush_source) {
        case BrushSource::Gradient:
            color = GradientLookup(v);
            break;
        case BrushSource::GradientRepeat:
            color = GradientLookup(repeated);
            break;
        case BrushSource::Pattern:
        case BrushSource::PatternWithMask:
        case BrushSource::PatternOpacity:
            if (!has_pattern()) break;
            if (brush().brush_source == BrushSource::PatternWithMask) {
                const CPixel pixel = PatternPaint(v, repeated);
                // The top byte tells how much is missing: 0 lays the full amount, 51 four fifths,
                // 255 nothing.
                return {pixel.Get() & 0xFFFFFF, DoubleToFixed(amount * (255 - pixel.Top()) / 255.0f)};
            }
            const CPixel pixel = PatternLookup(v, repeated, std::lerp(levels[v > 0.5f][0], levels[v > 0.5f][1], u));
            if (brush().brush_source == BrushSource::PatternOpacity)
                return {color, DoubleToFixed(amount * (255 - pixel.Blue()) / 255.0f), pixel.Get()};
            color = pixel.Get() & 0xFFFFFF;
            break;
        }
        return {color, DoubleToFixed(amount)};
    };
    const CPoint2D begin{0, 0.5f}, end{1, 0.5f};
    for (int side : {0, 1}) {
        // The source runs evenly along the edge, through the arcs too.
        const Edge &first = from.edges[side], &last = to.edges[side];
        // Each of the two segments at a turn paints half of its arc. With a half arc of 5 pixels
        // before a straight edge of 20, the source has reached u = 0.2 where the arc ends.
        const float first_arc = first.rounded ? from.point.radius * from.turn / 2 : 0;
        const float last_arc = last.rounded ? to.point.radius * to.turn / 2 : 0;
        const float whole = first_arc + length + last_arc, edge = static_cast<float>(side);
        const CPoint2D a{first_arc / whole, edge}, b{(first_arc + length) / whole, edge};
        warp_.Render({{{first.after, a}, {last.before, b}, {to.point.at, end}, {from.point.at, begin}}}, source,
                     changed);
        if (first.rounded)
            PaintArc(from.point.at, {first.arc, {0, edge}}, {first.after, a}, begin, from.point.radius, source,
                     changed);
        if (last.rounded)
            PaintArc(to.point.at, {last.before, b}, {last.arc, {1, edge}}, end, to.point.radius, source, changed);
    }
}

void CMappedStroke::PaintArc(CPoint2D centre, WarpPoint begin, WarpPoint end, CPoint2D centre_source, float radius,
                             const WarpSource& source, CRect& changed) const {
    constexpr float kFlatness = 0.1f, kTurn = 2 * std::numbers::pi_v<float>;
    const auto angle_of = [&](CPoint2D p) { return std::atan2(p.y - centre.y, p.x - centre.x); };
    // The remainder lies between minus and plus half a turn, so the arc takes the short way: from
    // 3.0 to -3.0 radians it sweeps 0.28, not -6.
    const float start = angle_of(begin.at), sweep = std::remainder(angle_of(end.at) - start, kTurn);
    // A chord of this angle strays 0.1 pixel from the circle. A radius of 10 gives 0.283 radians,
    // so half of a right-angled turn, 0.785, takes 3 triangles.
    const float step = 2 * std::acos(1 - std::min(kFlatness / radius, 1.0f));
    const int count = std::clamp(RoundHalfUp(std::abs(sweep) / step), 1, 100);
    const auto on_arc = [&](int i) -> WarpPoint {
        const float part = static_cast<float>(i) / static_cast<float>(count), angle = start + sweep * part;
        return {{centre.x + radius * std::cos(angle), centre.y + radius * std::sin(angle)},
                {std::lerp(begin.source.x, end.source.x, part), begin.source.y}};
    };
    for (int i = 0; i < count; ++i)
        warp_.RenderTriangle({{on_arc(i), on_arc(i + 1), {centre, centre_source}}}, source, changed);
}
