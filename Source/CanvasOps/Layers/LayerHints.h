// Hints for what the picture doesn't show of work on layers.
#pragma once

#include <functional>

struct canvas;
struct cruiser;

// After a change that can't be seen, as the layer or canvas is hidden.
void tell_if_hidden(const cruiser* changed);
// Whether there is a layer to move. An open group is none, which a hint says.
bool has_layers_to_move();
// A layer is reshaped whole also when only a part of it is selected. The work answers whether it was done.
void tell_if_taken_whole(canvas& doc, const std::function<bool()>& work);
