// Which control points and segments are selected, in the active document unless an item is given.
#pragma once

#include "Source/DocumentView/DocEvent.h"
#include "Source/Shapes/ShapeDisplay.h"
#include "Source/Shapes/ShapeEdit.h"

// Of a shape, or of all shapes in a group.
void select_all_control_points_in(cruiser* item);
void deselect_all_control_points_in(cruiser* item);
void select_all_control_points();
void deselect_all_control_points();

bool all_points_selected(shape* item);
bool any_selected_cpts_in(cruiser* item, uint32_t kinds = kPointAndSegment);
std::vector<point_hit> control_point_scan(); // the selected points
point_hit selected_path_end();               // when that is the only selected point
point_hit path_to_continue();                // the same, unless its shape is hidden

// A pick selects; with `toggle` it lets go of what is selected.
void selcpt(control_point& cp, bool toggle, uint32_t bit = kPointSelected);
void selshape(shape* item, bool toggle);
// Makes the selection of layers follow that of points.
void control_point_shape_selection_scan();

// Follows a drag, and picks the points and segments, or the whole shapes, in its rectangle.
void shapes_rt_select_down(const DocEvent& e, bool pick_shapes);
bool covers_place(shape* item, fixed_pair point);                    // with its fill or its stroke
shape* rt_pick_inside_shape(cruiser_group* group, fixed_pair point); // the frontmost that covers it

// The frontmost of what `find` meets in each shape. A shape hides what lies behind it, but not the outlines of
// chosen and of bare shapes, which show in front of all.
template <typename Find>
auto frontmost_hit(cruiser_group* group, fixed_pair point, const Find& find) {
    decltype(find(nullptr)) frontmost, shown;
    for_each_shape(group, [&](shape* item) {
        if (!can_be_picked(item)) return;
        if (const auto hit = find(item); hit.path) {
            frontmost = hit;
            if (item->selected || !item->is_visible()) shown = hit;
        } else if (frontmost.path && covers_place(item, point)) {
            frontmost = shown;
        }
    });
    return frontmost;
}
