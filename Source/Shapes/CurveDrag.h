// Finding a place on an outline, and bending the segment there.
#pragma once

#include "Source/Document/Outlines/Flattening.h"
#include "Source/DocumentView/DocEvent.h"

struct outline_hit {
    shape* path = nullptr; // null: none is near
    int index = 0;         // of the segment
    Fixed t = 0;
};
// Within two window pixels: of one shape and its children, or of the frontmost in the area's document.
outline_hit rt_pick_p_shape(const UmbrEditArea& area, shape* item, fixed_pair point);
outline_hit rt_pick_path(const UmbrEditArea& area, fixed_pair point);

// Changes the wings so that the curve passes `delta` away from where it was at t; false when it can't.
bool move_curve(bezier& curve, Fixed t, fixed_pair delta);
// False when no segment is at `from`. With an event the pointer gives `to`.
bool do_curve_move(const DocEvent* e, fixed_pair from, fixed_pair to);
