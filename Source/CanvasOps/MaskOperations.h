// Generating, inverting, clearing and feathering the selected mask of the current document, or its selection.
#pragma once

#include "Platform/Basics/Types.h"

void do_generate_mask(bool playback); // into a new channel unless a mask is selected
void invert_the_mask();
void clear_the_mask();
void feather_mask(bool no_dialog, bool selection);
