// Dab types, stroke types and tips, and the chance that brushes leave to themselves.
#pragma once

#include "Platform/Basics/Types.h"

// Draws a new seed for the brushes; a recording keeps it, and playback sets it, so that strokes replay as they were.
int32_t get_new_brush_seed();
void set_new_brush_seed(int32_t seed);

// To be called when a brush has become current, and after changes of its settings, the colour or what it paints from.
void rendered_brush_update(); // also chooses the engine of its dab type
void set_up_new_brushes();
