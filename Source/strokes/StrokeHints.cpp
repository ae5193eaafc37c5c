#include "Source/strokes/StrokeHints.h"

#include "Frameworks/Renderer/Renderer.h"
#include "Platform/Basics/Text.h"
#include "RIPLib/Source/BrushEngine/StrokeEntry.h"
#include "RIPLib/Source/BrushEngine/StrokeState.h"
#include "Source/BrushLibrary/BrushDefinition.h"
#include "Source/BrushLibrary/CurrentBrush.h"
#include "Source/CanvasOps/Layers/LayerHints.h"
#include "Source/CanvasOps/Layers/LayerPixels.h"
#include "Source/Colour/ColourState.h"
#include "Source/ContentLibraries/CloneSettings.h"
#include "Source/ContentLibraries/Patterns.h"
#include "Source/Core/Rectangles.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Dialogs/Hints.h"
#include "Source/Dialogs/OneHint.h"
#include "Source/Document/Compositing/LayerCombine.h"
#include "Source/Document/DigitalWet.h"
#include "Source/Document/EngineViews.h"
#include "Source/Document/Masks/Channels.h"
#include "Source/Document/Masks/LayerMasks.h"
#include "Source/Document/PictureCreation.h"
#include "Source/Document/Undo/UndoPool.h"
#include "Source/Document/Undo/UndoStep.h"
#include "Source/Program/Preferences.h"
#include "Source/Scripting/Playback.h"
#include "Source/Selections/FloatingSelection.h"
#include "Source/Selections/SelectionState.h"
#include "Source/strokes/StrokeDriver.h"
#include "Source/strokes/StrokeTrace.h"
#include "Source/strokes/StrokeUpdates.h"

namespace {

bool changes_selection() { return bdef.pen_type >= PenMethod::Frisket && bdef.pen_type <= PenMethod::Linoleum; }

bool is_near(const Rect& stroke, Rect area) {
    constexpr int kNear = 10;
    InsetRect(&area, -kNear, -kNear);
    return stroke.left <= area.right && stroke.right >= area.left && stroke.top <= area.bottom &&
           stroke.bottom >= area.top;
}

// The painter may not see what is selected, or have forgotten it. Whether that was said.
bool tell_if_outside_selection() {
    constexpr int16_t kNotSelected = 309;
    const canvas& doc = *main_drawing_buffer;
    if (!doc.selection_masks || !doc.selection_inverted || stroke_extents.virgin || changes_selection()) return false;
    Rect stroke = stroke_extents.rect;
    OffsetRect(&stroke, GetOrgX(), GetOrgY());
    // The outline of what the wand or a brush selects may hold more than one piece.
    const bool missed = doc.selection_pixels
                            ? SectRect(&stroke, &doc.bounds, &stroke) && is_clear(doc.color_plane, stroke)
                            : !is_near(stroke, doc.selection_bounds) || !are_rendered_friskets(&doc);
    if (missed) show_hint(kNotSelected);
    return missed;
}

// Whether it colours, softens or takes away the ink that is there.
bool only_changes_ink() {
    return bdef.is_liquid_ink_brush() && bdef.liquid_ink_type >= LiquidInkType::ColorOnly &&
           bdef.liquid_ink_type <= LiquidInkType::Erase;
}

// Without paint of their own, brushes change only what is there, and so does each while what is clear stays clear.
void tell_why_nothing_changed() {
    constexpr int16_t kBlenderHasNoPaint = 462, kNothingToChange = 463, kKeepsInkAway = 464;
    const picture& target = *main_drawing_picture;
    const bool stays_clear = &target != main_drawing_buffer && get_prefs_preserve_transparency() &&
                             is_clear(target.color_plane, stroke_extents.rect);
    if (stays_clear) return show_hint(LayerHint::ClearStays);
    if (bdef.is_liquid_ink_brush() && bdef.liquid_ink_type == LiquidInkType::Resist)
        return show_hint_once(kKeepsInkAway);
    const bool only_changes = only_changes_paint() || only_changes_ink() || bdef.pen_type == PenMethod::Eraser;
    if (brush_has_own_paint() && !only_changes) return; // it has the colour that was there
    Rect stroke = stroke_extents.rect;
    OffsetRect(&stroke, GetOrgX(), GetOrgY());
    if (const cruiser* seen = seen_most_in(*main_drawing_buffer, stroke); seen && seen != &target)
        show_hint(LayerHint::SeenOnAnother, {title_of(*seen)});
    else if (only_changes)
        show_hint(kNothingToChange);
    else
        show_hint_once(kBlenderHasNoPaint);
}

// Whoever paints and sees nothing is told why. One stroke beside the paint's edge is nothing to wonder at, though.
void tell_why_nothing_is_seen() {
    constexpr int16_t kHidesPaint = 269, kUnderAnother = 460, kMaskHides = 465, kOnChannel = 466;
    static std::pair<const picture*, int32_t> missed; // where, and how, the last strokes have changed nothing
    static int misses = 0;
    if (stroke_extents.virgin || !open_undo_step || changes_selection()) return;
    if (main_drawing_mask && main_drawing_mask->kind != MaskKind::Image) {
        if (main_drawing_mask->kind == MaskKind::DocumentChannel) show_hint_once(kOnChannel);
        return;
    }
    picture& target = *main_drawing_picture;
    const StrokeTrace trace = trace_of_stroke(*main_drawing_buffer, target, *open_undo_step, stroke_extents.rect);
    const std::pair<const picture*, int32_t> here{&target, bdef.pen_type};
    const auto tell = [](int16_t hint, const cruiser& item) {
        show_hint_seldom(hint, {title_of(item), main_drawing_buffer->getNameOnDisk().UTF8()});
    };
    misses = trace.sight != StrokeTrace::Unchanged ? 0 : std::exchange(missed, here) == here ? misses + 1 : 1;
    switch (trace.sight) {
    case StrokeTrace::Unchanged:
        if (misses == 2 || (&target != main_drawing_buffer && is_blank(static_cast<const layer&>(target))))
            tell_why_nothing_changed();
        break;
    case StrokeTrace::Masked:
        tell(kMaskHides, target);
        break;
    case StrokeTrace::BlendedAway:
        tell(kHidesPaint, target);
        break;
    case StrokeTrace::Covered:
        tell(kUnderAnother, *trace.cover);
        break;
    case StrokeTrace::Seen:
        break;
    }
}

// What lifts flowing watercolour got a layer of its own for it, when none was chosen.
void tell_if_nothing_to_lift() {
    constexpr int16_t kNoWatercolour = 324;
    const auto* target = dynamic_cast<const layer*>(main_drawing_picture);
    if (target && bdef.is_wet_brush() && bdef.pen_type == PenMethod::WetRemoveDensity && is_blank(*target))
        show_hint(kNoWatercolour);
}

// Wet and dry paint look alike, and some other brushes dry it.
void tell_if_nothing_is_wet() {
    constexpr int16_t kAllIsDry = 335;
    const DigitalWet* wet = main_drawing_picture->digital_wet;
    if (bdef.pen_type == PenMethod::DigitalWetRemoveDensity && (!wet || wet->AllDry())) show_hint(kAllIsDry);
}

// White watercolour adds water, but no paint.
void tell_if_white_is_water() {
    constexpr int16_t kWhiteIsWater = 360;
    constexpr uint32_t kWhite = 0xFFFFFF;
    const bool lifts =
        bdef.pen_type == PenMethod::WetRemoveDensity || bdef.pen_type == PenMethod::DigitalWetRemoveDensity;
    const bool paints = (bdef.is_wet_brush() || bdef.is_digital_wet_brush()) && !lifts;
    if (paints && fore_rgb_color == kWhite && !brush_clones()) show_hint_once(kWhiteIsWater);
}

// Blenders cover with all that they carry. While they see their own layer alone, what is clear looks white to them;
// else thin paint, such as mist, becomes as thick as the picture below.
void tell_if_blender_covers() {
    constexpr int16_t kTakesWhite = 356, kThickens = 397;
    constexpr uint32_t kOpaque = 0, kClear = 255;
    const bool sees_below = prefs.pick_up_underlying_color;
    const int16_t hint = sees_below ? kThickens : kTakesWhite;
    const picture& target = *main_drawing_picture;
    const bool blends = bdef.resat == 0 && bdef.bleed != 0 && !brush_has_own_paint();
    if (!blends || !hint_is_due(hint) || &target == main_drawing_buffer || get_prefs_preserve_transparency() ||
        darkens(target) || is_channel(main_drawing_mask) || !open_undo_step || stroke_extents.virgin)
        return;
    const Rect stroke = common_part(stroke_extents.rect, target.whole());
    const int width = RectWidthOf(stroke);
    std::vector<uint32_t> before(width), now(width);
    int was_clear = 0, was_thin = 0, was_opaque = 0; // of what is opaque now
    for (int y = stroke.top; y < stroke.bottom; ++y) {
        open_undo_step->color->pb_get_combined(target.color_plane, y, stroke.left, width, before.data());
        target.color_plane->pb_get(y, stroke.left, width, now.data());
        for (int x = 0; x < width; ++x) {
            const uint32_t was = before[x] >> 24;
            if (now[x] >> 24 == kOpaque) ++(was == kClear ? was_clear : was == kOpaque ? was_opaque : was_thin);
        }
    }
    if (sees_below ? was_thin > was_opaque : was_clear > 0) show_hint_once(hint);
}

// Masks have four pixels in a word.
bool is_unchanged(const picture_database& mask, const picture_database& saved, const Rect& area) {
    const int left = area.left / 4, count = (area.right + 3) / 4 - left;
    std::vector<uint32_t> before(static_cast<size_t>(count)), now(before.size());
    for (int y = area.top; y < area.bottom; ++y) {
        saved->pb_get_combined(mask, y, left, count, before.data());
        mask->pb_get(y, left, count, now.data());
        if (before != now) return false;
    }
    return true;
}

bool is_black(const picture_database& mask, const Rect& area) {
    std::vector<uint8_t> row(RectWidthOf(area), 255); // beyond the mask it is white
    for (int y = area.top; y < area.bottom; ++y) {
        mask->pb_get_mask_packed(y, area.left, RectWidthOf(area), row.data(), false);
        if (std::ranges::count(row, 0) != std::ssize(row)) return false;
    }
    return true;
}

// On a mask that hides nothing, white paint and the eraser do nothing either, nor does black on one that hides all. It
// may have been chosen unawares.
void tell_if_mask_stays_plain() {
    constexpr int16_t kMaskIsChosen = 307;
    const mask_entry* entry = main_drawing_mask;
    if (!entry || entry->kind != MaskKind::LayerMask || !entry->mask || !open_undo_step || stroke_extents.virgin)
        return;
    const picture_database& mask = entry->mask->pixels;
    const Rect extent = mask_extent(main_drawing_buffer, *entry);
    Rect on_page = common_part(extent, main_drawing_buffer->whole());
    OffsetRect(&on_page, -extent.left, -extent.top);
    if (is_unchanged(mask, open_undo_step->color, common_part(stroke_extents.rect, on_page)) &&
        (!has_content(mask) || is_black(mask, on_page)))
        show_hint(kMaskIsChosen);
}

// On its own layer thick paint covers the ridges that lie there; on a new one it is added to those below.
void tell_if_ridges_show_through() {
    constexpr uint32_t kThickPaint = DepthDrawingMask::DrawColor | DepthDrawingMask::DrawDepth;
    auto* target = dynamic_cast<layer*>(main_drawing_picture);
    if (!target || (bdef.z_drawing_mask & kThickPaint) != kThickPaint || is_channel(main_drawing_mask) ||
        stroke_extents.virgin)
        return;
    Rect stroke = stroke_extents.rect;
    OffsetRect(&stroke, GetOrgX(), GetOrgY());
    tell_of_ridges_below(*main_drawing_buffer, *target, stroke);
}

// Most blenders move colour alone: the old ridges then stand in the smear like drops of glass.
void tell_if_ridges_stay() {
    constexpr int16_t kRidgesStay = 399;
    constexpr int kRidge = 8;
    const picture& target = *main_drawing_picture;
    const bool blends = !brush_has_own_paint() && !only_changes_paint();
    if (!blends || bdef.z_drawing_mask & DepthDrawingMask::DrawDepth || !target.depth_plane.valid() ||
        !main_drawing_buffer->impasto_shown || is_channel(main_drawing_mask) || stroke_extents.virgin ||
        !hint_is_due(kRidgesStay))
        return;
    const Rect stroke = common_part(stroke_extents.rect, target.whole());
    std::vector<uint32_t> depth(RectWidthOf(stroke));
    const auto is_ridge = [](uint32_t pixel) { return std::abs(Renderer::relief_of(pixel)) >= kRidge; };
    for (int y = stroke.top; y < stroke.bottom; ++y) {
        target.depth_plane->pb_get(y, stroke.left, RectWidthOf(stroke), depth.data());
        if (std::ranges::any_of(depth, is_ridge)) return show_hint_once(kRidgesStay);
    }
}

// The pattern is the source until a picture is chosen, and again when that is closed. Pattern pens take any source.
void tell_if_source_is_another() {
    constexpr int16_t kComesFromPattern = 339, kComesFromPicture = 340;
    if (!clone_source) return;
    if (clone_source == GetCurrentPatternFromLibrary()) {
        if (brush_clones()) show_hint_once(kComesFromPattern);
    } else if (bdef.dab_type == DabType::Rendered && bdef.brush_source >= BrushSource::Pattern) {
        show_hint_once(kComesFromPicture);
    }
}

// A click leads nowhere, so it has no dab that could turn with it.
void tell_if_click_has_no_direction() {
    constexpr int16_t kDrawALittle = 396;
    if (has_directed_dabs() && stroke_extents.virgin && !running.to_next_dab && !running.last_state.point)
        show_hint(kDrawALittle);
}

} // namespace

void tell_if_stroke_surprises() {
    if (full_playback || main_drawing_picture->is_hidden()) return; // which is told for all tools
    const OneHint first;
    tell_if_click_has_no_direction();
    if (!tell_if_outside_selection()) tell_why_nothing_is_seen();
    tell_if_nothing_to_lift();
    tell_if_nothing_is_wet();
    tell_if_white_is_water();
    tell_if_blender_covers();
    tell_if_mask_stays_plain();
    tell_if_ridges_show_through();
    tell_if_ridges_stay();
    tell_if_source_is_another();
}
