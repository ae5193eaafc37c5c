/*
 * Tells a receiver how a brush differs from its stored variant, as a run of numbered parameters
 * that can be played back onto that variant. A fixed table gives the order and pairs each
 * parameter with a member of the record, or with one bit of a flag word. encode_modified_fields
 * walks the table once, reads both brushes through value_of and sends what differs as a short, a
 * long or, for a plug-in's method, a string. The order is part of the result: the tip has to come
 * before the oil tip, and the build entry only answers for the parameters above it.
 */
#include "Platform/Basics/Rounding.h"
#include "Source/BrushLibrary/BrushDefinition.h"
#include "Source/BrushLibrary/BrushFields.h"
#include "Source/PluginHost/PluginBrushes.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/brushcontrols/MediaControls.h"

#include <bit>
#include <cmath>

namespace {

// Both marks are negative because 0 is a real bit number: value_of takes a bit of 0 or more as a
// shift and hands over the whole member for anything below.
constexpr int Whole = -1;
// Only the stored side is treated this way. An animator of the changed brush is compared and sent
// as it stands.
constexpr int Follows = -2; // a stored animator that means nothing counts as None

// Turns a flag into its bit number, so 0x10 gives 4. The flag needs exactly one bit set: of
// several only the lowest would count, and 0 would give 32.
constexpr int bit_of(uint32_t flag) { return std::countr_zero(flag); }

// One step of the playback. An entry with two initializers keeps Whole and sends its member as a
// value; a third one picks a single bit or marks an animator. Several entries may name the same
// flag word, each looking at its own bit.
struct ChangedParameter {
    // Handed to the receiver as it is, except for a plug-in's method, which goes out under a token
    // instead.
    int16_t number;
    FieldMember member; // nothing: the dab has to be built again, when one of the parameters before was sent
    int bit = Whole;
};

// In the order in which scripts play them.
std::span<const ChangedParameter> changed_parameters() {
    using R = BrushDefinitionRecord;
    // clang-format off
    static const ChangedParameter parameters[] = {
    {parameter_max_radius_slider, &R::radius},
        {parameter_min_radius_fraction_slider, &R::min_radius_fraction},
        {parameter_radius_log_slider, &R::radius_log},
        {parameter_base_angle_slider, &R::base_angle},
        {parameter_thinness_slider, &R::thinness},
        {parameter_tip, &R::profile},
        {parameter_oil_tip, &R::oil_profile},
        {parameter_delta_angle_slider, &R::delta_angle},
        {parameter_min_angle_slider, &R::min_angle},
        {parameter_clumpiness_slider, &R::rand_rad},
        {parameter_thickness_slider, &R::factor},
        {parameter_hair_scale_slider, &R::speckle_scale},
        {parameter_scale_size_slider, &R::scale_size},
        {parameter_build, {}},
        {parameter_spread_slider, &R::spread},
        {parameter_flow_slider, &R::flow},
        {parameter_min_flow_slider, &R::min_flow},
        {parameter_mouse_pressure_slider, &R::mouse_pressure},
        {parameter_mouse_tilt_slider, &R::mouse_tilt},
        {parameter_mouse_bearing_slider, &R::mouse_bearing},
        {parameter_mouse_wheel_slider, &R::mouse_wheel},
        {parameter_feature_size_slider, &R::feature_size},
        {parameter_damping_slider, &R::damping},
        {parameter_method_popup, &R::pen_type},
        {parameter_dab_type, &R::dab_type}, // some take only single strokes
        {parameter_stroke_type, &R::stroke_type},
        {parameter_brush_source, &R::brush_source},
        {parameter_color_variability_type, &R::color_variability_type},
        {parameter_clone_type, &R::clone_type},
        {parameter_obey_source_selection, &R::clone_flags, bit_of(CloneFlag::ObeySourceSelection)},
        {parameter_copy_source_selection, &R::clone_flags, bit_of(CloneFlag::CopySourceSelection)},
        {parameter_4_pt_tiling, &R::clone_flags, bit_of(CloneFlag::FourPointTiling)},
        {parameter_random_cloning_check_box, &R::behavior_flags, bit_of(BehaviorFlag::RandomCloneLookup)},
        {parameter_random_grain_lookup_check_box, &R::behavior_flags, bit_of(BehaviorFlag::RandomGrainLookup)},
        {parameter_edge_soften_check_box, &R::behavior_flags, bit_of(BehaviorFlag::FullEdge)},
        {parameter_opacity_slider, &R::grain},
        {parameter_advance_slider, &R::advance},
        {parameter_min_advance_slider, &R::min_advance},
        {parameter_continuous_time_deposition_check_box, &R::continuous_time_deposition},
        {parameter_jitter_slider, &R::jitter},
        {parameter_h_jitter, &R::h_jitter},
        {parameter_s_jitter, &R::s_jitter},
        {parameter_v_jitter, &R::v_jitter},
        {parameter_clone_sample_check_box, &R::clone_sample},
        {parameter_njitter_slider, &R::njitter},
        {parameter_resat_slider, &R::resat},
        {parameter_bleed_slider, &R::bleed},
        {parameter_resat_taper_slider, &R::resat_taper_dist},
        {parameter_multi_color_brush_check_box, &R::behavior_flags, bit_of(BehaviorFlag::MultiColorBrush)},
        {parameter_two_dimensional_well_check_box, &R::behavior_flags, bit_of(BehaviorFlag::TwoDimensionalWell)},
        {parameter_conc_slider, &R::opacity},
        {parameter_bristle_spread_check_box, &R::pressure_radius},
        {parameter_fringe_slider, &R::wet_fringe},
        {parameter_contact_angle_slider, &R::contact_angle},
        {parameter_bristle_scale_slider, &R::bristle_scale},
        {parameter_turn_slider, &R::turn},
        {parameter_post_diffuse_slider, &R::post_diffuse},
        {parameter_direction_angle_slider, &R::direction_angle},
        {parameter_direction_bleed_slider, &R::direction_bleed},
        {parameter_direction_color_slider, &R::direction_color},
        {parameter_direction_depth_slider, &R::direction_depth},
        {parameter_direction_feature_slider, &R::direction_feature},
        {parameter_direction_flow_slider, &R::direction_flow},
        {parameter_direction_grain_slider, &R::direction_grain},
        {parameter_direction_jitter_slider, &R::direction_jitter},
        {parameter_direction_opacity_slider, &R::direction_opacity},
        {parameter_direction_rank_slider, &R::direction_rank},
        {parameter_direction_resaturation_slider, &R::direction_resaturation},
        {parameter_direction_size_slider, &R::direction_size},
        {parameter_direction_volume_slider, &R::direction_volume},
        {parameter_liquid_ink_type, &R::liquid_ink_type},
        {parameter_smoothness_slider, &R::smoothness},
        {parameter_volume_slider, &R::volume},
        {parameter_min_volume_slider, &R::min_volume},
        {parameter_min_feature_size_slider, &R::min_feature_size},
        {parameter_random_volume_slider, &R::random_volume},
        {parameter_random_size_slider, &R::random_size},
        {parameter_bristle_fraction_slider, &R::bristle_fraction},
        {parameter_bristle_random_volume_slider, &R::bristle_random_volume},
        {parameter_bristle_random_size_slider, &R::bristle_random_size},
        {parameter_volume_popup, &R::volume_animator, Follows},
        {parameter_volume_invert_check_box, &R::behavior_flags, bit_of(BehaviorFlag::VolumeInvert)},
        {parameter_impasto_smoothing_slider, &R::smoothing},
        {parameter_impasto_depth_slider, &R::depth},
        {parameter_impasto_plow_slider, &R::plow},
        {parameter_ncubicintermediates_slider, &R::ncubicintermediates},
        {parameter_depth_method_popup, &R::z_drawing_type},
        {parameter_draw_to_popup, &R::z_drawing_mask},
        {parameter_wetness_slider, &R::wetness},
        {parameter_pickup_slider, &R::pickup},
        {parameter_dry_rate_slider, &R::dry_rate},
        {parameter_evaporation_threshold_slider, &R::evaporation_threshold},
        {parameter_diffusion_amount_slider, &R::diffusion_amount},
        {parameter_capillary_factor_slider, &R::capillary_factor},
        {parameter_grain_soak_in_slider, &R::grain_soak_in},
        {parameter_diffuse_direc_amount_slider, &R::diffuse_direction_amount},
        {parameter_diffuse_accurate_check_box, &R::diffuse_accurate},
        {parameter_delayed_diffuse_check_box, &R::delayed_diffuse},
        {parameter_boost_slider, &R::boost},
        {parameter_oil_load_slider, &R::oil_load},
        {parameter_oil_viscosity_slider, &R::oil_viscosity},
        {parameter_oil_blend_slider, &R::oil_blend},
        {parameter_oil_bristling_slider, &R::oil_bristling},
        {parameter_oil_clumpiness_slider, &R::oil_clumpiness},
        {parameter_oil_trailoff_slider, &R::oil_trailoff},
        {parameter_oil_wetness_slider, &R::oil_wetness},
        {parameter_oil_dirty_mode_check_box, &R::oil_dirty_mode},
        {parameter_subtractive_color_check_box, &R::oil_subtractive},
        {parameter_radius_popup, &R::radius_animator},
        {parameter_size_invert_check_box, &R::behavior_flags, bit_of(BehaviorFlag::SizeInvert)},
        {parameter_jitter_popup, &R::jitter_animator},
        {parameter_jitter_invert_check_box, &R::behavior_flags, bit_of(BehaviorFlag::JitterInvert)},
        {parameter_cja_slider, &R::clone_jitter_amount},
        {parameter_cjtt_slider, &R::clone_jitter_time_threshold},
        {parameter_opacity_popup, &R::grain_animator},
        {parameter_grain_invert_check_box, &R::behavior_flags, bit_of(BehaviorFlag::GrainInvert)},
        {parameter_graduation_popup, &R::graduation_animator, Follows},
        {parameter_color_invert_check_box, &R::behavior_flags, bit_of(BehaviorFlag::ColorInvert)},
        {parameter_conc_popup, &R::opacity_animator},
        {parameter_opacity_invert_check_box, &R::behavior_flags, bit_of(BehaviorFlag::OpacityInvert)},
        {parameter_angle_popup, &R::angle_animator, Follows},
        {parameter_angle_invert_check_box, &R::behavior_flags, bit_of(BehaviorFlag::AngleInvert)},
        {parameter_resat_popup, &R::resat_animator, Follows},
        {parameter_resaturation_invert_check_box, &R::behavior_flags, bit_of(BehaviorFlag::ResaturationInvert)},
        {parameter_bleed_popup, &R::bleed_animator, Follows},
        {parameter_bleed_invert_check_box, &R::behavior_flags, bit_of(BehaviorFlag::BleedInvert)},
        {parameter_feature_size_popup, &R::feature_size_animator, Follows},
        {parameter_feature_size_invert_check_box, &R::behavior_flags, bit_of(BehaviorFlag::FeatureSizeInvert)},
        {parameter_flow_popup, &R::flow_animator, Follows},
        {parameter_flow_invert_check_box, &R::behavior_flags, bit_of(BehaviorFlag::FlowInvert)},
        {parameter_expr_depth_popup, &R::depth_animator, Follows},
        {parameter_depth_invert_check_box, &R::behavior_flags, bit_of(BehaviorFlag::DepthInvert)},
        {parameter_rank1_popup, &R::rank1_animator, Follows},
        {parameter_rank_1_invert_check_box, &R::behavior_flags, bit_of(BehaviorFlag::Rank1Invert)},
        {parameter_rank2_popup, &R::rank2_animator, Follows},
        {parameter_rank_2_invert_check_box, &R::behavior_flags, bit_of(BehaviorFlag::Rank2Invert)},
        {parameter_rank3_popup, &R::rank3_animator, Follows},
        {parameter_rank_3_invert_check_box, &R::behavior_flags, bit_of(BehaviorFlag::Rank3Invert)},
        {parameter_deformable_brush_check_box, &R::behavior_flags, bit_of(BehaviorFlag::DeformableBrush)},
        {parameter_fanness_slider, &R::dm_fanness},
        {parameter_roundness_slider, &R::dm_roundness},
        {parameter_profile_slider, &R::dm_profile},
        {parameter_length_slider, &R::dm_length},
        {parameter_rigidity_slider, &R::dm_rigidity},
        {parameter_friction_slider, &R::dm_friction},
        {parameter_height_min_slider, &R::dm_height_min},
    };
    // clang-format on
    return parameters;
}

// Reads a member of whatever type as a double, which holds a float or a 32-bit integer exactly, so
// that two results can be compared with == without a tolerance. Arrays give 0 for both brushes and
// therefore never count as changed.
double value_of(const BrushDefinitionRecord& brush, const FieldMember& member) {
    return std::visit(
        [&](const auto& m) -> double {
            // The empty alternative has to be sorted out first: the tests after it form brush.*m,
            // which doesn't compile for a monostate.
            if constexpr (std::is_same_v<std::decay_t<decltype(m)>, std::monostate>)
                return 0;
            else if constexpr (std::is_array_v<std::remove_reference_t<decltype(brush.*m)>>)
                return 0;
            else
                return brush.*m;
        },
        member);
}

// As the parameter's handler takes it.
double value_of(const BrushDefinitionRecord& brush, const ChangedParameter& parameter) {
    // The taper distance travels as its natural logarithm, so a distance of 1 gives 0. Without
    // tapering a constant takes its place, and two such brushes are equal whatever distances they
    // hold. It is divided by 65536 here because the sender multiplies by 65536 again, which brings
    // kNeverRunsOut itself to the receiver.
    if (parameter.number == parameter_resat_taper_slider)
        return brush.tapering_resat ? std::log(double{brush.resat_taper_dist}) : kNeverRunsOut / 65536.0;
    // The handler counts from one less than the record does: a stored 1 is sent as 0. Both brushes
    // are shifted alike, so the comparison isn't affected.
    if (parameter.number == parameter_liquid_ink_type) return brush.liquid_ink_type - 1;
    // The remaining parameters start from the plain value of the member.
    const double value = value_of(brush, parameter.member);
    // The shift binds tighter than the mask: for bit 3 of a flag word of 10, 10 >> 3 is 1, and 1 &
    // 1 gives 1. Brushes that differ in other bits of the same word are thus equal for this
    // parameter. Going through int64_t keeps a 32-bit word positive even with its top bit set.
    return parameter.bit >= 0 ? static_cast<int64_t>(value) >> parameter.bit & 1 : value;
}

// Sends the method in one of two ways. Built-in methods go by number under the given parameter;
// from FirstPlugin on, the number isn't sent, but the identifier of the plug-in that
// plugin_brush_pcp points to.
void send_method(int16_t method, int16_t parameter, const ChangedFieldReceiver& receiver) {
    if (method < PenMethod::FirstPlugin) {
        receiver.short_out(receiver.context, parameter, method);
        return;
    }
    // The pointer is looked at only after this update, not before. When it is null there is no
    // identifier to send, and the receiver gets the built-in Opacity under the ordinary parameter,
    // so it still learns of a method it can take by number.
    update_plugin_brushes();
    if (plugin_brush_pcp)
        receiver.string_out(receiver.context, token_plugin_method, plugin_brush_pcp->identifier);
    else
        receiver.short_out(receiver.context, parameter, PenMethod::Opacity);
}

} // namespace

// This brush is the changed one and `stored` the base onto which the parameters will be played.
// The receiver is called during the walk, in table order, and isn't called at all when nothing
// differs. If only the flow differs, it gets a single call: flow stands below the build entry, so
// no build is sent.
void BrushDefinition::encode_modified_fields(const BrushDefinition& stored,
                                             const ChangedFieldReceiver& receiver) const {
    // The radius and its minimum fraction go as a pair: when one differs, both are sent, even if
    // the other is equal. This is worked out before the loop, because the first of the two already
    // has to know about the second.
    const bool size_changed = radius != stored.radius || min_radius_fraction != stored.min_radius_fraction;
    // Set by the first parameter sent and not cleared again. The build entry asks it, so a change
    // above that entry brings a build with it and a change below doesn't.
    bool sent = false;
    for (const ChangedParameter& parameter : changed_parameters()) {
        // An entry written with {} holds the first alternative of FieldMember, so index 0 marks
        // the build step. It has no value to compare and must leave the loop here, before its
        // member is looked up in brush_field.
        if (parameter.member.index() == 0) {
            if (sent) receiver.short_out(receiver.context, parameter.number, 0);
            continue;
        }
        // Both sides pass through the same conversion, so the comparison is between what the
        // handler would be given, not between raw fields.
        const double value = value_of(*this, parameter);
        double old = value_of(stored, parameter);
        // A stored animator outside None up to End is taken as None. A brush whose animator is
        // None then shows no change against it, where the raw numbers would differ.
        if (parameter.bit == Follows && (old < int{Animator::None} || old >= int{Animator::End})) old = Animator::None;
        // Playing the tip sets the oil tip as well, so the oil tip is compared with the new tip
        // and no longer with the stored one. Say the stored pair is 2 and 5: with 3 and 3 now,
        // only the tip is sent; with 3 and 5 now, the oil tip is sent too, though it equals the
        // stored one, because playing the tip would have made it 3.
        if (parameter.number == parameter_oil_tip && profile != stored.profile)
            old = profile; // the tip that was just sent is for oils, too

        // The pair is recognized by its members, not by parameter numbers; comparing two
        // FieldMembers compares both the type held and the member pointed to.
        const bool is_size = parameter.member == FieldMember(&BrushDefinitionRecord::radius) ||
                             parameter.member == FieldMember(&BrushDefinitionRecord::min_radius_fraction);
        // The size pair asks the common answer from above, and its own equality doesn't matter.
        // Anything else is skipped when it is exactly equal.
        if (is_size ? !size_changed : value == old) continue;
        sent = true;

        // From here on only the form of the value is decided: its C++ type and the form of its
        // field choose the output.
        const auto form = brush_field(parameter.member).form.form;
        // Floats go out as fixed point with 16 bits of fraction: 0.25 becomes 16384. The added
        // half rounds a positive value to the nearest step, so 0.1 gives 6553.6, then 6554.1, and
        // is sent as 6554.
        const bool is_float = std::holds_alternative<float BrushDefinitionRecord::*>(parameter.member);
        // A plain int16_t number is sent as fixed point as well, so 3 becomes 196608, with no half
        // to add since it is whole. An int16_t with another form, such as a word from a
        // vocabulary, goes as a short.
        const bool is_count =
            std::holds_alternative<int16_t BrushDefinitionRecord::*>(parameter.member) && form == FieldForm::Plain;
        // The method is asked for first, so that neither its type nor its form can send it the
        // ordinary way. What is neither float nor count, flag bits and bools among them, ends in
        // the short at the bottom; the step through int64_t there is needed because casting a
        // double straight to int16_t is undefined when it doesn't fit.
        if (parameter.member == FieldMember(&BrushDefinitionRecord::pen_type))
            send_method(pen_type, parameter.number, receiver);
        else if (is_float || is_count)
            receiver.long_out(receiver.context, parameter.number,
                              Truncate<int32_t>(value * 65536 + (is_float ? 0.5 : 0)));
        else
            receiver.short_out(receiver.context, parameter.number, static_cast<int16_t>(static_cast<int64_t>(value)));
    }
}
