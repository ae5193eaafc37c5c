// Wet paint: drying it, and the wind that drives it.
#pragma once

#include "Platform/Basics/Types.h"

void rec_dry(); // records the command that dries it
void dry_wet_paint();
void diffuse_wet_paint(); // lets it spread as the brush says

// Dries a picture's wet paint for good. With `ask` the user is asked first; false when he declines.
struct picture;
bool dry_digital_wet_dialog(picture* target, bool& ask);

void rec_wind_direction_change();

// The dial that shows and sets where the wind blows, and its direction in degrees.
struct EventRecord;
struct masked_24_bit_object;
void wind_direction_calc(masked_24_bit_object* dial);
bool wind_direction_hit(masked_24_bit_object* dial, const EventRecord& event);
void wind_direction_update_proc(bool live);

extern Fixed global_wet_fringe; // how much darker wet paint is at its edge
