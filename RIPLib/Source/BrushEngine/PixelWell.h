// A brush that carries a picture of paint: loaded with what lies under the stroke's first point, refilled before each
// dab and mixed with the canvas after it.
#pragma once

#include "RIPLib/Source/BrushEngine/BrushState.h"

bool use_pixel_well();
bool use_multi_color_loading();
bool use_deformable_brush();

// The next strokes load their well at this point.
void multi_color_loading_setup(Point);

void pixel_well_init(Point);
void pixel_well_preproc(Point, const pen_header* dab);
void pixel_well_postproc(Point, const pen_header* dab);

// The well's valid part, relative to the dab's hot spot; the depth well shares it.
extern Rect last_wellbuf_rect;
