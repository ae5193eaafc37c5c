// The mask that hides parts of a layer: a channel with a place in the document.
#pragma once

#include "Source/Selections/Masks/Channels.h"

struct cruiser;

struct layer_mask : user_mask {
    bool stored_flag = true;
    bool enabled = true;
    uint8_t outside_value = 0; // of every position beyond the mask
    Rect placement;            // the layer's bounds that it was last placed against, in document coordinates
    Rect mask_rect;            // relative to the placement's corner

    // The extent of the database in document coordinates.
    Rect GetFullRect() const;
    // The mask bytes over the layer tile at a document position, rows of 960 bytes; good until the next call.
    const uint8_t* GetApplyTile(int16_t row, int16_t column);
};

// Where in the document the pixels of an item begin, or those of its mask while that is being painted. Null: of what
// the current stroke paints.
int16_t GetOrgX(cruiser* item = nullptr);
int16_t GetOrgY(cruiser* item = nullptr);

bool new_layer_mask(cruiser* item, const Rect& rect, uint8_t value);
bool copy_layer_mask(cruiser* source, cruiser* target, const Rect& rect);
void dispose_layer_mask(cruiser* item);
void dispose_layer_mask(layer_mask* mask);
bool apply_layer_mask(cruiser* item);
// Moves the transparency of an image layer into a mask; null: of the current layer.
void new_layer_mask_from_trans(cruiser* item);
// Keeps the mask covering the layer and a rectangle after the layer has moved or grown.
bool layer_mask_cover_oversize(cruiser* item, const Rect& rect, bool force);
