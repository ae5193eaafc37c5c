// The settings of one brush variant as one flat value: what the engines read and what brush files hold. Every field is
// named by its attribute in the variant files.
#pragma once

#include "Platform/Basics/Types.h"

#include <algorithm>
#include <cmath>

// The values of the enumerated fields. The fields themselves are plain numbers, since stroke types from 10 and methods
// from 100 stand for plug-ins. Scripts hold the numbers: a new value comes last, before `End`, by which the tables that
// need a row for each value are counted.
namespace DabType {
// The order carries meaning. Everything after Eraser counts as computed, and the liquid ink, water
// colour and oil families are recognised as unbroken ranges: 14 to 18, 19 to 23 and 24 to 26. A
// type added at the end is therefore computed at once but belongs to no family until the range
// tests below are widened. The sets in the source file hold values up to 63.
enum : int32_t {
    Circular,
    SinglePixel,
    StaticBristle,
    Captured,
    Eraser,
    CamelHair,
    Flat,
    PaletteKnife,
    BristleSpray,
    Airbrush,
    PixelAirbrush,
    LineAirbrush,
    Projection,
    Rendered,
    LiquidInkCamelHair,
    LiquidInkFlat,
    LiquidInkPaletteKnife,
    LiquidInkBristleSpray,
    LiquidInkAirbrush,
    WaterColorCamelHair,
    WaterColorFlat,
    WaterColorPaletteKnife,
    WaterColorBristleSpray,
    WaterColorAirbrush,
    BristleBlend,
    FlatBristleBlend,
    DigitalOilTool,
    End,
};

// The others are prints of a tip, which `BrushEngine/DabShapes.cpp` draws. These have engines in `StrokeBrushes/`.
constexpr bool is_computed(int32_t type) { return type > Eraser; }

// For tables of the one kind: whether they have a row for each of its types, and no other.
template <typename Row, size_t kRows>
constexpr bool has_each(const Row (&table)[kRows], bool computed) {
    // The comparison on the right yields 0 or 1, the number of rows wanted. For a table of
    // computed types, CamelHair must occur once and Circular not at all; a missing row, a
    // duplicate or a row of the other kind makes the result false. Being constexpr, it can serve
    // in a static_assert beside the table.
    for (int32_t type = 0; type < End; ++type)
        if (std::ranges::count(table, type, &Row::dab_type) != (is_computed(type) == computed)) return false;
    return true;
}
} // namespace DabType

namespace DabFlag {
enum : uint32_t {
    SinglePixel = 1u << 0,
    NewFormat = 1u << 1,
    PenPicture = 1u << 2,
    PenSpeckle = 1u << 3,
    PenStructuredClone = 1u << 4,
    SaveRestoreDamping = 1u << 5,
    SaveRestoreMouseParams = 1u << 6,
};
}

namespace BrushSource {
// PatternOpacity has an effect beyond colour: it is the one source with which a Rendered dab can
// take grain, if its method does.
enum : int16_t { Color, Gradient, GradientRepeat, Pattern, PatternWithMask, PatternOpacity, End };
}

namespace StrokeType {
// Single and Multi must stay lowest, since the stroke opacity test takes them together as
// everything up to Multi. End is 4, and the numbers from there to 9 are neither built in nor
// plug-ins.
enum : int16_t { Single, Multi, Rake, ImageHose, End, FirstPlugin = 10 };
}

namespace PenMethod {
// Two runs are tested as ranges and must stay unbroken: GrainWetSubtractive to
// WetDiffuseSubtractive, 22 to 24, and GrainDigitalWetSubtractive to DigitalWetDiffuseSubtractive,
// 35 to 37. Names are no guide to grain: uses_grain lists the methods without it, so a new method
// takes grain until it is added there.
enum : int16_t {
    None,
    FlatOverwrite,
    Opacity,
    Subtractive,
    GrainFlatOpacity,
    GrainOpacity,
    GrainPenSubtractive,
    GrainThresholdOverwrite,
    GrainBandpassOpacity,
    GrainBandpassSubtractive,
    BandpassSubtractive,
    CloneOpacity,
    GrainCloneOpacity,
    CloneFlatOverwrite,
    GrainCloneBandpassOpacity,
    Eraser,
    MaskColorize,
    Drop,
    CloneDrop,
    RemoveDensity,
    IncreaseDensity,
    GrainThresholdSubtractive,
    GrainWetSubtractive,
    WetRemoveDensity,
    WetDiffuseSubtractive,
    GrainDrop,
    HardDrop,
    HardGrainDrop,
    Frisket,
    FlatFrisket,
    GrainBandpassOpacityMask,
    GrainThresholdOverwriteMask,
    GrainPenOpacityMask,
    Linoleum,
    GrainColorize,
    GrainDigitalWetSubtractive,
    DigitalWetRemoveDensity,
    DigitalWetDiffuseSubtractive,
    End,
    FirstPlugin = 100,
};
}

namespace LiquidInkType {
// Counting starts at 1, so the 0 of a fresh record is none of these types.
enum : int16_t {
    InkPlusColor = 1,
    InkOnly,
    ColorOnly,
    SoftenInkPlusColor,
    SoftenInkOnly,
    SoftenColorOnly,
    Resist,
    Erase,
    PresoftenedInkPlusColor,
    End,
};
}

namespace BehaviorFlag {
// Bits of behavior_flags. The invert bits belong to the settings that have animators, but they are
// neither adjacent, 3 and then 7 to 20, nor in the order of the animator fields, so a bit can't be
// computed from a field's position.
enum : uint32_t {
    Grain = 1u << 0,
    BristleModel = 1u << 1,
    RandomGrainLookup = 1u << 2,
    SizeInvert = 1u << 3,
    RandomCloneLookup = 1u << 4,
    // Lets an ordinary printed tip have its opacity apply to the whole stroke, where neither grain
    // nor the kind of stroke rules that out.
    FullEdge = 1u << 5,
    TwoDimensionalWell = 1u << 6,
    JitterInvert = 1u << 7,
    OpacityInvert = 1u << 8,
    GrainInvert = 1u << 9,
    ColorInvert = 1u << 10,
    AngleInvert = 1u << 11,
    ResaturationInvert = 1u << 12,
    BleedInvert = 1u << 13,
    FeatureSizeInvert = 1u << 14,
    FlowInvert = 1u << 15,
    DepthInvert = 1u << 16,
    Rank1Invert = 1u << 17,
    Rank2Invert = 1u << 18,
    Rank3Invert = 1u << 19,
    VolumeInvert = 1u << 20,
    MultiColorBrush = 1u << 21,
    DeformableBrush = 1u << 22,
};
}

namespace PenControlFlag {
enum : uint32_t { CurrentVariant = 1u << 0, SaveColors = 1u << 1, PluginBrush = 1u << 8, PluginFloater = 1u << 9 };
}

namespace DabProfile {
// Starts at 1 like the liquid ink types, so a fresh record's 0 names no profile.
enum : int32_t {
    Cusp = 1,
    Cubic,
    Linear,
    Rounded,
    WaterColor,
    Trapezoid,
    SoftRound,
    PointedRake,
    FlatRake,
    Flat,
    Chisel,
    Wedge,
    End,
};
}

namespace DepthDrawingType {
enum : int16_t { Default, Pen, PenLimit, PenGrain, PenOriginalLum, PenWeaving, End };
}

namespace DepthDrawingMask {
// These are bits to be combined, unlike the depth drawing types above: 3 asks for both colour and
// depth, and 7 adds Invert to them.
enum : int16_t { DrawColor = 1, DrawDepth = 2, Invert = 4, Subtract = 8 };
}

namespace ColorVariability {
enum : int16_t { Hsv, Rgb, Gradient, ColorSet, End };
}

// What a setting follows during a stroke; Sequential only serves the ranks of the image hose.
namespace Animator {
// None is 1, not 0. The animator fields of a fresh record hold 0, which is no value of this list,
// so a test for None alone does not catch them.
enum Animators : int8_t {
    None = 1,
    Velocity,
    Angle,
    Pressure,
    Wheel,
    Tilt,
    Bearing,
    Rotation,
    Clone,
    Random,
    Sequential,
    End,
};
}

namespace CloneType {
enum : uint8_t {
    NoOffsetClone0,
    NormalClone1,
    RotateScaleClone2,
    ScaleClone2,
    RotateClone2,
    RotateMirrorClone2,
    RotateScaleShearClone3,
    BilinearClone4,
    PerspectiveClone4,
    End,
};
}

namespace CloneFlag {
enum : uint8_t { ObeySourceSelection = 1, CopySourceSelection = 2, FourPointTiling = 4 };
}

// Which controls of the brush palettes a variant uses.
namespace BrushControlFlag {
// All 32 bits are taken, hence the second set below. The ones are unsigned because bit 31 would
// not fit a signed int.
enum : uint32_t {
    CopyCloneSel = 1u << 0,
    UseCloneSel = 1u << 1,
    CloneType = 1u << 2,
    AddToMask = 1u << 3,
    UseBrushGrid = 1u << 4,
    NozzleScale = 1u << 5,
    UseCloneColor = 1u << 6,
    VCVar = 1u << 7,
    SCVar = 1u << 8,
    HCVar = 1u << 9,
    WetFringe = 1u << 10,
    Diffusion = 1u << 11,
    Dryout = 1u << 12,
    Bleed = 1u << 13,
    Resaturation = 1u << 14,
    RakeSoftenBrEdge = 1u << 15,
    RakeSpreadBristle = 1u << 16,
    RakeTurnAmount = 1u << 17,
    RakeBrushScale = 1u << 18,
    RakeContactAngle = 1u << 19,
    BristleScaleSize = 1u << 20,
    BristleHairScale = 1u << 21,
    BristleClumpiness = 1u << 22,
    BristleThickness = 1u << 23,
    RandCloneSrc = 1u << 24,
    RandBrushGrain = 1u << 25,
    CloneLocTime = 1u << 26,
    CloneLocVar = 1u << 27,
    DabLocPlacement = 1u << 28,
    BristlesNo = 1u << 29,
    MinSpacing = 1u << 30,
    SpacingSize = 1u << 31,
};
}

namespace BrushControlFlag2 {
// Bit numbers repeat those of the first set with other meanings: bit 31 is SpacingSize there and
// Size here. A mask must go with the word it was made for.
enum : uint32_t {
    AirbrushMinFlow = 1u << 8,
    AirbrushFlow = 1u << 9,
    AirbrushSpread = 1u << 10,
    ImpastoPlow = 1u << 11,
    ImpastoSmoothing = 1u << 12,
    ImpastoDepth = 1u << 13,
    ImpastoNegativeDepth = 1u << 14,
    ImpastoInvert = 1u << 15,
    ImpastoDrawMethod = 1u << 16,
    ImpastoDrawTo = 1u << 17,
    Feature = 1u << 18,
    MinSize = 1u << 19,
    Source = 1u << 20,
    ContinuousTimeDeposition = 1u << 21,
    Damping = 1u << 22,
    BrushLoading = 1u << 23,
    FourPointCloning = 1u << 24,
    AngStep = 1u << 25,
    AngRng = 1u << 26,
    Angle = 1u << 27,
    Squeeze = 1u << 28,
    SizeStep = 1u << 29,
    PlusMinusSize = 1u << 30,
    Size = 1u << 31,
};
}

// Texts are Mac Roman bytes behind a length byte; angles are radians; colours are 0x00RRGGBB.
struct BrushDefinitionRecord {
    // Every member starts at zero, so a fresh record is fully defined but empty. Members are held
    // in place and own no memory, which is what lets the whole record be copied as bytes.
    int16_t version_number = 0;
    Str63 variant_name = {};
    int32_t dab_type = 0;
    uint32_t dab_flags = 0;
    int16_t brush_source = 0;
    int16_t stroke_type = 0;
    int16_t pen_type = 0; // the method
    int16_t liquid_ink_type = 0;
    uint32_t behavior_flags = 0;
    uint32_t pen_control_flags = 0;

    // Test this raw value to find an empty record, not painted_radius(), which never returns 0: it
    // raises 0 to 0.1, cuts 20000 to 16000 and turns an infinity or NaN into 0.1.
    float radius = 0; // 0 marks a record that holds no definition
    float min_radius_fraction = 0;
    float radius_log = 0; // the ratio between neighbouring dab sizes
    float base_angle = 0;
    float delta_angle = 0;
    float min_angle = 0;
    float thinness = 0;
    float spread = 0;
    float feature_size = 0;
    float min_feature_size = 0;
    int32_t profile = 0;
    int32_t oil_profile = 0;
    float wet_fringe = 0;

    float factor = 0;
    float rand_rad = 0;
    float speckle_scale = 0;
    float scale_size = 0;
    float bristle_fraction = 0;
    float random_size = 0;
    float bristle_random_size = 0;

    float opacity = 0;
    float grain = 0;

    int16_t z_drawing_type = 0;
    int16_t z_drawing_mask = 0;
    float depth = 0;
    float smoothing = 0;
    float plow = 0;

    bool wet = false;
    bool diffuse_accurate = false;
    int16_t post_diffuse = 0;
    float smoothness = 0;
    float volume = 0;
    float min_volume = 0;
    float random_volume = 0;
    float bristle_random_volume = 0;
    float wetness = 0;
    float pickup = 0;
    float dry_rate = 0;
    float evaporation_threshold = 0;
    float diffusion_amount = 0;
    float capillary_factor = 0;
    float grain_soak_in = 0;
    float diffuse_direction = 0;
    float diffuse_direction_amount = 0;
    bool delayed_diffuse = false;

    float oil_load = 0;
    float oil_viscosity = 0;
    float oil_blend = 0;
    float oil_bristling = 0;
    float oil_clumpiness = 0;
    float oil_wetness = 0;
    float oil_trailoff = 0;
    bool oil_subtractive = false;
    bool oil_dirty_mode = false;

    float boost = 0;
    float advance = 0;
    float min_advance = 0;
    float direction = 0;
    bool continuous_time_deposition = false;
    float flow = 0;
    float min_flow = 0;
    float jitter = 0;
    float damping = 0;
    int16_t ncubicintermediates = 0;
    int16_t njitter = 0;
    bool jitter_strokes = false;
    bool pressure_radius = false;
    float contact_angle = 0;
    float bristle_scale = 0;
    float turn = 0;

    int16_t color_variability_type = 0;
    float h_jitter = 0;
    float s_jitter = 0;
    float v_jitter = 0;
    uint32_t foreground_color = 0;
    uint32_t background_color = 0;

    bool clone_sample = false;
    int16_t clone_jitter_amount = 0;
    int16_t clone_jitter_time_threshold = 0;
    uint8_t clone_type = 0;
    uint8_t clone_flags = 0;

    // The stroke opacity test compares this with exactly 0, so for the computed brushes it lists
    // even a tiny amount moves opacity from the dab to the stroke.
    float resat = 0;
    float bleed = 0;
    float resat_taper_dist = 0;
    bool tapering_resat = false;

    int8_t radius_animator = 0;
    int8_t angle_animator = 0;
    int8_t feature_size_animator = 0;
    int8_t flow_animator = 0;
    int8_t jitter_animator = 0;
    int8_t opacity_animator = 0;
    int8_t grain_animator = 0;
    int8_t graduation_animator = 0;
    int8_t bleed_animator = 0;
    int8_t resat_animator = 0;
    int8_t depth_animator = 0;
    int8_t rank1_animator = 0;
    int8_t rank2_animator = 0;
    int8_t rank3_animator = 0;
    int8_t volume_animator = 0;

    float mouse_pressure = 0;
    float mouse_tilt = 0;
    float mouse_bearing = 0;
    float mouse_wheel = 0;

    Str31 pf_identifier = {}; // of a plug-in layer
    OSType pf_res_type = 0;
    // A fixed block inside the record, so a plug-in's data has to fit in 44 bytes and must not
    // rely on the record to free anything it points to.
    uint8_t pf_private_data[44] = {};
    Str31 identifier = {}; // of a plug-in brush
    OSType res_type = 0;
    uint8_t private_data[44] = {};

    uint32_t brush_control_flags = 0;
    uint32_t brush_control_flags2 = 0;

    float dm_fanness = 0; // the deformable media
    float dm_roundness = 0;
    float dm_profile = 0;
    float dm_length = 0;
    float dm_rigidity = 0;
    float dm_friction = 0;
    float dm_height_min = 0;

    float direction_angle = 0; // the directions that the animators of these settings compare with
    float direction_bleed = 0;
    float direction_color = 0;
    float direction_depth = 0;
    float direction_feature = 0;
    float direction_flow = 0;
    float direction_grain = 0;
    float direction_jitter = 0;
    float direction_opacity = 0;
    // One direction for all three ranks, although each rank has its own animator and invert bit.
    float direction_rank = 0;
    float direction_resaturation = 0;
    float direction_size = 0;
    float direction_volume = 0;

    int16_t substitution_table = 0; // the string table and the index of the name to show; -1 for none
    int16_t substitution_index = 0;

    // The radius to paint with, whatever scripts and files ask for.
    float painted_radius() const { return std::isfinite(radius) ? std::clamp(radius, 0.1f, 16000.0f) : 0.1f; }
    bool is_computed_brush() const { return DabType::is_computed(dab_type); }
    bool is_eraser() const { return dab_type == DabType::Eraser; }
    // Includes the airbrush, type 18; is_liquid_ink_bristle_brush() stops one short of it, at 17.
    bool is_liquid_ink_brush() const {
        return dab_type_within(DabType::LiquidInkCamelHair, DabType::LiquidInkAirbrush);
    }
    bool is_water_color_brush() const {
        return dab_type_within(DabType::WaterColorCamelHair, DabType::WaterColorAirbrush);
    }
    bool is_wet_brush() const;
    // Goes by the method alone, whatever the dab type, whereas is_wet_brush() looks at both. The
    // upper bound keeps plug-in methods out.
    bool is_digital_wet_brush() const {
        return pen_type >= PenMethod::GrainDigitalWetSubtractive && pen_type <= PenMethod::DigitalWetDiffuseSubtractive;
    }
    // Either number is enough: a plug-in stroke type with a built-in method counts, and so does
    // the reverse.
    bool plugin_brush_is_used() const {
        return pen_type >= PenMethod::FirstPlugin || stroke_type >= StrokeType::FirstPlugin;
    }
    bool is_flat_brush() const;
    bool is_deformable_type() const;
    // Follows from the dab type only. The DeformableBrush bit is a separate matter that
    // is_deformable_brush() reports, and the two can differ.
    bool use_deformable_media() const { return is_deformable_type(); }
    bool is_liquid_ink_bristle_brush() const {
        return dab_type_within(DabType::LiquidInkCamelHair, DabType::LiquidInkBristleSpray);
    }
    bool is_water_color_bristle_brush() const {
        return dab_type_within(DabType::WaterColorCamelHair, DabType::WaterColorBristleSpray);
    }
    bool is_computed_bristle_brush() const;
    bool is_digital_oil_brush() const { return dab_type_within(DabType::BristleBlend, DabType::DigitalOilTool); }
    // The knives lie apart, at 7, 16 and 21, with other types between them, so a range would not
    // do.
    bool is_palette_knife() const {
        return dab_type == DabType::PaletteKnife || dab_type == DabType::LiquidInkPaletteKnife ||
               dab_type == DabType::WaterColorPaletteKnife;
    }
    bool is_bristle_spray_brush() const {
        return dab_type == DabType::BristleSpray || dab_type == DabType::LiquidInkBristleSpray ||
               dab_type == DabType::WaterColorBristleSpray;
    }
    // The range runs from 8 to 12 and ends before Rendered. It takes in the plain BristleSpray,
    // but the liquid ink and water colour bristle sprays get false.
    bool uses_airbrush_controls() const {
        return dab_type_within(DabType::BristleSpray, DabType::Projection) || dab_type == DabType::LiquidInkAirbrush ||
               dab_type == DabType::WaterColorAirbrush;
    }
    bool uses_head_rotation() const;
    bool uses_feature_size() const;
    bool uses_jitter() const {
        return dab_type != DabType::Projection && dab_type != DabType::Rendered && dab_type != DabType::DigitalOilTool;
    }
    // An image hose stroke is ruled out first, whatever dab type the record names.
    bool uses_resat() const {
        return stroke_type != StrokeType::ImageHose && dab_type != DabType::LineAirbrush &&
               dab_type != DabType::DigitalOilTool;
    }
    bool uses_angle_variance() const;
    // Conversion to bool turns bit 22 into true; a narrower integer as return type could lose it.
    bool is_deformable_brush() const { return behavior_flags & BehaviorFlag::DeformableBrush; }
    bool uses_grain() const;
    // Or else of each dab: airbrushes, washes and what leaves the paper's grain build up.
    bool opacity_is_of_stroke() const;

private:
    // Both ends are included, so the arguments must be the first and last type of a run in numeric
    // order; swapped, they match nothing.
    bool dab_type_within(int first, int last) const { return dab_type >= first && dab_type <= last; }
};
