// Restoring one step, whatever its kind. Doing it twice gives back what was there.
#pragma once

struct layer;
struct undo_stack_entry;

void undo_redo_inner(undo_stack_entry* entry);
// The margins of a layer grow and shrink by whole tiles as it moves and is painted. Gives the layer and its copies the
// tiles that either has, when they still lie on one grid.
void match_tiles(undo_stack_entry& entry, layer& item);
bool restores_a_step(); // then items come and go by the steps alone
void choose_layers_from_before(const undo_stack_entry& step);
void undo_friskets(undo_stack_entry* entry, bool keep_pixels);
