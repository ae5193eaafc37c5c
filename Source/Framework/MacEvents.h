// The native side of layout objects: their window and control, and the events that come from them.
#pragma once

#include "Platform/Controls/Controls.h"
#include "Platform/Drawing/CoreGraphics.h"
#include "Source/Framework/Object.h"

#include <initializer_list>

namespace Tessary::Umbrane::Framework::Mac {

class IMacObject {
public:
    virtual ~IMacObject() = default;
    virtual WindowRef getWindowRef() const = 0;
    virtual ControlRef getControlRef() const { return nullptr; }
};

WindowRef windowOfParent(const Object& object);
Rect toGlobal(WindowRef window, const Rect& local);
// Waits until the pressed pointer is more than `slip` pixels from a place of the screen (true) or is released, whose
// event stays in the queue.
bool pressMovesOn(Point start, int slip);
inline EventTime TicksToEventTime(uint32_t ticks) { return ticks / 60.0; }

class EventHandler : public IMacObject {
public:
    ~EventHandler() override { removeHandlers(); }

protected:
    using Types = std::initializer_list<EventTypeSpec>;
    // A second call adds to the types of the first.
    OSStatus installControlEventHandler(Types types);
    OSStatus installWindowEventHandler(Types types);
    OSStatus installApplicationEventHandler(Types types);
    OSStatus handleCompositedDrawEvent() {
        return installControlEventHandler({{kEventClassControl, kEventControlDraw}});
    }
    void removeHandlers();

    virtual OSStatus controlEventHandler(EventHandlerCallRef, EventRef) { return eventNotHandledErr; }
    virtual OSStatus windowEventHandler(EventHandlerCallRef, EventRef) { return eventNotHandledErr; }
    virtual OSStatus applicationEventHandler(EventHandlerCallRef, EventRef) { return eventNotHandledErr; }
    // Gets draw events that carry a context; those that it leaves go to controlEventHandler.
    virtual OSStatus drawEventHandler(CGContextRef) { return eventNotHandledErr; }

private:
    OSStatus install(EventTargetRef target, EventHandlerUPP procedure, Types types, EventHandlerRef& handler);
    static OSStatus baseControlEventHandler(EventHandlerCallRef call, EventRef event, void* object);

    EventHandlerRef controlHandler = nullptr, windowHandler = nullptr, applicationHandler = nullptr;
};

// An object that is one native control in its parent's window. The control follows its place and state.
template <class Base = Object>
class NativeControl : public Base, public EventHandler {
public:
    using Base::Base;
    ~NativeControl() override {
        removeHandlers();
        if (control) DisposeControl(control);
    }
    WindowRef getWindowRef() const override { return windowOfParent(*this); }
    ControlRef getControlRef() const override { return control; }

protected:
    virtual ::Rect controlRect() const { return this->getWindowBounds().getMacRect(); }

    void updateNative() override {
        if (control) {
            const ::Rect place = controlRect();
            if (!this->isShownInWindow()) HideControl(control);
            SetControlBounds(control, &place);
            this->isEnabledInWindow() ? ActivateControl(control) : DeactivateControl(control);
            if (this->isShownInWindow()) ShowControl(control);
        }
        Base::updateNative();
    }

    void useSmallFont() const {
        const ControlFontStyleRec small{.flags = kControlUseFontMask, .font = kControlFontSmallSystemFont};
        SetControlFontStyle(control, &small);
    }

    // A control that the object draws itself. It takes the pointer, so that its help tag shows.
    void createPane() {
        const ::Rect place = controlRect();
        CreateUserPaneControl(getWindowRef(), &place, kControlSupportsEmbedding, &control);
        if (!control) return;
        const ControlUserPaneHitTestUPP everywhere = [](ControlRef, Point) { return kControlButtonPart; };
        SetControlData(control, kControlEntireControl, kControlUserPaneHitTestProcTag, sizeof everywhere, &everywhere);
        handleCompositedDrawEvent();
    }
    void invalidateControl() const {
        const ::Rect place = controlRect();
        if (control && IsWindowVisible(getWindowRef())) InvalWindowRect(getWindowRef(), &place);
    }

    ControlRef control = nullptr;
};

// An object that is a window with its children in it.
class WindowObject : public Object, public EventHandler {
public:
    WindowObject(Object* parent, const Attributes& attributes);
    ~WindowObject() override;
    WindowRef getWindowRef() const override { return window; }

protected:
    void createWindow(WindowClass windowClass, WindowAttributes attributes);
    virtual Rect getContentBounds() const = 0; // on the screen
    bool ownsWindow() const override { return true; }
    virtual bool isWindowShown() const { return visible; }
    virtual bool hidesWithPalettes() const { return true; }
    void updateNative() override;
    // Standard handling keeps presses in a window to itself; those who close at a press elsewhere must see them.
    static void passPressToApplication(EventRef event);
    bool contentContains(EventRef mouseEvent) const;

    WindowRef window = nullptr;
};

// Into the current port, centred in the area or against its left edge.
struct ImageStyle {
    bool left = false;
    bool dimmed = false;
};
void drawImage(const ::Rect& area, CGImageRef image, const ImageStyle& style = {});

} // namespace Tessary::Umbrane::Framework::Mac
