// Each end of each pen keeps its own tool and brush.
#pragma once

struct TQzTabletEventData;

// A pen came near or went away.
void process_QzTablet_event(const TQzTabletEventData& change);

// Whether the end that is near is the eraser, and has no other tool.
bool pen_erases();
// The same, and it hasn't left.
bool eraser_points();

// What comes next is for the tip, though the other end may still be near; that one goes on erasing when it comes again.
void put_eraser_away();

// The end that is still near goes on with its own tool, after others were in hand.
void take_up_pen();
