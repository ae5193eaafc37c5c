// Turning layers of any kind into plain image layers: the Collapse and Commit commands, and the caches from which
// masked groups, shapes and text are shown.
#pragma once

#include "Platform/Basics/Types.h"

#include <vector>

struct cruiser;
struct cruiser_group;
struct layer;
struct picture;

// Merges a row of a layer into one of a picture that has transparency of its own: by the current combine procedure, but
// where nothing lies below, the layer's colour counts. x and y place the first pixel for methods that depend on it.
// one_dye: the picture will lie on what is below like dye, as the layer does.
void collapse_scan(const layer& item, const uint32_t* source, uint32_t* target, int count, int x, int y,
                   bool one_dye = false);

// Draws an item and all that it holds into a picture, hidden or not.
void collapse_proc(cruiser* item, picture* target, bool apply_masks, bool progress);
// Finds a group's bounds anew; returns in how many steps it merges.
int collapsed_group_rect(cruiser_group* group);

// Whether a group can become one layer; null: the current one.
bool collapsable_group(cruiser_group* group);
// Puts one image layer in its place and returns it, with records in the open undo step. Null: nothing has changed.
layer* collapse_group(cruiser_group* group);

// Whether it holds anything but plain image layers.
bool group_needs_commit(cruiser* item);
// Asks before items become one layer that is a glaze, when a light outline or shadow among them, which now covers what
// is below, would vanish in it.
bool may_become_glaze(const std::vector<cruiser*>& items);
// A shape or text that multiplies still does so when its parts have been merged. Only one with a light outline or
// shadow that covers what is below now covers it whole, as a hint says.
void keep_glaze(cruiser& outline, layer& merged);
// Asks whether to turn everything in an item into pixels, unless the user does not want to be asked.
bool commit_all_dialog(cruiser* item);

// The Commit command: makes image layers of the selected items, in one undo step.
void convert_to_floater();
// The same for the plug-in layers of a document that has been opened, also in groups. All else stays as it was saved.
void commit_all_layers();

layer* flattened(cruiser* item); // shows it as it is, linked nowhere; null without memory
