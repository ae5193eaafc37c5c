// The handles around selected layers, by which they are scaled and turned.
#pragma once

#include "Source/DocumentView/DocEvent.h"

// False when no handle is under the pointer; otherwise follows the drag. `active` tells whether a tool goes on.
bool floater_handles_proc(const DocEvent& e, int16_t* active);
// The handle at a window point, 0 to 7.
bool rt_floater_hotspots(UmbrEditArea& area, const WinPoint& where, int16_t* handle);
