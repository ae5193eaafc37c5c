// Turning layers and the whole canvas. Angles go against the clock.
#pragma once

struct layer;

// A turned copy of a layer's planes about its middle, linked nowhere; null when memory is short or the user stops it.
layer* rotate_picture(layer* source, double radians);

// Each is one step of undo, and recorded.
bool perform_rotate(double degrees); // the selected layers; false when nothing has changed
void do_rotate_document(double degrees);
