// What the user sets for the current paper: its size, contrast and brightness, and how brushes feel it.
#pragma once

#include "Source/ContentLibraries/PaperGrain.h"

// 16.16. The grain is made anew only by reload_paper, since a slider is dragged through many values.
void set_paper_scale(Fixed scale);
void reload_paper(bool dragging);
void paper_slider_respond(Fixed grain_state::*setting, Fixed value); // it has been let go; recorded

// Where on the canvas the grain begins.
Point grain_position();
void set_grain_position(Point place); // recorded
void rec_grain_position();

// The view of the paper in a palette, which the user can drag about without moving the grain that brushes feel.
void compute_paper_square(Handle pic, const Rect& area, int16_t message);
void drag_paper_square();
void init_paper_textures(); // the controls show the paper

void set_grain_inverted(bool inverted);
void set_directional_grain(bool directional);
// What the user does, recorded.
void toggle_invert_grain();
void toggle_directional_paper_grain();
