// Impasto lighting of what the window shows.
#pragma once

#include "Source/Document/ViewTransforms.h"

struct canvas;

// Lights a band of composited colour in place, with so many pixels of scratch for the depth. True when input was
// waiting, if the caller lets it stop for that.
bool light_band(canvas* doc, uint32_t* band_pixels, const Rect& band, const CanvasTransforms& view,
                uint32_t* depth_buffer, int32_t depth_pixels, bool may_stop);
