// Small services for the engines that render pixel by pixel.
#pragma once

#include "RIPLib/Source/BrushEngine/CanvasVectors.h"
#include "RIPLib/Source/Raster/RasterTypes.h"

#include <optional>
#ifdef __SSE2__
#include <emmintrin.h>
#endif

// What rounding has left over in a pixel's channels, 8 bits of each. Many thin layers of paint would lose their hue if
// it were lost each time: a channel that is less than half way off would never move. So the next layer takes it along.
using LeftOver = uint32_t;

// Moves one value toward another by an amount in 16.16.
uint8_t NewBrushMaskMix(uint8_t fresh, uint8_t old, Fixed amount, uint8_t& left_over);

// The same for the four bytes of a pixel at once.
inline uint32_t toward(uint32_t old, uint32_t fresh, Fixed amount, LeftOver& left_over) {
#ifdef __SSE2__
    const auto load = [](uint32_t pixel) { return _mm_cvtsi32_si128(static_cast<int>(pixel)); };
    const auto all = [](int value) { return _mm_set1_epi16(static_cast<int16_t>(value)); };
    const __m128i none = _mm_setzero_si128(), from = load(old);
    const __m128i way = _mm_sub_epi16(_mm_unpacklo_epi8(load(fresh), none), _mm_unpacklo_epi8(from, none));
    // 16 bits have room for the product with one byte of the amount: of the lower one only the upper half counts.
    const __m128i step = _mm_add_epi16(_mm_mullo_epi16(way, all(amount >> 8)),
                                       _mm_mulhi_epi16(_mm_slli_epi16(way, 6), all((amount & 255) << 2)));
    const __m128i now = _mm_add_epi16(_mm_unpacklo_epi8(load(left_over), from), step);
    const auto store = [=](__m128i bytes) {
        return static_cast<uint32_t>(_mm_cvtsi128_si32(_mm_packus_epi16(bytes, none)));
    };
    left_over = store(_mm_and_si128(now, all(255)));
    return store(_mm_srli_epi16(now, 8));
#else
    uint32_t mixed = 0, rest = 0;
    for (int shift = 0; shift < 32; shift += 8) {
        auto left = static_cast<uint8_t>(left_over >> shift);
        const auto from = static_cast<uint8_t>(old >> shift), to = static_cast<uint8_t>(fresh >> shift);
        mixed |= uint32_t{NewBrushMaskMix(to, from, amount, left)} << shift;
        rest |= uint32_t{left} << shift;
    }
    left_over = rest;
    return mixed;
#endif
}
// The colour alone.
inline uint32_t toward_color(uint32_t old, uint32_t fresh, Fixed amount, LeftOver& left_over) {
    return toward(old, (old & 0xFF000000) | (fresh & 0x00FFFFFF), amount, left_over);
}
// Paint on a layer's pixel, which it makes more opaque.
[[gnu::always_inline]] inline uint32_t mix_into_layer(uint32_t fresh, uint32_t old, Fixed amount, LeftOver& left_over) {
    if (old >> 24 == 0) return toward_color(old, fresh, amount, left_over); // what covers goes on covering
    const uint32_t seen = (old & 0xFF000000) | seen_over_white(old);
    const uint32_t mixed = toward(seen, fresh & 0x00FFFFFF, amount, left_over), clear = mixed >> 24;
    return clear == 255 ? old : trans_mask_encode(clear, mixed >> 16 & 255, mixed >> 8 & 255, mixed & 255);
}

// Raises or lowers depths as the brush state asks; bristles also smooth them towards the depth they carry.
class DepthMix {
public:
    DepthMix();
    uint32_t operator()(uint32_t fresh, uint32_t old, Fixed amount) const {
        if (amount == 0) return old;
        const int64_t towards = int64_t{static_cast<int32_t>(fresh - old)} * amount >> 16;
        const auto step = static_cast<int32_t>(depth_ * amount >> 15);
        const int32_t depth =
            static_cast<int32_t>(old) + static_cast<int32_t>(towards * smoothing_ >> 8) + sign_ * step;
        return static_cast<uint32_t>(std::clamp(depth, 0, 65535));
    }

private:
    int64_t smoothing_ = 0, depth_;
    int32_t sign_;
};

// Mixes a new colour into an old one by an amount in 16.16, as the brush state's mask and transparency ask.
uint32_t NewBrushMix(uint32_t fresh, uint32_t old, Fixed amount, LeftOver&);
// While set, NewBrushMix mixes depth values instead.
extern bool override_depth;

// The current gradient at a place from 0 to 1.
uint32_t GradientLookup(float place);
// The current pattern at fractions of its height and width; black without one.
CPixel PatternLookup(float a, float b);
// The same for brushes that leave out what is clear: what is half clear comes without the ground that shows through it.
CPixel PatternPaint(float a, float b);
extern std::optional<uint32_t> pattern_ground; // of the library's pattern, when it is of one colour
// The paint that, covering so much of the ground (1 to 255), looks like this.
uint32_t colour_off_ground(uint32_t seen, uint32_t ground, int cover);
// A colour as the brush's colour variability varies it.
CPixel GetRandomColor(uint32_t color);
