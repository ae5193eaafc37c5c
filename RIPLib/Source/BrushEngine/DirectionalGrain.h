// Paper grain that answers the direction of the stroke: under each dab it is filtered with its own slope along the way.
#pragma once

#include "RIPLib/Source/BrushEngine/BrushState.h"

void dirgrain_store(const pen_header* dab, Point, const FixedPoint*, picture* target, BrushStateRec*);

// Nine weights in 2.14: the plain grain for an amount of 0, its slope in the direction for 1.
void compute_grain_convolution(float direction, float amount);
extern int16_t grain_direction_kernal[9];
// rows and columns are the source's; the result is two smaller each way.
void grain_convolve(const uint8_t* source, int16_t rows, int16_t columns, uint8_t* destination);
