// Scaling, turning, slanting and duplicating the selected shapes. Handles count clockwise from the bottom left one, 0
// to 7.
#pragma once

#include "Source/DocumentView/DocEvent.h"

void shapes_adjust_down(const DocEvent& e, int16_t handle);
void shapes_rot_down(const DocEvent& e);
void shapes_skew_down(const DocEvent& e, int16_t handle); // one in the middle of a side
void duplicate_shapes();
