// The outline of the brush at the pointer.
#pragma once

#include "Source/DocumentView/DocEvent.h"

#include <memory>

class CBrushGhost {
public:
    virtual ~CBrushGhost() = default;

    // Moves it there, or with eraseOnly takes it away; false when there is none to show.
    virtual bool draw(WinPoint local, bool eraseOnly) = 0;
    virtual void erase() = 0;
    virtual void invalidate() = 0; // the brush or its size on the screen changed
    virtual bool isGhostVisible() const = 0;
    // How the pen is held; wheel only counts for airbrushes.
    virtual void setBrushMetrics(float tilt, float bearing, float rotation, float wheel) {}
    virtual void suspend() {}
    virtual void resume() {}
    virtual bool isSuspended() const { return false; }
};

// The engine draws the real outline of bristles into the one of the current document; all 0 ends that.
void SetDeformableGhost(int, int, int, Point* outline, int, int);

std::unique_ptr<CBrushGhost> MakeBrushGhost(UmbrEditArea& area, bool enhanced);
std::unique_ptr<CBrushGhost> MakeEnhancedBrushGhost(UmbrEditArea& area);

// Of the brush in force, in pixels of the screen: its radius (16.16), and the sides of the square that its dab takes.
Fixed brush_size_on_screen(const UmbrEditArea& area);
int dab_size_on_screen(const UmbrEditArea& area);
