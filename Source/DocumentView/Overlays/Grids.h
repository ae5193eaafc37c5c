// The grids over a picture.
#pragma once

#include "Platform/Basics/Types.h"

class UmbrEditArea;

// A line over the picture, in its pixels.
struct GridLine {
    double x0, y0, x1, y1;
    uint32_t color;
    int16_t opacity = 100; // percent
};

// Draws the grids that are shown into a band of the window: the drawing grid and the document's own.
void render_grid(const UmbrEditArea& area, uint32_t* buffer, const Rect& window_rect);
