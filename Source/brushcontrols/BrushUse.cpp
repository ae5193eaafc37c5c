/*
 * Decides from the current brush alone whether a setting has any effect, so that controls can be
 * enabled or dimmed. brush_uses reads bdef afresh at each call and keeps no state; a caller that
 * changes the brush has to ask again. Some answers build on others through a nested call, and the
 * direction cases go through by_direction, which first checks what drives the setting. These calls
 * lead from narrower cases to broader ones, so they end.
 */
#include "Source/brushcontrols/BrushUse.h"

#include "RIPLib/Source/BrushEngine/PixelWell.h"
#include "Source/BrushLibrary/BrushDefinition.h"
#include "Source/BrushLibrary/MethodControls.h"

namespace {

// A direction slider matters only if the stroke's angle drives the setting and the brush uses that
// setting at all. With another animator, the answer is false without a further call.
bool by_direction(BrushUse setting, int8_t animator) { return animator == Animator::Angle && brush_uses(setting); }

} // namespace

bool brush_uses(BrushUse setting) {
    const BrushDefinition& b = bdef;
    const bool hose = b.stroke_type == StrokeType::ImageHose, computed = b.is_computed_brush();
    // Either sign is enough: the brush may count as an eraser itself, or its method may be in the
    // eraser category.
    const bool erases = b.is_eraser() || get_methods_category() == MethodCategory::Eraser;
    const bool depth = b.z_drawing_mask & DepthDrawingMask::DrawDepth;
    const bool one_pixel = b.dab_type == DabType::SinglePixel;
    switch (setting) {
    case BrushUse::Always:
        return true;
    case BrushUse::Angle:
        return b.uses_angle_variance();
    case BrushUse::AngleOrHead:
        return b.uses_angle_variance() || b.uses_head_rotation();
    case BrushUse::SizeRange:
        return !b.is_palette_knife();
    // Stricter than Plain, which does not rule out single-pixel dabs.
    case BrushUse::SizeSteps:
        return !one_pixel && !computed && !hose;
    case BrushUse::StaticBristles:
        return b.dab_type == DabType::StaticBristle;
    case BrushUse::Spacing:
        // Computed brushes have no spacing, except liquid ink bristles.
        return !computed || b.is_liquid_ink_bristle_brush();
    case BrushUse::Jitter:
        return b.uses_jitter();
    case BrushUse::Grain:
        return b.uses_grain();
    case BrushUse::Plain:
        return !hose && !computed;
    case BrushUse::Resaturation:
        return b.uses_resat() && !erases;
    case BrushUse::Bleed:
        return !hose && !erases && !b.is_digital_oil_brush();
    case BrushUse::Well:
        return !hose && !computed && !erases;
    case BrushUse::PixelWell:
        // Adds the pixel well to the conditions of Well, so a change to those applies here too.
        return brush_uses(BrushUse::Well) && use_pixel_well();
    case BrushUse::Computed:
        return computed;
    case BrushUse::NotOil:
        return !b.is_digital_oil_brush();
    case BrushUse::Oil:
        return b.is_digital_oil_brush();
    case BrushUse::Feature:
        return b.uses_feature_size();
    case BrushUse::Airbrush:
        return b.uses_airbrush_controls();
    case BrushUse::Volume:
        // Erasers count here even when they are not liquid ink.
        return b.is_liquid_ink_brush() || b.is_eraser();
    case BrushUse::Bending:
        return b.use_deformable_media();
    case BrushUse::BentHairs:
        return b.use_deformable_media() && b.is_deformable_brush();
    case BrushUse::Water:
        return b.wet || b.is_water_color_brush();
    case BrushUse::DigitalWet:
        return b.is_digital_wet_brush();
    case BrushUse::Depth:
        return depth;
    case BrushUse::DepthOfDabs:
        // Drawing depth is not enough here: digital oils and computed bristles are left out,
        // though Depth includes them.
        return depth && !b.is_digital_oil_brush() && !b.is_computed_bristle_brush();
    case BrushUse::SeveralBristles:
        return b.stroke_type == StrokeType::Multi || b.stroke_type == StrokeType::Rake;
    case BrushUse::Rake:
        return b.stroke_type == StrokeType::Rake && !computed;
    case BrushUse::Hose:
        return hose;
    case BrushUse::ColorVariabilityType:
        return !hose && b.dab_type != DabType::DigitalOilTool && b.dab_type != DabType::Projection;
    case BrushUse::ColorVariability:
        // Relies on the order of ColorVariability: types after Rgb have no use for these settings.
        return brush_uses(BrushUse::ColorVariabilityType) && b.color_variability_type <= ColorVariability::Rgb;
    case BrushUse::MixedColors:
        return b.is_digital_oil_brush() ||
               (b.is_computed_bristle_brush() && !b.is_liquid_ink_brush() && !b.is_palette_knife());
    case BrushUse::Tip:
        // A deformable brush has a tip whatever its dab; the two exclusions apply to other brushes
        // only. It passes OilTip as well.
        return b.is_deformable_brush() || (!one_pixel && !b.is_computed_bristle_brush());
    case BrushUse::OilTip:
        return b.is_deformable_brush() || b.is_digital_oil_brush();
    case BrushUse::AngleDirection:
        return by_direction(BrushUse::AngleOrHead, b.angle_animator);
    case BrushUse::BleedDirection:
        return by_direction(BrushUse::Bleed, b.bleed_animator);
    case BrushUse::ColorDirection:
        return by_direction(BrushUse::Plain, b.graduation_animator);
    case BrushUse::DepthDirection:
        return by_direction(BrushUse::Depth, b.depth_animator);
    case BrushUse::FeatureDirection:
        return by_direction(BrushUse::Feature, b.feature_size_animator);
    case BrushUse::FlowDirection:
        return by_direction(BrushUse::Airbrush, b.flow_animator);
    case BrushUse::GrainDirection:
        return by_direction(BrushUse::Grain, b.grain_animator);
    case BrushUse::JitterDirection:
        return by_direction(BrushUse::Jitter, b.jitter_animator);
    case BrushUse::OpacityDirection:
        // Opacity, like size below, is used by every brush, so its animator alone decides.
        return by_direction(BrushUse::Always, b.opacity_animator);
    case BrushUse::RankDirection:
        // One slider serves all three ranks, so it is enough that the direction drives one of
        // them.
        return by_direction(BrushUse::Hose, b.rank1_animator) || by_direction(BrushUse::Hose, b.rank2_animator) ||
               by_direction(BrushUse::Hose, b.rank3_animator);
    case BrushUse::ResaturationDirection:
        return by_direction(BrushUse::Resaturation, b.resat_animator);
    case BrushUse::SizeDirection:
        return by_direction(BrushUse::Always, b.radius_animator);
    case BrushUse::VolumeDirection:
        return by_direction(BrushUse::Volume, b.volume_animator);
    }
    // Reached only by a value that no case names, which counts as not used.
    return false;
}
