// The current colour set.
#pragma once

#include "Platform/Basics/Types.h"

extern Handle color_set_handle;
extern int16_t n_colors_in_set;
