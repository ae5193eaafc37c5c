// Selections that float over their layer until they are dropped.
#pragma once

struct canvas;
struct picture;

// Merges what floats over an image layer into it; true when the current layer changed.
bool drop_floater_on_layer(canvas* doc, picture* target, bool keep);
