// What kind of brush the current one is: its dabs, its strokes, where its colour comes from, its tip. And the chance
// that brushes leave to themselves.
#pragma once

#include "Platform/Basics/Types.h"

// Each is recorded. A dab type that can't be built leaves the one before.
void set_dab_type(int16_t type);
void set_stroke_type(int16_t type);
void set_brush_source(int16_t source);
void set_brush_tip(int32_t profile);     // of oils too
void set_brush_oil_tip(int32_t profile); // of oils alone

// By the painter. What would leave no paint as he has it changes along, and is recorded, too.
void choose_dab_type(int16_t type);
void choose_brush_source(int16_t source);
void opacity_chosen(); // which then stays, whatever kind comes next

void show_brush_types(); // in their controls
void show_brush_tips();
void dim_type_controls(); // and the items of their menus

// To be called when a brush has become current, and after changes of its settings, the colour or what it paints from.
void rendered_brush_update(); // also chooses the engine of its dab type
void set_up_new_brushes();

// Draws a new seed for the brushes; a recording keeps it, and playback sets it, so that strokes replay as they were.
int32_t get_new_brush_seed();
void set_new_brush_seed(int32_t seed);
