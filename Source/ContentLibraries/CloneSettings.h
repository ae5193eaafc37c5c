// What the cloning brushes read.
#pragma once

#include "Platform/Basics/Types.h"

struct canvas;
struct picture;

extern picture* clone_source;
extern bool clone_marker_onscreen;
extern int16_t master_clone_delta_h;
extern int16_t master_clone_delta_v;

// Draws the marker at the clone source in exclusive or: a second call takes it away.
void redraw_clone_marker();
