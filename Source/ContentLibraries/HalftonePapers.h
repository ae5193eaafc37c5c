// Papers with the regular spots of a printer's screen.
#pragma once

#include "Source/ContentLibraries/PaperCapture.h"

#include <climits>

// Spots at a distance in pixels along a direction in radians, as the smallest paper that repeats them. One that neither
// memory nor a library could hold gets the nearest eighth of a turn. The kinds of spots, from 1 on, stand in the menu
// of the dialog. With a largest side, only that corner of it is made.
PaperCells make_halftone(int16_t spot, double wavelength, double angle, int largest_side = INT_MAX);

void do_make_paper_texture(); // the user chooses the screen and the name
