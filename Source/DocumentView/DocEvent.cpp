/*
 * Holds one pointer position in three forms at once: in the window, on the screen and in the
 * picture. The constructors that take a point first settle which edit area is meant, and
 * SetFromWindowPoint then derives the two other forms from the one given. Where no area is found,
 * the window and screen points stay equal and the picture point stays at zero.
 */
#include "Source/DocumentView/DocEvent.h"

#include "Platform/Basics/Time.h"
#include "Platform/Drawing/QuickDraw.h"
#include "Source/DocumentView/EditArea.h"

// Point puts v first and holds 16 bits, so an h of 40000 would not survive the trip.
DocPoint::operator Point() const { return {static_cast<int16_t>(v), static_cast<int16_t>(h)}; }
WinPoint::operator Point() const { return {static_cast<int16_t>(v), static_cast<int16_t>(h)}; }

DocEvent::DocEvent(WindowRef itsWindow) : when(TickCount()) {
    area = itsWindow ? UmbrEditArea::GetFromWindow(itsWindow) : UmbrEditArea::GetCurrent();
    if (!area) return;
    window = area->GetWindow();
    canvas = area->GetCanvas();
}

DocEvent::DocEvent(WindowRef itsWindow, WinPoint point, bool isLocal, uint32_t modifiers) : DocEvent(itsWindow) {
    SetFromWindowPoint(point, isLocal);
    this->modifiers = modifiers;
}

DocEvent::DocEvent(const EventRecord& record, bool whereIsLocal, bool useMainCanvas)
    : modifiers(record.modifiers), when(record.when) {
    Point where = record.where;
    // The window is still unknown, so this takes the port that is current on entry.
    if (whereIsLocal) LocalToGlobal(&where);
    if (useMainCanvas) {
        const UmbrEditArea* front = canvas::main_buffer ? canvas::main_buffer->GetEditArea() : nullptr;
        window = front ? front->GetWindow() : nullptr;
    } else {
        FindWindow(where, &window);
        // Asked only when FindWindow names no window there.
        const UmbrEditArea* below = window ? nullptr : UmbrEditArea::GetFromPoint(where);
        if (below) window = below->GetWindow();
    }
    area = window ? UmbrEditArea::GetFromWindow(window) : nullptr;
    if (!area) {
        localPoint = globalPoint = where;
        return;
    }
    canvas = area->GetCanvas();
    SetFromWindowPoint(where, false);
}

void DocEvent::SetFromWindowPoint(WinPoint point, bool isLocal) {
    if (!area) {
        localPoint = globalPoint = point;
        return;
    }
    // Both conversions work on the current port, which therefore has to be the one of this window.
    const PortGuard port(GetWindowPort(window));
    localPoint = globalPoint = point;
    Point converted = point;
    if (isLocal) {
        LocalToGlobal(&converted);
        globalPoint = converted;
    } else {
        GlobalToLocal(&converted);
        localPoint = converted;
    }
    Point picture;
    // This needs the window form, so it comes after either conversion.
    area->window_point_to_picture_point(localPoint, &picture);
    docPoint = picture;
}

UmbrDocWindow* DocEvent::GetDocWindow() const { return area->GetDocWindow(); }

EventRecord DocEvent::Export(bool local) const {
    EventRecord record;
    record.when = when;
    record.where = local ? localPoint : globalPoint;
    record.modifiers = static_cast<EventModifiers>(modifiers);
    return record;
}

OSStatus DocEvent::GetMouseFromEvent(EventRef event, Point& where, uint32_t& modifiers) {
    // An event without a place returns its error here and leaves modifiers as the caller set them.
    if (const OSStatus err =
            GetEventParameter(event, kEventParamMouseLocation, typeQDPoint, nullptr, sizeof where, nullptr, &where))
        return err;
    return GetEventParameter(event, kEventParamKeyModifiers, typeUInt32, nullptr, sizeof modifiers, nullptr,
                             &modifiers);
}

Rect RectConverter::GetRect(const TQzRect& r) {
    return {static_cast<int16_t>(r.top), static_cast<int16_t>(r.left), static_cast<int16_t>(r.bottom),
            static_cast<int16_t>(r.right)};
}
