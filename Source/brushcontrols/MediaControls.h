// Settings of wells, impasto, airbrushes, liquid ink and oil, and what a mouse stands for.
#pragma once

#include "Platform/Basics/Types.h"

// The pressure and the wheel of a pointer that has none, 16.16 from 0 to 1.0.
extern Fixed global_mouse_pressure;
extern Fixed global_mouse_wheel;
