#pragma once

struct canvas;

// The marks where a document is cloned from and to.
void draw_clone_control_points(canvas* doc);
