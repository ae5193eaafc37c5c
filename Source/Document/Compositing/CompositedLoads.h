// What a document shows at one point, with all its layers or with those below one. Without the light of impasto, so
// that a colour can be picked up and laid down again.
#pragma once

#include "RIPLib/Source/Raster/PictureView.h"

struct cruiser_group;
struct layer;

uint32_t load_pixel_composited(canvas* doc, int16_t x, int16_t y);
uint32_t load_pixel_composited_below_floater(canvas* doc, picture* stop, int16_t x, int16_t y);
// A group alone, on white; the place is counted from its corner. 0xFFFFFFFF for one without members.
uint32_t load_pixel_composited_group(cruiser_group* group, int16_t x, int16_t y);
// A layer's own pixel on the document's paper.
uint32_t load_pixel_with_paper(canvas* doc, layer* item, int16_t x, int16_t y);
// The mean of five points half the 16.16 radius apart.
uint32_t load_averaged_pixel_composited(canvas* doc, int16_t x, int16_t y, Fixed radius);

// Between four pixels, at a 16.16 position.
uint32_t pb_get_tmap_composited(canvas* doc, Fixed x, Fixed y);
uint32_t pb_get_tmap_composited_below_floater(canvas* doc, picture* stop, Fixed x, Fixed y);

// What a brush takes up from the picture at a point: the mean of five points as densities of paint, as far as they are
// selected; of a mask while that is being painted.
uint32_t load_median_dye_pixel(picture* p, PictureLayerType plane, int16_t x, int16_t y, Fixed radius);
