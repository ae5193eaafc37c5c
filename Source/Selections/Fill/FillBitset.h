// What fills take.
#pragma once

#include "Platform/Basics/Types.h"

extern int16_t fill_with; // 0 the current colour, 1 the gradient, 2 the clone source, 3 the weave
