// Papers with the regular spots of a printer's screen.
#pragma once

#include "Source/ContentLibraries/PaperCapture.h"

// Spots at a distance in pixels along a direction in radians, as the smallest paper that repeats them. A paper that
// would be very large gets the nearest eighth of a turn. The kinds of spots, from 1 on, stand in the menu of the
// dialog.
PaperCells make_halftone(int16_t spot, double wavelength, double angle);

void do_make_paper_texture(); // the user chooses the screen and the name
