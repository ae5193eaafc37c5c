// The length of an integer vector from two small tables.
#pragma once

#include "Platform/Basics/Types.h"

// The length in 16.16, good to a few parts in ten thousand.
Fixed quick_length(int16_t dx, int16_t dy);
