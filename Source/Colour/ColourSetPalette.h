// The swatches of the colour set on their card, and what changes their layout.
#pragma once

#include "Source/Colour/ColourSet.h"

extern int16_t g_nSwatchRowScroll;   // the first row in sight
void ShowEntry(int16_t index);       // selects a swatch and scrolls to it
void mark_color_in_hand();           // if the set has it
void fit_card_to_swatches(int room); // by which their card may grow
// A click on a swatch: its colour becomes the edited one, or with `store` it takes the brush's.
void use_swatch(int index, bool store);

bool colorset_grid_shown();
bool colorset_name_shown();
void colorset_set_swatch_size(int16_t width, int16_t height);
int shown_swatch_size(); // its place in the menu, whose last item is for all others

// Dialogs.
void customize_swatch_size();
void find_color();
