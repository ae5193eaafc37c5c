// Hints for what the picture doesn't show of work on layers.
#pragma once

#include <functional>

struct canvas;
struct cruiser;

// After a change that can't be seen, as the layer or canvas is hidden, or without opacity.
void tell_if_hidden(const cruiser* changed);
// Whether there is a layer to move. An open group is none, which a hint says.
bool has_layers_to_move();
// Whether none of the chosen layers is locked, or holds a locked one. A hint says so otherwise.
bool chosen_layers_are_free();
bool holds_hidden(cruiser* item); // or is hidden itself
void tell_that_locked();
void tell_that_canvas_stays();              // when it is to be moved
void tell_if_nothing_selected(canvas& doc); // after a search
void tell_that_no_paint();
void tell_that_clear_stays(); // while transparency is locked
// Where colours are to be chosen on a group, shape or text.
void tell_that_no_pixels();
// A layer is reshaped whole also when only a part of it is selected. The work answers whether it was done.
void tell_if_taken_whole(canvas& doc, const std::function<bool()>& work);
