// Colours as a printer can give them.
#pragma once

#include "Platform/Basics/Types.h"

void printable_color_check(uint32_t* color); // brings it into that range when the user wants so

// The tables for it, from a setting that is named; false when they can't be made.
bool separation_setup(const unsigned char* setting);
void separation_terminate();
