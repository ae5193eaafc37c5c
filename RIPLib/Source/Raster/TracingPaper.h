// The view with tracing paper: a canvas tile blended with the tiles of up to four clone sources.
#pragma once

#include "RIPLib/Source/PicDB/TileManager.h"

// Fills dst with the blend of t0 and the further tiles for the cells of r; step skips cells.
using ViewTracingProcedure = void (*)(ITile* t0, ITile* t1, ITile* t2, ITile* t3, ITile* t4, uint32_t* dst,
                                      int16_t src_stride, int16_t dst_stride, int16_t step, Rect* r);

// The procedure for 2 to 5 tiles; null for other numbers.
ViewTracingProcedure get_tracing_procedure(int n);
