// Mirroring.
#pragma once

// The selected layers, each in its place; else the selected mask, or the picture within the selection.
void do_flip_horizontal();
void do_flip_vertical();

// The whole current document, with its layers, channels and masks. Layers that are not plain pixels must become such
// first; when the user does not want that, nothing happens.
void do_flip_canvas_horizontal();
void do_flip_canvas_vertical();
