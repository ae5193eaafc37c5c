// The units in which users give lengths: one table, which menus, dialogs, rulers and the Info card read.
#pragma once

#include "Platform/Basics/Types.h"

#include <array>
#include <string>

// Files and scripts hold the numbers: a new unit comes last, before `End`.
namespace LengthUnit {
enum : int16_t { Pixels = 1, Inches, Centimetres, Points, Picas, Columns, Percent, End };
}

struct LengthUnitRow {
    double per_inch = 0; // how many make an inch; 0 for what has no size of its own
    // A ruler's numbers are at least so far apart, and ticks divide that into the first of these parts that has room.
    // Units without parts are none for rulers.
    int first_step = 1;
    std::array<int, 3> parts = {};
    int long_tick = 0; // every so manieth is longer; 0 halves and quarters, as on an inch
};
const LengthUnitRow& length_unit(int16_t unit); // pixels for unknown ones
bool suits_rulers(int16_t unit);
std::string title_of_unit(int16_t unit);

// Their items stand in the order of the numbers.
void fill_unit_menus();
