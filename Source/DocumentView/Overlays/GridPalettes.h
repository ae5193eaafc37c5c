// The controls of the grids.
#pragma once

void init_perspective_grid_palette();
void list_grid_presets(); // of all three, after the presets file has changed
