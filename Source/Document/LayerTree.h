// Walking a document's layers, grouping them, and naming them.
#pragma once

#include "Source/Document/Cruiser.h"

#include <functional>
#include <string_view>
#include <vector>

// The current layer of the active document; null without either.
cruiser* active_item();

// A depth-first walk, at most 16 levels deep. next_item goes bottom to top and needs from_first; prev_item goes top to
// bottom and needs from_first off. Groups themselves come only with return_groups; image layers with children always.
class CruiserIterator {
public:
    static constexpr int kLevels = 16;

    CruiserIterator(queue* head, bool return_groups, bool from_first) { Start(head, return_groups, from_first); }
    void Start(queue* head, bool return_groups, bool from_first);

    cruiser* next_item();
    cruiser* prev_item();

    // During a backward walk: the outermost closed group, and the top-level container, on the path to the item.
    cruiser_group* find_enclosing_closed_group(cruiser_group* fallback) const;
    cruiser_group* find_enclosing_group(cruiser_group* fallback) const;

private:
    cruiser* step(bool forward);

    int depth = 0;
    queue* heads[kLevels] = {};
    cruiser_group* containers[kLevels] = {}; // whose children a level walks; null for the list the walk started in
    cruiser* current = nullptr;
    queue* cursors[kLevels] = {};
    bool return_groups = false;
};

// A group, or an image-kind item, which may hold children. Null for other kinds.
cruiser_group* as_container(cruiser* item);

// The top-level ancestor of the target below root, or the target itself; null when it is not there.
cruiser* real_find_enclosing_group(cruiser_group* root, cruiser* target);
// The innermost container of the target.
cruiser_group* find_tightest_enclosing_group(cruiser_group* root, cruiser* target);
// Groups nest at most 15 deep, or walks would end at the next one: how many levels of groups an item has, its own
// included. Whoever builds trees refuses or flattens what is deeper.
inline constexpr int kDeepestGroup = CruiserIterator::kLevels - 1;
int group_levels(cruiser* item);

void compute_item_rect(cruiser* item, Rect* out);
void compute_group_rect(cruiser_group* group);
void recompute_group_rects(cruiser_group* root); // of all groups in it

bool cruiser_has_transparency(cruiser* item);
int16_t count_selected_floaters(cruiser_group* group);

using item_function = std::function<void(cruiser*)>;
// Walkers over the selected items, or all with force; the function may unlink or delete what it is given.
void fasf_group(cruiser_group* group, const item_function& fn, bool force);
void for_all_selected_floaters(const item_function& fn);
inline void for_all_selected_shapes(const item_function& fn) { for_all_selected_floaters(fn); }
void fafg_group(cruiser_group* group, const item_function& fn, bool include_groups);
void for_all_floaters_in_group(cruiser_group* group, const item_function& fn);
void for_all_floaters_including_group(cruiser_group* group, const item_function& fn);
void for_all_floaters_no_text(cruiser_group* group, const item_function& fn);

// In the names of root's items that are made like "Layer %d"; 0 when there is none.
int highest_number(cruiser_group* root, std::string_view format);
// Puts the next free number of root's items into a name such as "Layer %d".
void set_cruiser_name_to_highest_number(cruiser_group* root, const unsigned char* format, unsigned char* out);
void name_this_layer(cruiser* item);

// --- Walks. A group comes before its members. The callback may unlink its item or start a walk of its own, and answers
// false to stop. Each item's `level` is set on the way.

using walk_callback = std::function<bool(cruiser_group* group, cruiser* item, int16_t index, int16_t depth)>;
struct layer_walk {
    int16_t count = 0;                   // of the items before the walk ended or stopped
    cruiser* stopped_at = nullptr;       // null when it ran to its end
    cruiser_group* containing = nullptr; // whose list holds that item
    cruiser* outermost = nullptr;        // the child of the root in which it lies
};
layer_walk flo_list_traverse(cruiser_group* root, const walk_callback& callback,
                             int16_t depth = 1); // not closed groups
layer_walk flo_list_traverse_deep(cruiser_group* root, const walk_callback& callback, int16_t depth = 1);

std::vector<cruiser*> with_members(cruiser* item);                    // the item and all that it holds, groups too
std::vector<cruiser*> selected_items(cruiser_group* root, bool deep); // frontmost first
std::vector<const cruiser*> selected_layers(canvas* doc);             // at any depth, for comparing
