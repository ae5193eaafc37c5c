// Sliders and scroll bars.
#include "Platform/Controls/ControlRecord.h"
#include "Platform/Events/Keys.h"

#include <algorithm>
#include <cmath>

namespace {

// Turns a value within a range into the place of a thumb, and the pointer, keys or wheel back into
// a value. Range holds what sliders and scroll bars share, including the clamped change that also
// runs the program's action. Dragging and keys set the value here, while paging and the wheel just
// call the action and leave moving the value to it. An action may dispose of the control, so the
// tracking code checks the handle again before touching members. Both kinds are built by
// makeRange.
constexpr int kShortestThumb = 20;

struct Range : Control {
    using Control::Control;
    // The longer side decides the direction; a square counts as horizontal.
    bool upright() const { return RectHeightOf(bounds) > RectWidthOf(bounds); }
    // A maximum below the minimum counts as an empty range of 0, which code that divides by the
    // span has to test for first.
    int span() const { return std::max(maximum - minimum, 0); }

    // Takes 64 bits so that a step past the end of the 32-bit range cannot overflow before the
    // clamp. In a range of 0 to 100, a wish for 108 ends at 100. The action runs only if the value
    // really changed, so pushing on at an end stays silent.
    void changeTo(int64_t wanted, ControlActionUPP run, ControlPartCode part) {
        const int32_t before = value;
        SetControl32BitValue(this, static_cast<int32_t>(std::clamp<int64_t>(wanted, minimum, maximum)));
        if (run && value != before) run(this, part);
    }
};

struct Slider : Range {
    Slider(WindowRef owner, const Rect& place) : Range(owner, place) {}

    // The track leaves half a thumb free at both ends.
    Rect trackPlace() const {
        Rect track = bounds;
        upright() ? InsetRect(&track, 0, 5) : InsetRect(&track, 5, 0);
        return track;
    }
    // At least 1, because track divides by it.
    int length() const {
        const Rect track = trackPlace();
        return std::max(upright() ? RectHeightOf(track) : RectWidthOf(track), 1);
    }
    // The distance from the low end in pixels: value 50 of 0 to 200 on a track of 100 lies at 25.
    // The product is formed in 64 bits, as wide ranges would overflow 32.
    int thumb() const { return span() > 0 ? static_cast<int>(int64_t{value - minimum} * length() / span()) : 0; }

    void draw() override { Look::slider(trackPlace(), thumb(), state(), upright()); }
    ControlPartCode partAt(Point) const override { return kControlIndicatorPart; }

    ControlPartCode track(Point where, ControlPartCode part, EventModifiers, ControlActionUPP run) override {
        const Rect knob = Look::sliderThumb(trackPlace(), thumb(), upright());
        const Rect lane = trackPlace();
        // Upright sliders measure from the bottom, so that moving up raises the value.
        const auto distance = [&](Point at) { return upright() ? lane.bottom - at.v : at.h - lane.left; };
        // A press on the knob keeps its offset from the thumb, so nothing jumps; a press elsewhere
        // has no offset and brings the thumb to the pointer. With the thumb at 25 and a press at
        // 28 the grip is 3, and moving to 48 on a track of 100 with a span of 200 gives 90.
        const int grip = PtInRect(where, &knob) ? distance(where) - thumb() : 0;
        pressedPart = part;
        // The body runs once before the pointer is followed, so a mere click sets the value too.
        do {
            changeTo(minimum + std::llround(double(distance(where) - grip) * span() / length()), run, part);
        } while (IsValidControlHandle(this) && FollowPress(window, &where));
        // The action may have disposed of the control, and then no member may be touched.
        if (!IsValidControlHandle(this)) return kControlNoPart;
        pressedPart = kControlNoPart;
        refresh();
        return part;
    }

    bool takesFocus() const override { return true; }
    ControlPartCode key(const EventRecord& event) override {
        // A hundredth of the span but at least 1, ten times that with shift: a span of 500 moves
        // by 5 or 50.
        const int step = std::max(span() / 100, 1) * (event.modifiers & shiftKey ? 10 : 1);
        switch (event.message & charCodeMask) {
        case kLeftCharacter:
        case kDownCharacter:
            changeTo(int64_t{value} - step, action, kControlIndicatorPart);
            break;
        case kRightCharacter:
        case kUpCharacter:
            changeTo(int64_t{value} + step, action, kControlIndicatorPart);
            break;
        case kHomeCharacter:
            changeTo(minimum, action, kControlIndicatorPart);
            break;
        case kEndCharacter:
            changeTo(maximum, action, kControlIndicatorPart);
            break;
        default:
            // Tells the caller that the key was not used.
            return kControlNoPart;
        }
        return kControlIndicatorPart;
    }
    // Only the thickness is set; the length stays as the caller passed it.
    void bestSize(int* width, int* height) override { (upright() ? *width : *height) = 16; }
};

struct ScrollBar : Range {
    using Range::Range;

    int length() const { return upright() ? RectHeightOf(bounds) : RectWidthOf(bounds); }
    // The thumb takes the share of the bar that the view has of the whole: a bar of 200, span 300
    // and view 100 give 200 * 100 / 400 = 50. Without a view size, about a quarter of the span is
    // assumed. The lower limit shrinks with very short bars, since clamp needs it no larger than
    // the upper one.
    int thumbLength() const {
        const double shown = viewSize > 0 ? viewSize : span() / 4.0 + 1;
        return std::clamp(static_cast<int>(length() * shown / (span() + shown)), std::min(kShortestThumb, length()),
                          length());
    }
    Rect thumbPlace() const {
        // With nothing to scroll the thumb is empty; partAt then finds no part, and the division
        // below is avoided.
        if (span() == 0) return {};
        const int size = thumbLength();
        // The thumb travels over the length less its own size, so the maximum puts its end exactly
        // at the end of the bar.
        const int start = static_cast<int>(int64_t{value - minimum} * (length() - size) / span());
        Rect thumb = bounds;
        if (upright()) {
            thumb.top = static_cast<int16_t>(bounds.top + start);
            thumb.bottom = static_cast<int16_t>(thumb.top + size);
        } else {
            thumb.left = static_cast<int16_t>(bounds.left + start);
            thumb.right = static_cast<int16_t>(thumb.left + size);
        }
        return thumb;
    }

    void draw() override { Look::scrollBar(bounds, thumbPlace(), state(), pressedPart); }
    bool showsGround() const override { return false; }
    // Looks only along the bar, not across it, which is why page tests the bounds itself. The
    // thumb's far edge already belongs to the part after it.
    ControlPartCode partAt(Point where) const override {
        const Rect thumb = thumbPlace();
        if (EmptyRect(&thumb)) return kControlNoPart;
        const int at = upright() ? where.v : where.h;
        if (at < (upright() ? thumb.top : thumb.left)) return kControlPageUpPart;
        return at >= (upright() ? thumb.bottom : thumb.right) ? kControlPageDownPart : kControlIndicatorPart;
    }

    ControlPartCode track(Point where, ControlPartCode part, EventModifiers, ControlActionUPP run) override {
        pressedPart = part;
        refresh();
        part == kControlIndicatorPart ? dragThumb(where, run) : page(where, part, run);
        if (!IsValidControlHandle(this)) return kControlNoPart;
        pressedPart = kControlNoPart;
        refresh();
        return part;
    }

    // Each step is reckoned from the value and pointer at the press, so rounding does not add up.
    // With 150 pixels of room and a span of 300, 10 pixels move the value by 20. Without live
    // tracking the value still follows, but the action is not called.
    void dragThumb(Point where, ControlActionUPP run) {
        const auto along = [&](Point at) { return upright() ? at.v : at.h; };
        // Room is at least 1, as a thumb that fills the bar would otherwise cause a division by
        // zero.
        const int start = along(where), room = std::max(length() - thumbLength(), 1);
        const int32_t first = value;
        while (FollowPress(window, &where) && IsValidControlHandle(this)) {
            changeTo(first + std::llround(double(along(where) - start) * span() / room), liveTracking ? run : nullptr,
                     kControlIndicatorPart);
            if (!IsValidControlHandle(this)) return;
        }
    }

    // Pages at once, then again and again while the pointer is held beyond the thumb.
    void page(Point where, ControlPartCode part, ControlActionUPP run) {
        constexpr double kFirstPause = 0.35, kPause = 0.06;
        double next = 0;
        do {
            // Continue goes on to the loop's condition, so the pointer is still followed while
            // waiting.
            if (GetCurrentEventTime() < next || partAt(where) != part || !PtInRect(where, &bounds)) continue;
            if (run) run(this, part);
            if (!IsValidControlHandle(this)) return;
            // A zero marks the first round, which is followed by the longer pause, in seconds.
            next = GetCurrentEventTime() + (next == 0 ? kFirstPause : kPause);
        } while (FollowPress(window, &where) && IsValidControlHandle(this));
    }

    bool wheel(int notches, bool sideways) override {
        // Refuses a wheel turned across the bar, and a bar without an action or anything to
        // scroll, so the caller can offer the turn elsewhere.
        if (sideways == upright() || !action || span() == 0) return false;
        const ControlPartCode part = notches > 0 ? kControlUpButtonPart : kControlDownButtonPart;
        // One call of the action for each notch, checking each time that the control outlived the
        // last one.
        for (int i = 0; i < std::abs(notches) && IsValidControlHandle(this); ++i)
            action(this, part);
        return true;
    }
    void bestSize(int* width, int* height) override { (upright() ? *width : *height) = Look::kScrollBarWidth; }
};

template <class Kind>
OSStatus makeRange(WindowRef window, const Rect* bounds, int32_t value, int32_t minimum, int32_t maximum, bool live,
                   ControlActionUPP action, ControlRef* control) {
    if (!window || !bounds || !control) return paramErr;
    auto range = std::make_unique<Kind>(window, *bounds);
    range->minimum = minimum;
    range->maximum = maximum;
    // The inner max keeps the limits in order for clamp: minimum 10, maximum 0 and value 5 give
    // 10.
    range->value = std::clamp(value, minimum, std::max(minimum, maximum));
    range->liveTracking = live;
    // Keys and the wheel use this stored action, whereas track runs the one its caller passes.
    range->action = action;
    *control = InstallControl(std::move(range));
    return noErr;
}

} // namespace

OSStatus CreateSliderControl(WindowRef window, const Rect* bounds, int32_t value, int32_t minimum, int32_t maximum,
                             uint16_t, uint16_t, bool liveTracking, ControlActionUPP liveAction, ControlRef* control) {
    return makeRange<Slider>(window, bounds, value, minimum, maximum, liveTracking, liveAction, control);
}

OSStatus CreateScrollBarControl(WindowRef window, const Rect* bounds, int32_t value, int32_t minimum, int32_t maximum,
                                int32_t viewSize, bool liveTracking, ControlActionUPP liveAction, ControlRef* control) {
    const OSStatus status =
        makeRange<ScrollBar>(window, bounds, value, minimum, maximum, liveTracking, liveAction, control);
    // The control pointer is filled in only on success, so the view size must wait for the status.
    if (status == noErr) SetControlViewSize(*control, viewSize);
    return status;
}
