// The card of underpainting, and its presets.
#pragma once

#include "Platform/Menus/Menus.h"

#include <string>

MenuRef edge_type_menu();
void choose_edge_type(int16_t type);
void show_underpainting_settings();
// The neutral style for a name that no preset has. The smart blur stays as it is.
void SetUnderpaintingStyle(const std::string& name, bool update);
