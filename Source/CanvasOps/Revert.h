#pragma once

#include "Source/Document/Picture.h"

struct FSSpec;

// Empties the active document so that a file can be read into it again.
canvas* revert_picture(int16_t height, int16_t width, const FSSpec* file, bool force);
