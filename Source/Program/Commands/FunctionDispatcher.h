// Runs functions by name, as older menus and the compiled palettes call them: "Set Brush Size", "Drop Floaters".
#pragma once

#include "Source/Program/Commands/CommandTable.h"

struct palette_obj;

// `menuSelection` is menu id and item when a menu made the choice, else 0. A name that is no function is taken for a
// command's GUID. Functions that are no commands are rows of ControlTables.h.
void function_dispatcher(const unsigned char* name, palette_obj* control, int32_t menuSelection, int16_t modifiers);
