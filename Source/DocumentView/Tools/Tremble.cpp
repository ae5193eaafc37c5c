/*
 * Tells which points of a pen add nothing to a stroke, by comparing the way travelled since the
 * pen came to a spot with the distance from it. Begin has to set the spot before Holds is first
 * asked.
 */
#include "Source/DocumentView/Tools/Tremble.h"

#include "Source/DocumentView/Tools/PenPoints.h"

namespace Tessary::Umbrane::Tools {

void Tremble::Begin(const BrushSavePnt& p) {
    spot = last = p;
    way = 0;
}

bool Tremble::Holds(const BrushSavePnt& p) {
    constexpr double kSpot = 1.5, kLost = 1; // pixels of the window
    constexpr double kHarder = 1.05;
    way += Offset(last, p).Length();
    const double away = Offset(spot, p).Length();
    last = p;
    if (away > kSpot) {
        Begin(p);
        return false;
    }
    if (p.pressure > kHarder * spot.pressure) {
        spot.pressure = p.pressure;
        return false;
    }
    // Going 0.8 out and back makes a way of 1.6 at a distance of 0, so the point is held; going
    // 1.4 straight on loses nothing and passes.
    return way - away > kLost;
}

} // namespace Tessary::Umbrane::Tools
