#include "Source/CanvasOps/Layers/LayerWalk.h"

#include <new>

#include "Platform/Drawing/Regions.h"
#include "Source/Document/LayerTree.h"
#include "Source/Document/Picture.h"
#include "Source/Document/Undo/UndoPool.h"
#include "Source/Shapes/Shape.h"

namespace {

// The selected items that the layer palette shows, frontmost first: closed groups count as one.
std::vector<cruiser*> selected_items(canvas* doc) {
    std::vector<cruiser*> found;
    const auto look = [&](auto& self, cruiser_group* group) -> void {
        for (queue* q = group->children.prev; q != &group->children; q = q->prev) {
            auto* item = static_cast<cruiser*>(q);
            if (item->selected) found.push_back(item);
            cruiser_group* container = as_container(item);
            if (container && (item->kind != CruiserKind::Group || item->open)) self(self, container);
        }
    };
    look(look, doc);
    return found;
}

Rect screen_rect(const canvas& doc, const cruiser& item) {
    Rect r;
    doc._screen_bounding_rect(&item.bounds, &r);
    return r;
}

} // namespace

bool floating_picture_selection(Rect* bounds, int16_t* count, cruiser** first) {
    canvas* doc = canvas::main_buffer;
    if (!doc) return false;
    const std::vector<cruiser*> items = selected_items(doc);
    if (items.empty()) return false;
    *bounds = {};
    for (const cruiser* item : items) {
        const Rect r = screen_rect(*doc, *item);
        UnionRect(bounds, &r, bounds);
    }
    *count = static_cast<int16_t>(items.size());
    *first = items.front();
    return true;
}

queue* group_selected_floating_pictures(cruiser_group* group, Rect* bounds) {
    canvas* doc = canvas::main_buffer;
    queue* place = nullptr;
    Rect all;
    undo_stack_entry* step = newest_undo_step(doc);
    for (cruiser* item : selected_items(doc)) {
        // Selected layers may lie in one that has moved already.
        if (real_find_enclosing_group(group, item)) continue;
        layer_move* record = nullptr;
        if (step && step->kind == kUndoGrouped) {
            record = new (std::nothrow) layer_move;
            if (!record) break;
            record->item = item;
            record->predecessor = item->prev;
            insqueue(&step->moves, record); // undo puts the last one back first
        }
        const Rect r = screen_rect(*doc, *item);
        UnionRect(&all, &r, &all);
        if (!place || place == item) place = item->next;
        remqueue(item);
        insqueue(&group->children, item);
        item->selected = false;
    }
    if (!EmptyRect(&all)) *bounds = all;
    return place ? place->prev : nullptr;
}

namespace {

bool ConsistsOf(cruiser* item, int16_t kind) {
    if (item->kind != CruiserKind::Group) return item->kind == kind;
    for (cruiser* member : listed<cruiser>(static_cast<cruiser_group*>(item)->children))
        if (!ConsistsOf(member, kind)) return false;
    return true;
}

} // namespace

bool is_group_of_all_real_pictures(cruiser* item) { return ConsistsOf(item, CruiserKind::Layer); }
bool is_group_of_all_shapes(cruiser* item) { return ConsistsOf(item, CruiserKind::Shape); }

namespace {

template <typename Visit>
void visit_items(cruiser_group* group, const Visit& visit) {
    for (cruiser* item : listed<cruiser>(group->children)) {
        visit(item);
        if (cruiser_group* container = as_container(item)) visit_items(container, visit);
    }
}

struct group_contents {
    bool shapes = false, pictures = false, plugin_layers = false, others = false, locked = false;
};
group_contents contents_of(cruiser_group* group) {
    group_contents c;
    visit_items(group, [&](const cruiser* item) {
        if (item->flags & kCruiserLocked) c.locked = true;
        switch (item->kind) {
        case CruiserKind::Group:
            break;
        case CruiserKind::Layer:
            c.pictures = true;
            break;
        case CruiserKind::Shape:
            c.shapes = true;
            break;
        case CruiserKind::Plugin:
            c.plugin_layers = true;
            break;
        default:
            c.others = true;
        }
    });
    return c;
}

void count_group(cruiser_group* group, selection_stats& stats) {
    const group_contents c = contents_of(group);
    ++stats.groups;
    stats.has_shapes |= c.shapes;
    stats.has_pictures |= c.pictures;
    stats.has_plugin_layers |= c.plugin_layers;
    stats.shapes_only &= c.shapes && !c.pictures && !c.plugin_layers && !c.others;
    stats.pictures_only &= c.pictures && !c.shapes && !c.plugin_layers && !c.others;
    stats.plugin_layers_only &= c.plugin_layers && !c.shapes && !c.pictures && !c.others;
    stats.all_writable &= !c.locked;
    stats.has_open_group |= group->open;
}

} // namespace

selection_stats floating_selection_stats(canvas* doc) {
    selection_stats stats;
    if (!doc) return stats;
    visit_items(doc, [&](cruiser* item) {
        if (!item->selected) return;
        ++stats.selected;
        if (item->flags & kCruiserLocked) stats.all_writable = false;
        switch (item->kind) {
        case CruiserKind::Group:
            count_group(static_cast<cruiser_group*>(item), stats);
            break;
        case CruiserKind::Shape:
            ++stats.shapes;
            if (!emptyqueue(&static_cast<shape*>(item)->children)) ++stats.compounds;
            stats.has_shapes = true;
            stats.pictures_only = stats.plugin_layers_only = false;
            break;
        case CruiserKind::Plugin:
            stats.has_plugin_layers = true;
            stats.shapes_only = stats.pictures_only = false;
            break;
        case CruiserKind::Text:
            ++stats.texts;
            break;
        default:
            ++stats.pictures;
            stats.has_pictures = true;
            stats.shapes_only = stats.plugin_layers_only = false;
        }
    });
    return stats;
}

bool GetAllLayersUnlocked() {
    canvas* doc = canvas::main_buffer;
    return !doc || !contents_of(doc).locked;
}
