// The layout grid of a document: it divides the picture, or a part of it, into equal fields.
#pragma once

#include "Source/DocumentView/Overlays/Grids.h"

#include <vector>

struct canvas;

void toggle_enable_layout_grid(); // of the front document
void AddLayoutGrid(const canvas& doc, std::vector<GridLine>& lines);
void update_layout_grid_controls(bool deselect_preset);

// Puts lines that were reckoned around (0, 0) at a grid's relative place in the picture, and turns them.
void PlaceLines(const canvas& doc, double x, double y, double angle, std::span<GridLine> lines);
// An angle as grids keep it, from 0 to a full turn; 0 for what is no number.
double grid_angle(double radians);
