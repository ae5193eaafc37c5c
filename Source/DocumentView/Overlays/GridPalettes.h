// The controls of the grids.
#pragma once

void init_perspective_grid_palette();
void PB_update_grid_controls(); // the perspective grid has changed
void list_grid_presets();       // of all three, after the presets file has changed
