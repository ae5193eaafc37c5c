// Vector procedures on masks: the twins of the colour procedures for one byte a pixel. They paint the low byte of the
// colour into channels, layer masks, the selection or a layer's transparency.
#pragma once

#include "RIPLib/Source/BrushEngine/CanvasVectors.h"

void pen_mask(VectorBrushMessage*, BrushStateRec*);
void flat_mask_overwrite(VectorBrushMessage*, BrushStateRec*);
void mask_eraser(VectorBrushMessage*, BrushStateRec*);
void grain_pen_opacity_mask(VectorBrushMessage*, BrushStateRec*);
void grain_bandpass_opacity_mask(VectorBrushMessage*, BrushStateRec*);
void grain_threshold_overwrite_mask(VectorBrushMessage*, BrushStateRec*);
void mask_remove_density(VectorBrushMessage*, BrushStateRec*);
void mask_increase_density(VectorBrushMessage*, BrushStateRec*);
void pen_zbuf_mask(VectorBrushMessage*, BrushStateRec*); // only ever raises a mask
void pen_subtractive_mask(VectorBrushMessage*, BrushStateRec*);
void grain_pen_subtractive_mask(VectorBrushMessage*, BrushStateRec*);
void grain_bandpass_subtractive_mask(VectorBrushMessage*, BrushStateRec*);
void bandpass_subtractive_mask(VectorBrushMessage*, BrushStateRec*);
void grain_threshold_subtractive_mask(VectorBrushMessage*, BrushStateRec*);
