// Impasto lighting of what the window shows.
#pragma once

#include "Platform/Regions.h"
#include "Source/Document/ViewTransforms.h"

struct canvas;

// Lights a band of composited colour in place. The depth buffer is what the band leaves free of the span buffer.
// Returns whether the redraw is interrupted.
bool light_band(canvas* doc, uint32_t* band_pixels, const Rect& band, const CanvasTransforms& view,
                uint32_t* depth_buffer, int32_t depth_pixels, bool interrupted, RgnHandle pending);
