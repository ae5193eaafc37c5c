/*
 * Frees mosaic tiles and undo records; a record deletes its tile only while owns_tile is set.
 */
#include "Source/Document/MosaicTiles.h"

mosaic_record::~mosaic_record() {
    if (owns_tile) delete tile;
}

void free_mosaic_tile(queue* tile) { delete static_cast<mosaic_tile*>(tile); }
void free_mosaic_attributes(queue* record) { delete static_cast<mosaic_record*>(record); }
