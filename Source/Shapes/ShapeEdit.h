// What all edits of shapes share: the step of undo, redrawing, and following the pointer.
#pragma once

#include "Source/Document/Outlines/ShapeGeometry.h"
#include "Source/DocumentView/DocEvent.h"

// Opens a step of undo, and marks the active document as changed.
void begin_attribute_edit();
void deselect_pixels_in_edit(canvas* doc); // the open step brings the selection back
// On top of all layers, as a new step. Nothing else stays selected.
void insert_new_shape(canvas* doc, shape* item, int16_t command);

// The shape of the active document that a path is, or lies in.
shape* owner_of(shape* path);
void inval_shape_with_wings(shape* item);
// After a change of points: the closing record, the bounds of the shape and its groups, and the window.
void path_changed(shape* path);
void layers_changed(); // the palettes and menus

inline bool can_be_picked(const shape* item) { return !(item->flags & (kCruiserHidden | kCruiserLocked)); }
void for_each_unlocked_path(const std::function<void(shape*)>& visit); // of the document
// What commands change: a closed group as a whole, of an open one the selected members.
std::vector<cruiser*> items_to_edit();
void for_each_selected_shape(const std::function<void(shape*)>& visit); // among them, unless it is locked
// The same, but of a closed group only the members whose points are marked, if there are any.
void for_each_marked_shape(const std::function<void(shape*)>& visit);
std::vector<cruiser*> selected_items(); // the outermost ones: a selected group counts as one, open or not

fixed_pair picture_place(const UmbrEditArea& area, Point window, bool snap = false);
inline fixed_pair picture_place(const DocEvent& e) { return picture_place(*e.area, e.localPoint); }
void put_dig_point(fixed_pair place); // in the Info palette

struct drag_options {
    bool snap = false;   // to the grid or the guides
    bool steady = false; // the jitter of a click is no drag
};
// Calls `move` for each new place until the button is up. `feedback` draws in exclusive or, and is taken off before.
void follow_pointer(const DocEvent& e, drag_options options, const std::function<void(fixed_pair)>& move,
                    const std::function<void()>& feedback);

// For plug-ins that change paths: notes a shape, which may be null. The noted ones are brought up to date with
// `flush_now`, or when there are two.
void plugin_touched_art(shape* item, bool recompute_bounds, bool invalidate, bool flush_now, bool allow_bounds);
