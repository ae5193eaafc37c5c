// The masks of layers and shapes that are scaled, turned and slanted, by their handles above all.
#pragma once

#include "Source/CanvasOps/GeometryUndo.h"

struct cruiser;
struct user_mask;

// Takes an item's mask along, if it has one, in the open step of undo. Nothing of it is lost when the item is made
// small and large again. `moved` says where the places of the document go; lines stay straight and parallel.
void transform_layer_mask(cruiser& item, const place_map& moved);
// The same, by where the item's own places stood in the document and where they stand now.
void transform_layer_mask(cruiser& item, const place_map& before, const place_map& now);
// Any mask, as it lay over `from` and lies over `to` after that. False without memory.
bool move_mask_values(user_mask& mask, const Rect& from, const Rect& to, const place_map& moved);
