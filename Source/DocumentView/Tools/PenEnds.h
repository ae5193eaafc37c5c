// Each end of each pen keeps its own tool and brush.
#pragma once

struct TQzTabletEventData;

// A pen came near or went away.
void process_QzTablet_event(const TQzTabletEventData& change);

// Whether the end that is near is the eraser, and has no other tool.
bool pen_erases();
