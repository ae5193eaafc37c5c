// Choosing, showing and describing the masks of the current document, as its list in the palette does.
#pragma once

struct mask_entry;

void handle_item_click(mask_entry* entry, bool on_eye);
void rec_select_mask(const mask_entry& entry);

// Dialogs for name, colour and opacity.
void do_this_mask_options(mask_entry* entry);
void do_mask_options();    // of the selected channel
void layer_mask_options(); // of the current layer's mask
