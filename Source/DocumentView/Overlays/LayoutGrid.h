#pragma once

void update_layout_grid_controls(bool deselect_preset);
