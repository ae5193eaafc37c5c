// The size, opacity and grain of the brush; where a tool paints with a brush of its own, they can be set for that one.
// Values are 16.16.
#pragma once

#include "Platform/Basics/Types.h"

// The size as its slider holds it: the natural logarithm of the radius.
extern Fixed pdw_max_radius_log;

void set_max_radius(Fixed radius, bool substitution);
void set_max_radius_log(Fixed log, bool substitution);
void set_brush_opacity(Fixed opacity, bool substitution);
void set_brush_grain(Fixed grain, bool substitution);

// The user makes the brush larger or smaller, by pixels of the radius: that of the tool in hand. Recorded.
void change_brush_size(float by);

void brush_size_dragged();  // the slider has changed the value
void brush_size_released(); // recorded, and the dabs built
void brush_opacity_released();

void update_size_globals(); // another brush has become current
void show_brush_size();     // in its controls
