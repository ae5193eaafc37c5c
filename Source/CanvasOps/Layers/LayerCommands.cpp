/*
 * Carries out commands on the layers of canvas::main_buffer: restacking, grouping, collapsing,
 * dropping, locking, deleting and selecting. Buttons, menu commands and script handlers meet in
 * the same procedures, so a played command takes the path of a click. Such a procedure typically
 * gets its canvas from with_layer or with_free_layers, changes the layers within a step of undo,
 * then records a token whose flag tells apart two uses of it, such as forwards and backwards. The
 * state shared throughout is the canvas's current_layer and the selected marks of its layers,
 * which can differ: several may be selected while a command takes only the current one.
 */
#include "Source/CanvasOps/Layers/LayerCommands.h"

#include "Platform/Basics/Text.h"
#include "Source/CanvasOps/CanvasSize.h"
#include "Source/CanvasOps/Layers/Collapse.h"
#include "Source/CanvasOps/Layers/Grouping.h"
#include "Source/CanvasOps/Layers/LayerDialogs.h"
#include "Source/CanvasOps/Layers/LayerHints.h"
#include "Source/CanvasOps/Layers/LayerPanel.h"
#include "Source/CanvasOps/Layers/LayerRows.h"
#include "Source/CanvasOps/Layers/LayerSettings.h"
#include "Source/CanvasOps/Layers/LayerWalk.h"
#include "Source/CanvasOps/MetaUndo.h"
#include "Source/CanvasOps/SavedStateGuard.h"
#include "Source/CanvasOps/UndoCommands.h"
#include "Source/CanvasOps/UndoRestore.h"
#include "Source/Dialogs/Hints.h"
#include "Source/Document/Changes.h"
#include "Source/Document/LayerTree.h"
#include "Source/Document/Masks/Channels.h"
#include "Source/Document/Picture.h"
#include "Source/Document/Undo/UndoItems.h"
#include "Source/Document/Undo/UndoPool.h"
#include "Source/Document/Undo/UndoStep.h"
#include "Source/DocumentView/Redraw.h"
#include "Source/DocumentView/Tools/Tool.h"
#include "Source/DocumentView/Tools/ToolCommands.h"
#include "Source/PluginHost/PluginLayers.h"
#include "Source/Program/Commands/CommandHandlers.h"
#include "Source/Scripting/Ownership.h"
#include "Source/Scripting/Playback.h"
#include "Source/Scripting/TokenFields.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Selections/FloatAndDrop.h"
#include "Source/Selections/FloaterPicking.h"
#include "Source/Selections/FloatingSelection.h"
#include "Source/Selections/MaskedPixels.h"
#include "Source/Selections/Masks/MaskCommands.h"
#include "Source/Selections/SelectionState.h"
#include "Source/Shapes/PathStrings.h"
#include "Source/Shapes/PointSelection.h"
#include "Source/Text/TextLayer.h"
#include "Source/Text/TextTool.h"
#include "Source/WetMedia/WatercolourDrying.h"

namespace {

// Gives the canvas only when is_floating says so, which lets callers use doc->current_layer
// without a test of their own. With a canvas but no such layer a hint explains why nothing
// happens; with no canvas it stays silent.
canvas* with_layer() {
    constexpr int16_t kChooseLayer = 254;
    canvas* doc = canvas::main_buffer;
    if (doc && is_floating(doc)) return doc;
    if (doc) show_hint(kChooseLayer);
    return nullptr;
}

// The same, unless something locked is chosen, or held by what is; a hint says so.
canvas* with_free_layers() {
    // The lock test runs only once a layer is known, so a single hint appears: either to choose a
    // layer, or that something is locked.
    canvas* doc = with_layer();
    return doc && chosen_layers_are_free() ? doc : nullptr;
}

// Several may be chosen where a command takes but the current one.
void tell_if_others_stay() {
    // Called after the change is made, since it tells what has happened to the current layer and
    // not to the others.
    constexpr int16_t kOneHasChanged = 305;
    if (selected_floaters().size() > 1) show_hint(kOneHasChanged);
}

// Walks from the current layer in the direction of travel and remembers the last item passed. A
// single step goes on until it has passed an item whose bounds overlap, since passing one that
// doesn't overlap would change nothing to be seen. With a row A B C D, where A overlaps only C,
// moving A forwards gives B C A D.
void restack(int16_t token, bool forwards, bool all_the_way) {
    canvas* doc = with_free_layers();
    if (!doc) return;
    cruiser* item = doc->current_layer;
    std::vector<cruiser*> row = items_beside(doc, item);
    // Reversing the row lets one loop serve both directions: the items after the current one are
    // then those below it.
    if (!forwards) std::ranges::reverse(row);
    cruiser* passed = item;
    // The walk starts at the item itself, so passed stays equal to it when nothing lies beyond,
    // and that is the sign that it can't move. If no item overlaps, the walk runs to the end of
    // the row and the layer goes all the way.
    for (auto at = std::ranges::find(row, item); at != row.end(); ++at) {
        passed = *at;
        Rect common;
        if (!all_the_way && passed != item && SectRect(&item->bounds, &passed->bounds, &common)) break;
    }
    constexpr int16_t kNoFurther = 300;
    const bool moves = passed != item;
    // Forwards the item goes behind passed in the queue, backwards before it, hence behind
    // passed->prev. Backwards, passed lies before the item, so its prev can't be the item that is
    // about to be taken out.
    if (moves) reorder_floater(item, forwards ? passed : passed->prev, token, !forwards);
    // Recorded even if nothing moved. The direction travels in the flags, where the script
    // handlers read it back.
    rec_token_and_flags(token, forwards);
    moves ? tell_if_others_stay() : show_hint(kNoFurther);
}

// Turns the selected layers into one. A lone selected group is flattened as it is; anything else
// is first put into a new group, which is then flattened. With may_ask false, or while global_pbs
// is set, the question about members that need a commit is left out.
void collapse(canvas* doc, bool may_ask) {
    std::vector<cruiser*> items = selected_floaters();
    const bool is_one_group = count_selected_floaters(doc) == 1 && doc->current_layer->kind == CruiserKind::Group;
    if (is_one_group) items = {doc->current_layer};
    if (items.empty()) return;
    if (!may_become_glaze(items)) return;
    const bool asks = std::ranges::any_of(items, group_needs_commit);
    if (asks && may_ask && !global_pbs && !commit_all_dialog(doc->current_layer)) return;

    constexpr int16_t kShowsAgain = 301;
    // The name and the hidden state are taken now because the collapse replaces the layers they
    // come from. The string is a copy for the same reason, and the result gets the name of the
    // last item.
    const std::string name(TextOf(items.back()->name));
    const bool shows_hidden = std::ranges::any_of(items, holds_hidden);
    const CMetaUndo one_step(doc, L"Undo", L"Collapse");
    // The pause lives only as long as this if, so grouping and flattening aren't recorded but the
    // collapse token below is. The code inside relies on group_items having made the new group the
    // current layer.
    if (const RecordingPause pause; is_one_group || group_items(false)) {
        init_operations_undo(token_collapse);
        layer* flat = collapse_group(static_cast<cruiser_group*>(doc->current_layer));
        // One byte of the field is kept back for the length that starts a Pascal string.
        if (flat && !name.empty()) SetPascal(flat->name, name, sizeof flat->name - 1);
        done_with_undo();
    }
    rec_token(token_collapse);
    redo_floating_picture();
    if (shows_hidden) show_hint(kShowsAgain);
}

// The change is noted even without a layer, so the list is shown anew and falls back to the true
// state.
void open_or_close_group(bool open) {
    if (canvas* doc = with_layer()) {
        doc->current_layer->open = open;
        rec_token_and_flags(token_float_open_close_group, open);
    }
    note_change(Change::layers);
}

} // namespace

// Each pair of buttons shares one token; the direction is in its flag. The last argument chooses
// between one step and the whole way.
void forwards_btn_proc() { restack(token_float_forward_backward, true, false); }
void backwards_btn_proc() { restack(token_float_forward_backward, false, false); }
void front_btn_proc() { restack(token_float_front_back, true, true); }
void back_btn_proc() { restack(token_float_front_back, false, true); }

// Puts item behind place in the queue, which may belong to the row that it leaves. The caller must
// see to it that place isn't item itself, because item is taken out first.
void reorder_floater(cruiser* item, queue* place, int16_t command, bool second_name) {
    canvas* doc = canvas::main_buffer;
    if (init_other_undo(doc, kUndoLayerReordered, command, false)) {
        open_undo_step->item = item;
        // The old neighbour must be noted before remqueue, as it is what tells undo where the item
        // stood. If the step can't be opened, the layer is still moved.
        open_undo_step->position = item->prev;
        open_undo_step->second_name = second_name;
    }
    remqueue(item);
    insqueue(place, item);
    done_with_undo();
    recompute_group_rects(doc);
    inval_floating_selection(doc, item);
    doc->dirty = true;
    note_change(Change::layers);
    flo_accomodate();
}

// Makes the first selected layer the current one. Collapsing and deleting end with it, since the
// layer that was current may be gone by then.
void redo_floating_picture() {
    canvas* doc = canvas::main_buffer;
    if (!doc) return;
    set_floating_picture(doc, first_selected_floater());
}

// Records nothing if no group was made. The flag 1 is what proc_float_group reads as grouping;
// ungrouping records 0.
void group_btn_proc() {
    if (!with_free_layers() || !group_items(false)) return;
    rec_token_and_flags(token_float_group, 1);
    flo_accomodate();
}

void ungroup_btn_proc() {
    if (!with_free_layers()) return;
    ungroup_items();
    rec_token_and_flags(token_float_group, 0);
    flo_accomodate();
}

void collapse_btn_proc() {
    if (canvas* doc = with_free_layers()) collapse(doc, true);
}

void drop_btn_proc() {
    canvas* doc = with_free_layers();
    if (!doc) return;
    drop(doc, true);
    rec_token(token_drop);
}

// All or nothing: one locked layer, even deep in a group, stops the whole command, and then
// nothing is recorded either.
void do_drop_all() {
    canvas* doc = canvas::main_buffer;
    if (!doc) return;
    const std::vector<cruiser*> items = items_in_script(doc->children);
    const auto is_held_somewhere = [](cruiser* item) { return std::ranges::any_of(with_members(item), is_locked); };
    if (std::ranges::any_of(items, is_held_somewhere)) return;
    drop_layers(doc, items);
    rec_token(token_floatwin_dropall);
}

// The state of item itself decides for all its members, so they end up alike rather than each
// being reversed. An unlocked group with one locked member becomes locked throughout. Needs a
// canvas, as main_buffer is used untested.
void toggle_layer_lock(cruiser* item) {
    const bool unlocks = is_locked(item);
    if (!unlocks) let_watercolour_dry(*canvas::main_buffer); // it would run on in a locked layer
    std::ranges::for_each(with_members(item), unlocks ? set_unlock_proc : set_lock_proc);
    canvas::main_buffer->dirty = true;
    note_change(Change::layers);
}

void trim_btn_proc() {
    canvas* doc = with_free_layers();
    if (doc && trim_proc(doc->current_layer)) rec_token(token_trim);
}

void expand_btn_proc() {
    if (!with_layer()) return;
    ask_canvas_size();
    update_layer_corner_info(false);
}

// Chooses the conversion by the kind of the current layer. The order matters: a group that isn't
// collapsable, and a text that doesn't show, fall through to the plain commit at the end.
void general_commit() {
    canvas* doc = with_free_layers();
    if (!doc) return;
    cruiser* item = doc->current_layer;
    if (item->kind == CruiserKind::Group && collapsable_group(static_cast<cruiser_group*>(item)))
        collapse(doc, false); // the command says what becomes of them
    else if (item->kind == CruiserKind::Shape)
        convert_to_floater();
    else if (auto* text = dynamic_cast<text_cruiser*>(item); text && text->text->Shows(false))
        convert_text_to_layers(text, true);
    else // also a clear text, which the other command leaves as it is
        commit_to_floater(nullptr);
}

// Expects an open step of undo, as delete_layers provides. The next layer is looked up first,
// while item still has its place in the row.
void delete_layer(canvas* doc, cruiser* item) {
    cruiser* next = find_next_floater(item);
    leave_next_text(item, next);
    inval_floating_selection(doc, item);
    // A layer that stays with the painter isn't removed but only deselected, with its members.
    // Were it left selected, redo_floating_picture could make it current again at the end of
    // delete_layers.
    if (!stays_with_painter(item)) return kill_floater(doc, item, true);
    for (cruiser* member : with_members(item))
        member->selected = false;
    if (item == doc->current_layer) set_floating_picture(doc, next);
}

// Deletes the selected layers as one step of undo, or none of them if one is held. Recording is
// paused because the caller records a single token for the whole.
void delete_layers(canvas* doc, int16_t command) {
    const RecordingPause pause;
    std::vector<cruiser*> items = selected_floaters();
    if (items.empty() && doc->current_layer) items = {doc->current_layer}; // an open group
    if (std::ranges::any_of(items, is_held)) return show_hint(LayerHint::Locked);
    if (items.empty() || !init_operations_undo(command)) return;
    for (cruiser* item : items)
        delete_layer(doc, item);
    done_with_undo();
    redo_floating_picture();
}

// If the current layer's mask is chosen, only the mask goes, unless layer_only is set. The lock is
// tested before that, so it protects the mask as well.
void delete_btn_proc(bool layer_only) {
    canvas* doc = with_layer();
    if (!doc) return;
    if (is_locked(doc->current_layer)) return show_hint(LayerHint::Locked);
    const mask_entry* mask = doc->get_selected_mask();
    if (!layer_only && doc->current_layer->layer_mask && mask && mask->kind == MaskKind::LayerMask)
        return layer_mask_delete();
    delete_layers(doc, token_backspace);
    // The flag sets this apart from a plain backspace; proc_backspace reads it as button.
    rec_token_and_flags(token_backspace, kAlternateToken);
}

// Removes the current layer if it is a text without content, so that leaving the text tool's layer
// untouched doesn't leave an empty one behind. It does nothing while a step is being restored,
// since it would start a step of its own in the midst of that.
void delete_empty_text_floater(canvas* doc) {
    auto* item = dynamic_cast<text_cruiser*>(doc->current_layer);
    if (!item || !item->text || !item->text->Empty() || doc != canvas::main_buffer || restores_a_step()) return;
    if (is_locked(item)) return;
    cruiser* next = find_next_floater(item);
    // Undoing and deleting deselect, and must not come here again.
    doc->current_layer = nullptr;
    // If making the text was the last step, undoing that step removes the layer without adding a
    // deletion to the history. Otherwise the deletion becomes a step of its own.
    if (check_last_undo(kUndoOperations, token_text_create)) {
        const RecordingPause pause;
        return undo(emptyqueue(&doc->redo_queue)); // what was undone in the text can be redone, and needs it
    }
    if (init_operations_undo(token_backspace)) {
        add_undo_delete(item, nullptr);
        done_with_undo();
    }
    set_floating_picture(doc, next);
}

// The order matters: the choices are marked for redrawing while they still exist, and the empty
// text is removed while it is still current. That removal may choose another layer, so deselecting
// comes last.
void flo_deselect(canvas* doc) {
    inval_layer_choices();
    delete_empty_text_floater(doc);
    deselect_all_floating_selections(doc);
}

void deselect_all_items() {
    canvas* doc = canvas::main_buffer;
    if (!doc) return;
    deselect_floater(doc, false);
    deselect_all_floaters(doc);
    note_change(Change::layers);
}

// Clears the marks only, inside groups too. The current layer stays, and neither a redraw nor
// Change::layers follows, so that is up to the caller.
void clear_all_selected(picture* p) {
    for_all_floaters_including_group(p, [](cruiser* item) { item->selected = false; });
}

// --- In scripts

bool proc_float_forward_backward(int16_t mode, session_channel* channel, token_header* header, char** cursor,
                                 bool alternate) {
    // The handlers here share a pattern: false means the token couldn't be handled, and only
    // kPlayMode acts on the layers. Recording is left to restack, which does it for the buttons
    // too.
    if (!handle_bare_token(token_float_forward_backward, mode, channel, header, cursor, alternate)) return false;
    if (mode == kPlayMode) restack(token_float_forward_backward, header->flags & kAlternateToken, false);
    return true;
}
bool proc_float_front_back(int16_t mode, session_channel* channel, token_header* header, char** cursor,
                           bool alternate) {
    if (!handle_bare_token(token_float_front_back, mode, channel, header, cursor, alternate)) return false;
    if (mode == kPlayMode) restack(token_float_front_back, header->flags & kAlternateToken, true);
    return true;
}
bool proc_float_group(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool alternate) {
    if (!handle_bare_token(token_float_group, mode, channel, header, cursor, alternate)) return false;
    if (mode == kPlayMode) (header->flags & kAlternateToken) ? group_btn_proc() : ungroup_btn_proc();
    return true;
}
bool proc_float_open_close_group(int16_t mode, session_channel* channel, token_header* header, char** cursor,
                                 bool alternate) {
    if (!handle_bare_token(token_float_open_close_group, mode, channel, header, cursor, alternate)) return false;
    if (mode == kPlayMode) open_or_close_group(header->flags & kAlternateToken);
    return true;
}
bool proc_float_select(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool alternate) {
    static constexpr token_field kPath[] = {{nullptr, kStringField, 0, 1, 0, {121}}};
    Str255 path = {};
    if (!handle_fields(token_float_select, kPath, path, mode, channel, header, cursor, alternate)) return false;
    // A path that can't be selected isn't recorded, but the token still counts as handled.
    if (mode == kPlayMode && set_float_path(path)) rec_fields(token_float_select, kPath, path);
    return true;
}
bool proc_drop(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool alternate) {
    if (!handle_bare_token(token_drop, mode, channel, header, cursor, alternate)) return false;
    if (mode != kPlayMode) return true;
    // The plain token is the drop button, which records itself. The flagged one takes the other
    // route below and is recorded again with its flag, provided something was dropped.
    if (!(header->flags & kAlternateToken)) return drop_btn_proc(), true;
    // What was put down for something else, such as a new selection.
    if (drop_floater_on_layer(canvas::main_buffer, nullptr, false)) rec_token_and_flags(token_drop, kAlternateToken);
    return true;
}
COMMAND_HANDLER(floatwin_dropall, do_drop_all)
COMMAND_HANDLER(trim, trim_btn_proc)
COMMAND_HANDLER(collapse, collapse_btn_proc)

// --- The menu's commands

void CMDDelete(const CMDParams&) { delete_btn_proc(false); }
void CMDDeleteLayer(const CMDParams&) { delete_btn_proc(false); }
void CMDGroupFloaters(const CMDParams&) { group_btn_proc(); }
void CMDUngroupFloaters(const CMDParams&) { ungroup_btn_proc(); }
void CMDDrop(const CMDParams&) { drop_btn_proc(); }
// Switches drop_store_mask on for this one drop and back afterwards. If it was on already, neither
// toggle runs, since the first would switch it off.
void CMDDropFloaterWithMask(const CMDParams&) {
    const bool kept = drop_store_mask;
    if (!kept) toggle_drop_with_mask();
    drop_btn_proc();
    if (!kept) toggle_drop_with_mask();
}
void CMDDropAllFloaters(const CMDParams&) { do_drop_all(); }
void CMDMoveFloaterToFront(const CMDParams&) { front_btn_proc(); }
void CMDMoveFloaterForwardsOneLayer(const CMDParams&) { forwards_btn_proc(); }
void CMDMoveFloaterBackOneLayer(const CMDParams&) { backwards_btn_proc(); }
void CMDMoveFloaterToBack(const CMDParams&) { back_btn_proc(); }
void CMDTrimFloater(const CMDParams&) { trim_btn_proc(); }
void CMDExpandFloater(const CMDParams&) { expand_btn_proc(); }
// Uses with_layer, not with_free_layers, because a locked layer must be reachable to be unlocked.
void CMDToggleFloaterLock(const CMDParams&) {
    const canvas* doc = with_layer();
    if (!doc) return;
    toggle_layer_lock(doc->current_layer);
    tell_if_others_stay();
}
void CMDNewFloaterLayerMask(const CMDParams&) {
    constexpr int16_t kMaskShowsAll = 361;
    canvas* doc = with_layer();
    if (!doc) return;
    new_layer_mask();
    choose_mask(doc, true); // it is what a painter paints on next
    if (is_selection(doc, nullptr)) show_hint_once(kMaskShowsAll);
    tell_if_others_stay();
}
void CMDConvertToDefaultLayer(const CMDParams&) { general_commit(); }
void CMDDeselectAllFloaters(const CMDParams&) {
    const SavedStateGuard guard(canvas::main_buffer);
    deselect_floater(canvas::main_buffer, true);
}
void CMDCollapse(const CMDParams& params) {
    if (params.mayRun) collapse_btn_proc();
}
void CMDTightestEnclosingGroup(const CMDParams& params) {
    canvas* doc = with_layer();
    if (!params.mayRun || !doc) return;
    const SavedStateGuard guard(doc);
    cruiser_group* group = find_tightest_enclosing_group(doc, doc->current_layer);
    // For a layer outside any group the search ends at the canvas itself, which can't be selected
    // as a layer.
    if (group != doc) select_floater(doc, group, {.record = true});
}
// What "all" means depends on the tool: with one that shows control points it is the points,
// recorded as a full path selection, and otherwise the layers.
static void do_select_all() {
    const int16_t tool = Tessary::Umbrane::Tools::CToolSelector::CurrentTool();
    if (!shows_control_points(tool)) return select_all_floating_selections();
    select_all_control_points();
    rec_full_selection_path();
}

void CMDSelectAllLayers(const CMDParams& params) {
    if (params.mayRun) do_select_all();
}
void CMDFloaterAttributes(const CMDParams&) {
    if (const canvas* doc = with_layer()) do_item_options(doc->current_layer);
}
void CMDPluginFloaterOptions(const CMDParams&) {
    const canvas* doc = with_layer();
    if (!doc) return;
    const int16_t kind = doc->current_layer->kind;
    // Other kinds are passed over without a hint.
    if (kind == CruiserKind::LiquidInk || kind == CruiserKind::Shape || kind == CruiserKind::Plugin)
        do_item_options(doc->current_layer);
}

bool proc_backspace(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool alternate) {
    if (!handle_bare_token(token_backspace, mode, channel, header, cursor, alternate)) return false;
    if (mode != kPlayMode) return true;
    // In a script for which no version has been seen, the flag doesn't count for the deletion, and
    // do_pixel_delete is told that the script is older. With the flag set it then gets false,
    // true; a newer script gives true, false. The flag is recorded again in both cases.
    const bool older = !played_state(cursor).version_seen, button = header->flags & kAlternateToken;
    do_pixel_delete(canvas::main_buffer, !older && button, older);
    rec_token_and_flags(token_backspace, button ? kAlternateToken : 0);
    return true;
}
