// Stretches the tones between a black and a white point over the whole range.
#pragma once

#include "Platform/Basics/Types.h"

#include <array>

struct equalization {
    int16_t whole_picture = false; // whatever is selected
    int16_t black = 0, white = 255;
    // The middle tone, as the place of a slider's thumb and the width of its track.
    int16_t gamma = 0, gamma_width = 178;
};
using histogram = std::array<uint32_t, 256>;

// Takes the points beyond which a hundredth of the pixels lie; they stay for an empty histogram.
void find_equalize_points(const histogram& counts, equalization& values);
void compute_equalize_table(const equalization& values, uint8_t* table);
