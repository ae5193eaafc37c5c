/*
 * Unpacks a brush record, kept as raw bytes, into the members of a BrushDefinition. Two tables say
 * which bytes go to which member: one for integers, switches and packed values, the other for real
 * numbers. The conversion walks the first table, which also brings in the version number, and that
 * number then decides how the bytes of the second are read. A value that the record is too short
 * to hold is skipped, so the brush keeps what it had there before the call.
 */
#include "Source/BrushLibrary/BrushDefinition.h"
#include "Source/strokes/BrushStartUp.h"

#include <cstring>

namespace {

using B = BrushDefinitionRecord;

template <typename T>
T load(const uint8_t* at) {
    // Values may lie at offsets that don't suit their type, such as the four-byte number at 2, so
    // the bytes are copied instead of being read through a cast pointer.
    T value;
    std::memcpy(&value, at, sizeof value);
    return value;
}

struct Field {
    size_t offset, size;
    void (*take)(const uint8_t* at, B& brush);
};

template <auto Member, typename Stored>
constexpr Field field(size_t offset) {
    // The lambda captures nothing, as the member and the stored type are template arguments. That
    // lets it turn into the plain function pointer that Field holds.
    return {offset, sizeof(Stored), [](const uint8_t* at, B& brush) {
                using Type = std::remove_reference_t<decltype(brush.*Member)>;
                // The stored type settles the sign: a byte of 0xFF is read as -1 through int8_t
                // and as 255 through uint8_t, before the cast to the member's own type.
                brush.*Member = static_cast<Type>(load<Stored>(at));
            }};
}
// A switch that takes two bytes, of which the lower one counts.
template <bool B::*Member>
constexpr Field wide_switch(size_t offset) {
    // 0x0001 gives true and 0x0100 gives false, as the cast drops the upper byte before the test.
    return {offset, 2,
            [](const uint8_t* at, B& brush) { brush.*Member = static_cast<uint8_t>(load<uint16_t>(at)) != 0; }};
}

constexpr size_t kVersion = 114;
constexpr int16_t kLastFixedVersion = 5;

// The entries at 176 and 178 are shares of 65536. The first is stored upside down, so 65535 gives
// a resat of 0, while 32768 gives a bleed of 0.5.
constexpr Field kFields[] = {
    field<&B::dab_flags, int16_t>(0),
    field<&B::profile, int16_t>(54),
    field<&B::brush_control_flags, uint32_t>(98),
    field<&B::brush_control_flags2, uint32_t>(102),
    field<&B::dab_type, int16_t>(106),
    field<&B::ncubicintermediates, int16_t>(108),
    field<&B::version_number, int16_t>(kVersion),
    field<&B::pen_type, int16_t>(116),
    field<&B::behavior_flags, int16_t>(118),
    field<&B::feature_size_animator, int8_t>(150),
    field<&B::radius_animator, int8_t>(151),
    field<&B::flow_animator, int8_t>(152),
    field<&B::jitter_animator, int8_t>(153),
    field<&B::clone_jitter_amount, int16_t>(154),
    field<&B::clone_jitter_time_threshold, int16_t>(156),
    wide_switch<&B::clone_sample>(158),
    field<&B::brush_source, int8_t>(160),
    field<&B::grain_animator, int8_t>(161),
    wide_switch<&B::jitter_strokes>(170),
    field<&B::njitter, int16_t>(172),
    field<&B::color_variability_type, int8_t>(174),
    field<&B::graduation_animator, int8_t>(175),
    {176, 2, [](const uint8_t* at, B& brush) { brush.resat = (65535 - load<uint16_t>(at)) / 65536.0f; }},
    {178, 2, [](const uint8_t* at, B& brush) { brush.bleed = load<uint16_t>(at) / 65536.0f; }},
    field<&B::continuous_time_deposition, uint8_t>(180),
    field<&B::opacity_animator, int8_t>(181),
    field<&B::wet, uint8_t>(186),
    field<&B::pressure_radius, uint8_t>(187),
    field<&B::z_drawing_type, int8_t>(188),
    field<&B::angle_animator, int8_t>(189),
    field<&B::post_diffuse, int16_t>(194),
    wide_switch<&B::tapering_resat>(196),
    field<&B::z_drawing_mask, uint8_t>(198),
    field<&B::rank1_animator, int8_t>(199),
    {200, 1,
     [](const uint8_t* at, B& brush) {
         constexpr int kToDepthInvert = 16; // the first of four neighbours
         // The low four bits land in bits 16 to 19, so 5 adds 0x50000. The entry at 118 assigns
         // the whole member and must stay ahead of this one, or it would wipe these bits.
         brush.behavior_flags |= static_cast<uint32_t>(*at & 15) << kToDepthInvert;
     }},
    field<&B::rank2_animator, int8_t>(201),
    field<&B::clone_type, uint8_t>(206),
    field<&B::bleed_animator, int8_t>(207),
    field<&B::clone_flags, uint8_t>(208),
    field<&B::resat_animator, int8_t>(209),
    field<&B::depth_animator, int8_t>(222),
    field<&B::rank3_animator, int8_t>(223),
    field<&B::stroke_type, int16_t>(224),
    field<&B::pen_control_flags, int16_t>(450),
};

// 16.16 numbers up to version 5, then floats.
struct RealField {
    size_t offset;
    float B::*member;
    bool is_later = false; // older records have something else there
};
constexpr RealField kRealFields[] = {
    {2, &B::min_radius_fraction},
    {6, &B::radius},
    {10, &B::radius_log},
    {14, &B::base_angle},
    {18, &B::thinness},
    {22, &B::spread, true},
    {30, &B::flow, true},
    {34, &B::min_flow, true},
    {38, &B::mouse_pressure, true},
    {42, &B::mouse_tilt, true},
    {46, &B::mouse_bearing, true},
    {50, &B::mouse_wheel, true},
    {66, &B::feature_size, true},
    {70, &B::damping, true},
    {74, &B::delta_angle},
    {78, &B::min_angle},
    {82, &B::factor},
    {86, &B::rand_rad},
    {90, &B::speckle_scale},
    {94, &B::scale_size},
    {110, &B::direction},
    {120, &B::grain},
    {124, &B::advance},
    {128, &B::min_advance},
    {132, &B::jitter},
    {138, &B::h_jitter},
    {142, &B::s_jitter},
    {146, &B::v_jitter},
    {162, &B::smoothing, true},
    {166, &B::depth, true},
    {182, &B::opacity},
    {190, &B::wet_fringe},
    {202, &B::contact_angle},
    {210, &B::bristle_scale},
    {214, &B::turn},
    {218, &B::resat_taper_dist},
    {426, &B::plow, true},
};

} // namespace

void convert_unaligned_to_aligned(std::span<const uint8_t> record, BrushDefinition& brush) {
    for (const Field& field : kFields)
        if (field.offset + field.size <= record.size()) field.take(&record[field.offset], brush);
    // Has to follow the first loop, which reads version_number from the record.
    const bool is_fixed = brush.version_number <= kLastFixedVersion;
    for (const RealField& field : kRealFields) {
        if (field.offset + 4 > record.size() || (is_fixed && field.is_later)) continue;
        const uint8_t* at = &record[field.offset];
        // As a fixed number, 0x00018000 is 98304, and divided by 65536 it gives 1.5.
        brush.*field.member = is_fixed ? static_cast<float>(load<Fixed>(at)) / kFixedOne : load<float>(at);
    }
}
