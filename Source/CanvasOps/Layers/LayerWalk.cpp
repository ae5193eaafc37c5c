/*
 * Finds, counts and changes items in the tree of layers. Questions about rows go through
 * flo_list_traverse, whose callback returns false to stop, and read the answer from the layer_walk
 * that it returns. Questions about what a group holds go through any_member, which descends into
 * closed groups too. The functions for the selection build on a list of the selected items
 * gathered beforehand, so they can change flags or move items while they go through it.
 */
#include "Source/CanvasOps/Layers/LayerWalk.h"

#include "Source/CanvasOps/Layers/LayerCommands.h"
#include "Source/CanvasOps/SavedStateGuard.h"
#include "Source/Document/Changes.h"
#include "Source/Document/LayerTree.h"
#include "Source/Document/Outlines/Shape.h"
#include "Source/Document/Outlines/ShapeGeometry.h"
#include "Source/Document/Picture.h"
#include "Source/Document/Undo/UndoPool.h"
#include "Source/DocumentView/Redraw.h"
#include "Source/DocumentView/Tools/SnapToShape.h"
#include "Source/DocumentView/Tools/ToolCommands.h"
#include "Source/Program/Preferences.h"
#include "Source/Selections/FloatAndDrop.h"
#include "Source/Shapes/PathStrings.h"
#include "Source/Shapes/PointSelection.h"

#include <new>

namespace {

bool is_group(const cruiser* item) { return item && item->kind == CruiserKind::Group; }

// An item that the walk never meets, such as one in a closed group, stops nothing. Its count is
// then that of all rows, which is also the canvas's row.
layer_walk walk_to(const cruiser* wanted) {
    return flo_list_traverse(canvas::main_buffer, [wanted](auto, cruiser* item, auto, auto) { return item != wanted; });
}

// Unlike the walks, these leave the items' levels alone.
template <typename Test>
bool any_member(cruiser_group* group, const Test& test) {
    for (cruiser* item : listed<cruiser>(group->children)) {
        cruiser_group* container = as_container(item);
        // An item is tested before its own members, and the search ends at the first success. The
        // group handed in is not tested itself.
        if (test(item) || (container && any_member(container, test))) return true;
    }
    return false;
}

bool group_has(cruiser* group, int16_t kind) {
    return is_group(group) && any_member(as_container(group), [kind](cruiser* item) { return item->kind == kind; });
}

// Nested groups are looked into but do not count as another kind themselves. A text does, and a
// group without members passes.
bool group_is_all(cruiser* group, int16_t kind) {
    const auto is_other = [kind](cruiser* item) { return !is_group(item) && item->kind != kind; };
    return is_group(group) && !any_member(as_container(group), is_other);
}

// Texts go with everything else.
bool is_all_but_texts(cruiser* group, int16_t kind) {
    return !any_member(as_container(group), [kind](cruiser* item) {
        return !is_group(item) && item->kind != CruiserKind::Text && item->kind != kind;
    });
}

void add_screen_rect(const cruiser* item, Rect* all) {
    Rect r;
    canvas::main_buffer->_screen_bounding_rect(&item->bounds, &r);
    constexpr int16_t kHandles = 4;
    InsetRect(&r, -kHandles, -kHandles);
    UnionRect(all, &r, all);
}

// Without a point the item itself will do. Otherwise the whole path is tried first and then its
// direct components, so the result may be a component that has no row of its own.
shape* shape_near(shape* item, const Fixed* point) {
    const auto is_near = [point](shape* path) {
        return IsShapeInDistance(path, point, shapes_preferences.snap_distance, shapes_preferences.snap_hidden);
    };
    if (!point || is_near(item)) return item;
    for (shape* component : listed<shape>(item->children))
        if (is_near(component)) return component;
    return nullptr;
}

void count_group(cruiser* group, selection_stats& stats) {
    ++stats.groups;
    stats.has_shapes |= group_has_shapes(group);
    stats.has_pictures |= group_has_real_pictures(group);
    stats.has_plugin_layers |= group_has_pfloaters(group);
    // A group of nothing but texts leaves the three flags below alone. One with a shape and a text
    // keeps shapes_only and clears the other two. The has_ flags must be set before this, since
    // they are read here.
    if (!group_has(group, CruiserKind::Text) || !is_all_but_texts(group, CruiserKind::Text)) {
        stats.shapes_only &= is_all_but_texts(group, CruiserKind::Shape) && stats.has_shapes;
        stats.pictures_only &= is_all_but_texts(group, CruiserKind::Layer) && stats.has_pictures;
        stats.plugin_layers_only &= is_all_but_texts(group, CruiserKind::Plugin) && stats.has_plugin_layers;
    }
    stats.all_writable &= !group_has_lock(group);
    stats.has_open_group |= group->open;
}

// Only the item's own flag changes, its members keep theirs. For a group nothing is redrawn here.
void set_hidden(cruiser* item, bool hidden) {
    item->flags = hidden ? item->flags | kCruiserHidden : item->flags & ~kCruiserHidden;
    if (!is_group(item)) inval_floating_selection(canvas::main_buffer, item);
}

} // namespace

Rect bounds_with_members(cruiser* item) {
    Rect all, covered;
    for (cruiser* member : with_members(item)) {
        compute_item_rect(member, &covered);
        UnionRect(&all, &covered, &all);
    }
    return all;
}

int16_t number_of_floating_pictures(picture* p) { return flo_list_traverse(p, nullptr).count; }
int16_t get_floating_picture_index(cruiser* item) { return walk_to(item).count; }

// A row that no item has, such as the one after the last, gives the canvas.
cruiser* get_indexed_floating_picture(int16_t row) {
    canvas* doc = canvas::main_buffer;
    const layer_walk walk = flo_list_traverse(doc, [row](auto, auto, int16_t index, auto) { return index != row; });
    return walk.stopped_at ? walk.stopped_at : doc;
}

cruiser_group* containing_group_of(cruiser* item) { return walk_to(item).containing; }
cruiser* outermost_enclosing_group(cruiser* item) { return walk_to(item).outermost; }

cruiser* find_layer(canvas* root, int16_t kind, const Fixed* point) {
    cruiser* found = nullptr;
    const auto find = [&](auto, cruiser* item, auto, auto) {
        if (item->kind != kind) return true;
        if (item->has_pixels()) found = item;
        // Replaces what the line above found: a shape counts only when it or a component is near
        // the point, and otherwise the walk goes on.
        if (kind == CruiserKind::Shape) found = shape_near(static_cast<shape*>(item), point);
        return !found;
    };
    const bool deep = kind == CruiserKind::Shape; // strokes follow what is seen, also in closed groups
    deep ? flo_list_traverse_deep(root, find) : flo_list_traverse(root, find);
    return found;
}

bool floating_picture_selection(Rect* bounds, int16_t* count, cruiser** first) {
    const std::vector<cruiser*> items = selected_items(canvas::main_buffer, false);
    *count = static_cast<int16_t>(items.size());
    // With nothing selected only the count is written; bounds and first keep what the caller had
    // in them.
    if (items.empty()) return false;
    *bounds = {};
    for (const cruiser* item : items)
        add_screen_rect(item, bounds);
    *first = items.front();
    return true;
}

cruiser* first_selected_floater() {
    const auto goes_on = [](auto, cruiser* item, auto, auto) { return !item->selected; };
    return flo_list_traverse(canvas::main_buffer, goes_on).stopped_at;
}

std::vector<cruiser*> selected_floaters() {
    std::vector<cruiser*> found;
    for_all_selected_floaters([&](cruiser* item) {
        // What floats on a layer goes with it, and comes directly after it.
        cruiser_group* last = found.empty() ? nullptr : as_container(found.back());
        // Comparing with the last one found is enough. Items skipped here are not added, so a
        // layer with three selected items floating on it stays the last one for all three.
        if (!last || !real_find_enclosing_group(last, item)) found.push_back(item);
    });
    return found;
}

std::vector<cruiser*> chosen_layers(canvas* doc) {
    std::vector<cruiser*> items = selected_items(doc, true);
    // A selected group gives way to its selected members, at whatever depth; without any it stands
    // for itself.
    std::erase_if(items, [](cruiser* item) {
        return is_group(item) && any_member(as_container(item), [](cruiser* member) { return member->selected; });
    });
    return items;
}

cruiser* get_lowest_selected_floater(picture* p, cruiser* item) {
    const selection_stats stats = floating_selection_stats(canvas::main_buffer);
    if (stats.pictures == 1 && !stats.groups && !stats.shapes && !stats.has_plugin_layers) return item;
    // Rows are counted from the top, so the lowest item has the largest index: of rows 2, 5 and 3
    // it is the one in row 5. With nothing selected this ends at row 0.
    int16_t lowest = 0;
    for (cruiser* selected : selected_items(p, true))
        lowest = std::max(lowest, get_floating_picture_index(selected));
    return get_indexed_floating_picture(lowest);
}

// Moves the selected items into the group and returns the queue entry after which they began, or
// null when nothing moved. The bounds are the screen's, with room for handles, and stay untouched
// when they would be empty.
queue* group_selected_floating_pictures(cruiser_group* group, Rect* bounds) {
    canvas* doc = canvas::main_buffer;
    queue* place = nullptr;
    Rect all;
    undo_stack_entry* step = open_undo_step;
    for (cruiser* item : selected_items(doc, false)) {
        item->selected = false;
        // Selected layers may lie in one that has moved already.
        if (real_find_enclosing_group(group, item)) continue;
        if (step && step->kind == kUndoGrouped) {
            auto* record = new (std::nothrow) layer_move;
            // Without memory for its record an item is not moved, and the loop ends there, so that
            // undo knows of each move made.
            if (!record) break;
            record->item = item;
            record->predecessor = item->prev;
            insqueue(&step->moves, record); // undo puts the last one back first
        }
        add_screen_rect(item, &all);
        // Has to come before the item is taken out, while its next is still the neighbour. In A B
        // C D with B and C selected, place goes from C to D, and D's predecessor is A in the end.
        if (!place || place == item) place = item->next;
        remqueue(item);
        insqueue(&group->children, item);
        deselect_all_control_points_in(item);
    }
    if (!EmptyRect(&all)) *bounds = all;
    return place ? place->prev : nullptr;
}

void select_all_floating_selections() {
    canvas* doc = canvas::main_buffer;
    if (!doc) return;
    const SavedStateGuard guard(doc);
    flo_list_traverse(doc, [doc](auto, cruiser* item, auto, auto) {
        // Items that were selected already are passed over, so only new choices are redrawn.
        if (std::exchange(item->selected, true)) return true;
        select_all_control_points_in(item);
        inval_layer_choice(doc, item);
        return true;
    });
    redo_floating_picture();
    if (!doc->current_layer) return;
    show_layer_adjuster_state();
    rec_item_selection_path(true);
}

// The change is noted only when something was selected.
void deselect_all_floating_selections(canvas* doc) {
    const std::vector<cruiser*> items = selected_items(doc, true);
    for (cruiser* item : items) {
        item->selected = false;
        deselect_all_control_points_in(item);
    }
    if (!items.empty()) note_change(Change::layers);
}

// Each kind clears the _only flags of the others, but a text clears none: a shape with a text
// still counts as shapes only. For texts alone the flags say nothing, and the has_ flags must be
// asked too.
selection_stats floating_selection_stats(canvas* doc) {
    selection_stats stats;
    for (cruiser* item : selected_items(doc, true)) {
        ++stats.selected;
        stats.all_writable &= !is_locked(item);
        switch (item->kind) {
        case CruiserKind::Group:
            count_group(item, stats);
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
        // Any kind without a case above counts as a picture.
        default:
            ++stats.pictures;
            stats.has_pictures = true;
            stats.shapes_only = stats.plugin_layers_only = false;
        }
    }
    return stats;
}

bool GetAllLayersUnlocked() { return !canvas::main_buffer || !any_member(canvas::main_buffer, is_locked); }

bool is_group_of_all_shapes(cruiser* item) { return group_is_all(item, CruiserKind::Shape); }
bool is_group_of_all_real_pictures(cruiser* item) { return group_is_all(item, CruiserKind::Layer); }
bool group_has_shapes(cruiser* item) { return group_has(item, CruiserKind::Shape); }
bool group_has_real_pictures(cruiser* item) { return group_has(item, CruiserKind::Layer); }
bool group_has_pfloaters(cruiser* item) { return group_has(item, CruiserKind::Plugin); }
// Looks at the members alone; the group's own lock is not asked, which is_held does. That one also
// looks into containers that are no groups.
bool group_has_lock(cruiser* item) { return is_group(item) && any_member(as_container(item), is_locked); }
bool is_locked(const cruiser* item) { return item->flags & kCruiserLocked; }
bool is_held(cruiser* item) {
    cruiser_group* container = as_container(item);
    return is_locked(item) || (container && any_member(container, is_locked));
}

// A group without members passes here and in consists_of_image_layers alike. Null is allowed and
// gives false.
bool consists_of_shapes(cruiser* item) {
    return item && (item->kind == CruiserKind::Shape || is_group_of_all_shapes(item));
}
bool consists_of_image_layers(cruiser* item) {
    return item && (item->kind == CruiserKind::Layer || is_group_of_all_real_pictures(item));
}

void set_visible_proc(cruiser* item) { set_hidden(item, false); }
void set_invisible_proc(cruiser* item) { set_hidden(item, true); }
void set_lock_proc(cruiser* item) { item->flags |= kCruiserLocked; }
void set_unlock_proc(cruiser* item) { item->flags &= ~kCruiserLocked; }

bool asf_are_real_pictures(cruiser_group* group) {
    for (cruiser* item : listed<cruiser>(group->children)) {
        // The first open group answers for the whole, whatever stands behind it.
        if (is_group(item) && item->open) return asf_are_real_pictures(static_cast<cruiser_group*>(item));
        // Items that are not selected have no say, so the answer is true when nothing is selected.
        // A closed group has to consist of image layers throughout.
        if (!item->selected || item->kind == CruiserKind::Layer) continue;
        if (!is_group(item) || !is_group_of_all_real_pictures(item)) return false;
    }
    return true;
}
