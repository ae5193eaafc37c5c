// The outline of a shape's stroke, and whether a point lies on the stroke or in the fill.
#pragma once

#include "Source/Document/Outlines/Shape.h"

#include <vector>

// A closed polygon, whose first point is not repeated.
using stroke_ring = std::vector<fixed_pair>;
// An open path gives one ring and a closed one two, which run against each other; children follow their parent.
std::vector<stroke_ring> stroke_outline(shape* item, Fixed flatness = kFixedOne / 4);

bool pt_in_outline(fixed_pair point, shape* item);
bool pt_in_shape(fixed_pair point, shape* item);
bool pt_in_shape_select(fixed_pair point, shape* item); // children outside it count too
