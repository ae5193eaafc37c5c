// The small picture of the current brush's dab.
#pragma once

#include "Platform/Basics/Types.h"

extern bool show_brush; // the dab as it is, not only its outline filled

// They fill the pic in the offscreen pass. `darkening` is a 16.16 share of black.
void compute_brush_preview_colors(Handle pic, int16_t pass, uint32_t background, Fixed darkening);
void compute_brush_preview(Handle pic, const Rect& area, int16_t pass);
bool brush_preview_hit(); // changes show_brush
