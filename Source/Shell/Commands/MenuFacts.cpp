/*
 * Answers numbered yes/no questions about the front document, its selection, layers and masks, and
 * the state of the program, then turns some answers into menu wording. get_update_cat_value is the
 * way in: it reads canvas::main_buffer and hands the number to one helper for selections,
 * documents, layer masks or the program. Its number lists must match the cases of those helpers,
 * because a number in no list ends in program_fact. Answers are worked out again on each call.
 * menu_category_text starts from the same answers, or from a function in its own table row, and
 * picks one of two strings.
 */
#include "Source/Shell/Commands/MenuFacts.h"

#include "Platform/Basics/Resources.h"
#include "Source/BrushLibrary/BrushBuild.h"
#include "Source/BrushLibrary/CurrentBrush.h"
#include "Source/CanvasOps/Layers/LayerAttributes.h"
#include "Source/CanvasOps/Layers/LayerWalk.h"
#include "Source/Colour/ColourSetPalette.h"
#include "Source/Colour/ColourState.h"
#include "Source/ContentLibraries/CloneSettings.h"
#include "Source/ContentLibraries/Weaving.h"
#include "Source/Document/ClipboardCommands.h"
#include "Source/Document/Collapse.h"
#include "Source/Document/LayerTree.h"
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
#include "Source/PluginHost/PluginLayers.h"
#include "Source/Scripting/Controls.h"
#include "Source/Scripting/ListEditor.h"
#include "Source/Selections/Masks/LayerMasks.h"
#include "Source/Selections/SelectionState.h"
#include "Source/Shapes/ShapeCommands.h"
#include "Source/Shapes/ShapePanel.h"
#include "Source/Shell/MenuBar.h"
#include "Source/Shell/Preferences.h"
#include "Source/Shell/WindowObjects.h"
#include "Source/Text/TextLayer.h"
#include "Source/WetMedia/DigitalWet.h"
#include "Source/strokes/StrokeDriver.h"
#include "Source/strokes/StrokeLibrary.h"

#include <algorithm>

namespace {

// The third answer is nonzero, so code that tests an answer as a plain condition takes "does not
// apply" for yes. Compare with kDoesNotApply first, as menu_category_text does.
constexpr int kNo = 0;
constexpr int kYes = 1;
constexpr int kDoesNotApply = 2;

bool one_of(int16_t kind, std::initializer_list<int16_t> kinds) {
    return std::ranges::find(kinds, kind) != kinds.end();
}

// Image, watercolour and liquid ink layers hold pixels of their own.
bool has_pixels(const cruiser* item) {
    // A null item gives no, so callers may pass the current layer unchecked.
    return item && one_of(item->kind, {CruiserKind::Layer, CruiserKind::WaterColor, CruiserKind::LiquidInk});
}

// The kind is tested before the cast, since only an item of kind Layer may be treated as a layer
// object.
bool is_reference(const cruiser* item) {
    return item && item->kind == CruiserKind::Layer && static_cast<const layer*>(item)->is_reference();
}

// Method 2 rules a blur out whatever its amplitude, and a shadow counts only when its own method
// is not 0. With blur method 2, amplitude 5 and shadow method 0 the answer is no; with blur method
// 1 and amplitude 5 it is yes.
bool text_is_blurred(const CText& text) {
    return (text.GetBlurMethod() != 2 && text.GetBlurAmplitude() > 0) ||
           (text.GetShadowMethod() != 0 && text.GetShadowBlurMethod() != 2 && text.GetShadowBlurAmplitude() > 0);
}

// What is selected in a document, and what its current layer is.
struct Selected {
    canvas* doc;
    // Null when there is no floating selection, even if the document has a current layer. A
    // non-null item therefore also proves that doc is not null.
    cruiser* item;
    bool is_rect = false;
    bool selection;
    // Filled in only when item is set, so the two methods below test item before they read the
    // counts.
    selection_stats stats;

    // doc may be null, and is_floating and is_selection are then asked about null. is_selection
    // gives two results at once: whether there is a selection, and through the pointer whether it
    // is a rectangle.
    explicit Selected(canvas* doc) : doc(doc), item(is_floating(doc) ? doc->current_layer : nullptr) {
        selection = is_selection(doc, &is_rect);
        if (item) stats = floating_selection_stats(doc);
    }
    // Texts are not looked at, so one picture selected together with a text still counts as one
    // picture.
    bool one_picture() const {
        return item && stats.pictures == 1 && !stats.groups && !stats.shapes && !stats.has_plugin_layers;
    }
    // Either the four counts add up to more than one, or the count of selected items does. One
    // group and one text give 2, which is enough; a lone group gives 1, and then stats.selected
    // decides.
    bool several() const {
        return item && (stats.pictures + stats.groups + stats.shapes + stats.texts > 1 || stats.selected > 1);
    }
};

// Unlike document_fact this is also called without a document, so the cases that read doc directly
// test it or item first. The snapshot in now is taken once and shared by whichever case runs.
int selection_fact(int16_t category, canvas* doc) {
    const Selected now(doc);
    const selection_stats& stats = now.stats;
    cruiser* item = now.item;
    // The argument is worked out before the lambda looks at item, so it must be harmless without a
    // layer. That is why case 43 repeats the item test inside its argument.
    const auto with_layer = [&](bool answer) { return item ? int{answer} : kDoesNotApply; };
    // Already false without a layer, so the cases that test plugin can cast item to cruiser_plugin
    // with no null test of their own.
    const bool plugin = item && item->kind == CruiserKind::Plugin;
    switch (category) {
    case 4:
        return with_layer(stats.all_writable);
    case 5:
        return with_layer(GetAllLayersUnlocked());
    case 16:
        return now.selection;
    case 17:
        return now.several();
    case 18:
        // The opposite of 21: with a selection exactly one of the two is yes, and without one both
        // do not apply.
        return now.selection ? int{now.is_rect} : kDoesNotApply;
    case 21:
        return now.selection ? int{!now.is_rect} : kDoesNotApply;
    case 23:
        return now.selection && (!item || now.one_picture());
    case 27:
        return now.selection || item;
    case 28:
        // Three outcomes: no selection is a plain no, a selection with a layer depends on
        // one_picture, and a selection without a layer does not apply. 23 differs in the last
        // case, where it says yes.
        return !now.selection ? kNo : item ? int{now.one_picture()} : kDoesNotApply;
    case 29: {
        if (!item || item->kind != CruiserKind::Layer) return kNo;
        // Looks for an image layer that sits inside another image layer. Null or the document
        // itself as the enclosing group means no, and so does an ordinary group.
        const cruiser_group* group = find_tightest_enclosing_group(doc, item);
        return group && group != doc && group->kind == CruiserKind::Layer;
    }
    case 30:
        // An item of kind Layer is also a group with a list of children, which is what makes this
        // cast valid.
        return item && item->kind == CruiserKind::Layer && !emptyqueue(&static_cast<cruiser_group*>(item)->children);
    case 32:
        return item != nullptr;
    case 33:
        return with_layer(stats.groups > 0);
    case 34:
        return with_layer(stats.shapes_only || stats.pictures_only || stats.plugin_layers_only);
    case 36:
        // Without a layer this is no rather than "does not apply". A layer that is not a plugin
        // passes at once; a plugin layer passes only while bit 8 of its flags is clear.
        return item && (!plugin || !(static_cast<cruiser_plugin*>(item)->plugin_flags & 8));
    case 37:
        return is_reference(item);
    case 38:
        return with_layer(plugin);
    case 40:
        // Only an image layer that is not a reference answers no; the other kinds answer yes.
        return !item ? kDoesNotApply : item->kind != CruiserKind::Layer || is_reference(item);
    case 41:
        return plugin ? int{(static_cast<cruiser_plugin*>(item)->plugin_flags & 1) != 0} : kDoesNotApply;
    case 42:
        // The question has a meaning only while the current plugin floater needs a selection, and
        // then a layer will do in place of one.
        return cur_pfloater_needs_selection() ? int{now.selection || item} : kDoesNotApply;
    case 43:
        return with_layer(item && (one_of(item->kind, {CruiserKind::LiquidInk, CruiserKind::Shape}) ||
                                   (plugin && get_current_pfloater() != -1)));
    case 46:
        return doc ? int{stats.has_shapes} : kDoesNotApply;
    case 47:
        // The order of the tests matters. No layer or one picture ends here with 2. Otherwise
        // shapes or groups give yes only if nothing but shapes is selected. What is left gives 2
        // with plugin layers and 0 without, so two plain pictures give 0.
        if (!item || now.one_picture()) return kDoesNotApply;
        if (stats.has_shapes || stats.groups) return stats.shapes_only;
        return stats.has_plugin_layers ? kDoesNotApply : kNo;
    case 117:
        // The exact opposite of 20 while a document is open. Without one both give 2.
        return doc ? int{emptyqueue(&doc->friskets) || !are_rendered_friskets(doc)} : kDoesNotApply;
    case 118:
        return !stats.has_open_group;
    case 167:
        // Any one of three sources is enough: the layer's own pixels, its layer mask, or a user
        // mask of the document.
        return doc ? int{has_pixels(item) || (item && item->layer_mask) || !emptyqueue(&doc->user_masks)}
                   : kDoesNotApply;
    default:
        return kDoesNotApply;
    }
}

// The newest step changed pixels in a way that can be mixed with what was there before.
bool can_fade(const canvas& doc) {
    // Needs a nonempty undo queue: the lists are circular, so the next entry of an empty one is
    // the list head, which is no undo step. Case 100 tests for that before calling.
    const auto& step = *static_cast<const undo_stack_entry*>(doc.undo_queue.next);
    if (step.kind != kUndoPixels || step.mask_only || step.mask) return false;
    const cruiser* item = doc.current_layer;
    if (item && one_of(item->kind, {CruiserKind::Plugin, CruiserKind::WaterColor, CruiserKind::LiquidInk}))
        return false;
    // The size test below matters only for a layer step with a target that is not a stroke. The
    // others that got this far can be faded.
    if (!step.layer_step || step.stroke_step || !step.target) return true;
    // Index 0 is the height and index 1 the width. Saved sizes 600 and 800 match a target 600 high
    // and 800 wide, but not one 800 high and 600 wide.
    return step.saved_size[0] == step.target->height && step.saved_size[1] == step.target->width;
}

// No group among the selected top-level items that must stay one, and no watercolour layer.
bool top_level_can_collapse(canvas& doc) {
    // The list is circular with its head inside the document, so reaching the head again ends the
    // walk. With no items, or none selected, the answer is yes. Children of groups are not
    // visited.
    for (queue* q = doc.children.next; q != &doc.children; q = q->next) {
        auto* item = static_cast<cruiser*>(q);
        if (!item->selected) continue;
        if (item->kind == CruiserKind::WaterColor) return false;
        if (item->kind == CruiserKind::Group && !collapsable_group(static_cast<cruiser_group*>(item))) return false;
    }
    return true;
}

// Asks the current layer if it is an image layer, otherwise the canvas, which is a picture too. A
// picture without a digital_wet object has nothing wet.
bool has_wet_paint(canvas& doc) {
    const picture* target = &doc;
    if (doc.current_layer && doc.current_layer->kind == CruiserKind::Layer)
        target = static_cast<picture*>(doc.current_layer);
    return target->digital_wet && !target->digital_wet->AllDry();
}

// Takes a reference because get_update_cat_value sends the case of no document to
// without_document. A number added here needs a place in the list there, and in without_document
// if it should be no rather than 2.
int document_fact(int16_t category, canvas& doc) {
    const cruiser* item = doc.current_layer;
    const mask_entry* mask = doc.get_selected_mask();
    // As with with_layer, the argument is worked out first, so each use has to test mask itself
    // before reading its kind.
    const auto mask_is = [&](bool answer) { return mask ? int{answer} : kDoesNotApply; };
    switch (category) {
    case 6:
        return doc.dirty;
    case 7:
        return doc.frame_stack != nullptr;
    // The same value for both, yet they differ without a document: 8 is then no, while 105 does
    // not apply.
    case 8:
    case 105:
        return doc.wrap_on;
    case 9:
        return doc.save_state != 0;
    case 10:
        return doc.impasto_shown;
    case 19:
        return doc.marquee_traced;
    case 20:
        return !emptyqueue(&doc.friskets) && are_rendered_friskets(&doc);
    case 22:
        return can_reselect();
    case 24:
        return !emptyqueue(&doc.user_masks);
    case 25:
        return mask_is(mask && mask->kind != MaskKind::Image);
    case 26:
        return mask_is(mask && mask->kind == MaskKind::Transparency);
    case 175:
        return mask_is(mask && mask->kind == MaskKind::LayerMask);
    case 31:
        return !emptyqueue(&doc.children);
    case 39:
        return item && item->kind == CruiserKind::Text;
    case 78:
        return item && item->kind == CruiserKind::WaterColor;
    case 79:
        return has_wet_paint(doc);
    case 81:
        return doc.depth_plane.valid();
    case 85:
        return doc.rulers != nullptr;
    case 86:
        return doc.rulers && doc.rulers->snap;
    case 87:
        return doc.rulers && doc.rulers->shown;
    case 88:
        return doc.guides != nullptr;
    case 89:
        return doc.guides && doc.guides->snapping;
    case 90:
        return doc.guides && doc.guides->shown;
    case 91:
    case 92:
        // Both numbers tell only whether a grid is traced. Which kind of grid it is matters just
        // for the wording, through shows_grid.
        return grid_tracing;
    case 93:
        return grid_snapping;
    case 95:
        return display_annotations;
    case 99:
        return !emptyqueue(&doc.undo_queue);
    case 100:
        // The empty test protects can_fade, which reads the first entry without looking.
        return emptyqueue(&doc.undo_queue) ? kDoesNotApply : int{can_fade(doc)};
    case 101:
        return !emptyqueue(&doc.redo_queue);
    case 106: {
        // Stays null for another kind of layer and for a text layer without a text object; both
        // then count as "does not apply".
        const auto* text =
            item && item->kind == CruiserKind::Text ? static_cast<const text_cruiser*>(item)->text : nullptr;
        return text ? int{text_is_blurred(*text)} : kDoesNotApply;
    }
    case 116:
        return top_level_can_collapse(doc);
    case 177: {
        const int16_t count = count_selected_floaters(&doc);
        // Two selected items are enough whatever they are. A single one counts only if the current
        // layer is a group, so one selected picture gives no.
        return count > 1 || (count == 1 && item && item->kind == CruiserKind::Group);
    }
    default:
        return kDoesNotApply;
    }
}

// 171 to 173 are phrased as reasons against, to suit their D entries in the registrations: yes
// means the command has nothing to work on. That is why a missing layer or document gives yes
// there.
int layer_mask_fact(int16_t category, const canvas* doc) {
    const cruiser* item = doc ? doc->current_layer : nullptr;
    const bool has_mask = item && item->layer_mask;
    switch (category) {
    case 171:
        return !item || has_mask || one_of(item->kind, {CruiserKind::Group, CruiserKind::Plugin});
    case 172:
        // Stricter than 171: any kind but Layer is refused here, where 171 refuses only groups and
        // plugin layers.
        return !item || has_mask || item->kind != CruiserKind::Layer;
    case 173:
        return !has_mask;
    default:
        // Reached for 174 alone, since the caller passes 171 to 174. It never gives 0; whether the
        // mask is enabled is told by the row for 174 in state_texts.
        return has_mask ? kYes : kDoesNotApply; // 174
    }
}

// What the facts about a document are without one.
int without_document(int16_t category) {
    // Called for the numbers that otherwise go to document_fact. Those listed become a plain no,
    // and the rest do not apply: 85 gives 0, 99 gives 2.
    return one_of(category, {6, 8, 9, 10, 19, 85, 86, 87, 88, 89, 90, 91, 92, 93}) ? kNo : kDoesNotApply;
}

// Takes every number the other helpers do not claim. These facts can be asked without a document,
// so area may be null and is tested before use.
int program_fact(int16_t category) {
    const UmbrEditArea* area = UmbrEditArea::GetCurrent();
    switch (category) {
    case 0:
    case 12:
    case 96:
        return kYes;
    // Constant answers. An E entry on 0 holds at all times, and a D entry on 13 never disables.
    case 13:
    case 14:
    case 15:
        return kNo;
    case 3:
        return !IsLayerLocked();
    case 11:
        return can_use_tracing_paper(nullptr) && clone_tracing;
    case 84:
        // The same test as 11, but without a document this one gives 2 where 11 still gives yes or
        // no.
        return canvas::main_buffer ? int{can_use_tracing_paper(nullptr) && clone_tracing} : kDoesNotApply;
    case 44:
        return display_item_marquee;
    case 54:
        return display_shape_marquee;
    case 48:
        return convert_shapes_to_selections_legal();
    case 49:
        return join_legal();
    case 50:
        return area ? int{average_legal(area)} : kDoesNotApply;
    case 51:
        // Here 0 is the result that counts as yes, unlike the neighbouring tests, so it cannot be
        // passed on as it comes.
        return area ? int{tween_legal(area) == 0} : kDoesNotApply;
    case 52:
        return area ? int{make_compound_legal(area)} : kDoesNotApply;
    case 53:
        return area ? int{release_compound_legal(area)} : kDoesNotApply;
    case 55:
        return script_is_shown();
    case 56:
        return script_is_selected();
    case 57:
        return script_list_has_scrap();
    case 58:
        return full_recording;
    case 59:
        return palette_visibility(PaletteNumber::Tools);
    case 60:
        return palette_visibility(PaletteNumber::Brushes);
    case 61:
        return palette_visibility(PaletteNumber::Controls);
    case 62:
        // The whole masked field is compared in 62, 63 and 64, not single bits, so at most one of
        // the three is yes.
        return (prefs.flags & prefs_record::kColourLayout) == 0;
    case 63:
        return (prefs.flags & prefs_record::kColourLayout) == 0x20;
    case 64:
        return (prefs.flags & prefs_record::kColourLayout) == 0x40;
    case 65:
        return colorset_visibility();
    case 66:
        return color_set_locked;
    case 67:
        return !palettes_hidden;
    case 68:
        return !pdef_modified();
    case 69:
        return prefs.auto_build_brush;
    case 72:
        return brush_can_paint_by_itself() || brush_uses_clone_color();
    case 74:
        return plugin_brush_has_options();
    case 75:
        return brush_is_computed();
    case 76:
        return get_current_pfloater() != -1;
    case 77:
        return scrap_cruiser || private_scrap_handle;
    case 82:
        return nstroke != 0 && !stroke_record;
    case 83:
        return stroke_playback;
    case 94:
        return area && area->isFullScreenMode();
    case 97:
        return weaving_changed;
    case 98:
        return true; // colour management is there
    case 102:
        return get_report_rgb();
    case 103:
        return brush_uses_clone_color();
    case 104:
        return use_stroke_data;
    case 107:
        return area ? int{is_brush_lab_window(area->GetWindow())} : kDoesNotApply;
    case 115:
        return doing_frame_stack() ? int{frames_start_empty()} : kDoesNotApply;
    case 119:
    case 120:
    case 121:
        // Turns three numbers into one comparison: mode 0 matches 119, 1 matches 120 and 2 matches
        // 121. The order of the modes and of the categories must stay in step; 122 and 123 work
        // the same way.
        return InfoPal_GetRGBMode() == category - 119;
    case 122:
    case 123:
        return InfoPal_GetPreviewMode() == category - 122;
    case 168:
        return get_color_info_hsv();
    case 169:
        return colorset_grid_shown();
    case 170:
        return colorset_name_shown();
    case 178:
        return has_brush_look();
    default:
        return kDoesNotApply; // told by their owners alone
    }
}

// An entry of a string list for each of the two answers.
struct StateText {
    int16_t category;
    int16_t list, yes, no;
    // Null means get_update_cat_value is asked. The functions take no arguments and so read the
    // globals themselves, and they may return kDoesNotApply to leave the text as it is.
    int (*state)() = nullptr; // when the category's own value does not tell
};

// Null both without a document and without a current layer, so the table rows need a single test.
cruiser* current_layer() { return canvas::main_buffer ? canvas::main_buffer->current_layer : nullptr; }

// With the grid off both kinds say no; with it on exactly one says yes.
bool shows_grid(bool perspective) { return grid_tracing && global_grid_definition.perspective == perspective; }

// Used in place of fact 47, which can be 2 and would then leave the text alone. This gives only
// yes or no, so the text is written each time.
int set_shape_attributes() {
    if (!is_floating(canvas::main_buffer)) return kNo;
    const selection_stats stats = floating_selection_stats(canvas::main_buffer);
    return stats.has_shapes && stats.shapes_only;
}

// Each row holds a category, a string list, and the entries for yes and no. For {10, 800, 6, 5} a
// value of 1 takes entry 6 of list 800 and 0 takes entry 5. The first row with a category wins, so
// give each one row. 102 and 168 share entries 15 and 16, and 102 reverses its state to fit them.
// The last two rows are not categories and need their own functions.
constexpr StateText state_texts[] = {
    {10, 800, 6, 5},
    {MenuFact::TracingPaperShown, 800, 4, 3},
    {19, 400, 12, 13, [] { return int{!canvas::main_buffer || canvas::main_buffer->marquee_traced}; }},
    {35, 400, 44, 43,
     [] { return current_layer() ? int{(current_layer()->flags & kCruiserLocked) != 0} : kDoesNotApply; }},
    {44, 400, 18, 17},
    {47, 1, 554, 553, set_shape_attributes},
    {54, 400, 134, 133},
    {58, 1, 338, 337},
    {59, 400, 46, 45},
    {60, 400, 48, 47},
    {61, 400, 54, 53},
    {65, 400, 56, 55},
    {67, 1, 193, 194, [] { return int{PaletteModeVisibilityHandler::instance().isVisible()}; }},
    {87, 1, 482, 481},
    {90, 1, 484, 483},
    {91, 1, 497, 496, [] { return int{shows_grid(false)}; }},
    {92, 1, 497, 496, [] { return int{shows_grid(true)}; }},
    {95, 1, 499, 498, [] { return int{display_annotations}; }},
    {102, 400, 15, 16, [] { return int{!get_report_rgb()}; }},
    {168, 400, 15, 16},
    {174, 400, 209, 210,
     [] {
         const cruiser* item = current_layer();
         return item && item->layer_mask ? int{item->layer_mask->enabled} : kDoesNotApply;
     }},
    {kGoldenSectionText, 171, 2, 3, [] { return int{canvas::main_buffer && canvas::main_buffer->golden_grid.on}; }},
    {kLayoutGridText, 171, 5, 6, [] { return int{canvas::main_buffer && canvas::main_buffer->layout_grid.on}; }},
};

} // namespace

// The value 2 has to survive the narrowing casts, so the helpers return int and not bool.
int16_t get_update_cat_value(int16_t category) {
    canvas* doc = canvas::main_buffer;
    if (category == MenuFact::DocumentOpen) return doc != nullptr;
    if (category >= 171 && category <= 174) return static_cast<int16_t>(layer_mask_fact(category, doc));
    if (one_of(category, {4,  5,  16, 17, 18, 21, 23, 27, 28, 29, 30,  32,  33,
                          34, 36, 37, 38, 40, 41, 42, 43, 46, 47, 117, 118, 167}))
        return static_cast<int16_t>(selection_fact(category, doc));
    if (one_of(category, {6,  7,  8,  9,  10, 19, 20, 22, 24, 25, 26,  31,  39,  78,  79,  81,  85,
                          86, 87, 88, 89, 90, 91, 92, 93, 95, 99, 100, 101, 105, 106, 116, 175, 177}))
        return static_cast<int16_t>(doc ? document_fact(category, *doc) : without_document(category));
    return static_cast<int16_t>(program_fact(category));
}

void menu_category_text(int16_t category, unsigned char* text) {
    // Comes before the table search, so a row in state_texts for a number from FirstPanel to
    // LastPanel would not be used.
    if (category >= MenuFact::FirstPanel && category <= MenuFact::LastPanel) {
        reset_show_hide_score_card(category, text);
        return;
    }
    const auto found = std::ranges::find(state_texts, category, &StateText::category);
    if (found == std::end(state_texts)) return;
    const int state = found->state ? found->state() : get_update_cat_value(category);
    // Tested before state is used as a condition, since 2 would otherwise pick the yes string.
    if (state != kDoesNotApply) GetIndString(text, found->list, state ? found->yes : found->no);
}
