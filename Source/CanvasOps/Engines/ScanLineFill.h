// A seed fill over any raster, by spans that cast shadows onto the rows beside them. One runs at a time.
#pragma once

// is_interior must refuse what lies outside the raster, and every place that it has accepted before. The span routine
// gets each span once, with its last column; it may be null. Returns 0, or -1 when the fill was stopped.
int flood_fill(int x, int y, bool (*is_interior)(int x, int y), void (*span_routine)(int left, int right, int y));
void abort_flood();
