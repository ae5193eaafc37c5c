// The controls of the perspective grid.
#pragma once

void init_perspective_grid_palette();
