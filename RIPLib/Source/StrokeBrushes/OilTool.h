// The digital oil brush.
#pragma once

#include "RIPLib/Source/StrokeBrushes/Brush.h"

std::unique_ptr<CBrush> MakeDigitalOilTool(CBrushType, CBrushGlobals*);
