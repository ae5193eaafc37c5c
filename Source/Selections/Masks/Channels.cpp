/*
 * Manages two linked lists: the channels that a picture owns in user_masks, and the document's
 * mask list, whose entries merely point at masks. new_user_mask makes a channel with its pixels,
 * and new_mask files an entry for an existing one at a place that depends on its kind. The
 * visibility queries read the flags on the masks themselves, not the entries. Teardown frees a
 * document's entries before its channels.
 */
#include "Source/Selections/Masks/Channels.h"

#include <algorithm>
#include <new>

#include "Platform/Basics/Text.h"
#include "RIPLib/Source/Raster/LayerSampling.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Document/EngineViews.h"
#include "Source/Document/Picture.h"
#include "Source/Palettes/UpdateCategories.h"
#include "Source/Selections/Masks/LayerMasks.h"

namespace {

constexpr size_t kLongestEntryName = sizeof(mask_entry::name) - 1;

// Whether an entry lies behind the channels of the document, which come last.
bool is_document_channel(const queue* entry) {
    return static_cast<const mask_entry*>(entry)->kind == MaskKind::DocumentChannel;
}

} // namespace

mask_entry* new_mask(canvas* doc, picture* p, uint8_t kind, const unsigned char* name, user_mask* mask) {
    if (kind == MaskKind::Transparency || kind > MaskKind::LayerMask) return nullptr;
    auto* entry = new (std::nothrow) mask_entry;
    if (!entry) return nullptr;
    entry->kind = kind;
    entry->mask = mask;

    queue* list = &doc->masks;
    queue* after = list;
    switch (kind) {
    case MaskKind::DocumentChannel:
        after = list->prev;
        break;
    // Goes in front of the first document channel, so behind the layer channels already listed.
    // With no document channel the walk ends at the list head, whose prev is the last entry.
    case MaskKind::LayerChannel: {
        queue* first = list->next;
        while (first != list && !is_document_channel(first))
            first = first->next;
        after = first->prev;
        break;
    }
    // The caller's mask and name are ignored here: both come from the layer. The entry goes
    // second, behind the image, or first if the list is empty.
    case MaskKind::LayerMask:
        entry->mask = p->layer_mask;
        after = list->next;
        break;
    default:
        break;
    }
    if (kind == MaskKind::LayerChannel || kind == MaskKind::LayerMask) entry->layer = p;

    if (kind == MaskKind::LayerMask) {
        SetPascal(entry->name, std::string(TextOf(p->name)) + IndexedString(400, 208), kLongestEntryName);
    } else {
        SetPascal(entry->name, TextOf(name), kLongestEntryName);
    }
    insqueue(after, entry);
    return entry;
}

// Null deselects everything and clears selected_mask, but sends no update for the palette.
void select_mask(canvas* doc, mask_entry* entry) {
    for (mask_entry* other : listed<mask_entry>(doc->masks))
        other->selected = false;
    if (entry) {
        entry->selected = true;
        update_void_dispatcher(UpdateCategory::MaskList, true);
    }
    doc->selected_mask = entry;
}

user_mask* new_user_mask(canvas* doc, picture* p, const unsigned char* name) {
    constexpr int kMostChannels = 32;
    if (countqueue(&p->user_masks) >= kMostChannels) return nullptr;
    auto* mask = new user_mask;
    // Width is counted in cells of four values, rounded up: 5 pixels take (5 + 3) / 4 = 2 cells.
    picture_database::new_database(mask->pixels, p, (p->width + 3) / 4, p->height, 0, kPixelData, false, 0, 0);
    if (!mask->pixels.valid()) {
        delete mask;
        return nullptr;
    }
    SetPascal(mask->name, TextOf(name), sizeof mask->name - 1);
    insqueue(p->user_masks.prev, mask);
    return mask;
}

void dispose_user_mask(user_mask* mask) { delete mask; }

void dispose_mask_params(picture* p) {
    if (!p) return;
    if (auto* doc = dynamic_cast<canvas*>(p)) {
        // Cleared first, since it points at an entry that the next line frees.
        doc->selected_mask = nullptr;
        free_records<mask_entry>(doc->masks);
    }
    free_records<user_mask>(p->user_masks, dispose_user_mask);
}

uint32_t load_pixel_mask(picture* p, user_mask* mask, int16_t x, int16_t y) {
    const PictureView view = view_picture(p);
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
    // The layer's own mask was ruled out above, so a true answer can only come from a document's
    // current layer. That makes both the cast and the unchecked pointers valid.
    if (is_layer_mask_visible(p)) return static_cast<canvas*>(p)->current_layer->layer_mask;
    if (p->kind != CruiserKind::Layer) return nullptr;
    for (user_mask* mask : listed<user_mask>(p->user_masks))
        if (mask->visible) return mask;
    return nullptr;
}

void mask_list_reset() {}
