// A pen's tip is never quite still. While it may only be tapping, the pointer rests where the tip came down; strokes
// read where it really is.
#pragma once

#include "Platform/Host/Host.h"

// Of a pen's mouse events: as typeHIPoint, with fractions of a pixel.
inline constexpr OSType kEventParamPenPlace = 'penp';
inline constexpr int kPenSlip = 12; // pixels, in a tap or between two: more than a millimetre of a usual tablet

class PenTap {
public:
    struct Place {
        double x, y;
    };
    // Where the pointer is for all that is clicked or dragged.
    Place Follow(const HostInput& input, bool begins);

private:
    struct Press {
        Place at;
        double time;
    };
    std::optional<Press> press_; // while the tip has neither slipped too far nor rested too long
};
