// An airbrush that spatters: at every step a number of droplets fly from the nozzle to chance places within its cone.
#pragma once

#include "RIPLib/Source/StrokeBrushes/Brush.h"

std::unique_ptr<CBrush> MakeSpatterBrush(CBrushType, CBrushGlobals*);
