// The names by which palettes and menus bind their controls and items to what they do. They match exactly; any other
// name gives -1. Several names may share a number.
#pragma once

#include "Platform/Basics/Types.h"

#include <string_view>

int16_t NameToCommand(std::string_view name);
int16_t NameToCategory(std::string_view name); // see UpdateCategories.inc
int16_t NameToRadioButtonDoubleClick(std::string_view name);
