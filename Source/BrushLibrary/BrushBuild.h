// When the dabs of a changed brush are built, and changing its size by a drag.
#pragma once

#include "Source/DocumentView/DocEvent.h"

// After a change: builds now when that is quick, or lets the user do it. 0, or why it could not be built.
int16_t standard_build_test();
// The same before a stroke. It takes the settings with the few decimals of brush files, so that the brush paints the
// same once it is saved: the last digits would send bending hairs other ways.
int16_t prepare_brush();
// Follows the pointer from a press until it is let go; the drag's length becomes the brush's radius.
void brush_size_change(const DocEvent& e);

bool pdef_modified();           // the brush must be built anew
bool can_quickly_build();       // within a moment
bool build_btn_proc();          // the user wants it built; true when it still isn't
void toggle_auto_build_brush(); // builds that take longer are done at once too; kept
