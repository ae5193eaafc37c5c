/*
 * Selects masks, edits their attributes and shows or hides them, whether asked by a click, a menu
 * command, a dialog or a script. All ways lead through mask_attributes, a plain record that the
 * dialog edits and the script fields read and write. set_attributes and use_layer_mask apply it:
 * each compares first, saves the old values in an undo item, and then changes the mask. Recording
 * comes after the change, so a script gets the state that resulted.
 */
#include "Source/Selections/Masks/ChannelList.h"

#include "Platform/Basics/Text.h"
#include "Platform/Controls/Controls.h"
#include "Platform/Dialogs/Dialogs.h"
#include "Platform/Events/EventQueue.h"
#include "RIPLib/Source/Raster/PictureView.h"
#include "Source/Colour/ColourPicker.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Core/Utilities.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/DialogHandler.h"
#include "Source/Dialogs/DialogSliders.h"
#include "Source/Dialogs/DialogUtilities.h"
#include "Source/Document/Changes.h"
#include "Source/Document/LayerTree.h"
#include "Source/Document/Masks/Channels.h"
#include "Source/Document/Masks/LayerMasks.h"
#include "Source/Document/Picture.h"
#include "Source/Document/Undo/UndoItems.h"
#include "Source/Document/Undo/UndoPool.h"
#include "Source/Document/Undo/UndoStep.h"
#include "Source/Program/Commands/CommandHandlers.h"
#include "Source/Program/Commands/CommandTable.h"
#include "Source/Scripting/Recording.h"
#include "Source/Scripting/SessionChannel.h"
#include "Source/Scripting/TokenFields.h"
#include "Source/Scripting/TokenRegistry.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Selections/Masks/MaskCombination.h"
#include "Source/Selections/Masks/MaskCommands.h"
#include "Source/autopainting/ColourMatch.h"

#include <algorithm>
#include <cstddef>

namespace {

// The script fields reach these members by offset, so the flags are int16_t to suit kShortField,
// and the types here must change together with the table below.
struct mask_attributes {
    int16_t kind = 0, index = 0;
    uint32_t colour = 0;
    uint16_t opacity = 0;
    int16_t visible = 0, view_masked = 0, enabled = 1;
    Str255 name = {};
};
constexpr token_field kAttributeFields[] = {
    {"mask_type", kShortField, offsetof(mask_attributes, kind), 0, 4, {428}},
    {"index", kShortField, offsetof(mask_attributes, index), 0, kMostChannels, {429}},
    {nullptr, kColourField, offsetof(mask_attributes, colour), 1, 0, {65}},
    {"opacity", kShortField, offsetof(mask_attributes, opacity), 1, 0, {62}},
    {"visibility", kShortField, offsetof(mask_attributes, visible), 0, 1, {434}},
    {"viewMasked", kShortField, offsetof(mask_attributes, view_masked), 0, 1, {505}},
    {"enabled", kShortField, offsetof(mask_attributes, enabled), 0, 1, {0, list_row::kNone}},
    {nullptr, kStringField, offsetof(mask_attributes, name), 1, 0, {124}, false, nullptr, true},
};
// Kind and index are enough to find a mask. They must stay the first two fields of the table.
constexpr auto kPlaceFields = std::span(kAttributeFields).first(2);

mask_attributes attributes_of(const mask_entry& entry) {
    // An entry without a mask gets the values of a default one. The reference binds to the real
    // mask without a copy, which the cast to layer_mask below depends on.
    const user_mask none, &mask = entry.mask ? *entry.mask : none;
    mask_attributes now{entry.kind,   get_mask_script_index(&entry), mask.color,
                        mask.opacity, mask_is_visible(&entry),       mask.view_masked};
    if (entry.kind == MaskKind::LayerMask) now.enabled = static_cast<const layer_mask&>(mask).enabled;
    SetPascal(now.name, mask_title(entry));
    return now;
}

void rec_mask_attributes(const mask_entry& entry, int16_t token = token_mask_attributes) {
    const mask_attributes now = attributes_of(entry);
    // A selection records only where the mask is; other tokens record all the attributes.
    rec_fields(token, token == token_select_mask ? kPlaceFields : std::span<const token_field>(kAttributeFields), &now);
}

// Holds the values from before a change, so it must be made before the mask is touched. It keeps a
// plain pointer and doesn't own the mask.
struct channel_attributes : undo_item {
    user_mask* mask;
    bool view_masked;
    uint16_t opacity;
    uint32_t color;
    Str63 name;

    explicit channel_attributes(user_mask* mask)
        : mask(mask), view_masked(mask->view_masked), opacity(mask->opacity), color(mask->color) {
        p63strcpy(name, mask->name);
    }
    // Swapping makes one item serve both undo and redo: after each replay it holds the values just
    // replaced. The pixels are inverted when the polarity differs, and this must be tested before
    // the swap, after which the difference would point the other way only in the item.
    void replay(undo_stack_entry& step, bool) override {
        if (view_masked != mask->view_masked)
            mask->pixels->invert_mask_database(step.canvas->height, step.canvas->width);
        std::swap(view_masked, mask->view_masked);
        std::swap(opacity, mask->opacity);
        std::swap(color, mask->color);
        std::ranges::swap_ranges(name, mask->name);
    }
};

struct layer_mask_use : undo_item {
    // The item is kept rather than its mask, because the mask may be gone at replay; then only the
    // cache is marked.
    cruiser* item;
    bool enabled;

    explicit layer_mask_use(cruiser* item) : item(item), enabled(item->layer_mask->enabled) {}
    void replay(undo_stack_entry&, bool) override {
        if (item->layer_mask) std::swap(enabled, item->layer_mask->enabled);
        item->SetCacheDirty(true);
    }
};

// A step of undo.
void use_layer_mask(cruiser* item, bool enabled) {
    canvas* doc = canvas::main_buffer;
    // Expects the item to have a mask. An unchanged state makes no undo step.
    if (item->layer_mask->enabled == enabled) return;
    if (init_other_undo(doc, kUndoRecords, token_mask_attributes, false))
        add_undo_item(std::make_unique<layer_mask_use>(item));
    // The undo item above reads the old state in its constructor, so this line must follow it. The
    // change is made even when no undo step could be started.
    item->layer_mask->enabled = enabled;
    item->SetCacheDirty(true);
    finish_mask_command(doc);
    note_change(Change::layers);
}

// What is shown stays; a change of anything else is a step of undo.
void set_attributes(mask_entry& entry, mask_attributes wanted) {
    canvas* doc = canvas::main_buffer;
    user_mask& mask = *entry.mask;
    const bool of_layer = entry.kind == MaskKind::LayerMask;
    // Puts the mask's own name into the request, so that it neither counts as a change nor gets
    // replaced.
    if (of_layer) pstrcpy(wanted.name, mask.name);
    // Changing polarity inverts the stored pixels along with the flag, and only a document channel
    // can do so.
    const bool inverts = entry.kind == MaskKind::DocumentChannel && mask.view_masked != (wanted.view_masked != 0);
    // The top byte of the mask's colour isn't part of the request and is carried over: 0x40 in the
    // mask and a wanted 0x00FF8000 give 0x40FF8000.
    const uint32_t colour = with_top_byte(wanted.colour, top_byte(mask.color));
    if (!inverts && mask.opacity == wanted.opacity && mask.color == colour && pcomp(mask.name, wanted.name)) return;
    // Saves the old values, and so comes before the pixels, flag, opacity, colour and name are
    // changed.
    if (init_other_undo(doc, kUndoRecords, token_mask_attributes, false))
        add_undo_item(std::make_unique<channel_attributes>(&mask));
    if (inverts) mask.pixels->invert_mask_database(doc->height, doc->width);
    mask.view_masked ^= inverts;
    mask.opacity = wanted.opacity;
    mask.color = colour;
    p63strcpy(mask.name, wanted.name);
    finish_mask_command(doc);
}

// A layer's mask has no name and no polarity of its own.
class AttributesDialog : public CDialogHandler {
public:
    explicit AttributesDialog(const mask_entry& entry)
        : CDialogHandler(entry.kind == MaskKind::LayerMask ? 524 : 523, nullptr), chosen(attributes_of(entry)),
          named(entry.kind != MaskKind::LayerMask), swatch(named ? 7 : 5), opacity(chosen.opacity) {
        // If the dialog couldn't be made, there are no items to fill.
        if (!Dialog()) return;
        constexpr int16_t kTitleWidth = 64;
        MakeSlider(named ? 5 : 3, 0, 1, opacity, "Opacity", percent_report_proc, kTitleWidth);
        AddHandler(swatch);
        if (!named) return;
        SetText(kName, chosen.name);
        SelectDialogItemText(Dialog(), kName, 0, INT16_MAX);
        ShowPolarity();
    }

    // A copy of the attributes, which callers apply only after DoModal succeeds; cancelling leaves
    // the mask untouched.
    mask_attributes chosen;

private:
    // These numbers fit the dialog with a name. The one for a layer's mask numbers its items
    // differently: there the slider is 3 and the swatch 5.
    enum Item : int16_t { kOk = 1, kNameLabel = 3, kName, kSelectedAreas = 9, kMaskedAreas };

    void ShowPolarity() {
        SetControlValue(kSelectedAreas, !chosen.view_masked);
        SetControlValue(kMaskedAreas, chosen.view_masked);
    }

    void HandleItem(int16_t item) override { draw_colour_swatch(ItemArea(Dialog(), item), chosen.colour); }

    DialogChoice OnEvent(int16_t item, const EventRecord&) override {
        constexpr int16_t kPrompt = 11;
        // The chosen colour is taken over only if the picker was confirmed; until then it sits in
        // a local variable.
        if (uint32_t colour = 0; item == swatch && choose_local_color(chosen.colour & kColourBits, colour,
                                                                      PStr(IndexedString(kTextList, kPrompt)))) {
            chosen.colour = colour;
            RedrawItem(Dialog(), swatch);
        }
        // The test of named matters, since item 3 is the slider in the other dialog.
        if (named && item == kNameLabel) SelectDialogItemText(Dialog(), kName, 0, INT16_MAX);
        if (item == kSelectedAreas || item == kMaskedAreas) {
            chosen.view_masked = item == kMaskedAreas;
            ShowPolarity();
        }
        return DialogChoice::None;
    }

    void OnNullEvent(const EventRecord&) override {
        if (!named) return;
        Str255 typed;
        GetText(kName, typed);
        // Compares with the last state, so the OK button is switched only when the name becomes
        // empty or stops being so, not on each idle event.
        if (std::exchange(has_name, typed[0] > 0) != (typed[0] > 0)) has_name ? Enable(kOk) : Disable(kOk);
    }

    bool OnOk() override {
        constexpr int16_t kTooLong = 335, kLongest = 31;
        // The slider works in Fixed, where 1 is 65536, one more than the mask's 16 bits can hold.
        // The limit turns that into 65535 instead of letting it wrap to 0.
        chosen.opacity = static_cast<uint16_t>(std::clamp(opacity, 0, UINT16_MAX));
        if (!named) return true;
        GetText(kName, chosen.name);
        if (chosen.name[0] > kLongest) stop_alrt(kTooLong);
        // False keeps the dialog open: a name needs 1 to 31 characters, and only one that is too
        // long brings an alert.
        return chosen.name[0] > 0 && chosen.name[0] <= kLongest;
    }

    // Members are initialised in the order they are declared, so named must stand before swatch,
    // and chosen before opacity.
    bool named, has_name = true;
    int16_t swatch;
    Fixed opacity;
};

} // namespace

// The entry must not be null. A click on the eye changes only what is shown; elsewhere it selects,
// and a row already selected stays as it is.
void handle_item_click(mask_entry* entry, bool on_eye) {
    canvas* doc = canvas::main_buffer;
    if (on_eye) {
        set_mask_visibility(doc, entry, !mask_is_visible(entry));
        rec_mask_attributes(*entry);
    } else if (!entry->selected) {
        // What is to be painted on must be seen.
        if (!mask_is_visible(entry)) {
            // Selecting a hidden mask that belongs to no layer hides the document's other channels
            // first, so that it is seen alone. For a layer's mask they stay as they are.
            for (mask_entry* other : mask_lines(doc))
                if (!entry->layer && other->kind == MaskKind::DocumentChannel) set_mask_visibility(doc, other, false);
            set_mask_visibility(doc, entry, true);
            // This asks for the view after the channel has been shown, so it must follow the line
            // above. On a result of 1 the first row is hidden as well.
            if (entry->kind == MaskKind::DocumentChannel && update_canvas_view_mask() == 1)
                set_mask_visibility(doc, get_nth_mask(doc, 0), false);
        }
        select_mask(doc, entry);
        rec_select_mask(*entry);
    }
    note_change(Change::masks);
}

void rec_select_mask(const mask_entry& entry) { rec_mask_attributes(entry, token_select_mask); }

void do_this_mask_options(mask_entry* entry) {
    if (!is_channel(entry)) return;
    AttributesDialog asking(*entry);
    // Nothing is changed or recorded when the dialog is cancelled.
    if (!asking.DoModal()) return;
    set_attributes(*entry, asking.chosen);
    rec_mask_attributes(*entry);
}

void do_mask_options() {
    if (canvas::main_buffer) do_this_mask_options(canvas::main_buffer->get_selected_mask());
}

void layer_mask_options() { do_this_mask_options(get_scripted_mask(MaskKind::LayerMask, 1)); }

bool proc_select_mask(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool alternate) {
    mask_attributes read;
    if (!handle_fields(token_select_mask, kPlaceFields, &read, mode, channel, header, cursor, alternate)) return false;
    // Fields are handled in every mode, but only playing acts on them. A mask that isn't found is
    // skipped and still counts as success, so only bad fields give false.
    if (mask_entry* entry = mode == kPlayMode ? get_scripted_mask(read.kind, read.index) : nullptr)
        handle_item_click(entry, false);
    return true;
}

bool proc_mask_attributes(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool alternate) {
    mask_attributes read;
    if (!handle_fields(token_mask_attributes, kAttributeFields, &read, mode, channel, header, cursor, alternate))
        return false;
    mask_entry* entry = mode == kPlayMode ? get_scripted_mask(read.kind, read.index) : nullptr;
    if (!entry) return true;
    // Visibility applies to entries without a mask too, and no undo step is made for it here.
    set_mask_visibility(canvas::main_buffer, entry, read.visible);
    if (entry->mask) set_attributes(*entry, read);
    // Separate from set_attributes, which doesn't deal with enabled; if both change something,
    // each starts its own undo step.
    if (entry->kind == MaskKind::LayerMask && entry->layer) use_layer_mask(entry->layer, read.enabled);
    rec_mask_attributes(*entry);
    note_change(Change::masks);
    return true;
}

void CMDMaskAttributes(const CMDParams&) { do_mask_options(); }
void CMDFloaterLayerMaskEnable(const CMDParams&) {
    cruiser* item = active_item();
    if (!item || !item->layer_mask) return;
    use_layer_mask(item, !item->layer_mask->enabled);
    // Records the mask as scripts find it, by kind and index 1, and skips recording if there is no
    // such entry.
    if (const mask_entry* entry = get_scripted_mask(MaskKind::LayerMask, 1)) rec_mask_attributes(*entry);
}
void CMDFloaterLayerMaskAttr(const CMDParams&) { layer_mask_options(); }
