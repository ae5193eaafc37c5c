// Level, upright and halfway between: where lines go while Shift is held.
#pragma once

#include "Platform/Basics/Types.h"

namespace Tessary::Umbrane::Tools {

// The nearest of eight directions: level and upright ones reach 30 degrees to either side. Points are 16.16; y points
// down, and angles turn upwards.
double nearest_octant(const Fixed* origin, const Fixed* point);
// Onto the line through the origin.
void snap_fixed_to_angle(const Fixed* origin, Fixed* point, double angle);

} // namespace Tessary::Umbrane::Tools
