// Parts of the dab building that its two files share.
#pragma once

#include "Platform/Basics/Types.h"
#include "RIPLib/Source/BrushEngine/BrushDefinitionRecord.h"

// Squeezes the matrices of the dabs to an angle in 16.16 radians.
void set_dab_angle(Fixed angle);

inline bool uses_water_profile(const BrushDefinitionRecord& brush) {
    return brush.is_digital_wet_brush() && brush.pen_type != PenMethod::DigitalWetRemoveDensity;
}
