// The windows of the palettes, by number.
#pragma once

#include "Platform/Basics/Types.h"

namespace PaletteNumber {
enum : int16_t { Tools = 1, Brushes = 2, Controls = 3 };
}

// 1 shown, 0 hidden, 2 there is no such palette.
int palette_visibility(int16_t number);

// The control that gets the keys.
void deactivate_obj_with_focus(); // also runs its command, when a text was changed
void idle_obj_with_focus();       // its caret blinks
