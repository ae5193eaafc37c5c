/*
 * Keeps the channels of pictures and the list of masks that a document offers, headed by a line
 * for the image. Adding or deleting a channel doesn't touch that list: the functions that read it
 * go through follow_masks first, which compares the lines with the current layer and the
 * document's channels. start_mask_list must have put in the image line before, as an empty list is
 * left empty. Visibility is a flag in each mask, from which update_canvas_view_mask derives the
 * view flags of the current document. Pixel functions work in a mask's own places, and
 * get_mask_values and clear_mask_rect translate from those of the document.
 */
#include "Source/Document/Masks/Channels.h"

#include "Platform/Basics/Text.h"
#include "Platform/Controls/Controls.h"
#include "Platform/Drawing/Regions.h"
#include "Platform/Events/EventQueue.h"
#include "Platform/Menus/Menus.h"
#include "RIPLib/Source/PicDB/PictureDatabase.h"
#include "RIPLib/Source/Raster/LayerSampling.h"
#include "RIPLib/Source/Raster/PictureView.h"
#include "Source/Core/Queue.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Core/Utilities.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/Hints.h"
#include "Source/Document/Changes.h"
#include "Source/Document/Compositing/Span.h"
#include "Source/Document/DocumentHooks.h"
#include "Source/Document/EngineViews.h"
#include "Source/Document/Masks/LayerMasks.h"
#include "Source/Document/Picture.h"
#include "Source/Document/Thumbnails.h"

#include <algorithm>
#include <new>

namespace {

// With the counter at 3 the name ends in " 3" and the counter becomes 4. Deleting a channel gives
// no number back. Without a document the name is the bare stem.
std::string generate_mask_name(canvas* doc, const cruiser* of_layer) {
    constexpr int16_t kChannel = 14, kChannelOfLayer = 23;
    const std::string stem = of_layer ? std::string(TextOf(of_layer->name)) + IndexedString(kTextList, kChannelOfLayer)
                                      : IndexedString(kTextList, kChannel);
    return doc ? stem + ' ' + std::to_string(doc->mask_name_counter++) : stem;
}

// Relies on the order of the MaskKind values, as is_channel does: a kind added at or above
// LayerChannel counts as a layer's.
bool belongs_to_layer(const mask_entry& entry) { return entry.kind >= MaskKind::LayerChannel; }

// Puts the lines of a document's masks behind one another, new ones for new masks; the old ones that are left over go.
class MaskLines {
public:
    // Starting at the image's line keeps that line first and out of reach of Finish. The list must
    // not be empty here.
    explicit MaskLines(const canvas& doc) : doc_(doc), last_(doc.masks.next) {}

    void Add(uint8_t kind, cruiser* item, user_mask* mask) {
        const auto is_its_line = [&](const queue* at) {
            const auto& line = *static_cast<const mask_entry*>(at);
            // The pointers are compared and not followed, since the mask of an old line may have
            // been deleted already.
            return line.kind == kind && line.layer == item && line.mask == mask;
        };
        queue* found = last_->next;
        while (found != &doc_.masks && !is_its_line(found))
            found = found->next;
        // Three cases: no such line yet, so one is made; it stands further back, so it moves up;
        // or it is next already and nothing changes. From image, A, B, C with A and C wanted,
        // Add(C) makes image, A, C, B, and Finish then deletes B.
        if (found == &doc_.masks) {
            insqueue(last_, new mask_entry{{}, kind, false, item, mask});
            changed_ = true;
        } else if (found != last_->next) {
            remqueue(found);
            insqueue(last_, found);
            changed_ = true;
        }
        last_ = last_->next;
    }

    // True when the list has changed.
    bool Finish() {
        while (last_->next != &doc_.masks) {
            auto* gone = static_cast<mask_entry*>(last_->next);
            // The selection has to go to the image before its line is freed, or selected_mask
            // would point to deleted memory.
            if (gone == doc_.selected_mask) {
                doc_.selected_mask = static_cast<mask_entry*>(doc_.masks.next);
                doc_.selected_mask->selected = true;
            }
            remqueue(gone);
            delete gone;
            changed_ = true;
        }
        return changed_;
    }

private:
    const canvas& doc_;
    queue* last_;
    bool changed_ = false;
};

} // namespace

// The order of the Add calls is the order of the list: the current layer's mask, its channels,
// then the document's. Another current layer therefore exchanges the layer lines at the next
// reading.
void follow_masks(const canvas* doc) {
    if (emptyqueue(&doc->masks)) return;
    MaskLines lines(*doc);
    cruiser* current = doc->current_layer;
    if (current && current->layer_mask) lines.Add(MaskKind::LayerMask, current, current->layer_mask);
    if (current && (current->kind == CruiserKind::Layer || current->kind == CruiserKind::WaterColor))
        for (user_mask* channel : listed<user_mask>(static_cast<picture*>(current)->user_masks))
            lines.Add(MaskKind::LayerChannel, current, channel);
    for (queue* channel = doc->user_masks.next; channel != &doc->user_masks; channel = channel->next)
        lines.Add(MaskKind::DocumentChannel, nullptr, static_cast<user_mask*>(channel));
    if (!lines.Finish()) return;
    note_change(Change::masks);
    if (doc == canvas::main_buffer) note_change(Change::mask_lines);
}

listed<mask_entry> mask_lines(const canvas* doc) {
    follow_masks(doc);
    return listed<mask_entry>(doc->masks);
}

// Bringing the list in step first may itself move the selection to the image, when the selected
// mask is gone.
mask_entry* canvas::get_selected_mask() const {
    follow_masks(this);
    return selected_mask;
}

void start_mask_list(canvas* doc) {
    doc->mask_name_counter = 1;
    // A default entry is the image's line: kind Image and no mask. Selecting it reads the list,
    // which adds lines for channels that exist already.
    insqueue(&doc->masks, new mask_entry);
    select_mask(doc, get_nth_mask(doc, 0));
}

// The entry must still be a line of this document, as its pointer is kept in selected_mask.
void select_mask(canvas* doc, mask_entry* entry) {
    bool looks_other = false;
    for (mask_entry* other : mask_lines(doc)) {
        // The old flag is compared before it is overwritten below. Only a visible layer mask that
        // gains or loses the selection calls for a redraw.
        const bool chosen = other == entry;
        // The mask of a layer shows in place of its colours while it is chosen.
        looks_other |= other->kind == MaskKind::LayerMask && other->mask->visible && other->selected != chosen;
        other->selected = chosen;
    }
    doc->selected_mask = entry;
    if (looks_other) doc->Invalidate();
    note_change(Change::masks);
}

// The image counts too: with two channels and no layer mask the result is 3.
int16_t num_masks(canvas* doc) {
    follow_masks(doc);
    return countqueue(&doc->masks);
}

mask_entry* get_nth_mask(canvas* doc, int n) {
    for (mask_entry* entry : mask_lines(doc))
        if (n-- == 0) return entry;
    return nullptr;
}

// A null mask finds the image's line, the one without a mask.
mask_entry* get_mask_line(const canvas* doc, const user_mask* mask) {
    for (mask_entry* entry : mask_lines(doc))
        if (entry->mask == mask) return entry;
    return nullptr;
}

std::string mask_title(const mask_entry& entry) {
    constexpr int16_t kImage = 22, kMaskOfLayer = 208;
    if (!entry.mask) return IndexedString(kTextList, kImage);
    if (entry.kind != MaskKind::LayerMask) return std::string(TextOf(entry.mask->name));
    return std::string(TextOf(entry.layer->name)) + IndexedString(kTextList, kMaskOfLayer);
}

// Place 0 is refused because it would be the image.
mask_entry* get_indexed_mask(int n) { return n > 0 ? get_nth_mask(canvas::main_buffer, n) : nullptr; }

int16_t stuff_mask_menu(MenuRef menu) {
    int16_t selected = 0;
    for (int16_t n = 1; const mask_entry* entry = get_indexed_mask(n); ++n) {
        // The divider comes only before the first name, and only when the menu has items above it.
        if (n == 1 && CountMenuItems(menu)) AppendMenu(menu, PStr("(-"));
        // AppendMenu reads characters such as "(" and "/" as commands, so a placeholder goes in
        // first and SetMenuItemText then sets the name literally.
        AppendMenu(menu, PStr("XX"));
        SetMenuItemText(menu, CountMenuItems(menu), PStr(mask_title(*entry)));
        // Counted among the names, not the menu's items: behind two items and a divider, place 1
        // is item 4.
        if (entry->selected) selected = n;
    }
    return selected;
}

user_mask* new_user_mask(canvas* doc, picture* p, const unsigned char* name) {
    constexpr int16_t kTooManyChannels = 569;
    if (countqueue(&p->user_masks) >= kMostChannels) return note_alert(kTooManyChannels), nullptr;
    auto* mask = new user_mask;
    // A failure here gives null without a message, unlike the limit above, and uses up no number
    // of the name counter.
    if (!new_mask_database(mask->pixels, p, p->height, p->width, 0)) {
        delete mask;
        return nullptr;
    }
    // A document's own channel is named without a layer. One byte of the Str63 holds the length,
    // which leaves 63 for the text.
    SetPascal(mask->name, name ? std::string(TextOf(name)) : generate_mask_name(doc, p == doc ? nullptr : p),
              sizeof mask->name - 1);
    insqueue(p->user_masks.prev, mask);
    return mask;
}

// The thumbnails and the hook are told while the mask still exists. It must be out of its queue by
// then, as nothing here unlinks it.
void dispose_user_mask(user_mask* mask) {
    CThumbnails::Forget(mask);
    document_hooks.item_replaced(mask, nullptr);
    delete mask;
}

void dispose_mask_params(picture* p) {
    if (!p) return;
    if (auto* doc = dynamic_cast<canvas*>(p)) {
        // Emptying the list first also stops follow_masks from making new lines for this document,
        // since it returns at once on an empty list.
        doc->selected_mask = nullptr;
        free_records<mask_entry>(doc->masks);
    }
    free_records<user_mask>(p->user_masks, dispose_user_mask);
}

// The coordinates count from the mask's own corner; for a layer mask that needn't be the corner of
// its layer.
uint32_t load_pixel_mask(picture* p, user_mask* mask, int16_t x, int16_t y) {
    PictureView view = view_picture(p);
    if (const auto* own = dynamic_cast<const layer_mask*>(mask)) { // it may reach further than its layer
        view.width = RectWidthOf(own->mask_rect);
        view.height = RectHeightOf(own->mask_rect);
    }
    int column = x, row = y;
    wrap_coord(view, column, row);
    return mask->pixels->GetMaskPixel(row, column);
}

bool is_layer_mask_visible(picture* p) {
    if (p->layer_mask && p->layer_mask->visible) return true;
    const auto* doc = dynamic_cast<const canvas*>(p);
    const cruiser* current = doc ? doc->current_layer : nullptr;
    return current && current->layer_mask && current->layer_mask->visible;
}

user_mask* get_visible_user_mask(picture* p) {
    if (p->layer_mask && p->layer_mask->visible) return p->layer_mask;
    // The picture's own mask has been ruled out above, so only the document branch can have said
    // yes, and the cast to canvas holds.
    if (is_layer_mask_visible(p)) return static_cast<canvas*>(p)->current_layer->layer_mask;
    if (p->kind != CruiserKind::Layer) return nullptr;
    for (user_mask* mask : listed<user_mask>(p->user_masks))
        if (mask->visible) return mask;
    return nullptr;
}

bool new_mask_database(picture_database& pixels, picture* owner, int height, int width, uint8_t value) {
    // Four values share a 32-bit cell, so the width is rounded up: 10 values take 3 cells. The
    // multiplication repeats the value in all four bytes, 0x80 becoming 0x80808080.
    picture_database::new_database(pixels, owner, (width + 3) / 4, height, value * 0x01010101u, kPixelData, false, 0,
                                   0);
    return pixels.valid();
}

void delete_user_mask(picture*, user_mask* mask) {
    // Unlinked first, because disposing frees the queue links with the mask. Its line in the mask
    // list goes at the next reading.
    remqueue(mask);
    dispose_user_mask(mask);
}

// Both rectangles are in the same coordinates. With `from` starting at column 10 and `to` at 4,
// the mask's column 0 lands in column 6, and the six before it get the outside value.
bool relay_mask(picture_database& out, const user_mask& mask, const Rect& from, const Rect& to, picture* owner) {
    if (!new_mask_database(out, owner, RectHeightOf(to), RectWidthOf(to), mask.Outside())) return false;
    std::vector<uint8_t> row(RectWidthOf(to));
    for (int y = to.top; y < to.bottom; ++y) {
        get_mask_values(mask, from, mask.Outside(), y, to.left, row);
        // A row of nothing but the outside value needs no writing, since the new database was made
        // with that value.
        if (std::ranges::count(row, mask.Outside()) != std::ssize(row))
            out->pb_put_mask_packed(y - to.top, 0, RectWidthOf(to), row.data());
    }
    return true;
}

// A layer mask carries its own place in the document, while a layer's channel is as large as the
// layer and lies at its offset. The image and document channels give the whole document.
Rect mask_extent(const canvas* doc, const mask_entry& entry) {
    if (entry.kind == MaskKind::LayerMask) return static_cast<const layer_mask*>(entry.mask)->GetFullRect();
    if (entry.kind != MaskKind::LayerChannel) return doc->whole();
    Rect r = static_cast<const picture*>(entry.layer)->whole();
    OffsetRect(&r, entry.layer->offset_h, entry.layer->offset_v);
    return r;
}

void clear_user_mask_rect(user_mask* mask, const Rect& r) {
    // The limit at 0 keeps a rectangle with a negative width from asking for a huge vector.
    const std::vector<uint8_t> row(std::max(RectWidthOf(r), 0), 255);
    for (int y = r.top; y < r.bottom; ++y)
        mask->pixels->pb_put_mask_packed(y, r.left, RectWidthOf(r), row.data());
}

void clear_mask_rect(mask_entry* entry, const Rect& r) {
    if (!is_channel(entry)) return;
    const Rect extent = mask_extent(canvas::main_buffer, *entry);
    Rect own;
    // When the two don't meet, SectRect gives an empty rectangle and no row is written. Otherwise,
    // with the extent starting at 20, columns 15 to 50 become 20 to 50 and then 0 to 30 in the
    // mask.
    SectRect(&r, &extent, &own);
    OffsetRect(&own, -extent.left, -extent.top);
    clear_user_mask_rect(entry->mask, own);
}

// Blends down the left and the right column by the fraction of y, then between the two results by
// that of x.
uint32_t pb_get_tmap_mask(picture* p, user_mask* mask, Fixed x, Fixed y) {
    const auto inside = [](int64_t at, int size) {
        // Values belong to pixel centres, hence the half pixel taken off: 2.5 is exactly column 2,
        // and 3.0 lies midway between 2 and 3. The upper limit keeps the whole part at size - 2,
        // so that a neighbour follows.
        return static_cast<int>(
            std::clamp<int64_t>(at - kFixedOne / 2, 0, std::max(size * kFixedOne - kFixedOne - 1, 0)));
    };
    // The 16-bit fraction is halved to 15 bits: from 100 to 200 at 0x8000 gives 100 * 16384 >> 15
    // = 50, so 150.
    const auto between = [](int a, int b, int at) { return a + ((b - a) * ((at & 0xFFFF) / 2) >> 15); };
    x = inside(x, p->width), y = inside(y, p->height);
    const auto value = [&](int dx, int dy) {
        // The limits matter for a picture one pixel wide or high, which has no neighbour and uses
        // the same pixel twice.
        return static_cast<int>(mask->pixels->GetMaskPixel(std::min((y >> 16) + dy, p->height - 1),
                                                           std::min((x >> 16) + dx, p->width - 1)) >>
                                24);
    };
    return static_cast<uint32_t>(between(between(value(0, 0), value(0, 1), y), between(value(1, 0), value(1, 1), y), x))
           << 24;
}

bool mask_is_visible(const mask_entry* entry) {
    return entry->mask ? entry->mask->visible : !canvas::main_buffer || !canvas::main_buffer->view_mask_only;
}

// Counts the document's visible channels and at most one layer mask; channels of the current layer
// are left out. Call it after a change of any visible flag, as the view flags aren't kept in step
// otherwise.
int16_t update_canvas_view_mask() {
    canvas* doc = canvas::main_buffer;
    if (!doc) return 0;
    int16_t shown = is_layer_mask_visible(doc);
    for (const user_mask* channel : listed<user_mask>(doc->user_masks))
        shown += channel->visible;
    doc->view_mask = shown > 0;
    // The image comes back as soon as a second mask is shown or the last one hidden;
    // view_mask_over depends on this and is set after it.
    if (shown != 1) doc->view_mask_only = false;
    doc->view_mask_over = doc->view_mask && !doc->view_mask_only;
    return shown;
}

void set_floater_mask_visibility(cruiser* item) {
    const bool shown = item->kind == CruiserKind::Layer ? get_visible_user_mask(static_cast<picture*>(item)) != nullptr
                                                        : item->layer_mask && item->layer_mask->visible;
    // A layer's mask shows in place of its colours and not as an overlay, so both flags are equal.
    item->view_mask = item->view_mask_only = shown;
    item->view_mask_over = false;
}

int16_t set_mask_visibility(canvas* doc, mask_entry* entry, bool on) {
    // Taken before anything changes, to tell whether a redraw is due.
    const bool changes = mask_is_visible(entry) != on;
    if (!entry->mask) {
        constexpr int16_t kWithOneChannel = 348;
        // The refusal leaves all as it was and still returns the count.
        if (const int16_t shown = update_canvas_view_mask(); !on && shown != 1)
            return SysBeep(1), show_hint(kWithOneChannel), shown;
        doc->view_mask_only = !on;
    } else {
        // A layer shows one mask at a time.
        for (mask_entry* other : mask_lines(doc))
            if (on && belongs_to_layer(*entry) && belongs_to_layer(*other)) other->mask->visible = false;
        // Comes after the loop, which has switched off this mask too. Channels of the document
        // aren't touched there and can show together.
        entry->mask->visible = on;
        if (entry->layer) set_floater_mask_visibility(entry->layer);
    }
    if (changes) {
        doc->Invalidate();
        note_change(Change::masks);
    }
    return update_canvas_view_mask();
}

void temp_view_mask(bool on) {
    // One saved value serves the whole program, so each call with true needs its call with false
    // before the next: a second true would save the flag that the first one set.
    static bool save_view_mask_only = false;
    canvas* doc = canvas::main_buffer;
    if (!doc) return;
    if (on) {
        save_view_mask_only = std::exchange(doc->view_mask_only, true);
        doc->view_mask = true;
        doc->view_mask_over = false;
    } else {
        doc->view_mask_only = save_view_mask_only;
        // Recomputes the two flags that were forced, and drops the restored one unless exactly one
        // mask is visible.
        update_canvas_view_mask();
    }
}

void get_mask_values(const user_mask& mask, const Rect& extent, uint8_t beyond, int y, int x, std::span<uint8_t> out) {
    // Filled first, so that places the clipping leaves out, or a row wholly above or below the
    // extent, keep this value.
    std::ranges::fill(out, beyond);
    const SpanPart part = clip_span({false, y, x, static_cast<int>(out.size())}, extent);
    if (part.count > 0)
        mask.pixels->pb_get_mask_packed(y - extent.top, x + part.skip - extent.left, part.count, &out[part.skip],
                                        false);
}
