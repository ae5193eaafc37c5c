// The nozzle of the image hose: a picture cut into a grid of items.
#pragma once

#include "RIPLib/Source/BrushEngine/ImageHose.h"

extern picture* structured_clone_source; // null when none is loaded
StructuredCloneParams CurrentNozzle();
void structured_clone_open(); // the user chooses one
