#include "RIPLib/Source/BrushEngine/TipWater.h"

#include <algorithm>
#include <cmath>

namespace {

// From none, where a brush is only wet, to one, where its water runs far away.
float flood_of(const BrushDefinitionRecord& brush) {
    constexpr float kWet = 60, kFlooding = 300;
    return std::clamp((brush.wetness - kWet) / (kFlooding - kWet), 0.0f, 1.0f);
}

} // namespace

TipWash wash_of_dab(const BrushDefinitionRecord& brush) {
    const float radius = std::max(brush.painted_radius(), 1.0f), flood = flood_of(brush);
    // Much of the dye of a fine dab goes where its water runs. A flood is to be pale.
    constexpr float kFineRadius = 5;
    const float fine = std::min(radius, kFineRadius), runs = std::min(3 * brush.wetness, 8.0f) * (1 - 0.7f * flood);
    const float more_dye = 1 + (runs / fine - runs / kFineRadius); // exactly 1 for others, or thin dye would be lost
    const float less_water = std::pow(fine / kFineRadius, 1 - flood);
    // The wider a flood, the longer it must run to push the paint out of its heart, and the less dye it may bring.
    // Wider ones would take too long, and only wash their edges out.
    constexpr float kUsualRadius = 14, kWidest = 11;
    const float wider = radius / kUsualRadius;
    if (wider < 1) return {.dye = more_dye, .water = less_water * std::pow(wider, 0.5f * flood)};
    return {.dye = std::pow(wider, -0.5f * flood), .water = std::pow(std::min(wider, kWidest), 0.7f * flood)};
}

float held_by_line(const BrushDefinitionRecord& brush) {
    constexpr float kFineRadius = 8;
    return std::pow(std::min(brush.painted_radius() / kFineRadius, 1.0f), 3 * flood_of(brush));
}
