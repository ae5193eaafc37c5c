#include "Source/DocumentView/Tracking.h"

#include "Platform/Events/CarbonEvents.h"
#include "Platform/Windows/Windows.h"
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
