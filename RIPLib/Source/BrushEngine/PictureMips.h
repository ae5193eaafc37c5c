// The smaller sizes of patterns and nozzles, which the application keeps with their pictures.
#pragma once

#include "RIPLib/Source/Raster/MipPyramid.h"

inline IMip* (*mip_of_picture)(picture*) = [](picture*) -> IMip* { return nullptr; }; // null: it has none

// Of the pattern, like PatternLookup(a, b); each level halves it.
CPixel PatternLookup(float a, float b, float level);
