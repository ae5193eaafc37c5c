// Stores that push the paint on the canvas along the stroke instead of laying colour.
#pragma once

#include "RIPLib/Source/BrushEngine/BrushState.h"

void drop_store(const pen_header* dab, Point, const FixedPoint*, picture* target, BrushStateRec*);
void drop_depth_store(const pen_header* dab, Point, const FixedPoint*, picture* target, BrushStateRec*);
