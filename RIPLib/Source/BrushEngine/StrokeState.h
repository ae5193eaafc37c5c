// State of the running stroke that its several kinds of brushes share.
#pragma once

#include "Platform/Basics/Types.h"

#include <array>

// Sets what stays the same in the brush state for a whole stroke: masks, depth drawing, paper, clone flags.
void set_stroke_state();

// Maps directions on the picture into the dab's own space: of the brush, or of the last pen when it has several angles.
extern std::array<Fixed, 4> backwards;
// How far apart dabs lie in a direction: per pixel of radius, and then in pixels.
Fixed dab_step(Fixed ux, Fixed uy);
Fixed dab_spacing(Fixed radius, Fixed step);

extern float stroke_resat; // the stroke's resaturation, as far as it has run out

// What a computed brush paints in this stroke.
extern bool cbrush_do_color;
extern bool cbrush_do_depth;
