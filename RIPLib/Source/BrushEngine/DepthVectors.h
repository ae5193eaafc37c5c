// Vector procedures on the depth plane: they raise, carve and flatten the relief. Depth is 16 bits wide, flat at 32768.
#pragma once

#include "RIPLib/Source/BrushEngine/CanvasVectors.h"

void vp_pen(VectorBrushMessage*, BrushStateRec*);
void vp_pen_limit(VectorBrushMessage*, BrushStateRec*); // towards the flat level, never across it
void vp_pen_grain(VectorBrushMessage*, BrushStateRec*);
void vp_clone(VectorBrushMessage*, BrushStateRec*);   // by the clone source's lightness
void vp_weaving(VectorBrushMessage*, BrushStateRec*); // by its saturation
void vp_vector(VectorBrushMessage*, BrushStateRec*);  // towards the depth well

// The depth well before a dab: its depth drifts by the dab's, and is smeared along the way since the last dab.
void process_depth_well_resat(uint32_t* row, int y, int left, int count);
void process_depth_well_smoothing(uint32_t* origin, int height, int width, int dv, int dh);
