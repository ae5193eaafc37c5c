// Saving the selection into masks and loading it from them, with undo and recorded.
#pragma once

#include "Source/Document/Masks/Channels.h"

enum MaskOperation : int16_t { kMaskReplace, kMaskAdd, kMaskSubtract, kMaskIntersect };

// Between what a mask stores and the amount that it selects, both ways. That of a layer's mask is what it shows.
uint8_t by_polarity(const mask_entry& entry, uint8_t value);

// Without an entry into a new channel, whose name may be null. A layer's channel takes its transparency instead.
void save_mask_from_selection(canvas* doc, mask_entry* entry, MaskOperation op, const unsigned char* name);
void load_mask_to_selection(canvas* doc, mask_entry* entry, MaskOperation op);
void load_layer_to_selection(canvas* doc, picture* layer, MaskOperation op);

// Scripts count the entries of one kind from 1; -1 is none, and 0 finds the image.
int16_t get_mask_script_index(const mask_entry* entry);
mask_entry* get_scripted_mask(int16_t kind, int16_t index);
