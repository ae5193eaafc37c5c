// Bristle brushes whose bristles stand elsewhere: in a row, like the edge of a palette knife, or sprayed from a nozzle.
#pragma once

#include "RIPLib/Source/StrokeBrushes/Brush.h"

std::unique_ptr<CBrush> MakeKnifeBrush(CBrushType, CBrushGlobals*);
std::unique_ptr<CBrush> MakeSprayBrush(CBrushType, CBrushGlobals*);
