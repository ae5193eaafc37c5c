// Making layers current, and showing where they changed.
#pragma once

struct canvas;
struct cruiser;

void select_floater(canvas* doc, cruiser* item, bool show_tool_state, bool extend, bool record);
void deselect_floater(canvas* doc, bool record);
void inval_floating_selection(canvas* doc, cruiser* item);
