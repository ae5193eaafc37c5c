// The brush creator's side of its drawing area: it sees that area's events before the document does.
#pragma once

#include "Platform/Events/EventQueue.h"

#include <memory>

class UmbrEditArea;

class BLEventHandler {
public:
    virtual ~BLEventHandler() = default;

    virtual void activate_event(bool active, bool all) = 0;
    virtual void update_event(RgnHandle visible) = 0;
    // These two answer true when they took the event; places are local to the window.
    virtual bool mouse_down_event(const EventRecord& event) = 0;
    virtual bool track_cursor(const EventRecord& event) = 0;
    virtual void mouse_up_event(const EventRecord& event) = 0;
    virtual void resize(int dw, int dh) = 0;
    virtual Rect getViewRect() const = 0;
    virtual void applyForeBackColor() = 0;
    virtual void ShowToolTip(Point local) = 0;
    virtual int16_t getSaveTool() const = 0; // the tool to go back to; 0: none
    virtual void clearScratchPad() = 0;
    virtual void activate_brush_lab_ui() = 0;
    virtual void deactivate_brush_lab_ui() = 0;
};

// With keepLayout it remembers how the user has arranged its palettes.
std::unique_ptr<BLEventHandler> MakeBLEventHandler(UmbrEditArea& area, bool keepLayout);
