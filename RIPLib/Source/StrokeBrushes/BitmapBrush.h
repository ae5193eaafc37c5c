// Brushes that draw a picture along the stroke.
#pragma once

#include "RIPLib/Source/StrokeBrushes/Brush.h"

std::unique_ptr<CBrush> MakeRenderedBrush(CBrushType, CBrushGlobals*);
