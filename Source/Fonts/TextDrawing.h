// Fitting and colouring text in the current port.
#pragma once

#include <cstdint>

// Shortens a string until it fits the width in the current font, with an ellipsis; true when it cut.
bool limit_length(unsigned char* text, int16_t width);
// Colour words are 0x00RRGGBB.
void set_draw_color(uint32_t word);
void set_back_color(uint32_t word);
