/*
 * Gives the fields of a brush record a common face: an index leads to a table entry with the
 * field, its limits and a test of whether it matters to the brush at hand. Values travel as a
 * variant in the field's own kind, so that callers can add, subtract and scale them without
 * knowing the type. Reading and writing go straight to the brush, and single bits of a mask appear
 * as attributes of their own.
 */
#include "Source/VuvudAzo/Enumerator/Enumerator.h"

#include "Platform/Basics/Rounding.h"
#include "RIPLib/Source/BrushEngine/RakeBrush.h"

#include <array>
#include <functional>

namespace {

using B = BrushDefinitionRecord;

// These tests look at the brush as it is now, so setting one attribute can change the answer for
// another.
bool always(const B&) { return true; }
bool no_hose(const B& b) { return b.stroke_type != StrokeType::ImageHose; }
bool no_knife(const B& b) { return !b.is_palette_knife(); }
bool has_profile(const B& b) { return b.dab_type != DabType::SinglePixel && !b.is_computed_bristle_brush(); }
bool has_sizes(const B& b) { return b.dab_type != DabType::SinglePixel && !b.is_computed_brush() && no_hose(b); }
bool has_spacing(const B& b) { return !b.is_computed_brush() || b.is_liquid_ink_bristle_brush(); }
bool fixed_bristles(const B& b) { return b.dab_type == DabType::StaticBristle; }
bool draws_depth(const B& b) { return b.z_drawing_mask & DepthDrawingMask::DrawDepth; }
bool several_strokes(const B& b) { return b.stroke_type == StrokeType::Multi || b.stroke_type == StrokeType::Rake; }
bool clones(const B& b) { return b.clone_sample; }
bool is_wet(const B& b) { return b.wet || b.is_water_color_brush(); }
bool varies_colour(const B& b) {
    // As an unsigned number a negative type becomes large, -1 turning into 65535, so one
    // comparison shuts out both sides of the range.
    return static_cast<uint16_t>(b.color_variability_type) <= ColorVariability::Rgb && no_hose(b);
}

// One row of the table. The limits are doubles whatever the field is, and value_of brings them
// into its type. The test may be a free function or a member of the record, as std::function calls
// both with the brush.
struct Attribute {
    std::variant<float B::*, int32_t B::*, uint32_t B::*, int16_t B::*, bool B::*> field;
    double minimum, maximum;
    std::function<bool(const B&)> matters;
    bool enumeration = false;
    uint32_t flag = 0; // it is this bit of the field
};
constexpr bool kChoice = true;

// The position in this table is the index callers use. Several rows may share a field if each has
// its own bit. A row left out at the end would have an empty test, and asking it would throw. The
// jitters of hue, saturation and value stand before color_variability_type, on which they depend,
// so a change of that type reaches them only in a transposer's next pass.
const std::array<Attribute, 68> kAttributes{{
    {&B::opacity, 0.05, 1, always},
    {&B::grain, 0.05, 1, &B::uses_grain},
    {&B::profile, 1, 6, has_profile, kChoice},
    {&B::min_radius_fraction, 0, 1, no_knife},
    {&B::radius_log, 1.01, 2, has_sizes},
    {&B::min_advance, 0.1, 20, has_spacing},
    {&B::thinness, 0.2, 1, &B::uses_angle_variance},
    {&B::base_angle, 0, 6.283, &B::uses_angle_variance},
    {&B::delta_angle, 0, 6.283, &B::uses_angle_variance},
    {&B::min_angle, 3.1415 / 18, 6.283, &B::uses_angle_variance},
    {&B::factor, 0.01, 1, fixed_bristles},
    {&B::rand_rad, 0, 1, fixed_bristles},
    {&B::speckle_scale, 1, 10, fixed_bristles},
    {&B::scale_size, 0, 1, fixed_bristles},
    {&B::z_drawing_mask, 0, 1, draws_depth, kChoice, DepthDrawingMask::Subtract},
    {&B::z_drawing_mask, 0, 1, draws_depth, kChoice, DepthDrawingMask::Invert},
    {&B::depth, 0, 3, draws_depth},
    {&B::smoothing, 0, 2, draws_depth},
    {&B::plow, 0, 1, draws_depth},
    {&B::resat, 0, 1, &B::uses_resat},
    {&B::bleed, 0, 1, no_hose},
    {&B::spread, 0.35, 0.872, &B::uses_airbrush_controls},
    {&B::min_flow, 0, 1, &B::uses_airbrush_controls},
    {&B::contact_angle, 0, 3.142, rakes},
    {&B::bristle_scale, 0, 25, rakes},
    {&B::turn, 0, 2, rakes},
    {&B::njitter, 2, 30, several_strokes},
    {&B::pressure_radius, 0, 1, rakes},
    {&B::behavior_flags, 0, 1, rakes, kChoice, BehaviorFlag::FullEdge},
    {&B::jitter, 0, 4, &B::uses_jitter},
    {&B::clone_jitter_amount, 0, 50, clones},
    {&B::clone_jitter_time_threshold, 0, 15, clones},
    {&B::smoothness, 0, 2, &B::is_liquid_ink_brush},
    {&B::volume, 0, 5, &B::is_liquid_ink_brush},
    {&B::min_volume, 0, 1, &B::is_liquid_ink_brush},
    {&B::random_volume, 0, 1, &B::is_liquid_ink_brush},
    {&B::random_size, 0, 1, &B::is_liquid_ink_brush},
    {&B::bristle_fraction, 0, 1, &B::is_liquid_ink_brush},
    {&B::bristle_random_volume, 0, 1, &B::is_liquid_ink_brush},
    {&B::bristle_random_size, 0, 1, &B::is_liquid_ink_brush},
    {&B::wetness, 0, 1000, is_wet},
    {&B::pickup, 0, 1, is_wet},
    {&B::dry_rate, 0.1, 1, is_wet},
    {&B::evaporation_threshold, 0.1, 1, is_wet},
    {&B::diffusion_amount, 0, 1, is_wet},
    {&B::capillary_factor, 0, 0.1, is_wet},
    {&B::grain_soak_in, 0, 1, is_wet},
    {&B::diffuse_direction, 0, 6.283, is_wet},
    {&B::diffuse_direction_amount, 0, 1, is_wet},
    {&B::h_jitter, 0, 0.5, varies_colour},
    {&B::s_jitter, 0, 0.5, varies_colour},
    {&B::v_jitter, 0, 0.5, varies_colour},
    {&B::color_variability_type, 0, 3, no_hose, kChoice},
    {&B::oil_load, 0, 1, &B::is_digital_oil_brush},
    {&B::oil_viscosity, 0, 1, &B::is_digital_oil_brush},
    {&B::oil_blend, 0, 1, &B::is_digital_oil_brush},
    {&B::oil_bristling, 0, 1, &B::is_digital_oil_brush},
    {&B::oil_clumpiness, 0, 1, &B::is_digital_oil_brush},
    {&B::oil_trailoff, 0, 1, &B::is_digital_oil_brush},
    {&B::oil_wetness, 0, 1, &B::is_digital_oil_brush},
    {&B::behavior_flags, 0, 1, &B::use_deformable_media, kChoice, BehaviorFlag::DeformableBrush},
    {&B::dm_fanness, 0, 0.5, &B::use_deformable_media},
    {&B::dm_roundness, 0, 1, &B::use_deformable_media},
    {&B::dm_profile, 0, 1, &B::use_deformable_media},
    {&B::dm_length, 1, 5, &B::use_deformable_media},
    {&B::dm_rigidity, 0, 5, &B::use_deformable_media},
    {&B::dm_friction, 0, 0.1, &B::use_deformable_media},
    {&B::dm_height_min, 0, 1, &B::use_deformable_media},
}};

// In the attribute's type. A field that is only on or off counts as a byte.
EnumeratorValue value_of(const Attribute& attribute, double number) {
    // For a single bit the number only says whether it is set, so limits of 0 and 1 become false
    // and true.
    if (attribute.flag) return {number != 0};
    return std::visit(
        [number]<class T>(T B::*) {
            using Whole = std::conditional_t<std::is_same_v<T, uint32_t>, int32_t, T>;
            // Unsigned fields are held as int32_t; SetAttribute casts them back to the field's
            // type.
            return EnumeratorValue{static_cast<std::conditional_t<std::is_same_v<T, bool>, uint8_t, Whole>>(number)};
        },
        attribute.field);
}

// Does the sum or difference for whichever type is held: flags by the logical operation, the
// others by the arithmetic one.
template <class Numbers, class Flags>
EnumeratorValue combine(const EnumeratorValue& a, const EnumeratorValue& b, Numbers numbers, Flags flags) {
    return std::visit(
        [&]<class T>(T value) -> EnumeratorValue {
            // Both values must hold the same type, as two values of one attribute do; otherwise
            // std::get throws.
            const T other = std::get<T>(b.held);
            if constexpr (std::is_same_v<T, bool>)
                return {flags(value, other)};
            else if constexpr (std::is_integral_v<T>)
                return {static_cast<T>(numbers(int64_t{value}, int64_t{other}))};
            else
                return {numbers(value, other)};
        },
        a.held);
}

} // namespace

// For flags this is "or": a set flag stays set whatever is added.
EnumeratorValue EnumeratorValue::Add(const EnumeratorValue& other) const {
    return combine(*this, other, std::plus(), std::logical_or());
}

// For flags the difference is true when the two are unlike, so adding it to false gives the other
// value.
EnumeratorValue EnumeratorValue::Sub(const EnumeratorValue& other) const {
    return combine(*this, other, std::minus(), std::not_equal_to());
}

EnumeratorValue EnumeratorValue::Mult(float factor) const {
    return std::visit(
        [factor]<class T>(T value) -> EnumeratorValue {
            // Adding a half before cutting off rounds a positive product: 5 times 0.25 is 1.25 and
            // gives 1, while 5 times 0.75 is 3.75 and gives 4. A set flag survives from a factor
            // of 0.5 up, since 0.5 + 0.5 reaches 1.
            const float product = static_cast<float>(value) * factor;
            if constexpr (std::is_integral_v<T>)
                return {static_cast<T>(Truncate<int32_t>(double{product} + 0.5))};
            else
                return {product};
        },
        held);
}

EnumeratorValue Enumerator::GetAttribute(int index) const {
    const Attribute& attribute = kAttributes.at(index);
    // A double holds 32-bit whole numbers exactly, so the detour loses nothing, not even bits of a
    // mask.
    const double number = std::visit([this](auto field) { return static_cast<double>(brush.*field); }, attribute.field);
    return value_of(attribute,
                    attribute.flag ? static_cast<double>(static_cast<int64_t>(number) & attribute.flag) : number);
}

// Writes without asking for limits or whether the attribute matters; callers see to both
// beforehand.
void Enumerator::SetAttribute(int index, const EnumeratorValue& value) {
    const Attribute& attribute = kAttributes.at(index);
    std::visit(
        [&]<class T>(T B::*field, auto held) {
            if (!attribute.flag) return void(brush.*field = static_cast<T>(held));
            // The other bits of the mask belong to other attributes and are kept: with bit 2, a
            // field of 5 becomes 7 when set and stays 5 when cleared.
            const auto others = static_cast<uint32_t>(brush.*field) & ~attribute.flag;
            brush.*field = static_cast<T>(std::get<bool>(value.held) ? others | attribute.flag : others);
        },
        attribute.field, value.held);
}

// In the same type as GetAttribute's answer, so that the three can be compared and combined.
std::pair<EnumeratorValue, EnumeratorValue> Enumerator::GetAttributeMinMax(int index) {
    const Attribute& attribute = kAttributes.at(index);
    return {value_of(attribute, attribute.minimum), value_of(attribute, attribute.maximum)};
}

bool Enumerator::IsAttributeEnumeration(int index) { return kAttributes.at(index).enumeration; }
// Holds only until the brush changes, so it has to be asked again after each SetAttribute.
bool Enumerator::IsAttributeMutable(int index) const { return kAttributes.at(index).matters(brush); }
