// Walking the layer tree in the order of the layer panel, front to back, and the questions that are asked of it.
// Queries without a root are about the active document.
#pragma once

#include "Source/Document/LayerTree.h"

Rect bounds_with_members(cruiser* item); // also of what floats on a layer, which may lie beside it

// --- Rows of the panel: one for each item outside closed groups, and the document's own after them.

int16_t number_of_floating_pictures(picture* p);
int16_t get_floating_picture_index(cruiser* item);  // the document's row for an item without one
cruiser* get_indexed_floating_picture(int16_t row); // the document for a row without an item

cruiser_group* containing_group_of(cruiser* item); // null inside closed groups
cruiser* outermost_enclosing_group(cruiser* item); // null at the top level too
// The frontmost image, watercolour or liquid ink layer or shape; with a 16.16 point, a shape that is near it.
cruiser* find_layer(canvas* root, int16_t kind, const Fixed* point);

// --- The selected items

// The screen rectangle, number and first of those that have a row; false when there are none.
bool floating_picture_selection(Rect* bounds, int16_t* count, cruiser** first);
cruiser* first_selected_floater(); // or null
// Those that commands act on, from the bottom up; see for_all_selected_floaters.
std::vector<cruiser*> selected_floaters();
// Those that the user has chosen, frontmost first: not the groups that are selected only because of a member.
std::vector<cruiser*> chosen_layers(canvas* doc);
cruiser* get_lowest_selected_floater(picture* p, cruiser* item); // the item itself when it is the only one
// Moves them into a group and returns the item after which the group is to be linked.
struct queue* group_selected_floating_pictures(cruiser_group* group, Rect* bounds);
void select_all_floating_selections();
void deselect_all_floating_selections(canvas* doc);

// What they are, those inside closed groups too.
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
bool GetAllLayersUnlocked();

// --- Groups, at any depth. All are false for what is no group; an empty group consists of anything.

bool is_group_of_all_shapes(cruiser* item);
bool is_group_of_all_real_pictures(cruiser* item);
bool group_has_shapes(cruiser* item);
bool group_has_real_pictures(cruiser* item);
bool group_has_pfloaters(cruiser* item);
bool group_has_lock(cruiser* item);
bool is_locked(const cruiser* item);
bool is_held(cruiser* item); // locked, or with something locked in it: a group's member, or a piece of a layer

// The same of what is selected in a group or document.
bool asf_are_real_pictures(cruiser_group* group);

// The same for a single item too.
bool consists_of_shapes(cruiser* item);
bool consists_of_image_layers(cruiser* item);

// For for_all_floaters_including_group.
void set_visible_proc(cruiser* item);
void set_invisible_proc(cruiser* item);
void set_lock_proc(cruiser* item);
void set_unlock_proc(cruiser* item);
