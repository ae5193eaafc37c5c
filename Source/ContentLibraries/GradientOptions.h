// What the user sets for the current gradient: its type, order, angle and spirality. Each change makes the gradient the
// fill and is recorded.
#pragma once

#include "Source/ContentLibraries/GradientRecord.h"

void external_set_ramp_type(int16_t type);
void external_set_ramp_grad_order(int16_t order);
void rec_gradation_options();
void take_ramp(const ramp_record& ramp); // in place of the library's, under its name
void rec_gradient_colors();

// Follows a drag that began at a point of the angle's ring, in the current port. With `twist` a spiral is wound
// instead, by one turn for each of the pointer's.
void drag_grad_ring(const Rect& ring, Point start, bool twist);
Point grad_ring_indicator(const Rect& ring); // where the middle of its knob belongs
void animate_grad_square();                  // turns the preview until the button is let go

// Have the controls show the gradient's name and colours, and its type, order and angle.
void select_two_point_ramp();
void init_grads();
