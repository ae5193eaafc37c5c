/*
 * Follows the pointer from a press until the button is up, and tells drags from clicks by a dead
 * zone around the press. track_in_area runs the loop and hands each place to its caller;
 * hint_if_dragged builds on it and on is_drag.
 */
#include "Source/DocumentView/Tracking.h"

#include "Platform/Events/CarbonEvents.h"
#include "Platform/Events/ClickMemory.h"
#include "Platform/Windows/Windows.h"
#include "Source/Dialogs/Hints.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/Framework/MacEvents.h"
#include "Source/Palettes/PaletteDrawing.h"

bool track_in_area(const UmbrEditArea& area, const std::function<void(Point local)>& follow) {
    const WindowRef window = area.GetWindow();
    for (MouseTrackingResult result = 0; result != kMouseTrackingMouseUp;) {
        Point local;
        const bool failed = TrackMouseLocation(GetWindowPort(window), &local, &result) != noErr;
        // The window can go while the tracking waits, so the area is looked up anew and its
        // address compared before follow may use it. A failed tracking, by contrast, ends the loop
        // and still returns true.
        if (UmbrEditArea::GetFromWindow(window) != &area) return false;
        if (failed) break;
        follow(local);
    }
    return true;
}

static constexpr int kDeadZone = 5;

bool is_drag(const DocEvent& press, Point local) { return !AreOnePlace(local, press.localPoint, kDeadZone); }

bool becomes_drag(const DocEvent& press) {
    using Tessary::Umbrane::Framework::Mac::pressMovesOn;
    return pressMovesOn(global_point(press.window, press.localPoint), kDeadZone);
}

void hint_if_dragged(const DocEvent& press, int16_t text) {
    bool moves = false;
    // Once the pointer has left the dead zone it counts as a drag, even if it comes back. No hint
    // is shown when the window has gone.
    if (track_in_area(*press.area, [&](Point local) { moves = moves || is_drag(press, local); }) && moves)
        show_hint(text);
}
