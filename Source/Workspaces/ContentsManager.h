// Where the program's and the user's content lies.
#pragma once

#include "Platform/Basics/Types.h"

class ContentsManager {
public:
    // The user's settings, an open resource file; -1 when there is none.
    static int16_t GetUmbraneSettings();
};
