// Vector procedures that paint like dyes: they add absorption to the pixels, or scale the absorption that is there.
#pragma once

#include "RIPLib/Source/BrushEngine/CanvasVectors.h"

void pen_subtractive(VectorBrushMessage*, BrushStateRec*);
void grain_pen_subtractive(VectorBrushMessage*, BrushStateRec*);
void grain_bandpass_subtractive(VectorBrushMessage*, BrushStateRec*);
void bandpass_subtractive(VectorBrushMessage*, BrushStateRec*);
void grain_threshold_subtractive(VectorBrushMessage*, BrushStateRec*);
void pen_remove_density(VectorBrushMessage*, BrushStateRec*);
void pen_increase_density(VectorBrushMessage*, BrushStateRec*);
