// The brush engine ready to paint, with a plain brush.
#pragma once

#include "RIPLib/Source/BrushEngine/DabBuilding.h"
#include "RIPLib/Source/BrushEngine/EngineContract.h"
#include "RIPLib/Source/BrushEngine/EngineMath.h"
#include "RIPLib/Source/BrushEngine/PenType.h"
#include "RIPLib/Source/BrushEngine/PlainBrush.h"
#include "Source/BrushLibrary/BrushDefinition.h"
#include "Source/Program/StartFacts.h"
#include "Source/strokes/BrushStartUp.h"
#include "Tests/Platform/Resources.h"

#include <gtest/gtest.h>

// The engine and its tables start once in a run, but the plain brush is set at each call. A failed
// start returns from this function only, so the caller goes on without the plain brush. Nothing is
// built here: Build has to follow before painting.
inline void StartBrushes() {
    static const bool ready = [] {
        const TestResources resources;
        const uint8_t oneSpeckle[14] = {0, 1};
        resources.Add('PST2', 1, oneSpeckle);
        application_rsrcid = CurResFile();
        InitBrushEngine();
        return brush_init() && load_colormix_tables();
    }();
    ASSERT_TRUE(ready);
    static_cast<BrushDefinitionRecord&>(bdef) = plain_brush();
}

// After changes of the brush.
inline void Build() {
    // The dabs come first, then the pen method and the procedures that store its levels. Tests
    // that change the brush by hand call this again before they draw.
    build_brush(nullptr, false);
    set_pen_type();
    set_standard_store_level_procs();
}
