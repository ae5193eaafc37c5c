#pragma once

#include "Platform/Basics/Types.h"

void do_welcome_screen(int16_t form, bool asked); // form 1 tells about the program
