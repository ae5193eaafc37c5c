// Shapes and the palettes: which ones are marked, and the colours they take.
#pragma once

#include "Platform/Basics/Types.h"

extern bool display_shape_marquee; // selected shapes show their outline

// While a shape tool is current, the selected or the next shapes take the changed colour for their stroke or fill.
void ShapesPB_OnColorPalFgChange(uint32_t rgb);
void ShapesPB_OnColorPalBgChange(uint32_t rgb);
