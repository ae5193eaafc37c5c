// Commands on the channels of the current document and the mask of its current layer.
#pragma once

#include "Source/Document/Masks/Channels.h"

struct layer;
struct layer_mask;

void do_new_mask();
void do_delete_mask(); // the selected one
void do_delete_this_mask(mask_entry* entry);
void do_copy_mask(); // asks where to
void do_duplicate_mask(bool to_new, mask_entry* target);
void do_copy_to_floater_mask();

void new_layer_mask();
void layer_mask_delete();
void layer_mask_apply();

// --- For other commands

// A new channel of the document with its entry and its step of undo; or null.
mask_entry* add_channel(canvas* doc, const unsigned char* name, int16_t command);
// Opens a step of undo that holds a rectangle of the document's places of a mask. False for that of a locked layer,
// which a hint says.
bool save_mask_for_undo(canvas* doc, mask_entry* entry, const Rect& r, int16_t command);
// Whether a step has been opened. What memory is too short for is not done: no mask may go for good.
bool can_be_undone();
// The item has another mask now, or none. The open step gets the old one.
void keep_old_mask(cruiser* item, layer_mask* before);
// In a step of its own; false when there can be none.
bool apply_layer_mask_with_undo(layer* item);
// Closes the step, and redraws the document and its lists.
void close_mask_step(canvas* doc);
void finish_mask_command(canvas* doc); // the same, and marks the document changed
