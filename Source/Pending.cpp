// Services that are called but not built yet, each with the answer for "not available". A line goes when its owner
// is built; the file only shrinks towards the end.
#include "Platform/Basics/Types.h"
#include "RIPLib/Source/BrushEngine/CloneMapping.h"

// Clone source mapping: every position stands for itself.
void map_clone_short_short(int16_t h, int16_t v, int16_t* source_h, int16_t* source_v) { *source_h = h, *source_v = v; }
void get_affine_clone_span(int16_t, int16_t, int16_t, uint32_t*) {}
void get_bilinear_clone_span(int16_t, int16_t, int16_t, uint32_t*) {}
void get_perspective_clone_span(int16_t, int16_t, int16_t, uint32_t*) {}
