/*
 * Finds which of eight directions a line is closest to and moves its end onto that direction.
 */
#include "Source/DocumentView/Tools/Directions.h"

#include "Source/DocumentView/Tools/PenPoints.h"

#include <numbers>

namespace Tessary::Umbrane::Tools {

double nearest_octant(const Fixed* origin, const Fixed* point) {
    const double angle =
        std::atan2(static_cast<double>(origin[1]) - point[1], static_cast<double>(point[0]) - origin[0]);
    constexpr double kQuarter = std::numbers::pi / 2, kCapture = std::numbers::pi / 6;
    const double straight = std::round(angle / kQuarter) * kQuarter;
    if (std::abs(angle - straight) < kCapture) return straight;
    // This leaves the diagonals 15 degrees to either side: 40 degrees is more than 30 from level
    // and becomes 45.
    return (std::floor(angle / kQuarter) + 0.5) * kQuarter;
}

void snap_fixed_to_angle(const Fixed* origin, Fixed* point, double angle) {
    const double ox = origin[0] / kOne, oy = -origin[1] / kOne, c = std::cos(angle), s = std::sin(angle);
    // The length along the direction is signed, so a point behind the origin stays behind it.
    const double t = (point[0] / kOne - ox) * c + (-point[1] / kOne - oy) * s;
    point[0] = ToFixed(ox + t * c);
    point[1] = -ToFixed(oy + t * s);
}

} // namespace Tessary::Umbrane::Tools
