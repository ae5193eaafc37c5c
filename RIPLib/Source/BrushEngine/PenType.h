// Turns the current brush's method and target into the procedures that render its dabs.
#pragma once

// To be called whenever the brush, the target layer or the selected channel changes.
void set_pen_type();

// The jitter and colour modifiers of the stroke level.
void set_standard_store_level_procs();

// Redraws a changed part of a document; plug-in brushes may replace it.
class canvas;
struct Rect;
using UpdateProc = void (*)(canvas*, Rect*, void* region);
extern UpdateProc updateproc;
