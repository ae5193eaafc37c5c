/*
 * Makes, grows, copies and applies the masks that hide parts of layers. A mask's mask_rect ties
 * its database to the document, so document positions have its corner taken off before pixels are
 * read or written. initialize_layer_mask refuses an item that has a mask, which is why the copying
 * functions dispose of the old one first. Work that combines colours and mask runs through
 * for_rows, over the bounds of the layer. Growth goes by whole tiles through
 * layer_mask_cover_oversize, and match_layer_mask_tiles relies on that to bring older copies to
 * the same layout.
 */
#include "Source/Document/Masks/LayerMasks.h"

#include "Platform/Drawing/Regions.h"
#include "RIPLib/Source/Raster/PictureView.h"
#include "Source/Document/Compositing/DepthStack.h"
#include "Source/Document/Compositing/LayerStack.h"
#include "Source/Document/Compositing/Span.h"
#include "Source/Document/DigitalWet.h"
#include "Source/Document/DocumentHooks.h"
#include "Source/Document/EngineViews.h"
#include "Source/Document/Masks/Channels.h"
#include "Source/Document/Picture.h"
#include "Source/Document/PicturePixels.h"
#include "Source/Document/Selection.h"
#include "Source/Document/Thumbnails.h"

#include <algorithm>
#include <cstring>

// A layer tile has kTileSide pixels to a row but the block has four times that, so only the first
// quarter of each row is filled. All masks share the one static block.
const uint8_t* layer_mask::GetApplyTile(int16_t row, int16_t column) {
    constexpr int kRow = 4 * kTileSide;
    static std::array<uint8_t, kRow * kTileSide> block;
    // Clears what the previous call left, and gives the places where the mask doesn't reach their
    // value.
    for (int i = 0; i < kTileSide; ++i)
        std::fill_n(&block[i * kRow], kTileSide, Outside());
    const Rect full = GetFullRect();
    const int y = row - full.top, x = column - full.left;
    // With the tile starting 40 columns left of a mask 100 wide, x is -40, first is 0 and count is
    // 100; the values go to bytes 40 to 139 of each row.
    const int first = std::max(x, 0), count = std::min(RectWidthOf(full), x + kTileSide) - first;
    if (count < 1) return block.data();
    for (int i = std::max(y, 0); i < std::min(RectHeightOf(full), y + kTileSide); ++i)
        pixels->pb_get_mask_packed(i, first, count, &block[(i - y) * kRow + first - x], false);
    return block.data();
}

// The new constant doesn't change values already stored, so the places in the tiles beyond the
// mask are written too. Otherwise old values would appear there once the mask grows.
void layer_mask::SetOutside(uint8_t value) {
    pixels->SetConstValue(value * 0x01010101u);
    // The last tiles reach further than the mask does yet.
    const int width = RectWidthOf(mask_rect), height = RectHeightOf(mask_rect);
    const std::vector<uint8_t> row(pixels->GetXTiles() * kMaskTileWidth, value);
    for (int y = 0; y < pixels->GetYTiles() * kTileSide; ++y) {
        // Rows of the mask are written from its right edge on, those below it from the start. A
        // mask 1000 wide has two tiles, so columns 1000 to 1919 are set.
        const int x = y < height ? width : 0;
        pixels->pb_put_mask_packed(y, x, static_cast<int>(row.size()) - x, row.data());
    }
}

namespace {

struct Origin {
    int16_t h = 0, v = 0;
};
Origin origin_of(cruiser* item) {
    if (!item) item = main_drawing_picture;
    if (!item) return {};
    // While a layer mask is being painted, its corner counts instead of the layer's, as the two
    // can differ. Items without a mask keep their own offset.
    const bool mask_is_painted = main_drawing_mask && main_drawing_mask->kind == MaskKind::LayerMask;
    if (!mask_is_painted || !item->layer_mask) return {item->offset_h, item->offset_v};
    const Rect& full = item->layer_mask->GetFullRect();
    return {full.left, full.top};
}

} // namespace

int16_t GetOrgX(cruiser* item) { return origin_of(item).h; }
int16_t GetOrgY(cruiser* item) { return origin_of(item).v; }

bool new_layer_mask(cruiser* item, const Rect& rect, uint8_t value) {
    return initialize_layer_mask(item, item->bounds, rect, value);
}

bool initialize_layer_mask(cruiser* item, const Rect& a, const Rect& b, uint8_t value) {
    // The cache and the view flags are reset even when the item has a mask already and the result
    // is false.
    item->DestroyLMCache();
    item->cache_dirty = true;
    item->view_mask = item->view_mask_only = item->view_mask_over = false;
    if (item->layer_mask) return false;

    Rect all;
    UnionRect(&a, &b, &all);
    auto* mask = new layer_mask;
    if (!new_mask_database(mask->pixels, dynamic_cast<picture*>(item), RectHeightOf(all), RectWidthOf(all), value)) {
        delete mask;
        return false;
    }
    mask->view_masked = true;
    mask->mask_rect = all;
    // Set only once the database exists, so a failure leaves the item without a mask.
    item->layer_mask = mask;
    return true;
}

void dispose_layer_mask(cruiser* item) {
    // The item's pointer is cleared before the mask is deleted, so the item can't lead to a freed
    // mask meanwhile.
    if (item && item->layer_mask) dispose_layer_mask(std::exchange(item->layer_mask, nullptr));
}

void dispose_layer_mask(layer_mask* mask) {
    const canvas* doc = canvas::main_buffer;
    if (doc && doc->thumbnails) doc->thumbnails->Dirty(mask);
    delete mask;
}

// PtInRect leaves out the right and bottom edges, which matches the database: a mask from 10 to 20
// has columns 0 to 9.
uint8_t layer_mask::ValueAt(Point place) const {
    if (!PtInRect(place, &mask_rect)) return Outside();
    return top_byte(pixels->GetMaskPixel(place.v - mask_rect.top, place.h - mask_rect.left));
}

// Reading the selection updates the list, which holds no layer mask but that of the current layer.
// Without an item or mask the document isn't looked at.
bool layer_mask::IsLayerMaskSelected(const cruiser* item, const canvas* doc) {
    const mask_entry* selected = item && item->layer_mask ? doc->get_selected_mask() : nullptr;
    return selected && selected->mask == item->layer_mask;
}

namespace {

// In place, by whole tiles.
bool layer_mask_update_pixel_database_size(layer_mask& mask, const Rect& wanted) {
    // The wanted rectangle must contain the present one, or the tile counts could turn negative.
    const Rect now = mask.mask_rect;
    // Rounds up to whole tiles: 10 rows more at the top take one tile, so the top moves up by 240,
    // while 0 rows take none.
    const auto tiles = [](int pixels, int side) { return (pixels + side - 1) / side; };
    const int above = tiles(now.top - wanted.top, kTileSide), before = tiles(now.left - wanted.left, kMaskTileWidth);
    const int below = tiles(wanted.bottom - now.bottom, kTileSide),
              after = tiles(wanted.right - now.right, kMaskTileWidth);
    const int top = now.top - above * kTileSide, left = now.left - before * kMaskTileWidth;
    const int bottom = now.bottom + below * kTileSide, right = now.right + after * kMaskTileWidth;
    // Checked in int before anything changes, because a Rect holds 16-bit coordinates and both the
    // edges and the sizes have to fit.
    const bool fits = top >= INT16_MIN && left >= INT16_MIN && bottom <= INT16_MAX && right <= INT16_MAX &&
                      bottom - top <= INT16_MAX && right - left <= INT16_MAX;
    if (!fits || !mask.pixels->resize_database(above, before, below, after)) return false;
    SetRect(&mask.mask_rect, left, top, right, bottom);
    // Tiles added above or to the left push the old contents down and right within the database,
    // so the place of the result moves along.
    mask.original_at = {static_cast<int16_t>(mask.original_at.v + above * kTileSide),
                        static_cast<int16_t>(mask.original_at.h + before * kMaskTileWidth)};
    return true;
}

// Goes through the rows of a layer's bounds together with those of a mask, and writes back what is asked for.
template <class Change>
void for_rows(picture& pixels, layer_mask& mask, bool write_pixels, bool write_mask, Change change) {
    // The callback may change both values, but only those whose write flag is set are stored.
    // Where the mask doesn't reach, it gets the outside value. With write_mask the mask has to
    // cover the layer's bounds, since the writing isn't clipped.
    const Rect full = mask.GetFullRect(), &bounds = pixels.bounds;
    const int width = RectWidthOf(bounds);
    std::vector<uint32_t> row(std::max(width, 0));
    std::vector<uint8_t> values(row.size());
    for (int y = bounds.top; y < bounds.bottom; ++y) {
        pixels.color_plane->pb_get(y - pixels.offset_v, bounds.left - pixels.offset_h, width, row.data());
        get_mask_values(mask, full, mask.Outside(), y, bounds.left, values);
        for (int x = 0; x < width; ++x)
            change(row[x], values[x]);
        if (write_pixels)
            pixels.color_plane->pb_put(y - pixels.offset_v, bounds.left - pixels.offset_h, width, row.data());
        if (write_mask) mask.pixels->pb_put_mask_packed(y - full.top, bounds.left - full.left, width, values.data());
    }
}

// Relief fades with what the mask hides.
void level_hidden_relief(picture& pixels, layer_mask& mask) {
    const Rect& bounds = pixels.bounds;
    std::vector<uint8_t> shown(std::max(RectWidthOf(bounds), 0));
    std::vector<uint32_t> cover(shown.size());
    for (int y = bounds.top; y < bounds.bottom; ++y) {
        const Span row{false, y, bounds.left, RectWidthOf(bounds)};
        read_mask_span(mask, row, shown.data());
        // level_relief gets the amounts in the top byte. The unsigned parameter keeps the shift of
        // 128 and more from overflowing an int.
        std::ranges::transform(shown, cover.begin(), [](uint32_t value) { return value << 24; });
        level_relief(pixels, row, cover.data());
    }
}

} // namespace

bool copy_layer_mask(cruiser* source, cruiser* target) {
    if (!source || !target || !source->layer_mask) return false;
    const layer_mask& from = *source->layer_mask;
    // Without this test, an item copied onto itself would lose its mask before it was read.
    if (target->layer_mask == &from) return true;
    dispose_layer_mask(target);
    const Rect full = from.GetFullRect();
    if (!initialize_layer_mask(target, full, full, from.Outside())) return false;
    layer_mask& to = *target->layer_mask;
    to.stored_flag = from.stored_flag;
    to.enabled = from.enabled;
    // Both masks share the one original record. The visible flag isn't copied, so the new mask
    // starts unseen.
    to.original = from.original;
    to.original_at = from.original_at;
    return relay_mask(to.pixels, from, full, full, dynamic_cast<picture*>(target));
}

// An item without pixels of its own has its cached picture changed instead. The mask stays;
// merge_layer_mask is what removes it.
bool apply_layer_mask(cruiser* item) {
    if (!item || !item->layer_mask) return false;
    picture* pixels = item->has_pixels() ? static_cast<picture*>(item) : item->GetCachedPicture();
    if (!pixels) return false;
    // Wet paint lies over the colours, where no transparency reaches it.
    DigitalWet::Dry(pixels, document_hooks.settings().wet_fringe);
    for_rows(*pixels, *item->layer_mask, true, false, [](uint32_t& pixel, uint8_t shown) {
        // An amount of 200 under a mask value of 128 becomes 200 * 128 >> 8 = 100. 255 is left out
        // because the shift would make 254 of 255 * 255 and take a little from fully shown pixels.
        if (shown != 255) pixel = with_transparency(pixel, kUnselected - (selected_amount(pixel) * shown >> 8));
    });
    level_hidden_relief(*pixels, *item->layer_mask);
    return true;
}

void merge_layer_mask(cruiser* item) {
    if (!mask_in_force(item)) return;
    apply_layer_mask(item);
    dispose_layer_mask(item);
}

bool copy_transparency_to_layer_mask(picture* source, cruiser* target, const Rect& rect, bool make_opaque) {
    if (!source || !target) return false;
    dispose_layer_mask(target);
    // Made with 0, so that whatever the source doesn't cover is hidden. Including the source's
    // bounds gives for_rows room for each row it writes. The target's old mask is gone even if
    // this fails.
    if (!initialize_layer_mask(target, source->bounds, rect, 0)) return false;
    DigitalWet::Dry(source, document_hooks.settings().wet_fringe);
    // The mask takes over the opacity, so leaving it in the pixel as well would apply it twice.
    // Fully clear pixels stay clear.
    for_rows(*source, *target->layer_mask, make_opaque, true, [](uint32_t& pixel, uint8_t& shown) {
        shown = static_cast<uint8_t>(selected_amount(pixel));
        if (shown) pixel &= kColourBits;
    });
    return true;
}

bool layer_mask_cover_oversize(cruiser* item, const Rect& rect) {
    if (!item || !item->layer_mask || !item->layer_mask->pixels.valid()) return false;
    layer_mask& mask = *item->layer_mask;
    Rect wanted;
    UnionRect(&item->bounds, &rect, &wanted);
    // Adding the present extent means that a mask never shrinks here and that the tile counts
    // can't be negative.
    UnionRect(&mask.mask_rect, &wanted, &wanted);
    return wanted == mask.mask_rect || layer_mask_update_pixel_database_size(mask, wanted);
}

// Only the shift of the top left corner counts: from left 10 to left 25 the mask moves 15 to the
// right. Its pixels stay as they are.
void layer_mask_follow(cruiser* item, const Rect& before) {
    if (layer_mask* mask = item->layer_mask)
        OffsetRect(&mask->mask_rect, item->bounds.left - before.left, item->bounds.top - before.top);
}

void match_layer_mask_tiles(picture_database& copy, Point corner, const layer_mask& mask) {
    const Rect& now = mask.mask_rect;
    // Exact as long as the mask has only grown since, which it does by whole tiles. If its top was
    // 0 and is now -480, two rows of tiles came above; with five in the mask and two in the copy,
    // one is left to add below.
    const int above = (corner.v - now.top) / kTileSide, before = (corner.h - now.left) / kMaskTileWidth;
    const int below = mask.pixels->GetYTiles() - copy->GetYTiles() - above;
    const int after = mask.pixels->GetXTiles() - copy->GetXTiles() - before;
    if (above || before || below || after) copy->resize_database(above, before, below, after);
}
