/*
 * Decides how each menu item stands: enabled or not, with the reason when not, and its check mark
 * and text. The work is driven by a table of rules looked up by name. update_item_by_rule first
 * gives the item the generic treatment, then applies the facts of its rule, then the mark and the
 * text, and last the rule's own function, so each later step can override an earlier one. Facts
 * are read afresh through get_update_cat_value at every update, and nothing about an item is kept
 * here between updates. The reasons come from one string list and are shown as the item's help.
 */
#include "Source/Program/Commands/CommandUpdates.h"

#include "Platform/Basics/Text.h"
#include "Platform/Windows/Help.h"
#include "Source/BrushLibrary/ContentPaths.h"
#include "Source/BrushLibrary/TrackerLists.h"
#include "Source/CanvasOps/Layers/LayerWalk.h"
#include "Source/CanvasOps/SystemClipboard.h"
#include "Source/Colour/ColourSetPalette.h"
#include "Source/Colour/Mixer/MixerPad.h"
#include "Source/ContentLibraries/CloneSettings.h"
#include "Source/ContentLibraries/Nozzles.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Document/EngineViews.h"
#include "Source/Document/LayerTree.h"
#include "Source/Document/Masks/LayerMasks.h"
#include "Source/Document/Undo/UndoPool.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/DocumentView/Tools/ToolCommands.h"
#include "Source/FileIO/Frames/FrameStack.h"
#include "Source/Palettes/Lists/ListBuddies.h"
#include "Source/Palettes/Lists/ThumbnailLists.h"
#include "Source/Palettes/PaletteLayout.h"
#include "Source/Palettes/ScoreCardPalettes.h"
#include "Source/Program/Commands/LastEffect.h"
#include "Source/Program/Commands/MenuFacts.h"
#include "Source/Program/Commands/MenuRegistrations.h"
#include "Source/Program/Commands/Shortcuts.h"
#include "Source/Program/WindowObjects.h"
#include "Source/Selections/FloatingSelection.h"
#include "Source/Selections/SelectionTools.h"
#include "Source/Shell/MenuBar.h"
#include "Source/VuvudAzo/BLMenus.h"
#include "Source/strokes/SavedStrokes.h"

#include <algorithm>
#include <optional>
#include <unordered_map>

namespace {

// Gives a name to the bare true in rows that list their values by position, where it lands in
// in_dialogs.
constexpr bool kInDialogs = true; // the rule holds while a modal dialog is up too
// Stands for "no fact" in mark and text, so no fact may have the number -1.
constexpr int16_t kNone = -1;

// Rows fill these members by position or by name, and C++ wants named ones in the order of
// declaration. Moving a member therefore breaks rows of the table, or silently gives a positional
// value to another member.
struct ItemRule {
    // The key that find_rule looks up. It has to be the same, letter for letter, as the rule named
    // in the command's row, and unique in the table.
    std::string_view name;
    // All of them must allow the command; without any it can always be chosen. What the user reads about a fact that
    // forbids it stands in list 1811 of Resources/Menus.xml, under the fact's number.
    FactUses facts;
    // When false, the rule is skipped while a modal dialog is up, and the item stays disabled as
    // CMDGenericUpdate left it.
    bool in_dialogs = false;
    // A fact with the value 2 leaves the check mark as it stands; 0 clears it and 1 sets it.
    int16_t mark = kNone; // the fact that is the item's check mark
    // Handed to menu_category_text, which supplies the wording. If that comes back empty, the item
    // keeps the title it has.
    int16_t text = kNone; // the fact that the item's text follows
    // Runs after facts, mark and text, so it sees their result in the menu and can overrule it. A
    // call of enable in here replaces both the verdict of the facts and their reason.
    void (*more)(const CMDUpdateParams&, MenuRef) = nullptr;
};

// Entries of the list of reasons that belong to no fact.
enum : int16_t {
    // These are positions in list 1811, counted on from here: kNoSavedStroke is 402, kIsWet 403,
    // and kTextIsTyped 419. A new entry belongs at the end, in the same place as its string, since
    // one put in between would shift all later reasons to the wrong text.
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
    kGroupHasNoMask,
    kPastesAnew,
    kTextIsTyped
};

// The strings of the resource are in Mac Roman and the help of menu items is in UTF-8, so every
// reason is converted here, once.
std::string reason(int16_t entry) {
    constexpr int16_t kReasons = 1811;
    return UTF8FromMacRoman(IndexedString(kReasons, entry));
}

// What the user can do about a fact that is missing, or in the way.
std::string reason_of(int16_t fact, bool missing) {
    // A fact that is missing has its reason under its own number, one that is in the way 200
    // further on. Fact 12 would have entries 12 and 212. Fact numbers must stay within 1 to 200,
    // or the second range runs into the entries from 401 on.
    constexpr int16_t kInTheWay = 200;
    // Facts about the program and not about a picture. Their own reasons make sense with no
    // document open, so they are exempt from the replacement below.
    constexpr int16_t kOfProgram[] = {
        MenuFact::ScriptShown, MenuFact::ScriptItemSelected, MenuFact::ScriptItemsCopied, MenuFact::ColorSetLocked,
        MenuFact::Clipboard,   MenuFact::StrokeRecorded,     MenuFact::BrushLook,         MenuFact::WeaveChanged};
    // Without a document, advice about layers or selections would lead nowhere, so the reason
    // becomes that of a missing DocumentOpen. A rule that starts with needs(LayerUnlocked) thus
    // tells the user to open a picture first. Both assignments hang on the if, joined by the
    // comma.
    if (!canvas::main_buffer && !std::ranges::count(kOfProgram, fact)) fact = MenuFact::DocumentOpen, missing = true;
    // A mask was chosen beside its layer's picture, where that can be chosen again.
    if (fact == MenuFact::ChannelCurrent && !missing && get_update_cat_value(MenuFact::LayerMaskCurrent) == 1)
        fact = MenuFact::LayerMaskCurrent;
    // The sum is an int, hence the cast back to the type of an entry.
    return reason(static_cast<int16_t>(missing ? fact : fact + kInTheWay));
}

// Every change of an item's state goes through here, so that the state and its help change
// together. Enabling wipes the reason left from an earlier update; disabling without why_not wipes
// it too, and the item is then grey without an explanation.
void enable(const CMDUpdateParams& params, MenuRef menu, bool on, const std::string& why_not = {}) {
    on ? EnableMenuItem(menu, params.menuItem) : DisableMenuItem(menu, params.menuItem);
    SetMenuItemHelp(menu, params.menuItem, on ? "" : why_not);
}

// Marks the item whose wanted value equals the current mode. The rows of one group share the mode
// function and differ in wanted, so at most one of them is marked: with layer_thumbnails at 2,
// only the row for medium thumbnails is.
template <int (*mode)(), int wanted>
void mark_mode(const CMDUpdateParams& params, MenuRef menu) {
    CheckMenuItem(menu, params.menuItem, mode() == wanted);
}
// The table makes one of these for each line of CardCommands.inc, through CARD_COMMAND. The mark
// tells whether the card is open, while the item's text follows the fact named in the same line.
template <int16_t card>
void mark_card(const CMDUpdateParams& params, MenuRef menu) {
    CheckMenuItem(menu, params.menuItem, is_score_card_open(card));
}
// mark_mode takes its mode as a template argument, which must be a function without parameters
// that returns int. These wrappers bring the various getters and variables into that form.
int layer_thumbnails() { return layer_thumbnail_mode(); }
int mask_thumbnails() { return mask_thumbnail_mode(); }
int selections_shown() { return selection_list_mode(); }
int images_shown() { return image_list_mode(); }
int tracker_shown() { return BLTrackerBuddy::get_list_mode(); }
int pad_background() { return brush_creator_background(); }
// Compares the item's position in its menu, not a mode or a GUID. Several items can therefore
// share this rule, and only the one at the remembered position gets the mark.
void mark_pad_picture(const CMDUpdateParams& params, MenuRef menu) {
    CheckMenuItem(menu, params.menuItem, params.menuItem == brush_creator_background_item());
}
int loads_from_mixer() { return CColorMixCanvas::IsMixerBrushLoading(); }
int order_of_colours() { return global_sorttype; }
int mixes_pigments() { return CColorMixCanvas::IsSubtractiveMode(); }

// Selected pixels can become a layer, unless a wet layer is current.
template <int16_t piece_title>
void update_float(const CMDUpdateParams& params, MenuRef menu) {
    // The kind of layer is looked at after the facts, so a watercolour or liquid ink layer
    // disables the item even where CanFloat allows it, and its reason takes the place of theirs.
    const cruiser* item = active_item();
    if (item && (item->kind == CruiserKind::WaterColor || item->kind == CruiserKind::LiquidInk))
        enable(params, menu, false, reason(kIsWet));
    // The title is built anew each time, starting from the command's own. Otherwise the wording
    // for a piece, put there by an earlier update, would stay once it no longer applies.
    Str255 title;
    get_command_title(*params.guid, title);
    // Float passes the title for cutting to a piece and FloatCopy the one for copying, each an
    // entry of kTextList. The rest of the function is the same for both.
    if (makes_a_piece()) GetIndString(title, kTextList, piece_title);
    SetMenuItemText(menu, params.menuItem, title);
}

// A group is copied whole.
void advise_grouping(const CMDUpdateParams& params, MenuRef menu) {
    // The rules for Copy and Cut already forbid several selected layers through only_if_not. This
    // replaces whatever reason came first among their facts with the advice to group the layers,
    // but only when the fact is exactly 1.
    if (get_update_cat_value(MenuFact::SeveralLayersSelected) == 1) enable(params, menu, false, reason(kTakesAGroup));
}

// Disables the item for a group whatever the facts said, so it is a condition of its own and not
// just a better explanation. With no current item the verdict of the facts stands.
void explain_group_without_mask(const CMDUpdateParams& params, MenuRef menu) {
    const cruiser* item = active_item();
    if (item && item->kind == CruiserKind::Group) enable(params, menu, false, reason(kGroupHasNoMask));
}

// The search answers with the picture itself when no group encloses the item. That answer means
// there is nothing to go to, so the command is disabled even though a layer is selected.
void update_enclosing_group(const CMDUpdateParams& params, MenuRef menu) {
    cruiser* item = active_item();
    if (item && find_tightest_enclosing_group(canvas::main_buffer, item) == canvas::main_buffer)
        enable(params, menu, false, reason(kInNoGroup));
}

// Nobody has to turn a shape, text or group into pixels to size it.
void point_to_handles(const CMDUpdateParams& params, MenuRef menu) {
    // A group made of shapes alone is sized by handles like a single shape, so it has to be caught
    // by the first test. The second then takes the remaining groups, which get a different piece
    // of advice.
    cruiser* item = active_item();
    if (item && (item->kind == CruiserKind::Shape || item->kind == CruiserKind::Text || is_group_of_all_shapes(item)))
        enable(params, menu, false, reason(kHasHandles));
    else if (item && item->kind == CruiserKind::Group)
        enable(params, menu, false, reason(kIsTurnedWhole));
}

// Nor to be rid of it.
void point_to_delete(const CMDUpdateParams& params, MenuRef menu) {
    // Facts of the Clear rule also forbid shapes and texts, with reasons of their own. Coming
    // later, this one wins and names the way that does work for them.
    cruiser* item = active_item();
    if (item && (item->kind == CruiserKind::Shape || item->kind == CruiserKind::Text))
        enable(params, menu, false, reason(kIsDeleted));
}

// Letters go only into texts, and nothing else does.
void explain_pasting_text(const CMDUpdateParams& params, MenuRef menu) {
    // Goes on only with a picture open and a clipboard that has nothing to paste. The rules that
    // call this need the Clipboard fact, so the item is disabled by then and just the reason
    // changes.
    if (!canvas::main_buffer || get_update_cat_value(MenuFact::Clipboard) != 0) return;
    // Text is asked about first, so if the clipboard holds both text and a picture, the user reads
    // the reason about the text.
    if (text_clipboard_has_text())
        enable(params, menu, false, reason(kTextIsCopied));
    else if (clipboard_has_picture())
        enable(params, menu, false, reason(kTextIsTyped));
}

// What else was copied can become a picture.
void explain_pasting(const CMDUpdateParams& params, MenuRef menu) {
    explain_pasting_text(params, menu);
    // The opposite case to the function above, which returns at once without a document. The item
    // is already disabled by needs(DocumentOpen), and its general reason gives way to one that
    // fits the copied content.
    if (!canvas::main_buffer && get_update_cat_value(MenuFact::Clipboard) != 0)
        enable(params, menu, false, reason(kPastesAnew));
}

// Only so many steps are kept, and none of a movie's frame that was left.
void explain_end_of_undo(const CMDUpdateParams& params, MenuRef menu) {
    // With a step left to undo there is nothing to explain, and without a document the reason of
    // the facts is enough.
    if (!canvas::main_buffer || get_update_cat_value(MenuFact::CanUndo) != 0) return;
    // Undone steps wait in the redo queue. Once it holds as many as are kept at all, the user has
    // gone back to the oldest one: with a limit of 5, that is after five undone steps. Fewer than
    // that in a movie points to a change of frame. In all other cases the reason for the missing
    // CanUndo stays.
    if (countqueue(&canvas::main_buffer->redo_queue) >= max_undo_vector)
        enable(params, menu, false, reason(kOldestStep));
    else if (get_update_cat_value(MenuFact::Movie) == 1)
        enable(params, menu, false, reason(kLeftFrame));
}

// Only a nozzle from a file can be added to the library, which holds the others.
void update_add_nozzle(const CMDUpdateParams& params, MenuRef menu) {
    // as_document gives null when the clone source is not a document. The row asks for an open
    // picture as well, and when there is none its own reason is left alone.
    if (canvas::main_buffer && !as_document(structured_clone_source))
        enable(params, menu, false, reason(kNoNozzleFile));
}

// A picture without a file, like a new clone, can be given one. The frames of a movie may be saved, and its layers not.
void update_save(const CMDUpdateParams& params, MenuRef menu) {
    // A changed picture needs no exception, so the verdict of the Unsaved fact stands for it. Only
    // an unchanged one goes through the two tests below.
    canvas* doc = canvas::main_buffer;
    if (!doc || doc->dirty) return;
    // The order matters: the first test may enable the item, and the second has the last word. A
    // picture without save_state that has unsaved layers ends up disabled, with kOnlyFramesSaved
    // as the reason.
    if (!doc->save_state) enable(params, menu, true);
    if (has_unsaved_layers(*doc)) enable(params, menu, false, reason(kOnlyFramesSaved));
}

// The keys that leaf through a movie, or along the points of a path.
void update_leaf_through(const CMDUpdateParams& params, MenuRef menu) {
    // This verdict replaces that of the facts in the row. Either condition is enough, a movie or a
    // tool that shows control points. The reason speaks of the missing movie, and without a
    // document reason_of turns it into the one about opening a picture.
    enable(params, menu,
           get_update_cat_value(MenuFact::Movie) == 1 ||
               shows_control_points(Tessary::Umbrane::Tools::CToolSelector::CurrentTool()),
           reason_of(MenuFact::Movie, true));
}

// Reads the mask of the active item directly, since the row has a text but no fact for its mark.
// Without an item or a mask the mark is cleared.
void mark_layer_mask(const CMDUpdateParams& params, MenuRef menu) {
    const cruiser* item = active_item();
    CheckMenuItem(menu, params.menuItem, item && item->layer_mask && item->layer_mask->enabled);
}

// The row has no facts, so the whole decision is made here. A clone source of another size gets
// its own reason, because the general one would not tell the user what is in the way.
void update_tracing_paper(const CMDUpdateParams& params, MenuRef menu) {
    const bool usable = can_use_tracing_paper(nullptr);
    const bool other_size = canvas::main_buffer && source_has_other_size(*canvas::main_buffer);
    enable(params, menu, usable, other_size ? reason(kSourceHasOtherSize) : reason_of(MenuFact::TracingPaper, true));
    // An item that can't be used shows no mark, even if the TracingPaper fact is still set.
    CheckMenuItem(menu, params.menuItem, usable && get_update_cat_value(MenuFact::TracingPaper) != 0);
}

// Whoever presses the key only to be sure needs no advice, but a piece of a layer stays one.
void advise_dropping(const CMDUpdateParams& params, MenuRef menu) {
    // A current layer that has a holder is a piece of another layer. Only then is there something
    // worth explaining.
    canvas* doc = canvas::main_buffer;
    const bool floats = doc && doc->current_layer && holder_of(doc, doc->current_layer);
    // Reads the state that the facts have just left in the menu, which works because more runs
    // after them. Only the help is changed, never whether the item is enabled; the empty text
    // removes the reason the facts gave.
    if (!IsMenuItemEnabled(menu, params.menuItem))
        SetMenuItemHelp(menu, params.menuItem, floats ? reason(kPieceFloats) : "");
}

// Without a current edit area the keys work, and so they do in any window but that of the brush
// lab. No reason is given when they are off.
void update_function_keys(const CMDUpdateParams& params, MenuRef menu) {
    const UmbrEditArea* area = UmbrEditArea::GetCurrent();
    enable(params, menu, !area || !is_brush_lab_window(area->GetWindow()));
}

// The item stands for the effect that it would run: its title, and whether that effect can run now.
void show_effect(const std::string& effect, const CMDUpdateParams& params, MenuRef menu) {
    // When no effect has been run yet, or it has no title, the item keeps the state and title it
    // had from the generic update.
    const ItemData* item = CSCKManager::GetItem(effect);
    if (!item || !GetUIItemResource(effect)) return;
    // Updates this very item with the GUID of the effect, so the effect's own rule decides about
    // it. The title and the shortcut are set afterwards, so that they overwrite what this call
    // leaves there.
    update_command({true, params.menuID, params.menuItem, &item->guid});
    Str255 title;
    get_command_title(effect, title);
    SetMenuItemText(menu, params.menuItem, title);
    // Comes last and uses the GUID of this command, not of the effect, so the item shows the
    // shortcut that belongs to it.
    update_menu_sck(menu, params.menuItem, *params.guid);
}

using namespace MenuFact;

// The order of the rows has no meaning as long as names are unique, but the order of the facts in
// a row has: the first one that forbids the command supplies the reason. Put the most basic fact
// first, as Reselect does with DocumentOpen before CanReselect. A row with neither facts nor more
// adds nothing to the generic state of an enabled or disabled item.
constexpr ItemRule rules[] = {
    {"Generic"},
    {"NoDocument", {needs(DocumentOpen)}},
    {"EffectType1",
     {needs(LayerUnlocked), only_if_not(SeveralLayersSelected), unless(GroupSelected), unless(ChannelCurrent),
      unless(LayerMaskCurrent)}},
    {"EffectType3",
     {needs(LayerUnlocked), only_if_not(SeveralLayersSelected), unless(GroupSelected), unless(LayerMaskCurrent)}},
    {"EffectType4",
     {needs(LayerUnlocked), only_if_not(SeveralLayersSelected), unless(GroupSelected), unless(ChannelCurrent)}},
    {"EffectNonFPU",
     {needs(Always), needs(LayerUnlocked), only_if_not(SeveralLayersSelected), unless(GroupSelected),
      unless(ChannelCurrent), unless(LayerMaskCurrent)}},
    {"Annotate", {needs(DocumentOpen), unless(NotPlainLayer)}},
    {"NoMovie", {needs(DocumentOpen), only_if_not(Never), needs(Movie)}},
    {"PlayMovie", {needs(DocumentOpen), only_if(Movie)}},
    {.name = "LeafThrough", .facts = {needs(DocumentOpen)}, .more = update_leaf_through},
    {"Delete", {needs(LayerSelected), needs(NoOpenGroup), needs(SelectedLayersUnlocked)}},
    {.name = "DeleteLayer",
     .facts = {needs(LayerSelected), needs(NoOpenGroup), needs(SelectedLayersUnlocked)},
     .text = kDeleteLayerText},
    {.name = "Drop",
     .facts = {needs(LayerSelected), needs(NoOpenGroup), needs(SelectedLayersUnlocked)},
     .text = kDropText},
    {"CommitTransform",
     {needs(LayerUnlocked), needs(ReferenceLayer), only_if_not(SeveralLayersSelected), unless(GroupSelected)}},
    {"SetTransform",
     {needs(LayerUnlocked), needs(ReferenceLayer), only_if_not(SeveralLayersSelected), unless(GroupSelected)}},
    {"LoadSelection", {needs(DocumentOpen), needs(CanLoadSelection)}},
    {"Selection", {needs(Selection)}},
    {.name = "RemoveSelection", .facts = {needs(Selection)}, .more = advise_dropping},
    {"Resize", {needs(DocumentOpen), unless(Movie)}},
    {"AddColor", {only_if_not(ColorSetLocked)}},
    {"ChangeMask", {needs(DocumentOpen), needs(ChannelCurrent), needs(LayerUnlocked)}},
    {.name = "Paste", .facts = {needs(DocumentOpen), needs(Clipboard)}, .more = explain_pasting},
    {"Collapse",
     {needs(LayerSelected), needs(CanCollapse), needs(SelectedLayersUnlocked), needs(GroupOrSeveralSelected)}},
    {"AutoClone",
     {needs(LayerUnlocked), needs(BrushCanAutoPaint), only_if_not(SeveralLayersSelected), unless(GroupSelected),
      unless(ChannelCurrent), only_if_not(ComputedBrush)}},
    {"SelectALL", {needs(DocumentOpen), needs(Layers)}},
    {"JoinEndpoints", {needs(CanJoinEndPoints)}},
    {"BuildBrush", {only_if_not(BrushUnchanged)}},
    {.name = "Copy", .facts = {needs(SelectionOrLayer), only_if_not(SeveralLayersSelected)}, .more = advise_grouping},
    {.name = "Cut",
     .facts = {needs(SelectionOrLayer), only_if_not(SeveralLayersSelected), unless(WholePictureLayer)},
     .more = advise_grouping},
    {.name = "Clear",
     .facts = {needs(SelectionOrLayer), only_if_not(SeveralLayersSelected), only_if_not(ReferenceLayer),
               unless(WholePictureLayer), unless(ShapesSelected), unless(PluginLayer), unless(TextLayer)},
     .more = point_to_delete},
    {.name = "Clipboard", .facts = {needs(Clipboard)}, .more = explain_pasting_text},
    {"DryCanvas", {needs(DocumentOpen), needs(LayerUnlocked), needs(WetPaint)}},
    {"DiffuseDigitalWaterColor", {needs(DocumentOpen), needs(LayerUnlocked), needs(WetPaint)}},
    {"DryWetWaterColorLayer",
     {needs(DocumentOpen), needs(LayerUnlocked), only_if_not(SeveralLayersSelected), needs(WatercolorLayer)}},
    {"DuplicateShape", {needs(DocumentOpen), needs(ShapesSelected), needs(OnlyShapesSelected)}},
    {"ConvertToFloater",
     {needs(DocumentOpen), needs(ShapesSelected), needs(OnlyShapesSelected), needs(SelectedLayersUnlocked)}},
    {"Fade", {needs(DocumentOpen), needs(CanUndo), needs(CanFade)}},
    {"Fill", {needs(LayerUnlocked), only_if_not(SeveralLayersSelected), unless(GroupSelected)}},
    {"GroupFloaters",
     {needs(LayerSelected), only_if_not(AttachedToLayer), needs(NoOpenGroup), needs(SelectedLayersUnlocked)}},
    {"UngroupFloaters",
     {needs(LayerSelected), needs(NoOpenGroup), needs(GroupSelected), needs(SelectedLayersUnlocked)}},
    {.name = "EnclosingGroup", .facts = {needs(LayerSelected)}, .more = update_enclosing_group},
    {"Redo", {needs(CanRedo)}}, // whatever is chosen or locked by now, a step can be taken back
    {.name = "Undo", .facts = {needs(CanUndo)}, .more = explain_end_of_undo},
    {"Reselect", {needs(DocumentOpen), needs(CanReselect)}},
    {.name = "Save", .facts = {needs(Unsaved)}, .more = update_save},
    {"Revert", {needs(Unsaved), needs(HasFile)}},
    {"GetInfo", {needs(DocumentOpen), unless(Movie)}},
    {"Capture", {needs(DocumentOpen), needs(Selection), needs(RectangularSelection)}},
    {"SaveGrad", {needs(CanSaveGradient)}},
    {"SaveWeave", {needs(WeaveChanged)}},
    {"DropAllFloaters", {needs(DocumentOpen), needs(Layers), needs(AllLayersUnlocked)}},
    {"Floater", {needs(LayerSelected)}},
    {"DuplicateFloater", {needs(LayerSelected), needs(NoOpenGroup)}},
    {"MoveFloater", {needs(LayerSelected), needs(SelectedLayersUnlocked)}},
    {"TrimFloater", {needs(LayerUnlocked), needs(LayerSelected), unless(PluginLayer), unless(ShapesSelected)}},
    {"ExpandFloater", {needs(SelectedLayersUnlocked), needs(CanExpand), unless(ShapesSelected)}},
    {"FloaterAttributes", {needs(LayerSelected), needs(LayerUnlocked), only_if_not(SeveralLayersSelected)}},
    {"PluginFloaterOptions", {needs(DocumentOpen), needs(LayerSelected), needs(LayerHasOptions)}},
    {"ConvertToDefaultLayer",
     {needs(DocumentOpen), needs(LayerUnlocked), only_if_not(SeveralLayersSelected), needs(NotPlainLayer)}},
    {"RevertToOriginal",
     {needs(DocumentOpen), needs(LayerSelected), needs(PluginLayerKind), needs(PluginLayer),
      needs(PluginLayerCanRevert)}},
    {"InvokeCurrentPluginFloater",
     {needs(LayerUnlocked), needs(PluginLayerKind), needs(Never), needs(PluginHasSelection), needs(GroupSelected)}},
    {"CommitPluginFloater", {needs(LayerUnlocked), needs(PluginLayerKind), needs(LayerSelected), needs(PluginLayer)}},
    {"ConvertTextToShapes",
     {needs(DocumentOpen), needs(LayerUnlocked), only_if_not(SeveralLayersSelected), needs(TextLayer)}},
    {"OpenScript", {only_if_not(ScriptShown)}},
    {"NoScript", {needs(ScriptShown)}},
    {"SelectedScript", {needs(ScriptItemSelected)}},
    {"PasteScript", {needs(ScriptItemsCopied)}},
    {"InsertPause", {needs(Recording)}},
    {"NoWritableLayer", {needs(LayerUnlocked)}},
    {"AutoPlayback", {needs(LayerUnlocked), needs(StrokeRecorded)}},
    {"SaveStroke", {needs(StrokeRecorded)}},
    {"SelectionOperation", {needs(DocumentOpen), needs(SelectionPaths)}},
    {.name = "NewFloaterLayerMask",
     .facts = {needs(LayerUnlocked), only_if_not(TakesNoLayerMask)},
     .more = explain_group_without_mask},
    {.name = "NewFloaterLayerMaskFromTrans",
     .facts = {needs(LayerUnlocked), only_if_not(TakesNoMaskFromTransparency)},
     .more = explain_group_without_mask},
    {"LayerMaskOperations", {needs(LayerUnlocked), needs(SelectedLayersUnlocked), only_if_not(NoLayerMask)}},
    {"RotateScale",
     {needs(DocumentOpen), needs(SelectedLayersUnlocked), needs(OneKindSelected), unless(ChannelCurrent)}},
    {"Distort", {needs(DocumentOpen), needs(SelectedLayersUnlocked), needs(OneKindSelected), unless(ChannelCurrent)}},
    {"Flip", {needs(DocumentOpen), needs(SelectedLayersUnlocked), needs(OneKindSelected)}},
    {.name = "FreeTransform",
     .facts = {needs(LayerUnlocked), needs(SelectedLayersUnlocked), needs(LayerSelected),
               only_if_not(SeveralLayersSelected), only_if_not(ReferenceLayer), unless(GroupSelected),
               unless(ShapesSelected), unless(PluginLayer), unless(TextLayer)},
     .more = point_to_handles},
    {"AutoOstrelin",
     {needs(LayerUnlocked), needs(BrushCanAutoPaint), only_if_not(LayerSelected), only_if_not(ComputedBrush),
      unless(ChannelCurrent)}},
    {"Maze",
     {needs(LayerUnlocked), only_if_not(SeveralLayersSelected), unless(GroupSelected), unless(ChannelCurrent),
      unless(FreeSelection)}},
    {"PlaceElements",
     {needs(LayerUnlocked), needs(Always), only_if_not(SeveralLayersSelected), unless(GroupSelected),
      unless(ChannelCurrent), unless(ComputedBrush)}},
    {"CreateDropShadow",
     {needs(LayerUnlocked), needs(LayerSelected), only_if_not(SeveralLayersSelected), only_if_not(AttachedToLayer),
      only_if_not(HasAttachedLayers), unless(TextLayer)}},
    {"Align", {needs(SeveralLayersSelected), needs(SelectedLayersUnlocked)}},
    {"CanvasSize", {needs(DocumentOpen), only_if_not(LayerSelected), unless(Movie)}},
    {"MakeMosaic", {needs(DocumentOpen), only_if_not(LayerSelected)}},
    {"MakeTesselation", {needs(LayerUnlocked), only_if_not(LayerSelected)}},
    {"ClearImpasto", {needs(DocumentOpen), needs(Depth)}},
    {"OutputPreviewOptions", {needs(DocumentOpen), needs(ColorManagement)}},
    {"StrokeSelection", {needs(LayerUnlocked), needs(CanFloat), needs(SelectionPaths)}},
    {"ConvertSelectiontoPath", {needs(Selection), needs(NoRenderedPaths)}},
    {"ConvertSelectiontoShape", {needs(Selection), unless(BrushCreatorActive)}},
    {"SaveSelection", {needs(DocumentOpen), needs(Selection)}},
    {"Mask", {needs(DocumentOpen), needs(ChannelCurrent)}},
    {"DeleteMask", {needs(DocumentOpen), needs(ChannelCurrent), unless(TransparencyCurrent), needs(LayerUnlocked)}},
    {"MaskAttributes", {needs(DocumentOpen), needs(Channels), needs(ChannelCurrent), unless(TransparencyCurrent)}},
    {"MakeNozzleFromGroup", {needs(DocumentOpen), only_if_not(Never), needs(Layers), only_if(GroupSelected)}},
    {"VuvudAzoActive", {only_if_not(BrushCreatorActive)}},
    {"AddImageToLibrary", {needs(MenuFact::Pattern)}},
    {"ApplyBrushStrokeToMovie", {needs(DocumentOpen), needs(StrokeRecorded), only_if_not(Never), needs(Movie)}},
    {"NoLook", {needs(BrushLook)}},
    {"AveragePoints", {only_if(CanAveragePoints)}, kInDialogs},
    {"MakeCompound", {only_if(CanMakeCompound)}, kInDialogs},
    {"ReleaseCompound", {only_if(CanReleaseCompound)}, kInDialogs},
    {"Blend", {only_if(CanBlendShapes)}, kInDialogs},
    {"ConvertToSelection", {needs(CanConvertShapes)}, kInDialogs},
    {.name = "ToggleLayerMarquee", .facts = {needs(LayerSelected)}, .text = LayerMarqueeShown},
    {.name = "ShapeAttributes", .text = OnlyShapesSelected},
    {.name = "ToggleShapeMarquee", .facts = {needs(DocumentOpen), needs(ShapesSelected)}, .text = ShapeMarqueeShown},
    {.name = "ToggleFloaterLock", .facts = {needs(LayerSelected)}, .text = LayerLocked},
    {.name = "FloaterLayerMaskEnable",
     .facts = {only_if_not(NoLayerMask)},
     .text = LayerMaskEnabled,
     .more = mark_layer_mask},
    {.name = "ToggleAnnotations", .facts = {needs(DocumentOpen)}, .text = AnnotationsShown},
    {.name = "SnapToGuides", .facts = {needs(Guides)}, .mark = SnapsToGuides},
    {.name = "ToggleSnapToGrid", .facts = {needs(GridShown)}, .mark = SnapsToGrid},
    {.name = "ToggleSnapToRulers", .facts = {needs(Rulers)}, .mark = SnapsToRulers},
    {.name = "TogglePlaybackStroke", .facts = {needs(DocumentOpen), needs(StrokeRecorded)}, .mark = StrokePlays},
    {.name = "ToggleClearNewFrames",
     .facts = {needs(DocumentOpen), only_if_not(Never), needs(Movie)},
     .mark = NewFramesStartEmpty},
    {.name = "ToggleScreenMode", .facts = {needs(DocumentOpen)}, .in_dialogs = true, .mark = FullScreen},
    {.name = "DefinePattern", .facts = {needs(DocumentOpen)}, .mark = DefinedAsPattern},
    {.name = "ToggleTracingPaper", .facts = {needs(TracingPaperShown)}, .in_dialogs = true, .text = TracingPaperShown},
    {.name = "ToggleGrid", .facts = {needs(DocumentOpen)}, .in_dialogs = true, .text = GridShown},
    {.name = "TogglePerspectiveGrid", .facts = {needs(DocumentOpen)}, .in_dialogs = true, .text = PerspectiveGridShown},
    {.name = "ToggleGuides", .facts = {needs(Guides)}, .in_dialogs = true, .text = GuidesShown},
    {.name = "ToggleRulers", .facts = {needs(DocumentOpen)}, .in_dialogs = true, .text = RulersShown},
    {.name = "ToggleSelectionMarquee", .facts = {needs(DocumentOpen)}, .in_dialogs = true, .text = MarqueeShown},
    {.name = "ToggleGoldenSection", .facts = {needs(DocumentOpen)}, .in_dialogs = true, .text = kGoldenSectionText},
    {.name = "ToggleLayoutGrid", .facts = {needs(DocumentOpen)}, .in_dialogs = true, .text = kLayoutGridText},
    // Marks only
    {.name = "ToggleCloneColor", .mark = BrushUsesCloneColor},
    {.name = "ToggleAutoBuildBrush", .mark = AutoBuildBrush},
    {.name = "ToggleUseStrokeData", .mark = UsesStrokeData},
    {.name = "StandardColors", .in_dialogs = true, .mark = StandardColors},
    {.name = "CompactColors", .in_dialogs = true, .mark = CompactColors},
    {.name = "InfoRGBActual", .in_dialogs = true, .mark = InfoInBytes},
    {.name = "InfoRGBPercentage", .in_dialogs = true, .mark = InfoInPercent},
    {.name = "InfoRGBHex", .in_dialogs = true, .mark = InfoInHex},
    {.name = "InfoPreviewCanvas", .in_dialogs = true, .mark = InfoShowsCanvas},
    {.name = "InfoPreviewLayout", .in_dialogs = true, .mark = InfoShowsLayout},
    {.name = "ColSetShowGrid", .in_dialogs = true, .mark = ColorSetGridShown},
    {.name = "ColSetShowName", .in_dialogs = true, .mark = ColorSetNamesShown},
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
    {.name = "TogglePalettes", .in_dialogs = true, .text = PalettesShown},
    {.name = "RecordScript", .in_dialogs = true, .text = Recording},
    {.name = "ToggleRenderImpasto", .in_dialogs = true, .text = ImpastoShown},
    {.name = "ToggleColorInfoHSV", .in_dialogs = true, .text = ColorInfoInHSV},
    {.name = "ToggleHSVRGBSquare", .in_dialogs = true, .text = ReadoutInRGB},
    {.name = "ToggleToolsPalette", .in_dialogs = true, .mark = ToolsShown, .text = ToolsShown},
    {.name = "ToggleControlsPalette", .in_dialogs = true, .mark = ControlsShown, .text = ControlsShown},
    {.name = "ToggleBrushesPalette", .in_dialogs = true, .mark = BrushesShown, .text = BrushesShown},
    {"ToggleVuvudAzo"},
#define CARD_COMMAND(command, fact, card)                                                                              \
    {.name = "Toggle" #command, .in_dialogs = true, .text = fact, .more = mark_card<CardNumber::card>},
#include "Source/Program/Commands/CardCommands.inc"
#undef CARD_COMMAND
    {.name = "ToggleColorExpression", .in_dialogs = true, .mark = ColorExpressionShown, .text = ColorExpressionShown},

    // More than facts
    {.name = "Float", .facts = {needs(CanFloat)}, .more = update_float<kCutToPieceTitle>},
    {.name = "FloatCopy", .facts = {needs(CanFloat)}, .more = update_float<kCopyToPieceTitle>},
    {.name = "AddNozzleToLibrary", .facts = {needs(DocumentOpen)}, .more = update_add_nozzle},
    {.name = "TracingPaper", .more = update_tracing_paper},
    {.name = "FunctionKeys", .more = update_function_keys},
    {.name = "IterativeSave",
     .facts = {needs(Unsaved)},
     .more =
         [](const CMDUpdateParams& params, MenuRef menu) {
             // Here the movie is in the way, not missing, so the reason is the entry 200 above the
             // number of the Movie fact.
             if (doing_frame_stack()) enable(params, menu, false, reason_of(MenuFact::Movie, false));
         }},
    {.name = "DeleteStroke",
     .more =
         [](const CMDUpdateParams& params, MenuRef menu) {
             // Needs both the menu of saved strokes and a checked item in it. Items count from 1,
             // so 0 means that none is checked.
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

// The map is built at the first call and then only read. Its keys and pointers refer to the
// constant table, which lives as long as the program, so nothing is copied. An unknown name gives
// null, which callers must check.
const ItemRule* find_rule(std::string_view name) {
    static const auto byName = [] {
        std::unordered_map<std::string_view, const ItemRule*> map;
        // emplace keeps the entry that is already there, so of two rows with the same name the
        // second is never found.
        for (const ItemRule& rule : rules)
            map.emplace(rule.name, &rule);
        return map;
    }();
    const auto found = byName.find(name);
    return found == byName.end() ? nullptr : found->second;
}

// A fact can be 0, 1 or something else, such as 2. The strict effects only_if and only_if_not
// refuse a 2, while needs and unless let it pass. With GroupSelected at 2, unless(GroupSelected)
// allows the command and only_if(GroupSelected) does not.
bool allows(FactEffect effect, int value) {
    switch (effect) {
    case FactEffect::needs:
        return value != 0;
    case FactEffect::unless:
        return value != 1;
    case FactEffect::only_if:
        return value == 1;
    case FactEffect::only_if_not:
        return value == 0;
    // Any other effect forbids nothing.
    default:
        return true;
    }
}

// The reason against it, which may be empty; nothing when all facts allow it.
std::optional<std::string> reason_against(std::span<const FactUse> facts) {
    // Stops at the first fact that forbids the command, so later ones are not even asked. For
    // needs and only_if the fact counts as missing, for the other two as in the way, which picks
    // the entry in reason_of.
    for (const auto [fact, effect] : facts)
        if (!allows(effect, get_update_cat_value(fact)))
            return reason_of(fact, effect == FactEffect::needs || effect == FactEffect::only_if);
    // Empty here means allowed. A reason that is an empty string still means forbidden, so test
    // the optional and not the length of the text.
    return {};
}

} // namespace

// update_item_by_rule gives an unknown name the generic state without complaint; this is how a
// caller can find out that a name is not in the table.
bool is_rule(std::string_view name) { return find_rule(name); }

// The state each item starts from: its shortcut shown, enabled outside modal dialogs, disabled
// inside them, and no reason. The GUID is read through its pointer, so it must not be null when
// updateItem is set.
void CMDGenericUpdate(const CMDUpdateParams& params) {
    if (!params.updateItem) return;
    const MenuRef menu = GetMenuHandle(params.menuID);
    update_menu_sck(menu, params.menuItem, *params.guid);
    enable(params, menu, !in_modal_menu_state);
}

// Expects the name from the command's row. The steps have to stay in this order, because each one
// builds on or overrides the state the earlier ones have set in the menu.
void update_item_by_rule(std::string_view name, const CMDUpdateParams& params) {
    // Also resets what the last update left behind. An item without a rule, or whose rule doesn't
    // hold in dialogs, stays exactly like this.
    CMDGenericUpdate(params);
    const ItemRule* rule = find_rule(name);
    if (!rule || !params.updateItem || (in_modal_menu_state && !rule->in_dialogs)) return;
    const MenuRef menu = GetMenuHandle(params.menuID);
    // A row without facts doesn't touch the state here. In a dialog the difference shows:
    // AveragePoints is enabled again when its fact is 1, while StandardColors has no facts, so
    // only its mark is brought up to date.
    if (const auto facts = rule->facts.Used(); !facts.empty()) {
        const std::optional<std::string> against = reason_against(facts);
        enable(params, menu, !against, against.value_or(""));
    }
    if (rule->mark != kNone) {
        const int value = get_update_cat_value(rule->mark);
        // The value 2 is neither on nor off, so the mark is left alone.
        if (value != 2) CheckMenuItem(menu, params.menuItem, value);
    }
    if (rule->text != kNone) {
        // Starts as an empty Pascal string, whose first byte is its length. If no wording is
        // written into it, the length stays 0 and the title is not replaced by an empty one.
        Str255 text = {};
        menu_category_text(rule->text, text);
        if (text[0]) SetMenuItemText(menu, params.menuItem, text);
    }
    // Last, because some of these functions read the state set above and others replace it.
    if (rule->more) rule->more(params, menu);
}

// Judges the facts that belong to a function rather than to a rule in the table, and touches no
// menu. Both "allowed" and "forbidden without a text" come back as an empty string, so a caller
// can't tell the two apart.
std::string reason_against_function(std::string_view function) {
    return reason_against(facts_about(function)).value_or("");
}
