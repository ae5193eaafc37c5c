// The procedures that combine a layer's row of pixels into the row of what lies below. In the source the top byte is
// transparency (0 opaque); in the destination it is the weight that the selection modes read, and it is never changed.
#pragma once

#include "RIPLib/Source/Combine/CombineSetup.h"

// What weights the source: its own top byte ("mask"), its inverse or nothing; and the destination's top byte ("norm"),
// its inverse or nothing ("flat").
enum class CombineMode {
    mask_flat,
    mask_norm,
    mask_inv,
    invmask_flat,
    invmask_norm,
    invmask_inv,
    unmask_flat,
    unmask_norm,
    unmask_inv,
    mask_flat_alpha // the destination's top byte is its transparency and is written too
};
inline constexpr int kCombineModes = 10;

// The procedure of a method in a mode; null for numbers without a method. `full` takes the plain method's shortcut for
// full opacity.
CombineProcedure FindCombineProcedure(int16_t method, CombineMode mode, bool full);
// The method for a number from a file: numbers without a method stand for the plain one.
int16_t KnownCombineMethod(int16_t number);

// The plain method at full opacity, and by opacity.
void RIP_fc_max_mask_flat(uint32_t* destination, const uint32_t* source, int16_t count);
void RIP_fc_max_mask_norm(uint32_t* destination, const uint32_t* source, int16_t count);
void RIP_fc_max_mask_inv(uint32_t* destination, const uint32_t* source, int16_t count);
void RIP_fc_opacity_mask_flat(uint32_t* destination, const uint32_t* source, int16_t count);
void RIP_fc_opacity_mask_norm(uint32_t* destination, const uint32_t* source, int16_t count);
void RIP_fc_opacity_mask_inv(uint32_t* destination, const uint32_t* source, int16_t count);

// The source's top byte shown as grey.
void RIP_fc_max_viewmask_flat(uint32_t* destination, const uint32_t* source, int16_t count);
void RIP_fc_viewmask_flat(uint32_t* destination, const uint32_t* source, int16_t count);
void RIP_fc_zero_opacity(uint32_t* destination, const uint32_t* source, int16_t count);

// A tinted gel laid over the picture.
uint32_t colormix_gelcover(uint32_t d, uint32_t s, uint16_t w);

// The dissolve method's numbers depend only on the document position that was set last and on the count since.
void SetDissolvePosition(int32_t x, int32_t y);
uint16_t GetDissolveValue();
