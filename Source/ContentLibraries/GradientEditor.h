// Changing the current gradient point by point. The library keeps the change once it is saved.
#pragma once

#include "Source/ContentLibraries/GradientRecord.h"

void edit_gradation();
void save_gradient(); // in the library, after asking for a name
// The user has picked a colour: the point that is selected in the open editor takes it.
void ramp_editor_update();

// A gradient as points that the editor can work on. One with too many colours for that becomes the way from the
// background to the current colour.
void convert_to_points(ramp_record& ramp);
