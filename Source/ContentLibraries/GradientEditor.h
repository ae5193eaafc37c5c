// Changing the current gradient point by point. The change is not kept in the library.
#pragma once

#include "Source/ContentLibraries/GradientRecord.h"

void edit_gradation();
// The user has picked a colour: the point that is selected in the open editor takes it.
void ramp_editor_update();

// A gradient as points that the editor can work on. One with too many colours for that becomes the way from the
// background to the current colour.
void convert_to_points(ramp_record& ramp);
