// Moving, scaling and turning selection paths with the pointer.
#pragma once

#include "Source/DocumentView/DocEvent.h"

extern bool frisket_adjusting; // a press is being followed
void frisket_adjust_move(const DocEvent& e);
void std_terminate(UmbrEditArea& area);                // the release
void nudge_friskets(canvas* doc, const Fixed* offset); // the selected paths, and the selection with them
