// The handles around reference layers, shapes and text, by which they are scaled, and with the command key turned and
// slanted. Handles count from 0 at the bottom left with the clock, so that corners are even.
#pragma once

#include "Source/DocumentView/DocEvent.h"

struct cruiser;

// False when no handle is under the pointer; otherwise follows the drag.
bool floater_handles_proc(const DocEvent& e);
bool rt_floater_hotspots(UmbrEditArea& area, const WinPoint& where, int16_t* handle);
// In exclusive or. False for an item that has none.
bool draw_floater_handles(const UmbrEditArea& area, cruiser* item);
