// The swatches of the colour set on their card, and what changes their layout.
#pragma once

#include "Source/Colour/ColourSet.h"

extern int16_t g_nSwatchRowScroll; // the first row in sight
void ShowEntry(int16_t index);     // selects a swatch and scrolls to it

bool colorset_grid_shown();
bool colorset_name_shown();
void colorset_set_swatch_size(int16_t width, int16_t height);

// Dialogs.
void customize_swatch_size();
void find_color();

// Of the set's own window: 1 shown, 0 hidden, 2 there is none.
int colorset_visibility();
