// Clicks that play the stored stroke.
#pragma once

#include "Platform/Basics/Types.h"

// With the brush in force; a step of its own in scripts.
void play_stroke_at(const Fixed* point, bool centred);
