// The planes that a step keeps beside the colours.
#pragma once

#include "Source/Document/Picture.h"
#include "Source/Document/Undo/UndoPool.h"

struct undo_plane_copy {
    picture_database undo_stack_entry::*copy;
    bool undo_stack_entry::*kept;
    picture_database picture::*plane;
};
inline constexpr undo_plane_copy kUndoPlanes[] = {
    {&undo_stack_entry::wet, &undo_stack_entry::has_wet, &picture::wet_plane},
    {&undo_stack_entry::depth, &undo_stack_entry::has_depth, &picture::depth_plane},
    {&undo_stack_entry::digital_wet, &undo_stack_entry::has_digital_wet, &picture::digital_wet_plane},
    {&undo_stack_entry::mosaic, &undo_stack_entry::has_mosaic, &picture::mosaic_plane},
};

// Saves a rectangle of them all into a step of the picture's pixels.
void save_pixels_in_step(undo_stack_entry* step, picture* target, const Rect& rect);

// While a stroke opens its step. When that is closed and nothing has changed, it goes again, and Redo stays as it was.
extern bool stroke_begins;
// Whether the document's steps that wait for Redo stay, since its open step may go again.
bool redo_stays(const canvas* doc);

// A step outside the pool, which drops no other one.
undo_stack_entry* new_step_beside_pool();
// The step that Redo would do next, if that is a stroke on this layer.
undo_stack_entry* stroke_to_redo(const layer* item);
// Watercolour may flow on after Undo, but a stroke that is redone needs it as it was. So that step gets one before it,
// which brings the old water back. Null when there is no such stroke, or no memory.
undo_stack_entry* step_before_redo(layer* item);
