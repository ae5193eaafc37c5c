// Picking, deselecting and moving items of the layer tree.
#pragma once

#include "Platform/Basics/Types.h"

struct cruiser;
struct cruiser_group;

void deselect_all_floaters(cruiser_group* group);
// Moves an item, and what it holds, by whole pixels.
void add_delta_group(cruiser* item, int16_t dh, int16_t dv);
