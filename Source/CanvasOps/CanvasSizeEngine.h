// Changing the size of a document around its picture.
#pragma once

#include "Platform/Basics/Types.h"

class UmbrEditArea;
struct canvas;

// Rows and columns that come in at the sides, or go when negative.
struct side_amounts {
    int16_t top = 0, left = 0, bottom = 0, right = 0;

    bool only_cuts() const { return top <= 0 && left <= 0 && bottom <= 0 && right <= 0; }
};

// Something is left of the document, and it does not become too large.
bool can_change_canvas_size(const canvas& doc, const side_amounts& by);
// Belongs to an open step of undo. False when memory is short; the document then stays as it is.
bool do_canvas_size_on_background(UmbrEditArea& area, const side_amounts& by);

// After a document has grown by these amounts at the left and top, moves what has places in it, and its view.
void canvas_size_picture_translate(UmbrEditArea& area, canvas& doc, int16_t left, int16_t top, bool keep_layers);

// Takes over a new size into the document's view.
void show_canvas_size(UmbrEditArea& area, canvas& doc);
