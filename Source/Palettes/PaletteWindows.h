// The windows of the palettes, by number.
#pragma once

#include "Platform/Basics/Types.h"

// Shows a tool's controls in the property bar, with a choice in their first group (-1: none).
void show_tool_controls(int16_t state, int16_t choice);
namespace PaletteNumber {
enum : int16_t { Tools = 1, Brushes = 2, Controls = 3 };
}

// 1 shown, 0 hidden, 2 there is no such palette.
int palette_visibility(int16_t number);

// The control that gets the keys.
struct palette_obj* get_obj_with_focus();
bool key_to_obj_with_focus(const struct EventRecord& event); // true when it was for the control
void deactivate_obj_with_focus();                            // also runs its command, when a text was changed
void idle_obj_with_focus();                                  // its caret blinks
