/*
 * Turns what drives a brush (speed, stroke direction, pen data, chance, a clone source) into
 * fractions from 0 to 1 in 16.16 Fixed, and uses these to vary color, position, angle and image
 * hose items. A table ties each setting to its fields in the current brush; the named fraction
 * functions look up their row and go through get_animation_fraction, which reads the raw value,
 * clamps, inverts and fills in for missing input. The brush and the environment come from
 * glbUmbrane at each call, so they must be set up first. Speed alone keeps state between calls,
 * which animation_start clears.
 */
#include "RIPLib/Source/BrushEngine/Animators.h"
#include "Platform/Basics/FixMath.h"
#include "Platform/Basics/Memory.h"
#include "RIPLib/Source/BrushEngine/BrushDefinitionRecord.h"
#include "RIPLib/Source/BrushEngine/BrushMix.h"
#include "RIPLib/Source/BrushEngine/EngineContract.h"
#include "RIPLib/Source/BrushEngine/EngineMath.h"
#include "RIPLib/Source/BrushEngine/ImageHose.h"
#include "RIPLib/Source/BrushEngine/ResaturationWell.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

constexpr Fixed kHalfTurn = kFixedTurn / 2;
constexpr double kTurn = 2 * std::numbers::pi;

// The last result of velocity_fraction, shared by all settings that follow speed. It limits how
// far the next result may move.
Fixed last_velocity = 0;

// A setting that varies, where the brush definition says how.
struct AnimatedSetting {
    // Pointers to members, not values: the table stays constant while fraction reads whichever
    // brush is current.
    int8_t BrushDefinitionRecord::*animator;
    // A mask for behavior_flags; a set bit turns the fraction round.
    uint32_t inverted;
    float BrushDefinitionRecord::*direction;
    BrushControl control;

    // Without a treatment, a setting driven by direction gets the projection on its own direction
    // field, not a share of a turn.
    Fixed fraction(BrushTrackingState* ts, BrushAngleTreatment treatment = kProjectedAngle) const {
        const BrushDefinitionRecord& brush = *glbUmbrane.bdef;
        return get_animation_fraction(brush.*animator, brush.behavior_flags & inverted, brush.*direction, treatment, ts,
                                      control);
    }
};

using Brush = BrushDefinitionRecord;
// The rows must stand in the order of BrushControl without gaps from kSizeControl on, since
// setting() finds them by subtraction alone. A misplaced row would silently drive one setting with
// another's fields. The three ranks have their own animators and invert flags but share one
// direction.
constexpr AnimatedSetting kSettings[] = {
    // by BrushControl
    {&Brush::radius_animator, BehaviorFlag::SizeInvert, &Brush::direction_size, kSizeControl},
    {&Brush::angle_animator, BehaviorFlag::AngleInvert, &Brush::direction_angle, kAngleControl},
    {&Brush::feature_size_animator, BehaviorFlag::FeatureSizeInvert, &Brush::direction_feature, kFeatureSizeControl},
    {&Brush::flow_animator, BehaviorFlag::FlowInvert, &Brush::direction_flow, kFlowControl},
    {&Brush::jitter_animator, BehaviorFlag::JitterInvert, &Brush::direction_jitter, kJitterControl},
    {&Brush::opacity_animator, BehaviorFlag::OpacityInvert, &Brush::direction_opacity, kOpacityControl},
    {&Brush::grain_animator, BehaviorFlag::GrainInvert, &Brush::direction_grain, kGrainControl},
    {&Brush::graduation_animator, BehaviorFlag::ColorInvert, &Brush::direction_color, kColorControl},
    {&Brush::bleed_animator, BehaviorFlag::BleedInvert, &Brush::direction_bleed, kBleedControl},
    {&Brush::resat_animator, BehaviorFlag::ResaturationInvert, &Brush::direction_resaturation, kResaturationControl},
    {&Brush::depth_animator, BehaviorFlag::DepthInvert, &Brush::direction_depth, kDepthControl},
    {&Brush::rank1_animator, BehaviorFlag::Rank1Invert, &Brush::direction_rank, kRank1Control},
    {&Brush::rank2_animator, BehaviorFlag::Rank2Invert, &Brush::direction_rank, kRank2Control},
    {&Brush::rank3_animator, BehaviorFlag::Rank3Invert, &Brush::direction_rank, kRank3Control},
    {&Brush::volume_animator, BehaviorFlag::VolumeInvert, &Brush::direction_volume, kVolumeControl},
};
// Unchecked: the control must be one that has a row.
constexpr const AnimatedSetting& setting(int control) { return kSettings[control - kSizeControl]; }

// How far the page is turned in its window, in 1/65536 turns.
int32_t view_turn() {
    // Without a document the page counts as unturned. Otherwise radians become turns: a quarter
    // turn, pi/2, gives 16384.
    canvas* document = *glbUmbrane.main_drawing_buffer;
    const double rotation = document ? glbFunc.view_document(document).view_rotation : 0;
    return rotation == 0 ? 0 : to_fixed(rotation / kTurn);
}

// Fast strokes give little, slow ones much. The result moves at most 0.05 per call, so from 0 to
// full takes 20 calls. Each call also advances last_velocity, so an extra call just to look at the
// value changes the ones that follow.
Fixed velocity_fraction(const BrushTrackingState& ts) {
    // Capped at one, so speeds beyond vscale all count as the fastest.
    const Fixed speed = std::min(FixedQuotient(ts.velocity, *glbUmbrane.vscale), kFixedOne);
    const Fixed wanted = kFixedOne - FixedPower(speed, *glbUmbrane.vpower);
    constexpr Fixed kLargestStep = 3277; // 0.05
    return last_velocity = std::clamp(wanted, last_velocity - kLargestStep, last_velocity + kLargestStep);
}

Fixed direction_fraction(const BrushTrackingState& ts, float direction, BrushAngleTreatment treatment) {
    if (treatment == kProjectedAngle) {
        const Fixed angle = to_fixed(direction);
        // FracCos and FracSin give 30 fraction bits; the shift by 14 brings them to the 16 of
        // Fixed.
        const Fixed along = FixedProduct(ts.dir_h, FracCos(angle) >> 14) + FixedProduct(ts.dir_v, FracSin(angle) >> 14);
        // Squaring drops the sign, so a stroke and its reverse count the same. For a direction of
        // unit length, along the set direction gives 1, across it 0 and at 45 degrees 0.5.
        return FixedProduct(along, along);
    }
    // With half a turn as the whole, opposite directions fall on the same fraction.
    const Fixed whole = treatment == kHalfTurnAngle ? kHalfTurn : kFixedTurn;
    // The mask wraps negative values into one turn: a ratio of 0.25 (16384) becomes 49153, one of
    // -0.25 becomes 16385. A ratio of 0 gives 1, not 0.
    return (1 - FixRatio(FixATan2(ts.dir_h, ts.dir_v), whole)) & 0xFFFF;
}

// Takes a turn in 1/65536 and wraps it after the adjustments, so a negative or doubled turn is
// fine.
Fixed turn_fraction(int32_t turn, BrushAngleTreatment treatment, BrushControl control) {
    if (treatment == kDabAngle) turn -= view_turn();
    if (treatment == kHalfTurnAngle) turn *= 2;
    turn &= 0xFFFF;
    // Size must not jump where the turn wraps from 65535 to 0, so it follows a curve that meets
    // itself there: full at 0, about 0.29 at a quarter turn, nothing at half a turn, and back up
    // again.
    return control == kSizeControl ? to_fixed(std::sin(-std::numbers::pi * turn / 65536) + 1) : turn;
}

Fixed clone_fraction(const BrushSavePnt& point) {
    // Full, as if nothing drove the setting; is_told reports the missing source, so that an
    // inverted setting can be corrected too.
    if (!*glbUmbrane.clone_source) return kFixedOne;
    return clone_lightness(
        clone_color_under({.v = static_cast<int16_t>(point.y >> 16), .h = static_cast<int16_t>(point.x >> 16)}));
}

// A device that can't tell a value says 0. One that can says at least 1, also of a pen that stands upright.
bool is_told(int8_t animator, const BrushTrackingState* ts) {
    // A missing tracking state or point counts as a device that tells nothing.
    const auto says = [ts](Fixed BrushSavePnt::*value) { return ts && ts->point && ts->point->*value != 0; };
    switch (animator) {
    case Animator::None:
        return false;
    case Animator::Tilt:
        return says(&BrushSavePnt::tilt);
    case Animator::Bearing:
        return says(&BrushSavePnt::bearing);
    case Animator::Rotation:
        return says(&BrushSavePnt::rotation);
    case Animator::Clone:
        return *glbUmbrane.clone_source;
    default:
        return true;
    }
}

bool is_amount(BrushControl control) {
    // For an angle or a rank 0 is a position like any other, not a lack of paint, so it is never
    // replaced. The range test relies on the three rank controls being consecutive.
    return control != kAngleControl && (control < kRank1Control || control > kRank3Control);
}

// Whether the current brush leaves no paint when this setting is at its least.
bool is_needed(BrushControl control) {
    const BrushDefinitionRecord& brush = *glbUmbrane.bdef;
    switch (control) {
    case kOpacityControl:
    case kFeatureSizeControl:
        return true;
    case kGrainControl:
        return !brush.is_digital_wet_brush();
    case kSizeControl:
        // Only a minimum radius of zero lets the size shrink to nothing; flow and volume below
        // follow the same thought.
        return brush.is_wet_brush() && brush.min_radius_fraction == 0;
    case kFlowControl:
        return brush.min_flow == 0;
    case kVolumeControl:
        return brush.min_volume == 0;
    case kDepthControl:
        // A brush that also draws color still leaves paint when its depth is zero.
        return !(brush.z_drawing_mask & DepthDrawingMask::DrawColor);
    default:
        return false;
    }
}

Fixed raw_fraction(int8_t animator, float direction, BrushAngleTreatment treatment, const BrushTrackingState* ts,
                   BrushControl control) {
    // Chance needs no stroke, so it comes before the test below and also varies when there is no
    // tracking state.
    if (animator == Animator::Random) return FixRand();
    // A single dab of an effect has no stroke to follow.
    if (!ts || !ts->point) return kFixedOne;
    const BrushSavePnt& point = *ts->point;
    switch (Animator::Animators{animator}) {
    case Animator::Velocity:
        return velocity_fraction(*ts);
    case Animator::Angle:
        return direction_fraction(*ts, direction, treatment);
    case Animator::Pressure:
        return point.pressure;
    case Animator::Wheel:
        return point.wheel;
    case Animator::Tilt:
        return point.tilt;
    case Animator::Bearing:
        return turn_fraction(point.bearing, treatment, control);
    case Animator::Rotation:
        return turn_fraction(point.rotation, treatment, control);
    case Animator::Clone:
        return clone_fraction(point);
    case Animator::None:
    case Animator::Random:
    case Animator::Sequential:
    case Animator::End:
        break;
    }
    // Undriven settings are full, and so is Sequential, which compute_image_hose_animators handles
    // itself.
    return kFixedOne;
}

} // namespace

// Belongs before the first dab of a stroke; otherwise that dab starts from the speed of the stroke
// before.
void animation_start() { last_velocity = 0; }

// Looks through every row of the table, the hose ranks included, in the current brush.
bool follows(int8_t animator) {
    return std::ranges::any_of(
        kSettings, [animator](const auto& setting) { return glbUmbrane.bdef->*setting.animator == animator; });
}
bool follows_speed() { return follows(Animator::Velocity); }

// Example: tilt reads 0 from a device that can't tell it, so a setting that isn't inverted becomes
// full. With no animator and invert set, the driven value 1 turns into 0: opacity goes back to
// full because it is needed, while jitter stays at 0. A real reading of 0, such as no pressure, is
// kept.
Fixed get_animation_fraction(int8_t animator, bool invert, float direction, BrushAngleTreatment treatment,
                             BrushTrackingState* ts, BrushControl control) {
    const Fixed driven = std::clamp(raw_fraction(animator, direction, treatment, ts, control), 0, kFixedOne);
    const Fixed fraction = invert ? kFixedOne - driven : driven;
    // What nothing drives is full. The other way round it is at its least, unless that leaves no paint.
    const bool is_missing = fraction == 0 && is_amount(control) && !is_told(animator, ts);
    return is_missing && (!invert || is_needed(control)) ? kFixedOne : fraction;
}

Fixed size_fraction(BrushTrackingState* ts) { return setting(kSizeControl).fraction(ts); }
Fixed angle_fraction(BrushTrackingState* ts, BrushAngleTreatment treatment) {
    return setting(kAngleControl).fraction(ts, treatment);
}
Fixed opacity_fraction(BrushTrackingState* ts) { return setting(kOpacityControl).fraction(ts); }
Fixed grain_fraction(BrushTrackingState* ts) { return setting(kGrainControl).fraction(ts); }
Fixed depth_fraction(BrushTrackingState* ts) { return setting(kDepthControl).fraction(ts); }
Fixed resaturation_fraction(BrushTrackingState* ts) { return setting(kResaturationControl).fraction(ts); }
Fixed bleed_fraction(BrushTrackingState* ts) { return setting(kBleedControl).fraction(ts); }
Fixed jitter_fraction(BrushTrackingState* ts) { return setting(kJitterControl).fraction(ts); }
Fixed flow_fraction(BrushTrackingState* ts) { return setting(kFlowControl).fraction(ts); }
Fixed feature_size_fraction(BrushTrackingState* ts) { return setting(kFeatureSizeControl).fraction(ts); }
Fixed volume_fraction(BrushTrackingState* ts) { return setting(kVolumeControl).fraction(ts); }

namespace {

// The same three amounts serve both color models: jitter_rgbcolor applies them to red, green and
// blue.
bool has_color_jitter() {
    const BrushDefinitionRecord& brush = *glbUmbrane.bdef;
    return brush.h_jitter > 0 || brush.s_jitter > 0 || brush.v_jitter > 0;
}

// A channel as a fraction, moved at random by up to the jitter either way.
Fixed jittered(uint32_t channel, float jitter) {
    // Masks here, so callers can pass a color that is only shifted. The result may leave 0 to 1;
    // the caller has to wrap or clamp it.
    const Fixed value = FixRatio(static_cast<int32_t>(channel & 255), 255);
    return jitter > 0 ? value + FixedProduct(2 * FixRand() - kFixedOne, to_fixed(jitter)) : value;
}

uint32_t to_byte(Fixed fraction) {
    // Rounds to the nearest byte: 0.5 gives 128.
    return static_cast<uint32_t>((int64_t{std::clamp(fraction, 0, kFixedOne)} * 255 + 0x8000) >> 16);
}

} // namespace

// Like the color functions after it, answers two questions by message, without touching the color,
// and changes the color otherwise. Hue lies in the top byte, then saturation and lightness; the
// lowest byte comes out as 0. False after a request to change means the color is as it was.
bool jitter_hsvcolor(BrushCMPMessage message, BrushTrackingState*, uint32_t* color) {
    if (message == kWorksInHsv) return true;
    if (message == kIsActive || !has_color_jitter()) return has_color_jitter();
    const BrushDefinitionRecord& brush = *glbUmbrane.bdef;
    Fixed hue = jittered(*color >> 24, brush.h_jitter);
    // Hue is a circle, so it wraps where the other two channels are clamped: 1.1 becomes 0.1 and
    // -0.1 becomes 0.9.
    hue += hue < 0 ? kFixedOne : hue > kFixedOne ? -kFixedOne : 0;
    const Fixed saturation = jittered(*color >> 16, brush.s_jitter), lightness = jittered(*color >> 8, brush.v_jitter);
    *color = static_cast<uint32_t>((hue + 0x80) >> 8 & 255) << 24 | to_byte(saturation) << 16 | to_byte(lightness) << 8;
    return true;
}

bool jitter_rgbcolor(BrushCMPMessage message, BrushTrackingState*, uint32_t* color) {
    if (message == kWorksInHsv) return false;
    if (message == kIsActive || !has_color_jitter()) return has_color_jitter();
    const BrushDefinitionRecord& brush = *glbUmbrane.bdef;
    const Fixed red = jittered(*color >> 16, brush.h_jitter), green = jittered(*color >> 8, brush.s_jitter),
                blue = jittered(*color, brush.v_jitter);
    *color = to_byte(red) << 16 | to_byte(green) << 8 | to_byte(blue);
    return true;
}

// Replaces the color with one from a random place in the gradient; the color passed in plays no
// part.
bool jitter_gradient(BrushCMPMessage message, BrushTrackingState*, uint32_t* color) {
    if (message == kModifyColor) *color = GradientLookup(static_cast<float>(FixRand()) / 65536);
    return message != kWorksInHsv;
}

bool jitter_color_set(BrushCMPMessage message, BrushTrackingState*, uint32_t* color) {
    if (message != kModifyColor) return message == kIsActive;
    // The layout of the set in memory, 28 bytes an entry with the color in the second word. Its
    // size is both the stride and the divisor for the count, so the unused words must stay.
    struct Entry {
        uint32_t head, color, rest[5];
    };
    Handle set = *glbUmbrane.color_set_handle;
    if (!set) return false;
    // The handle's size caps the stated count, which keeps the pick inside the block when the two
    // disagree.
    const int count = std::min<int>(*glbUmbrane.n_colors_in_set, GetHandleSize(set) / static_cast<int>(sizeof(Entry)));
    if (count <= 0) return false;
    *color = reinterpret_cast<const Entry*>(*set)[FixRand() * count >> 16].color;
    return true;
}

// Mixes from the background color at share 0 to the given color at share 1.
bool gradation_color(BrushCMPMessage message, BrushTrackingState* ts, uint32_t* color) {
    const bool active = glbUmbrane.bdef->graduation_animator != Animator::None;
    if (message == kWorksInHsv) return false;
    if (message == kIsActive || !active) return active;
    const Fixed share = setting(kColorControl).fraction(ts);
    const uint32_t background = *glbUmbrane.back_rgb_color;
    uint32_t mixed = 0;
    for (int shift = 16; shift >= 0; shift -= 8) {
        const auto from = static_cast<int32_t>(background >> shift & 255);
        const auto to = static_cast<int32_t>(*color >> shift & 255);
        // Each channel moves by its rounded share of the difference: from 100 to 200 at 0.5 gives
        // 150.
        mixed |= static_cast<uint32_t>(std::clamp(from + ((share * (to - from) + 0x8000) >> 16), 0, 255)) << shift;
    }
    *color = mixed;
    return true;
}

void jitter_location(FixedPoint* position, BrushTrackingState* ts) {
    const float jitter = glbUmbrane.bdef->jitter;
    // Leaves before any random number is drawn.
    if (jitter <= 0) return;
    // The direction is drawn first, then jitter_fraction may draw, then the distance. Another
    // order would give other positions for the same random sequence.
    const Fixed angle = FixedProduct(FixRand(), kFixedTurn);
    const Fixed share = jitter_fraction(ts);
    const Fixed distance =
        FixedProduct(FixedProduct(FixedProduct(FixRand(), to_fixed(jitter)), *glbUmbrane.cur_radius), share);
    // The distance reaches at most jitter times radius times share: with 0.5, 20 and full share,
    // 10. It is uniform along the radius, so dabs gather near the middle.
    position->h += FixedProduct(distance, FracCos(angle) >> 14);
    position->v += FixedProduct(distance, FracSin(angle) >> 14);
}

// The result is in 1/65536 turns and wraps by the cast to 16 bits. The page's own turn is taken
// off.
uint16_t compute_animation_angle(BrushTrackingState* ts) {
    const BrushDefinitionRecord& brush = *glbUmbrane.bdef;
    const int32_t view = view_turn();
    // More than a shortcut: an undriven angle normally reads as full, so going on would add the
    // whole delta_angle.
    if (brush.angle_animator == Animator::None && brush.base_angle == 0) return static_cast<uint16_t>(-view);
    Fixed angle = FixedProduct(angle_fraction(ts, kFullTurnAngle), to_fixed(brush.delta_angle / kTurn));
    if (brush.min_angle * kTurn > 0.001) {
        const double step = brush.min_angle / kTurn;
        // Rounds to the nearest multiple of min_angle. With steps of 1/8 turn, 0.3 turns becomes
        // 0.25. The base angle is added only afterwards, so the steps count from it.
        angle = to_fixed(step * std::floor(angle / 65536.0 / step + 0.5));
    }
    return static_cast<uint16_t>(angle + to_fixed(brush.base_angle / kTurn) - view);
}

Fixed hose_scale(Fixed size, const StructuredCloneParams& hose) {
    const double item = (hose.item_width + hose.item_height) / 2.0, least = glbUmbrane.bdef->min_radius_fraction;
    // Keeps empty items from causing a division by zero.
    if (item < 1) return kFixedOne;
    // The wanted diameter over the item's mean side. Radius 50, least 0.2 and size 0.5 want 100 *
    // 0.6 = 60; an item of 20 by 40 has a mean of 30, so the scale is 2.
    return to_fixed(2 * glbUmbrane.bdef->painted_radius() * (least + (1 - least) * size / 65536.0) / item);
}

// Needs a tracking state, as it reads ts at once. False means that nothing was written to `out`.
bool compute_image_hose_animators(BrushTrackingState* ts, const StructuredCloneParams& hose, ih_data* out) {
    const BrushDefinitionRecord& brush = *glbUmbrane.bdef;
    const auto animator_of = [&brush](int rank) { return brush.*setting(kRank1Control + rank).animator; };
    // This speed together with no direction marks a point whose stroke has not gone anywhere yet.
    // A rank that follows direction can't be chosen there.
    const bool first_point = ts->velocity == 10 * kFixedOne && ts->dir_h == 0 && ts->dir_v == 0;
    for (int i = 0; i < 3; ++i)
        if (first_point && animator_of(i) == Animator::Angle) return false;
    for (int i = 0; i < 3; ++i) {
        const int8_t animator = animator_of(i);
        const Fixed rank =
            animator == Animator::Sequential ? 0 : setting(kRank1Control + i).fraction(ts, kFullTurnAngle);
        // A full rank of 65536 is lowered to 65535 so that it stays within 16 bits; Sequential
        // passes a marker in place of a rank.
        out->rank[i] =
            animator == Animator::Sequential ? kNextInSequence : static_cast<uint32_t>(std::min(rank, 0xFFFF));
    }
    out->angle = compute_animation_angle(ts);
    out->scale = hose_scale(size_fraction(ts), hose);
    return true;
}
