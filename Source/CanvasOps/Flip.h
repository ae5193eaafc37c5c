// Mirroring.
#pragma once

struct canvas;

// The whole current document, with its layers, channels and masks. Layers that are not plain pixels must become such
// first; when the user does not want that, nothing happens.
void do_flip_canvas_horizontal();
void do_flip_canvas_vertical();
void rotate_canvas_half_turn();

bool make_all_plain(canvas* doc); // false when the user does not want it
