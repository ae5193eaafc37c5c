// The mosaic tiles of a document.
#pragma once

#include "Source/Core/Queue.h"

void free_mosaic_tile(queue* tile);
void free_mosaic_attributes(queue* record);
