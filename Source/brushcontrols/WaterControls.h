// Wet paint: drying it, and the wind that drives it.
#pragma once

void rec_dry(); // records the command that dries it

void rec_wind_direction_change();
