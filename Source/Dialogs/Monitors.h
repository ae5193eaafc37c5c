// The screens, for placing windows.
#pragma once

#include "Platform/Drawing/Regions.h"

#include <vector>

extern Rect dragLimitRect; // where windows may be dragged

class Monitors {
public:
    static Monitors& instance(); // also while a dialog keeps the rest of the program from following a new size

    // Reads the screens again: at the start and when they change.
    void recalculate();

    const Rect& getRect(int i) const { return rects[static_cast<size_t>(i)]; }
    const Rect& getMain(bool region) const { return region ? main_region : rects.front(); }
    // The screen with most of the current document's window, or the first one.
    const Rect& getActive() const;
    // The screen with most of a rectangle, or the first one.
    const Rect& findBestMonitor(const Rect& r) const;
    // Moves a rectangle into its screen; true when it moved.
    bool fitRectToScreen(Rect& r) const;
    // Moves a rectangle that cannot be seen, as a whole or at all, onto the desktop; true when it moved.
    bool ensureVisible(Rect& r, bool whole) const;

private:
    Monitors() { recalculate(); }

    std::vector<Rect> rects;
    Rect main_region;
    Region desktop; // when they were read
};
