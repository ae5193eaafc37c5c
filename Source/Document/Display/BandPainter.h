// What a band of pixels shows of a document, as its window does or in another view: canvas::Image.
#pragma once

#include "Platform/Drawing/Regions.h"
#include "Source/Document/ViewTransforms.h"

class COffsetAffine2D;
struct cruiser;

// The layer adjuster's drag, in picture pixels; 0 when nothing is dragged.
extern int16_t drag_delta_x;
extern int16_t drag_delta_y;

// The part of the window that can be seen, during a redraw.
extern Region visible_region;

// Shapes and text draw themselves in the band's own coordinates.
COffsetAffine2D to_band(const CanvasTransforms& view, const Rect& band, const cruiser& item);

uint32_t rim_colour(); // of the thin line that tells a page of the desk's own tone from the desk

// Whether a long redraw should stop: a click or a key waits. Spaces are swallowed.
bool test_view_abort();

// At quit.
void deinitializeDisplayCode();
