// The dialogs for the name, place and note of a layer. True when the user confirmed.
#pragma once

#include <cstdint>

struct cruiser;

bool do_floater_options(cruiser* item); // name, place and address of any item
bool do_water_color_layer_options(cruiser* item);
bool do_liquid_ink_layer_options(cruiser* item); // with its threshold and amount
void do_item_options(cruiser* item);             // whichever its kind has

// As a step of undo. Moves the item by so many pixels; the method is for layers with pixels of their own.
void change_float_item(cruiser* item, const unsigned char* name, int16_t dv, int16_t dh, int16_t method);
