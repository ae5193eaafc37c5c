// The current gradient.
#pragma once

#include "Platform/Basics/Types.h"

extern uint32_t* sample_ramp; // 4097 pixels from its start to its end
void test_update_ramp();      // to be called before reading it
void update_global_ramp();    // the colours have changed, and with them the gradient made from them
void ramp_scan(uint32_t* out, int x, int y, int count); // a row of it, as it was last spanned
