// Questions about the selected layers.
#pragma once

#include "Platform/Basics/Types.h"

struct canvas;
struct cruiser;
struct cruiser_group;

// The screen rectangle, number and first of the selected layers of the active document; false when there are none.
bool floating_picture_selection(Rect* bounds, int16_t* count, cruiser** first);
// Moves them into a group and returns the item after which the group is to be linked.
struct queue* group_selected_floating_pictures(cruiser_group* group, Rect* bounds);
// A single item counts as a group of one.
bool is_group_of_all_real_pictures(cruiser* item);
bool is_group_of_all_shapes(cruiser* item);

// What the selected items are, those inside closed groups too.
struct selection_stats {
    int16_t groups = 0;
    int16_t shapes = 0;
    int16_t pictures = 0; // image, watercolour and liquid ink layers
    int16_t compounds = 0;
    int16_t texts = 0;
    int16_t selected = 0;
    bool shapes_only = true;
    bool pictures_only = true;
    bool plugin_layers_only = true;
    bool all_writable = true;
    bool has_shapes = false;
    bool has_pictures = false;
    bool has_plugin_layers = false;
    bool has_open_group = false;
};
selection_stats floating_selection_stats(canvas* doc);
// No item of the current document is locked.
bool GetAllLayersUnlocked();
