// Measuring, moving and turning shapes round. Places are 16.16 in the picture; bounds are left, top, right, bottom.
#pragma once

#include "Source/Document/Outlines/Flattening.h"

// The pixels that bounds touch; nothing for empty ones.
Rect pixel_rect(const Fixed* bounds);
// Of all points and wings, without the stroke.
void shape_wing_rect(shape* item, Fixed* bounds);
void bezier_bounds(const bezier& curve, Fixed* bounds);

// Moves the points of a shape and its children, and its bounds.
void translate_shape(shape* item, const Fixed* offset);
using point_function = std::function<fixed_pair(fixed_pair)>;
// Maps every point and wing of a shape and its children. Bounds stay.
void map_shape(shape* item, const point_function& map);
// The same for a shape or a group, with records in the open step of undo, and new bounds.
void transform_shape(cruiser* item, const point_function& map);

// As seen on the screen.
inline constexpr int16_t kPathAnticlockwise = 0;
inline constexpr int16_t kPathClockwise = 1;
int16_t boundary_orientation(shape* item);
void reverse_boundary(shape* item);
void orient_shape(shape* item, int16_t wanted); // a closed one; children run against their parent

Fixed GetDistance(fixed_pair a, fixed_pair b);
Fixed GetDistanceSegment(fixed_pair a, fixed_pair b, fixed_pair q);
// Pieces no longer than the tolerance count as points.
Fixed GetDistanceBezier(const bezier& curve, fixed_pair q, Fixed tolerance);
Fixed GetDistanceBezier(const shape* item, fixed_pair q, Fixed tolerance); // from its own path
