// Showing documents through the display's profile.
#pragma once

#include "Platform/QuickDraw.h"

// Converts a rectangle of pixels in place for the screen.
void preview_colors(const BitMap* map, uint32_t* pixels, const Rect* r);

// Null where colour management is not available.
class CUmbraneCMM;
CUmbraneCMM* GetUmbraneCMM();
