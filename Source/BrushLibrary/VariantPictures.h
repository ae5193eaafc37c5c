// The strokes that lists show beside variants.
#pragma once

#include "Platform/Drawing/Images.h"
#include "Source/BrushLibrary/ContentPaths.h"

#include <functional>

// A painting that is `scale` times as large, row by row, on a card with round corners.
ImagePixels picture_on_card(int width, int height, int scale, const std::function<std::vector<uint32_t>(int row)>&);

// Paints the current brush for a variant of the user's own.
void save_variant_pictures(const BrushKeys&);
