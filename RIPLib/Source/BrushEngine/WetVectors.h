// Vector procedures of wet media: dye and water on watercolour layers, and digital-wet paint beside a picture's
// colours.
#pragma once

#include "RIPLib/Source/BrushEngine/CanvasVectors.h"

void grain_wet_subtractive(VectorBrushMessage*, BrushStateRec*);
void wet_subtractive(VectorBrushMessage*, BrushStateRec*);
void wet_remove_density(VectorBrushMessage*, BrushStateRec*);
void grain_digital_wet_subtractive(VectorBrushMessage*, BrushStateRec*);
void digital_wet_diffuse_subtractive(VectorBrushMessage*, BrushStateRec*);
void digital_wet_remove_density(VectorBrushMessage*, BrushStateRec*);
