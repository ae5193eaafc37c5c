// Softening an edge by running box filters, at a cost that does not grow with the radius.
#pragma once

#include "RIPLib/Source/PicDB/PictureDatabase.h"

struct canvas;
struct layer;

// The radius is 16.16. The rectangle grows to all that may have changed. When the user stops the work, `aborted` stays
// set.
void feather_top_bytes(picture_database& pixels, const Rect& whole, Rect* rect, Fixed radius);
// The selection of a document or the transparency of a layer, or the top bytes of its digital wet plane.
void feather_frisket_rendering(Rect* rect, Fixed radius, picture* p, bool further_plane, bool recompute_bounds);
void feather_user_mask(canvas* doc, Rect* rect, Fixed radius); // the selected mask
// For an edge that is softened by this radius later: beyond its rim the picture goes on in the colours of the rim.
void extend_colours(layer* item, Fixed radius);
