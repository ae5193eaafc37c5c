// Pictures from other files as layers.
#pragma once

#include "Platform/Basics/Types.h"

struct canvas;

// Asks for size and place, and makes a reference layer of a document without a window. False, with that document gone,
// when the user gave up. path: where it came from, for the recorded command.
bool place_image_reference(canvas* source, const unsigned char* path);
