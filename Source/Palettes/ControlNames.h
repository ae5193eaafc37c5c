// The names by which palettes and menus bind their controls and items to what they do.
#pragma once

#include "Platform/Basics/Types.h"

#include <string_view>

// 0 to 831, or -1 for a name that is no function. Several names may share a number.
int16_t NameToCommand(std::string_view name);
