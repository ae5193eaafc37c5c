/*
 * Creates, places and frees the masks of layers, and reads them in document coordinates. A mask's
 * extent is stored relative to the placement's corner, and GetFullRect turns it back into document
 * coordinates for the tile reader and the painting origin. Positions beyond the database take
 * outside_value.
 */
#include "Source/Selections/Masks/LayerMasks.h"

#include <algorithm>
#include <cstring>

#include "Platform/Drawing/Regions.h"
#include "Source/Document/Picture.h"
#include "Source/Palettes/Lists/Thumbnails.h"
#include "Source/strokes/StrokeDriver.h"

Rect layer_mask::GetFullRect() const {
    Rect full = mask_rect;
    OffsetRect(&full, placement.left, placement.top);
    return full;
}

const uint8_t* layer_mask::GetApplyTile(int16_t row, int16_t column) {
    constexpr int kRow = 4 * kTileSide;
    // One buffer serves every mask, so a second call overwrites the tile of the first.
    static std::array<uint8_t, kRow * kTileSide> block;
    block.fill(outside_value);
    const Rect full = GetFullRect();
    const int y = row - full.top, x = column - full.left;
    const int first = std::max(x, 0), count = std::min(RectWidthOf(full), x + kRow) - first;
    if (count < 1) return block.data();
    // For a mask that begins at 300 and a tile at column 240, x is -60: reading starts at mask
    // column 0 and lands 60 bytes into the row, and the bytes before it keep the outside value.
    for (int i = std::max(y, 0); i < std::min(RectHeightOf(full), y + kTileSide); ++i)
        pixels->pb_get_mask_packed(i, first, count, &block[(i - y) * kRow + first - x], false);
    return block.data();
}

namespace {

struct Origin {
    int16_t h = 0, v = 0;
};
Origin origin_of(cruiser* item) {
    if (!item) item = main_drawing_picture;
    if (!item) return {};
    const bool mask_is_painted = main_drawing_mask && main_drawing_mask->kind == MaskKind::LayerMask;
    if (!mask_is_painted || !item->layer_mask) return {item->offset_h, item->offset_v};
    const Rect full = item->layer_mask->GetFullRect();
    return {full.left, full.top};
}

} // namespace

int16_t GetOrgX(cruiser* item) { return origin_of(item).h; }
int16_t GetOrgY(cruiser* item) { return origin_of(item).v; }

bool new_layer_mask(cruiser* item, const Rect& rect, uint8_t value) {
    // The cache and the view flags are reset even when the item already has a mask and the call
    // returns false.
    item->DestroyLMCache();
    item->cache_dirty = true;
    item->view_mask = item->view_mask_only = item->view_mask_over = false;
    if (item->layer_mask) return false;

    Rect all;
    UnionRect(&item->bounds, &rect, &all);
    auto* mask = new layer_mask;
    // The multiplication repeats the value in all four bytes of a cell: 128 gives 0x80808080.
    picture_database::new_database(mask->pixels, dynamic_cast<picture*>(item), (RectWidthOf(all) + 3) / 4,
                                   RectHeightOf(all), value * 0x01010101u, kPixelData, false, 0, 0);
    if (!mask->pixels.valid()) {
        delete mask;
        return false;
    }
    mask->outside_value = value;
    mask->view_masked = true;
    mask->placement = item->bounds;
    mask->mask_rect = all;
    // With bounds from 50 and a rectangle from 20, the mask's left becomes 20 - 50 = -30.
    OffsetRect(&mask->mask_rect, -mask->placement.left, -mask->placement.top);
    item->layer_mask = mask;
    return true;
}

void dispose_layer_mask(cruiser* item) {
    if (item && item->layer_mask) dispose_layer_mask(std::exchange(item->layer_mask, nullptr));
}

void dispose_layer_mask(layer_mask* mask) {
    const canvas* doc = canvas::main_buffer;
    // Must come before the delete, as the thumbnails are told by the mask's pointer.
    if (doc && doc->thumbnails) doc->thumbnails->Dirty(mask);
    delete mask;
}
