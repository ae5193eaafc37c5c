#include "RIPLib/Source/BrushEngine/VectorRows.h"

// The loops below are written for the compiler's vectoriser, once for plain processors and once for wide ones. Address
// checking would need its tables before the choice between the two is made.
#if defined(__x86_64__) && defined(__OPTIMIZE__) && !defined(__SANITIZE_ADDRESS__)
#define WIDE_ROWS [[gnu::target_clones("avx2", "default")]]
#else
#define WIDE_ROWS
#endif

namespace {

constexpr int kStep = kRowStep;

[[gnu::always_inline]] inline int32_t toward(int32_t value, int32_t paint, int32_t weight, int32_t bias) {
    return value + (((paint - value) * weight + bias) >> 15);
}

// The product of two bytes as a byte, rounded.
[[gnu::always_inline]] inline int32_t scaled(int32_t a, int32_t b) {
    const int32_t product = a * b;
    return (product + (product >> 8) + 128) >> 8;
}

[[gnu::always_inline]] inline uint32_t mixed_pixel(uint32_t pixel, int32_t color, int32_t w, int32_t b) {
    const int32_t red = toward(pixel >> 16 & 255, color >> 16 & 255, w, b);
    const int32_t green = toward(pixel >> 8 & 255, color >> 8 & 255, w, b);
    const int32_t blue = toward(pixel & 255, color & 255, w, b);
    return (pixel & 0xFF000000) | static_cast<uint32_t>(red << 16 | green << 8 | blue);
}

// Everything that trans_mask_load and trans_mask_store do, without their branches: each formula gives the special cases
// by itself.
[[gnu::always_inline]] inline uint32_t mixed_layer_pixel(uint32_t pixel, int32_t color, int32_t w, int32_t b) {
    const int32_t amount = w >> 7, opacity = 255 - static_cast<int32_t>(pixel >> 24);
    const auto over_white = [=](int32_t channel) { return 255 - scaled(255 - channel, opacity); };
    const int32_t red = toward(over_white(pixel >> 16 & 255), color >> 16 & 255, w, b);
    const int32_t green = toward(over_white(pixel >> 8 & 255), color >> 8 & 255, w, b);
    const int32_t blue = toward(over_white(pixel & 255), color & 255, w, b);

    int32_t clear = 255 - amount - scaled(opacity, 255 - amount);
    clear = std::min(std::min(clear, red), std::min(green, blue));
    // Exact: the quotient's distance to the next whole number is larger than the rounding error. An untouched clear
    // pixel would divide by 0; its result is not used.
    const auto scale = static_cast<int32_t>(8355840.0f / static_cast<float>(std::max(255 - clear, 1)));
    const auto stored = [=](int32_t channel) { return (scale * (channel - clear) + 0x4000) >> 15; };
    const auto mixed = static_cast<uint32_t>(clear << 24 | stored(red) << 16 | stored(green) << 8 | stored(blue));
    const auto untouched = static_cast<uint32_t>((amount - 1) >> 31); // all bits for an amount of 0
    return (pixel & untouched) | (mixed & ~untouched);
}

template <typename Mixed>
[[gnu::always_inline]] inline void mix_steps(uint32_t* __restrict pixels, const uint32_t* __restrict paint,
                                             const uint16_t* __restrict weights, const uint32_t* __restrict bias,
                                             int count, Mixed mixed) {
    if (count % kStep != 0) __builtin_unreachable();
    for (int i = 0; i < count; ++i)
        pixels[i] = mixed(pixels[i], paint[i], weights[i], bias[i]);
}

template <typename Mixed>
[[gnu::always_inline]] inline void mix_rows(uint32_t* pixels, const uint32_t* paint, const uint16_t* weights,
                                            const uint32_t* bias, int count, Mixed mixed) {
    const int whole = count & -kStep;
    if (whole > 0) mix_steps(pixels, paint, weights, bias, whole, mixed);
    if (whole == count) return;
    uint32_t last[kStep] = {}, colors[kStep] = {};
    for (int i = whole; i < count; ++i)
        last[i - whole] = pixels[i], colors[i - whole] = paint[i];
    mix_steps(last, colors, weights + whole, bias + whole, kStep, mixed);
    for (int i = whole; i < count; ++i)
        pixels[i] = last[i - whole];
}

} // namespace

WIDE_ROWS void mix_keeping_top(uint32_t* pixels, const uint32_t* paint, const uint16_t* weights, const uint32_t* bias,
                               int count) {
    mix_rows(pixels, paint, weights, bias, count, mixed_pixel);
}

WIDE_ROWS void mix_over_layer(uint32_t* pixels, const uint32_t* paint, const uint16_t* weights, const uint32_t* bias,
                              int count) {
    mix_rows(pixels, paint, weights, bias, count, mixed_layer_pixel);
}
