#include "Source/Selections/SelectionState.h"

#include "Source/Document/LayerTree.h"

int16_t drag_delta_x = 0;
int16_t drag_delta_y = 0;

bool are_floating_selections(cruiser_group* group) {
    for (queue* q = group->children.next; q != &group->children; q = q->next) {
        auto* item = static_cast<cruiser*>(q);
        const bool open_group = item->kind == CruiserKind::Group && item->open;
        if (item->selected && !open_group) return true;
        cruiser_group* container = as_container(item);
        if (container && (open_group || item->kind == CruiserKind::Layer) && are_floating_selections(container))
            return true;
    }
    return false;
}
