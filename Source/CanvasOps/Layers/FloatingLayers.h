// Making layers: New Layer, from pictures, from the document, and by duplication.
#pragma once

#include "Platform/Drawing/Images.h"
#include "Source/Document/Picture.h"

// A new empty layer over a rectangle, linked into the document with its own undo step; or null.
layer* create_floater(canvas* doc, int x, int y, int width, int height, bool water, bool above_current, uint32_t color,
                      bool select);
queue* place_above_current(canvas* doc); // what a new layer follows in its list
// The New Layer command on the active document.
void do_new_floater(bool water, bool above_current, uint32_t color);
void rec_create_floater(const Rect& r, bool water, bool above_current);

// These return new layers that are linked nowhere, or null.
layer* convert_PICT_to_floater(PicHandle pic);
cruiser* duplicate_cruiser(cruiser* item, const Rect* r);
cruiser* duplicate_cruiser(layer* into, cruiser* item, const Rect* r);
layer* create_layer_from_canvas(canvas* doc);

// How a piece of `source` shows, which may also be the document's own paint.
void set_piece_properties(canvas& doc, const picture& source, layer& piece);

// Gives up a layer's margin.
void convert_layer_to_floater(layer* item);
