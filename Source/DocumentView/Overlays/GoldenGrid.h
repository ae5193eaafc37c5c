// The grid of the golden section, for compositions.
#pragma once

void update_golden_grid_controls(bool deselect_preset);
