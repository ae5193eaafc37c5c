// Moving, scaling, turning and skewing selection paths, and moving a pixel selection, with the pointer.
#pragma once

#include "Source/DocumentView/DocEvent.h"

struct cruiser;

// A press of a selection tool on the selection. Not 0 when a drag of a handle has begun, which these two then follow.
int16_t frisket_pointer_down(const DocEvent& e, bool handles_allowed);
extern bool frisket_adjusting;
void frisket_adjust_move(const DocEvent& e);
void std_terminate(UmbrEditArea& area); // the release

void nudge_friskets(canvas* doc, const Fixed* offset); // the selected paths, and the selection with them
void sel_trans(UmbrEditArea& area, int16_t dh, int16_t dv);

// Gives a layer without mask and paths one path around all of it.
void force_floating_frisket(canvas* doc, cruiser* item);
