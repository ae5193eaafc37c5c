// Choosing colours. They are 0x00RRGGBB.
#pragma once

#include "Platform/Drawing/QuickDraw.h"

// The dialog for one colour; false when the user gave up.
bool choose_local_color(uint32_t color, uint32_t& chosen, const unsigned char* prompt);
