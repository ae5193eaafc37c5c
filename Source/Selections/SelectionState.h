// What is selected in a document.
#pragma once

#include "Platform/Basics/Types.h"

struct canvas;
struct cruiser;
struct cruiser_group;
struct picture;

// is_rect tells whether the selection is a plain rectangle.
bool is_selection(canvas* doc, bool* is_rect);
bool are_floating_selections(cruiser_group* group);
bool is_floating(canvas* doc); // a layer is current
// Whether any selection path, also inside groups, is selected or part of the selection.
bool are_selected_friskets(const picture* p);
bool are_rendered_friskets(const picture* p);

// The selection's pixels have changed within a rectangle; null: find its bounds and outline anew.
void dirty_selection(const Rect* r);

void update_layer_corner_info(bool redraw);
void update_rt_corner_info(bool redraw);

// The layer adjuster's drag, in picture pixels; 0 when nothing is dragged.
extern int16_t drag_delta_x;
extern int16_t drag_delta_y;
