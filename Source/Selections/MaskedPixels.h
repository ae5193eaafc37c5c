// Changing pixels only as far as the selection allows. Rectangles are in the picture's own pixels.
#pragma once

#include "Platform/Basics/Types.h"

struct canvas;
struct mask_entry;
struct picture;

// Also takes depth, wet paint and ink away. With blend the colour's top byte counts too: 0xFF000000 clears a layer.
void fill_picture_rect_mask(picture* p, const Rect* r, uint32_t colour, bool blend, bool progress);
void clear_floater_mask_frisket(picture* layer, const Rect* r, bool progress); // makes it clear
void clear_mask_frisket(mask_entry* entry, const Rect* r);                     // in the document's pixels
// The current layer within a rectangle of the document, null for its bounds: in one colour, and opaque.
void fill_floating_selection(canvas* doc, const Rect* r, uint32_t colour);
void clear_floating_selection_mask(canvas* doc, const Rect* r);
// Outside the selection the pixels of the open undo step come back.
void under_mask(picture* p, const Rect* r);

// The Delete key: what is selected in the selected mask, the current layer or the picture; else the selected layers.
void do_pixel_delete(canvas* doc, bool floaters_only, bool include_floaters);
