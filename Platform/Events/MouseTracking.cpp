// Following the pointer during a drag, and the regions that tell when it comes and goes.
#include "Platform/Events/CarbonEvents.h"

#include "Platform/Drawing/QuickDraw.h"
#include "Platform/Events/EventInternals.h"

OSStatus TrackMouseLocation(CGrafPtr port, Point* where, MouseTrackingResult* result) {
    return TrackMouseLocationWithOptions(port, 0, kEventDurationForever, where, nullptr, result);
}

// Waits for the next step of a drag and reports it. A release that follows movement stays in the
// queue for the next call: with two moves and a mouse-up waiting, the first call reports a drag to
// the second place, the next call the release. After a timeout the place and modifiers are still
// filled in, from the current state; when the pump is closed, no output is written.
OSStatus TrackMouseLocationWithOptions(CGrafPtr port, uint32_t, double timeout, Point* where, uint32_t* modifiers,
                                       MouseTrackingResult* result) {
    constexpr EventTypeSpec pointer[] = {{kEventClassMouse, kEventMouseDragged},
                                         {kEventClassMouse, kEventMouseMoved},
                                         {kEventClassMouse, kEventMouseUp}};
    // A drag keeps up with the pointer: all movement that waits counts as one, but none that comes after the release.
    OwnedEvent last;
    bool released = false;
    const PumpResult pumped = PumpUntil(
        [&] {
            while (!released) {
                const EventRef next = FindQueuedEvent(3, pointer);
                if (!next) break;
                released = next->kind == kEventMouseUp;
                // Taking the release here would overwrite a movement that has yet to be reported.
                if (released && last) break;
                last = TakeQueuedEvent(pointer);
            }
            // The button may be up with no mouse-up in the queue; without this check the wait
            // would go on.
            released = released || !IsButtonHeld();
            return last || released;
        },
        {.timeout = timeout});

    if (pumped == PumpResult::closed) return eventLoopQuitErr;
    if (pumped == PumpResult::timedOut) {
        *result = kMouseTrackingTimedOut;
    } else {
        const bool moved = last && last->kind != kEventMouseUp;
        *result = moved ? kMouseTrackingMouseDragged : kMouseTrackingMouseUp;
    }
    const Point global =
        last ? EventParameter<Point>(last.get(), kEventParamMouseLocation, typeQDPoint) : PointerPlace();
    if (modifiers)
        *modifiers =
            last ? EventParameter<uint32_t>(last.get(), kEventParamKeyModifiers, typeUInt32) : GetCurrentKeyModifiers();
    *where = global;
    // GlobalToLocal works in the current port, so a given port is made current for the conversion.
    if (port) {
        const PortGuard guard(port);
        GlobalToLocal(where);
    } else {
        GlobalToLocal(where);
    }
    return noErr;
}

// Calls follow only when the place differs from the one told last, so a pointer that rests at
// start causes no call. The drag ends when the button is up or follow returns false. A release in
// a new place is still told before the end.
void FollowDrag(Point start, const PumpOptions& options, const std::function<bool(Point)>& follow) {
    constexpr EventTypeSpec moves[] = {{kEventClassMouse, kEventMouseDragged}, {kEventClassMouse, kEventMouseMoved}};
    constexpr EventTypeSpec release[] = {{kEventClassMouse, kEventMouseUp}};
    Point last = start;
    PumpUntil(
        [&] {
            while (TakeQueuedEvent(moves)) {
            }
            const OwnedEvent up = TakeQueuedEvent(release);
            // The release's own place counts, as the pointer may have moved on before the program
            // comes to it.
            const Point now =
                up ? EventParameter<Point>(up.get(), kEventParamMouseLocation, typeQDPoint) : PointerPlace();
            const bool goesOn = now == last || follow(last = now);
            return up || !IsButtonHeld() || !goesOn;
        },
        options);
}

// --- Tracking regions

struct MouseTrackingRegion {
    WindowRef window = nullptr;
    // In coordinates of the window's content and already clipped, so it needs no change when the
    // window moves.
    Region local;
    MouseTrackingRegionID id;
    EventTargetRef target = nullptr;
    // As FollowPointer last found it. It starts false, so a region made under the pointer is
    // entered at the next call.
    bool inside = false;
};

namespace {

// Owns the regions. A MouseTrackingRef points to the region itself, not into the vector, and so
// stays good when the vector grows.
std::vector<std::unique_ptr<MouseTrackingRegion>>& TrackingRegions() {
    static std::vector<std::unique_ptr<MouseTrackingRegion>> regions;
    return regions;
}

} // namespace

OSStatus CreateMouseTrackingRegion(WindowRef window, RgnHandle region, RgnHandle clip, uint32_t,
                                   MouseTrackingRegionID id, void*, EventTargetRef target, MouseTrackingRef* tracking) {
    if (!IsValidWindowPtr(window) || !region || !tracking) return paramErr;
    auto made = std::make_unique<MouseTrackingRegion>();
    made->window = window;
    made->local = clip ? *region & *clip : *region;
    made->id = id;
    made->target = target ? target : GetWindowEventTarget(window);
    *tracking = made.get();
    TrackingRegions().push_back(std::move(made));
    return noErr;
}

// Frees the region. The ref is only compared, so one that isn't in the list gives paramErr.
OSStatus ReleaseMouseTrackingRegion(MouseTrackingRef tracking) {
    const auto gone = std::erase_if(TrackingRegions(), [=](const auto& region) { return region.get() == tracking; });
    return gone ? OSStatus{noErr} : paramErr;
}

OSStatus GetMouseTrackingRegionID(MouseTrackingRef tracking, MouseTrackingRegionID* id) {
    for (const auto& region : TrackingRegions()) {
        if (region.get() != tracking) continue;
        *id = region->id;
        return noErr;
    }
    return paramErr;
}

// Frees the window's regions without telling their targets that the pointer left; refs to them are
// void afterwards.
void ForgetTrackingRegions(WindowRef window) {
    std::erase_if(TrackingRegions(), [window](const auto& region) { return region->window == window; });
}

void FollowPointer(EventRef moved) {
    const Point where = PointerPlace();
    WindowRef under = nullptr;
    FindWindow(where, &under);

    std::vector<std::pair<MouseTrackingRef, bool>> crossed;
    for (const auto& region : TrackingRegions()) {
        Rect content;
        GetWindowBounds(region->window, kWindowContentRgn, &content);
        // With the content's corner at h 100, v 50 and the pointer at h 130, v 70, this gives h
        // 30, v 20.
        const Point local{static_cast<int16_t>(where.v - content.top), static_cast<int16_t>(where.h - content.left)};
        // A region that is covered by another window at this place doesn't count as entered.
        const bool inside = region->window == under && region->local.contains(local);
        if (inside != region->inside) crossed.emplace_back(region.get(), inside);
        // Stored before any handler runs, so that a call from within a handler doesn't tell the
        // same crossing again.
        region->inside = inside;
    }
    // Leaving is told before entering. A handler may release or replace regions.
    std::ranges::stable_sort(crossed, {}, &std::pair<MouseTrackingRef, bool>::second);
    for (const auto& [region, inside] : crossed) {
        MouseTrackingRegionID id;
        // An earlier handler may have freed this region. The lookup finds that out before the
        // pointer is followed.
        if (GetMouseTrackingRegionID(region, &id) != noErr) continue;
        OwnedEvent event = MakeEvent(kEventClassMouse, inside ? kEventMouseEntered : kEventMouseExited);
        event->window = region->window;
        event->parameters = moved->parameters;
        SetParameter(event.get(), kEventParamMouseTrackingRef, typeMouseTrackingRef, region);
        SetParameter(event.get(), kEventParamWindowRef, typeWindowRef, region->window);
        SendEventToEventTarget(event.get(), region->target);
    }
}
