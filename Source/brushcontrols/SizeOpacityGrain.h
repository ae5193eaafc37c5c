// The size, opacity and grain of the brush; where a tool paints with a brush of its own, they can be set for that one.
// Values are 16.16.
#pragma once

#include "Platform/Basics/Types.h"
#include "Source/Framework/DataSource.h"

// The size as its slider holds it: the natural logarithm of the radius.
extern Fixed pdw_max_radius_log;
// The three as the controls of a tool's own brush hold them.
extern Tessary::Umbrane::Framework::DataSource<Fixed> subst_max_radius_log, subst_opacity;
extern Fixed subst_grain;
// Controls that are made while this is set are for that brush, and run their functions with these modifiers.
extern bool subst_controls_on;
inline constexpr int16_t kSubstitutionControl = 1;
// The text that says what opacity does to methods that push paint.
inline constexpr int16_t kSmudgesAtZero = 401;

void set_max_radius(Fixed radius, bool substitution);
void set_max_radius_log(Fixed log, bool substitution);
void set_brush_opacity(Fixed opacity, bool substitution);
void set_brush_grain(Fixed grain, bool substitution);
// When a script that is played larger or smaller ends, the brush has this radius, unless it was changed once more.
void put_back_radius_after_playing(Fixed recorded);

// The user makes the brush larger or smaller, by pixels of the radius: that of the tool in hand. Recorded.
void change_brush_size(float by);

void brush_size_dragged();  // the slider has changed the value
void brush_size_released(); // recorded, and the dabs built
void brush_opacity_dragged();
void brush_opacity_released();
void brush_grain_dragged();
void brush_grain_released();

void update_size_globals();         // another brush has become current
void update_substitution_globals(); // a tool has brought its own
void show_brush_size();             // in its controls
