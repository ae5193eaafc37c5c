// Adding to the sides of the document or cutting them off; with a current layer or group, to the sides of that.
#pragma once

#include "Platform/Basics/Types.h"

struct cruiser;

// Rows and columns that come in at the sides, or go when negative.
struct side_amounts {
    int16_t top = 0, left = 0, bottom = 0, right = 0;

    bool only_cuts() const { return top <= 0 && left <= 0 && bottom <= 0 && right <= 0; }
    bool leave_nothing_of(const Rect& r) const {
        return r.right - r.left + left + right < 1 || r.bottom - r.top + top + bottom < 1;
    }
};

// One step of undo, and recorded. Layers and paths that a pure cut leaves outside go with it.
void canvas_size(const side_amounts& by);
void ask_canvas_size();
// Cuts an image layer, or those of a group, down to what is not clear. False, after a message, when it can't.
bool trim_proc(cruiser* item);
