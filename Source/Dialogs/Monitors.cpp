/*
 * Keeps the rectangles of the screens and moves other rectangles into view. instance() compares
 * the stored desktop region with the current one and reads the screens again when they differ. A
 * reference from getActive or findBestMonitor points into `rects`, so it should not be kept across
 * a later call of instance().
 */
#include "Source/Dialogs/Monitors.h"

#include "Platform/Drawing/QuickDraw.h"
#include "Source/Dialogs/DialogHooks.h"

namespace {

int64_t Area(const Region& region) {
    int64_t area = 0;
    for (const Rect& r : region.rects())
        area += int64_t{r.right - r.left} * (r.bottom - r.top);
    return area;
}

// How far an extent has to move to lie in another one; the far end counts more.
int Into(int near, int far, int least, int most) { return far > most ? most - far : near < least ? least - near : 0; }

void Offset(Rect& r, int dh, int dv) { OffsetRect(&r, static_cast<int16_t>(dh), static_cast<int16_t>(dv)); }

} // namespace

Rect dragLimitRect;

Monitors& Monitors::instance() {
    static Monitors monitors;
    if (monitors.desktop != *GetGrayRgn()) monitors.recalculate();
    return monitors;
}

void Monitors::recalculate() {
    rects.clear();
    for (GDHandle device = GetDeviceList(); device; device = GetNextDevice(device)) {
        Rect bounds = (*device)->gdRect;
        if (device == GetMainDevice()) {
            // The main screen counts without its menu bar and Dock, so nothing is fitted beneath
            // them.
            GetAvailableWindowPositioningBounds(device, &bounds);
            main_region = bounds;
        } else if (!TestDeviceAttribute(device, screenActive)) {
            continue;
        }
        rects.push_back(bounds);
    }
    desktop = *GetGrayRgn();
    dragLimitRect = desktop.bounds();
    InsetRect(&dragLimitRect, 4, 4);
}

const Rect& Monitors::getActive() const {
    const WindowRef document = dialog_hooks.document_window();
    if (!document) return rects.front();
    Rect frame;
    GetWindowBounds(document, kWindowStructureRgn, &frame);
    return findBestMonitor(frame);
}

// Only a strictly larger share wins: ties go to the earlier screen, and a rectangle off every
// screen gets the first. `rects` must not be empty.
const Rect& Monitors::findBestMonitor(const Rect& r) const {
    const Rect* best = &rects.front();
    int64_t most = 0;
    for (const Rect& screen : rects) {
        const int64_t shared = Area(Region(r) & Region(screen));
        if (shared <= most) continue;
        most = shared;
        best = &screen;
    }
    return *best;
}

// Moves without resizing: on a screen from 0 to 1000, 900 to 1100 becomes 800 to 1000. What is
// larger than the screen still sticks out.
bool Monitors::fitRectToScreen(Rect& r) const {
    const Rect& screen = findBestMonitor(r);
    const int dh = Into(r.left, r.right, screen.left, screen.right);
    const int dv = Into(r.top, r.bottom, screen.top, screen.bottom);
    Offset(r, dh, dv);
    return dh != 0 || dv != 0;
}

bool Monitors::ensureVisible(Rect& r, bool whole) const {
    const Region& desktop = *GetGrayRgn();
    const Region hidden = Region(r) - desktop;
    // Without `whole`, a rectangle that shows at least in part is left alone.
    if (hidden.empty() || (!whole && !(Region(r) & desktop).empty())) return false;
    const Rect h = hidden.bounds();
    // Hidden at one end only: as far as needed.
    const auto by = [](int near, int far, int hiddenNear, int hiddenFar) {
        // On a desktop from 0 to 1000, 950 to 1050 has 1000 to 1050 hidden and moves by -50.
        if (hiddenNear == near && hiddenFar != far) return hiddenFar - hiddenNear;
        return hiddenNear != near && hiddenFar == far ? hiddenNear - hiddenFar : 0;
    };
    int dv = by(r.top, r.bottom, h.top, h.bottom);
    int dh = by(r.left, r.right, h.left, h.right);
    // Off the desktop altogether, or over its corner, the hidden part spans the rectangle both
    // ways and gives no direction. The bounding box of the desktop then decides.
    if (dh == 0 && dv == 0) {
        const Rect all = desktop.bounds();
        dh = Into(r.left, r.right, all.left, all.right);
        dv = Into(r.top, r.bottom, all.top, all.bottom);
    }
    Offset(r, dh, dv);
    return true;
}
