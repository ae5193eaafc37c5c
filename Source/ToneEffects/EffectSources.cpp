/*
 * Fetches the values that steer an effect beside its own pixels, and reads and writes rows of
 * masks. A source is made from a kind or from an entry of the list of masks; Row then fills the
 * same two buffers at each call, which is why its result lasts until the next. Places are given in
 * the document and turned into the mask's own by `within`.
 */
#include "Source/ToneEffects/EffectSources.h"

#include "RIPLib/Source/Raster/CloneSampling.h"
#include "Source/ContentLibraries/PaperGrain.h"
#include "Source/Document/Masks/LayerMasks.h"

#include <algorithm>

namespace {

uint8_t lowest_byte(uint32_t value) { return static_cast<uint8_t>(value); }

// The place in the mask's own values.
Point within(const mask_entry& entry, Point place) {
    // A place at row 50 in a mask whose extent starts at row 20 is the mask's row 30.
    const Rect extent = mask_extent(canvas::main_buffer, entry);
    return {static_cast<int16_t>(place.v - extent.top), static_cast<int16_t>(place.h - extent.left)};
}

} // namespace

void read_mask_row(const mask_entry& entry, Point place, std::span<uint32_t> pixels) {
    // Set before the values are read, so that places beyond a layer mask's own pixels have its
    // outside value.
    if (const auto* mask = dynamic_cast<const layer_mask*>(entry.mask))
        for (uint32_t& pixel : pixels)
            pixel = (pixel & ~255u) | mask->Outside();
    const Point at = within(entry, place);
    entry.mask->pixels->pb_get_mask(at.v, at.h, static_cast<int>(pixels.size()), pixels.data(), 0, false);
}

void write_mask_row(const mask_entry& entry, Point place, std::span<const uint32_t> pixels) {
    const Point at = within(entry, place);
    entry.mask->pixels->pb_put_mask(at.v, at.h, static_cast<int>(pixels.size()), pixels.data(), 0, false);
}

EffectSource EffectSource::Mask(int index) {
    const mask_entry* entry = get_indexed_mask(static_cast<int16_t>(index));
    if (!entry || (entry->kind != MaskKind::Transparency && !(::is_channel(entry) && entry->mask))) return kNone;
    EffectSource source(kMask);
    source.mask_ = entry;
    return source;
}

bool EffectSource::is_channel() const { return ::is_channel(mask_); }

std::span<const uint8_t> EffectSource::Row(const EffectPass& pass, int row, std::span<const uint32_t> pixels) {
    const Point place = pass.document_place(row);
    const auto count = static_cast<int16_t>(pixels.size());
    values_.resize(count);
    other_.resize(count);
    if (kind_ == kPaper) {
        grain_get_expanded(place.v, place.h, count, other_.data());
        std::ranges::transform(other_, values_.begin(), lowest_byte);
    } else if (kind_ == kLuminance) {
        // Clear paint is stored black and would count as dark; on the paper it has the lightness
        // that is seen.
        std::ranges::transform(pixels, values_.begin(),
                               [&](uint32_t pixel) { return luminance_of(on_paper(pass, pixel)); });
    } else if (kind_ == kCloneLuminance) {
        clone_get_lum(place.v, place.h, count, other_.data());
        std::ranges::transform(other_, values_.begin(), luminance_of);
    } else if (is_channel()) {
        // A channel is of kind kMask too, so it is asked for first. What is left for the branch
        // below is transparency, taken from the top byte of the pass's own pixels.
        read_mask_row(*mask_, place, other_);
        std::ranges::transform(other_, values_.begin(), lowest_byte);
    } else if (kind_ == kMask) {
        std::ranges::transform(pixels, values_.begin(), [](uint32_t pixel) { return CPixel(pixel).Top(); });
    }
    return values_;
}
