// The controls of palettes.
#pragma once

#include <cstdint>

extern uint32_t window_background_color; // what shows around documents

// A control of the palettes.
struct palette_obj;

void enable_disable_palette_object(bool enable, palette_obj* object, bool redraw);
// The name of the function that it runs.
void get_object_function(palette_obj* object, unsigned char* name);
// Gives it another label, as long as it has room for.
void set_object_label(palette_obj* object, const unsigned char* text);
