// Services that are called but not built yet, each with the answer for "not available". A line goes when its owner
// is built; the file only shrinks towards the end.
#include "Platform/Windows.h"
#include "Source/DocumentView/Monitors.h"
#include "Source/Shell/Cursors.h"
#include "Source/Shell/Welcome/SplashScreen.h"

// DocumentView/Monitors: without documents, the main screen.
Monitors& Monitors::instance() {
    static Monitors monitors;
    return monitors;
}
const Rect& Monitors::getActive() const {
    static Rect screen;
    GetAvailableWindowPositioningBounds(nullptr, &screen);
    return screen;
}

// Shell/Cursors
void Tessary::Umbrane::CCursor::set_cursor(int, bool, const uint32_t*) {}
void set_arrow_cursor() {}
void set_wait_cursor() {}

// Shell/Welcome/SplashScreen
void DisposeSplash() {}
