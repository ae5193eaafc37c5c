/*
 * Answers what a brush variant can do, such as painting wet or taking grain, from its type, method
 * and flags. The answers are worked out afresh at each call and change nothing, so no order of
 * calls is needed. Scattered values are looked up in a 64-bit set and neighbouring ones by range,
 * which ties the results to the numeric order of the enumerations. The grain answer also decides
 * part of the stroke opacity one.
 */
#include "RIPLib/Source/BrushEngine/BrushDefinitionRecord.h"

#include <type_traits>

// Keeps the record copyable as raw bytes; a std::string member, say, would stop the build here.
static_assert(std::is_trivially_copyable_v<BrushDefinitionRecord>);

namespace {

// A set of dab types or methods, one bit for each.
template <typename... Values>
constexpr uint64_t set_of(Values... values) {
    // The 64-bit one matters: shifting a plain int by method 36 would be undefined. At least one
    // value must be given.
    return ((uint64_t{1} << values) | ...);
}
// A shift by a negative count or by 64 and more is undefined, so such values, plug-in method 100
// among them, count as absent.
constexpr bool contains(uint64_t set, int value) { return value >= 0 && value < 64 && (set >> value & 1); }

} // namespace

bool BrushDefinitionRecord::is_wet_brush() const {
    return (dab_type < DabType::Eraser && pen_type >= PenMethod::GrainWetSubtractive &&
            pen_type <= PenMethod::WetDiffuseSubtractive) ||
           is_water_color_brush();
}

bool BrushDefinitionRecord::is_flat_brush() const {
    return contains(set_of(DabType::Flat, DabType::LiquidInkFlat, DabType::WaterColorFlat, DabType::FlatBristleBlend),
                    dab_type);
}

bool BrushDefinitionRecord::is_computed_bristle_brush() const {
    return dab_type_within(DabType::CamelHair, DabType::BristleSpray) ||
           dab_type_within(DabType::LiquidInkCamelHair, DabType::LiquidInkBristleSpray) ||
           dab_type_within(DabType::WaterColorCamelHair, DabType::WaterColorBristleSpray);
}

bool BrushDefinitionRecord::is_deformable_type() const {
    return is_computed_bristle_brush() || dab_type == DabType::BristleBlend || dab_type == DabType::FlatBristleBlend;
}

bool BrushDefinitionRecord::uses_head_rotation() const {
    return contains(set_of(DabType::Circular, DabType::Captured, DabType::Eraser, DabType::CamelHair, DabType::Flat,
                           DabType::PaletteKnife, DabType::LiquidInkCamelHair, DabType::LiquidInkFlat,
                           DabType::LiquidInkPaletteKnife, DabType::WaterColorCamelHair, DabType::WaterColorFlat,
                           DabType::WaterColorPaletteKnife, DabType::FlatBristleBlend, DabType::DigitalOilTool),
                    dab_type);
}

bool BrushDefinitionRecord::uses_feature_size() const {
    return is_eraser() || (is_computed_brush() && !dab_type_within(DabType::PixelAirbrush, DabType::Rendered) &&
                           dab_type != DabType::DigitalOilTool);
}

bool BrushDefinitionRecord::uses_angle_variance() const {
    return dab_type != DabType::SinglePixel && dab_type != DabType::StaticBristle && !is_computed_brush();
}

bool BrushDefinitionRecord::uses_grain() const {
    // Must come before the next test: DigitalOilTool is computed too and would get false there.
    if (is_digital_oil_brush()) return dab_type == DabType::DigitalOilTool;
    if (is_computed_brush() && !(dab_type == DabType::Rendered && brush_source == BrushSource::PatternOpacity))
        return false;
    // Whatever is not listed takes grain, and so do plug-in methods, which lie outside the set.
    return !contains(set_of(PenMethod::FlatOverwrite, PenMethod::Opacity, PenMethod::Subtractive,
                            PenMethod::CloneOpacity, PenMethod::CloneFlatOverwrite, PenMethod::Eraser,
                            PenMethod::MaskColorize, PenMethod::RemoveDensity, PenMethod::IncreaseDensity,
                            PenMethod::WetRemoveDensity, PenMethod::Frisket, PenMethod::FlatFrisket,
                            PenMethod::DigitalWetRemoveDensity),
                     pen_type);
}

bool BrushDefinitionRecord::opacity_is_of_stroke() const {
    if (uses_grain()) return false;
    if (is_computed_brush())
        return resat != 0 && contains(set_of(DabType::CamelHair, DabType::Flat, DabType::PaletteKnife,
                                             DabType::Rendered, DabType::BristleBlend, DabType::FlatBristleBlend),
                                      dab_type);
    // Image hose and plug-in strokes are above Multi and get false; a grainless Circular dab in a
    // Single stroke gets true only with FullEdge.
    return stroke_type == StrokeType::Rake ||
           (stroke_type <= StrokeType::Multi &&
            (dab_type == DabType::SinglePixel || (behavior_flags & BehaviorFlag::FullEdge)));
}
