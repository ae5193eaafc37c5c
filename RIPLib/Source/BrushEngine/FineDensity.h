// Absorptions between those of two channel values. Thin paint, water and a soft dodge change a pixel by less than one
// value, and rounding would lose that, or the hue.
#pragma once

#include "RIPLib/Source/BrushEngine/CanvasVectors.h"
#include "RIPLib/Source/BrushEngine/ResaturationWell.h"
#include "RIPLib/Source/BrushEngine/StrokeState.h"

#include <algorithm>

inline constexpr int kFinePlaces = 16;

// Which part of the rounding is due, 16 bits: another one for each pixel of the page and each dab, and the same when
// the stroke is played again.
class Dither {
public:
    explicit Dither(const VectorBrushMessage& run) : Dither(run, to_document({})) {}
    int32_t operator()(int i) const {
        uint32_t mixed = (row_ + static_cast<uint32_t>(x_ + i)) * 0x9E3779B1;
        mixed = (mixed ^ mixed >> 15) * 0x85EBCA77;
        return static_cast<int32_t>((mixed + running.rounding) >> 16);
    }

private:
    Dither(const VectorBrushMessage& run, Point origin)
        : x_(run.x + origin.h), row_(static_cast<uint32_t>(run.y + origin.v) * 0x85EBCA6B) {}

    int x_;
    uint32_t row_;
};

inline uint32_t first_rounding(Point start) {
    return static_cast<uint32_t>(start.h) * 0xC2B2AE35 ^ static_cast<uint32_t>(start.v) * 0x27D4EB2F;
}
// By the golden section, which spreads any number of dabs evenly.
constexpr uint32_t next_rounding(uint32_t rounding) { return rounding + 0x9E3779B9; }

// What is left of an absorption, in 16.16, when so much of it is taken: none at full strength, which is 65534.
constexpr uint32_t remainder_after(uint32_t taken) { return 65536 - taken - 2 * (taken >> 15); }

// The channel of a fine absorption. What lies between two values becomes the darker one as often as is due.
inline uint32_t seen(const BrushStateRec& state, int32_t fine, int32_t due) {
    uint32_t value = state.density_table[std::clamp(fine >> kFinePlaces, 0, 2046)];
    if (fine < state.absorption_table[value] << kFinePlaces) ++value;
    if (value == 0) return 0;
    const int32_t light = state.absorption_table[value], dark = state.absorption_table[value - 1];
    return fine - (light << kFinePlaces) > (dark - light) * due ? value - 1 : value;
}
