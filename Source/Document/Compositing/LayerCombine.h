// Telling the raster library how a layer or a shape lies on what is below it. Ask for the combine procedure right
// after.
#pragma once

#include "Platform/Basics/Types.h"

struct layer;
struct shape;

// With alpha, the procedure also builds the transparency of what it is laid on.
void float_combine_setup(layer* item, bool alpha);
void float_combine_setup_shapes(shape* item, bool stroke);

// Combines a row with the current procedure; x and y place its first pixel for methods that depend on the position.
void combine_row(uint32_t* destination, uint32_t* source, int16_t count, int x, int y);
