// The mosaic tiles of a document.
#pragma once

#include "Source/Core/Queue.h"

class UmbrEditArea;

void free_mosaic_tile(queue* tile);
void free_mosaic_attributes(queue* record);

extern bool doing_mosaic; // a mosaic is being made, and its document stays open
void draw_mosaic_overlays(UmbrEditArea& area); // while mosaics or tessellations are being made
