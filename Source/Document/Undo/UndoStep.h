// Opening a step before a change, saving into it, and closing it. Openers return false when no step was opened; a step
// stays open until the next one opens or done_with_undo closes it.
#pragma once

#include "Platform/Basics/Types.h"

class IPictureDatabase;
struct canvas;
struct cruiser;
struct cruiser_group;
struct layer;
struct mask_entry;
struct picture;
struct undo_stack_entry;

bool init_undo(canvas* doc, bool mask_only, int16_t command, mask_entry* mask);
bool init_floating_undo(canvas* doc, layer* target, bool mask_only, int16_t command, mask_entry* mask);
bool init_other_undo(canvas* doc, int16_t kind, int16_t command, bool with_digital_wet);
bool init_operations_undo(int16_t command);
void begin_item_edit(int16_t command); // the same, and marks the active document as changed

// Open a pixel step and save a rectangle of it.
void save_for_undo(canvas* doc, const Rect* rect, int16_t command);
void save_for_undo_inner(canvas* doc, const Rect* rect, bool mask_only, int16_t command);
void save_floating_for_undo(canvas* doc, cruiser* layer, const Rect* rect, int16_t command);
void save_floating_for_undo(canvas* doc, const Rect* rect, int16_t command);
void save_floating_for_undo_inner(canvas* doc, cruiser* layer, const Rect* rect, bool mask_only, int16_t command);
void save_floating_for_undo_inner(canvas* doc, const Rect* rect, bool mask_only, int16_t command);
void save_frisket_only_undo(canvas* doc, int16_t command);
void save_selection_undo(canvas* doc, int16_t command); // its bytes too

// Save more into the open step.
void save_pixels_for_undo(canvas* doc, picture* target, const Rect* rect, bool mask_only);
void background_undo_save(canvas* doc, const Rect* rect, bool mask_only);
void save_frisket_undo(canvas* doc);
void save_selected_bytes(canvas* doc); // of a selection that its paths can't make anew
// Before a tile is written; returns 1 when it could not be saved. Without a copy, the open step's colour copy.
int touch_tile(IPictureDatabase* live, int16_t column, int16_t row, bool save, IPictureDatabase* copy = nullptr);

// Takes an item out of the document into an open step of dropped layers, which owns it from then on.
void add_undo_dropped(cruiser* item);

void forget_redo(canvas& doc); // for changes that make no step of their own
void discard_open_step();      // when nothing has come of it
void done_with_undo();
// What the step has changed, or its undoing, is shown before the next event.
void note_step(const undo_stack_entry& step);
bool check_last_undo(int16_t kind, int16_t command);

// The child of root that holds an item, a group or a layer with children; null when the item itself is that child.
cruiser* undo_outermost_enclosing_group(cruiser_group* root, cruiser* item);

// In which a new step leaves those that wait for Redo, as it may be taken back yet; or null.
extern const canvas* undecided_document;
// Set while steps are closed before what they have saved changes: they keep copies, and hand nothing back.
extern bool saves_ahead;
extern Fixed rubberlast[2]; // where the last straight line ended, in picture coordinates; undo goes back to it
