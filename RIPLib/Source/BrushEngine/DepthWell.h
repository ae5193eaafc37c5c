// The pixel well's twin for depth: a brush carries relief along the stroke.
#pragma once

#include "RIPLib/Source/BrushEngine/BrushState.h"

bool use_pixel_well_depth();
void pixel_well_depth_init(Point);
void pixel_well_depth_preproc(Point, const pen_header* dab);
void pixel_well_depth_postproc(Point, const pen_header* dab);
