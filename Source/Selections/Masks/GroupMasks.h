// The masks of groups, which are not drawn themselves.
#pragma once

struct cruiser;
struct layer_mask;

// Gives an item, or each member of a group, what of a mask lies over it, together with the mask that it has.
void mask_members(const layer_mask& mask, cruiser* item);
