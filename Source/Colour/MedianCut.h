// Finds a few colours that stand for many pixels. One reduction at a time; `bits` of each channel are told apart.
#pragma once

#include <cstdint>
#include <span>

bool init_quantize(int16_t bits); // false without memory
void add_popularity(const uint32_t* pixels, int32_t count, int16_t bits);
// The first 128 colours found fill the table from its start, the others from its end. Entries that are not needed stay.
// False without memory.
bool do_median_cut(uint32_t* colours, int16_t count, int16_t bits);
// Afterwards: a colour far from all of these takes the place of a shade that is hardly missed, however few its pixels.
void keep_rare_colours(std::span<uint32_t> colours);
void term_quantize();
