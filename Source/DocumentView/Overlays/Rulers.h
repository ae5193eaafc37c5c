// The rulers along the top and left edge of a document's view, numbered from an origin that the user can move.
#pragma once

#include "Platform/Basics/Types.h"
#include "Source/Document/PageMarks.h"

class DocEvent;
class UmbrEditArea;

inline constexpr int kRulerWidth = 15;
void draw_rulers(UmbrEditArea& area);
void ruler_hit(const DocEvent& e); // a press in them
// Moves a 16.16 picture point, x first, onto the ticks when the rulers ask for that.
void snap_to_ruler_ticks(const UmbrEditArea& area, Fixed* point);

// Follows the pointer in the area's window until the button comes up.
void track_in_view(const UmbrEditArea& area, const std::function<void(Point)>& moved);
