// Bristles that blend their paint with the canvas.
#pragma once

#include "RIPLib/Source/StrokeBrushes/Brush.h"

std::unique_ptr<CBrush> MakeBristleBlendBrush(CBrushType, CBrushGlobals*);
