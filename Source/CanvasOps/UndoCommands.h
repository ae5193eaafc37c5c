// Undo and Redo, and the checkpoints that previews go back to.
#pragma once

#include "Platform/Basics/Types.h"

struct canvas;
struct undo_stack_entry;

// With discard the steps are thrown away without a redraw.
void undo(bool discard);
void redo();

void rec_undo();
void rec_redo();

// A document that is again as it was saved has no unsaved changes.
void note_if_as_saved(canvas& doc);
// Tells the palettes whether the active document can undo and redo.
void update_undo_redo_state();

void* get_undo_checkpoint();
bool revert_to_undo_checkpoint(void* marker);

extern Rect undo_redraw; // what a restored step changed
