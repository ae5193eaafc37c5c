// The strokes that lists show beside variants.
#pragma once

#include "Platform/Drawing/Images.h"
#include "Source/BrushLibrary/ContentPaths.h"

#include <functional>

// The colour's hue, dark and strong enough for paper.
uint32_t strong_on_white(uint32_t colour);

// A painting that is `scale` times as large, row by row, on a card with round corners.
ImagePixels picture_on_card(int width, int height, int scale, const std::function<std::vector<uint32_t>(int row)>&);

// The wetness of a brush on such a card: more water would flood it.
inline constexpr float kMostWaterOnCard = 20;

// Paints the current brush for a variant of the user's own.
void save_variant_pictures(const BrushKeys&);
