// Picking colours from the picture. With `loading`, a brush that can takes several colours at once.
#pragma once

#include "Source/DocumentView/DocEvent.h"

extern bool droppering; // between press and release
void dropper_down(const DocEvent& e, bool loading);
void dropper_move(const DocEvent& e, bool loading);
void dropper_up(const DocEvent& e, bool loading);
