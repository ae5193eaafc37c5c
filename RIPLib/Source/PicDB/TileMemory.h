// The cells of tile buffers. Nine of them fill one of the system's large pages, which it hands out and finds many times
// faster than the 57 small ones of a single tile.
#pragma once

#include <cstdint>

uint32_t* new_tile_cells(); // null when memory is short
void dispose_tile_cells(uint32_t* cells);
// Pages in which there still are others keep the memory of what was disposed; this gives it back.
void release_spare_cells();
