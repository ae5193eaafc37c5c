// The second picture by which many effects are steered: paper, lightness, the clone source or a mask, row by row.
#pragma once

#include "RIPLib/Source/Combine/ColourModels.h"
#include "Source/ToneEffects/EffectFrame.h"

#include <vector>

constexpr uint8_t luminance_of(uint32_t pixel) { return static_cast<uint8_t>(pixel_luminance(pixel) / 100); }
constexpr uint8_t rounded_luminance_of(uint32_t pixel) {
    return static_cast<uint8_t>((pixel_luminance(pixel) + 50) / 100);
}

// Values of a channel or layer mask from a place of the document on, in the lowest bytes of the pixels.
void read_mask_row(const mask_entry& entry, Point place, std::span<uint32_t> pixels);
void write_mask_row(const mask_entry& entry, Point place, std::span<const uint32_t> pixels);

class EffectSource {
public:
    enum Kind { kNone, kPaper, kLuminance, kCloneLuminance, kMask };

    EffectSource(Kind kind) : kind_(kind) {}
    // An entry of the list of masks, from 1. kNone when there is no such entry, or it is the picture itself.
    static EffectSource Mask(int index);

    Kind kind() const { return kind_; }
    bool is_channel() const;
    // The values under a row of the pass, whose pixels are given; good until the next call.
    std::span<const uint8_t> Row(const EffectPass& pass, int row, std::span<const uint32_t> pixels);

private:
    Kind kind_;
    const mask_entry* mask_ = nullptr;
    std::vector<uint8_t> values_;
    std::vector<uint32_t> other_;
};
