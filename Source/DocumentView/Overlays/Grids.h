// The composition grids that a document keeps: the golden-ratio grid and the layout grid. Positions are relative to the
// picture, 0 being its centre; angles are radians.
#pragma once

#include "Platform/Basics/Types.h"

class UmbrEditArea;

struct GoldenGridParam {
    int8_t orientation = 2; // 0 to 7; even ones measure the size against the width
    double size = 100;      // percent
    double angle = 0;
    bool show_grid = true;
    uint32_t grid_color = 0x0176BC;
    bool show_spiral = true;
    uint32_t spiral_color = 0x02993C;
    bool show_axis = true;
    uint32_t axis_color = 0xE11E2E;
    double position_x = 0;
    double position_y = 0;
    int16_t opacity = 75;
    int16_t levels = 15;
    bool on = false;
};

struct LayoutGridParam {
    uint8_t mode = 0;
    int16_t columns = 3;
    int16_t rows = 3;
    bool equal_sizes = false;
    double height_size = 100; // percent
    double width_size = 100;
    double position_x = 0;
    double position_y = 0;
    double angle = 0;
    bool show_lines = true;
    uint32_t lines_color = 0x45398C;
    bool show_divisions = true;
    uint32_t divisions_color = 0x016F3E;
    int16_t opacity = 100;
    bool on = false;
};

// A line over the picture, in its pixels.
struct GridLine {
    double x0, y0, x1, y1;
    uint32_t color;
    int16_t opacity = 100; // percent
};

// Draws the grids that are shown into a band of the window: the drawing grid and the document's own.
void render_grid(const UmbrEditArea& area, uint32_t* buffer, const Rect& window_rect);
