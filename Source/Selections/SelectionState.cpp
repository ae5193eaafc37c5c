#include "Source/Selections/SelectionState.h"

#include "Source/Document/LayerTree.h"
#include "Source/Document/Picture.h"
#include "Source/Selections/Paths/SelectionPath.h"

int16_t drag_delta_x = 0;
int16_t drag_delta_y = 0;

bool are_floating_selections(cruiser_group* group) {
    for (cruiser* item : listed<cruiser>(group->children)) {
        const bool open_group = item->kind == CruiserKind::Group && item->open;
        if (item->selected && !open_group) return true;
        cruiser_group* container = as_container(item);
        if (container && (open_group || item->kind == CruiserKind::Layer) && are_floating_selections(container))
            return true;
    }
    return false;
}

namespace {

bool any_has_flag(const queue& paths, uint16_t flag) {
    for (const frisket* path : listed<const frisket>(paths)) {
        if (path->group ? any_has_flag(path->holes, flag) : (path->flags & flag) != 0) return true;
    }
    return false;
}

bool is_document(const canvas* doc) { return doc && doc->kind == CruiserKind::Layer && doc->is_document; }

} // namespace

bool is_floating(canvas* doc) { return is_document(doc) && doc->current_layer; }
bool are_selected_friskets(const picture* p) { return any_has_flag(p->friskets, frisket::kSelected); }
bool are_rendered_friskets(const picture* p) { return any_has_flag(p->friskets, frisket::kRendered); }

bool is_selection(canvas* doc, bool* is_rect) {
    if (is_rect) *is_rect = false;
    if (!is_document(doc) || !doc->selection_active) return false;
    if (doc->rect_selection) {
        if (is_rect) *is_rect = true;
        return true;
    }
    return doc->selection_pixels || are_rendered_friskets(doc);
}
