/*
 * Walks, measures, counts and names the items of a layer tree. Each container keeps its children
 * in a circular queue whose head is part of the container, running from the back item to the front
 * one, and as_container decides where a walk may go deeper. CruiserIterator walks step by step
 * with a stack of cursors, while the other walkers recurse and call a function. Several walks
 * write the shared level field of items, so it holds what the latest one found.
 */
#include "Source/Document/LayerTree.h"

#include <algorithm>
#include <charconv>
#include <new>

#include "Platform/Basics/Resources.h"
#include "Platform/Basics/Text.h"
#include "RIPLib/Source/Combine/CombineSetup.h"
#include "Source/Core/FilledText.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Document/Masks/LayerMasks.h"
#include "Source/Document/Outlines/Shape.h"
#include "Source/Document/Outlines/ShapeRaster.h"
#include "Source/Document/Picture.h"
#include "Source/Document/Selection.h"
#include "Source/Document/TextItem.h"

namespace {

// The queue's head is no item, so an empty list must be told apart before the cast.
cruiser* first_of(cruiser_group* group) {
    return emptyqueue(&group->children) ? nullptr : static_cast<cruiser*>(group->children.next);
}

cruiser* next_in(cruiser_group* group, cruiser* item) {
    // Arriving back at the head means that the item was the last.
    return item->next == &group->children ? nullptr : static_cast<cruiser*>(item->next);
}

// The containers on the way from the root to an item, outermost first; false when it is not there.
bool find_path(cruiser_group* root, const cruiser* target, std::vector<cruiser_group*>& path) {
    for (cruiser* item = first_of(root); item; item = next_in(root, item)) {
        if (item == target) return true;
        cruiser_group* container = as_container(item);
        if (!container) continue;
        // Pushed before the search and popped when it fails, so that on success just the
        // containers around the target remain.
        path.push_back(container);
        if (find_path(container, target, path)) return true;
        path.pop_back();
    }
    return false;
}

bool is_group(const cruiser* item) { return item->kind == CruiserKind::Group; }

} // namespace

// A group counts even when empty, an image layer only while something floats on it. Callers that
// treat the two differently must still ask is_group.
cruiser_group* as_container(cruiser* item) {
    if (is_group(item)) return static_cast<cruiser_group*>(item);
    if (item->kind != CruiserKind::Layer) return nullptr;
    auto* group = static_cast<cruiser_group*>(item);
    return emptyqueue(&group->children) ? nullptr : group;
}

void CruiserIterator::Start(queue* head, bool return_groups_, bool from_first) {
    depth = 0;
    current = nullptr;
    return_groups = return_groups_;
    heads[0] = head;
    // The start must suit the direction: first item for next_item, last for prev_item. From the
    // wrong end, the walk would reach the head after one item of the list.
    cursors[0] = from_first ? head->next : head->prev;
}

cruiser* CruiserIterator::next_item() { return step(true); }
cruiser* CruiserIterator::prev_item() { return step(false); }

// Keeps one cursor per level, which stands on the item to visit next. A container comes before its
// children in both directions, and its level is entered before it is returned.
cruiser* CruiserIterator::step(bool forward) {
    for (;;) {
        // This level is used up. The cursor one level up already stands past the container, so the
        // walk goes on behind it; at level 0 it ends.
        if (cursors[depth] == heads[depth]) {
            if (depth == 0) return current = nullptr;
            --depth;
            continue;
        }
        auto* item = static_cast<cruiser*>(cursors[depth]);
        // Moves on before the item is handed out, so a returned item without children may be
        // unlinked, but not the neighbour on which the cursor now stands.
        cursors[depth] = forward ? item->next : item->prev;

        cruiser_group* container = as_container(item);
        if (!container || depth == kLevels - 1) {
            // No level is left for the children. A group here ends the walk with null; an image
            // layer is returned and its children are passed over.
            if (container && is_group(item)) return current = nullptr;
            item->level = static_cast<int16_t>(depth + 1);
            return current = item;
        }
        ++depth;
        heads[depth] = &container->children;
        containers[depth] = container;
        cursors[depth] = forward ? container->children.next : container->children.prev;
        if (return_groups || !is_group(item)) {
            // The depth has already gone up, so a top-level container gets level 1, just as a
            // top-level leaf gets 0 + 1 above.
            item->level = static_cast<int16_t>(depth);
            return current = item;
        }
    }
}

cruiser_group* CruiserIterator::find_enclosing_closed_group(cruiser_group* fallback) const {
    // A container just returned is already on the stack but does not enclose itself, hence the
    // test against current. Counting up from 1 finds the outermost first.
    for (int i = 1; i <= depth; ++i)
        if (containers[i] != current && is_group(containers[i]) && !containers[i]->open) return containers[i];
    return fallback;
}

cruiser_group* CruiserIterator::find_enclosing_group(cruiser_group* fallback) const {
    // Level 1 holds the top-level container, which may be an image layer with children. When it is
    // the current item itself, the fallback is returned.
    return depth > 0 && containers[1] != current ? containers[1] : fallback;
}

cruiser* real_find_enclosing_group(cruiser_group* root, cruiser* target) {
    std::vector<cruiser_group*> path;
    if (!find_path(root, target, path)) return nullptr;
    // An empty path means that the target lies directly in root.
    return path.empty() ? target : path.front();
}

cruiser_group* find_tightest_enclosing_group(cruiser_group* root, cruiser* target) {
    std::vector<cruiser_group*> path;
    if (!find_path(root, target, path)) return nullptr;
    return path.empty() ? root : path.back();
}

// Image layers with children count as a level too. A group holding a group that holds a shape
// gives 2, an empty group 1, a lone shape 0.
int group_levels(cruiser* item) {
    cruiser_group* container = as_container(item);
    if (!container) return 0;
    int deepest = 0;
    for (cruiser* child = first_of(container); child; child = next_in(container, child))
        deepest = std::max(deepest, group_levels(child));
    return deepest + 1;
}

// Groups and shapes are measured anew; other kinds answer with the bounds they have stored.
void compute_item_rect(cruiser* item, Rect* out) {
    if (is_group(item))
        compute_group_rect(static_cast<cruiser_group*>(item));
    else if (item->kind == CruiserKind::Shape)
        shape_bounds(static_cast<shape*>(item));
    *out = item->bounds;
}

void compute_group_rect(cruiser_group* group) {
    // An empty group keeps its last bounds and offset, and a document's are never derived from its
    // layers.
    if (!group || group->is_document || emptyqueue(&group->children)) return;
    Rect all;
    for (cruiser* child = first_of(group); child; child = next_in(group, child)) {
        // Inner containers come first, so that the union takes in their new bounds. The bounds of
        // shapes are used as stored.
        if (cruiser_group* container = as_container(child)) compute_group_rect(container);
        UnionRect(&all, &child->bounds, &all);
    }
    if (!is_group(group)) return; // an image layer keeps its own bounds, whatever floats on it
    group->bounds = all;
    group->offset_h = all.left;
    group->offset_v = all.top;
}

void recompute_group_rects(cruiser_group* root) {
    for (cruiser* item : listed<cruiser>(root->children))
        if (is_group(item)) compute_group_rect(static_cast<cruiser_group*>(item));
}

static bool blends(int16_t method) { return method != kCombineDefault && method != kCombineNormal; }

// Tells whether what lies below may show through. A hidden item always lets it; a visible group
// answers false, whatever its members are. Opacity is full at 65535.
bool cruiser_has_transparency(cruiser* item) {
    if (item->is_hidden()) return true;
    switch (item->kind) {
    case CruiserKind::Group:
        return false;
    case CruiserKind::Shape: {
        const auto* s = static_cast<const shape*>(item);
        // The fill's opacity matters only with a fill, and the stroke's settings only with a
        // stroke, but the fill's method counts even without a fill.
        return blends(s->fill_method()) || (s->is_filled() && s->fill_opacity < 65535) ||
               (s->is_stroked() && (s->stroke_opacity < 65535 || blends(s->stroke_method())));
    }
    case CruiserKind::Text:
        return static_cast<const text_item*>(item)->LetsThrough();
    default: {
        const auto* l = dynamic_cast<const layer*>(item);
        return l && (l->mask_on || l->selection_masks || l->view_mask || l->opacity < 65535 || l->method != 0);
    }
    }
}

int16_t count_selected_floaters(cruiser_group* group) {
    int count = 0;
    for (cruiser* item = first_of(group); item; item = next_in(group, item)) {
        count += item->selected;
        cruiser_group* container = as_container(item);
        // Members of a closed group are not counted. A selected group with two selected members
        // gives 3 when open and 1 when closed.
        if (container && (!is_group(item) || item->open)) count += count_selected_floaters(container);
    }
    return static_cast<int16_t>(count);
}

// A closed group is handed over as one item. An open one is not handed over itself: its members
// are judged each on their own.
void fasf_group(cruiser_group* group, const item_function& fn, bool force) {
    for (cruiser *item = first_of(group), *after; item; item = after) {
        // Fetched first, as fn may delete the item. It must leave the following sibling alone,
        // since the loop goes on there.
        after = next_in(group, item);
        const bool wanted = force || item->selected;
        cruiser_group* container = as_container(item);
        if (!container || (is_group(item) && !item->open)) {
            if (wanted) fn(item);
        } else if (is_group(item) || !item->selected) {
            fasf_group(container, fn, force);
        } else {
            // Children go with a layer that the function takes away.
            queue* before = item->prev;
            fn(item);
            // The neighbour's link tells whether the item is still in the list without reading the
            // item, which may be freed. The children of a selected layer are then visited whether
            // selected or not.
            if (before->next == item) fasf_group(container, fn, true);
        }
    }
}

void for_all_selected_floaters(const item_function& fn) {
    if (canvas::main_buffer) fasf_group(canvas::main_buffer, fn, false);
}

// Goes into closed groups as well. Without include_groups a group is passed over but its members
// are still visited; image layers are handed over either way.
void fafg_group(cruiser_group* group, const item_function& fn, bool include_groups) {
    for (cruiser *item = first_of(group), *after; item; item = after) {
        after = next_in(group, item);
        cruiser_group* container = as_container(item);
        queue* before = item->prev;
        if (!container || !is_group(item) || include_groups) fn(item);
        // A container that fn has unlinked is not entered.
        if (container && before->next == item) fafg_group(container, fn, include_groups);
    }
}

void for_all_floaters_in_group(cruiser_group* group, const item_function& fn) { fafg_group(group, fn, false); }
void for_all_floaters_including_group(cruiser_group* group, const item_function& fn) { fafg_group(group, fn, true); }

void for_all_floaters_no_text(cruiser_group* group, const item_function& fn) {
    for (cruiser *item = first_of(group), *after; item; item = after) {
        after = next_in(group, item);
        cruiser_group* container = as_container(item);
        queue* before = item->prev;
        // Text and groups are passed over, but the members of groups are still visited.
        if (item->kind != CruiserKind::Text && !is_group(item)) fn(item);
        if (container && before->next == item) for_all_floaters_no_text(container, fn);
    }
}

cruiser* active_item() { return canvas::main_buffer ? canvas::main_buffer->current_layer : nullptr; }

int highest_number(cruiser_group* root, std::string_view format) {
    const size_t place = format.find("%d");
    if (place == format.npos) return 0;
    const std::string_view prefix = format.substr(0, place), suffix = format.substr(place + 2);

    int largest = 0;
    const auto look = [&](auto& self, cruiser_group* group) -> void {
        for (cruiser* item = first_of(group); item; item = next_in(group, item)) {
            const std::string_view name = TextOf(item->name);
            // The length test keeps prefix and suffix from sharing characters. For "Layer %d" the
            // suffix is empty, so "Layer 12" gives 12 and "Layer 3 copy" counts as 3.
            if (name.size() >= prefix.size() + suffix.size() && name.starts_with(prefix) && name.ends_with(suffix)) {
                int number = 0;
                // When no number can be read, or it is too large for an int, number stays 0 and
                // changes nothing.
                std::from_chars(name.data() + prefix.size(), name.data() + name.size() - suffix.size(), number);
                // Held one below the largest int, because the caller adds 1.
                largest = std::max(largest, std::min(number, INT32_MAX - 1));
            }
            if (cruiser_group* container = as_container(item)) self(self, container);
        }
    };
    if (root) look(look, root);
    return largest;
}

void set_cruiser_name_to_highest_number(cruiser_group* root, const unsigned char* format, unsigned char* out) {
    const std::string text(TextOf(format));
    if (text.find("%d") == text.npos) return;
    // One above the highest, so gaps are not filled: after "Layer 1" and "Layer 3" comes "Layer
    // 4". At most 31 characters are written after the length byte, so out needs room for a Str31.
    SetPascal(out, filled_text(text, {std::to_string(highest_number(root, text) + 1)}), sizeof(Str31) - 1);
}

void name_this_layer(cruiser* item) {
    canvas* doc = canvas::main_buffer;
    if (!doc) return;
    int16_t index = 239;
    switch (item->kind) {
    case CruiserKind::Layer:
        break;
    case CruiserKind::WaterColor:
        index = 631;
        break;
    case CruiserKind::LiquidInk:
        index = 624;
        break;
    default:
        // Groups, shapes and texts keep the name they have.
        return;
    }
    Str255 format;
    GetIndString(format, kMessageList, index);
    set_cruiser_name_to_highest_number(doc, format, item->name);
}

// --- Walks in the order of the layer panel

namespace {

// False when the callback has stopped it.
bool walk_list(cruiser_group* group, const walk_callback& callback, int16_t depth, bool deep, layer_walk& walk) {
    // Starts at the last child, which is the frontmost, and goes backwards.
    for (queue *at = group->children.prev, *behind; at != &group->children; at = behind) {
        // Taken before the callback, which may unlink the item. It must not free it when it
        // answers true, as the item is read again below.
        behind = at->prev;
        auto* item = static_cast<cruiser*>(at);
        item->level = depth;
        // The index starts at 0 and runs on through all levels. The item that stops the walk is
        // not counted.
        if (callback && !callback(group, item, walk.count, depth)) {
            walk.stopped_at = item;
            walk.containing = group;
            return false;
        }
        ++walk.count;
        cruiser_group* container = as_container(item);
        // A closed group hides its members unless the walk is deep; image layers are always
        // entered.
        if (!container || (is_group(item) && !item->open && !deep)) continue;
        if (walk_list(container, callback, static_cast<int16_t>(depth + 1), deep, walk)) continue;
        // Each level overwrites this as the calls return, so the root's child is written last. It
        // stays null when the walk stops in the root's own list.
        walk.outermost = item;
        return false;
    }
    return true;
}

layer_walk walk_from(cruiser_group* root, const walk_callback& callback, int16_t depth, bool deep) {
    layer_walk walk;
    // Without a root the walk is empty, which with_members relies on for items that hold nothing.
    if (root) walk_list(root, callback, depth, deep, walk);
    return walk;
}

} // namespace

layer_walk flo_list_traverse(cruiser_group* root, const walk_callback& callback, int16_t depth) {
    return walk_from(root, callback, depth, false);
}
layer_walk flo_list_traverse_deep(cruiser_group* root, const walk_callback& callback, int16_t depth) {
    return walk_from(root, callback, depth, true);
}

std::vector<cruiser*> with_members(cruiser* item) {
    std::vector<cruiser*> all{item};
    // The members' levels are counted from the item's own, so that must be set by an earlier walk.
    flo_list_traverse_deep(
        as_container(item), [&](auto, cruiser* member, auto, auto) { return all.push_back(member), true; },
        static_cast<int16_t>(item->level + 1));
    return all;
}

std::vector<cruiser*> selected_items(cruiser_group* root, bool deep) {
    std::vector<cruiser*> found;
    const auto note = [&](auto, cruiser* item, auto, auto) {
        if (item->selected) found.push_back(item);
        return true;
    };
    // Levels are numbered from 1 at root. Without deep, selected items inside closed groups are
    // not found.
    walk_from(root, note, 1, deep);
    return found;
}

std::vector<const cruiser*> selected_layers(canvas* doc) {
    const std::vector<cruiser*> items = selected_items(doc, true);
    return {items.begin(), items.end()};
}
