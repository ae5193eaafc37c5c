// Drawing documents into their windows, tile by tile. Main thread only, and never one redraw inside another.
#pragma once

#include "Platform/Drawing/QuickDraw.h"
#include "Source/Document/ViewTransforms.h"

class UmbrEditArea;
struct canvas;

// Redraws a picture rectangle, or the whole view with null. With a pending region the redraw stops for waiting input,
// adds what it left out to the region (in window coordinates) and returns true.
bool draw_picture(const UmbrEditArea& area, const Rect* picture_rect, RgnHandle pending);
bool draw_picture(canvas* doc, const Rect* picture_rect, RgnHandle pending);

// Where a document is drawn. Edit areas fill it for their window; any port will do.
struct DisplayTarget {
    CGrafPtr port = nullptr;
    Rect image_area;   // where the picture shows
    Rect content_area; // the whole view
    bool unrestricted_tracing = false;
    const UmbrEditArea* area = nullptr; // for grids and guides; null for none
};
bool draw_picture(canvas* doc, const DisplayTarget& target, const Rect* picture_rect, RgnHandle pending);

void draw_ghosts(canvas* doc);

// Pixels that one band of a redraw holds, with the depth or the tracing that goes with it.
inline constexpr int32_t span_buffer_size = 0x40000;
