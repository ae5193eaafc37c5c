/*
 * Paints a stroke as a row of dabs, each the section of a leaning cone of paint with the canvas.
 * PaintVector turns two successive pen samples into evenly spaced dabs and carries the rest of the
 * way over to the next call in to_next_dab_. SprayDab works out height, opacity and colour, asks
 * the cone for its bounds and hands a Spray to paint_dab. A pixel's amount depends on the angle
 * between its ray from the nozzle and the axis, so a leaning pen gives a longer, uneven dab.
 */
#include "RIPLib/Source/StrokeBrushes/Airbrush.h"

#include "Platform/Basics/Rounding.h"
#include "RIPLib/Source/BrushEngine/BrushDefinitionRecord.h"
#include "RIPLib/Source/BrushEngine/BrushMix.h"
#include "RIPLib/Source/BrushEngine/CurrentBrush.h"
#include "RIPLib/Source/BrushEngine/StrokeState.h"
#include "RIPLib/Source/StrokeBrushes/DabPainting.h"

#include <cmath>
#include <tuple>
#include <utility>

namespace {

// The brush's radius serves as the height, so a dab's real radius is this times the tangent of the
// spread. With a least fraction of 0.25, half pressure gives 0.25 + 0.75 * 0.5 = 0.625 of the full
// height.
float height_over_canvas(float pressure) {
    const BrushDefinitionRecord& b = brush();
    if (b.radius_animator != Animator::Pressure) return b.painted_radius();
    const float share = b.behavior_flags & BehaviorFlag::SizeInvert ? 1 - pressure : pressure;
    return b.painted_radius() * (b.min_radius_fraction + (1 - b.min_radius_fraction) * share);
}

// Sprays one dab, row by row.
class Spray {
public:
    Spray(const SprayCone& cone, float opacity, int samples)
        : nozzle(cone.nozzle), axis(cone.axis), edge(std::cos(cone.spread)), opacity(opacity), samples(samples) {
        const float width = std::sin(cone.spread);
        std::tie(across, along) = spray_frame(axis, width);
    }

    void operator()(const DabRow& row) const {
        const int16_t source = brush().brush_source;
        const float dy = static_cast<float>(row.y) - nozzle.y;
        for (size_t i = 0; i < row.amounts.size(); ++i) {
            const float dx = static_cast<float>(row.x + static_cast<int>(i)) - nozzle.x;
            float amount = share_of_pixel(dx, dy) * opacity;
            // Written this way round, the test also skips a NaN. A skipped pixel keeps the amount
            // and colour the row came with.
            if (!(amount > 0)) continue;
            if (source != BrushSource::Color) {
                const CVector3D ray{dx, dy, -nozzle.z};
                amount *= look_up(source, ray * (1 / std::sqrt(ray.Dot(ray))), row.colors[i]);
            }
            row.amounts[i] = DoubleToFixed(amount);
        }
    }

private:
    float share_of_pixel(float dx, float dy) const {
        if (samples == 1) return share_at(dx, dy); // else large dabs would take half as long again
        float sum = 0;
        for (int i = 0; i < samples; ++i)
            for (int j = 0; j < samples; ++j)
                sum += share_at(dx + place_of(i), dy + place_of(j));
        return sum / static_cast<float>(samples * samples);
    }
    // The middles of equal parts of a pixel, measured from its own place: four samples lie at
    // -0.375, -0.125, 0.125 and 0.375.
    float place_of(int sample) const {
        return (static_cast<float>(sample) + 0.5f) / static_cast<float>(samples) - 0.5f;
    }
    float share_at(float dx, float dy) const {
        const CVector3D ray{dx, dy, -nozzle.z};
        const float squared = ray.Dot(ray);
        if (!(squared > 0)) return 0;
        // The cosine falls from 1 on the axis to `edge` on the rim; scaled, that is 1 to 0. With a
        // spread of 60 degrees edge is 0.5 and scale 2, so a cosine of 0.75 gives 0.5.
        const float cosine = 1 / std::sqrt(squared) * ray.Dot(axis);
        return cosine > edge ? spray_profile(brush().profile, (cosine - edge) * scale) : 0;
    }

    // The colour of a gradient or pattern that is spread across the cone, and how much of it there is.
    float look_up(int16_t source, const CVector3D& ray, uint32_t& color) const {
        const float a = 0.5f + ray.Dot(across), b = 0.5f + ray.Dot(along);
        switch (source) {
        case BrushSource::Gradient:
            color = GradientLookup(a);
            return 1;
        case BrushSource::GradientRepeat:
            color = GradientLookup(b);
            return 1;
        case BrushSource::Pattern:
            color = PatternLookup(b, a).Get();
            return 1;
        case BrushSource::PatternWithMask: {
            const CPixel pixel = PatternPaint(b, a);
            color = pixel.Get();
            return static_cast<float>(255 - pixel.Top()) / 255;
        }
        default:
            return 1;
        }
    }

    CPoint3D nozzle;
    CVector3D axis, across, along;
    // scale is computed from edge, so edge has to stay declared before it.
    float edge, scale = 1 / (1 - edge);
    float opacity;
    int samples; // across a pixel, and down
};

} // namespace

// Half way to the axis Cusp gives 0.25, Cubic 0.5 and Rounded 0.75. WaterColor runs the other way,
// with the most paint at the rim.
float spray_profile(int32_t profile, float t) {
    switch (profile) {
    case DabProfile::Cusp:
        return t * t;
    case DabProfile::Cubic:
        return t * t * (3 - 2 * t);
    case DabProfile::Rounded:
        return 1 - (1 - t) * (1 - t);
    case DabProfile::WaterColor:
        return (1 - t) * (1 - t);
    case DabProfile::Trapezoid:
        return 1;
    default:
        return t;
    }
}

// An upright pen gives (0, 0, -1), straight down. With a bearing of 0 and a tilt of 30 degrees the
// result is about (-0.5, 0, -0.87).
CVector3D spray_axis(const CStrokeData& pen, bool mirrored) {
    const float sideways = mirrored ? -std::sin(pen.tilt) : std::sin(pen.tilt);
    return {-std::cos(pen.bearing) * sideways, std::sin(pen.bearing) * sideways, -std::cos(pen.tilt)};
}

std::pair<CVector3D, CVector3D> spray_frame(const CVector3D& axis, float width) {
    // The cross product with the vertical is level, and vanishes for an upright axis. There would
    // be no direction to bring to length 1 then, so the canvas's own axes are used.
    CVector3D across = CVector3D{0, 0, 1}.Cross(axis);
    if (across.Dot(across) == 0) return {{width, 0, 0}, {0, width, 0}}; // upright
    across.Unitize();
    return {across * width, axis.Cross(across) * width};
}

// A point of the canvas lies on the cone's rim when its ray makes the angle `spread` with the axis. Seen from below the
// nozzle, that is the conic a x2 + b x y + e y2 + g x + h y + k = 0.
std::optional<CBounds2D> SprayCone::Footprint() const {
    const double c2 = std::cos(double{spread}) * std::cos(double{spread});
    const double vx = axis.x, vy = axis.y, z = nozzle.z, d = z * axis.z;
    const double a = vx * vx - c2, b = 2 * vx * vy, e = vy * vy - c2;
    const double g = -2 * d * vx, h = -2 * d * vy, k = d * d - c2 * z * z;
    // Negative while tilt and spread together stay below 90 degrees. A tilt of 60 with a spread of
    // 20 gives an ellipse; with a spread of 40 the rim runs off to the horizon.
    const double kind = b * b - 4 * a * e;
    if (!(kind < 0)) return {}; // no ellipse

    struct Extent {
        double from, to;
    };
    // At the ellipse's outermost x the equation has a single solution for y, so its discriminant,
    // itself quadratic in x, is zero there; the two roots are the bounds. The same holds for y. As
    // `kind` is negative, dividing by -2 * kind keeps `from` below `to`.
    const auto extent = [&](double linear, double constant) -> std::optional<Extent> {
        const double root = linear * linear - 4 * kind * constant;
        if (!(root > 0)) return {};
        const double half = std::sqrt(root) / (-2 * kind), middle = linear / (-2 * kind);
        return Extent{middle - half, middle + half};
    };
    const auto x = extent(2 * b * h - 4 * e * g, h * h - 4 * e * k);
    const auto y = extent(2 * b * g - 4 * a * h, g * g - 4 * a * k);
    if (!x || !y) return {};
    return CBounds2D{static_cast<float>(nozzle.x + x->from), static_cast<float>(nozzle.y + y->from),
                     static_cast<float>(nozzle.x + x->to), static_cast<float>(nozzle.y + y->to)};
}

void CPureAirbrush::SetUpStroke(picture* target, canvas* document, mask_entry* mask) {
    target_picture_ = target;
    target_canvas_ = document;
    target_mask_ = mask;
}

// Dabs lie evenly along the way, however far a quick hand moves between two samples.
void CPureAirbrush::PaintVector(BrushTrackingState*, BrushTrackingState* current, bool first, bool, bool option) {
    CStrokeData to;
    ConvertTrackingState(current, &to);
    // The first sample just leaves its place in last_; its dab comes with the next call, at the
    // start of that stretch.
    const CStrokeData from = std::exchange(last_, to);
    if (first) {
        to_next_dab_ = 0;
        return;
    }
    const CVector3D axis = spray_axis(to, option);
    constexpr float kMeet = 0.6f; // of a dab's radius; or a thin line would be a row of dots
    const float meeting = kMeet * height_over_canvas(to.pressure) * std::tan(brush().spread);
    const float way = std::hypot(to.x - from.x, to.y - from.y);
    // The lower bound of one pixel keeps the loop below finite when the radius shrinks to nothing.
    const float gap = std::max(std::min(least_step(), meeting), 1.0f);
    if (way == 0) to_next_dab_ = 0; // paint runs on while the pen stands still
    CRect changed;
    changed.Nullify();
    // With a gap of 3 and a way of 10, dabs fall at 0, 3, 6 and 9; 12 - 10 = 2 is left, and the
    // next stretch begins with a dab there.
    for (; to_next_dab_ <= way; to_next_dab_ += gap) {
        const float share = way > 0 ? to_next_dab_ / way : 0;
        const auto between = [&](float CStrokeData::*part) { return std::lerp(from.*part, to.*part, share); };
        SprayDab(between(&CStrokeData::x), between(&CStrokeData::y), between(&CStrokeData::pressure), axis, changed);
    }
    to_next_dab_ -= way;
    Update(changed, false);
}

void CPureAirbrush::SprayDab(float x, float y, float pressure, const CVector3D& axis, CRect& changed) {
    constexpr float kFinest = 1; // a smaller radius would fall between the pixels, and leave gaps in a line
    const float spread = brush().spread, height = std::max(height_over_canvas(pressure), kFinest / std::tan(spread));
    SprayCone cone{.nozzle = {x, y, height}, .axis = axis, .spread = spread};
    const float opacity = brush().opacity * (brush().opacity_animator == Animator::Pressure ? pressure : 1);
    const uint32_t color = PaintFor({x, y}, *glbUmbrane.fore_rgb_color);
    int16_t copy = 0;
    do {
        const auto footprint = cone.Footprint();
        if (!footprint) break;
        constexpr float kFine = 8; // a sharp rim would leave such dabs uneven, and a line in pieces
        const float width = std::min(footprint->max_x - footprint->min_x, footprint->max_y - footprint->min_y);
        // The samples of a pixel reach out to its sides, so one just outside the footprint can
        // still catch paint; hence a pixel of room.
        const int samples = width < kFine ? 4 : 1, room = samples > 1;
        // Rounding both ends up takes the whole places from min to before max: 2.3 to 7.6 gives 3
        // to 8, that is pixels 3 to 7.
        const auto edge = [](float place) { return Truncate(std::ceil(place)); };
        const CRect area(edge(footprint->min_y) - room, edge(footprint->min_x) - room, edge(footprint->max_y) + room,
                         edge(footprint->max_x) + room);
        changed.Add(area);
        const Spray spray(cone, opacity, samples);
        if (running.draws_color) paint_dab(target_picture_, target_canvas_, area, color, spray);
        if (running.draws_depth) {
            override_depth = true;
            paint_dab(target_picture_, target_canvas_, area, color, spray);
            override_depth = false;
        }
    } while (NextWrapAroundAlias(copy, cone.nozzle.x, cone.nozzle.y, target_canvas_));
}
