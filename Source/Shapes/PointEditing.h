// Editing the control points of paths. Each edit is one step of undo, and is recorded.
#pragma once

#include "Source/Document/Outlines/Shape.h"
#include "Source/DocumentView/DocEvent.h"

// Presses that pick and drag points, or whole shapes.
void shapes_pointer_down(const DocEvent& e);
void shapes_object_down(const DocEvent& e);
// Drags the selected points, and returns whether they were moved. A grabbed one goes where the pointer is, and snaps.
bool control_point_trans_down(const DocEvent& e, const fixed_pair* grabbed = nullptr);
void move_control_points(UmbrEditArea& area, const Fixed* offset);          // the selected ones
bool pt_hit_shape(fixed_pair point, shape* item, const UmbrEditArea& area); // a point or the outline

// Deletes the selected points; the path is cut there, or else closes the gaps.
void kill_control_points(bool sever);
// The shape whose outline lies there, as only a chosen one shows its points and its cuts.
void choose_shape_at(const UmbrEditArea& area, fixed_pair place);
void control_point_add(const UmbrEditArea& area, fixed_pair place);
void control_point_sub(const UmbrEditArea& area, fixed_pair place);
void scissors_down(const DocEvent& e);
void scissors_click(const UmbrEditArea& area, fixed_pair place);

// These two only change the path. The first splits a segment; false when there is no room for the point.
bool add_point(shape* path, int index, Fixed t);
void reverse_edges(shape* path); // an open one
