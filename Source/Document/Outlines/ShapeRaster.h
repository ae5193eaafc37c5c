// Shapes as pixels.
#pragma once

#include "Platform/Basics/Types.h"

class COffsetAffine2D;
struct canvas;
struct layer;
struct shape;

// One pass, the fill or the stroke, into a buffer. The source's corner maps to the destination's.
void render_shape(shape* item, const Rect* source, int16_t reduction, uint32_t* pixels, int16_t rows, int16_t columns,
                  const Rect* destination, bool stroke, bool replace, bool mask);
// A view may put the picture's corner between two pixels of the window. Its pixels then show from the next whole one
// on, and this view puts shapes and text in the same place.
COffsetAffine2D on_whole_pixels(COffsetAffine2D view);
// One pass under a view.
void screen_render_shape(shape* item, const COffsetAffine2D& view, uint32_t* pixels, int16_t rows, int16_t columns,
                         const Rect* area, bool stroke);
// The same into the pixels of a new layer, which takes the name and opacity; false when a tile cannot be had.
bool tile_render_shape(shape* item, layer* target, bool stroke);
layer* clear_layer_over(const shape& item); // linked nowhere; null when memory is short
// New layers that are linked nowhere, as the shape's flags ask; false when one cannot be made.
bool rasterize_shape_into_floaters(shape* item, layer** fill, layer** stroke);
// Samplers and writers keep such layers with the shape. They go with it, and whenever its document is about to change.
void dispose_raster_copies(shape& item);
void dispose_raster_copies(canvas* doc);
