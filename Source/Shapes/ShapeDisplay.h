// The marks of shapes over a document: outlines, points and handles; and finding them under the pointer.
#pragma once

#include "Source/Document/Outlines/Flattening.h"

class UmbrEditArea;

void shapes_update(UmbrEditArea& area);
void inval_shapes(cruiser_group* group);

// These draw with the present pen into the present port: in colours, or for exclusive or in black.
void draw_a_curve(const UmbrEditArea& area, const bezier& curve);
void draw_slope(const UmbrEditArea& area, const control_point& cp, const control_point* before, bool in_xor);
void xor_around_point(const UmbrEditArea& area, const shape* path, int index); // both its segments and its handles

bool shape_pt_in_hotspot(const UmbrEditArea& area, fixed_pair point, fixed_pair hotspot);

enum PointPart : int16_t { kAnchor = 1, kOutWing, kNextInWing };
struct point_hit {
    shape* path = nullptr; // null: nothing is there
    int index = 0;
    PointPart part = kAnchor;
};
// In the area's document, front to back, but first in chosen shapes, whose points show. Wings count where they show,
// and after the points of their path.
point_hit find_control_point(const UmbrEditArea& area, fixed_pair place, bool with_wings);
