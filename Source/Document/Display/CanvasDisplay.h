// Drawing documents into their windows, tile by tile. Main thread only, and never one redraw inside another.
#pragma once

#include "Platform/QuickDraw.h"
#include "Platform/Regions.h"
#include "Source/Document/ViewTransforms.h"

class ITile;
class UmbrEditArea;
struct canvas;
struct picture;

// Redraws a picture rectangle, or the whole view with null. With a pending region the redraw stops for waiting input,
// adds what it left out to the region and returns true.
bool draw_picture(const UmbrEditArea& area, const Rect* picture_rect, RgnHandle pending);
bool draw_picture(canvas* doc, const Rect* picture_rect, RgnHandle pending);
bool Umbrane_draw_picture(canvas* doc, const Rect* picture_rect, RgnHandle pending);

// Where a document is drawn. Edit areas fill it for their window; any port will do.
struct DisplayTarget {
    CGrafPtr port = nullptr;
    Rect image_area;   // of the port, where pictures show
    Rect content_area; // the whole view
    bool unrestricted_tracing = false;
    const UmbrEditArea* area = nullptr; // for the overlays; null for none
};
bool draw_picture(canvas* doc, const DisplayTarget& target, const Rect* picture_rect, RgnHandle pending);

// At quit.
void deinitializeDisplayCode();

// The band buffer of 32-bit pixels that the passes of a redraw share.
inline constexpr int32_t span_buffer_size = 0x40000;
extern uint32_t* span_buffer;
extern RgnHandle pVisRgn; // the part of the window that can be seen, during a redraw
