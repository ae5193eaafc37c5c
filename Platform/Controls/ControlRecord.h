// What stands behind a ControlRef, for the layer itself: one class for each kind of control.
#pragma once

#include "Platform/Controls/Controls.h"
#include "Platform/Drawing/QuickDraw.h"
#include "Platform/Look/Look.h"

#include <memory>
#include <string>
#include <vector>

struct Control {
    Control(WindowRef owner, const Rect& place);
    virtual ~Control();
    Control(const Control&) = delete;
    Control& operator=(const Control&) = delete;

    // Draws the control alone, on a ground that is there already; its port is current.
    virtual void draw() = 0;
    // Whether the ground shows through, so that it must be drawn before the control changes its look.
    virtual bool showsGround() const { return true; }
    // Whether the control looks different under the pointer.
    virtual bool showsHover() const { return true; }
    virtual ControlPartCode partAt(Point) const { return kControlButtonPart; }
    // Follows a press to its release. The part, or 0 when it was released outside.
    virtual ControlPartCode track(Point where, ControlPartCode part, EventModifiers modifiers, ControlActionUPP action);
    // After a press or a key has hit the control: what it does by itself.
    virtual void hit(ControlPartCode) {}

    virtual bool takesFocus() const { return false; }
    virtual void focusChanged(bool) {}
    // Of the control with the focus: its window comes to the front or leaves it.
    virtual void windowActivated(bool active) { focusChanged(active); }
    virtual ControlPartCode key(const EventRecord&) { return kControlNoPart; }
    virtual void idle() {}
    // Notches away from the user; false when there is nothing to scroll.
    virtual bool wheel(int, bool) { return false; }
    virtual bool hasTextCursor() const { return false; }

    virtual std::string text() const { return title; }
    virtual void boundsChanged() {}
    virtual void valueChanged() {}
    virtual void titleChanged() {}
    virtual void fontChanged() {}
    virtual void bestSize(int*, int*) {}
    virtual OSStatus setData(ControlPartCode, OSType, size_t, const void*) { return errDataNotSupported; }
    virtual OSStatus getData(ControlPartCode, OSType, size_t, void*, size_t*) { return errDataNotSupported; }

    bool isShown() const;  // with all its containers, in a visible window
    bool isActive() const; // with all its containers
    Look::State state() const;
    // Draws the control again: now, or with the next update of a composited window.
    void refresh();
    void setText(std::string utf8);

    WindowRef window;
    EventTargetRef target = nullptr;
    Control* parent = nullptr;
    std::vector<Control*> children; // the last one lies on top
    Rect bounds;
    Rect wheelArea; // over which the wheel turns the control, beside its own bounds
    bool visible = true;
    bool active = true;
    ControlPartCode pressedPart = kControlNoPart;
    bool hovered = false;
    bool hasHandlers = false; // the program may have installed some
    int32_t value = 0, minimum = 0, maximum = 1, viewSize = 0;
    std::string title; // UTF-8
    Typeface font = Look::dialogFont();
    ControlFontStyleRec style;
    uint32_t features = 0;
    void* reference = nullptr;
    ControlActionUPP action = nullptr;
    bool liveTracking = false;
    bool autoToggle = false;
};

// Puts a new control on top of the others in its window.
ControlRef InstallControl(std::unique_ptr<Control> control);
// One that has no window yet; its visibility is the caller's.
ControlRef InstallLooseControl(std::unique_ptr<Control> control);
OSStatus CreateTabsControl(WindowRef window, const Rect* bounds, ControlRef* control);
template <class Kind, class... Arguments>
OSStatus MakeControl(ControlRef* out, WindowRef window, const Rect* bounds, Arguments&&... arguments) {
    if (!window || !bounds || !out) return paramErr;
    *out = InstallControl(std::make_unique<Kind>(window, *bounds, std::forward<Arguments>(arguments)...));
    return noErr;
}

// Keeps controls that are disposed of meanwhile in memory until the outermost one of these goes.
class ControlWork {
public:
    ControlWork();
    ~ControlWork();
    ControlWork(const ControlWork&) = delete;
    ControlWork& operator=(const ControlWork&) = delete;
};

// Waits for the next step of a press: false when the button is up. Answers after a twentieth of a second at the latest.
bool FollowPress(WindowRef window, Point* where);
// Tells handlers that the control was hit, and the window after them.
void TellHit(ControlRef control, ControlPartCode part);
OSStatus SendControlEvent(ControlRef control, uint32_t kind, ControlPartCode part, uint32_t options);

bool IsComposited(WindowRef window);
// The focus leaves a control that can no longer be seen or used.
void DropLostFocus(WindowRef window);

// The colour on which the controls of a window stand.
uint32_t WindowGround(WindowRef window);
// The port of a window, ready for an image to be drawn upright into a local rectangle; 40 % strong when dimmed.
void DrawImageInWindow(WindowRef window, const Rect& area, CGImageRef image, bool dimmed);

void SetWindowGround(WindowRef window, uint32_t Look::Palette::*colour);
// Whether the layer draws the ground; else the program does.
bool HasWindowGround(WindowRef window);
// Draws ground and controls of an area, in the window's port.
void RedrawWindowArea(WindowRef window, const Rect& area);

// Copies a value out in the way of GetControlData.
OSStatus CopyControlData(const void* from, size_t length, size_t size, void* data, size_t* actualSize);
template <class Value>
bool ReadControlData(Value* value, size_t size, const void* data) {
    if (size != sizeof(Value) || !data) return false;
    *value = *static_cast<const Value*>(data);
    return true;
}
