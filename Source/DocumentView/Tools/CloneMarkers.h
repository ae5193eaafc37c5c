// The marks where a document is cloned from and to: rings and crosses with numbers, joined by lines.
#pragma once

#include "Source/DocumentView/DocEvent.h"

void draw_clone_control_points(canvas* doc);
// Which of them stay on show; redraws the documents when that changes.
void show_clone_points(bool source, bool target);

// The nearest one within reach of the pointer, or -1.
int cursor_near_clone_source(const DocEvent& e);
int cursor_near_clone_dest(const DocEvent& e);

// Sets a point of the source, or begins to drag the one under the pointer.
void clone_source_down(const DocEvent& e);
void clone_target_down(const DocEvent& e); // only drags
// False when none is being dragged.
bool clone_point_move(const DocEvent& e);
bool clone_point_up();
