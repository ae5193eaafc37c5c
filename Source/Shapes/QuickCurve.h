// Freehand strokes as paths.
#pragma once

#include "Source/Document/Outlines/Shape.h"
#include "Source/DocumentView/DocEvent.h"

void quick_curve_down(const DocEvent& e);
// Follows the pen from a press and fits a path without a name to its way. A mere click deselects, and gives none.
std::unique_ptr<shape> track_quick_curve(const DocEvent& e);

void quick_curve_close(); // the selected open paths

// With one point selected, the selection goes to another of its path.
enum class PointStep { first, last, next, previous };
void quick_curve_step(PointStep step);
