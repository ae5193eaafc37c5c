// The grain of the current paper, which repeats over the whole canvas.
#pragma once

#include "Platform/Basics/Types.h"

// Rows of grain_x_ncols bytes. Each repeats its start behind its end, so that 240 bytes can be read from any column on.
extern Handle grain_body; // null before a paper is loaded
extern int16_t grain_nrows, grain_ncols, grain_x_ncols;
extern int16_t grain_row_org, grain_col_org; // the canvas position of its first cell
extern uint8_t gGrainMin, gGrainMax, gGrainMedian;

// Part of a row of what is being painted; nothing without a paper.
void grain_get(int16_t row, int16_t column, int16_t count, uint8_t* out);
bool GetDirectionalGrain();
