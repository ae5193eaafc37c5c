// Questions about the selected layers.
#pragma once

#include "Platform/Basics/Types.h"

struct cruiser;
struct cruiser_group;

// The screen rectangle, number and first of the selected layers of the active document; false when there are none.
bool floating_picture_selection(Rect* bounds, int16_t* count, cruiser** first);
// Moves them into a group and returns the item after which the group is to be linked.
struct queue* group_selected_floating_pictures(cruiser_group* group, Rect* bounds);
// A single item counts as a group of one.
bool is_group_of_all_real_pictures(cruiser* item);
bool is_group_of_all_shapes(cruiser* item);
