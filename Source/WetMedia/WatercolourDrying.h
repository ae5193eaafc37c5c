// Water that still flows when the painter goes on: it dries at once, or while something else is done.
#pragma once

#include "Platform/Basics/Types.h"

struct canvas;
struct layer;
struct picture;
struct water_color_layer;

// The layer whose flow belongs to the newest step of undo, or null.
water_color_layer* flowing_layer(const canvas& doc);
bool paint_runs(const canvas& doc); // also what dries while the painter does something else
// The same in the active document, when it may flow on now: not while something else than its strokes waits for Redo,
// which would bring back a part of the water.
water_color_layer* layer_free_to_flow();
// To be called before it does, so that Redo finds the water as it was. False when there is no memory for that.
bool keep_water_for_redo(water_color_layer* wet);
// Before a step opens that isn't a stroke on the same layer: Undo must find its water as the stroke left it.
void let_watercolour_dry(const canvas& doc);
// The same before what leaves the layer alone: nobody waits for it.
void let_watercolour_dry_meanwhile(const canvas& doc);
bool dry_for_a_moment(); // when nothing else is to be done; false when nothing dries
void finish_drying();
bool dries_meanwhile(const layer& item);
// Does what suits a command that opens a step for a picture.
void water_before_step(const canvas& doc, const picture* target, int16_t kind, int16_t command);
