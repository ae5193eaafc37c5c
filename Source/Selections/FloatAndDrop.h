// Making layers current, and showing where they changed.
#pragma once

#include "Platform/Basics/Types.h"

struct canvas;
struct cruiser;

void select_floater(canvas* doc, cruiser* item, bool show_tool_state, bool extend, bool record);
void deselect_floater(canvas* doc, bool record);
void inval_floating_selection(canvas* doc, cruiser* item);

// Moves an item by the offset that is set here.
void translate_floater(cruiser* item);
extern int16_t tran_xoff;
extern int16_t tran_yoff;
