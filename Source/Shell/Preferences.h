// The general preferences that many parts of the program read.
#pragma once

#include "Platform/Basics/Types.h"

struct prefs_record {
    static constexpr uint8_t kAreaAveraging = 0x08;

    uint8_t flags = 5;
    uint16_t units = 1; // of document dimensions
    float tracing_paper_opacity = 0.5f;
    bool color_management = false; // documents are shown through the display's profile
};

extern prefs_record prefs;
