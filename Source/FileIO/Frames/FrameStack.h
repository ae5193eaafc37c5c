// An open movie: a file of frames, one of which a document shows.
#pragma once

#include "Platform/Basics/Types.h"

#include <string>

struct picture;

struct multiframe_file {
    std::string name; // UTF-8
    int32_t current = 0;
    int32_t count = 0;
    picture* sheets[4] = {}; // onion skins, the frames beside the current one
    int16_t sheet_count = 2; // frames shown together, the document's included
};
