// A button on the screen: a bevel button, or, when iconic, a pane that it draws and follows the pointer in by itself.
#pragma once

#include "Source/Framework/Controls/Button.h"
#include "Source/Framework/MacEvents.h"

namespace Tessary::Umbrane::Framework::Mac {

class Button : public NativeControl<Framework::Button> {
public:
    explicit Button(Object* parent, const Attributes& attributes = {});
    ~Button() override;

    using Framework::Button::create;
    void create() override;
    void invalidate() override;
    void Redraw();
    // The press is used up: its release makes no click.
    void SetButtonHold(bool held) { holdFired = held; }

protected:
    Size getDefaultSize() const override;
    void updateNative() override;
    void startHoldTimer() override;
    void stopHoldTimer() override;
    void updatePicture() override;
    OSStatus controlEventHandler(EventHandlerCallRef call, EventRef event) override;
    OSStatus windowEventHandler(EventHandlerCallRef, EventRef event) override;

private:
    void onDraw();
    void drawStateGround(const ::Rect& area);
    void onPress(EventRef event);
    void updateTrackingRegion();

    EventLoopTimerRef holdTimer = nullptr;
    bool isPressed = false; // a release is a click only after that
    bool holdFired = false;
    MouseTrackingRef trackingRegion = nullptr;
    ::Rect trackedRect;
};

} // namespace Tessary::Umbrane::Framework::Mac
