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

// Whether a document (null: the current one) has a clone source that tracing paper can show.
bool can_use_tracing_paper(canvas* doc);

// Brushes clone from it from now on, corner to corner.
void use_as_clone_source(canvas* document);
