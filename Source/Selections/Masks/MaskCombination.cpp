/*
 * Carries selected amounts between the selection, channels, layer masks and layer opacity, and
 * replays those commands from scripts. Both directions bring stored values to one scale, 0 for
 * nothing and 255 for all, merge them in combined, and convert back before writing. The selection
 * sits in the top byte of the pixels in color_plane, running the opposite way. Each command saves
 * undo before it changes pixels and records itself afterwards; the proc_ functions read such a
 * record and, in play mode, call the same command again.
 */
#include "Source/Selections/Masks/MaskCombination.h"

#include "Platform/Basics/Text.h"
#include "Platform/Drawing/Regions.h"
#include "RIPLib/Source/Raster/PictureView.h"
#include "Source/Core/Utilities.h"
#include "Source/Document/Compositing/Span.h"
#include "Source/Document/Masks/Channels.h"
#include "Source/Document/Picture.h"
#include "Source/Document/Undo/UndoStep.h"
#include "Source/Scripting/Ownership.h"
#include "Source/Scripting/Recording.h"
#include "Source/Scripting/SessionChannel.h"
#include "Source/Scripting/TokenFields.h"
#include "Source/Scripting/TokenRegistry.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Selections/Marquee.h"
#include "Source/Selections/Masks/MaskCommands.h"
#include "Source/Selections/Paths/DrawingMode.h"
#include "Source/Selections/Paths/PathPicking.h"
#include "Source/Selections/SelectionState.h"

#include <cstddef>

namespace {

// Amounts are 0 for nothing and 255 for all.
uint8_t combined(MaskOperation op, int old, int amount) {
    switch (op) {
    case kMaskAdd:
        return static_cast<uint8_t>(std::min(old + amount, 255));
    case kMaskSubtract:
        return static_cast<uint8_t>(std::max(old - amount, 0));
    case kMaskIntersect:
        // The added 127 rounds to the nearest: 128 and 127 give 16383 / 255 = 64, where plain
        // division would give 63.
        return static_cast<uint8_t>((old * amount + 127) / 255);
    default:
        return static_cast<uint8_t>(amount);
    }
}

// Places are those of the document.
void load_amounts(picture& p, const Rect& r, MaskOperation op,
                  const std::function<void(int y, std::span<uint8_t>)>& get) {
    const int width = RectWidthOf(r);
    std::vector<uint32_t> row(width);
    std::vector<uint8_t> amounts(width);
    for (int y = r.top; y < r.bottom; ++y) {
        get(y, amounts);
        p.color_plane->pb_get(y - p.offset_v, r.left - p.offset_h, width, row.data());
        // The pixel's old amount is the left operand, so subtracting takes the mask away from the
        // selection and not the reverse.
        for (int x = 0; x < width; ++x)
            row[x] = with_top_byte(row[x], kUnselected - combined(op, selected_amount(row[x]), amounts[x]));
        p.color_plane->pb_put(y - p.offset_v, r.left - p.offset_h, width, row.data());
    }
}

void load_user_mask(picture& p, const Rect& r, const mask_entry& entry, const Rect& extent, MaskOperation op) {
    load_amounts(p, r, op, [&](int y, std::span<uint8_t> amounts) {
        // The value for places beyond the mask is given in stored form, so that the conversion
        // below turns it into 0. For an inverted channel that is 255.
        get_mask_values(*entry.mask, extent, by_polarity(entry, 0), y, r.left, amounts);
        for (uint8_t& value : amounts)
            value = by_polarity(entry, value);
    });
}

// A layer's mask may reach beyond the page, where nothing is selected.
void store_user_mask(picture& p, const mask_entry& entry, const Rect& extent, MaskOperation op) {
    Rect r = extent;
    // Returning here also leaves the outside value as it was.
    if (entry.kind != MaskKind::LayerMask && !SectRect(&p.bounds, &extent, &r)) return;
    const int width = RectWidthOf(r);
    std::vector<uint32_t> row(width);
    std::vector<uint8_t> values(width);
    for (int y = r.top; y < r.bottom; ++y) {
        const SpanPart inside = clip_span({false, y, r.left, width}, p.bounds);
        // Columns off the page keep this filling, since only the part inside is read over it.
        std::ranges::fill(row, kUnselectedBits);
        if (inside.count > 0)
            p.color_plane->pb_get(y - p.offset_v, r.left + inside.skip - p.offset_h, inside.count, &row[inside.skip]);
        get_mask_values(*entry.mask, extent, 0, y, r.left, values);
        // In an inverted channel a stored 155 means 100. Adding a selected 50 gives 150, which is
        // stored as 105.
        for (int x = 0; x < width; ++x)
            values[x] = by_polarity(entry, combined(op, by_polarity(entry, values[x]), selected_amount(row[x])));
        entry.mask->pixels->pb_put_mask_packed(y - extent.top, r.left - extent.left, width, values.data());
    }
    // Nothing is selected out there, so the amount is 0: adding and subtracting keep the outside
    // value, while replacing and intersecting make it 0.
    entry.mask->SetOutside(combined(op, entry.mask->Outside(), 0));
}

// Undo is saved and the old marquee invalidated while the previous selection is still there. The
// load callback then combines with whatever amounts remain in the pixels, so it has to run after
// the clearing and before the selection is marked dirty.
void load_into_selection(canvas* doc, MaskOperation op, const std::function<void()>& load) {
    tell_if_outside_ends();
    save_selection_undo(doc, token_load_selection);
    inval_marquee(doc);
    // The condition covers both tests: the selection is cleared when replacing or when there is
    // none. Otherwise only the friskets go, because the old amounts are still needed for
    // combining.
    op == kMaskReplace || !is_selection(doc, nullptr) ? clear_selection(doc) : delete_all_friskets(doc);
    doc->rect_selection = false;
    load();
    dirty_selection(nullptr);
    external_set_pencil(kDrawInside);
    finish_mask_command(doc);
}

struct selection_exchange {
    int16_t kind = 0, index = 0;
    MaskOperation op = kMaskReplace;
    int16_t named = 0;
    Str255 name = {};

    // The operation may come from a script, so the proc_ functions check it before acting.
    bool valid() const { return op >= kMaskReplace && op <= kMaskIntersect; }
};
// The order matters, because the commands take parts of this table by position: the first three
// for loading, the third alone for a layer, and four or five for saving, depending on whether a
// name was given.
constexpr token_field kFields[] = {
    {"mask_type", kShortField, offsetof(selection_exchange, kind), 2, 4, {428}},
    {"index", kShortField, offsetof(selection_exchange, index), 0, kMostChannels, {429}},
    {"op", kShortField, offsetof(selection_exchange, op), 0, 3, {430, list_row::kRadioButtons, 4}},
    {"record_name_code", kShortField, offsetof(selection_exchange, named), 0, 1, {0, list_row::kNone}},
    {nullptr, kStringField, offsetof(selection_exchange, name), 1, 0, {0, list_row::kNone}, true},
};
constexpr auto kLoadFields = std::span(kFields).first(3), kOperationField = std::span(kFields).subspan(2, 1);

} // namespace

// Inverting twice gives the value back, so the same call converts in both directions: 200 becomes
// 55 and 55 becomes 200. Layer masks are exempt even though new_layer_mask sets view_masked on
// them; their values are amounts already.
uint8_t by_polarity(const mask_entry& entry, uint8_t value) {
    return entry.mask->view_masked && entry.kind != MaskKind::LayerMask ? ~value : value;
}

// A null entry means a new channel, and the name is applied only then. The document must be the
// main one, which is also where script indices are counted.
void save_mask_from_selection(canvas* doc, mask_entry* entry, MaskOperation op, const unsigned char* name) {
    if (!doc || doc != canvas::main_buffer || (entry && !is_channel(entry))) return;
    selection_exchange record{MaskKind::DocumentChannel, get_mask_script_index(entry), op, name != nullptr};
    // Index 0 in the record stands for a new channel, replacing the -1 that a null entry yields.
    if (!entry)
        record.index = 0, entry = add_channel(doc, name, token_new_mask);
    else if (!save_mask_for_undo(doc, entry, mask_extent(doc, *entry), token_save_selection))
        return;
    if (!entry || !can_be_undone()) return;
    // A layer's channel is filled from the top bytes of that layer's own pixels, everything else
    // from the document's selection.
    picture& source = entry->kind == MaskKind::LayerChannel ? *static_cast<picture*>(entry->layer) : *doc;
    store_user_mask(source, *entry, mask_extent(doc, *entry), op);
    record.kind = entry->kind;
    SetPascal(record.name, mask_title(*entry));
    rec_fields(token_save_selection, std::span(kFields).first(name ? 5 : 4), &record);
    finish_mask_command(doc);
}

void load_mask_to_selection(canvas* doc, mask_entry* entry, MaskOperation op) {
    if (!doc || !is_channel(entry)) return;
    const selection_exchange record{entry->kind, get_mask_script_index(entry), op};
    const Rect extent = mask_extent(doc, *entry);
    // This writes into the layer's own pixels and leaves the document's selection alone, so it
    // saves the layer for undo instead of going through load_into_selection.
    if (entry->kind == MaskKind::LayerChannel) {
        auto* item = static_cast<layer*>(entry->layer);
        save_floating_for_undo(doc, item, nullptr, token_load_selection);
        load_user_mask(*item, item->bounds, *entry, extent, op);
        finish_mask_command(doc);
    } else {
        load_into_selection(doc, op, [&] { load_user_mask(*doc, doc->whole(), *entry, extent, op); });
        select_mask(doc, get_nth_mask(doc, 0));
    }
    rec_fields(token_load_selection, kLoadFields, &record);
}

void load_layer_to_selection(canvas* doc, picture* item, MaskOperation op) {
    Rect shared;
    if (!doc || !item || !SectRect(&item->bounds, &doc->bounds, &shared)) return;
    std::vector<uint32_t> row(RectWidthOf(shared));
    const auto opacity = [&](int y, std::span<uint8_t> amounts) {
        // Rows and columns beyond the overlap stay 0, so replacing or intersecting deselects them.
        std::ranges::fill(amounts, 0);
        if (y < shared.top || y >= shared.bottom) return;
        read_wet_combined(item, {false, y - item->offset_v, shared.left - item->offset_h, RectWidthOf(shared)},
                          row.data());
        // Amounts are indexed by document column, which relies on the document's whole rectangle
        // starting at column 0.
        std::ranges::transform(row, amounts.begin() + shared.left, selected_amount);
    };
    load_into_selection(doc, op, [&] { load_amounts(*doc, doc->whole(), op, opacity); });
    const selection_exchange record{0, 0, op};
    rec_fields(token_load_selection_from_layer, kOperationField, &record);
}

// Counts from 1 among entries of the same kind, so the second document channel gives 2. Null, or
// an entry not in the main document's list, gives -1.
int16_t get_mask_script_index(const mask_entry* entry) {
    if (!entry || !canvas::main_buffer) return -1;
    int16_t index = 0;
    for (const mask_entry* other : mask_lines(canvas::main_buffer)) {
        index += other->kind == entry->kind;
        if (other == entry) return index;
    }
    return -1;
}

mask_entry* get_scripted_mask(int16_t kind, int16_t index) {
    if (!canvas::main_buffer) return nullptr;
    // Index 0 returns the first line whatever its kind. Otherwise the index drops by one at each
    // match: from 2, the first match leaves 1 and the second reaches 0 and is returned.
    for (mask_entry* entry : mask_lines(canvas::main_buffer))
        if (index == 0 || (entry->kind == kind && counts_in_script(*entry) && --index == 0)) return entry;
    return nullptr;
}

bool proc_save_selection(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool alternate) {
    selection_exchange read;
    if (!handle_fields(token_save_selection, kFields, &read, mode, channel, header, cursor, alternate) || !read.valid())
        return false;
    // For index 0 the entry found only shows that the list has a line; null is passed on so that a
    // new channel is made. An index without a match does nothing, yet the call still returns true.
    if (mask_entry* entry = mode == kPlayMode ? get_scripted_mask(read.kind, read.index) : nullptr)
        save_mask_from_selection(canvas::main_buffer, read.index ? entry : nullptr, read.op,
                                 read.named ? read.name : nullptr);
    return true;
}

bool proc_load_selection(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool alternate) {
    selection_exchange read;
    if (!handle_fields(token_load_selection, kLoadFields, &read, mode, channel, header, cursor, alternate) ||
        !read.valid())
        return false;
    // No match gives null, which load_mask_to_selection ignores, as it does entries that are no
    // channels.
    if (mode == kPlayMode)
        load_mask_to_selection(canvas::main_buffer, get_scripted_mask(read.kind, read.index), read.op);
    return true;
}

bool proc_load_selection_from_layer(int16_t mode, session_channel* channel, token_header* header, char** cursor,
                                    bool alternate) {
    selection_exchange read;
    if (!handle_fields(token_load_selection_from_layer, kOperationField, &read, mode, channel, header, cursor,
                       alternate) ||
        !read.valid())
        return false;
    // A current layer that is no picture becomes null in the cast, and the load then returns
    // without changes.
    if (canvas* doc = canvas::main_buffer; doc && mode == kPlayMode)
        load_layer_to_selection(doc, dynamic_cast<picture*>(doc->current_layer), read.op);
    return true;
}
