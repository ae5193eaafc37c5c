// What waits for drawing in each window, and who draws it.
#include "Platform/Basics/Time.h"
#include "Platform/Windows/WindowInternals.h"

OSStatus InvalWindowRect(WindowRef window, const Rect* local) {
    Region region(*local);
    return InvalWindowRgn(window, &region);
}

// The region is in the port's own coordinates and is cut to the port's bounds. A hidden window
// collects nothing here; SetShown asks for its whole port when it appears, unless it was drawn
// beforehand.
OSStatus InvalWindowRgn(WindowRef window, RgnHandle local) {
    if (!IsValidWindowPtr(window)) return errInvalidWindowPtr;
    Rect bounds;
    GetPortBounds(window->port, &bounds);
    const Region added = *local & Region(bounds);
    if (!window->visible || added.empty()) return noErr;
    window->update = window->update | added;
    // Each line and letter that is drawn is cut to them: of very many, the whole is the quicker.
    constexpr size_t kMostRects = 64;
    if (window->update.rects().size() > kMostRects) window->update = Region(window->update.bounds());
    // A negative time means the program has not been told of this change, so ServeUpdate reports
    // the window without waiting.
    window->updateTold = -1;
    return noErr;
}

OSStatus ValidWindowRect(WindowRef window, const Rect* local) {
    Region region(*local);
    return ValidWindowRgn(window, &region);
}

OSStatus ValidWindowRgn(WindowRef window, RgnHandle local) {
    if (!IsValidWindowPtr(window)) return errInvalidWindowPtr;
    window->update = window->update - *local;
    return noErr;
}

bool IsWindowUpdatePending(WindowRef window) { return IsValidWindowPtr(window) && !window->update.empty(); }

// The old region is cleared first because InvalWindowRgn only adds. Going through it also drops
// what has moved out of the port.
void OffsetWindowUpdate(WindowRef window, int16_t dh, int16_t dv) {
    Region moved = window->update;
    moved.offset(dh, dv);
    window->update.clear();
    InvalWindowRgn(window, &moved);
}

// Drawing is limited to the waiting region, which is then emptied, so anything invalidated while
// drawing waits for the next update. A second call before EndUpdate does nothing, since the
// emptied region would leave nothing visible.
void BeginUpdate(WindowRef window) {
    if (!IsValidWindowPtr(window) || window->updating) return;
    window->updating = true;
    window->port->visible = window->port->visible & window->update;
    window->update.clear();
}

void EndUpdate(WindowRef window) {
    if (!IsValidWindowPtr(window) || !window->updating) return;
    window->updating = false;
    ResetVisibleRegion(*window);
}

OSStatus ScrollWindowRect(WindowRef window, const Rect* local, int16_t dh, int16_t dv, uint32_t options,
                          RgnHandle exposed) {
    if (!IsValidWindowPtr(window)) return errInvalidWindowPtr;
    const PortGuard guard(window->port);
    Region uncovered;
    ScrollRect(local, dh, dv, &uncovered);
    if (options & kScrollWindowInvalidate) InvalWindowRgn(window, &uncovered);
    if (exposed) *exposed = uncovered;
    return noErr;
}

// Handlers may dispose of windows during the walk, so it goes over a copied list and checks each
// pointer again. It returns a window the program must draw itself, or null.
WindowRef ServeUpdate(bool again) {
    constexpr double kRepeatSeconds = 0.1;
    for (const WindowRef window : AllWindows()) {
        if (!IsValidWindowPtr(window) || !window->Shown() || window->update.empty() || window->updating) continue;
        const OwnedEvent event = MakeEvent(kEventClassWindow, kEventWindowUpdate);
        event->window = window;
        SetParameter(event.get(), kEventParamDirectObject, typeWindowRef, window);
        if (DispatchEvent(event.get())) continue;
        // The program is told once for each change, and again only after a while, when it put the drawing off.
        if (!IsWindowUpdatePending(window)) continue;
        const double now = SecondsSinceStart();
        // Told at 5.00 seconds, a window is passed over at 5.05 and reported again at 5.20, unless
        // the caller sets again.
        if (!again && window->updateTold >= 0 && now - window->updateTold < kRepeatSeconds) continue;
        window->updateTold = now;
        return window;
    }
    return nullptr;
}
