// Pulls the points of a stroke onto the nearest shape.
#pragma once

#include "RIPLib/Source/BrushEngine/BrushState.h"

struct shape;

namespace Tessary::Umbrane::Tools {

// Each answers whether the point may be drawn, and moves it when `snap` is on. Points are 16.16 picture pixels.
struct SnapToShape {
    static bool Begin(BrushSavePnt& p, bool snap);
    static bool Move(BrushSavePnt& p, bool snap);
    static bool End(BrushSavePnt& p, bool snap);
    static bool m_bNeedDrawStart; // the next point that snaps begins a stroke
};

} // namespace Tessary::Umbrane::Tools

void set_preferred_snap_path(); // the current layer, when it is a shape

// Whether strokes can follow a path: the document has one and strokes are freehand. Turns the option off otherwise.
bool can_align_to_path();
bool get_toggle_to_path();
void toggle_align_to_path();

// Whether a point lies within so many 16.16 window pixels of the path.
bool IsShapeInDistance(shape* item, const Fixed* point, Fixed tolerance, bool include_hidden);
