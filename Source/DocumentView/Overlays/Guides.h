// The guides of a document.
#pragma once

#include "Platform/Basics/Types.h"
#include "Source/Core/Queue.h"
#include "Source/Document/PageMarks.h"

class UmbrEditArea;
struct canvas;

void add_guide_direct(canvas* doc, Fixed position, bool vertical); // without a redraw
void draw_guides(const UmbrEditArea& area);

// For the rulers: the marks of the vertical guides stand in the level one. A press there makes a guide or takes one.
void draw_guide_dots(const UmbrEditArea& area, bool vertical, const Rect& band);
void guide_press(const UmbrEditArea& area, Point where, bool vertical, const Rect& band, bool twice);

// A place of the window in the picture. Where a guide is near it lies exactly on that, for which the window may be too
// coarse, as long as the guides are shown and snapping.
struct GuidedPlace {
    Fixed at[2] = {}; // across and down
    bool on_guide[2] = {};
};
GuidedPlace place_at_guides(const UmbrEditArea& area, Point window);
void snap_to_guides(canvas* doc, Point* window); // the same for tools that go on in the window
// The pointer that drags a rectangle of the picture by a place within it, so that the rectangle's sides snap, or an
// empty one's place. Returns the picture's pixel there.
Point snap_rect_to_guides(UmbrEditArea& area, Point* window, Rect rect, int16_t dh, int16_t dv);
