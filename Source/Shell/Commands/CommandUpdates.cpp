/*
 * Decides for each menu item whether it can be chosen, what it is called, whether it is checked,
 * and which help text tells the user why it is grey. update_item_by_rule starts from the plain
 * state of CMDGenericUpdate, looks up the rule by name and applies its facts, mark and text, and
 * last its function, which can overrule the others. Facts are numbers whose present value comes
 * from get_update_cat_value: 0 for no, 1 for yes, 2 when the question does not apply.
 * reason_against_function judges functions outside the table by the same facts and reasons.
 */
#include "Source/Shell/Commands/CommandUpdates.h"

#include "Platform/Basics/Text.h"
#include "Platform/Windows/Help.h"
#include "Source/BrushLibrary/ContentPaths.h"
#include "Source/BrushLibrary/TrackerLists.h"
#include "Source/CanvasOps/Layers/LayerWalk.h"
#include "Source/Colour/ColourSetPalette.h"
#include "Source/Colour/Mixer/MixerPad.h"
#include "Source/ContentLibraries/CloneSettings.h"
#include "Source/ContentLibraries/Nozzles.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Document/EngineViews.h"
#include "Source/Document/LayerTree.h"
#include "Source/Document/SystemClipboard.h"
#include "Source/Document/Undo/UndoPool.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/DocumentView/Tools/ToolCommands.h"
#include "Source/FileIO/Frames/FrameStack.h"
#include "Source/Palettes/Lists/ListBuddies.h"
#include "Source/Palettes/Lists/Thumbnails.h"
#include "Source/Palettes/PaletteLayout.h"
#include "Source/Palettes/ScoreCardPalettes.h"
#include "Source/Selections/FloatingSelection.h"
#include "Source/Selections/Masks/LayerMasks.h"
#include "Source/Selections/SelectionTools.h"
#include "Source/Shell/Commands/LastEffect.h"
#include "Source/Shell/Commands/MenuFacts.h"
#include "Source/Shell/Commands/MenuRegistrations.h"
#include "Source/Shell/Commands/Shortcuts.h"
#include "Source/Shell/MenuBar.h"
#include "Source/Shell/WindowObjects.h"
#include "Source/VuvudAzo/BLMenus.h"
#include "Source/strokes/SavedStrokes.h"

#include <algorithm>
#include <charconv>
#include <optional>
#include <unordered_map>

namespace {

constexpr bool kInDialogs = true; // the rule holds while a modal dialog is up too
constexpr int16_t kNone = -1;

// One row of the table below. A field that is left out changes nothing: without facts the item
// keeps the state that CMDGenericUpdate gave it, and without mark or text its check mark and title
// stay.
struct ItemRule {
    std::string_view name;
    // Facts by number (see MenuFacts.h), all of which must allow the command: "7" it is so, or does not apply now; "=7"
    // it is so; "!7" it is not so; "~7" it is not so, or does not apply. Without any, the command can always be chosen.
    // What the user reads about a fact that forbids it stands in list 1811 of Resources/Menus.xml.
    std::string_view facts;
    // Without this the rule is passed over while a modal dialog is up, and the item stays grey, as
    // CMDGenericUpdate leaves it.
    bool in_dialogs = false;
    int16_t mark = kNone; // the fact that is the item's check mark
    int16_t text = kNone; // the fact that the item's text follows
    // Runs after facts, mark and text, so what it sets is what the user sees.
    void (*more)(const CMDUpdateParams&, MenuRef) = nullptr;
};

// Entries of the list of reasons that belong to no fact.
enum : int16_t {
    // The numbers run on from 401 and are places in the list of reasons, so a new entry belongs at
    // the end; one put in between would shift the texts of those after it. Lower places are taken
    // by the facts themselves, and by the facts plus 200.
    kIsShipped = 401,
    kNoSavedStroke,
    kIsWet,
    kNoNozzleFile,
    kTakesAGroup,
    kLeftFrame,
    kTextIsCopied,
    kOldestStep,
    kSourceHasOtherSize,
    kOnlyFramesSaved,
    kNoSavedLayout,
    kHasHandles,
    kInNoGroup,
    kIsDeleted,
    kIsTurnedWhole,
    kPieceFloats,
    kGroupHasNoMask
};

std::string reason(int16_t entry) {
    constexpr int16_t kReasons = 1811;
    return UTF8FromMacRoman(IndexedString(kReasons, entry));
}

// What the user can do about a fact that is missing, or in the way.
std::string reason_of(int16_t fact, bool missing) {
    constexpr int16_t kInTheWay = 200;
    // These facts don't depend on a document, so their own reasons still make sense when none is
    // open.
    constexpr int16_t kOfProgram[] = {
        MenuFact::ScriptShown, MenuFact::ScriptItemSelected, MenuFact::ScriptItemsCopied, MenuFact::ColorSetLocked,
        MenuFact::Clipboard,   MenuFact::StrokeRecorded,     MenuFact::BrushLook,         MenuFact::WeaveChanged};
    // Without a document, what the user needs first is a document, whatever the rule asked for.
    // Both assignments belong to the condition: the open document is then the missing fact, even
    // if the rule had complained of something in the way.
    if (!canvas::main_buffer && !std::ranges::count(kOfProgram, fact)) fact = MenuFact::DocumentOpen, missing = true;
    // A mask was chosen beside its layer's picture, where that can be chosen again.
    if (fact == MenuFact::ChannelCurrent && !missing && get_update_cat_value(MenuFact::LayerMaskCurrent) == 1)
        fact = MenuFact::LayerMaskCurrent;
    // The list holds two texts for a fact. Fact 17 reads entry 17 when it is missing, and entry
    // 217 when it is in the way.
    return reason(static_cast<int16_t>(missing ? fact : fact + kInTheWay));
}

// Sets state and help together, so the last call of an update decides both, and an item that is
// switched on loses the reason from an earlier time. Functions that run after the facts can
// therefore call it once more just to give a closer reason.
void enable(const CMDUpdateParams& params, MenuRef menu, bool on, const std::string& why_not = {}) {
    on ? EnableMenuItem(menu, params.menuItem) : DisableMenuItem(menu, params.menuItem);
    SetMenuItemHelp(menu, params.menuItem, on ? "" : why_not);
}

// Mode and wanted value are template arguments, so that each pair becomes a plain function that
// fits ItemRule::more. The mark is set or taken away each time, which keeps one item of a group
// checked as the mode changes.
template <int (*mode)(), int wanted>
void mark_mode(const CMDUpdateParams& params, MenuRef menu) {
    CheckMenuItem(menu, params.menuItem, mode() == wanted);
}
template <int16_t card>
void mark_card(const CMDUpdateParams& params, MenuRef menu) {
    CheckMenuItem(menu, params.menuItem, is_score_card_open(card));
}
// These wrappers give the modes the one form that mark_mode takes, a function without arguments
// that returns an int. A truth value arrives as 0 or 1, which is why such modes are compared with
// 1.
int layer_thumbnails() { return layer_thumbnail_mode(); }
int mask_thumbnails() { return mask_thumbnail_mode(); }
int selections_shown() { return selection_list_mode(); }
int images_shown() { return image_list_mode(); }
int tracker_shown() { return BLTrackerBuddy::get_list_mode(); }
int pad_background() { return brush_creator_background(); }
void mark_pad_picture(const CMDUpdateParams& params, MenuRef menu) {
    CheckMenuItem(menu, params.menuItem, params.menuItem == brush_creator_background_item());
}
int loads_from_mixer() { return CColorMixCanvas::IsMixerBrushLoading(); }
int order_of_colours() { return global_sorttype; }
int mixes_pigments() { return CColorMixCanvas::IsSubtractiveMode(); }

// Selected pixels can become a layer, unless a wet layer is current.
template <int16_t piece_title>
void update_float(const CMDUpdateParams& params, MenuRef menu) {
    const cruiser* item = active_item();
    if (item && (item->kind == CruiserKind::WaterColor || item->kind == CruiserKind::LiquidInk))
        enable(params, menu, false, reason(kIsWet));
    Str255 title;
    // The command's own title is fetched anew each time, because the item may still carry the
    // title for a piece from the last update.
    get_command_title(*params.guid, title);
    if (makes_a_piece()) GetIndString(title, kTextList, piece_title);
    SetMenuItemText(menu, params.menuItem, title);
}

// A group is copied whole.
void advise_grouping(const CMDUpdateParams& params, MenuRef menu) {
    // Only takes away: with one layer or none, the verdict of the facts stands.
    if (get_update_cat_value(MenuFact::SeveralLayersSelected) == 1) enable(params, menu, false, reason(kTakesAGroup));
}

void explain_group_without_mask(const CMDUpdateParams& params, MenuRef menu) {
    // A group is turned away with its own reason even if the facts have already forbidden the
    // command.
    const cruiser* item = active_item();
    if (item && item->kind == CruiserKind::Group) enable(params, menu, false, reason(kGroupHasNoMask));
}

void update_enclosing_group(const CMDUpdateParams& params, MenuRef menu) {
    cruiser* item = active_item();
    // The search ends at the document itself when no group holds the item, so that result means
    // there is no enclosing group.
    if (item && find_tightest_enclosing_group(canvas::main_buffer, item) == canvas::main_buffer)
        enable(params, menu, false, reason(kInNoGroup));
}

// Nobody has to turn a shape, text or group into pixels to size it.
void point_to_handles(const CMDUpdateParams& params, MenuRef menu) {
    cruiser* item = active_item();
    // The order matters: a group made up of shapes alone is sized by its handles like a single
    // shape, and only the other groups come to the second reason.
    if (item && (item->kind == CruiserKind::Shape || item->kind == CruiserKind::Text || is_group_of_all_shapes(item)))
        enable(params, menu, false, reason(kHasHandles));
    else if (item && item->kind == CruiserKind::Group)
        enable(params, menu, false, reason(kIsTurnedWhole));
}

// Nor to be rid of it.
void point_to_delete(const CMDUpdateParams& params, MenuRef menu) {
    cruiser* item = active_item();
    if (item && (item->kind == CruiserKind::Shape || item->kind == CruiserKind::Text))
        enable(params, menu, false, reason(kIsDeleted));
}

// Letters go only into texts.
void explain_pasting_text(const CMDUpdateParams& params, MenuRef menu) {
    // Asks for 0, that is, for a clipboard without anything to paste as a picture, while there is
    // text to be had. The closer reason then replaces the one from the facts.
    if (canvas::main_buffer && get_update_cat_value(MenuFact::Clipboard) == 0 && text_clipboard_has_text())
        enable(params, menu, false, reason(kTextIsCopied));
}

// Only so many steps are kept, and none of a movie's frame that was left.
void explain_end_of_undo(const CMDUpdateParams& params, MenuRef menu) {
    // A value other than 0 means that the command is not held up for want of a step, so there is
    // nothing to explain.
    if (!canvas::main_buffer || get_update_cat_value(MenuFact::CanUndo) != 0) return;
    // Steps that were undone wait in the redo queue. Once it holds as many as are kept at all, the
    // user has reached the oldest: with a limit of 5, after undoing five times.
    if (countqueue(&canvas::main_buffer->redo_queue) >= max_undo_vector)
        enable(params, menu, false, reason(kOldestStep));
    else if (get_update_cat_value(MenuFact::Movie) == 1)
        enable(params, menu, false, reason(kLeftFrame));
}

// Only a nozzle from a file can be added to the library, which holds the others.
void update_add_nozzle(const CMDUpdateParams& params, MenuRef menu) {
    // Without a document the reason from the facts stays, as that is what the user has to see to
    // first.
    if (canvas::main_buffer && !as_document(structured_clone_source))
        enable(params, menu, false, reason(kNoNozzleFile));
}

// A picture without a file, like a new clone, can be given one. The frames of a movie may be saved, and its layers not.
void update_save(const CMDUpdateParams& params, MenuRef menu) {
    canvas* doc = canvas::main_buffer;
    // A changed picture is left as the facts have it; the two cases below concern one without
    // changes.
    if (!doc || doc->dirty) return;
    if (!doc->save_state) enable(params, menu, true);
    // Comes after the line above and overrules it: with layers that the saved frames don't hold,
    // the item is grey even if the picture has no file yet.
    if (has_unsaved_layers(*doc)) enable(params, menu, false, reason(kOnlyFramesSaved));
}

// The keys that leaf through a movie, or along the points of a path.
void update_leaf_through(const CMDUpdateParams& params, MenuRef menu) {
    // Movie has to be 1 here, because 2 only says that the question does not apply.
    enable(params, menu,
           get_update_cat_value(MenuFact::Movie) == 1 ||
               shows_control_points(Tessary::Umbrane::Tools::CToolSelector::CurrentTool()),
           reason_of(MenuFact::Movie, true));
}

void mark_layer_mask(const CMDUpdateParams& params, MenuRef menu) {
    const cruiser* item = active_item();
    // The mark needs a mask that exists and is switched on; a mask that is switched off leaves the
    // item unchecked.
    CheckMenuItem(menu, params.menuItem, item && item->layer_mask && item->layer_mask->enabled);
}

void update_tracing_paper(const CMDUpdateParams& params, MenuRef menu) {
    // The rule has no facts, so the whole decision is made here. A source of another size gets its
    // own reason, because the user can do something about it; otherwise the general reason for
    // tracing paper is used.
    const bool usable = can_use_tracing_paper(nullptr);
    const bool other_size = canvas::main_buffer && source_has_other_size(*canvas::main_buffer);
    enable(params, menu, usable, other_size ? reason(kSourceHasOtherSize) : reason_of(MenuFact::TracingPaper, true));
    // The mark shows only when the paper can be used, even if the setting is still on.
    CheckMenuItem(menu, params.menuItem, usable && get_update_cat_value(MenuFact::TracingPaper) != 0);
}

// Whoever presses the key only to be sure needs no advice, but a piece of a layer stays one.
void advise_dropping(const CMDUpdateParams& params, MenuRef menu) {
    canvas* doc = canvas::main_buffer;
    const bool floats = doc && doc->current_layer && holder_of(doc, doc->current_layer);
    // Touches only an item that the facts have just switched off. Its reason is replaced by the
    // one about a floating piece, or else by nothing.
    if (!IsMenuItemEnabled(menu, params.menuItem))
        SetMenuItemHelp(menu, params.menuItem, floats ? reason(kPieceFloats) : "");
}

void update_function_keys(const CMDUpdateParams& params, MenuRef menu) {
    // Switched off only while the current edit area belongs to the brush lab's window. No reason
    // is passed, so the help text is empty then.
    const UmbrEditArea* area = UmbrEditArea::GetCurrent();
    enable(params, menu, !area || !is_brush_lab_window(area->GetWindow()));
}

// The item stands for the effect that it would run: its title, and whether that effect can run now.
void show_effect(const std::string& effect, const CMDUpdateParams& params, MenuRef menu) {
    const ItemData* item = CSCKManager::GetItem(effect);
    // Without such an effect the item keeps its title and the state from CMDGenericUpdate.
    if (!item || !GetUIItemResource(effect)) return;
    // Runs the effect's own update on this menu item: menu and place are ours, the identity is the
    // effect's. So its own rule decides whether it can run, and why not.
    update_command({true, params.menuID, params.menuItem, &item->guid});
    Str255 title;
    get_command_title(effect, title);
    SetMenuItemText(menu, params.menuItem, title);
    // The update above gave the item the effect's shortcut; this puts back the one that belongs to
    // the item itself.
    update_menu_sck(menu, params.menuItem, *params.guid);
}

// Facts are tested from left to right and the first one against the command supplies the reason,
// so their order is the order in which the user should put things right: a general need such as 2
// or 3 often stands before the special ones. The name is the key of the lookup and has to be
// unique, since of two rules with one name only the first is found.
constexpr ItemRule rules[] = {
    {"Generic", ""},
    {"NoDocument", "2"},
    {"EffectType1", "3 !17 ~33 ~25 ~175"},
    {"EffectType3", "3 !17 ~33 ~175"},
    {"EffectType4", "3 !17 ~33 ~25"},
    {"EffectNonFPU", "0 3 !17 ~33 ~25 ~175"},
    {"Annotate", "2 ~40"},
    {"NoMovie", "2 !13 7"},
    {"PlayMovie", "2 =7"},
    {.name = "LeafThrough", .facts = "2", .more = update_leaf_through},
    {"Delete", "32 118 4"},
    {.name = "DeleteLayer", .facts = "32 118 4", .text = kDeleteLayerText},
    {.name = "Drop", .facts = "32 118 4", .text = kDropText},
    {"CommitTransform", "3 37 !17 ~33"},
    {"SetTransform", "3 37 !17 ~33"},
    {"LoadSelection", "2 167"},
    {"Selection", "16"},
    {.name = "RemoveSelection", .facts = "16", .more = advise_dropping},
    {"Resize", "2 ~7"},
    {"AddColor", "!66"},
    {"ChangeMask", "2 25 3"},
    {.name = "Paste", .facts = "2 77", .more = explain_pasting_text},
    {"Collapse", "32 116 4 177"},
    {"AutoClone", "3 72 !17 ~33 ~25 !75"},
    {"SelectALL", "2 31"},
    {"JoinEndpoints", "49"},
    {"BuildBrush", "!68"},
    {.name = "Copy", .facts = "27 !17", .more = advise_grouping},
    {.name = "Cut", .facts = "27 !17 ~28", .more = advise_grouping},
    {.name = "Clear", .facts = "27 !17 !37 ~28 ~46 ~38 ~39", .more = point_to_delete},
    {.name = "Clipboard", .facts = "77", .more = explain_pasting_text},
    {"DryCanvas", "2 3 79"},
    {"DiffuseDigitalWaterColor", "2 3 79"},
    {"DryWetWaterColorLayer", "2 3 !17 78"},
    {"DuplicateShape", "2 46 47"},
    {"ConvertToFloater", "2 46 47 4"},
    {"Fade", "2 99 100"},
    {"Fill", "3 !17 ~33"},
    {"GroupFloaters", "32 !29 118 4"},
    {"UngroupFloaters", "32 118 33 4"},
    {.name = "EnclosingGroup", .facts = "32", .more = update_enclosing_group},
    {"Redo", "3 101"},
    {.name = "Undo", .facts = "3 99", .more = explain_end_of_undo},
    {"Reselect", "2 22"},
    {.name = "Save", .facts = "6", .more = update_save},
    {"Revert", "6 9"},
    {"GetInfo", "2 ~7"},
    {"Capture", "2 16 18"},
    {"SaveGrad", "96"},
    {"SaveWeave", "97"},
    {"DropAllFloaters", "2 31 5"},
    {"Floater", "32"},
    {"DuplicateFloater", "32 118"},
    {"MoveFloater", "32 4"},
    {"TrimFloater", "3 32 ~38 ~46"},
    {"ExpandFloater", "4 36 ~46"},
    {"FloaterAttributes", "32 3 !17"},
    {"PluginFloaterOptions", "2 32 43"},
    {"ConvertToDefaultLayer", "2 3 !17 40"},
    {"RevertToOriginal", "2 32 76 38 41"},
    {"InvokeCurrentPluginFloater", "3 76 13 42 33"},
    {"CommitPluginFloater", "3 76 32 38"},
    {"ConvertTextToShapes", "2 3 !17 39"},
    {"OpenScript", "!55"},
    {"NoScript", "55"},
    {"SelectedScript", "56"},
    {"PasteScript", "57"},
    {"InsertPause", "58"},
    {"NoWritableLayer", "3"},
    {"AutoPlayback", "3 82"},
    {"SaveStroke", "82"},
    {"SelectionOperation", "2 20"},
    {.name = "NewFloaterLayerMask", .facts = "3 !171", .more = explain_group_without_mask},
    {.name = "NewFloaterLayerMaskFromTrans", .facts = "3 !172", .more = explain_group_without_mask},
    {"LayerMaskOperations", "3 4 !173"},
    {"RotateScale", "2 4 34 ~25"},
    {"Distort", "2 4 34 ~25"},
    {"Flip", "2 4 34"},
    {.name = "FreeTransform", .facts = "3 4 32 !17 !37 ~33 ~46 ~38 ~39", .more = point_to_handles},
    {"AutoOstrelin", "3 72 !32 !75 ~25"},
    {"Maze", "3 !17 ~33 ~25 ~21"},
    {"PlaceElements", "3 0 !17 ~33 ~25 ~75"},
    {"CreateDropShadow", "3 32 !17 !29 !30 ~39"},
    {"Align", "17 4"},
    {"CanvasSize", "2 !32 ~7"},
    {"MakeMosaic", "2 !32"},
    {"MakeTesselation", "3 !32"},
    {"ClearImpasto", "2 81"},
    {"OutputPreviewOptions", "2 98"},
    {"StrokeSelection", "3 23 20"},
    {"ConvertSelectiontoPath", "16 117"},
    {"ConvertSelectiontoShape", "16 ~107"},
    {"SaveSelection", "2 16"},
    {"Mask", "2 25"},
    {"DeleteMask", "2 25 ~26 3"},
    {"MaskAttributes", "2 24 25 ~26"},
    {"MakeNozzleFromGroup", "2 !13 31 =33"},
    {"VuvudAzoActive", "!107"},
    {"AddImageToLibrary", "8"},
    {"ApplyBrushStrokeToMovie", "2 82 !13 7"},
    {"NoLook", "178"},
    {"AveragePoints", "=50", kInDialogs},
    {"MakeCompound", "=52", kInDialogs},
    {"ReleaseCompound", "=53", kInDialogs},
    {"Blend", "=51", kInDialogs},
    {"ConvertToSelection", "48", kInDialogs},
    {.name = "ToggleLayerMarquee", .facts = "32", .text = 44},
    {.name = "ShapeAttributes", .text = 47},
    {.name = "ToggleShapeMarquee", .facts = "2 46", .text = 54},
    {.name = "ToggleFloaterLock", .facts = "32", .text = 35},
    {.name = "FloaterLayerMaskEnable", .facts = "!173", .text = 174, .more = mark_layer_mask},
    {.name = "ToggleAnnotations", .facts = "2", .text = 95},
    {.name = "SnapToGuides", .facts = "88", .mark = 89},
    {.name = "ToggleSnapToGrid", .facts = "91", .mark = 93},
    {.name = "ToggleSnapToRulers", .facts = "85", .mark = 86},
    {.name = "TogglePlaybackStroke", .facts = "2 82", .mark = 83},
    {.name = "ToggleClearNewFrames", .facts = "2 !13 7", .mark = 115},
    {.name = "ToggleScreenMode", .facts = "2", .in_dialogs = true, .mark = 94},
    {.name = "DefinePattern", .facts = "2", .mark = MenuFact::DefinedAsPattern},
    {.name = "ToggleTracingPaper", .facts = "11", .in_dialogs = true, .text = 11},
    {.name = "ToggleGrid", .facts = "2", .in_dialogs = true, .text = 91},
    {.name = "TogglePerspectiveGrid", .facts = "2", .in_dialogs = true, .text = 92},
    {.name = "ToggleGuides", .facts = "88", .in_dialogs = true, .text = 90},
    {.name = "ToggleRulers", .facts = "2", .in_dialogs = true, .text = 87},
    {.name = "ToggleSelectionMarquee", .facts = "2", .in_dialogs = true, .text = 19},
    {.name = "ToggleGoldenSection", .facts = "2", .in_dialogs = true, .text = kGoldenSectionText},
    {.name = "ToggleLayoutGrid", .facts = "2", .in_dialogs = true, .text = kLayoutGridText},
    // Marks only
    {.name = "ToggleCloneColor", .mark = 103},
    {.name = "ToggleAutoBuildBrush", .mark = 69},
    {.name = "ToggleUseStrokeData", .mark = 104},
    {.name = "StandardColors", .in_dialogs = true, .mark = 62},
    {.name = "CompactColors", .in_dialogs = true, .mark = 63},
    {.name = "InfoRGBActual", .in_dialogs = true, .mark = 119},
    {.name = "InfoRGBPercentage", .in_dialogs = true, .mark = 120},
    {.name = "InfoRGBHex", .in_dialogs = true, .mark = 121},
    {.name = "InfoPreviewCanvas", .in_dialogs = true, .mark = 122},
    {.name = "InfoPreviewLayout", .in_dialogs = true, .mark = 123},
    {.name = "ColSetShowGrid", .in_dialogs = true, .mark = 169},
    {.name = "ColSetShowName", .in_dialogs = true, .mark = 170},
    {.name = "SetColorSetSortSaved", .in_dialogs = true, .more = mark_mode<order_of_colours, ColorSetOrder::Saved>},
    {.name = "SetColorSetSortHLS", .in_dialogs = true, .more = mark_mode<order_of_colours, ColorSetOrder::Hue>},
    {.name = "SetColorSetSortLHS", .in_dialogs = true, .more = mark_mode<order_of_colours, ColorSetOrder::Luminance>},
    {.name = "SetColorSetSortSHL", .in_dialogs = true, .more = mark_mode<order_of_colours, ColorSetOrder::Saturation>},
    {.name = "8x8Swatches", .in_dialogs = true, .more = mark_mode<shown_swatch_size, 0>},
    {.name = "8x16Swatches", .in_dialogs = true, .more = mark_mode<shown_swatch_size, 1>},
    {.name = "16x16Swatches", .in_dialogs = true, .more = mark_mode<shown_swatch_size, 2>},
    {.name = "24x24Swatches", .in_dialogs = true, .more = mark_mode<shown_swatch_size, 3>},
    {.name = "CustomizeColorSets", .in_dialogs = true, .more = mark_mode<shown_swatch_size, 4>},
    {.name = "SelectionListMode", .in_dialogs = true, .more = mark_mode<selections_shown, 1>},
    {.name = "SelectionThumbMode", .in_dialogs = true, .more = mark_mode<selections_shown, 2>},
    {.name = "ImageListMode", .in_dialogs = true, .more = mark_mode<images_shown, 1>},
    {.name = "ImageThumbMode", .in_dialogs = true, .more = mark_mode<images_shown, 2>},
    {.name = "TrackerListMode", .in_dialogs = true, .more = mark_mode<tracker_shown, 1>},
    {.name = "TrackerThumbMode", .in_dialogs = true, .more = mark_mode<tracker_shown, 2>},
    {.name = "TrackerStrokeMode", .in_dialogs = true, .more = mark_mode<tracker_shown, 3>},
    {.name = "FloatersToggleNoThumbnailMode", .in_dialogs = true, .more = mark_mode<layer_thumbnails, 0>},
    {.name = "FloatersToggleSmallThumbnailMode", .in_dialogs = true, .more = mark_mode<layer_thumbnails, 1>},
    {.name = "FloatersToggleMediumThumbnailMode", .in_dialogs = true, .more = mark_mode<layer_thumbnails, 2>},
    {.name = "FloatersToggleLargeThumbnailMode", .in_dialogs = true, .more = mark_mode<layer_thumbnails, 3>},
    {.name = "MasksMenuToggleNoThumbnailMode", .in_dialogs = true, .more = mark_mode<mask_thumbnails, 0>},
    {.name = "MasksMenuToggleSmallThumbnailMode", .in_dialogs = true, .more = mark_mode<mask_thumbnails, 1>},
    {.name = "MasksMenuToggleMediumThumbnailMode", .in_dialogs = true, .more = mark_mode<mask_thumbnails, 2>},
    {.name = "MasksMenuToggleLargeThumbnailMode", .in_dialogs = true, .more = mark_mode<mask_thumbnails, 3>},
    {.name = "CanvasNone", .more = mark_mode<pad_background, 1>},
    {.name = "CanvasColor", .more = mark_mode<pad_background, 2>},
    {.name = "CanvasCheckeredBox", .more = mark_mode<pad_background, 3>},
    {.name = "CanvasPattern", .more = mark_mode<pad_background, 4>},
    {.name = "SetVuvudAzoBackgroundImage", .more = mark_pad_picture},
    {.name = "ToggleMixerBrushLoading", .in_dialogs = true, .more = mark_mode<loads_from_mixer, 1>},
    {.name = "SubtractiveColorMixing", .in_dialogs = true, .more = mark_mode<mixes_pigments, 1>},

    // Texts only
    {.name = "TogglePalettes", .in_dialogs = true, .text = 67},
    {.name = "RecordScript", .in_dialogs = true, .text = 58},
    {.name = "ToggleRenderImpasto", .in_dialogs = true, .text = 10},
    {.name = "ToggleColorInfoHSV", .in_dialogs = true, .text = 168},
    {.name = "ToggleHSVRGBSquare", .in_dialogs = true, .text = 102},
    {.name = "ToggleToolsPalette", .in_dialogs = true, .mark = 59, .text = 59},
    {.name = "ToggleControlsPalette", .in_dialogs = true, .mark = 61, .text = 61},
    {.name = "ToggleBrushesPalette", .in_dialogs = true, .mark = 60, .text = 60},
    {"ToggleVuvudAzo", ""},
#define CARD_COMMAND(command, fact, card)                                                                              \
    {.name = "Toggle" #command, .in_dialogs = true, .text = fact, .more = mark_card<CardNumber::card>},
#include "Source/Shell/Commands/CardCommands.inc"
#undef CARD_COMMAND
    {.name = "ToggleColorExpression", .in_dialogs = true, .mark = 146, .text = 146},

    // More than facts
    {.name = "Float", .facts = "23", .more = update_float<kCutToPieceTitle>},
    {.name = "FloatCopy", .facts = "23", .more = update_float<kCopyToPieceTitle>},
    {.name = "AddNozzleToLibrary", .facts = "2", .more = update_add_nozzle},
    {.name = "TracingPaper", .more = update_tracing_paper},
    {.name = "FunctionKeys", .more = update_function_keys},
    {.name = "IterativeSave",
     .facts = "6",
     .more =
         [](const CMDUpdateParams& params, MenuRef menu) {
             // Runs after fact 6 and can only take away. While a frame stack is open, the reason
             // is that the movie is in the way, so it comes from the upper half of the list.
             if (doing_frame_stack()) enable(params, menu, false, reason_of(MenuFact::Movie, false));
         }},
    {.name = "DeleteStroke",
     .more =
         [](const CMDUpdateParams& params, MenuRef menu) {
             // Items of a menu count from 1, so 0 says that no stroke is checked. The menu itself
             // has to exist as well.
             enable(params, menu, stroke_resource_menu && last_checked_stroke_item > 0, reason(kNoSavedStroke));
         }},
    {.name = "RemovePaletteLayout",
     .more = [](const CMDUpdateParams& params,
                MenuRef menu) { enable(params, menu, has_saved_layouts(), reason(kNoSavedLayout)); }},
    {.name = "DeleteVariant",
     .in_dialogs = true,
     .more = [](const CMDUpdateParams& params,
                MenuRef menu) { enable(params, menu, !is_application_brush(), reason(kIsShipped)); }},
    {.name = "TrackerLockSelected",
     .in_dialogs = true,
     .more = [](const CMDUpdateParams& params,
                MenuRef menu) { BLTrackerBuddy::AdjustLockVariantWording(menu, params.menuItem); }},
    {.name = "LastEffect",
     .in_dialogs = true,
     .more = [](const CMDUpdateParams& params, MenuRef menu) { show_effect(last_effect(), params, menu); }},
    {.name = "2ndLastEffect",
     .in_dialogs = true,
     .more = [](const CMDUpdateParams& params, MenuRef menu) { show_effect(second_last_effect(), params, menu); }},
};

// Gives null for a name without a rule. The map is built at the first call and kept; its keys
// point into the names of the constant table, so they stay valid.
const ItemRule* find_rule(std::string_view name) {
    static const auto byName = [] {
        std::unordered_map<std::string_view, const ItemRule*> map;
        for (const ItemRule& rule : rules)
            map.emplace(rule.name, &rule);
        return map;
    }();
    const auto found = byName.find(name);
    return found == byName.end() ? nullptr : found->second;
}

// The reason against it, which may be empty; nothing when all facts allow it.
std::optional<std::string> reason_against(std::string_view facts) {
    const char* at = facts.data();
    const char* end = at + facts.size();
    while (at < end) {
        const char sign = *at;
        // A digit here means that there is no sign, and it has to stay for from_chars.
        if (sign < '0' || sign > '9') ++at;
        int16_t category = 0;
        // The 1 steps over the single space between two facts. After the last number it leads past
        // the end, which is why the loop tests with < and not for equality.
        at = std::from_chars(at, end, category).ptr + 1;
        const int value = get_update_cat_value(category);
        // A value of 2, for what does not apply, passes "7" and "~7" but fails "!7" and "=7". A
        // value of 1 passes "7" and "=7", and a value of 0 passes "!7" and "~7".
        const bool allows = sign == '!' ? value == 0 : sign == '~' ? value != 1 : sign == '=' ? value == 1 : value != 0;
        // For "7" and "=7" the fact is missing; for "!7" and "~7" it is in the way. That chooses
        // the half of the list from which the reason is read.
        if (!allows) return reason_of(category, sign != '!' && sign != '~');
    }
    return {};
}

} // namespace

bool is_rule(std::string_view name) { return find_rule(name); }

// The plain state from which each rule starts: the shortcut is shown, and the item can be chosen
// unless a modal dialog is up. It also clears the help text, so no reason from an earlier update
// is left behind.
void CMDGenericUpdate(const CMDUpdateParams& params) {
    if (!params.updateItem) return;
    const MenuRef menu = GetMenuHandle(params.menuID);
    update_menu_sck(menu, params.menuItem, *params.guid);
    enable(params, menu, !in_modal_menu_state);
}

void update_item_by_rule(std::string_view name, const CMDUpdateParams& params) {
    CMDGenericUpdate(params);
    const ItemRule* rule = find_rule(name);
    // An unknown name is no error: the item then simply keeps the plain state. The same goes for a
    // rule that does not hold in dialogs while one is up.
    if (!rule || !params.updateItem || (in_modal_menu_state && !rule->in_dialogs)) return;
    const MenuRef menu = GetMenuHandle(params.menuID);
    if (!rule->facts.empty()) {
        const std::optional<std::string> against = reason_against(rule->facts);
        // Whether there is a reason decides, not whether it has words: an empty one still switches
        // the item off.
        enable(params, menu, !against, against.value_or(""));
    }
    if (rule->mark != kNone) {
        const int value = get_update_cat_value(rule->mark);
        // With 2 the question does not apply, and the mark stays as it was.
        if (value != 2) CheckMenuItem(menu, params.menuItem, value);
    }
    if (rule->text != kNone) {
        Str255 text = {};
        menu_category_text(rule->text, text);
        // An empty text means that there is nothing to say about this fact, so the item keeps its
        // title instead of losing it.
        if (text[0]) SetMenuItemText(menu, params.menuItem, text);
    }
    if (rule->more) rule->more(params, menu);
}

// For functions that have no row in the table; their facts come in pairs of number and letter. 'E'
// works like "7" and is failed by 0 alone, 'D' like "~7" and is failed by 1 alone, so a value of 2
// passes both. The first fact that fails gives the reason, and the result is empty when none does.
std::string reason_against_function(std::string_view function) {
    for (const auto [fact, letter] : facts_about(function)) {
        const int value = get_update_cat_value(fact);
        if ((letter == 'E' && value == 0) || (letter == 'D' && value == 1)) return reason_of(fact, letter == 'E');
    }
    return {};
}
