// What is selected in a document, and operations on the selection as a whole.
#pragma once

#include "Platform/Basics/Types.h"
#include "Source/Document/Selection.h"

class UmbrEditArea;
struct canvas;
struct cruiser;
struct cruiser_group;
struct picture;

// Whether the page has anything selected, also out of force.
bool has_selected_pixels(const canvas& doc);
bool in_a_selection(canvas* doc, Point where);

bool are_floating_selections(cruiser_group* group);

// Merges what floats over the current layer into it, or the current one into the layer that it floats over.
void drop_pending_floater(canvas* doc);
// Decides what an effect changes, and drops what floats over it first. Leaves the rectangle in the document's
// effect_rect, and in the target's own pixels in layer_effect_rect of both.
struct effect_target {
    bool whole_rect = false; // the selection's bytes need not be obeyed
    bool on_layer = false;
    bool whole_layer = false; // nothing is selected
};
effect_target is_selection_effect(canvas* doc, bool keep_floaters = false);

// The selection's pixels have changed within a rectangle; null: find its bounds and outline anew.
void dirty_selection(const Rect* r);
// The document has changed, unless it has no file yet or one without room for a selection.
void note_selection_change(canvas* doc);
void clear_selection(canvas* doc);                            // its bytes, flags and paths
void invert_selection(bool record);                           // of the current document; with `record` also with undo
void translate_selection(picture* p, int16_t dx, int16_t dy); // the bytes alone

// With a command it opens a step of undo. False when the user stopped it.
bool invert_selected_bytes(canvas* doc, int16_t command);
void roll_back_open_step(); // of undo, after a stop

// The rectangles that the Info palette shows.
Rect selection_corners(); // of the plain rectangle or around the paths; else empty
void update_layer_corner_info(bool redraw);
void update_rt_corner_info(bool redraw);

// --- For the selection tools

bool legal_selection(const UmbrEditArea& area, const Rect& window_rect);  // large enough to be meant
bool limits_a_search(const UmbrEditArea& area, const Rect& picture_rect); // the same for wand and bucket
void scissor(const picture* p, Point* point, int16_t margin);             // into the picture
// The rectangle from the anchor towards a point whose width is `ratio` times its height, within limits.
void constrain_rect(const Point* anchor, const Point* current, Rect* out, const Rect* limits, int16_t margin,
                    double ratio);
void make_item_name(cruiser* item);
