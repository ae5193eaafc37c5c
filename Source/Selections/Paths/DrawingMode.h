// Whether painting is kept inside the selection, outside it, or free.
#pragma once

#include "Platform/Basics/Types.h"

void frisket_draw_select(int16_t mode); // 0 to 2
void frisket_new_file();                // another document is current
void inval_frisket_commands();
