// The pop-ups for how layers and texts lie on what is below: the methods in the order in which painters look for them.
#pragma once

#include "Platform/Basics/Types.h"

struct popup_record;

// Gives a pop-up that menu, with the row of a method chosen.
void stuff_blend_menu(popup_record* popup, int16_t method);

// Rows count from 0, with the lines between them; methods are those of CombineMethod.
int16_t blend_method_in_row(int16_t row);
int16_t row_of_blend_method(int16_t method);
