#pragma once

#include "Platform/Basics/Types.h"
#include "Source/Core/Queue.h"

struct picture;

// Renders selection paths into a picture's selection; what they cover comes back.
void render_frisket_queue(picture* p, queue* paths, Rect* rendered);
