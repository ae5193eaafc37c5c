/*
 * Makes a stored variant the brush that paints and keeps the lists, names, colours, tool and
 * recording in step with it. Requests by key, list index or script first fill the variant list for
 * a category, then reach set_brush_variant, which reads the variant before it changes anything and
 * hands it to take_brush. The settings in force live in the global `bdef`, while
 * CurrentBrushSelection holds the keys they belong to. Two flags here remember whether a cloning
 * brush waits for a source and whether a colour was chosen meanwhile.
 */
#include "Source/BrushLibrary/VariantSelection.h"
#include "Source/autopainting/StyleChoice.h"

#include "Platform/Basics/Text.h"
#include "Platform/Dialogs/Dialogs.h"
#include "Source/BrushLibrary/BrushCache.h"
#include "Source/BrushLibrary/BrushPaletteState.h"
#include "Source/BrushLibrary/BrushSelectors.h"
#include "Source/BrushLibrary/CategoryData.h"
#include "Source/BrushLibrary/CurrentBrush.h"
#include "Source/BrushLibrary/LibraryOpening.h"
#include "Source/BrushLibrary/TemporaryControls.h"
#include "Source/BrushLibrary/TrackerLists.h"
#include "Source/BrushLibrary/VariantFiles.h"
#include "Source/BrushLibrary/VariantTokens.h"
#include "Source/Colour/ColourState.h"
#include "Source/Colour/Mixer/MixerPad.h"
#include "Source/ContentLibraries/CapturedDab.h"
#include "Source/ContentLibraries/CloneSettings.h"
#include "Source/Core/ScopedValue.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/DocumentView/Tools/BrushSubstitution.h"
#include "Source/DocumentView/Tools/ToolCommands.h"
#include "Source/Framework/Controls/CategoryNames.h"
#include "Source/Palettes/PaletteMode.h"
#include "Source/Palettes/UpdateCategories.h"
#include "Source/PluginHost/PluginBrushes.h"
#include "Source/Program/ChangedSettings.h"
#include "Source/Scripting/Playback.h"
#include "Source/Scripting/Recording.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Shapes/ShapePanel.h"
#include "Source/Workspaces/WorkspaceElements.h"
#include "Source/brushcontrols/ColourVariability.h"

bool keep_current_variant = false;
bool keep_current_tool = false;

namespace {

// Tells the user when the plug-in is absent. is_variant_usable makes the same test silently, so
// that a search through a list raises no alerts.
bool can_be_used(const BrushDefinition& brush) {
    constexpr int16_t kPluginMissing = 566;
    if (!brush.plugin_brush_is_used() || plugin_brush_is_loaded(brush.identifier)) return true;
    stop_alert(kPluginMissing);
    return false;
}

// Fields not named here are zero. The sizes, opacity and spacing are set to 1 instead, and
// restore_current_variant falls back on this brush when the stored one can't be read.
BrushDefinition plainest_brush() {
    BrushDefinition brush{};
    brush.pen_type = PenMethod::FlatOverwrite;
    brush.profile = DabProfile::Linear;
    brush.radius = brush.min_radius_fraction = brush.radius_log = brush.thinness = 1;
    brush.opacity = brush.advance = brush.min_advance = brush.resat = 1;
    brush.damping = 0.3f;
    brush.ncubicintermediates = 3;
    return brush;
}

// The brush takes its colours from the clone source, and not because it is a brush that clones.
bool source_colors_chosen() {
    // The stored variant decides: cloning that is on in `bdef` but off in the file was turned on
    // by choice. If the file can't be opened the answer is no.
    if (!bdef.clone_sample) return false;
    const auto stored = open_base_variant_file(CurrentBrushSelection::keys());
    return stored && !stored->clone_sample;
}

// A brush that clones has the colour in hand until there is a picture to clone: nobody has chosen those of the pattern.
bool awaits_source = false;
// Cleared when a wait begins in await_source. It matters only to brush_has_source_of_page, which
// leaves a chosen colour alone.
bool has_colour = false; // chosen meanwhile

// Turns cloning off and starts the wait, answering true only if it did so, which lets
// brush_has_lost_source record a real change. Recorded variants, full playback and cloning chosen
// by the painter are left as they are.
bool await_source() {
    if (!bdef.clone_sample || variants_as_stored || full_playback || palette_mode_wants_source()) return false;
    if (source_colors_chosen()) return false;
    set_clone_sample(false);
    has_colour = false;
    return awaits_source = true;
}

void take_brush(const BrushDefinition& brush) {
    // This compares with the brush being replaced, so it has to come before the assignment.
    if (bdef.oil_dirty_mode && !brush.oil_dirty_mode) InvalidateMixerWells(); // its dirt goes with it
    bdef = brush;
    build_current_variant(true);
    // Painting from a source picture, every brush takes its colours from there, except in recorded strokes.
    if (!variants_as_stored && palette_mode_wants_source()) set_clone_sample(true);
    // A wait left by the brush before must not pass to this one; await_source starts a new one if
    // this brush needs it.
    awaits_source = false;
    if (!has_picture_to_clone()) await_source();
    UpdateBrushPropBar();
    changed_mask |= ChangedSetting::Brush;
}

void show_current_brush() {
    CVariantLabel::getInstance()->SetBrushDisplayName(PStr(CurrentBrushSelection::getCategoryDisplayName()));
    CVariantLabel::getInstance()->SetVariantDisplayName(PStr(CurrentBrushSelection::getVariantDisplayName()));
    for (const int16_t category :
         {UpdateCategory::CurrentBrush, UpdateCategory::CurrentVariant, UpdateCategory::VariantLabel})
        update_void_dispatcher(category, false);
}

// The workspace may hide a category from the list; by its key it can still be had.
bool is_hidden_category(const std::string& key) {
    // A key is hidden only if the list lacks it and the library still has variants under it; an
    // unknown key gives false.
    return CBrushSelector::getInstance()->GetIndexByKey(key) < 0 && !get_variants(brush_library_name, key).empty();
}

std::string shown_name(const std::string& key) {
    const CBrushSelector& categories = *CBrushSelector::getInstance();
    if (const int index = categories.GetIndexByKey(key); index >= 0) return categories.GetDisplayName(index);
    Str255 name = {};
    CCategoryNameLookupTable::getInstance()->getName(PStr(key), name);
    return std::string(TextOf(name));
}

// Names are looked for in the listed variants, then among those the user gave, and last the key
// itself serves.
std::string shown_name_of(const BrushKeys& brush) {
    const CVariantSelector& variants = *CVariantSelector::getInstance();
    if (const int index = variants.GetIndexByKey(brush.variant); index >= 0) return variants.GetDisplayName(index);
    return name_given_by_user("brushcategory", brush.variant, brush.category).value_or(brush.variant);
}

bool take_category(const std::string& key) {
    CBrushSelector& categories = *CBrushSelector::getInstance();
    // A hidden category passes although SelectByKey fails, so the list of categories may go on
    // marking another one. Nothing has been changed when this returns false for an unknown key.
    if (key.empty() || !(categories.SelectByKey(key) || is_hidden_category(key))) return false;
    CVariantSelector& variants = *CVariantSelector::getInstance();
    variants.ResetData(brush_library_name, key);
    // Otherwise the category becomes current together with a variant that can be used.
    if (!keep_current_variant && variants.GetCellCount() == 0) CurrentBrushSelection::setCategory(key, shown_name(key));
    return true;
}

// The workspace may hide variants, too.
bool take_hidden_variant(const std::string& key) {
    // This reads the category from the variant list, so take_category or a selection must have
    // filled that list first. False also means that the variant exists but couldn't be taken.
    const CVariantSelector& variants = *CVariantSelector::getInstance();
    return variants.GetIndexByKey(key) < 0 && test_variant_exists({brush_library_name, variants.category(), key}) &&
           set_brush_variant(key);
}

// A damaged variant must not bar the way into its category.
void take_selected_or_other_variant() {
    if (keep_current_variant) return; // the property bar goes on naming the brush that paints
    const CVariantSelector& variants = *CVariantSelector::getInstance();
    const int wanted = variants.GetSelectedIndex();
    // Others are tried only when the category is new; within the current one the brush in hand
    // simply stays. If index 2 fails, the search tries 0, 1, 3 and so on until one is taken.
    if (!set_brush_variant(wanted) && variants.category() != CurrentBrushSelection::getCategoryKey())
        for (int index = 0; index < variants.GetCellCount(); ++index)
            if (index != wanted && is_variant_usable(index) && set_brush_variant(index)) break;
    show_current_brush();
}

void say_missing(int16_t message, const std::string& category, const std::string& variant) {
    // The alert text finds these as ^1 category, ^2 library and ^3 variant; ^0 stays unset.
    ParamText(nullptr, PStr(category), PStr(brush_library_name), PStr(variant));
    stop_alert(message);
}

} // namespace

void brush_has_chosen_colour() {
    has_colour = true;
    if (bdef.clone_sample && !source_colors_chosen()) awaits_source = true; // the next one
}

bool brush_awaits_source() { return awaits_source; }

std::function<void()> keep_awaited_source() {
    // Both flags are copied now and written back when the function is called, since taking a brush
    // in between resets the wait.
    return [awaits = awaits_source, colour = has_colour] { awaits_source = awaits, has_colour = colour; };
}

void brush_has_lost_source() {
    if (await_source()) rec_short_parameter_change(parameter_clone_sample_check_box, false);
}

void brush_has_source() {
    // The order of the tests matters: during full playback the wait is left standing, while
    // otherwise it ends here even if cloning is already on.
    if (full_playback || !std::exchange(awaits_source, false) || bdef.clone_sample) return;
    set_clone_sample(true);
    rec_short_parameter_change(parameter_clone_sample_check_box, true);
}

void brush_has_source_of_page() {
    if (!has_colour) brush_has_source();
}

void goto_brush_by_key(const std::string& category) {
    if (!take_category(category)) return;
    take_selected_or_other_variant();
}

void goto_brush_by_key(const std::string& category, const std::string& variant) {
    if (!take_category(category) || take_hidden_variant(variant)) return;
    CVariantSelector& variants = *CVariantSelector::getInstance();
    // An unknown key falls back to the first variant. While keep_current_variant is set this only
    // marks the list, as take_selected_or_other_variant then returns at once.
    if (!variants.SelectByKey(variant)) variants.SelectByIndex(0);
    take_selected_or_other_variant();
}

bool set_brush_variant(int index) { return set_brush_variant(CVariantSelector::getInstance()->GetKey(index)); }

bool set_brush_variant(const std::string& key) {
    CVariantSelector& variants = *CVariantSelector::getInstance();
    if (keep_current_variant || key.empty()) return false;
    const BrushKeys keys{brush_library_name, variants.category(), key};
    // This has to run while CurrentBrushSelection and `bdef` still describe the old brush; further
    // down they belong to the new one.
    update_brush_cache();
    const auto brush = open_variant_as_left(keys);
    // All that can fail is behind us after this test, so a refusal leaves the painting brush
    // untouched. Only the mark in the list may need to go back.
    if (!brush || !can_be_used(*brush)) {
        // The list goes on showing the brush that paints.
        if (keys.category == CurrentBrushSelection::getCategoryKey())
            variants.SelectByKey(CurrentBrushSelection::getVariantKey());
        return false;
    }

    // Asked before the keys and `bdef` change, since the answer compares the two. It is needed at
    // the end, to tell when cloning of colours has ended with the old brush.
    const bool had_source_colors = source_colors_chosen();
    variants.SelectByKey(key);
    CurrentBrushSelection::setCategory(keys.category, shown_name(keys.category));
    CurrentBrushSelection::setVariant(key, shown_name_of(keys));
    save_category_data_file(keys);
    zap_penpic(); // it belongs to the brush before
    // The colours come next because take_kept_colours reads the flags of the new `bdef`, and
    // recording follows so that it sees the finished brush.
    take_brush(*brush);
    take_kept_colours();
    full_playback ? lend_brush() : brush_is_taken(); // a tool that a script takes may bring its brush
    rec_current_variant_complete();
    auto_painting_follows_brush();
    update_brush_datasources();
    show_current_brush();
    if (!keep_current_tool && !cloner_keeps_tool()) set_tool(ToolNumber::Brush);
    if (had_source_colors && !bdef.clone_sample) tell_color_source();
    return true;
}

bool is_variant_usable(int index) {
    const CVariantSelector& variants = *CVariantSelector::getInstance();
    const auto brush = open_base_variant_file({brush_library_name, variants.category(), variants.GetKey(index)});
    return brush && (!brush->plugin_brush_is_used() || plugin_brush_is_loaded(brush->identifier));
}

// Lets a brush bring its saved colours and gives the painter's back afterwards. With red in hand,
// a brush that keeps blue sets red aside and shows blue; the next brush without colours finds blue
// unchanged and returns red. Had the painter picked green meanwhile, green would differ from what
// was brought and would stay.
void take_kept_colours() {
    using Colours = std::pair<uint32_t, uint32_t>; // the current one and the background
    static std::optional<Colours> brought;         // by the brush before, which takes them away again
    static Colours aside;
    if (variants_as_stored || colours_are_lent || full_playback) return;
    const Colours in_hand{fore_rgb_color, back_rgb_color};
    Colours wanted = in_hand == brought ? aside : in_hand;
    brought.reset();
    if (bdef.pen_control_flags & PenControlFlag::SaveColors) {
        // After two such brushes in a row, `wanted` is still the painter's colour here, so `aside`
        // never takes the first brush's colour for his.
        aside = wanted;
        wanted = *(brought = {bdef.foreground_color, bdef.background_color});
    }
    if (wanted == in_hand) return;
    const ScopedValue lent(colours_are_lent, true); // they are not for what is selected
    set_fg_bg_colors(wanted.first, wanted.second);
}

void set_brush_variant_notify(int index) {
    if (set_brush_variant(index)) AddCurrentBrushToRecent();
    // The drawer closes even if the variant couldn't be taken.
    drawerStateDS = false;
}

void list_current_category() {
    const BrushKeys current = CurrentBrushSelection::keys();
    if (CVariantSelector::getInstance()->category() == current.category) return;
    // With this set, the call below fills and marks the list without taking the variant, so
    // changes made to the brush in hand survive. It also skips the display, which is why that is
    // refreshed here.
    const ScopedValue listing(keep_current_variant, true);
    goto_brush_by_key(current.category, current.variant);
    show_current_brush();
}

void name_current_brush(const std::string& category, const std::string& variant, const std::string& name) {
    // The cache is brought up to date before the names change, or the settings in hand would be
    // filed under the new ones.
    update_brush_cache();
    CurrentBrushSelection::setCategory(category, shown_name(category));
    CurrentBrushSelection::setVariant(variant, name);
    show_current_brush();
}

// Replaces the settings only: keys, captured dab, tool and colours in hand are not chosen anew as
// in set_brush_variant.
void set_current_brush(const BrushDefinition& brush) {
    if (!can_be_used(brush)) return;
    take_brush(brush);
    rec_current_variant_complete();
    update_brush_datasources();
}

bool select_category(const std::string& category, bool alert) {
    constexpr int16_t kNoCategory = 199;
    CBrushSelector& categories = *CBrushSelector::getInstance();
    // goto_brush_by_key answers nothing, so a hidden category counts as found even when none of
    // its variants could be taken.
    if (is_hidden_category(category)) return goto_brush_by_key(category), true;
    const bool found = categories.SelectByKey(category);
    if (!found && alert) say_missing(kNoCategory, category, {});
    if (!found) categories.SelectByIndex(1);
    categories.OnSelectionChanged();
    return found;
}

bool select_variant(const std::string& category, const std::string& variant, bool alert) {
    constexpr int16_t kNoVariant = 344;
    if (take_hidden_variant(variant)) return true;
    CVariantSelector& variants = *CVariantSelector::getInstance();
    // An empty key asks for no particular variant and counts as found, leaving whatever the list
    // has marked. The selection is acted on below in either case.
    const bool found = variant.empty() || variants.SelectByKey(variant);
    if (!found && alert) say_missing(kNoVariant, category, variant);
    variants.OnSelectionChanged();
    return found;
}

bool address_variant(const std::string& library, const std::string& category, const std::string& variant, bool alert) {
    if (!select_library(library, alert)) return false;
    // The variant is looked for even after a missing category, in the one that replaced it. If it
    // is found there, the answer is true; with an empty variant the missing category makes it
    // false.
    const bool has_category = select_category(category, alert);
    // Without a variant to look for, only the category can be missing.
    return select_variant(category, variant, alert) && (has_category || !variant.empty());
}

void restore_current_variant() {
    if (keep_current_variant || CurrentBrushSelection::getVariantKey().empty()) return;
    zap_penpic();
    // The base file is read here, where set_brush_variant uses open_variant_as_left, so this gives
    // the settings without later changes.
    if (const auto brush = open_base_variant_file(CurrentBrushSelection::keys())) {
        take_brush(*brush);
        take_kept_colours();
    } else {
        bdef = plainest_brush();
    }
}
