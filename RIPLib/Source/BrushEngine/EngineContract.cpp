/*
 * Holds the one copy of the tables through which the engines reach the application. BEInit has to
 * run first, since BrushEngine_brush_init resets the current brush through the address stored
 * there.
 */
#include "RIPLib/Source/BrushEngine/EngineContract.h"
#include "RIPLib/Source/BrushEngine/BrushDefinitionRecord.h"
#include "RIPLib/Source/BrushEngine/DabBuilding.h"
#include "RIPLib/Source/BrushEngine/PenType.h"
#include "RIPLib/Source/BrushEngine/RakeBrush.h"
#include "RIPLib/Source/StrokeBrushes/Brush.h"

UmbraneGlobalContext glbUmbrane;
UmbraneGlobalFunctions glbFunc;
BrushStateRec* pBSR = nullptr;
IRIP* rip = nullptr;

void BEInit(const UmbraneGlobalContext& context, const UmbraneGlobalFunctions& functions) {
    glbUmbrane = context;
    glbFunc = functions;
    // Taken once, so a later change of glbUmbrane.BSR would not reach pBSR.
    pBSR = context.BSR;
}

bool BrushEngine_brush_init(IRIP& library) {
    rip = &library;
    if (!init_bristles() || !install_speckle_fpu()) return false;
    CBrushInit();

    // Reached only when the tables above are ready; bdef is followed without a check for null.
    BrushDefinitionRecord& brush = *glbUmbrane.bdef;
    brush.version_number = 0;
    brush.variant_name[0] = 0;
    brush.dab_type = DabType::Circular;
    brush.dab_flags = 0;
    brush.brush_source = BrushSource::Color;
    brush.stroke_type = StrokeType::Single;
    brush.pen_type = PenMethod::None;
    brush.behavior_flags = 0;
    brush.pen_control_flags = 0;
    brush.radius = 4;
    brush.min_radius_fraction = 1;
    brush.radius_log = 1.01f;
    brush.thinness = 1;
    set_pen_type();
    return true;
}
