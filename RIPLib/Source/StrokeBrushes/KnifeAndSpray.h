// Bristle brushes of other shapes: palette knives and sprays.
#pragma once

#include "RIPLib/Source/StrokeBrushes/Brush.h"

std::unique_ptr<CBrush> MakeKnifeBrush(CBrushType, CBrushGlobals*);
std::unique_ptr<CBrush> MakeSprayBrush(CBrushType, CBrushGlobals*);
