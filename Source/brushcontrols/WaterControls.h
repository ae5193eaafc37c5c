// Controls of wet paint.
#pragma once

void rec_dry(); // records the command that dries it

void rec_wind_direction_change();
