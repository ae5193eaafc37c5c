// Clicks that play the stored stroke.
#pragma once

#include "Platform/Basics/Types.h"

void rec_a_stroke_playback(const Fixed* point, bool centred);
