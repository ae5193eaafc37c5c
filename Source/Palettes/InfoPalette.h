// The Info card: a small view of the document, its size, the place of the pointer, the rectangle that is dragged, and
// the colour under the dropper.
#pragma once

#include "Platform/Basics/Types.h"

// Both show with the next refresh.
void InfoPal_SetMousePt(Point picture);
void InfoPal_SetSelRect(Rect picture);
void InfoPal_ShowPlaces(bool redraw); // places and sizes, which go by the tool

namespace InfoRGBMode {
enum : int16_t { Values, Percent, Hexadecimal };
}
int16_t InfoPal_GetRGBMode();
void InfoPalSetRGBMode(int16_t mode);

namespace InfoPreviewMode {
enum : int16_t { Canvas, Page };
}
int16_t InfoPal_GetPreviewMode();
void InfoPal_SetPreviewMode(int16_t mode);

void save_info_choices(); // both, for the next start
