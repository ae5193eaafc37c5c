// Which selection path, and which of its handles, lies under the pointer.
#pragma once

#include "Source/DocumentView/DocEvent.h"

// The handle of the selected paths at a picture point, 0 to 7.
bool rt_frisket_hotspots(UmbrEditArea& area, const DocPoint& where, int16_t* handle);
void set_frisket_hotspot_display(UmbrEditArea& area, bool show);
extern bool frisket_hotspots_shown;
void toggle_frisket_hotspot_display(UmbrEditArea& area); // in exclusive or
void inval_unrendered_friskets(struct picture* p);
