// Scaling layers, and the whole document.
#pragma once

struct layer;

// A scaled copy of a layer's planes about its middle, linked nowhere; null when memory is short or the user stops it.
layer* scale_picture(layer* source, double x_factor, double y_factor);

// Each is one step of undo, and recorded.
bool perform_scale(double x_percent, double y_percent); // the selected layers
// With its layers, masks, channels, shapes and text; a resolution above 0 becomes its own, and with a scale of 1
// changes no pixel. False when nothing has changed.
bool resize_the_image(double scale, float resolution = 0);
