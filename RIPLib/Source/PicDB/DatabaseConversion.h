// Turns a rectangle of a picture database from pixels into floats and back, copies it, and finds its main colours. All
// work row by row and in place, unless two databases are named.
#pragma once

#include "RIPLib/Source/PicDB/FilterStages.h"
#include "RIPLib/Source/PicDB/PictureDatabase.h"

// Pixels to luminance from 0 to 1.
void convert_to_luminance(const picture_database&, const Rect*, ProgressCallback);
// Luminance to white above and black below the threshold, with smooth edges between.
void convert_to_pixel(const picture_database&, const Rect*, float threshold, ProgressCallback);
// The same as the transparency of one colour: clear above, opaque below.
void convert_to_masked_pixel(const picture_database&, const Rect*, float threshold, uint32_t colour, ProgressCallback);
// Luminance to grey.
void convert_to_pixel_classic(const picture_database&, const Rect*, ProgressCallback);
// Stretches low to high over 0 to 1.
void transfer_database(const picture_database&, const Rect*, float low, float high, ProgressCallback);

// mask: both hold packed 8-bit masks.
void copy_database(const picture_database& source, const picture_database& destination, const Rect*, ProgressCallback,
                   bool mask);
void swap_databases(const picture_database& first, const picture_database& second, const Rect*, ProgressCallback);

// Fills colours with that many colours that stand for the rectangle. They stay as they are when memory is short.
void compute_color_set_database(const picture_database&, const Rect*, int16_t count, uint32_t* colours,
                                ProgressCallback);

// The progress callback of the effects: each part of an effect sets its share and what was done before it.
extern float wk_stepfactor;
extern float wk_offset;
void fracproc(float fraction);
