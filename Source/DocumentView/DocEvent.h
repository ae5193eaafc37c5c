// Pointer events in a document's terms, as tools get them.
#pragma once

#include "Platform/Events/CarbonEvents.h"
#include "Source/Core/Qz/Geometry.h"

class UmbrDocWindow;
class UmbrEditArea;
struct canvas;

// In pixels of the picture.
struct DocPoint {
    int32_t h = 0;
    int32_t v = 0;

    DocPoint() = default;
    DocPoint(int32_t h, int32_t v) : h(h), v(v) {}
    DocPoint(Point p) : h(p.h), v(p.v) {}
    operator Point() const;
    void convert2fixed(Fixed* out) const { out[0] = h * kFixedOne, out[1] = v * kFixedOne; }
    friend bool operator==(const DocPoint&, const DocPoint&) = default;
};

// In a window or on the screen, as its holder says.
struct WinPoint {
    int32_t h = 0;
    int32_t v = 0;

    WinPoint() = default;
    WinPoint(int32_t h, int32_t v) : h(h), v(v) {}
    WinPoint(Point p) : h(p.h), v(p.v) {}
    operator Point() const;
    operator TQzPoint() const { return {h, v}; }
    friend bool operator==(const WinPoint&, const WinPoint&) = default;
};

class DocEvent {
public:
    // Null when the pointer is over no document.
    ::canvas* canvas = nullptr;
    UmbrEditArea* area = nullptr;
    WindowRef window = nullptr;

    DocPoint docPoint;
    WinPoint localPoint; // in the window
    WinPoint globalPoint;
    uint32_t modifiers = 0;
    uint32_t when = 0; // ticks

    // Without a window, the current document's. The points come later.
    explicit DocEvent(WindowRef window);
    DocEvent(WindowRef window, WinPoint point, bool isLocal, uint32_t modifiers);
    // Over the window at that place, or with useMainCanvas always in the front document's.
    DocEvent(const EventRecord& record, bool whereIsLocal, bool useMainCanvas);

    void SetFromWindowPoint(WinPoint point, bool isLocal);

    ::canvas* GetCanvas() const { return canvas; }
    UmbrEditArea* GetArea() const { return area; }
    WindowRef GetWindow() const { return window; }
    UmbrDocWindow* GetDocWindow() const;
    bool IsValid() const { return area && window && canvas; }

    // For code that takes classic events.
    EventRecord Export(bool local) const;

    // The place and modifiers that an event carries.
    static OSStatus GetMouseFromEvent(EventRef event, Point& where, uint32_t& modifiers);
};

// The modifier keys that tools look at.
inline constexpr uint32_t kToolModifiers = cmdKey | shiftKey | optionKey | controlKey;
// Command, alone or with option or shift: the layer adjuster for a while.
constexpr bool IsAdjusterKeys(uint32_t modifiers) {
    const uint32_t keys = modifiers & kToolModifiers;
    return keys == cmdKey || keys == (cmdKey | optionKey) || keys == (cmdKey | shiftKey);
}

struct RectConverter {
    static Rect GetRect(const TQzRect& r);
    static TQzRect GetQzRect(const Rect& r) { return {r.left, r.top, r.right, r.bottom}; }
};
