// Rows of pixels from the clone source, for brushes and effects that paint with a picture instead of a colour. Without
// a clone source the buffer stays as it is.
#pragma once

#include "Platform/Basics/Types.h"

// What the clone source shows for a row of the document; its background, or black, where it ends.
void clone_get(int16_t row, int16_t col, int16_t count, uint32_t* buf);
void clone_get_lum(int16_t row, int16_t col, int16_t count, uint32_t* buf);
// The same with all layers of the source. Row and column are the source's own, and entries beyond it stay as they are.
void clone_get_composited(int16_t row, int16_t col, int16_t count, uint32_t* buf);
