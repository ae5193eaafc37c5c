// Ways between the points of a stroke.
#pragma once

#include "Platform/Basics/Rounding.h"
#include "RIPLib/Source/BrushEngine/BrushState.h"

#include <algorithm>

namespace Tessary::Umbrane::Tools {

inline constexpr double kOne = kFixedOne;
inline Fixed ToFixed(double value) { return Truncate(value * kOne + 0.5); }

struct Offset {
    double x, y;
    Offset(const BrushSavePnt& from, const BrushSavePnt& to) : x((to.x - from.x) / kOne), y((to.y - from.y) / kOne) {}
    double Length() const { return std::hypot(x, y); }
};

// Turns go the shorter way round. On the way between two that the pen has told, none is 0, which says that it can't
// tell.
inline Fixed BetweenTurns(Fixed from, Fixed to, double share) {
    constexpr Fixed kHalf = kFixedOne / 2;
    const Fixed near = to - from > kHalf ? to - kFixedOne : from - to > kHalf ? to + kFixedOne : to;
    return std::max(ToFixed((from + share * (near - from)) / kOne) & 0xFFFF, std::min({from, to, 1}));
}

} // namespace Tessary::Umbrane::Tools
