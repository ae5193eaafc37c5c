// The attributes of layers that the layer palette edits.
#pragma once

#include "Platform/Basics/Types.h"

struct picture;

// Gives a layer's selection mask soft edges; 16.16 pixels.
void new_feather_value(picture* item, Fixed feather, bool with_undo);

extern bool display_item_marquee; // selected layers show their outline
