/*
 * Turns a brush's settings into the plan its dabs are built from. plan_tip takes over the shape,
 * and plan_dabs adds the lists of angles and radii, which stay empty for brushes that lay no built
 * dabs. Angles are worked out first, because their number limits how many sizes fit under the
 * bound on pens. The radii come from radius_at, which spaces them evenly or by a constant ratio.
 */
#include "RIPLib/Source/BrushEngine/DabPlan.h"
#include "Platform/Basics/FixMath.h"
#include "Platform/Basics/Rounding.h"
#include "RIPLib/Source/BrushEngine/BrushDefinitionRecord.h"
#include "RIPLib/Source/BrushEngine/EngineContract.h"
#include "RIPLib/Source/BrushEngine/EngineMath.h"

#include <algorithm>
#include <cmath>

namespace {

// Bounds on what a brush file may ask for. Pens are counted in 16 bits.
constexpr int kMostPens = INT16_MAX, kMostSizes = 512, kMostAngles = 360;
// A ratio of 1 has a logarithm of 0, by which sizes_of would divide.
constexpr double kSmallestRatio = 1.01;

double smallest_radius(const BrushDefinitionRecord& brush) {
    return std::max(double{brush.painted_radius()} * brush.min_radius_fraction, 1.0);
}

// From radius 4 to 64 with a ratio of 2 there are 4 steps and so 5 sizes: 4, 8, 16, 32 and 64. As
// there is one size more than steps, steps stop at most - 1.
std::vector<Fixed> sizes_of(const BrushDefinitionRecord& brush, int most) {
    const double radius = brush.painted_radius(), first = smallest_radius(brush);
    const double whole = std::log(radius / first);
    // Also the way out for a radius below one pixel, where the smallest size is larger than the
    // brush and the logarithm negative.
    if (!(whole > 0)) return {to_fixed(radius)};
    const double ratio = std::log(std::max<double>(brush.radius_log, kSmallestRatio));
    int steps = std::min(RoundHalfUp(whole / ratio), most - 1);
    if (steps == 0) return {to_fixed(radius)};
    // By less than pixels, or the edges of a swelling line would have steps; those of large dabs take longer to draw.
    constexpr double kSmooth = 0.5, kLarge = 256, kOfLarge = 1 / 150.0;
    const double smooth = radius < kLarge ? kSmooth : radius * kOfLarge;
    // From 1 to 20 pixels this asks for 19 / 0.5 = 38 steps. It can only add to those of the
    // ratio.
    if (has_smooth_edge(brush)) steps = std::max(steps, std::min(RoundHalfUp((radius - first) / smooth), most - 1));
    std::vector<Fixed> radii;
    for (int k = 0; k <= steps; ++k)
        radii.push_back(to_fixed(radius_at(brush, double(k) / steps)));
    return radii;
}

std::vector<Fixed> compute_radii(const BrushDefinitionRecord& brush, int most) {
    // A radius of 10 becomes 10.5 with a smooth edge, and one of 0.3 only doubles to 0.6. The
    // least radius is applied after that, so 0.6 ends at 0.85.
    std::vector<Fixed> radii = sizes_of(brush, most);
    if (has_smooth_edge(brush)) // half of the soft pixel lies outside
        for (Fixed& radius : radii)
            radius += std::min(radius, kFixedOne / 2);
    // Finer round dabs would vanish between two rows of pixels, and leave gaps in a slanting line.
    constexpr Fixed kFinest = kFixedOne * 85 / 100;
    if (brush.dab_type == DabType::Circular || brush.is_eraser())
        for (Fixed& radius : radii)
            radius = std::max(radius, kFinest);
    return radii;
}

std::vector<Fixed> compute_angles(const BrushDefinitionRecord& brush) {
    constexpr Fixed kTwoDegrees = 2288;
    const Fixed base = to_fixed(brush.base_angle), whole = to_fixed(brush.delta_angle);
    const Fixed step = std::max(to_fixed(brush.min_angle), kTwoDegrees);
    // A range of 205887 (pi) at the finest step gives 90 steps and 91 angles, both ends included.
    // A negative range leaves the base angle alone.
    const int steps = std::clamp(RoundHalfUp(double(whole) / step), 0, kMostAngles - 1);
    std::vector<Fixed> angles;
    for (int k = 0; k <= steps; ++k)
        angles.push_back(steps == 0 ? base : static_cast<Fixed>(base + int64_t{whole} * k / steps));
    return angles;
}

// Some kinds of brush have a fixed profile, whatever their own setting says.
int32_t painted_profile(const BrushDefinitionRecord& brush) {
    if (brush.is_flat_brush() || brush.is_bristle_spray_brush() || brush.is_palette_knife() ||
        brush.is_digital_oil_brush())
        return DabProfile::Trapezoid;
    const bool pools = brush.is_digital_wet_brush() && brush.pen_type != PenMethod::DigitalWetRemoveDensity;
    return pools ? DabProfile::WaterColor : brush.profile;
}

} // namespace

bool keeps_edge(const BrushDefinitionRecord& brush) {
    // The last test goes by the order of the stroke types: Multi and those before it pass.
    return (brush.behavior_flags & BehaviorFlag::FullEdge) && !(brush.z_drawing_mask & DepthDrawingMask::DrawDepth) &&
           (brush.dab_type == DabType::Circular || brush.is_eraser()) && brush.stroke_type <= StrokeType::Multi;
}

bool has_smooth_edge(const BrushDefinitionRecord& brush) {
    return brush.profile == DabProfile::Trapezoid && keeps_edge(brush);
}

double radius_at(const BrushDefinitionRecord& brush, double share) {
    const double radius = brush.painted_radius(), first = smallest_radius(brush);
    if (!(first < radius)) return radius;
    // A pen's line swells as evenly as the hand presses, or a short peak of pressure would leave a knob. Of other dabs
    // each size is larger than the one before by the same ratio.
    const bool evenly = brush.is_computed_brush() || has_smooth_edge(brush);
    // Halfway from 4 to 64 is 34 when even and 16 by ratio. A single size has returned above, so
    // the logarithm is of more than 1.
    return evenly ? std::lerp(first, radius, share) : first * std::exp(std::log(radius / first) * share);
}

bool lays_built_dabs(const BrushDefinitionRecord& brush) {
    return !brush.is_computed_brush() && brush.stroke_type != StrokeType::ImageHose;
}

DabPlan plan_tip(const BrushDefinitionRecord& brush, const uint8_t* penpic) {
    constexpr float kThinnest = 0.01f;
    DabPlan plan;
    plan.dab_type = brush.dab_type;
    plan.profile = painted_profile(brush);
    plan.thinness = brush.thinness > 0 ? brush.thinness : kThinnest;
    plan.smooth_edge = has_smooth_edge(brush);
    // Filled for this type alone, so that for other tips a change of these settings leaves the
    // plan equal.
    if (brush.dab_type == DabType::StaticBristle)
        plan.bristles = {brush.painted_radius(), brush.factor,     brush.rand_rad,
                         brush.speckle_scale,    brush.scale_size, brush.is_digital_wet_brush()};
    if (brush.dab_type == DabType::Captured && penpic) {
        const int columns = *glbUmbrane.penpic_ncols, rows = *glbUmbrane.penpic_nrows;
        // The bytes are copied, so the plan doesn't depend on penpic afterwards. Both globals must
        // describe this very picture.
        plan.captured = {columns, rows, {penpic, penpic + rows * columns}};
    }
    return plan;
}

DabPlan plan_dabs(const BrushDefinitionRecord& brush, const uint8_t* penpic) {
    if (brush.version_number == 0 || !lays_built_dabs(brush)) return {};
    DabPlan plan = plan_tip(brush, penpic);
    plan.angles = compute_angles(brush);
    // There is at least one angle, so the division holds. 91 angles leave room for 360 sizes.
    plan.radii = compute_radii(brush, std::min(kMostSizes, kMostPens / static_cast<int>(plan.angles.size())));
    return plan;
}
