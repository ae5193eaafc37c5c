// Bristles whose paint runs out, and which take up the wet paint that they are dragged through.
#pragma once

#include "RIPLib/Source/StrokeBrushes/Brush.h"

std::unique_ptr<CBrush> MakeBristleBlendBrush(CBrushType, CBrushGlobals*);
