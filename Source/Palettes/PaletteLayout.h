// Showing and hiding palettes, and their tool tips.
#pragma once

#include "Platform/Windows/Windows.h"

extern bool palettes_hidden; // all at once, to be shown again
void hide_palettes(bool remember);
void show_palettes(bool remembered); // only those that were shown before
void end_palettes_hidden();

// One tool tip at a time.
WindowRef get_global_tool_tip();
void dispose_global_tool_tip();
void set_global_tool_tip(WindowRef tip); // unless there is one
WindowRef create_tool_tip(const unsigned char* text, Point local, WindowRef window);
