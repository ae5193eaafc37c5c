// Strokes made of straight lines from click to click.
#pragma once

#include "Platform/Basics/Types.h"

extern Fixed rubberlast[2]; // where the last line ended, in picture coordinates; undo goes back to it
