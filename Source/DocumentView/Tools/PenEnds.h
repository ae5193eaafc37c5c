// Each end of each pen keeps its own tool and brush.
#pragma once

struct TQzTabletEventData;

// A pen came near or went away.
void process_QzTablet_event(const TQzTabletEventData& change);
