// The printing device that separations are made for without a colour profile: four inks on coated paper.
#pragma once

#include "Tools/ResourceMaker/Records.h"

#include <array>

std::vector<Record> press_records();

// The screen's red, green and blue that amounts of its inks print, and the way back; all from 0 to 1.
std::array<double, 3> press_colour(const std::array<double, 4>& inks);
std::array<double, 4> press_inks(const std::array<double, 3>& levels);
