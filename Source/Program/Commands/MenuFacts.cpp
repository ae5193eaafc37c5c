/*
 * Answers questions about the program, the open document and its selection by fact number, worked
 * out anew at each call. get_update_cat_value tries the panels, then program_fact, layer_mask_fact
 * and document_fact, and takes the first answer; selection_fact is the last resort. An empty
 * optional passes the question on, which differs from the answer no. menu_category_text uses the
 * same values, or a row's own function, to pick one of two strings for an item whose wording
 * follows a state.
 */
#include "Source/Program/Commands/MenuFacts.h"

#include "Platform/Basics/Resources.h"
#include "Source/BrushLibrary/BrushBuild.h"
#include "Source/BrushLibrary/CurrentBrush.h"
#include "Source/CanvasOps/ClipboardCommands.h"
#include "Source/CanvasOps/Layers/Collapse.h"
#include "Source/CanvasOps/Layers/LayerAttributes.h"
#include "Source/CanvasOps/Layers/LayerSettings.h"
#include "Source/CanvasOps/Layers/LayerWalk.h"
#include "Source/CanvasOps/SystemClipboard.h"
#include "Source/Colour/ColourSetPalette.h"
#include "Source/Colour/ColourSetWindow.h"
#include "Source/Colour/ColourState.h"
#include "Source/ContentLibraries/CloneSettings.h"
#include "Source/ContentLibraries/Weaving.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Document/DigitalWet.h"
#include "Source/Document/LayerTree.h"
#include "Source/Document/Masks/LayerMasks.h"
#include "Source/Document/Picture.h"
#include "Source/Document/Undo/UndoPool.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/DocumentView/Overlays/Annotations.h"
#include "Source/DocumentView/Overlays/GridOverlay.h"
#include "Source/DocumentView/Overlays/Guides.h"
#include "Source/DocumentView/Overlays/Rulers.h"
#include "Source/DocumentView/Tools/BrushTool.h"
#include "Source/DocumentView/ViewTokens.h"
#include "Source/FileIO/Frames/FrameStack.h"
#include "Source/Palettes/InfoPalette.h"
#include "Source/Palettes/PaletteLayout.h"
#include "Source/Palettes/PaletteMode.h"
#include "Source/Palettes/PaletteWindows.h"
#include "Source/Palettes/ScoreCardPalettes.h"
#include "Source/PluginHost/PluginBrushes.h"
#include "Source/PluginHost/PluginHost.h"
#include "Source/PluginHost/PluginLayers.h"
#include "Source/Program/Preferences.h"
#include "Source/Program/WindowObjects.h"
#include "Source/Scripting/Controls.h"
#include "Source/Scripting/ListEditor.h"
#include "Source/Selections/FloatingSelection.h"
#include "Source/Selections/Reselect.h"
#include "Source/Selections/SelectionState.h"
#include "Source/Shapes/ShapeCommands.h"
#include "Source/Shapes/ShapePanel.h"
#include "Source/Text/TextLayer.h"
#include "Source/Text/TextTool.h"
#include "Source/strokes/StrokeDriver.h"
#include "Source/strokes/StrokeLibrary.h"

#include <algorithm>
#include <optional>

namespace {

constexpr int kNo = 0;
constexpr int kYes = 1;
// Neither yes nor no: update_menu_category leaves the items alone, and menu_category_text leaves
// the text alone.
constexpr int kDoesNotApply = 2;

bool one_of(int16_t kind, std::initializer_list<int16_t> kinds) {
    return std::ranges::find(kinds, kind) != kinds.end();
}

bool is_reference(const cruiser* item) {
    // The kind is tested before the cast, because is_reference belongs to layer and not to every
    // cruiser.
    return item && item->kind == CruiserKind::Layer && static_cast<const layer*>(item)->is_reference();
}

// What is selected in a document, and what its current layer is.
struct Selected {
    canvas* doc;
    cruiser* item;
    bool is_rect = false;
    bool selection;
    selection_stats stats;

    // doc may be null when no document is open, so is_floating is asked before current_layer is
    // read. item stays null when nothing floats, and the statistics are gathered only when there
    // is an item.
    explicit Selected(canvas* doc) : doc(doc), item(is_floating(doc) ? doc->current_layer : nullptr) {
        selection = is_selection(doc, &is_rect);
        if (item) stats = floating_selection_stats(doc);
    }
    // True for exactly one picture and nothing else: two pictures fail, and so does one picture
    // together with a group or a shape.
    bool one_picture() const {
        return item && stats.pictures == 1 && !stats.groups && !stats.shapes && !stats.has_plugin_layers;
    }
    bool several() const { return item && chosen_layers(doc).size() > 1; }
};

// The last ones asked, since they walk the layers.
int selection_fact(int16_t category, canvas* doc) {
    const Selected now(doc);
    const selection_stats& stats = now.stats;
    cruiser* item = now.item;
    // Without a current layer the answer is 2 instead of no. The argument is worked out before
    // item is tested, so an expression passed in must itself stand a null item.
    const auto with_layer = [&](bool answer) { return item ? int{answer} : kDoesNotApply; };
    const bool plugin = item && item->kind == CruiserKind::Plugin;
    switch (category) {
    case MenuFact::SelectedLayersUnlocked:
        return with_layer(stats.all_writable);
    case MenuFact::AllLayersUnlocked:
        return with_layer(GetAllLayersUnlocked());
    case MenuFact::Selection:
        return now.selection;
    case MenuFact::SeveralLayersSelected:
        return now.several();
    case MenuFact::RectangularSelection:
        // Without a selection its form is no question. With one, this fact and FreeSelection give
        // opposite answers: a rectangle gives 1 here and 0 there.
        return now.selection ? int{now.is_rect} : kDoesNotApply;
    case MenuFact::FreeSelection:
        return now.selection ? int{!now.is_rect} : kDoesNotApply;
    case MenuFact::CanFloat:
        // A selection can float when there is no current layer or when a single picture is
        // selected; with a group selected the answer is no.
        return now.selection && (!item || now.one_picture());
    case MenuFact::SelectionOrLayer:
        return now.selection || item;
    case MenuFact::WholePictureLayer:
        // A selection means that only part of the layer is meant, so the answer is no. Without a
        // selection it is 2 if there is no layer, else whether a single picture is selected.
        return now.selection ? kNo : with_layer(now.one_picture());
    case MenuFact::AttachedToLayer: {
        if (!item || item->kind != CruiserKind::Layer) return kNo;
        const cruiser_group* group = find_tightest_enclosing_group(doc, item);
        // The document is itself a group and can be the one that encloses the item, which does not
        // count as attached. Nor does an ordinary group: the parent has to be a layer.
        return group && group != doc && group->kind == CruiserKind::Layer;
    }
    case MenuFact::HasAttachedLayers:
        // A layer is also a group whose children are the layers attached to it. The kind is tested
        // first, as the cast would not hold for every item.
        return item && item->kind == CruiserKind::Layer && !emptyqueue(&static_cast<cruiser_group*>(item)->children);
    case MenuFact::LayerSelected:
        return item != nullptr;
    case MenuFact::GroupSelected:
        return with_layer(stats.groups > 0);
    case MenuFact::OneKindSelected:
        // A single selected item passes whatever its kind; several pass when they are all shapes,
        // all pictures or all plug-in layers.
        return with_layer(stats.shapes_only || stats.pictures_only || stats.plugin_layers_only || stats.selected == 1);
    case MenuFact::CanExpand:
        // No layer gives no, a layer that is no plug-in gives yes, and a plug-in layer gives yes
        // unless its flags fix its size.
        return item && (!plugin || !(static_cast<cruiser_plugin*>(item)->plugin_flags & kPluginFixedSize));
    case MenuFact::ReferenceLayer:
        return is_reference(item);
    case MenuFact::PluginLayer:
        return with_layer(plugin);
    case MenuFact::NotPlainLayer:
        // A reference layer has the kind Layer too, so it needs the second test to count as not
        // plain.
        return !item ? kDoesNotApply : item->kind != CruiserKind::Layer || is_reference(item);
    case MenuFact::PluginLayerCanRevert:
        return plugin ? int{(static_cast<cruiser_plugin*>(item)->plugin_flags & cruiser_plugin::kSavedPlane) != 0}
                      : kDoesNotApply;
    case MenuFact::PluginHasSelection:
        // The question arises only while the current plug-in needs a selection. A current layer
        // then serves as well as a selection.
        return cur_pfloater_needs_selection() ? int{now.selection || item} : kDoesNotApply;
    case MenuFact::LayerHasOptions:
        // item is tested again inside the argument, because with_layer gets the finished answer
        // and item->kind would be read before its own test. A plug-in layer counts only while a
        // current plug-in is set, that is, while its number is not -1.
        return with_layer(item && (one_of(item->kind, {CruiserKind::LiquidInk, CruiserKind::Shape}) ||
                                   (plugin && get_current_pfloater() != -1)));
    case MenuFact::ShapesSelected:
        return doc ? int{stats.has_shapes} : kDoesNotApply;
    case MenuFact::OnlyShapesSelected:
        // Two pictures pass this line, have no shapes, groups or plug-in layers, and end at no. A
        // shape beside a picture is answered by shapes_only. Plug-in layers without shapes or
        // groups give 2, as do no layer and a single picture.
        if (!item || now.one_picture()) return kDoesNotApply;
        if (stats.has_shapes || stats.groups) return stats.shapes_only;
        return stats.has_plugin_layers ? kDoesNotApply : kNo;
    case MenuFact::NoRenderedPaths:
        // Yes when the document has no paths or none of them is rendered. While a document is
        // open, this is the opposite of SelectionPaths.
        return doc ? int{emptyqueue(&doc->friskets) || !are_rendered_friskets(doc)} : kDoesNotApply;
    case MenuFact::NoOpenGroup:
        return !stats.has_open_group;
    case MenuFact::CanLoadSelection:
        // One source is enough: the pixels of the current layer, its layer mask, or a saved
        // channel of the document.
        return doc ? int{(item && (item->has_pixels() || item->layer_mask)) || !emptyqueue(&doc->user_masks)}
                   : kDoesNotApply;
    default:
        return kDoesNotApply;
    }
}

// The newest step changed pixels in a way that can be mixed with what was there before.
bool can_fade(const canvas& doc) {
    // Reads the newest step without a test, so the undo queue must not be empty. CanFade in
    // document_fact makes sure of that before it calls.
    const auto& step = *newest_undo_step(&doc);
    if (step.kind != kUndoPixels || step.mask_only || step.mask) return false;
    const cruiser* item = doc.current_layer;
    if (item && item->kind == CruiserKind::Plugin) return false;
    // A layer step with a target needs saved pixels as large as that target, so that old and new
    // can be mixed point by point. A step that is no layer step, or has no target, skips this
    // comparison.
    return !step.layer_step || !step.target || step.saved_size.is_as_large_as(*step.target);
}

// No group among the selected top-level items that must stay one, and no watercolour layer.
bool top_level_can_collapse(canvas& doc) {
    // Goes through the top level alone and does not look into groups. With nothing selected there
    // no item objects, and the answer is yes.
    for (cruiser* item : listed<cruiser>(doc.children)) {
        if (!item->selected) continue;
        if (item->kind == CruiserKind::WaterColor) return false;
        if (item->kind == CruiserKind::Group && !collapsable_group(static_cast<cruiser_group*>(item))) return false;
    }
    return true;
}

bool has_wet_paint(canvas& doc) {
    // The document is a picture too and is the target at first. A current item of kind Layer takes
    // its place; with any other kind, such as text, the document's own paint is examined.
    // digital_wet may be null, which counts as dry.
    const picture* target = &doc;
    if (doc.current_layer && doc.current_layer->kind == CruiserKind::Layer)
        target = static_cast<picture*>(doc.current_layer);
    return target->digital_wet && !target->digital_wet->AllDry();
}

// Facts that need an open document, hence the reference. A category without a case here gives an
// empty optional, and the caller asks on.
std::optional<int> document_fact(int16_t category, canvas& doc) {
    const cruiser* item = doc.current_layer;
    const mask_entry* mask = doc.get_selected_mask();
    // Gives 2 when no mask is selected. The argument is computed first, so the calls below test
    // mask themselves before they read its kind.
    const auto mask_is = [&](bool answer) { return mask ? int{answer} : kDoesNotApply; };
    switch (category) {
    case MenuFact::Unsaved:
        return doc.dirty;
    case MenuFact::Movie:
        return doc.frame_stack != nullptr;
    case MenuFact::Pattern:
    case MenuFact::DefinedAsPattern:
        return doc.wrap_on;
    case MenuFact::HasFile:
        return doc.save_state != 0;
    case MenuFact::ImpastoShown:
        return doc.impasto_shown;
    case MenuFact::MarqueeShown:
        return doc.marquee_shown;
    case MenuFact::SelectionPaths:
        return !emptyqueue(&doc.friskets) && are_rendered_friskets(&doc);
    case MenuFact::CanReselect:
        return can_reselect();
    case MenuFact::Channels:
        return !emptyqueue(&doc.user_masks);
    case MenuFact::ChannelCurrent:
        return mask_is(mask && mask->kind != MaskKind::Image);
    case MenuFact::TransparencyCurrent:
        return mask_is(mask && mask->kind == MaskKind::Transparency);
    case MenuFact::LayerMaskCurrent:
        return mask_is(mask && mask->kind == MaskKind::LayerMask);
    case MenuFact::Layers:
        return !emptyqueue(&doc.children);
    case MenuFact::TextLayer:
        return item && item->kind == CruiserKind::Text;
    case MenuFact::WatercolorLayer:
        return item && item->kind == CruiserKind::WaterColor;
    case MenuFact::WetPaint:
        return has_wet_paint(doc);
    case MenuFact::Depth:
        return doc.depth_plane.valid();
    case MenuFact::Rulers:
        return doc.rulers != nullptr;
    case MenuFact::SnapsToRulers:
        return doc.rulers && doc.rulers->snap;
    case MenuFact::RulersShown:
        return doc.rulers && doc.rulers->shown;
    case MenuFact::Guides:
        return doc.guides != nullptr;
    case MenuFact::SnapsToGuides:
        return doc.guides && doc.guides->snapping;
    case MenuFact::GuidesShown:
        return doc.guides && doc.guides->shown;
    case MenuFact::GridShown:
        return shows_grid(false);
    case MenuFact::PerspectiveGridShown:
        return shows_grid(true);
    case MenuFact::SnapsToGrid:
        return grid_snapping;
    case MenuFact::AnnotationsShown:
        return display_annotations;
    case MenuFact::CanUndo:
        return !emptyqueue(&doc.undo_queue);
    case MenuFact::CanFade:
        // The queue is tested before can_fade is called, since can_fade reads the newest step.
        // Nothing to undo gives 2.
        return emptyqueue(&doc.undo_queue) ? kDoesNotApply : int{can_fade(doc)};
    case MenuFact::CanRedo:
        return !emptyqueue(&doc.redo_queue);
    case MenuFact::CanCollapse:
        return top_level_can_collapse(doc);
    case MenuFact::GroupOrSeveralSelected: {
        const int16_t count = count_selected_floaters(&doc);
        // Two selected items suffice whatever they are. A single one must be a group, and its kind
        // is read from the current layer.
        return count > 1 || (count == 1 && item && item->kind == CruiserKind::Group);
    }
    default:
        return {};
    }
}

// What can be done about the layer mask of the current layer, also where there is none.
std::optional<int> layer_mask_fact(int16_t category, const canvas* doc) {
    // Without a document, item is null and has_mask false. The facts that begin with TakesNo then
    // answer yes, which takes away the commands that would make a mask.
    const cruiser* item = doc ? doc->current_layer : nullptr;
    const bool has_mask = item && item->layer_mask;
    switch (category) {
    case MenuFact::TakesNoLayerMask:
        // Yes means that no mask can be added: there is no layer, it has one already, or it is a
        // group or a plug-in layer.
        return !item || has_mask || one_of(item->kind, {CruiserKind::Group, CruiserKind::Plugin});
    case MenuFact::TakesNoMaskFromTransparency:
        // Stricter than the fact before: every kind except Layer is refused. A text layer without
        // a mask thus gives no above and yes here.
        return !item || has_mask || item->kind != CruiserKind::Layer;
    case MenuFact::NoLayerMask:
        return !has_mask;
    case MenuFact::LayerMaskEnabled:
        // Tells only whether there is a mask. Whether that mask is enabled shows in the item's
        // text, through the row for this fact in state_texts.
        return has_mask ? kYes : kDoesNotApply;
    default:
        return {};
    }
}

// Facts that are answered with or without a document. They are asked first, so a category handled
// here does not reach the later functions. area may be null, and the cases that use it test it.
std::optional<int> program_fact(int16_t category) {
    const UmbrEditArea* area = UmbrEditArea::GetCurrent();
    switch (category) {
    case MenuFact::Always: // these six don't depend on anything now
    case 12:
    case MenuFact::CanSaveGradient:
        return kYes;
    case MenuFact::Never:
    case 14:
    case 15:
        return kNo;
    case MenuFact::DocumentOpen:
        return canvas::main_buffer != nullptr;
    case MenuFact::LayerUnlocked:
        return !IsLayerLocked();
    case MenuFact::TracingPaperShown:
        return can_use_tracing_paper(nullptr) && clone_tracing;
    case MenuFact::TracingPaper:
        // Differs from TracingPaperShown when no document is open: this one gives 2 and leaves its
        // items as they are, the other still gives yes or no.
        return canvas::main_buffer ? int{can_use_tracing_paper(nullptr) && clone_tracing} : kDoesNotApply;
    case MenuFact::LayerMarqueeShown:
        return display_item_marquee;
    case MenuFact::DropKeepsMask:
        return drop_store_mask;
    case MenuFact::ShapeMarqueeShown:
        return display_shape_marquee;
    case MenuFact::CanConvertShapes:
        return convert_shapes_to_selections_legal();
    case MenuFact::CanJoinEndPoints:
        return join_legal();
    case MenuFact::CanAveragePoints:
        return area ? int{average_legal(area)} : kDoesNotApply;
    case MenuFact::CanBlendShapes:
        // tween_legal reports 0 when blending is allowed, unlike the other tests here, which are
        // true when their command is allowed.
        return area ? int{tween_legal(area) == 0} : kDoesNotApply;
    case MenuFact::CanMakeCompound:
        return area ? int{make_compound_legal(area)} : kDoesNotApply;
    case MenuFact::CanReleaseCompound:
        return area ? int{release_compound_legal(area)} : kDoesNotApply;
    case MenuFact::ScriptShown:
        return script_is_shown();
    case MenuFact::ScriptItemSelected:
        return script_is_selected();
    case MenuFact::ScriptItemsCopied:
        return script_list_has_scrap();
    case MenuFact::Recording:
        return full_recording;
    case MenuFact::ToolsShown:
        return palette_visibility(PaletteNumber::Tools);
    case MenuFact::BrushesShown:
        return palette_visibility(PaletteNumber::Brushes);
    case MenuFact::ControlsShown:
        return palette_visibility(PaletteNumber::Controls);
    case MenuFact::StandardColors:
        // The layout bits are compared as one value with 0, 0x20 and 0x40, so at most one of these
        // three facts holds at a time.
        return (prefs.flags & prefs_record::kColourLayout) == 0;
    case MenuFact::CompactColors:
        return (prefs.flags & prefs_record::kColourLayout) == 0x20;
    case MenuFact::RGBColors:
        return (prefs.flags & prefs_record::kColourLayout) == 0x40;
    case MenuFact::ColorSetShown:
        return colorset_visibility();
    case MenuFact::ColorSetLocked:
        return color_set_locked;
    case MenuFact::PalettesShown:
        return !palettes_hidden;
    case MenuFact::BrushUnchanged:
        return !pdef_modified();
    case MenuFact::AutoBuildBrush:
        return prefs.auto_build_brush;
    case MenuFact::BrushCanAutoPaint:
        return brush_clones();
    case MenuFact::PluginBrushOptions:
        return plugin_brush_has_options();
    case MenuFact::ComputedBrush:
        return brush_is_computed();
    case MenuFact::PluginLayerKind:
        return get_current_pfloater() != -1;
    case MenuFact::Clipboard:
        // While text is being typed, only text on the clipboard counts: a copied picture then
        // gives no. Otherwise a picture or a drawing will do.
        return is_typing() ? text_clipboard_has_text() : clipboard_has_picture() || clipboard_has_drawing();
    case MenuFact::StrokeRecorded:
        return nstroke != 0 && !stroke_record;
    case MenuFact::StrokePlays:
        return stroke_playback;
    case MenuFact::FullScreen:
        return area && area->isFullScreenMode();
    case MenuFact::WeaveChanged:
        return weaving_changed;
    case MenuFact::ColorManagement:
        return true; // colour management is there
    case MenuFact::ReadoutInRGB:
        return get_report_rgb();
    case MenuFact::BrushUsesCloneColor:
        return brush_uses_clone_color();
    case MenuFact::UsesStrokeData:
        return use_stroke_data;
    case MenuFact::BrushCreatorActive:
        // Without an edit area the answer is 2, so code that asks for an active brush creator has
        // to compare with 1 and not just test for nonzero.
        return area ? int{is_brush_lab_window(area->GetWindow())} : kDoesNotApply;
    case MenuFact::NewFramesStartEmpty:
        return doing_frame_stack() ? int{frames_start_empty()} : kDoesNotApply;
    case MenuFact::InfoInBytes:
    case MenuFact::InfoInPercent:
    case MenuFact::InfoInHex:
        // The mode is the fact's number less 119, so a category of 120 would ask for mode 1. The
        // numbers of these facts and the palette's modes must therefore move together.
        return InfoPal_GetRGBMode() == category - 119;
    case MenuFact::InfoShowsCanvas:
    case MenuFact::InfoShowsLayout:
        // The same scheme with 122 for the preview modes.
        return InfoPal_GetPreviewMode() == category - 122;
    case MenuFact::ColorInfoInHSV:
        return get_color_info_hsv();
    case MenuFact::ColorSetGridShown:
        return colorset_grid_shown();
    case MenuFact::ColorSetNamesShown:
        return colorset_name_shown();
    case MenuFact::BrushLook:
        return has_brush_look();
    default:
        return {};
    }
}

// A document that isn't there is not changed and shows nothing.
bool is_no_without_document(int16_t category) {
    using namespace MenuFact;
    // These would otherwise reach selection_fact, whose default is 2, and their items would keep
    // the mark or state of the closed document. Movie is not in the list and does give 2 without a
    // document.
    return one_of(category,
                  {Unsaved, MenuFact::Pattern, HasFile, ImpastoShown, MarqueeShown, Rulers, SnapsToRulers, RulersShown,
                   Guides, SnapsToGuides, GuidesShown, GridShown, PerspectiveGridShown, SnapsToGrid});
}

// An entry of a string list for each of the two answers.
struct StateText {
    int16_t category;
    // Indices of the two strings within the list: yes for a nonzero state, no for 0.
    int16_t list, yes, no;
    int (*state)() = nullptr; // when the category's own value does not tell
};

bool is_panel(int16_t category) {
    // The panels are one unbroken run of numbers, so a fact placed between these two ends is taken
    // for a panel.
    return category >= MenuFact::ColorWheelShown && category <= MenuFact::SourceImageShown;
}

// A shown impasto takes string 6 of list 800, a hidden one string 5. A category should have one
// row, since the first found is used. Some functions differ from the fact on purpose: the marquee
// counts as shown when no document is open, where the fact is no, and ReadoutInRGB turns its value
// round, so that RGB takes entry 16.
constexpr StateText state_texts[] = {
    {MenuFact::ImpastoShown, 800, 6, 5},
    {MenuFact::TracingPaperShown, 800, 4, 3},
    {MenuFact::MarqueeShown, kTextList, 12, 13,
     [] { return int{!canvas::main_buffer || canvas::main_buffer->marquee_shown}; }},
    {MenuFact::LayerLocked, kTextList, 44, 43,
     [] { return active_item() ? int{is_locked(active_item())} : kDoesNotApply; }},
    {MenuFact::LayerMarqueeShown, kTextList, 18, 17},
    {MenuFact::OnlyShapesSelected, 1, 554, 553, [] { return int{only_shapes_selected()}; }},
    {MenuFact::ShapeMarqueeShown, kTextList, 134, 133},
    {MenuFact::Recording, 1, 338, 337},
    {MenuFact::ToolsShown, kTextList, 46, 45},
    {MenuFact::BrushesShown, kTextList, 48, 47},
    {MenuFact::ControlsShown, kTextList, 54, 53},
    {MenuFact::ColorSetShown, kTextList, 56, 55},
    {MenuFact::PalettesShown, 1, 193, 194, [] { return int{any_cards_in_sight()}; }},
    {MenuFact::RulersShown, 1, 482, 481},
    {MenuFact::GuidesShown, 1, 484, 483},
    {MenuFact::GridShown, 1, 497, 496},
    {MenuFact::PerspectiveGridShown, 171, 13, 14},
    {MenuFact::AnnotationsShown, 1, 499, 498, [] { return int{display_annotations}; }},
    {MenuFact::ReadoutInRGB, kTextList, 15, 16, [] { return int{!get_report_rgb()}; }},
    {MenuFact::ColorInfoInHSV, kTextList, 15, 16},
    {MenuFact::LayerMaskEnabled, kTextList, 209, 210,
     [] {
         const cruiser* item = active_item();
         // Without a mask the state is 2 and the item keeps its text. Otherwise an enabled mask
         // takes entry 209 and a disabled one 210.
         return item && item->layer_mask ? int{item->layer_mask->enabled} : kDoesNotApply;
     }},
    {kGoldenSectionText, 171, 2, 3, [] { return int{canvas::main_buffer && canvas::main_buffer->golden_grid.on}; }},
    {kLayoutGridText, 171, 5, 6, [] { return int{canvas::main_buffer && canvas::main_buffer->layout_grid.on}; }},
    {kDeleteLayerText, 800, 8, 7,
     [] { return int{active_item() && layer_mask::IsLayerMaskSelected(active_item(), canvas::main_buffer)}; }},
    {kDropText, kTextList, 264, 263, [] { return int{get_update_cat_value(MenuFact::AttachedToLayer) == 1}; }},
};

} // namespace

int16_t get_update_cat_value(int16_t category) {
    // Asked before everything else, as panels have no cases of their own and would run through to
    // the default 2.
    if (is_panel(category)) return is_card_of_command_open(category);
    canvas* doc = canvas::main_buffer;
    std::optional<int> fact = program_fact(category);
    if (!fact) fact = layer_mask_fact(category, doc);
    if (!fact && doc) fact = document_fact(category, *doc);
    // Has to come before selection_fact, which would turn the missing answer into 2.
    if (!fact && !doc && is_no_without_document(category)) fact = kNo;
    // selection_fact is called only if no answer was found, which spares the other facts its look
    // at the selection.
    return static_cast<int16_t>(fact ? *fact : selection_fact(category, doc));
}

void menu_category_text(int16_t category, unsigned char* text) {
    if (is_panel(category)) {
        // Panels have no rows in state_texts; their wording is made by this call.
        reset_show_hide_score_card(category, text);
        return;
    }
    const auto found = std::ranges::find(state_texts, category, &StateText::category);
    // Without a row, or with state 2 below, text is left untouched. A caller that wants to notice
    // this sets the length byte to 0 first, as apply_text does.
    if (found == std::end(state_texts)) return;
    // A row's own function goes before the fact's value. The rows whose names end in Text all have
    // one.
    const int state = found->state ? found->state() : get_update_cat_value(category);
    if (state != kDoesNotApply) GetIndString(text, found->list, state ? found->yes : found->no);
}
