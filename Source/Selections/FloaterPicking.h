// Picking, deselecting and moving items of the layer tree.
#pragma once

#include "Platform/Basics/Types.h"

struct cruiser;
struct cruiser_group;
class DocEvent;

// What a click picks: the current layer, or with the preference for it, or without one, the topmost item that has
// something at that place. Null when there is none.
cruiser* floater_hit_test(const DocEvent& e);
// Leaves a copy selected in an item's place, in the open step of undo.
void option_copy_proc(cruiser* item);

void deselect_all_floaters(cruiser_group* group);
// Moves an item, and what it holds, by whole pixels.
void add_delta_group(cruiser* item, int16_t dh, int16_t dv);
