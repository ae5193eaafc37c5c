// The controls of the composition grids and of the perspective grid.
#pragma once

void update_golden_grid_controls(bool deselect_preset);
void update_layout_grid_controls(bool deselect_preset);
void init_perspective_grid_palette();
