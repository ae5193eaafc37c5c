// Brushes of single bristles, round and flat.
#pragma once

#include "RIPLib/Source/StrokeBrushes/Brush.h"

std::unique_ptr<CBrush> MakeBristleBrush(CBrushType, CBrushGlobals*);
