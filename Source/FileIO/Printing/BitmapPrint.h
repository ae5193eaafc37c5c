// Printing without PostScript: the picture is resampled to the printer's dots.
#pragma once

#include "Platform/Drawing/QuickDraw.h"

struct canvas;

// Where the picture lies in the printable area, in the device's units from its top left corner.
struct PagePlace {
    int maxwidth = 0, maxheight = 0; // of the area
    int x_off = 0, y_off = 0;
    int width = 0, height = 0;
    float scale = 1; // for a pixel of the picture
};

// Draws band by band, columns for a page that lies wide. False when memory runs out; a cancel sets `aborted`.
bool quickprint(canvas& doc, const PagePlace& place, bool landscape, CGrafPtr page);
