#include "Source/strokes/BrushStartUp.h"

#include "RIPLib/Source/BrushEngine/EngineContract.h"
#include "RIPLib/Source/Raster/RasterLibrary.h"
#include "Source/strokes/StrokeLibrary.h"

bool brush_init() { return BrushEngine_brush_init(*RIP_instance()) && init_stroke(); }
