#include "RIPLib/Source/BrushEngine/VectorRows.h"

// The loops below are written for the compiler's vectoriser, once for plain processors and once for wide ones. Address
// checking would need its tables before the choice between the two is made.
#if defined(__x86_64__) && defined(__OPTIMIZE__) && !defined(__SANITIZE_ADDRESS__)
#define WIDE_ROWS [[gnu::target_clones("avx2", "default")]]
#else
#define WIDE_ROWS
#endif

namespace {

[[gnu::always_inline]] inline int32_t toward(int32_t value, int32_t paint, int32_t weight, int32_t bias) {
    return value + (((paint - value) * weight + bias) >> 15);
}

// A layer's channel as seen over white.
[[gnu::always_inline]] inline int32_t over_white(int32_t channel, int32_t opacity) {
    return 255 - (((255 - channel) * (opacity * 257) + 0x8000) >> 16);
}

WIDE_ROWS void mix_rows(uint32_t* __restrict pixels, const uint32_t* __restrict paint,
                        const uint16_t* __restrict weights, const uint32_t* __restrict bias, int count) {
    for (int i = 0; i < count; ++i) {
        const int32_t pixel = pixels[i] & 0xFFFFFF, color = paint[i], w = weights[i], b = bias[i];
        const int32_t red = toward(pixel >> 16, color >> 16 & 255, w, b);
        const int32_t green = toward(pixel >> 8 & 255, color >> 8 & 255, w, b);
        const int32_t blue = toward(pixel & 255, color & 255, w, b);
        pixels[i] = (pixels[i] & 0xFF000000) | static_cast<uint32_t>(red << 16 | green << 8 | blue);
    }
}

// Everything that trans_mask_load and trans_mask_store do, without their branches: each formula gives the special cases
// by itself.
WIDE_ROWS void mix_layer_rows(uint32_t* __restrict pixels, const uint32_t* __restrict paint,
                              const uint16_t* __restrict weights, const uint32_t* __restrict bias, int count) {
    for (int i = 0; i < count; ++i) {
        const uint32_t pixel = pixels[i];
        const int32_t color = paint[i], w = weights[i], b = bias[i];
        const int32_t amount = w >> 7, opacity = 255 - static_cast<int32_t>(pixel >> 24);
        const int32_t red = toward(over_white(pixel >> 16 & 255, opacity), color >> 16 & 255, w, b);
        const int32_t green = toward(over_white(pixel >> 8 & 255, opacity), color >> 8 & 255, w, b);
        const int32_t blue = toward(over_white(pixel & 255, opacity), color & 255, w, b);

        int32_t clear = 255 - (((opacity * (255 - amount) * 257 + 0x8000) >> 16) + amount);
        clear = std::min(std::min(clear, red), std::min(green, blue));
        // Exact: the quotient's distance to the next whole number is larger than the rounding error. An untouched clear
        // pixel would divide by 0; its result is not used.
        const int32_t scale = static_cast<int32_t>(8355840.0f / static_cast<float>(std::max(255 - clear, 1)));
        const auto stored = [&](int32_t channel) { return (scale * (channel - clear) + 0x4000) >> 15; };
        const uint32_t mixed =
            static_cast<uint32_t>(clear << 24 | stored(red) << 16 | stored(green) << 8 | stored(blue));
        pixels[i] = amount == 0 ? pixel : mixed;
    }
}

} // namespace

void mix_keeping_top(uint32_t* pixels, const uint32_t* paint, const uint16_t* weights, const uint32_t* bias,
                     int count) {
    mix_rows(pixels, paint, weights, bias, count);
}

void mix_over_layer(uint32_t* pixels, const uint32_t* paint, const uint16_t* weights, const uint32_t* bias, int count) {
    mix_layer_rows(pixels, paint, weights, bias, count);
}
