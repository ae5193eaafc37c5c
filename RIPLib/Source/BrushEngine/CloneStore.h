// Stores that paint with pixels of a clone source. They lay the source under the dab into a buffer, from which the clone
// tile procedures read their rows.
#pragma once

#include "RIPLib/Source/BrushEngine/BrushState.h"

void clone_store(const pen_header* dab, Point, const FixedPoint*, picture* target, BrushStateRec*);
void clone_depth_store(const pen_header* dab, Point, const FixedPoint*, picture* target, BrushStateRec*);

// The part of the target that the buffers cover, the pixel at its top left corner, and pixels from row to row.
extern Rect clone_rect;
extern uint32_t* clone_buf_org;
extern int32_t clone_buf_org_width;
extern uint32_t* clone_buf_depth_org;
extern int32_t clone_buf_depth_org_width;
