// Which settings a brush makes use of: controls of the others are dimmed.
#pragma once

#include <cstdint>

enum class BrushUse : uint8_t {
    Always,
    Angle,
    AngleOrHead, // also dabs that turn with the pen
    SizeRange,
    SizeSteps,
    StaticBristles,
    Spacing,
    Jitter,
    Grain,
    Plain, // painted with dabs of one colour, no pictures
    Resaturation,
    Bleed,
    Well,
    PixelWell,
    Computed,
    NotOil,
    Oil,
    Feature,
    Airbrush,
    Volume,
    Bending,
    BentHairs, // what only hairs that do bend have
    Water,
    DigitalWet,
    Depth,
    DepthOfDabs, // and oils have their own
    SeveralBristles,
    Rake,
    Hose,
    ColorVariability,
    ColorVariabilityType,
    MixedColors, // several at once, from the mixer
    Tip,
    OilTip,
    // The direction of the stroke drives the setting.
    AngleDirection,
    BleedDirection,
    ColorDirection,
    DepthDirection,
    FeatureDirection,
    FlowDirection,
    GrainDirection,
    JitterDirection,
    OpacityDirection,
    RankDirection,
    ResaturationDirection,
    SizeDirection,
    VolumeDirection,
};
bool brush_uses(BrushUse setting); // the current brush
