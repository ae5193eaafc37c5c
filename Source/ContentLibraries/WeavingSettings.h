// What the user sets for the current weave beside its draft: the look and size of its threads, and its colours.
#pragma once

#include "Platform/Basics/Types.h"

// What the sliders hold: the distance between threads in pixels, and the share of it that a thread takes.
enum class FiberSlider { HScale, VScale, HThickness, VThickness };
Fixed& fiber_value(FiberSlider slider);
// The threads follow a slider's value; when it has been let go, that is recorded.
void fiber_changeproc(FiberSlider slider);
void fiber_respond_proc(FiberSlider slider, Fixed value);
void set_fiber(FiberSlider slider, Fixed value); // what the user does: in the steps that a script's text can tell
void fiber_type_changeproc(bool shaded);

// The sliders take their values from the current weave, and all its controls show it.
void setup_fiber_scale_sliders();
// Marks it as changed and shows that.
void weaving_was_changed(bool dragging = false);

// Its colours as a new colour set, each named by its symbol; and those of the colour set back into it.
void get_weaving_color_set();
void put_weaving_color_set();
