// What the palette of the colour set shows.
#pragma once

extern bool color_set_locked;
bool colorset_grid_shown();
bool colorset_name_shown();
// 1 shown, 0 hidden, 2 there is none.
int colorset_visibility();
