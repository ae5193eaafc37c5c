#include "RIPLib/Source/BrushEngine/VectorRows.h"
#include "RIPLib/Source/Raster/RasterLibrary.h"

#include <cstring>

#define INLINE [[gnu::always_inline]] inline
// Vectors pass between inlined functions alone, so that it does not matter how a call would pass them.
#pragma GCC diagnostic ignored "-Wpsabi"

namespace {

template <typename Number>
using Eight [[gnu::vector_size(kRowStep * sizeof(Number))]] = Number;
using Lanes = Eight<int32_t>;

constexpr Lanes kLaneNumbers = {0, 1, 2, 3, 4, 5, 6, 7};

template <typename Number>
INLINE Lanes load(const Number* from) {
    Eight<Number> numbers;
    std::memcpy(&numbers, from, sizeof numbers);
    // Bytes go by way of 16 bits: in one step the compiler would take them apart.
    if constexpr (sizeof(Number) == 1)
        return __builtin_convertvector(__builtin_convertvector(numbers, Eight<uint16_t>), Lanes);
    else
        return __builtin_convertvector(numbers, Lanes);
}
INLINE void store(uint32_t* to, Lanes pixels) { std::memcpy(to, &pixels, sizeof pixels); }
INLINE Lanes smaller(Lanes a, Lanes b) { return a < b ? a : b; }

INLINE Lanes toward(Lanes value, Lanes paint, Lanes weight, Lanes bias) {
    return value + (((paint - value) * weight + bias) >> 15);
}
// The product of two bytes as a byte, rounded.
INLINE Lanes scaled(Lanes a, Lanes b) {
    const Lanes product = a * b;
    return (product + (product >> 8) + 128) >> 8;
}

struct KeepingTop {
    INLINE static Lanes Mix(const uint32_t* pixels, Lanes color, Lanes w, Lanes bias) {
        const Lanes pixel = load(pixels);
        const Lanes red = toward(pixel >> 16 & 255, color >> 16 & 255, w, bias);
        const Lanes green = toward(pixel >> 8 & 255, color >> 8 & 255, w, bias);
        const Lanes blue = toward(pixel & 255, color & 255, w, bias);
        return (pixel & ~0xFFFFFF) | red << 16 | green << 8 | blue;
    }
};

// Everything that trans_mask_load and trans_mask_store do, without their branches: each formula gives the special cases
// by itself.
template <bool kFinely>
struct OverLayer {
    INLINE static Lanes Mix(const uint32_t* pixels, Lanes color, Lanes w, Lanes bias) {
        const Lanes pixel = load(pixels);
        const Lanes amount = w >> 7;
        // Over their whole range, so that colour and opacity keep pace however thin the paint is.
        if (kFinely) bias = (bias - 5461) * 3 >> 1;
        // Full paint, which weighs a little less than 1, must then be made up to it.
        if (kFinely) w = smaller(w + (w >> 13), Lanes{} + 32768);
        // Paint on paint needs no transparency; only a weight below 1/255 that isn't rounded must still leave the pixel
        // alone.
        if (AllOpaque(pixels)) return KeepingTop::Mix(pixels, color, kFinely ? w : w & (amount != 0), bias);
        const Lanes opacity = 255 - (pixel >> 24 & 255);
        const Lanes red = toward(OverWhite(pixel >> 16, opacity), color >> 16 & 255, w, bias);
        const Lanes green = toward(OverWhite(pixel >> 8, opacity), color >> 8 & 255, w, bias);
        const Lanes blue = toward(OverWhite(pixel, opacity), color & 255, w, bias);

        Lanes clear = kFinely ? toward(255 - opacity, Lanes{}, w, bias) : 255 - amount - scaled(opacity, 255 - amount);
        clear = smaller(smaller(clear, red), smaller(green, blue));
        // Exact: a quotient's distance to the next whole number is larger than the rounding error. Only an untouched
        // pixel divides by 0; its result is not used.
        const Lanes scale =
            __builtin_convertvector(8355840.0f / __builtin_convertvector(255 - clear, Eight<float>), Lanes);
        const Lanes mixed = clear << 24 | Stored(red, clear, scale) << 16 | Stored(green, clear, scale) << 8 |
                            Stored(blue, clear, scale);
        return (kFinely ? (clear == 255) | (w == 0) : amount == 0) ? pixel : mixed;
    }

private:
    INLINE static bool AllOpaque(const uint32_t* pixels) {
        const auto pair = [=](int i) __attribute__((always_inline)) {
            uint64_t both;
            std::memcpy(&both, pixels + i, sizeof both);
            return both;
        };
        return ((pair(0) | pair(2) | pair(4) | pair(6)) & 0xFF000000FF000000) == 0;
    }
    INLINE static Lanes OverWhite(Lanes channel, Lanes opacity) { return 255 - scaled(255 - (channel & 255), opacity); }
    INLINE static Lanes Stored(Lanes channel, Lanes clear, Lanes scale) {
        return (scale * (channel - clear) + 0x4000) >> 15;
    }
};

// Replaces a row of at least eight pixels by mixed(i, painted), eight at a time from i on. The last eight reach back
// over pixels that the eight before them paint; painted says which lanes count.
template <typename Mixed>
INLINE void mix_in_steps(uint32_t* pixels, int count, Mixed mixed) {
    const Lanes all = kLaneNumbers >= 0;
    int i = 0;
    for (; count - i > 2 * kRowStep; i += kRowStep)
        store(pixels + i, mixed(i, all));
    const Lanes step = mixed(i, all);
    if (const int last = count - kRowStep; last > i) {
        // Both are mixed before either is stored: reading what was just written would wait for it.
        const Lanes rest = mixed(last, kLaneNumbers >= i + kRowStep - last);
        store(pixels + last, rest);
    }
    store(pixels + i, step);
}

// A short row is mixed in a place of its own that has room for a step.
template <typename Number>
struct Roomy {
    Number values[kRowStep] = {};
    Roomy(const Number* from, int count) {
        for (int i = 0; i < count; ++i)
            values[i] = from[i];
    }
};

template <typename Mixing>
struct MixRows {
    INLINE void operator()(uint32_t* pixels, int count, const uint32_t* paint, const uint16_t* weights,
                           const uint32_t* bias) const {
        mix_in_steps(
            pixels, count, [=](int i, Lanes painted) __attribute__((always_inline)) {
                return Mixing::Mix(pixels + i, load(paint + i), load(weights + i) & painted, load(bias + i));
            });
    }
};

template <typename Mixing>
struct LayPen {
    uint32_t color, strength;

    INLINE void operator()(uint32_t* pixels, int count, const uint8_t* coverage, const uint32_t* bias) const {
        const Lanes paint = Lanes{} + static_cast<int32_t>(color);
        const auto factor = static_cast<int32_t>(strength);
        mix_in_steps(
            pixels, count, [=](int i, Lanes painted) __attribute__((always_inline)) {
                const Lanes weight = (load(coverage + i) * factor + 64) >> 7 & painted;
                return Mixing::Mix(pixels + i, paint, weight, load(bias + i));
            });
    }
};

// Runs procedure(pixels, rows...) with copies that have room for a whole step when the row is shorter than that.
template <typename Procedure, typename... Numbers>
INLINE void with_room(uint32_t* pixels, int count, Procedure procedure, const Numbers*... rows) {
    if (count >= kRowStep) return procedure(pixels, count, rows...);
    Roomy<uint32_t> roomy(pixels, count);
    procedure(roomy.values, kRowStep, Roomy<Numbers>(rows, count).values...);
    for (int i = 0; i < count; ++i)
        pixels[i] = roomy.values[i];
}

} // namespace

WIDE_ROWS void mix_keeping_top(uint32_t* pixels, const uint32_t* paint, const uint16_t* weights, const uint32_t* bias,
                               int count) {
    with_room(pixels, count, MixRows<KeepingTop>{}, paint, weights, bias);
}
WIDE_ROWS void mix_over_layer(uint32_t* pixels, const uint32_t* paint, const uint16_t* weights, const uint32_t* bias,
                              int count) {
    with_room(pixels, count, MixRows<OverLayer<false>>{}, paint, weights, bias);
}
WIDE_ROWS void mix_finely_over_layer(uint32_t* pixels, const uint32_t* paint, const uint16_t* weights,
                                     const uint32_t* bias, int count) {
    with_room(pixels, count, MixRows<OverLayer<true>>{}, paint, weights, bias);
}
WIDE_ROWS void lay_pen_keeping_top(uint32_t* pixels, const uint8_t* coverage, uint32_t color, uint32_t strength,
                                   const uint32_t* bias, int count) {
    with_room(pixels, count, LayPen<KeepingTop>{color, strength}, coverage, bias);
}
WIDE_ROWS void lay_pen_over_layer(uint32_t* pixels, const uint8_t* coverage, uint32_t color, uint32_t strength,
                                  const uint32_t* bias, int count) {
    with_room(pixels, count, LayPen<OverLayer<true>>{color, strength}, coverage, bias);
}

const uint32_t* even_roundings(const VectorBrushMessage& run, ptrdiff_t from) {
    const auto& random = *RIP::RRandomData::instance();
    return random.even_run() + (run.rounding + static_cast<uint32_t>(from)) % random.kRing;
}
