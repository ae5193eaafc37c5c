// The screens, for placing windows.
#pragma once

#include "Platform/Basics/Types.h"

class Monitors {
public:
    static Monitors& instance();

    // The screen with most of the current document's window, or the first one.
    const Rect& getActive() const;
};
