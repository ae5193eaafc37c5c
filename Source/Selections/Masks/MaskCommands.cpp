/*
 * Makes, deletes, copies and applies channels and layer masks, as steps of undo that are also
 * recorded for scripts. A command as a rule opens a step, gives up if can_be_undone finds none,
 * changes the mask, records its token and ends in finish_mask_command, which closes the step and
 * redraws. A mask that is taken away is handed to the step instead of being freed. The script
 * handlers look a mask up by kind and index, select it and run the same functions as the menu, so
 * both work on canvas::main_buffer and its selected mask or current layer.
 */
#include "Source/Selections/Masks/MaskCommands.h"

#include "Platform/Basics/Resources.h"
#include "Platform/Drawing/Regions.h"
#include "Platform/Events/EventQueue.h"
#include "RIPLib/Source/Raster/PictureView.h"
#include "Source/CanvasOps/Layers/LayerHints.h"
#include "Source/CanvasOps/Layers/LayerPixels.h"
#include "Source/CanvasOps/Layers/LayerWalk.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/DialogHandler.h"
#include "Source/Dialogs/DialogPopups.h"
#include "Source/Dialogs/Hints.h"
#include "Source/Document/Changes.h"
#include "Source/Document/Compositing/DepthStack.h"
#include "Source/Document/Compositing/Span.h"
#include "Source/Document/DigitalWet.h"
#include "Source/Document/LayerTree.h"
#include "Source/Document/Masks/Channels.h"
#include "Source/Document/Masks/LayerMasks.h"
#include "Source/Document/Picture.h"
#include "Source/Document/PictureCreation.h"
#include "Source/Document/PicturePixels.h"
#include "Source/Document/Thumbnails.h"
#include "Source/Document/Undo/UndoItems.h"
#include "Source/Document/Undo/UndoPool.h"
#include "Source/Document/Undo/UndoStep.h"
#include "Source/PluginHost/PluginLayers.h"
#include "Source/Program/Commands/CommandHandlers.h"
#include "Source/Program/Commands/CommandTable.h"
#include "Source/Scripting/Ownership.h"
#include "Source/Scripting/Recording.h"
#include "Source/Scripting/SessionChannel.h"
#include "Source/Scripting/TokenFields.h"
#include "Source/Scripting/TokenRegistry.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Selections/Masks/MaskCombination.h"

#include <cstddef>

namespace {

// Places as scripts count them. The token tables below read and write these fields by offset, and
// the second pair serves only a copy.
struct mask_places {
    int16_t kind = 0, index = 0, to_kind = 0, to_index = 0;
};
constexpr token_field kMaskFields[] = {
    {"mask_type", kShortField, offsetof(mask_places, kind), 2, 4, {428}},
    {"index", kShortField, offsetof(mask_places, index), 0, kMostChannels, {429}},
};
// Both indexes bear the same name. Their offsets tell them apart: the first lands in index, the
// second in to_index.
constexpr token_field kCopyFields[] = {
    {"src_mask_type", kShortField, offsetof(mask_places, kind), 1, 4, {428}},
    kMaskFields[1],
    {"dest_mask_type", kShortField, offsetof(mask_places, to_kind), 1, 4, {428}},
    {"index", kShortField, offsetof(mask_places, to_index), 0, kMostChannels, {429}},
};

void record_mask(int16_t token, const mask_entry* entry) {
    const mask_places place{entry->kind, get_mask_script_index(entry)};
    rec_fields(token, kMaskFields, &place);
}

mask_entry* selected_entry() { return canvas::main_buffer ? canvas::main_buffer->get_selected_mask() : nullptr; }

// The current one, unless it is locked, which a hint says.
cruiser* item_to_mask() {
    cruiser* item = active_item();
    return item && is_locked(item) ? show_hint(LayerHint::Locked), nullptr : item;
}

// Ends a command on the current item's mask while its step is still open. The token goes out
// without fields, so a script that plays it acts on whatever layer is current then.
void finish_layer_command(cruiser* item, int16_t token) {
    item->SetCacheDirty(true);
    set_floater_mask_visibility(item);
    rec_token(token);
    finish_mask_command(canvas::main_buffer);
}

// The mask that an item had before, or will have again.
struct other_layer_mask : undo_item {
    cruiser* item;
    // Owned by this step, unlike the item. Null when the item had no mask.
    layer_mask* other;

    other_layer_mask(cruiser* item, layer_mask* other) : item(item), other(other) {}
    ~other_layer_mask() override {
        if (other) dispose_layer_mask(other);
    }
    // A swap serves undo and redo alike: after an undo this holds the newer mask, after a redo the
    // older one again. The destructor thus frees whichever mask the item is not using.
    void replay(undo_stack_entry&, bool) override {
        std::swap(other, item->layer_mask);
        item->SetCacheDirty(true);
        set_floater_mask_visibility(item);
        note_change(Change::masks);
        note_change(Change::layers);
    }
};

class CopyMaskDialog : public CDialogHandler {
public:
    CopyMaskDialog() : CDialogHandler(171, nullptr) {
        if (!Dialog()) return;
        constexpr int16_t kMenu = 183;
        destination.Install(CurResFile(), Dialog(), kDestination, kMenu, nullptr, &choice, true);
        stuff_mask_menu(destination.menu);
        destination.Modify();
    }

    int16_t choice = 1; // a new channel; then a line, then the masks

private:
    static constexpr int16_t kDestination = 4;
    DialogChoice OnEvent(int16_t item, const EventRecord&) override {
        if (item == kDestination) popup_respond(&destination);
        return DialogChoice::None;
    }
    Popup destination;
};

} // namespace

// Takes over the old mask, which the step will dispose of. Null is meant too: undoing then leaves
// the item without a mask. Call it with a step open.
void keep_old_mask(cruiser* item, layer_mask* before) {
    add_undo_item(std::make_unique<other_layer_mask>(item, before));
}

bool can_be_undone() {
    if (!open_undo_step) stop_alert(kCannotUndoMessage);
    return open_undo_step;
}

// The channel is made before the step is opened, so it is deleted again when there can be no undo,
// and a null result leaves no channel behind. On success the step stays open, and the caller must
// end with finish_mask_command.
mask_entry* add_channel(canvas* doc, const unsigned char* name, int16_t command) {
    user_mask* channel = new_user_mask(doc, doc, name);
    if (!channel) return nullptr;
    init_other_undo(doc, kUndoChannelAdded, command, false);
    if (!can_be_undone()) return delete_user_mask(doc, channel), nullptr;
    open_undo_step->mask_position = channel;
    doc->first_mask_row = num_masks(doc); // the list is scrolled to its end, where the new one stands
    return get_mask_line(doc, channel);
}

// Pixels of a layer's channel belong to the layer, those of other masks are saved through the
// document. When the init call returns false no pixels are saved here, and the answer is just
// whether a step is open.
bool save_mask_for_undo(canvas* doc, mask_entry* entry, const Rect& r, int16_t command) {
    if (entry->layer && is_locked(entry->layer)) return show_hint(LayerHint::Locked), false;
    picture* owner = entry->kind == MaskKind::LayerChannel ? static_cast<picture*>(entry->layer) : doc;
    if (!(owner == doc ? init_undo(doc, true, command, entry)
                       : init_floating_undo(doc, static_cast<layer*>(owner), true, command, entry)))
        return can_be_undone();
    // From places on the page to the owner's own: with an offset of 10, a left edge of 30 becomes
    // 20.
    Rect own = r;
    OffsetRect(&own, -owner->offset_h, -owner->offset_v);
    save_pixels_for_undo(doc, owner, &own, true);
    return true;
}

// The thumbnails and the current layer's cache may still show the old mask, so both are dropped
// before the redraw.
void close_mask_step(canvas* doc) {
    done_with_undo();
    update_canvas_view_mask();
    if (doc->thumbnails) doc->thumbnails->Empty();
    if (doc->current_layer) doc->current_layer->SetCacheDirty(true);
    doc->Invalidate();
    note_change(Change::masks);
}

void finish_mask_command(canvas* doc) {
    close_mask_step(doc);
    doc->dirty = true;
}

void do_new_mask() {
    canvas* doc = canvas::main_buffer;
    mask_entry* entry = doc ? add_channel(doc, nullptr, token_new_mask) : nullptr;
    if (!entry) return;
    record_mask(token_new_mask, entry);
    select_mask(doc, entry);
    set_mask_visibility(doc, entry, true);
    finish_mask_command(doc);
}

// The next one, or that before the last.
static mask_entry* line_beside(const canvas* doc, const mask_entry* entry) {
    // Of A, B and C, deleting B gives C and deleting C gives B; a sole line gives null. The entry
    // itself is compared first, so it is passed even if scripts do not count it.
    mask_entry* before = nullptr;
    bool passed = false;
    for (mask_entry* other : mask_lines(doc)) {
        if (other == entry)
            passed = true;
        else if (!counts_in_script(*other))
            continue;
        else if (passed)
            return other;
        else
            before = other;
    }
    return before;
}

void do_delete_mask() { do_delete_this_mask(selected_entry()); }

void do_delete_this_mask(mask_entry* entry) {
    if (!is_channel(entry)) return;
    // A layer's mask hangs on its item and not in the list of channels, so it has a command and a
    // step of its own.
    if (entry->kind == MaskKind::LayerMask) return layer_mask_delete();
    if (entry->layer && is_locked(entry->layer)) return show_hint(LayerHint::Locked);
    canvas* doc = canvas::main_buffer;
    user_mask* channel = entry->mask;
    init_other_undo(doc, kUndoChannelRemoved, token_delete_mask, false);
    if (!can_be_undone()) return;
    // The step now holds the channel and the one that stood before it, which tells where it goes
    // back. The neighbor must be read before remqueue takes the channel out.
    open_undo_step->saved_mask = channel;
    open_undo_step->mask_position = channel->prev;
    // Recording and choosing the next selection both look for the entry among the document's
    // masks, so they come before it is unlinked.
    record_mask(token_delete_mask, entry);
    if (entry->selected) select_mask(doc, line_beside(doc, entry));
    remqueue(channel);
    finish_mask_command(doc);
}

namespace {

// Beside its values, which the step keeps.
struct channel_look : undo_item {
    user_mask* mask;
    bool view_masked, visible;
    uint16_t opacity;
    uint32_t color;

    // Takes the look as it is now, so it must be made before the mask is changed.
    explicit channel_look(user_mask* mask)
        : mask(mask), view_masked(mask->view_masked), visible(mask->visible), opacity(mask->opacity),
          color(mask->color) {}
    void replay(undo_stack_entry&, bool) override {
        std::swap(view_masked, mask->view_masked);
        std::swap(visible, mask->visible);
        std::swap(opacity, mask->opacity);
        std::swap(color, mask->color);
        note_change(Change::masks);
    }
};

} // namespace

// Copies the selected mask into a new channel or over the target, row by row in page coordinates.
// With to_new the target passed in is ignored. Copying a mask onto itself is refused.
void do_duplicate_mask(bool to_new, mask_entry* target) {
    canvas* doc = canvas::main_buffer;
    const mask_entry* source = selected_entry();
    if (!is_channel(source) || (!to_new && (!is_channel(target) || target == source))) return;
    const Rect from = mask_extent(doc, *source);
    Rect copied = doc->whole();
    // A layer's channel has values only within the layer. If that lies wholly off the page there
    // is nothing to copy, and this is found out before a step is opened.
    if (source->kind == MaskKind::LayerChannel && !SectRect(&copied, &source->layer->bounds, &copied)) return;
    if (to_new) {
        target = add_channel(doc, nullptr, token_copy_mask);
    } else {
        if (!save_mask_for_undo(doc, target, mask_extent(doc, *target), token_copy_mask)) return;
        // Joins the step just opened by save_mask_for_undo, which holds pixels but not polarity,
        // visibility, opacity or color.
        add_undo_item(std::make_unique<channel_look>(target->mask));
    }
    if (!target) return;
    // The loop will write only where the layer is, so the rest of the target must be emptied
    // first.
    if (source->kind == MaskKind::LayerChannel) clear_mask_rect(target, doc->whole());
    // The stored value that selects nothing in the source. It fills places outside the source's
    // extent, and if it is not 0 the target takes the inverted polarity too. That is settled
    // before the loop converts values for the target.
    const uint8_t nothing = by_polarity(*source, 0);
    target->mask->view_masked = nothing || target->kind == MaskKind::LayerMask;
    const Rect to = mask_extent(doc, *target);
    // A channel holds nothing beyond the page.
    if (source->kind == MaskKind::DocumentChannel) copied = to, target->mask->SetOutside(0);
    SectRect(&copied, &to, &copied);
    std::vector<uint8_t> row(RectWidthOf(copied));
    for (int y = copied.top; y < copied.bottom; ++y) {
        get_mask_values(*source->mask, from, nothing, y, copied.left, row);
        // The inner call turns a stored value into the amount selected, the outer one turns that
        // into what the target stores. Where both have the same polarity the two cancel out.
        for (uint8_t& value : row)
            value = by_polarity(*target, by_polarity(*source, value));
        target->mask->pixels->pb_put_mask_packed(y - to.top, copied.left - to.left, RectWidthOf(copied), row.data());
    }
    target->mask->visible = source->mask->visible;
    target->mask->opacity = source->mask->opacity;
    target->mask->color = source->mask->color;
    // A new channel is recorded with a to_index of 0, which proc_copy_mask reads back as a wish
    // for a new one.
    const mask_places places{source->kind, get_mask_script_index(source), target->kind,
                             to_new ? int16_t{0} : get_mask_script_index(target)};
    rec_fields(token_copy_mask, kCopyFields, &places);
    finish_mask_command(doc);
}

void do_copy_mask() {
    if (!is_channel(selected_entry())) return;
    int16_t choice = 0;
    if (CopyMaskDialog asking; asking.DoModal()) choice = asking.choice;
    // Choice 1 is a new channel and 2 the line, so the first mask is choice 3 and has index 1. A
    // canceled dialog leaves 0, and nothing is done.
    if (choice) do_duplicate_mask(choice == 1, get_indexed_mask(choice - 2));
}

// Turns the selected mask into the transparency of the current layer's own pixels; its layer mask,
// if any, stays as it is. A missing or unfit layer gets one hint, a locked one gets another from
// item_to_mask.
void do_copy_to_floater_mask() {
    const mask_entry* source = selected_entry();
    cruiser* current = active_item();
    constexpr int16_t kChooseBoth = 351;
    if (!is_channel(source) || !current ||
        (current->kind != CruiserKind::Layer && current->kind != CruiserKind::WaterColor))
        return show_hint(kChooseBoth);
    if (!item_to_mask()) return;
    canvas* doc = canvas::main_buffer;
    auto* item = static_cast<layer*>(current);
    const Rect r = item->bounds, extent = mask_extent(doc, *source);
    // White is clear, but in a layer's mask it shows the layer.
    const uint32_t shown = source->kind == MaskKind::LayerMask ? 255 : 0;
    save_floating_for_undo(doc, item, nullptr, token_copy_mask_to_floater);
    if (!can_be_undone()) return;
    // Drying alters the layer, so it waits until its pixels are saved in the step.
    DigitalWet::DryWithinStep(doc, item);
    std::vector<uint8_t> values(RectWidthOf(r));
    std::vector<uint32_t> row(values.size());
    for (int y = r.top; y < r.bottom; ++y) {
        // The layer may reach beyond the mask. Those places read as 255 or 0 by the mask's
        // polarity.
        get_mask_values(*source->mask, extent, source->mask->view_masked ? 255 : 0, y, r.left, values);
        const int line = y - item->offset_v, start = r.left - item->offset_h;
        item->color_plane->pb_get(line, start, RectWidthOf(r), row.data());
        // Exclusive or with 255 inverts: a layer mask's 200 gives a transparency of 55, while a
        // channel's 200 stays 200.
        std::ranges::transform(row, values, row.begin(),
                               [=](uint32_t pixel, uint32_t value) { return with_transparency(pixel, value ^ shown); });
        item->color_plane->pb_put(line, start, RectWidthOf(r), row.data());
        // The pixels are written, so the row is used again for how much of the layer remains, in
        // the top byte: transparency 255 gives 0, and 0 gives 0xFF000000.
        std::ranges::transform(values, row.begin(), [=](uint32_t value) { return ~(value ^ shown) << 24; });
        level_relief(*item, {false, y, r.left, RectWidthOf(r)}, row.data()); // of what it hides
    }
    finish_layer_command(item, token_copy_mask_to_floater);
}

void new_layer_mask() {
    // Groups and items that have a mask get none. The mask starts at 255 throughout, which shows
    // the whole layer, and exists before the step is opened, so it is disposed of when that fails.
    cruiser* item = item_to_mask();
    if (!item || item->kind == CruiserKind::Group || item->layer_mask ||
        !new_layer_mask(item, canvas::main_buffer->bounds, 255))
        return;
    init_other_undo(canvas::main_buffer, kUndoRecords, token_new_layer_mask, false);
    if (!can_be_undone()) return dispose_layer_mask(item);
    keep_old_mask(item, nullptr);
    finish_layer_command(item, token_new_layer_mask);
}

void layer_mask_delete() {
    cruiser* item = item_to_mask();
    if (!item || !item->layer_mask) return;
    init_other_undo(canvas::main_buffer, kUndoRecords, token_delete_layer_mask, false);
    if (!can_be_undone()) return;
    keep_old_mask(item, std::exchange(item->layer_mask, nullptr));
    finish_layer_command(item, token_delete_layer_mask);
}

bool apply_layer_mask_with_undo(layer* item) {
    save_floating_for_undo(canvas::main_buffer, item, nullptr, token_apply_layer_mask);
    if (!can_be_undone()) return false;
    // The mask must still be on the item while it is applied, and the pixels it changes are saved
    // already. Only then does the step take the mask, and the bounds are found anew since hidden
    // parts have become clear. The caller closes the step.
    apply_layer_mask(item);
    keep_old_mask(item, std::exchange(item->layer_mask, nullptr));
    recompute_mask_bounds(item, false);
    return true;
}

void layer_mask_apply() {
    cruiser* item = item_to_mask();
    if (!item || !item->layer_mask) return;
    const bool plain = item->kind == CruiserKind::Layer && !static_cast<layer*>(item)->is_reference();
    if (!plain && !commit_to_floater_dialog(item)) return;
    // Committing can put another item in the old one's place, so the current one is asked for
    // again and item is not used from here on.
    auto* target = dynamic_cast<layer*>(active_item());
    if (!target || !target->layer_mask) return;
    if (apply_layer_mask_with_undo(target)) finish_layer_command(target, token_apply_layer_mask);
}

void new_layer_mask_from_trans(cruiser* item) {
    // The lock is looked at only here, for the current item; one that is passed in is taken as it
    // comes.
    if (!item) item = item_to_mask();
    if (!item || item->kind != CruiserKind::Layer) return;
    canvas* doc = canvas::main_buffer;
    auto* target = static_cast<layer*>(item);
    save_floating_for_undo(doc, target, nullptr, token_new_layer_mask_from_trans);
    if (!can_be_undone()) return;
    // The old mask is taken off first, so that the new one does not replace it before the step has
    // it.
    layer_mask* before = std::exchange(target->layer_mask, nullptr);
    copy_transparency_to_layer_mask(target, target, doc->bounds, true);
    keep_old_mask(target, before);
    finish_layer_command(target, token_new_layer_mask_from_trans);
}

// --- In scripts

bool proc_new_mask(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool alternate) {
    mask_places read;
    if (!handle_fields(token_new_mask, kMaskFields, &read, mode, channel, header, cursor, alternate)) return false;
    if (mode != kPlayMode) return true;
    do_new_mask();
    // Later tokens name masks by index, so the playback counts as failed if the new channel did
    // not land in its recorded place.
    return selected_entry() == get_scripted_mask(read.kind, read.index);
}

bool proc_delete_mask(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool alternate) {
    mask_places read;
    if (!handle_fields(token_delete_mask, kMaskFields, &read, mode, channel, header, cursor, alternate)) return false;
    // The entry stays null unless the script is being played. A mask that is not found is passed
    // over and still counts as success.
    if (mask_entry* entry = mode == kPlayMode ? get_scripted_mask(read.kind, read.index) : nullptr) {
        select_mask(canvas::main_buffer, entry);
        do_delete_mask();
    }
    return true;
}

bool proc_copy_mask(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool alternate) {
    mask_places read;
    if (!handle_fields(token_copy_mask, kCopyFields, &read, mode, channel, header, cursor, alternate)) return false;
    if (mask_entry* source = mode == kPlayMode ? get_scripted_mask(read.kind, read.index) : nullptr) {
        select_mask(canvas::main_buffer, source);
        do_duplicate_mask(read.to_index == 0, get_scripted_mask(read.to_kind, read.to_index));
    }
    return true;
}

COMMAND_HANDLER(copy_mask_to_floater, do_copy_to_floater_mask)
COMMAND_HANDLER(new_layer_mask, new_layer_mask)
COMMAND_HANDLER(delete_layer_mask, layer_mask_delete)
COMMAND_HANDLER(apply_layer_mask, layer_mask_apply)
COMMAND_HANDLER(new_layer_mask_from_trans, [] { new_layer_mask_from_trans(nullptr); })

// --- The menu's commands

void CMDNewMask(const CMDParams&) { do_new_mask(); }
void CMDDuplicateMask(const CMDParams&) { do_copy_mask(); }
void CMDNewFloaterLayerMaskFromTrans(const CMDParams&) {
    if (active_item()) new_layer_mask_from_trans(nullptr);
}
void CMDFloaterLayerMaskApply(const CMDParams&) { layer_mask_apply(); }
void CMDFloaterLayerMaskDelete(const CMDParams&) { layer_mask_delete(); }
void CMDDeleteMask(const CMDParams&) { do_delete_mask(); }
