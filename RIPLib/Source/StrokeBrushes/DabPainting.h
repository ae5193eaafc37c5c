// Where engines that render their dabs pixel by pixel leave them: in the colours or the depth of the painted picture,
// or in the mask that is being painted. Tiles, undo and selection are dealt with here.
#pragma once

#include "RIPLib/Source/BrushEngine/EngineContract.h"
#include "RIPLib/Source/Raster/RasterTypes.h"

#include <functional>
#include <span>

// Part of a row of a dab. x and y place its first pixel in the picture.
struct DabRow {
    int x = 0;
    int y = 0;
    std::span<Fixed> amounts;   // of paint, 0 to 1.0; 0 at first
    uint32_t* colors = nullptr; // the brush's at first
};
using RenderRow = std::function<void(const DabRow&)>;

void paint_dab(picture* target, canvas* document, const CRect& area, uint32_t color, const RenderRow& render);
