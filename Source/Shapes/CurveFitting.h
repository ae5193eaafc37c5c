// Fitting few curves to the many points of a freehand stroke.
#pragma once

#include "Source/Core/PlaneVectors.h"
#include "Source/Document/Outlines/Shape.h"

#include <functional>
#include <vector>

struct curve_place {
    vector2 at, tangent; // of length 1
};
// How long the wings are of the curve between two places that takes a third as its middle, and by how much it misses
// that. Below 0 they point the other way.
struct curve_wings {
    double out, in, miss;
};
curve_wings wings_through(const curve_place& start, const curve_place& middle, const curve_place& end);

// How far the farthest of some points lies from the curve.
double farthest_from_curve(const plane_curve& curve, int count, const std::function<vector2(int)>& point);

void remove_coincident_points(std::vector<fixed_pair>& points); // and those in line with their neighbours
// A new path without a name, linked nowhere, which is closed when the stroke ends within `reach` of its start. It
// misses the stroke by half of that at most. Null when the stroke is too short for one.
std::unique_ptr<shape> points2shape(std::vector<fixed_pair> points, Fixed reach);
inline bool within(fixed_pair a, fixed_pair b, Fixed reach) {
    return std::abs(int64_t{a[0]} - b[0]) < reach && std::abs(int64_t{a[1]} - b[1]) < reach;
}
