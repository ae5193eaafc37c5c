// Stores that paint with pixels of a clone source. They lay the source under the dab into a buffer, from which the
// clone tile procedures read their rows.
#pragma once

#include "RIPLib/Source/BrushEngine/BrushState.h"

void clone_store(const pen_header* dab, Point, const FixedPoint*, picture* target, BrushStateRec*);
void clone_depth_store(const pen_header* dab, Point, const FixedPoint*, picture* target, BrushStateRec*);
