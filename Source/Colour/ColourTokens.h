// Colours in scripts.
#pragma once

#include "Platform/Basics/Types.h"

void rec_color_change(bool current, uint32_t rgb); // the current colour or the background
void set_paper_color(uint32_t rgb);                // of the current document
