// The palettes that are built from layout files.
#pragma once

#include "Platform/Basics/Types.h"

// How much of each edge of the screen the docked and anchored palettes take.
Rect DockedMargins();
