// How palettes are shown: in windows or docked.
#pragma once

class PaletteModeVisibilityHandler {
public:
    static PaletteModeVisibilityHandler& instance();
    bool isVisible() const; // in the current mode
};
