// Small services for the engines that render pixel by pixel.
#pragma once

#include "RIPLib/Source/Raster/RasterTypes.h"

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
