// Colours that vary along a stroke, and colour from the clone source.
#pragma once

#include "Platform/Basics/Types.h"

void set_color_variability_type(int16_t type); // a ColorVariability; recorded
void show_color_variability_type();            // the three sliders take its names

void set_clone_sample(bool on); // the brush takes its colour from the clone source
void toggle_use_clone_color();  // by the user: recorded
void tell_color_source();       // whose colours the brush takes now
// Dims the chosen colours, which have no use while a brush clones.
void show_colors_cloned(bool cloned);
