// Colours as a printer can give them.
#pragma once

#include "Platform/Basics/Types.h"

void printable_color_check(uint32_t* color); // brings it into that range when the user wants so

// The tables for it, from a setting that is named; false when they can't be made.
bool separation_setup(const unsigned char* setting);
void separation_terminate();
// The same for a while, unless they are made already; `opened` tells the second whether to take them away.
bool temp_separation_setup(const unsigned char* setting, bool* opened);
void temp_separation_terminate(bool opened);
// Pixels to inks and back; `to` may be `from`.
void colorconvert(const uint32_t* from, uint32_t* to, int32_t count);
void colorunconvert(const uint32_t* from, uint32_t* to, int32_t count);
