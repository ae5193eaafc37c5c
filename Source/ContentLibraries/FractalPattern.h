// Cloudy noise that repeats without a seam, as a new pattern document.
#pragma once

#include "Platform/Basics/Types.h"

#include <vector>

struct fractal_settings {
    Fixed power = kFixedOne * 3 / 2;    // how quickly finer detail fades, 0 to 3
    Fixed feature_size = kFixedOne / 2; // of the largest forms, as a share of the tile
    Fixed softness = 0;                 // how much of the finest detail is left out, 0 to 1
    Fixed angle = 0;                    // along which the forms are drawn out; radians
    Fixed thinness = 0;                 // how far, 0 to 1
    int16_t edge = 3;                   // of the tile: 1 is 128 pixels, each next twice as many
    int32_t seed = 1;
};
// Grey pixels, row by row. The side is a power of two.
std::vector<uint32_t> fractal_tile(const fractal_settings& settings, int side);

void do_fractal(); // asks for the settings
