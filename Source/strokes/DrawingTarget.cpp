/*
 * Decides which picture takes a stroke's paint, and readies that picture, its undo step and the
 * way it lies on what is below. set_drawing_buffer comes first: it stores the target in
 * main_drawing_buffer, main_drawing_picture and main_drawing_mask. start_undo_for_painting relies
 * on these and fills main_drawing_undo, and clear_drawing_buffer sets all four to null. The other
 * functions sort brushes by what they do to a layer. Their answers choose the method of a layer
 * that is still blank, and decide whether the caution icon warns that brush and layer don't suit
 * each other.
 */
#include "Frameworks/Renderer/Renderer.h"
#include "RIPLib/Source/BrushEngine/EngineContract.h"
#include "RIPLib/Source/BrushEngine/ResaturationWell.h"
#include "RIPLib/Source/Combine/CombineSetup.h"
#include "Source/BrushLibrary/BrushDefinition.h"
#include "Source/BrushLibrary/MethodControls.h"
#include "Source/CanvasOps/Layers/LayerAttributes.h"
#include "Source/CanvasOps/Layers/LayerWalk.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Core/ScopedValue.h"
#include "Source/Document/Compositing/DepthStack.h"
#include "Source/Document/Compositing/LayerCombine.h"
#include "Source/Document/EngineViews.h"
#include "Source/Document/Masks/LayerMasks.h"
#include "Source/Document/Picture.h"
#include "Source/Document/PictureCreation.h"
#include "Source/Document/Undo/UndoPlanes.h"
#include "Source/Document/Undo/UndoPool.h"
#include "Source/Document/Undo/UndoStep.h"
#include "Source/DocumentView/Tools/Tool.h"
#include "Source/DocumentView/ViewTokens.h"
#include "Source/Palettes/UpdateCategories.h"
#include "Source/PluginHost/PluginLayers.h"
#include "Source/Program/Preferences.h"
#include "Source/Scripting/Playback.h"
#include "Source/Scripting/Recording.h"
#include "Source/Selections/FloatAndDrop.h"
#include "Source/Selections/FloatingSelection.h"
#include "Source/WetMedia/Impasto.h"
#include "Source/strokes/StrokeDriver.h"

undo_stack_entry* main_drawing_undo = nullptr;

namespace {

// What takes the paint; null where nothing can. Groups, shapes and text have no pixels of their own.
picture* find_target(canvas* doc) {
    cruiser* current = doc->current_layer;
    const mask_entry* mask = doc->get_selected_mask();
    // With no channel selected, paint goes to the current layer, or to the canvas if there is
    // none. The cast gives null for a layer that isn't a picture.
    if (!is_channel(mask)) return current ? dynamic_cast<picture*>(current) : doc;
    if (mask->kind == MaskKind::DocumentChannel) return doc;
    if (!current) return nullptr;
    const bool drawn = current->kind == CruiserKind::Group || current->kind == CruiserKind::Shape ||
                       current->kind == CruiserKind::Text;
    if (mask->kind != MaskKind::LayerMask || !drawn) return dynamic_cast<picture*>(current);
    // One that is out of date would be replaced while it is painted on.
    picture* flat = current->GetCacheDirty() ? current->CreateLMCache() : current->GetCachedPicture();
    if (flat) flat->layer_mask = current->layer_mask; // lent, as for drawing
    return flat;
}

// Drops what floats over the layer.
picture* prepare_layer(canvas* doc, layer* target) {
    if (target->kind == CruiserKind::Plugin) {
        auto* plugin = static_cast<cruiser_plugin*>(target);
        // Paint goes to the rendered picture only if the flag is set and there is one; otherwise
        // to the layer itself.
        return plugin_floater_base_draw && plugin->rendered ? plugin->rendered : target;
    }
    if (!emptyqueue(&target->children) && drop_floater_on_layer(doc, target, false)) {
        // Dropping may have made another layer current, so the old pointer is given up and the
        // target read anew.
        target = dynamic_cast<layer*>(doc->current_layer);
        if (!target) return nullptr;
    }
    return target;
}

void prepare_depth() {
    // Works on main_drawing_buffer and main_drawing_picture, so set_drawing_buffer calls it only
    // after storing both.
    canvas* doc = main_drawing_buffer;
    create_impasto(doc);
    create_impasto_db(main_drawing_picture);
    if (!doc->impasto_shown) toggle_impasto();
}

bool draws_depth() { return bdef.z_drawing_mask & DepthDrawingMask::DrawDepth && !is_channel(main_drawing_mask); }

// The first relief of a layer adds to what lies below, unless the layer has hidden that so far, or the brush's paint
// levels what it covers.
int16_t depth_method_for_relief(layer& target) {
    const bool levels = bdef.smoothing >= 1 && brush_has_own_paint();
    // A brush that draws depth without colour never covers, so its relief is added whatever its
    // smoothing. One that draws both, with own paint and a smoothing of 1, replaces.
    const bool covers =
        bdef.z_drawing_mask & DepthDrawingMask::DrawColor && (levels || hides_relief(*main_drawing_buffer, target));
    return covers ? Renderer::kReplaceDepth : Renderer::kAddDepth;
}

// The layer shows the brush's relief, and lies as suits the brush when nothing was painted on it yet. Undoing the
// stroke brings back how it lay.
void lay_as_suits_brush(layer& target) {
    // Pigment darkens what lies below as much as paint on the canvas does. Erasing, bleaching and burning lay nothing
    // on a clear layer, which stays as it was for the next brush.
    const bool darkens = target.kind == CruiserKind::Layer && target.method == kCombineDefault &&
                         brush_is_subtractive() && !only_changes_paint() && is_blank(target);
    const int16_t method = darkens ? int16_t{kCombineMultiply} : target.method;
    // A depth method of 0 counts as not chosen yet; one that is already set stays, even if the
    // brush would suit another.
    const int16_t depth_method =
        draws_depth() && target.depth_method == 0 ? depth_method_for_relief(target) : target.depth_method;
    if (method == target.method && depth_method == target.depth_method) return;
    // Must come before the two assignments, while the layer still has its old methods.
    if (open_undo_step) keep_layer_methods(&target);
    set_composite_method(target.method = method);
    set_composite_depth_method(target.depth_method = depth_method);
    inval_floating_selection(main_drawing_buffer, &target); // its earlier paint may take the light otherwise
}

// Strokes reach as far beyond the page as they do on a layer: it may be moved later.
void make_room_on_mask(canvas* doc) {
    constexpr int16_t kMargin = 50;
    Rect area = doc->bounds;
    // A negative inset enlarges: a page of 800 by 600 becomes -50 to 850 across and -50 to 650
    // down. If the mask can't be made that large, the page alone is tried.
    InsetRect(&area, -kMargin, -kMargin);
    if (!layer_mask_cover_oversize(doc->current_layer, area))
        layer_mask_cover_oversize(doc->current_layer, doc->bounds);
}

} // namespace

// Must succeed before a stroke starts. On false the main_drawing variables keep what they held,
// since they are set only once a target is certain.
bool set_drawing_buffer() {
    canvas* doc = canvas::main_buffer;
    if (!doc || IsLayerLocked()) return false;
    picture* target = find_target(doc);
    // Only paint on the layer's own pixels needs this. A channel, or the picture that stands for a
    // shape, leaves floating children where they are.
    if (target && target == doc->current_layer && !is_channel(doc->get_selected_mask()))
        target = prepare_layer(doc, static_cast<layer*>(target));
    if (!target) return false;

    main_drawing_mask = doc->get_selected_mask();
    if (main_drawing_mask && main_drawing_mask->kind == MaskKind::LayerMask) make_room_on_mask(doc);
    main_drawing_buffer = doc;
    main_drawing_picture = target;
    // draws_depth looks at main_drawing_mask, so this test has to follow the assignments above.
    if (draws_depth()) prepare_depth();
    const bool on_layer = target != doc;
    pBSR->alter_transparency = on_layer && !get_prefs_preserve_transparency();
    // What it took up from below would darken that a second time.
    pBSR->pick_up_underlying = on_layer && prefs.pick_up_underlying_color && !darkens(*target);
    return true;
}

// Asks for the target without preparing it: no floater is dropped and no lock looked at. For a
// plug-in layer the answer can therefore differ from main_drawing_picture.
picture* get_drawing_buffer() { return canvas::main_buffer ? find_target(canvas::main_buffer) : nullptr; }

void clear_drawing_buffer() {
    main_drawing_picture = nullptr;
    main_drawing_buffer = nullptr;
    main_drawing_mask = nullptr;
    main_drawing_undo = nullptr;
}

bool IsLayerLocked() {
    const canvas* doc = canvas::main_buffer;
    // No document counts as locked, so callers need no test of their own.
    if (!doc) return true;
    const mask_entry* mask = doc->get_selected_mask();
    // A channel of the document belongs to no layer, so a locked current layer doesn't protect it.
    if (mask && mask->kind == MaskKind::DocumentChannel) return false;
    return doc->current_layer && is_locked(doc->current_layer);
}

// --- Undo

bool strokes_share_undo = false;

void start_undo_stroke_start() {
    // No new step is opened and main_drawing_undo stays as it is, so further strokes go into the
    // same one.
    if (strokes_share_undo) return;
    constexpr int16_t kStroke = 1, kStepNames = 17, kErasing = 2;
    // In a script each stroke keeps its step: its Undos mean the same strokes on any picture.
    const ScopedValue may_be_idle(stroke_begins, !is_recording() && !global_pbs);
    start_undo_for_painting(kStroke);
    if (main_drawing_undo && Tessary::Umbrane::Tools::CToolSelector::CurrentTool() == ToolNumber::Eraser)
        main_drawing_undo->menu_name = IndexedString(kStepNames, kErasing);
}

void start_undo_for_painting(int16_t command) {
    canvas* doc = main_drawing_buffer;
    // Cleared first, so that after an early return, or when no step could be opened, touch_rect
    // doesn't save into the step of an earlier stroke.
    main_drawing_undo = nullptr;
    if (!doc || !main_drawing_picture) return;
    // The step keeps only planes that are there.
    if (bdef.is_digital_wet_brush()) glbFunc.prepare_digital_wet(main_drawing_picture);
    const bool paints_channel = is_channel(main_drawing_mask);
    // A layer's mask has tiles of its own, and the picture that stands for a shape or a text may be gone by then.
    const bool on_layer =
        main_drawing_picture != doc && !(paints_channel && main_drawing_mask->kind == MaskKind::LayerMask);
    // Stays null on the canvas and for a layer's mask, and so keeps lay_as_suits_brush away from
    // them.
    auto* target = on_layer ? dynamic_cast<layer*>(main_drawing_picture) : nullptr;
    const bool opened = on_layer ? init_floating_undo(doc, target, paints_channel, command, nullptr)
                                 : init_undo(doc, paints_channel, command, nullptr);
    // Comes after the step is opened, so that the layer's old methods can be kept in it. The layer
    // is changed even when opening failed.
    if (target && !paints_channel) lay_as_suits_brush(*target);
    if (!opened) return;

    main_drawing_undo = newest_undo_step(doc);
    const bool copies_selection = brush_copies_selection();
    if (on_layer) {
        const bool changes_mask = main_drawing_mask && main_drawing_mask->kind == MaskKind::Transparency;
        main_drawing_undo->stroke_step = true;
        // Only ever switches the flag on; what the step already says isn't taken back.
        main_drawing_undo->mask_only |= copies_selection || changes_mask;
    } else if (copies_selection && !main_drawing_undo->mask_only) {
        main_drawing_undo->mask_only = true;
        save_frisket_undo(doc);
    }
}

// --- What the brush does to the layer

bool brush_copies_selection() {
    return get_methods_category() == MethodCategory::Cloning && bdef.clone_flags & CloneFlag::CopySourceSelection;
}

// The methods listed never count as own paint, whatever resat says: an eraser with a resat of 1
// gives false. Any other needs a resat that isn't 0, or a digital wet brush.
bool brush_has_own_paint(const BrushDefinitionRecord& brush) {
    switch (brush.pen_type) {
    case PenMethod::Eraser:
    case PenMethod::Drop:
    case PenMethod::GrainDrop:
    case PenMethod::HardDrop:
    case PenMethod::HardGrainDrop:
    case PenMethod::RemoveDensity:
    case PenMethod::IncreaseDensity:
        return false;
    default:
        return brush.resat != 0 || brush.is_digital_wet_brush();
    }
}

bool brush_has_own_paint() { return brush_has_own_paint(bdef); }

bool only_changes_paint() { return only_changes_paint(bdef); }

bool brush_builds_up() {
    // Both this and the test of the stroke type go by the order of the constants, so a new type
    // falls on one side or the other by where it is inserted. Even dabs don't build up, except
    // those of a watercolour brush.
    const bool even = bdef.dab_type > DabType::Projection || bdef.dab_type == DabType::Captured;
    return brush_has_own_paint() && !only_changes_paint() && !bdef.opacity_is_of_stroke() &&
           bdef.stroke_type <= StrokeType::Multi && (!even || bdef.is_water_color_brush());
}

bool show_brush_caution_icon = false;
bool layer_needs_gel = false;

namespace {

bool layer_needs_lerp = false; // the normal method doesn't suit the brush

enum class Suits { any, gel, lerp };

// Methods that aren't listed make no demand on the layer, so a new one raises no caution until it
// is added here.
Suits method_suits(int16_t method) {
    switch (method) {
    case PenMethod::Subtractive:
    case PenMethod::GrainPenSubtractive:
    case PenMethod::GrainBandpassSubtractive:
    case PenMethod::BandpassSubtractive:
    case PenMethod::RemoveDensity:
    case PenMethod::IncreaseDensity:
    case PenMethod::GrainThresholdSubtractive:
    case PenMethod::GrainWetSubtractive:
    case PenMethod::WetRemoveDensity:
    case PenMethod::WetDiffuseSubtractive:
    case PenMethod::GrainDigitalWetSubtractive:
    case PenMethod::DigitalWetRemoveDensity:
    case PenMethod::DigitalWetDiffuseSubtractive:
        return Suits::gel;
    case PenMethod::Opacity:
    case PenMethod::GrainFlatOpacity:
    case PenMethod::GrainOpacity:
    case PenMethod::GrainThresholdOverwrite:
    case PenMethod::GrainBandpassOpacity:
    case PenMethod::CloneOpacity:
    case PenMethod::GrainCloneOpacity:
    case PenMethod::GrainCloneBandpassOpacity:
        return Suits::lerp;
    default:
        return Suits::any;
    }
}

bool renders_pattern_opacity() {
    return bdef.dab_type == DabType::Rendered && bdef.brush_source == BrushSource::PatternOpacity;
}

void setup_brush_buildup_cover_flags() {
    // Covering outweighs the method. An image hose with a subtractive method sets
    // layer_needs_lerp, not layer_needs_gel; the two are never both set.
    const bool covers = bdef.stroke_type == StrokeType::ImageHose ||
                        (bdef.is_computed_brush() && bdef.dab_type != DabType::Rendered) || renders_pattern_opacity();
    layer_needs_gel = !covers && brush_is_subtractive();
    layer_needs_lerp = !layer_needs_gel && (covers || method_suits(bdef.pen_type) != Suits::any);
}

} // namespace

bool brush_is_subtractive() {
    if (bdef.stroke_type == StrokeType::ImageHose) return false;
    if (bdef.is_computed_brush() && !renders_pattern_opacity()) return false;
    return method_suits(bdef.pen_type) == Suits::gel;
}

// Tells whether the icon has changed, not whether it is shown; that is in show_brush_caution_icon.
bool update_show_brush_caution_icon() {
    const canvas* doc = canvas::main_buffer;
    const bool has_own_layers = bdef.is_wet_brush() || bdef.is_liquid_ink_brush();
    const bool on_layer = doc && !is_channel(doc->get_selected_mask()) && doc->current_layer &&
                          Tessary::Umbrane::Tools::CToolSelector::CurrentTool() == ToolNumber::Brush;
    // Group stands for having no layer to judge: none of the branches below takes it, so the icon
    // stays off.
    const int16_t kind = on_layer ? doc->current_layer->kind : int16_t{CruiserKind::Group};
    const bool shown = std::exchange(show_brush_caution_icon, false);
    if (kind == CruiserKind::WaterColor) {
        show_brush_caution_icon = !bdef.is_wet_brush() && !bdef.is_eraser();
    } else if (kind == CruiserKind::LiquidInk) {
        show_brush_caution_icon = !has_own_layers && !bdef.is_eraser();
    } else if (kind == CruiserKind::Layer && !has_own_layers && !get_prefs_preserve_transparency()) {
        const auto& target = *static_cast<const layer*>(doc->current_layer);
        // The two layer_needs flags are only as fresh as the last call of this, so it comes before
        // they are read.
        setup_brush_buildup_cover_flags();
        const bool blends = target.method != kCombineDefault && target.method != kCombineNormal;
        // A computed brush of this sort isn't subtractive to brush_is_subtractive and so ends up
        // needing lerp, yet a layer that darkens suits it. It is let off here.
        const bool is_marker = bdef.dab_type == DabType::Rendered && method_suits(bdef.pen_type) == Suits::gel;
        const bool unsuited = (layer_needs_lerp && blends && !(darkens(target) && is_marker)) ||
                              (layer_needs_gel && !darkens(target) && !only_changes_paint());
        // A blank layer gets no caution: it has no paint to be spoiled, and lay_as_suits_brush may
        // still change its method with the first stroke.
        show_brush_caution_icon = unsuited && !is_blank(target);
    }
    return show_brush_caution_icon != shown;
}

void display_brush_caution_icon() {
    // The palettes are told only when the icon turns on or off, not each time this is called.
    if (update_show_brush_caution_icon()) update_void_dispatcher(UpdateCategory::BrushCaution, true);
}
