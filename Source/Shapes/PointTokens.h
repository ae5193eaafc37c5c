// Edits of control points in scripts.
#pragma once

#include "Source/Scripting/Vocabulary.h"
#include "Source/Shapes/PenTool.h"

void rec_place(int16_t token, fixed_pair place); // the tokens of a click, and of a move
void rec_drag(int16_t token, fixed_pair from, fixed_pair to);
void rec_delete_control_points(bool sever);
void rec_wing_change(const point_hit& wing, const wing_change& change);
