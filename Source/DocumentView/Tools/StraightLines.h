// Strokes of straight lines: each click goes on from the one before.
#pragma once

#include "Source/DocumentView/DocEvent.h"

struct picture;

void external_set_draw_style_brush(bool straight); // whether the brush tool draws so
extern Fixed rubberlast[2]; // where the last line ended, in picture coordinates; undo goes back to it

bool track_down_segmented(const DocEvent& e, picture* target); // true when a line began
void track_move_segmented(const DocEvent& e);
void track_up_segmented(const DocEvent& e, picture* target);
void forget_line_origin(); // the next click begins anew
bool close_lines();        // back to the first click; false when there are no lines
