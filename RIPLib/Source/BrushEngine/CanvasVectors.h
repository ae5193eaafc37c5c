// Vector procedures on colour pixels: the last stage of a dab, which mixes paint into one run of pixels. Here are the
// run itself, the transparency arithmetic that all of them share, and the procedures that move pixels toward the paint.
#pragma once

#include "RIPLib/Source/BrushEngine/BrushState.h"

// Numbers for places, which spread them widely, and 16 bits for such a number: they look like chance, and are the same
// when the stroke is played again.
constexpr uint32_t number_of_place(int x, int y) {
    return static_cast<uint32_t>(x) * 0x9E3779B1 + static_cast<uint32_t>(y) * 0x85EBCA77;
}
constexpr uint32_t chance_of(uint32_t number) { return (number ^ number >> 15) * 0x2C1B3C6D >> 16; }

// Which optional rows a run carries; the low four bits of its kind are the mask mode.
namespace MessageFlag {
enum : uint16_t { Grain = 0x8000, Clone = 0x4000, Wet = 0x2000 };
}

// One run of a dab row within one tile.
struct VectorBrushMessage {
    uint16_t kind = 0;
    int16_t count = 0;
    void* pixels = nullptr; // 32-bit pixels, or mask bytes that lie the state's mask_stride apart
    const uint8_t* coverage = nullptr;
    const uint8_t* grain_row = nullptr;
    uint32_t* clone_row = nullptr;
    uint32_t* depth_row = nullptr;
    uint32_t* wet_row = nullptr;
    const uint32_t* selection_row = nullptr; // the mask is the top byte
    uint8_t* paint_left = nullptr;           // in running watercolour, by brushes that lift; 255 is all
    int16_t x = 0;                           // the first pixel in the picture
    int16_t y = 0;
    uint32_t rounding = 0; // the place of its random roundings, by where it lies in the dab

    uint32_t* colors() const { return static_cast<uint32_t*>(pixels); }
    uint8_t* mask_bytes() const { return static_cast<uint8_t*>(pixels); }
    uint8_t mask_kind() const { return kind & 15; }
};

// The rounding of a run that begins there in the dab. Each row has its own, or they would show as a pattern. Counted in
// the dab, they are the same however tiles part it.
constexpr uint32_t rounding_in_dab(int row, int column) {
    return (chance_of(number_of_place(row + 1, 0)) >> 4) + static_cast<uint32_t>(column);
}

void flat_overwrite(VectorBrushMessage*, BrushStateRec*);
void clone_flat_overwrite(VectorBrushMessage*, BrushStateRec*);
void pen_opacity(VectorBrushMessage*, BrushStateRec*);
void clone_pen_opacity(VectorBrushMessage*, BrushStateRec*);
void grain_flat_opacity(VectorBrushMessage*, BrushStateRec*);
void grain_pen_opacity(VectorBrushMessage*, BrushStateRec*);
void grain_clone_opacity(VectorBrushMessage*, BrushStateRec*);
void grain_threshold_overwrite(VectorBrushMessage*, BrushStateRec*);
void grain_bandpass_opacity(VectorBrushMessage*, BrushStateRec*);
void grain_clone_bandpass_opacity(VectorBrushMessage*, BrushStateRec*);
void pen_eraser(VectorBrushMessage*, BrushStateRec*);
void mask_colorize(VectorBrushMessage*, BrushStateRec*);
void grain_colorize(VectorBrushMessage*, BrushStateRec*);
void vector_nop(VectorBrushMessage*, BrushStateRec*);

// Paint on a layer is mixed into the pixel's colour as seen over white and turned back. Loading unites the pixel's
// opacity with an amount of paint (0 to 255); false means that there is nothing to paint. Storing turns the mixed
// colour back.
inline uint32_t seen_over_white(uint32_t pixel) {
    const uint32_t opacity = (255 - (pixel >> 24)) * 257;
    const auto channel = [=](int shift) {
        return (255 - (((255 - (pixel >> shift & 255)) * opacity + 0x8000) >> 16)) << shift;
    };
    return channel(16) | channel(8) | channel(0);
}
inline bool trans_mask_load(uint32_t pixel, uint32_t amount, uint8_t& t, uint8_t& r, uint8_t& g, uint8_t& b) {
    if (amount == 0) return false;
    const uint32_t opacity = (255 - (pixel >> 24)) * 257, seen = seen_over_white(pixel);
    t = static_cast<uint8_t>(255 - ((((255 - (amount & 255)) * opacity + 0x8000) >> 16) + amount));
    r = static_cast<uint8_t>(seen >> 16), g = static_cast<uint8_t>(seen >> 8), b = static_cast<uint8_t>(seen);
    return true;
}
inline uint32_t trans_mask_encode(uint32_t t, uint32_t r, uint32_t g, uint32_t b) {
    if (t != 0 && t != 255) {
        // A colour darker than the transparency allows makes the pixel more opaque.
        t = std::min({t, r, g, b});
        const uint32_t scale = 8355840 / (255 - t);
        const auto stored = [&](uint32_t channel) { return (scale * (channel - t) + 0x4000) >> 15; };
        r = stored(r), g = stored(g), b = stored(b);
    }
    return t << 24 | r << 16 | g << 8 | b;
}
void trans_mask_store(uint32_t* pixel, uint32_t t, uint32_t r, uint32_t g, uint32_t b);
