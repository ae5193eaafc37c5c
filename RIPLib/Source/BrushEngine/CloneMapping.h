// Where a cloning brush takes its colour: from positions in the document to positions in the clone source.
#pragma once

#include "Platform/Basics/Types.h"

void map_clone_short_short(int16_t h, int16_t v, int16_t* source_h, int16_t* source_v);

// A row of the document as the clone source shows it through the mapping. What the mapping does not reach stays.
void get_affine_clone_span(int16_t h, int16_t v, int16_t count, uint32_t* pixels);
void get_bilinear_clone_span(int16_t h, int16_t v, int16_t count, uint32_t* pixels);
void get_perspective_clone_span(int16_t h, int16_t v, int16_t count, uint32_t* pixels);
