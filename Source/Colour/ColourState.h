// The colours that painting uses.
#pragma once

#include "Platform/Basics/Types.h"

extern uint32_t fore_rgb_color; // 0x00RRGGBB
extern uint32_t fore_hsv_color; // the same, packed as rgb2hsv does
extern uint32_t back_rgb_color;
