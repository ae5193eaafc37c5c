// Lifting pixels into layers, dropping layers into the picture, making them current and moving them.
#pragma once

#include "Platform/Basics/Types.h"

#include <vector>

struct canvas;
struct cruiser;
struct picture;

// --- The current layer

struct layer_choice {
    bool show_tool_state = false; // in the property bar
    bool extend = false;          // the others stay selected; a layer that is selected already is let go of
    bool record = false;
};
void select_floater(canvas* doc, cruiser* item, const layer_choice& how = {});
void select_layers(canvas* doc, const std::vector<cruiser*>& chosen); // what chosen_layers gave, but for those gone
void deselect_floater(canvas* doc, bool record);
void activate_canvas(canvas* doc); // paints on the picture itself, not on a layer
void inval_floating_selection(canvas* doc, cruiser* item);
void take_mask_flags(canvas* doc, const cruiser* item); // those of an image layer, else none

// --- Floating

// Makes the current layer of the selected pixels of the document or of one of its layers, in their place; unless it is
// a copy, they leave a hole. False when there are none.
bool float_selection(canvas* doc, picture* source, bool rectangular, bool copy, bool force_tool, bool with_undo);
// The same from the current image layer or else the document, and the selection goes out of force. Where there is no
// paint, a hint says so and all stays as it is; only scripts get their empty layer.
bool float_current_selection(canvas* doc, bool copy);
bool float_rectangle(canvas* doc, const Rect& area, bool copy); // while nothing is selected
void name_floating_object(cruiser* item);                       // as one that floats on a layer

// --- Dropping. Hidden items leave nothing behind.

void drop(canvas* doc, bool with_undo); // the selected ones; without undo they are disposed of
void drop_all(canvas* doc);
void drop_layers(canvas* doc, const std::vector<cruiser*>& items); // from the bottom up
// The current layer leaves its colours on what lies below and stays: on the layer over which it floats, or else on the
// document. The first is false when it floats over none.
bool imprint_on_layer(canvas* doc);
void imprint_and_move(canvas* doc, bool masked);
void show_dropped_selection(canvas* doc); // after a drop has written its coverage into the selection

// --- Moving

void move_floater(cruiser* item, int16_t dh, int16_t dv); // and shows it
// The selected ones, with a record in the script; as a step of undo, or as part of the newest one.
void move_selected_floaters(canvas* doc, int16_t dh, int16_t dv, bool own_step);
void rec_float_delta_move(int16_t dx, int16_t dy);

// Leaves copies selected in their places, as a step of undo and with a record. False when there are none.
bool duplicate_selected_floaters(canvas* doc);

void add_undo_trans(cruiser* item, int16_t dx, int16_t dy); // that move_floater has moved it
