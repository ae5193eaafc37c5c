// Dragging selections and layers.
#pragma once

#include "Source/DocumentView/DocEvent.h"

// The layer adjuster's press: picks, selects and moves layers, or copies of them. Not 0 when a drag began.
int16_t ptr_down(const DocEvent& e, bool copy, bool via, bool force_float);
