// The mosaic tiles of a document.
#pragma once

#include "Source/Core/Queue.h"

struct mosaic_tile;

void free_mosaic_tile(mosaic_tile* tile);
void free_mosaic_attributes(queue* record);
