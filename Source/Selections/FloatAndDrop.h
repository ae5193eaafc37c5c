// Making layers current, and showing where they changed.
#pragma once

#include "Platform/Basics/Types.h"

struct canvas;
struct cruiser;

// With extend, a selected layer is let go of instead.
void select_floater(canvas* doc, cruiser* item, bool show_tool_state, bool extend, bool record);
void deselect_floater(canvas* doc, bool record);
void inval_floating_selection(canvas* doc, cruiser* item);
void activate_canvas(canvas* doc, bool update_menus); // paints on the picture itself, not on a layer

// Paints the selected layers onto the picture, which takes their place, in one undo step.
void drop(canvas* doc);

extern int16_t tran_xoff, tran_yoff; // by how much translate_floater moves a layer
void translate_floater(cruiser* item);
void rec_float_delta_move(int16_t dx, int16_t dy);
