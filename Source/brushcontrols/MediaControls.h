// Settings of wells, impasto, airbrushes and liquid ink that are more than a number or a switch, and what a mouse
// stands for.
#pragma once

#include "Platform/Basics/Types.h"

// The pressure and the wheel of a pointer that has none, 16.16 from 0 to 1.0.
extern Fixed global_mouse_pressure;
extern Fixed global_mouse_wheel;

// How far a stroke goes before its paint runs out, as a logarithm; the last value stands for "never".
extern Fixed global_resat_taper;
inline constexpr Fixed kNeverRunsOut = 10 * kFixedOne;
void set_resat_taper(Fixed taper);

extern Fixed global_min_spread; // of airbrushes; no brush keeps it
void set_min_spread(Fixed spread);

// Pop-ups, from 0: colour, depth or both; how depth is painted; the kind of liquid ink.
void draw_to_changeproc(int16_t choice);
int16_t draw_to_valueproc();
bool brush_can_lay_depth();        // wet and watery paint and liquid ink can't
void impasto_drawto_popup_check(); // such a brush goes back to colour alone
void depth_method_changeproc(int16_t choice);
void set_liquid_ink_type(int16_t choice);

void update_media_globals(); // another brush has become current
void show_media_settings();  // in their controls
