#include "Source/CanvasOps/Layers/LayerCommands.h"

#include "Platform/Basics/Text.h"
#include "Source/CanvasOps/Layers/LayerPanel.h"
#include "Source/CanvasOps/Layers/LayerWalk.h"
#include "Source/Document/ClipboardCommands.h"
#include "Source/Document/Collapse.h"
#include "Source/Document/LayerTree.h"
#include "Source/Document/Picture.h"
#include "Source/Document/Undo/MetaUndo.h"
#include "Source/Document/Undo/UndoItems.h"
#include "Source/Document/Undo/UndoStep.h"
#include "Source/Scripting/Playback.h"
#include "Source/Scripting/Recording.h"
#include "Source/Scripting/TokenFields.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Selections/FloatAndDrop.h"
#include "Source/Selections/MaskedPixels.h"
#include "Source/Selections/Masks/Channels.h"
#include "Source/Selections/SelectionState.h"
#include "Source/Shell/Commands/CommandHandlers.h"
#include "Source/Shell/MenuBar.h"

namespace {

canvas* with_layer() {
    canvas* doc = canvas::main_buffer;
    return doc && is_floating(doc) ? doc : nullptr;
}

std::vector<cruiser*> selected_at_top(canvas* doc) {
    std::vector<cruiser*> found; // from the bottom up
    for (cruiser* item : listed<cruiser>(doc->children))
        if (item->selected) found.push_back(item);
    return found;
}

void collapse(canvas* doc) {
    std::vector<cruiser*> items = selected_at_top(doc);
    const bool is_one_group = items.size() == 1 && items[0]->kind == CruiserKind::Group;
    if (items.empty() || (items.size() == 1 && !is_one_group)) return;
    if (std::ranges::any_of(items, group_needs_commit) && !commit_all_dialog(doc->current_layer)) return;

    const std::string name(TextOf(items.back()->name));
    const CMetaUndo one_step(doc, L"Undo", L"Collapse");
    if (const RecordingPause pause; is_one_group || group_items(false)) {
        init_operations_undo(token_collapse);
        if (layer* flat = collapse_group(static_cast<cruiser_group*>(doc->current_layer)); flat && !is_one_group)
            SetPascal(flat->name, name, 31);
        done_with_undo();
    }
    rec_token(token_collapse);
    redo_floating_picture();
}

} // namespace

void redo_floating_picture() {
    canvas* doc = canvas::main_buffer;
    if (!doc) return;
    Rect bounds;
    int16_t count = 0;
    cruiser* first = nullptr;
    floating_picture_selection(&bounds, &count, &first);
    set_floating_picture(doc, first);
    mask_list_reset();
    flo_reset(true);
    menu_update();
}

void delete_layers(canvas* doc, int16_t command) {
    const RecordingPause pause;
    for_all_selected_floaters([](cruiser* item) { inval_floating_selection(canvas::main_buffer, item); });
    if (init_operations_undo(command)) {
        set_floating_picture(doc, nullptr);
        for_all_selected_floaters([](cruiser* item) { add_undo_delete(item, canvas::main_buffer); });
        done_with_undo();
    }
    redo_floating_picture();
    doc->dirty = true;
}

void delete_btn_proc() {
    canvas* doc = with_layer();
    if (!doc || doc->current_layer->flags & kCruiserLocked) return;
    delete_layers(doc, token_backspace);
    rec_token_and_flags(token_backspace, kAlternateToken);
}

void group_btn_proc() {
    if (with_layer() && group_items(false)) rec_token_and_flags(token_float_group, 1);
}

void ungroup_btn_proc() {
    if (with_layer()) ungroup_items();
    rec_token_and_flags(token_float_group, 0);
}

void collapse_btn_proc() {
    if (canvas* doc = with_layer()) collapse(doc);
}

void drop_btn_proc() {
    canvas* doc = with_layer();
    if (!doc) return;
    drop(doc);
    rec_token(token_drop);
}

void select_all_layers() {
    canvas* doc = canvas::main_buffer;
    if (!doc) return;
    for (cruiser* item : listed<cruiser>(doc->children))
        item->selected = true;
    redo_floating_picture();
}

// --- In scripts

bool proc_backspace(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool alternate) {
    if (!handle_bare_token(token_backspace, mode, channel, header, cursor, alternate)) return false;
    if (mode != kPlayMode) return true;
    const bool older = !played_state(cursor).version_seen, button = header->flags & kAlternateToken;
    do_pixel_delete(canvas::main_buffer, !older && button, older);
    rec_token_and_flags(token_backspace, button ? kAlternateToken : 0);
    return true;
}
bool proc_float_group(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool alternate) {
    if (!handle_bare_token(token_float_group, mode, channel, header, cursor, alternate)) return false;
    if (mode == kPlayMode) header->flags & 1 ? group_btn_proc() : ungroup_btn_proc();
    return true;
}
bool proc_drop(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool alternate) {
    return handle_command(token_drop, mode, channel, header, cursor, alternate, drop_btn_proc);
}
bool proc_collapse(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool alternate) {
    return handle_command(token_collapse, mode, channel, header, cursor, alternate, collapse_btn_proc);
}

// --- The menu's commands

void CMDDelete(const CMDParams&) { delete_btn_proc(); }
void CMDDeleteLayer(const CMDParams&) { delete_btn_proc(); }
void CMDGroupFloaters(const CMDParams&) { group_btn_proc(); }
void CMDUngroupFloaters(const CMDParams&) { ungroup_btn_proc(); }
void CMDDrop(const CMDParams&) { drop_btn_proc(); }
void CMDDeselectAllFloaters(const CMDParams&) { deselect_floater(canvas::main_buffer, true); }
void CMDCollapse(const CMDParams& params) {
    if (params.mayRun) collapse_btn_proc();
}
void CMDTightestEnclosingGroup(const CMDParams& params) {
    canvas* doc = with_layer();
    if (!params.mayRun || !doc) return;
    cruiser_group* group = find_tightest_enclosing_group(doc, doc->current_layer);
    doc->current_layer->selected = false;
    set_floating_picture(doc, group == doc ? nullptr : group);
    flo_reset(true);
    menu_update();
}
void CMDSelectAllLayers(const CMDParams& params) {
    if (params.mayRun) select_all_layers();
}
