// Dab types, stroke types and tips, and the chance that brushes leave to themselves.
#pragma once

#include "Platform/Basics/Types.h"

// Draws a new seed for the brushes; a recording keeps it, and playback sets it, so that strokes replay as they were.
int32_t get_new_brush_seed();
void set_new_brush_seed(int32_t seed);
