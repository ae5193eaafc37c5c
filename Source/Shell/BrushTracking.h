// How brushes respond to this user's hand; all 16.16. After a change of the pressure settings the spooler's table has
// to be built anew.
#pragma once

#include "Platform/Basics/Types.h"

extern Fixed vscale; // the speed, in pixels a tick, that counts as full
extern Fixed vpower;
extern Fixed pscale; // the part of the device's pressure that counts as full
extern Fixed ppower;

struct BrushTracking {
    Fixed velocity_scale, velocity_power, pressure_scale, pressure_power;
    bool operator==(const BrushTracking&) const = default;
};
BrushTracking read_brushtracking_settings();
void use_brush_tracking(const BrushTracking& settings);
void write_brushtracking_settings(const BrushTracking& settings); // and keeps them; recorded
void rec_brush_tracking(); // how speed counts: that of the pen is reckoned anew when a stroke is played
void get_BTST_resource();  // as they were kept
