// Painting items of the layer tree into what lies below them, and taking them out of it. What was floated from an image
// layer stays among that layer's children until it is dropped.
#pragma once

#include "Platform/Basics/Types.h"

#include <vector>

class UmbrEditArea;
struct canvas;
struct cruiser;
struct layer;
struct picture;

extern bool drop_store_mask; // what is dropped becomes the selection

// Whether selected pixels can be lifted out of it; beside other items, the document's own are lifted.
bool is_plain_layer(const cruiser* item);

// Any item with all that it holds, as it shows. The running progress goes from one 16.16 fraction to the other.
void imprint_item_subroutine(picture* destination, cruiser* item, Fixed progress_from, Fixed progress_to);
// The current layer's colours onto the document: as they are, or through its transparency and method.
void imprint_floating_selection(canvas* doc);
void imprint_floating_selection_mask(canvas* doc);

// With which opacity something goes into the layer on which it floats: with that of the layer it shows as before.
uint16_t opacity_within(const layer& holder, const layer& floating);

layer* holder_of(canvas* doc, cruiser* item); // the layer on which it floats, or null
// Merges an image layer (null: the current one) into the one that holds it, as a step of undo; unless kept, those that
// it covers are merged before it, all go, and their holder becomes current. False when it floats on no layer, or on a
// locked one.
bool drop_floater_on_layer(canvas* doc, picture* item, bool keep);
// Merges just these, one after the other; none floats on a locked layer.
bool drop_on_holders(canvas* doc, std::vector<cruiser*> pieces, bool keep);
// Merges what floats on an image layer, or that layer itself when it floats; returns the layer that holds the pixels
// then. What is hidden was put aside and goes on floating; so does what is locked, or floats on a locked layer.
cruiser* settle_floaters(canvas* doc, cruiser* item);

// Unlinks an item; with_undo, the open step owns it, else the caller. Its neighbour becomes current in its place.
void kill_floater(canvas* doc, cruiser* item, bool with_undo);
// Leaves the document itself current. With record, as a step of undo and a token of its own.
void kill_floating_selection(canvas* doc, cruiser* item, bool record);
cruiser* find_next_floater(cruiser* item); // null unless it is the current layer

void floating_selection_inval_rect(const UmbrEditArea& area, const cruiser* item, Rect* out); // in the window
