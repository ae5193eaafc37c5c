// Airbrushes that spray drops, pixels or lines.
#pragma once

#include "RIPLib/Source/StrokeBrushes/Brush.h"

std::unique_ptr<CBrush> MakeSpatterBrush(CBrushType, CBrushGlobals*);
