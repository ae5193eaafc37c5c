// Moving the picture of a pattern document round its edges, so that its seams can be painted over.
#pragma once

#include "Source/DocumentView/DocEvent.h"

class IPictureDatabase;
struct picture;

// A plane in which the pattern begins at a corner. What leaves an edge comes back as the neighbouring tile would show
// it.
void shift_pattern(const picture& pattern, IPictureDatabase& plane, int dx, int dy, Point corner = {});
void pattern_shift_down(const DocEvent& e); // by a drag
