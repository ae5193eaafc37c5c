// The combine procedures for a destination that keeps transparency: premultiplied, in floating point.
#pragma once

#include "RIPLib/Source/Combine/CombineSetup.h"

// The procedure of a method's mask_flat_alpha mode; null for numbers without a method.
CombineProcedure FindAlphaCombineProcedure(int16_t method);

// The gel cover of one pixel, transparency included; reads the combine opacity itself.
uint32_t colormix_gelcover_alpha(uint32_t d, uint32_t s);
