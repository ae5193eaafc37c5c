/*
 * Follows the mouse while its button is down. follow_pointer returns at the release or when
 * tracking fails, and both forms of drag_preview come down to a step that moves the origin before
 * it is shown.
 */
#include "Source/ContentLibraries/PreviewDrag.h"

#include "Platform/Events/CarbonEvents.h"
#include "Platform/Events/EventQueue.h"
#include "Source/Dialogs/Cursors.h"
#include "Source/Palettes/UpdateCategories.h"

void follow_pointer(const std::function<void(Point now)>& moved) {
    Point last, now;
    GetMouse(&last);
    MouseTrackingResult result = kMouseTrackingMouseDown;
    while (result != kMouseTrackingMouseUp && TrackMouseLocation(nullptr, &now, &result) == noErr)
        if (now != std::exchange(last, now)) moved(now);
}

void drag_preview(Point& origin, int16_t category) {
    drag_preview(origin, [category] { update_void_dispatcher(category, true); });
}

void drag_preview(Point& origin, const std::function<void()>& show) {
    Tessary::Umbrane::CCursor::set_cursor(kHandCursor, true);
    const Point before = origin;
    Point start;
    GetMouse(&start);
    follow_pointer([&](Point now) {
        // Reckoned from the start of the drag and against the pointer: from h 50, 30 pixels to the
        // right give 20.
        origin = {static_cast<int16_t>(before.v + start.v - now.v), static_cast<int16_t>(before.h + start.h - now.h)};
        show();
    });
    set_arrow_cursor();
}
