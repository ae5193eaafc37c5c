// The tiles of a document's mosaic.
#pragma once

#include "RIPLib/Source/Raster/RasterTypes.h"
#include "Source/Core/Queue.h"

#include <vector>

using tile_boundary = std::vector<CFixedPoint2>;

struct mosaic_tile : queue {
    CBounds bounds;
    uint32_t attribute = 0; // its colour
    tile_boundary face;     // what shows of it
    tile_boundary reach;    // with its share of the grout
};

// What an undo step keeps of one tile: where it lay in the list, or its other attribute.
struct mosaic_record : queue {
    mosaic_tile* tile = nullptr; // owned while it is out of the mosaic
    bool owns_tile = false;
    queue* predecessor = nullptr;
    uint32_t attribute = 0;
    ~mosaic_record();
};

void free_mosaic_tile(queue* tile);
void free_mosaic_attributes(queue* record);
