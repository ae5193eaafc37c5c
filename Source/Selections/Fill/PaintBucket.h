// Filling by a click.
#pragma once

#include "Source/DocumentView/DocEvent.h"

bool bucket_down(const DocEvent& e); // true when a drag has to be followed
void bucket_move(const DocEvent& e);
void bucket_up(const DocEvent& e);
void init_bucket_palette(); // its controls show the settings
void paint_bucket_options();

// Fills what is selected, or all of the current layer or the canvas, with the current colour. False when nothing can
// be filled.
bool fill_selected(double opacity, int16_t command);
