// Hints for what the picture doesn't show of work on layers.
#pragma once

#include "Platform/Basics/Types.h"

#include <string>

struct canvas;
struct cruiser;
struct layer;

// For `show_hint`, where more than one command has the same to say.
namespace LayerHint {
enum : int16_t {
    ClearStays = 288, // while transparency is locked
    NoPaint = 290,
    Locked = 292,
    CanvasStays = 293,    // when it is to be moved
    NoPixels = 296,       // where colours are to be chosen on a group, shape or text
    OnAnotherLayer = 312, // is what was to be changed
    PieceMerged = 320,
    SeveralAsOne = 368, // for what is moved, turned or scaled where a selection is
    SeenOnAnother = 461,
};
}
std::string title_of(const cruiser& item); // as the list of layers has it

// After a change that can't be seen, as the layer or canvas is hidden, or without opacity.
void tell_if_hidden(const cruiser* changed);
// A layer that only tints, but has no relief, hides the ridges that the painter means to see through it.
void tell_if_glaze_hides_ridges(canvas& doc, layer& glaze);
// How thick paint covers the ridges below, where it has just come to lie on some.
void tell_of_ridges_below(canvas& doc, layer& item, const Rect& area);
// Whether there is a layer to move. An open group is none, which a hint says.
bool has_layers_to_move();
// Whether none of the chosen layers is locked, or holds a locked one. A hint says so otherwise.
bool chosen_layers_are_free();
bool holds_hidden(cruiser* item);           // or is hidden itself
void tell_if_nothing_selected(canvas& doc); // after a search
void tell_why_no_shape();                   // was found that could change
// What to say when a layer, shape, text or group changes whole, though only a part is selected; 0 otherwise.
int16_t hint_of_whole_layer(canvas& doc, cruiser* item);
// Before what is selected is copied or deleted: that reaches into one image layer, and takes others whole.
void tell_what_selection_takes(canvas& doc);
// A piece that floats on its layer is merged with it before an effect or a fill, which then changes the whole layer. To
// be asked first, for the hint afterwards.
bool takes_layer_for_piece(canvas& doc);
