#include "RIPLib/Source/BrushEngine/BrushDefinitionRecord.h"

#include <type_traits>

static_assert(std::is_trivially_copyable_v<BrushDefinitionRecord>);

namespace {

// A set of dab types or methods, one bit for each.
template <typename... Values>
constexpr uint64_t set_of(Values... values) {
    return ((uint64_t{1} << values) | ...);
}
constexpr bool contains(uint64_t set, int value) { return value >= 0 && value < 64 && (set >> value & 1); }

} // namespace

bool BrushDefinitionRecord::is_wet_brush() const {
    return (dab_type < 4 && pen_type >= 22 && pen_type <= 24) || is_water_color_brush();
}

bool BrushDefinitionRecord::is_flat_brush() const { return contains(set_of(6, 15, 20, 25), dab_type); }

bool BrushDefinitionRecord::is_computed_bristle_brush() const {
    return dab_type_within(5, 8) || dab_type_within(14, 17) || dab_type_within(19, 22);
}

bool BrushDefinitionRecord::is_deformable_type() const {
    return is_computed_bristle_brush() || dab_type == 24 || dab_type == 25;
}

bool BrushDefinitionRecord::uses_head_rotation() const {
    return contains(set_of(0, 3, 4, 5, 6, 7, 14, 15, 16, 19, 20, 21, 26), dab_type);
}

bool BrushDefinitionRecord::uses_feature_size() const {
    return is_eraser() || (is_computed_brush() && !dab_type_within(10, 13) && dab_type != 26);
}

bool BrushDefinitionRecord::uses_angle_variance() const {
    return dab_type != DabType::SinglePixel && dab_type != DabType::StaticBristle && !is_computed_brush();
}

bool BrushDefinitionRecord::uses_grain() const {
    if (is_digital_oil_brush()) return dab_type == DabType::DigitalOilTool;
    if (is_computed_brush() && !(dab_type == DabType::Rendered && brush_source == BrushSource::PatternOpacity))
        return false;
    return !contains(set_of(1, 2, 3, 11, 13, 15, 16, 19, 20, 23, 28, 29, 36), pen_type);
}
