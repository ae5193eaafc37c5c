// The panels that stack up in palettes.
#pragma once

#include "Platform/Basics/Types.h"

// "Show Layers" or "Hide Layers" for a panel's number in the menus, 124 to 166; leaves the text alone without a panel.
void reset_show_hide_score_card(int16_t command, unsigned char* text);
