// The chosen colours and how their numbers are shown.
#pragma once

#include "Platform/Basics/Types.h"

extern uint32_t fore_rgb_color; // 0x00RRGGBB
extern uint32_t fore_hsv_color; // the same, packed as rgb2hsv does
extern uint32_t back_rgb_color;

bool get_color_info_hsv(); // the colour palette says hue, saturation and value
bool get_report_rgb();
