// The current gradient, and filling with it.
#pragma once

#include "Source/ContentLibraries/GradientRecord.h"

#include <string>

struct picture;

extern std::optional<ramp_record> global_ramp;
extern std::string global_ramp_name;
// How it is laid on; scripts can set these apart from the record's own.
extern int16_t ramp_type_index;
extern Fixed ramp_angle, ramp_spirality;

// Takes a gradient of the current library with its type and angle, as the user does it: it becomes the fill, and is
// recorded. Nothing changes when there is none.
void set_ramp(const std::string& name);
// Without a gradient, or with the two-point one: a fresh two-point gradient.
void init_global_ramp();
ramp_record& current_ramp(); // which is that one when there was none
void update_global_ramp();   // the colours have changed, and with them the gradient made from them
// For old scripts' fills: the two-point gradient, linear and in plain order; and its angle.
void use_plain_gradient();
void set_gradient_angle(Fixed angle);
int16_t get_global_ramp_type();
int16_t get_global_ramp_grad_order();

// --- Its table of colours

extern uint32_t* sample_ramp; // see ramp_table
void test_update_ramp();      // to be called before reading it
extern bool ramp_changed;     // the table is to be made anew

// --- Filling: one of the first three spans the gradient over a region, then ramp_scan gives its rows. Places are those
// of the picture that is filled.

void rectextents(const Rect& area, Point centre);
// The set bits within the area; row y begins at byte y * row_bytes, with the highest bit.
void bitsetextents(const Rect& area, Point centre, const uint8_t* bits, int row_bytes);
// What the current document has selected within the area.
void frisketextents(const Rect& area, Point centre, picture& target);
void ramp_scan(uint32_t* out, int x, int y, int count);

// The direction of a vector as a fraction of a turn, clockwise on the screen from the right.
uint16_t frac_atan2(int y, int x);
uint16_t turn_fraction(Fixed angle);
// The root rounded down, or up to two more; for values below 2^30.
int16_t isqrt(int32_t value);
