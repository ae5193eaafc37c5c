// An open movie: a file of frames, one of which a document shows.
#pragma once

#include "Platform/Basics/Types.h"

struct picture;

struct multiframe_file {
    picture* sheets[4] = {}; // onion skins, the frames beside the current one
    int16_t sheet_count = 2; // frames shown together, the document's included
};

// Whether the current document is a frame of an open movie, and whether new frames start empty.
bool doing_frame_stack();
bool frames_start_empty();
