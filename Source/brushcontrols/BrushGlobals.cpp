/*
 * Copies settings of the current brush from bdef into the engine's globals, then brings the pen
 * type, the store procedures and the method pop-up up to date.
 */
#include "Source/brushcontrols/BrushGlobals.h"

#include "RIPLib/Source/BrushEngine/DabBuilding.h"
#include "RIPLib/Source/BrushEngine/EngineMath.h"
#include "RIPLib/Source/BrushEngine/PenType.h"
#include "Source/BrushLibrary/BrushDefinition.h"
#include "Source/BrushLibrary/MethodControls.h"
#include "Source/DocumentView/Tools/StrokePoints.h"
#include "Source/brushcontrols/DabAndStrokeType.h"
#include "Source/brushcontrols/MediaControls.h"

void update_brush_globals() {
    update_transform();
    g_brush_inbetweens = bdef.ncubicintermediates;
    // Without this flag, mouse pressure and wheel stay as they were under the previous brush.
    if (bdef.dab_flags & DabFlag::SaveRestoreMouseParams) {
        global_mouse_pressure = to_fixed(bdef.mouse_pressure);
        global_mouse_wheel = to_fixed(bdef.mouse_wheel);
    }
    set_pen_type();
    set_standard_store_level_procs();
    rendered_brush_update();
    inval_method_popup();
}
