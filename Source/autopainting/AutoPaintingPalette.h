// The strokes that are kept in the user's presets.
#pragma once

#include "Platform/Menus/Menus.h"

extern MenuRef stroke_resource_menu; // lists them; null until they are looked for
void redo_stroke_menu();
void open_stroke_resource(int16_t item, bool record); // makes the one of a menu item the stored stroke
