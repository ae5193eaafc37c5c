// Mapping the selected layers in perspective.
#pragma once

#include "Source/CanvasOps/GeometryUndo.h"

#include <array>

// Where the corners of their rectangle go: the top left one first, then with the clock.
using quad = std::array<Place, 4>;

// One step of undo, and recorded. False when the corners enclose no convex area, or nothing has changed.
bool perform_distort(const quad& corners, bool oversample);
