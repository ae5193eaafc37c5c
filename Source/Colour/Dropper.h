// Picking colours from the picture, or with shift greys from its masks. With `loading` the press tells a brush that
// carries several colours where to take them, and no colour changes.
#pragma once

#include "Source/DocumentView/DocEvent.h"

extern bool droppering; // between press and release
void dropper_down(const DocEvent& e, bool loading);
void dropper_move(const DocEvent& e);
void dropper_up();
