// The Info palette: the place of the pointer, the colour under it and a small view of the document.
#pragma once

#include "Platform/Basics/Types.h"

void InfoPal_SetMousePt(Point picture); // shown with the next refresh
void InfoPal_SetSelRect(Rect picture);
int16_t InfoPal_GetRGBMode();     // 0 values, 1 percentages, 2 hexadecimal
int16_t InfoPal_GetPreviewMode(); // 0 the canvas, 1 its layout
