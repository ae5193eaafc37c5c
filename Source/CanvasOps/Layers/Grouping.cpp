/*
 * Joins the selected items into a new group and puts the members of a group back into the list
 * that held it. Either way the items themselves stay the same objects and are just linked
 * elsewhere, while an undo step keeps what is needed to link them back. Both directions check and
 * allocate what they can before the first item moves, so that an early failure leaves the tree
 * intact.
 */
#include "Source/CanvasOps/Layers/Grouping.h"

#include "Platform/Basics/Resources.h"
#include "Platform/Basics/Text.h"
#include "Source/CanvasOps/Layers/LayerWalk.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Document/LayerTree.h"
#include "Source/Document/Picture.h"
#include "Source/Document/Undo/UndoPool.h"
#include "Source/Document/Undo/UndoStep.h"
#include "Source/Scripting/Recording.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Selections/FloatAndDrop.h"
#include "Source/Selections/SelectionState.h"

#include <algorithm>
#include <new>

bool group_items(bool no_undo) {
    canvas* doc = canvas::main_buffer;
    Rect area;
    int16_t count = 0;
    cruiser* first = nullptr;
    if (!doc || !are_floating_selections(doc) || !floating_picture_selection(&area, &count, &first)) return false;

    // The groups around the first item, the new group and the deepest selected item add up: 2
    // around and a depth of 3 make 2 + 1 + 3 = 6, which must not exceed kDeepestGroup.
    int around = 0, deepest = 0;
    for (cruiser* item = first; (item = find_tightest_enclosing_group(doc, item)) && !item->is_document;)
        ++around;
    CruiserIterator walk(&doc->children, true, true);
    while (cruiser* item = walk.next_item())
        if (item->selected) deepest = std::max(deepest, group_levels(item));
    if (around + 1 + deepest > kDeepestGroup) return false;

    cruiser_group* group = make_empty_cruiser_group();
    if (!group) return false;
    group->selected = true;
    Str255 format;
    GetIndString(format, kMessageList, 248);
    set_cruiser_name_to_highest_number(doc, format, group->name);

    if (!no_undo && !init_other_undo(doc, kUndoGrouped, token_float_group, false)) {
        dispose_cruiser(group);
        return false;
    }
    // The old places are marked for redrawing while the items still stand in them; the group is
    // marked once it is linked.
    for_all_selected_floaters([](cruiser* item) { inval_floating_selection(canvas::main_buffer, item); });
    queue* place = group_selected_floating_pictures(group, &area);
    insqueue(place ? place : doc->children.prev, group);
    if (undo_stack_entry* step = no_undo ? nullptr : newest_undo_step(doc)) step->item = group;

    compute_group_rect(group);
    set_floating_picture(doc, nullptr);
    set_floating_picture(doc, group);
    inval_floating_selection(doc, group);
    return true;
}

void ungroup_items() {
    canvas* doc = canvas::main_buffer;
    if (!doc || !doc->current_layer) return;
    const RecordingPause pause;
    for_all_selected_floaters(ungroup_one_item);
}

// Items other than groups are passed over, so this can be run over a mixed selection. The members
// take the group's place in their old order: P, group(A, B) becomes P, A, B.
void ungroup_one_item(cruiser* item) {
    canvas* doc = canvas::main_buffer;
    if (!doc || item->kind != CruiserKind::Group) return;
    auto* group = static_cast<cruiser_group*>(item);
    inval_floating_selection(doc, group);

    // All records first: a group that has left the document must not keep any of its layers.
    std::vector<std::unique_ptr<layer_move>> records;
    for (cruiser* child : listed<cruiser>(group->children)) {
        records.emplace_back(new (std::nothrow) layer_move);
        if (!records.back()) {
            stop_alert(kNoMemoryMessage);
            return;
        }
        records.back()->item = child;
        records.back()->predecessor = &group->children; // each is the first when its turn comes
    }

    undo_stack_entry* step = nullptr;
    if (init_other_undo(doc, kUndoUngrouped, token_float_group, false)) {
        step = newest_undo_step(doc);
        step->item = group;
        // Must be noted before the group is unlinked, as its prev is what undo needs to put it
        // back.
        step->position = group->prev;
        step->second_name = true;
    }

    queue* place = group->prev;
    remqueue(group);
    group->selected = false;
    for (auto& record : records) {
        cruiser* child = record->item;
        remqueue(child);
        insqueue(place, child);
        place = child;
        if (step) insqueue(step->moves.prev, record.release());
        Rect bounds;
        compute_item_rect(child, &bounds);
        set_floating_picture(doc, child);
        inval_floating_selection(doc, child);
    }
    if (doc->current_layer == group) set_floating_picture(doc, nullptr);
    // With a step, the group lives on there, emptied, for undo. Without one nobody else holds it.
    if (!step) dispose_cruiser(group);
    doc->dirty = true;
}
