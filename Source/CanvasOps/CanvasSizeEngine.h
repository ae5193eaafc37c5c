// Changing the size of a document around its picture.
#pragma once

#include "Platform/Basics/Types.h"

class UmbrEditArea;
struct picture;

// After a picture has grown by these amounts at the left and top, moves what has places in it.
void canvas_size_picture_translate(UmbrEditArea& area, picture* p, int16_t left, int16_t top, bool whole_canvas,
                                   bool keep_layers);
