// Small records of changes to the layer tree, shapes and text. Each is made right when the change is made and belongs
// to the open step. Replaying one exchanges what it holds with the document, so it serves undo and redo.
#pragma once

#include <memory>
#include <vector>

#include "Platform/Basics/Types.h"
#include "Source/Core/Queue.h"

struct cruiser;
struct cruiser_group;
struct picture;
struct plugin_operation;
struct shape;
struct undo_stack_entry;

void add_undo_insert(cruiser* item, picture* p);
// Also unlinks the item, which the record owns from then on.
void add_undo_delete(cruiser* item, picture* p);
void add_undo_trans_fixed(cruiser* item, Fixed dx, Fixed dy);
void add_undo_group_bounds(cruiser_group* group);
bool add_undo_plugin_floater_picture(plugin_operation* operation);
bool add_undo_plugin_floater(plugin_operation* operation);
// All three before the change.
void add_undo_text_characters(cruiser* text);
void add_undo_text_parameters(cruiser* text);
void add_undo_text_curve_parameters(cruiser* text);
void add_shape_data_swap(shape* item); // before the change
void add_shape_attr_swap(shape* item);

// A kind of record. Areas with changes of their own derive from it; what a record owns goes with it.
struct undo_item : queue {
    virtual ~undo_item() = default;
    virtual void replay(undo_stack_entry& step, bool undoing) = 0;
    virtual bool shows_itself() const { return false; } // a replay has all redrawn that it changes
};
// Appends to the active document's newest step.
void add_undo_item(std::unique_ptr<undo_item> record);

// Undo goes from the last record to the first, redo from the first to the last.
void replay_undo_items(undo_stack_entry* entry, bool undoing);
bool items_show_themselves(const undo_stack_entry& step); // all that it holds
void replay_shape_data(undo_stack_entry* entry, bool undoing);
void replay_shape_attributes(undo_stack_entry* entry, bool undoing);
void free_undo_items(undo_stack_entry* entry);

// The step that put an item into the active document, or null when it is forgotten.
const undo_stack_entry* step_that_brought(const cruiser* item);
// What has left the document with a step and comes back when that is undone.
std::vector<cruiser*> items_taken_out(undo_stack_entry& step);
