// The lines of the perspective grid: a floor and a wall that run to one point on the horizon.
#pragma once

#include "Source/DocumentView/Overlays/Grids.h"

#include <functional>

struct canvas;

// `shown` is the part of the picture's plane that is in sight.
void enumerate_perspective_grid_lines(const canvas& doc, const Rect& shown,
                                      const std::function<void(const GridLine&)>& draw);
