/*
 * Drags a region's outline with the pointer until the button is released, and answers how far it
 * went or kDragCancelled. Drawing the outline a second time with patXor removes it, so show()
 * tracks whether it is on the screen. The region itself moves along and stays moved, except after
 * a cancelled drag.
 */
#include "Platform/Drawing/QuickDraw.h"
#include "Platform/Events/EventQueue.h"
#include "Platform/Windows/Windows.h"

int32_t DragGrayRgn(RgnHandle region, Point start, const Rect* limit, const Rect* slop, int axis, void (*action)()) {
    constexpr double kActionInterval = 1 / 30.0;
    PenGuard pen;
    Pattern gray;
    PenNormal();
    PenPat(GetQDGlobalsGray(&gray));
    PenMode(patXor);

    const Region before = *region;
    Point at = start, mouse = start;
    bool shown = false;
    auto show = [&](bool wanted) {
        if (wanted != shown) FrameRgn(region);
        shown = wanted;
    };
    while (StillDown()) {
        GetMouse(&mouse);
        Point to{std::clamp(mouse.v, limit->top, std::max(limit->top, limit->bottom)),
                 std::clamp(mouse.h, limit->left, std::max(limit->left, limit->right))};
        if (axis == 1) to.v = start.v;
        if (axis == 2) to.h = start.h;
        // With an action the outline goes each time, for what the action draws would spoil the
        // second xor.
        if (to != at || action) show(false);
        if (action) {
            action();
            PresentScreen(); // composes what it drew before the outline lies over it again
        }
        OffsetRgn(region, to.h - at.h, to.v - at.v);
        at = to;
        show(PtInRect(mouse, slop));
        auto changed = [&] {
            Point now;
            GetMouse(&now);
            return now != mouse || !StillDown();
        };
        if (PumpUntil(changed, {.timeout = action ? kActionInterval : -1}) == PumpResult::closed) break;
    }
    show(false);
    if (!PtInRect(mouse, slop)) {
        *region = before;
        return kDragCancelled;
    }
    // Vertical goes in the high half, horizontal in the low: 3 down and 2 left give 0x0003FFFE.
    // Without the uint16_t cast a negative low half would overwrite the high one.
    return static_cast<int32_t>(static_cast<uint32_t>(at.v - start.v) << 16 | static_cast<uint16_t>(at.h - start.h));
}
