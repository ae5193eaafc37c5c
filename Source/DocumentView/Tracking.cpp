#include "Source/DocumentView/Tracking.h"

#include "Platform/Events/CarbonEvents.h"
#include "Platform/Events/ClickMemory.h"
#include "Platform/Windows/Windows.h"
#include "Source/Dialogs/Hints.h"
#include "Source/DocumentView/EditArea.h"

bool track_in_area(const UmbrEditArea& area, const std::function<void(Point local)>& follow) {
    const WindowRef window = area.GetWindow();
    for (MouseTrackingResult result = 0; result != kMouseTrackingMouseUp;) {
        Point local;
        const bool failed = TrackMouseLocation(GetWindowPort(window), &local, &result) != noErr;
        if (UmbrEditArea::GetFromWindow(window) != &area) return false;
        if (failed) break;
        follow(local);
    }
    return true;
}

bool is_drag(const DocEvent& press, Point local) {
    constexpr int kDeadZone = 5;
    return !AreOnePlace(local, press.localPoint, kDeadZone);
}

void hint_if_dragged(const DocEvent& press, int16_t text) {
    bool moves = false;
    if (track_in_area(*press.area, [&](Point local) { moves = moves || is_drag(press, local); }) && moves)
        show_hint(text);
}
