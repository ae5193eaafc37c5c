// What the user does by hand in the layer panel, in scripts. Items are named by their places in the tree.
#pragma once

struct canvas;
struct cruiser;

// Puts an item in front of another, or at the back of the document with null, as a step of undo, and records it. An
// item does not go into itself.
void do_floater_move(cruiser* item, cruiser* destination);
void show_item(canvas* doc, cruiser* item, bool visible); // a layer with all that it holds
// Records whether an item is open and visible.
void rec_floater_list_attributes(cruiser* item);
