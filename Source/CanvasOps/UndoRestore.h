// Restoring one step, whatever its kind. Doing it twice gives back what was there.
#pragma once

struct undo_stack_entry;

void undo_redo_inner(undo_stack_entry* entry);
bool restores_a_step(); // then items come and go by the steps alone
void choose_layers_from_before(const undo_stack_entry& step);
void undo_friskets(undo_stack_entry* entry, bool keep_pixels);
