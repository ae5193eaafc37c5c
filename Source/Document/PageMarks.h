// What a document keeps to be shown over its picture: labels, guides, rulers, and the composition grids.
#pragma once

#include "Platform/Basics/Types.h"
#include "Source/Core/Queue.h"

struct picture;

// A label that names the colour at a point. In the planes of its picture.
struct annotation : queue {
    Point source;
    Point destination;
    Str31 label = {};
};
void translate_annotations(picture* p, int16_t dh, int16_t dv);

struct one_guide_rec : queue {
    Fixed position = 0;
    uint32_t color = 0;
    bool locked = false;
};

struct guide_lists_rec {
    bool shown = false;
    bool snapping = false;
    queue vertical_guides; // ascending, owned
    queue horizontal_guides;

    guide_lists_rec();
    guide_lists_rec(const guide_lists_rec&) = delete;
    guide_lists_rec& operator=(const guide_lists_rec&) = delete;
    ~guide_lists_rec();

    queue& list(bool vertical) { return vertical ? vertical_guides : horizontal_guides; }
};

struct ruler_rec {
    bool shown = false;
    int16_t unit = 2; // as NumericFields.h counts them
    Fixed origin_x = 0;
    Fixed origin_y = 0;
    bool snap = false; // guides snap to ruler ticks
};

// --- The golden-ratio grid and the layout grid. Positions are relative to the picture, 0 being its centre; angles
// are radians.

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
