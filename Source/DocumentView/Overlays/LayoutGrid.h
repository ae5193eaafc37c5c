// The layout grid, which divides a picture evenly.
#pragma once

void update_layout_grid_controls(bool deselect_preset);
