// Colour sets made of what is painted.
#pragma once

#include <cstdint>
#include <functional>
#include <span>

// A new set of the colours that stand for those of all rows, none nearly like another.
void make_color_set_of(int rows, const std::function<std::span<const uint32_t>(int row)>& colours_of);
