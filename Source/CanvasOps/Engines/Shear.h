// Turning a plane: by quarters exactly, by other angles in three shears with weights between neighbours. Angles are
// radians against the clock.
#pragma once

#include "Source/CanvasOps/NewPlanes.h"

#include <optional>

// How many quarters an angle is, 0 to 3, when it is a whole number of them.
std::optional<int> quarter_turns(double radians);
Place turned_size(const Rect& r, double radians); // width and height, in whole pixels

// Into an area of the turned size, the middle a part of a pixel aside; the uncovered corners take the fill. With
// zero_is_clear a cell of 0 mixes as a clear white one. False when memory is short or the user has stopped it.
bool turn_plane(const plane_work& work, double radians, Place aside, uint32_t fill, bool zero_is_clear);
