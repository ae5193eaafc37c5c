/*
 * Runs a button as one of two native kinds. An iconic one is a pane that paints itself in onDraw
 * and follows presses, holds, drags and hovering through window events; any other is a bevel
 * button that the system draws and that reports its hits. In the pane, windowEventHandler pairs a
 * press with its release through isPressed, and holdFired keeps a hold from also becoming a click.
 */
#include "Source/Framework/Controls/MacButton.h"

#include "Platform/Look/Look.h"
#include "Source/Palettes/PaletteDrawing.h"

namespace Tessary::Umbrane::Framework::Mac {

Button::Button(Object* parent, const Attributes& attributes) : NativeControl(parent, attributes) {
    attributes.readHex("mac-bg-color", backgroundColor);
}

Button::~Button() {
    // The timer's callback has a bare pointer to this button, so the timer must not outlive it.
    Button::stopHoldTimer();
    if (trackingRegion) ReleaseMouseTrackingRegion(trackingRegion);
}

Object::Size Button::getDefaultSize() const {
    if (controlSize == ControlSizes::Small) return {30, 30};
    return controlSize == ControlSizes::Toolbox ? Size{48, 34} : Size{134, 30};
}

void Button::create() {
    initPictureSource();
    if (iconic) {
        createPane();
        installWindowEventHandler({{kEventClassMouse, kEventMouseDown},
                                   {kEventClassMouse, kEventMouseUp},
                                   {kEventClassMouse, kEventMouseEntered},
                                   {kEventClassMouse, kEventMouseExited}});
    } else {
        const ::Rect place = controlRect();
        CreateBevelButtonControl(
            getWindowRef(), &place, TQzStringUTF8(caption).GetCFStringRef(), kControlBevelButtonSmallBevel,
            toggle ? kControlBehaviorSticky : kControlBehaviorPushbutton, nullptr, 0, 0, 0, &control);
        installControlEventHandler({{kEventClassControl, kEventControlHit}});
        updatePicture();
    }
    Framework::Button::create();
}

void Button::updateNative() {
    NativeControl::updateNative();
    if (control && iconic) updateTrackingRegion();
}

void Button::updateTrackingRegion() {
    // A tracking region doesn't move with the button, so a new rect needs a new region. If
    // creating one fails, the null handle makes the next call try again.
    if (trackingRegion && trackedRect == controlRect()) return;
    if (trackingRegion) ReleaseMouseTrackingRegion(std::exchange(trackingRegion, nullptr));
    trackedRect = controlRect();
    Region inside(trackedRect);
    CreateMouseTrackingRegion(getWindowRef(), &inside, nullptr, kMouseTrackingOptionsLocalClip, {}, nullptr, nullptr,
                              &trackingRegion);
}

// --- Events

OSStatus Button::controlEventHandler(EventHandlerCallRef, EventRef event) {
    if (GetEventKind(event) == kEventControlDraw) {
        onDraw();
    } else {
        onButtonUp();
        onClick();
    }
    return noErr;
}

OSStatus Button::windowEventHandler(EventHandlerCallRef, EventRef event) {
    const uint32_t kind = GetEventKind(event);
    if (kind == kEventMouseEntered || kind == kEventMouseExited) {
        // Crossings of other regions in the window can arrive here too; they must not change this
        // button's hover state.
        if (EventParameter<MouseTrackingRef>(event, kEventParamMouseTrackingRef, typeMouseTrackingRef) ==
            trackingRegion)
            kind == kEventMouseEntered ? onMouseOver() : onMouseLeave();
        return eventNotHandledErr;
    }
    // A press or release clears isPressed even when it lies outside, so a press that ends
    // elsewhere can't turn a later release into a click.
    const bool beganHere = std::exchange(isPressed, false);
    const ::Rect place = controlRect();
    const auto where = EventParameter<Point>(event, kEventParamWindowMouseLocation, typeQDPoint, {-1, -1});
    if (!IsControlVisible(control) || !PtInRect(where, &place)) return eventNotHandledErr;
    constexpr uint16_t kFirst = kEventMouseButtonPrimary;
    if (EventParameter<uint16_t>(event, kEventParamMouseButton, typeMouseButton, kFirst) != kFirst)
        return eventNotHandledErr;
    if (kind == kEventMouseDown) {
        onPress(event);
        return eventNotHandledErr;
    }
    if (!beganHere) return eventNotHandledErr;
    onButtonUp();
    // A hold that has fired uses up this release; resetting holdFired lets the next one click.
    if (!std::exchange(holdFired, false)) onClick();
    return noErr;
}

void Button::onPress(EventRef event) {
    constexpr int kLongestSlip = 9;
    holdFired = false;
    if (EventParameter<uint32_t>(event, kEventParamClickCount, typeUInt32) == 2) {
        // The release after a double click still reaches onButtonUp and onClick, though
        // onButtonDown isn't called for this press.
        isPressed = true;
        return onDoubleClick();
    }
    // A drag is tried before onButtonDown. If the mouse button is up afterwards, isPressed stays
    // false and no click follows; if it is still down, the press goes on as usual.
    if (dragAllowed &&
        pressMovesOn(EventParameter<Point>(event, kEventParamMouseLocation, typeQDPoint), kLongestSlip)) {
        onDrag();
        if (!StillDown()) return; // the drag has taken the release
    }
    isPressed = true;
    onButtonDown();
}

void Button::startHoldTimer() {
    holdFired = false;
    stopHoldTimer();
    const auto elapsed = [](EventLoopTimerRef, void* data) {
        auto& button = *static_cast<Button*>(data);
        button.holdFired = true;
        button.onHoldTimer();
    };
    // A holdTime of 500 becomes 0.5 seconds, and the interval of 0 makes the timer fire once. Its
    // handle stays set after that until stopHoldTimer removes it.
    InstallEventLoopTimer(GetMainEventLoop(), holdTime / 1000.0, 0, elapsed, this, &holdTimer);
}

void Button::stopHoldTimer() {
    if (holdTimer) RemoveEventLoopTimer(std::exchange(holdTimer, nullptr));
}

// --- Drawing

void Button::invalidate() {
    // A sticky bevel button keeps a value of its own, which must be brought in line with pushed; a
    // pane reads pushed when it draws.
    if (control && !iconic && toggle) SetControl32BitValue(control, pushed);
    invalidateControl();
}

void Button::Redraw() {
    if (control && IsControlVisible(control)) Draw1Control(control);
}

void Button::updatePicture() {
    if (control && !iconic) {
        ControlButtonContentInfo content;
        if (const NativePicture* shown = shownPicture()) {
            content.contentType = kControlContentCGImageRef;
            content.u.imageRef = shown->GetPicture();
        }
        SetBevelButtonContentInfo(control, &content);
    }
    invalidate();
}

// The layout's picture for the state, or what the look has for it.
void Button::drawStateGround(const ::Rect& area) {
    constexpr float kCorner = 4;
    // The layout's picture goes before the look. A pushed toggle is tested before the button
    // states, so it keeps its accent under the pointer; with no match the panel's colour stays.
    if (const NativePicture* background = getBackground(getState())) return drawImage(area, background->GetPicture());
    const Look::Palette& colours = Look::colours();
    if (toggle && pushed)
        Look::roundRect(area, kCorner, colours.accent);
    else if (getState() == ButtonStates::Pushed)
        Look::roundRect(area, kCorner, colours.field);
    else if (getState() == ButtonStates::Over)
        Look::roundRect(area, kCorner, colours.control);
}

void Button::onDraw() {
    constexpr int kDimmedShare = 102;
    const SavePortHelper port(getWindowRef());
    const Look::Palette& colours = Look::colours();
    const ::Rect area = controlRect();
    // Only the low byte of the colour counts, as a grey: 0x336699 gives 0x999999.
    Look::fill(area, backgroundColor == kNoBackgroundColor ? colours.panel : (backgroundColor & 0xFF) * 0x010101);
    if (showsBackground) drawStateGround(area);

    const bool dimmed = !isEnabledInWindow();
    const uint32_t ink = showsBackground && toggle && pushed ? colours.onAccent : colours.text;
    const NativePicture* shown = shownPicture();
    // With a disabledPicture set, the picture isn't dimmed as well.
    if (shown) drawImage(area, shown->GetPicture(), {alignLeft, dimmed && !disabledPicture});
    if (!icon.empty()) draw_icon(pushed && !pushedIcon.empty() ? pushedIcon : icon, area, !dimmed);
    if (!caption.empty()) {
        ::Rect words = area;
        // The words start behind the picture: an area at 10 with a picture 24 wide puts them at
        // 34. Without a picture they are centred in the whole area.
        words.left = static_cast<int16_t>(words.left + (shown ? shown->getWidth() : 0));
        Look::text(words, TQzStringUTF8(caption).UTF8(), Look::panelFont(),
                   dimmed ? Look::mix(colours.panel, ink, kDimmedShare) : ink,
                   shown ? Look::Align::left : Look::Align::centre);
    }
    if (overlayPicture) drawImage(area, overlayPicture->GetPicture(), {.dimmed = dimmed});
    if (!overlayIcon.empty()) draw_icon(overlayIcon, area, !dimmed);
}

} // namespace Tessary::Umbrane::Framework::Mac
