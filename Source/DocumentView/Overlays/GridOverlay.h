// The drawing grid over documents, plain or in perspective.
#pragma once

#include "Platform/Basics/Types.h"

struct grid_def {
    float offset_x = 0;
    float offset_y = 0;
    float spacing_x = 12;
    float spacing_y = 12;
    float thickness = 1;
    uint32_t line_color = 0x8080FF;
    uint32_t background_color = 0xFFFFFF;
    int16_t kind = 1; // 1 lines both ways, 2 vertical, 3 horizontal, 4 dots
    int16_t units_x = 1;
    int16_t units_y = 1;
    int16_t units_thickness = 1;
    bool transparent = false;
    bool perspective = false;
    Point persp_point1{100, 400};
    Point persp_point2{400, 100};
    bool persp_show_horizontal = true;
    bool persp_show_vertical = true;
    bool persp_show_horizon = false;
    int16_t persp_spacing = 100;
    uint32_t persp_horizontal_color = 0x8080FF;
    uint32_t persp_vertical_color = 0x8000FF;
    int16_t persp_reset = 1; // the points are placed anew when it is next drawn
    uint8_t reserved[2] = {0x06, 0xFF};
    int16_t reserved_words[2] = {1, 0};

    // Some grids have lines only one way. 0: those that cross the x axis, 1: the y axis.
    bool has_lines(int axis) const {
        constexpr int16_t kUpright = 2, kLevel = 3, kLast = 4;
        return kind >= 1 && kind <= kLast && kind != (axis == 0 ? kLevel : kUpright) &&
               (axis == 0 ? spacing_x : spacing_y) > 0;
    }
};

extern grid_def global_grid_definition;
extern grid_def grid_paper_definition; // the last one that a script has named
extern bool grid_tracing;              // the grid is shown
extern bool grid_snapping;
inline bool shows_grid(bool perspective) { return grid_tracing && global_grid_definition.perspective == perspective; }
inline bool snaps_to_grid() { return grid_snapping && shows_grid(false); } // never to lines that are out of sight
void toggle_grid();
void show_plain_grid();
void toggle_perspective_grid(); // and takes its tool
void toggle_snap_to_grid();

// Moves a 16.16 picture point to the nearest line or crossing when snapping is on.
void snap_point_to_grid(Fixed* p);

// In the settings file.
void save_grid_settings();
void restore_grid_settings();
