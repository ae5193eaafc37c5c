// The Fill command.
#pragma once

#include "RIPLib/Source/Raster/PictureView.h"

extern double fill_opacity;

// Fills what is selected of the selected mask, the current layer or the canvas, at fill_opacity. A source of -1 stands
// for fill_with, which the user is asked for first when the fill is to be recorded.
void do_fill(int16_t source, bool record);

void fill_with_checkerboard(picture* p, PictureLayerType plane, uint32_t first, uint32_t second, int16_t size);
