// Small services for the engines that render pixel by pixel.
#pragma once

#include "RIPLib/Source/Raster/RasterTypes.h"

// The colour alone, by a weight in 16.16.
inline uint32_t toward_color(uint32_t old, uint32_t fresh, Fixed weight) {
    const auto channel = [&](int shift) {
        const auto from = static_cast<int32_t>(old >> shift & 255), to = static_cast<int32_t>(fresh >> shift & 255);
        return static_cast<uint32_t>((from + (((to - from) * weight + 32768) >> 16)) & 255) << shift;
    };
    return channel(16) | channel(8) | channel(0);
}
// Mixes a new colour into an old one by an amount in 16.16, as the brush state's mask and transparency ask.
uint32_t NewBrushMix(uint32_t fresh, uint32_t old, Fixed amount);
uint8_t NewBrushMaskMix(uint8_t fresh, uint8_t old, Fixed amount);
// While set, NewBrushMix mixes depth values instead.
extern bool override_depth;

// The current gradient at a place from 0 to 1.
uint32_t GradientLookup(float place);
// The current pattern at fractions of its height and width; black without one.
CPixel PatternLookup(float a, float b);
// A colour as the brush's colour variability varies it.
CPixel GetRandomColor(uint32_t color);
