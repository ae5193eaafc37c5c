// What makes a setting vary from dab to dab: pressure, speed, direction, tilt, chance; and the modifiers of colour and
// place that follow from it.
#pragma once

#include "RIPLib/Source/BrushEngine/BrushState.h"

struct StructuredCloneParams;

// How a stroke's direction becomes a fraction.
enum BrushAngleTreatment : uint8_t {
    kProjectedAngle, // squared projection on the setting's direction
    kHalfTurnAngle,
    kFullTurnAngle,
    kDabAngle,
};

// The setting that asks.
enum BrushControl : uint8_t {
    kSizeControl = 2,
    kAngleControl = 3,
    kFeatureSizeControl = 4,
    kFlowControl = 5,
    kJitterControl = 6,
    kOpacityControl = 7,
    kGrainControl = 8,
    kColorControl = 9,
    kBleedControl = 10,
    kResaturationControl = 11,
    kDepthControl = 12,
    kRank1Control = 13,
    kRank2Control = 14,
    kRank3Control = 15,
    kVolumeControl = 16,
};

// To be called at every stroke start.
void animation_start();
// Whether a setting of the current brush does.
bool follows(int8_t animator);
// As a share of lying flat. A pen that tells its tilt says 1 where it is upright, and then leans no way at all.
inline double lean_of(const BrushSavePnt& p) { return p.tilt > 1 ? p.tilt / 65536.0 : 0; }
bool follows_speed(); // the length of each step, so steps must not be joined
// 0 to 1.0.
Fixed get_animation_fraction(int8_t animator, bool invert, float direction, BrushAngleTreatment, BrushTrackingState*,
                             BrushControl);

// The same for a setting of the current brush: its animator, invert flag and direction.
Fixed size_fraction(BrushTrackingState*);
Fixed angle_fraction(BrushTrackingState*, BrushAngleTreatment);
Fixed opacity_fraction(BrushTrackingState*);
Fixed grain_fraction(BrushTrackingState*);
Fixed depth_fraction(BrushTrackingState*);
Fixed resaturation_fraction(BrushTrackingState*);
Fixed bleed_fraction(BrushTrackingState*);
Fixed jitter_fraction(BrushTrackingState*);
Fixed flow_fraction(BrushTrackingState*);
Fixed feature_size_fraction(BrushTrackingState*);
Fixed volume_fraction(BrushTrackingState*);

bool jitter_hsvcolor(BrushCMPMessage, BrushTrackingState*, uint32_t* color);
bool jitter_rgbcolor(BrushCMPMessage, BrushTrackingState*, uint32_t* color);
bool jitter_gradient(BrushCMPMessage, BrushTrackingState*, uint32_t* color);
bool jitter_color_set(BrushCMPMessage, BrushTrackingState*, uint32_t* color);
bool gradation_color(BrushCMPMessage, BrushTrackingState*, uint32_t* color);
void jitter_location(FixedPoint* position, BrushTrackingState*);

// What the image hose needs for one dab. A rank of kNextInSequence takes the next item in order.
inline constexpr uint32_t kNextInSequence = 0x80000000;
struct ih_data {
    uint32_t rank[3] = {};
    uint16_t angle = 0; // 0x10000 is a turn
    Fixed scale = 0;
};
uint16_t compute_animation_angle(BrushTrackingState*);
// An item's scale for a size fraction of the brush.
Fixed hose_scale(Fixed size, const StructuredCloneParams&);
// False when no dab can be laid yet.
bool compute_image_hose_animators(BrushTrackingState*, const StructuredCloneParams&, ih_data*);
