// The chooser for one colour.
#pragma once

#include "Platform/Drawing/QuickDraw.h"

// At `where`, or centred for (0, 0). False when given up, and then `chosen` stays as it was.
bool GetColor(Point where, ConstStr255Param prompt, const RGBColor* start, RGBColor* chosen);
