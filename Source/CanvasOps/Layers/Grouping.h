// Layers are joined into groups, and groups dissolved.
#pragma once

struct cruiser;

// The selected layers of the active document; false when there are none, or groups would lie too deep.
bool group_items(bool no_undo);
void ungroup_items(); // the selected groups
void ungroup_one_item(cruiser* item);
