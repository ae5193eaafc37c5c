// Which control points and segments are selected, in the active document unless an item is given.
#pragma once

#include "Source/DocumentView/DocEvent.h"
#include "Source/Shapes/ShapeDisplay.h"

// Of a shape, or of all shapes in a group.
void select_all_control_points_in(cruiser* item);
void deselect_all_control_points_in(cruiser* item);
void select_all_control_points();
void deselect_all_control_points();

bool all_points_selected(shape* item);
bool any_selected_cpts_in(cruiser* item);    // or segments
std::vector<point_hit> control_point_scan(); // the selected points
point_hit selected_path_end();               // when that is the only selected point

// A pick selects; with `toggle` it lets go of what is selected.
void selcpt(control_point& cp, bool toggle, uint32_t bit = kPointSelected);
void selshape(shape* item, bool toggle);
// Makes the selection of layers follow that of points.
void control_point_shape_selection_scan();

// Follows a drag, and picks the points and segments, or the whole shapes, in its rectangle.
void shapes_rt_select_down(const DocEvent& e, bool pick_shapes);
shape* rt_pick_inside_shape(cruiser_group* group, fixed_pair point); // the frontmost filled one
// Whether a filled shape in front hides the path there. Chosen shapes show their outlines in front of all.
bool is_covered(shape* path, shape* by, fixed_pair point);
