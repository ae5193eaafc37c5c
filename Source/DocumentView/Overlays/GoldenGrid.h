// The golden-ratio grid of a document: a golden rectangle cut into ever smaller squares, and the spiral through them.
#pragma once

#include "Source/DocumentView/Overlays/Grids.h"

#include <vector>

struct canvas;

void toggle_enable_golden_grid(); // of the front document
void AddGoldenGrid(const canvas& doc, std::vector<GridLine>& lines);
void update_golden_grid_controls(bool deselect_preset);
