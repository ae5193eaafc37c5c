// Cut, Copy, Paste and Clear. What was cut or copied is kept as a layer. While text is being typed they are the text's.
#pragma once

#include "Platform/Basics/Types.h"

class UmbrEditArea;
struct canvas;
struct cruiser;

// Null when the clipboard holds no picture, or another program's that is still to be read.
extern cruiser* scrap_cruiser;
extern Handle private_scrap_handle; // text or outlines of another program

// The selected pixels; without a selection the current layer. False when there is neither.
bool copy();
void cut();
// The selected mask, else the selected pixels, points or layers.
void clear(UmbrEditArea* area, bool with_undo);
// As a layer of its own, in the middle of the view or with its corner at a place.
bool paste(bool at_position, int16_t left, int16_t top);
bool paste_into_new_picture();

// Makes an item that is linked nowhere the current layer of the active document, on top of the one that was, with its
// corner at a place; as a step of undo.
void insert_pasted_floater(cruiser* item, Point corner);

void forget_clipboard();
