// How palettes are shown: in windows or docked.
#pragma once

class PaletteModeVisibilityHandler {
public:
    static PaletteModeVisibilityHandler& instance();
    bool isVisible() const; // in the current mode
};

// The mode of automatic painting, in which a click gives the document a source.
bool palette_mode_wants_source();
