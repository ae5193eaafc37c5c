// The outlines of a pixel selection as selection paths.
#pragma once

#include "Source/Selections/Paths/SelectionPath.h"

// A new group of the outlines within a rectangle, inner ones as holes; null when there are none.
frisket* generate_frisket_from_mask(picture* p, const Rect& area);
void delete_all_representatives(picture* p);
