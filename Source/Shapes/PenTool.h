// The pen, which draws paths point by point, and dragging single points and wings.
#pragma once

#include "Source/DocumentView/DocEvent.h"
#include "Source/Shapes/ShapeDisplay.h"

void shapes_pen_down(const DocEvent& e);
// One click or drag of the pen; without an event as a script recorded it.
void do_pen_down(const DocEvent* e, fixed_pair press, fixed_pair release);
// Fills and strokes a drawn path as the preferences say for open or for closed ones.
void paint_new_path(shape* path);
void paint_closed_path(shape* path); // one that was open, in the open step of undo
// Whether the last step of undo drew a path, or went on with one.
bool last_step_drew_path();
// That path, as opposed to one that was picked and has colours of its own.
void take_in_hand(const shape* path);
bool is_in_hand(const shape* path);
// A path that was only begun goes, as nothing would show it, unless it is what is picked now.
bool drop_single_point(const cruiser* picked);
// The next point begins a new path, and the old one stays chosen as a whole. False when there is none to end.
bool end_drawn_path();
void end_path_with_its_tool(int16_t from, int16_t to); // when a tool is taken, also the same anew
// Where a script is played the defaults may be others: it gets the attributes of the new, selected shape.
void rec_new_shape_attributes();
bool delete_last_shapes_point(); // when the end of an open path is the only selected point
void redo_floating_picture_after_delete();

// False when the press is on no point or wing; without `force` also on a selected point, or with shift.
bool shapes_vertex_down(const DocEvent& e, bool force);

struct wing_change {
    fixed_pair delta;
    bool corner = false;  // its point turns from smooth to a corner, or back
    bool preserve = true; // the opposite wing keeps its length
};
// With an event the pointer gives the offset, which comes back.
fixed_pair change_wing(const DocEvent* e, const point_hit& wing, wing_change change, int16_t command);
// Pulls even wings out of the point at `start`, or turns the point of the wing there into a corner or back.
void corner_click(fixed_pair start, fixed_pair end);

// The rectangle and oval tools.
void shape_tool_down(const DocEvent& e, int16_t kind);
bool add_shape(int16_t kind, const Rect& rect);
