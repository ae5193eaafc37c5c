// Cut, Copy, Paste and Clear. What was cut or copied is kept as a layer.
#pragma once

#include "Platform/Basics/Types.h"

class UmbrEditArea;
struct cruiser;

extern cruiser* scrap_cruiser;      // null when the clipboard holds no picture
extern Handle private_scrap_handle; // text of another program

// The selected pixels; without a selection the current layer. False when there is neither.
bool copy();
void cut();
void clear(UmbrEditArea* area);
// As a layer of its own, in the middle of the view or with its corner at a place.
bool paste(bool at_position, int16_t left, int16_t top);
bool paste_into_new_picture();
// Makes a layer of the selected pixels, in their place. False when there are none.
bool float_selection(bool leave_copy);

void forget_clipboard();
