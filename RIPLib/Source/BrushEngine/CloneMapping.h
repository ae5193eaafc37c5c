// From a place on the picture to the place in the clone source that belongs to it.
#pragma once

#include "RIPLib/Source/BrushEngine/CanvasVectors.h"

// To be called whenever a control point, the clone type or the source changes.
void refigure_clone_mapping();
void set_identity_mapping();

void map_clone_fixed(const Fixed* in, Fixed* out); // h, then v
void map_clone_point(const Point* in, Point* out);
void map_clone_short(int16_t h, int16_t v, Point* out);
void map_clone_short_short(int16_t h, int16_t v, int16_t* out_h, int16_t* out_v);

// A row of source colour for a row of the picture that starts at (h, v).
void get_affine_clone_span(int16_t h, int16_t v, int16_t count, uint32_t* pixels);
void get_bilinear_clone_span(int16_t h, int16_t v, int16_t count, uint32_t* pixels);
void get_perspective_clone_span(int16_t h, int16_t v, int16_t count, uint32_t* pixels);

// Fill a run's clone row through the mapping.
void affine_warpproc(VectorBrushMessage*, BrushStateRec*);
void bilinear_warpproc(VectorBrushMessage*, BrushStateRec*);
void perspective_warpproc(VectorBrushMessage*, BrushStateRec*);
