#pragma once

#include "Platform/Basics/Types.h"

class UmbrEditArea;

// Shows the document at a zoom, around a window point when one is given.
void zoom_window(Fixed zoom, UmbrEditArea* area, const Point* around);
