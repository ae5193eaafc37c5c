// Small pictures of whole documents.
#pragma once

#include "Platform/QuickDraw.h"

struct canvas;

// Draws the document, reduced, into an area of 32-bit pixels.
int16_t draw_thumbnail(canvas* document, Rect* area, PixMapHandle out, Fixed scale);
