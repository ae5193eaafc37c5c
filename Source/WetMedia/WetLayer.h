// What layers of watercolour and of liquid ink have in common: their visible pixels are made from other planes.
#pragma once

#include "Source/Document/Picture.h"

#include <span>

struct session_channel;
struct token_header;
struct undo_stack_entry;

struct wet_plane_plan {
    picture_database picture::*plane;
    uint32_t background;
    tile_data_type type;
};

// Gives a new layer its planes over a rectangle of the document, or over all of it. False, after a message, when memory
// runs out.
bool set_up_wet_layer(layer& item, canvas* doc, const Rect* r, std::span<const wet_plane_plan>);

// Adds a layer to the active document and makes it current, as a step of its own that is recorded as `token`. It goes
// on top, or with `floating` above the current one. `name` is a message with a place for its number.
void add_wet_layer(layer* (*make)(canvas*, const Rect*), int16_t kind, int16_t token, int16_t name, bool first,
                   bool floating);
// Handles that token; `add` makes the layer again.
bool handle_new_wet_layer(int16_t token, void (*add)(bool first, bool floating), int16_t mode, session_channel* channel,
                          token_header* header, char** cursor, bool alternate);

// Puts an image layer in its place, with undo records; false when nothing has changed.
bool commit_wet_layer(layer* item);

// The step that painted them last, also below those since which they dry; or null.
undo_stack_entry* step_of_wet_pixels(const layer* item);
// Saves a rectangle of all planes into that step, and for Redo.
void save_wet_pixels(layer* item, const Rect& r);
