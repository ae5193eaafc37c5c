// Strokes in scripts: every stroke is recorded as it is painted.
#pragma once

#include "RIPLib/Source/BrushEngine/BrushState.h"

void rec_stroke_start();
void rec_point(BrushSavePnt* p);
void rec_stroke_end();

// Ends a stroke that is being played, also when its script stops in the middle.
struct playback_state;
void stroke_end_playback(playback_state* state);
