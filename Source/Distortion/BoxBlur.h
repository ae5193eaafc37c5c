// The running means that soften heights, and the lines of the plane in which those are kept.
#pragma once

#include "Platform/Basics/Types.h"

struct picture;

int soften_sidebearing(Fixed radius); // how many pixels such a blur reaches
// Means of `width` signed values. Half a width at both ends of `out` is not written.
void soften_1d(const uint32_t* in, uint32_t* out, int count, int width);
// Into the picture's spare plane, unless the line lies beyond the height and width.
void xpb_put(picture* p, int height, int width, int row, int column, int count, const uint32_t* values);
void xpb_put_column(picture* p, int height, int width, int row, int column, int count, const uint32_t* values);
