#include "Platform/Basics/Rounding.h"
#include "Source/BrushLibrary/BrushDefinition.h"
#include "Source/BrushLibrary/BrushFields.h"
#include "Source/PluginHost/PluginBrushes.h"

#include <cmath>

namespace {

constexpr int Whole = -1;
constexpr int Follows = -2; // a stored animator that means nothing counts as None

struct ChangedParameter {
    int16_t number;
    FieldMember member; // nothing: the dab has to be built again, when one of the parameters before was sent
    int bit = Whole;
};

// In the order in which scripts play them.
std::span<const ChangedParameter> changed_parameters() {
    using R = BrushDefinitionRecord;
    // clang-format off
    static const ChangedParameter parameters[] = {
    {105, &R::radius},
        {106, &R::min_radius_fraction},
        {28, &R::base_angle},
        {31, &R::thinness},
        {32, &R::profile},
        {178, &R::oil_profile},
        {29, &R::delta_angle},
        {30, &R::min_angle},
        {60, &R::rand_rad},
        {59, &R::factor},
        {61, &R::speckle_scale},
        {62, &R::scale_size},
        {33, {}},
        {95, &R::spread},
        {97, &R::flow},
        {98, &R::min_flow},
        {99, &R::mouse_pressure},
        {100, &R::mouse_tilt},
        {101, &R::mouse_bearing},
        {102, &R::mouse_wheel},
        {103, &R::feature_size},
        {104, &R::damping},
        {3, &R::pen_type},
        {58, &R::stroke_type},
        {57, &R::dab_type},
        {107, &R::brush_source},
        {108, &R::color_variability_type},
        {78, &R::clone_type},
        {79, &R::clone_flags, 0},
        {80, &R::clone_flags, 1},
        {81, &R::clone_flags, 2},
        {46, &R::behavior_flags, 4},
        {45, &R::behavior_flags, 2},
        {39, &R::behavior_flags, 5},
        {1, &R::grain},
        {9, &R::advance},
        {10, &R::min_advance},
        {109, &R::continuous_time_deposition},
        {8, &R::jitter},
        {35, &R::h_jitter},
        {36, &R::s_jitter},
        {34, &R::v_jitter},
        {18, &R::clone_sample},
        {11, &R::njitter},
        {12, &R::resat},
        {13, &R::bleed},
        {44, &R::resat_taper_dist},
        {166, &R::behavior_flags, 21},
        {84, &R::behavior_flags, 6},
        {2, &R::opacity},
        {38, &R::pressure_radius},
        {16, &R::wet_fringe},
        {41, &R::contact_angle},
        {42, &R::bristle_scale},
        {43, &R::turn},
        {49, &R::post_diffuse},
        {152, &R::direction_angle},
        {153, &R::direction_bleed},
        {154, &R::direction_color},
        {155, &R::direction_depth},
        {156, &R::direction_feature},
        {157, &R::direction_flow},
        {158, &R::direction_grain},
        {159, &R::direction_jitter},
        {160, &R::direction_opacity},
        {161, &R::direction_rank},
        {162, &R::direction_resaturation},
        {163, &R::direction_size},
        {164, &R::direction_volume},
        {113, &R::smoothing},
        {112, &R::depth},
        {123, &R::plow},
        {111, &R::ncubicintermediates},
        {120, &R::z_drawing_type},
        {119, &R::z_drawing_mask},
        {142, &R::wetness},
        {143, &R::pickup},
        {144, &R::dry_rate},
        {145, &R::evaporation_threshold},
        {146, &R::diffusion_amount},
        {147, &R::capillary_factor},
        {148, &R::grain_soak_in},
        {149, &R::diffuse_direction_amount},
        {150, &R::diffuse_accurate},
        {167, &R::delayed_diffuse},
        {175, &R::boost},
        {168, &R::oil_load},
        {169, &R::oil_viscosity},
        {170, &R::oil_blend},
        {171, &R::oil_bristling},
        {172, &R::oil_clumpiness},
        {173, &R::oil_trailoff},
        {174, &R::oil_wetness},
        {177, &R::oil_dirty_mode},
        {176, &R::oil_subtractive},
        {19, &R::radius_animator},
        {85, &R::behavior_flags, 3},
        {20, &R::jitter_animator},
        {86, &R::behavior_flags, 7},
        {14, &R::clone_jitter_amount},
        {15, &R::clone_jitter_time_threshold},
        {21, &R::grain_animator},
        {88, &R::behavior_flags, 9},
        {23, &R::graduation_animator, Follows},
        {89, &R::behavior_flags, 10},
        {22, &R::opacity_animator},
        {87, &R::behavior_flags, 8},
        {24, &R::angle_animator, Follows},
        {90, &R::behavior_flags, 11},
        {47, &R::resat_animator, Follows},
        {91, &R::behavior_flags, 12},
        {48, &R::bleed_animator, Follows},
        {92, &R::behavior_flags, 13},
        {82, &R::feature_size_animator, Follows},
        {93, &R::behavior_flags, 14},
        {83, &R::flow_animator, Follows},
        {94, &R::behavior_flags, 15},
        {114, &R::depth_animator, Follows},
        {115, &R::behavior_flags, 16},
        {52, &R::rank1_animator, Follows},
        {116, &R::behavior_flags, 17},
        {53, &R::rank2_animator, Follows},
        {117, &R::behavior_flags, 18},
        {54, &R::rank3_animator, Follows},
        {118, &R::behavior_flags, 19},
        {179, &R::behavior_flags, 22},
        {180, &R::dm_fanness},
        {181, &R::dm_roundness},
        {182, &R::dm_profile},
        {183, &R::dm_length},
        {184, &R::dm_rigidity},
        {185, &R::dm_friction},
        {186, &R::dm_height_min},
    };
    // clang-format on
    return parameters;
}

double value_of(const BrushDefinitionRecord& brush, const FieldMember& member) {
    return std::visit(
        [&](const auto& m) -> double {
            if constexpr (std::is_same_v<std::decay_t<decltype(m)>, std::monostate>)
                return 0;
            else if constexpr (std::is_array_v<std::remove_reference_t<decltype(brush.*m)>>)
                return 0;
            else
                return brush.*m;
        },
        member);
}

double value_of(const BrushDefinitionRecord& brush, const ChangedParameter& parameter) {
    const double value = value_of(brush, parameter.member);
    return parameter.bit >= 0 ? static_cast<int64_t>(value) >> parameter.bit & 1 : value;
}

void send_method(int16_t method, int16_t parameter, const ChangedFieldReceiver& receiver) {
    if (method < PenMethod::FirstPlugin) {
        receiver.short_out(receiver.context, parameter, method);
        return;
    }
    update_plugin_brushes();
    if (plugin_brush_pcp)
        receiver.string_out(receiver.context, 287, plugin_brush_pcp->identifier);
    else
        receiver.short_out(receiver.context, parameter, PenMethod::Opacity);
}

} // namespace

void BrushDefinition::encode_modified_fields(const BrushDefinition& stored,
                                             const ChangedFieldReceiver& receiver) const {
    const bool size_changed = radius != stored.radius || min_radius_fraction != stored.min_radius_fraction;
    bool sent = false;
    for (const ChangedParameter& parameter : changed_parameters()) {
        if (parameter.member.index() == 0) {
            if (sent) receiver.short_out(receiver.context, parameter.number, 0);
            continue;
        }
        const double value = value_of(*this, parameter);
        double old = value_of(stored, parameter);
        if (parameter.bit == Follows && (old < int{Animator::None} || old > int{Animator::Sequential}))
            old = Animator::None;

        const bool is_size = parameter.member == FieldMember(&BrushDefinitionRecord::radius) ||
                             parameter.member == FieldMember(&BrushDefinitionRecord::min_radius_fraction);
        if (is_size ? !size_changed : value == old) continue;
        sent = true;

        const auto form = brush_field(parameter.member).form.form;
        const bool is_float = std::holds_alternative<float BrushDefinitionRecord::*>(parameter.member);
        const bool is_count =
            std::holds_alternative<int16_t BrushDefinitionRecord::*>(parameter.member) && form == FieldForm::Plain;
        if (parameter.member == FieldMember(&BrushDefinitionRecord::pen_type))
            send_method(pen_type, parameter.number, receiver);
        else if (is_float || is_count)
            receiver.long_out(receiver.context, parameter.number,
                              Truncate<int32_t>(value * 65536 + (is_float ? 0.5 : 0)));
        else
            receiver.short_out(receiver.context, parameter.number, static_cast<int16_t>(static_cast<int64_t>(value)));
    }
}
