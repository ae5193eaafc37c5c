// The tree of controls in each window, their state, and how clicks, keys and drawing reach them.
#include "Platform/Controls/Controls.h"

#include "Platform/Basics/Text.h"
#include "Platform/Controls/Appearance.h"
#include "Platform/Controls/ControlRecord.h"
#include "Platform/Drawing/CoreGraphics.h"
#include "Platform/Events/EventInternals.h"
#include "Platform/Events/Keys.h"
#include "Platform/Events/LateInput.h"
#include "Platform/Windows/Help.h"

#include <algorithm>
#include <cstring>
#include <map>
#include <set>
#include <utility>

namespace {

// Keeps a tree of controls for each window that has been given a record and carries clicks, keys,
// pointer moves and drawing to them. The first record made hands the window layer a set of
// functions, through which those requests come in. A click is sent as an event to the control's
// target; if no handler takes it, the standard handler tracks the press, lets the control react
// and then reports the hit. Handlers and actions may dispose of controls in the middle of this, so
// code that calls them holds a ControlWork and asks IsValidControlHandle before it touches the
// control again.
struct RootControl : Control {
    using Control::Control;
    void draw() override {}
    bool showsGround() const override { return false; }
    ControlPartCode partAt(Point) const override { return kControlNoPart; }
};

// The pointers own nothing. When a control is disposed of, bury clears those that point to it, so
// that none is left dangling.
struct WindowRecord {
    ControlRef root = nullptr;
    ControlRef focus = nullptr;
    // The active control under the pointer, the one drawn with its hover look.
    ControlRef hovered = nullptr;
    ControlRef pointed = nullptr; // under the pointer, also when it is inactive
    // A pointer to a palette member rather than a colour, so that each drawing reads the colour
    // from the palette in force.
    uint32_t Look::Palette::*ground = &Look::Palette::panel;
    bool hasGround = false; // the layer draws it when the window is drawn again
};

// References to entries of a std::map survive other insertions, so a record stays put until its
// own window is erased.
std::map<WindowRef, WindowRecord>& windows() {
    static std::map<WindowRef, WindowRecord> records;
    return records;
}

// The controls that may still be used. A handle is looked up here by its address alone, so one
// that is long gone can be tested without reading it.
std::set<ControlRef>& liveControls() {
    static auto& controls = *new std::set<ControlRef>; // the windows of drop-down lists outlast the statics
    return controls;
}

// How many ControlWork objects exist at the moment; the controls in the list below are deleted
// when the number returns to zero.
int workDepth = 0;
std::vector<std::unique_ptr<Control>> disposed;

// Null for a window that has no record. Unlike needRecord it makes none, so merely asking leaves
// no trace.
WindowRecord* recordOf(WindowRef window) {
    const auto found = windows().find(window);
    return found == windows().end() ? nullptr : &found->second;
}

Point localPoint(WindowRef window, Point global) {
    Rect content;
    GetWindowBounds(window, kWindowContentRgn, &content);
    // A Point holds v before h. With the content at top 100 and left 50, the global point v 130, h
    // 70 becomes v 30, h 20.
    return {static_cast<int16_t>(global.v - content.top), static_cast<int16_t>(global.h - content.left)};
}

ControlRef controlAt(ControlRef control, Point where, bool activeOnly) {
    // From the last child to the first, because the last one lies on top.
    for (auto child = control->children.rbegin(); child != control->children.rend(); ++child) {
        // A child is reached only inside its container's bounds, even if its own reach further.
        if (!(*child)->visible || !PtInRect(where, &(*child)->bounds)) continue;
        // The innermost control wins over the container around it.
        if (ControlRef inner = controlAt(*child, where, activeOnly)) return inner;
        // A control that has no part here, or is inactive when active ones are wanted, lets the
        // search go on to its siblings below.
        if ((!activeOnly || (*child)->isActive()) && (*child)->partAt(where) != kControlNoPart) return *child;
    }
    return nullptr;
}

// --- Drawing

void drawOne(ControlRef control) {
    // Without handlers there is nobody to ask, so the event is spared. GetControlEventTarget sets
    // the flag.
    if (!control->hasHandlers) return control->draw();
    CGContextRef context = nullptr;
    const OwnedEvent owned = MakeEvent(kEventClassControl, kEventControlDraw);
    const EventRef event = owned.get();
    SetParameter(event, kEventParamDirectObject, typeControlRef, control);
    // Handlers in a composited window get a context whose origin is the control's upper left
    // corner and which is clipped to its size.
    if (IsComposited(control->window) && QDBeginCGContext(GetWindowPort(control->window), &context) == noErr) {
        FlipContext(context);
        const Rect& b = control->bounds;
        CGContextTranslateCTM(context, b.left, b.top);
        CGContextClipToRect(context, CGRectMake(0, 0, RectWidthOf(b), RectHeightOf(b)));
        SetParameter(event, kEventParamCGContextRef, typeCGContextRef, context);
    }
    // Not passed on to the window. Outside a context the standard handler behind this target does
    // the drawing itself.
    const OSStatus status = SendEventToEventTargetWithOptions(event, control->target, kEventTargetDontPropagate);
    if (context) {
        QDEndCGContext(GetWindowPort(control->window), &context);
        // With a context the standard handler declines, and the control is drawn here once the
        // port accepts drawing again. The handlers may have disposed of it.
        if (status == eventNotHandledErr && IsValidControlHandle(control)) control->draw();
    }
}

void drawTree(ControlRef control, const Rect* area) {
    if (!control->visible) return;
    // Skips a container with everything in it when it misses the area. The root has no parent and
    // is not tested.
    if (control->parent && area && !Region(control->bounds).touches(*area)) return;
    drawOne(control);
    // A copy, since a drawing handler may add or remove children during the loop; those that have
    // gone are passed over below.
    const std::vector<ControlRef> children = control->children;
    for (ControlRef child : children) {
        if (IsValidControlHandle(child)) drawTree(child, area);
    }
}

// --- What windows ask of their controls

bool clickControls(WindowRef window, const EventRecord& event) {
    const ControlWork work;
    const Point local = localPoint(window, event.where);
    ControlPartCode part = kControlNoPart;
    ControlRef control = FindControlUnderMouse(local, window, &part);
    HMHideTag();
    if (!control || !control->isActive()) {
        // A press on the bare ground takes the focus away and is left to the window. One on an
        // inactive control counts as taken but does nothing.
        if (!control) ClearKeyboardFocus(window);
        return control != nullptr;
    }
    const OwnedEvent owned = MakeEvent(kEventClassControl, kEventControlClick);
    const EventRef click = owned.get();
    // Ticks are sixtieths of a second, so 600 become 10 seconds. Without a time the event keeps
    // the one it was made with.
    if (event.when) click->time = event.when / 60.0; // of the press: a pen's samples are found by it
    SetParameter(click, kEventParamDirectObject, typeControlRef, control);
    SetParameter(click, kEventParamMouseLocation, typeQDPoint, event.where);
    SetParameter(click, kEventParamWindowMouseLocation, typeQDPoint, local);
    SetParameter(click, kEventParamKeyModifiers, typeUInt32, uint32_t{event.modifiers});
    SetParameter(click, kEventParamControlPart, typeControlPartCode, part);
    const OSStatus status = SendEventToEventTargetWithOptions(click, control->target, kEventTargetDontPropagate);
    // An error from a handler counts as taken too; only an event that nobody handled goes back to
    // the window.
    return status != eventNotHandledErr;
}

bool keyControls(WindowRef window, const EventRecord& event) {
    const ControlWork work;
    const WindowRecord* record = recordOf(window);
    if (!record || (event.what != keyDown && event.what != autoKey)) return false;
    EndHelpAtKey(event);
    // Tab with the command or option key is no move of the focus and goes to the control like
    // other keys.
    const bool isTab = (event.message & charCodeMask) == kTabCharacter && !(event.modifiers & (cmdKey | optionKey));
    if (!record->focus) return false;
    // Kept apart from the record, because handling the key may move the focus while the hit still
    // belongs to this control.
    ControlRef focus = record->focus;
    if (isTab) {
        event.modifiers& shiftKey ? ReverseKeyboardFocus(window) : AdvanceKeyboardFocus(window);
        // Taken even if there was nowhere else to go, so that the tab does not end up as a key for
        // the program.
        return true;
    }
    const ControlPartCode part = HandleControlKey(focus, event);
    if (part != kControlNoPart && IsValidControlHandle(focus)) TellHit(focus, part);
    return part != kControlNoPart;
}

// The field that takes the keys, wherever its window stands among the others.
struct {
    WindowRef window = nullptr;
    EventLoopTimerRef blinker = nullptr;
} typing;

void blink(EventLoopTimerRef, void*) {
    // A missing window, or one without a focus, makes the tick do nothing.
    if (const WindowRecord* record = recordOf(typing.window); record && record->focus) record->focus->idle();
}

void typeInto(WindowRef window) {
    constexpr double kBlinkSeconds = 0.1;
    if (typing.window == window) return;
    typing.window = window;
    // One timer serves whichever window is being typed into. It runs on when typing moves from one
    // window to another and stops when there is none. At 0.1 seconds the focused control gets
    // about ten calls of idle a second.
    if (window && !typing.blinker) {
        InstallEventLoopTimer(GetMainEventLoop(), kBlinkSeconds, kBlinkSeconds, blink, nullptr, &typing.blinker);
    } else if (!window && typing.blinker) {
        RemoveEventLoopTimer(std::exchange(typing.blinker, nullptr));
    }
}

// A hidden window gets no keys, but it is remembered and gets them again once it is shown.
WindowRef typingWindow() { return typing.window && IsWindowVisible(typing.window) ? typing.window : nullptr; }

// A press in another window ends the work in a palette's field. A dialog below an alert keeps its own.
void pressControls(WindowRef window) {
    // The focus stays if the press is in the field's own window, if that window is the front one
    // that does not float, or if it is blocked.
    if (typing.window && typing.window != window && typing.window != FrontNonFloatingWindow() &&
        !IsWindowBlocked(typing.window)) {
        ClearKeyboardFocus(typing.window);
    }
}

void hoverControls(WindowRef window, const Point* local) {
    WindowRecord* record = recordOf(window);
    if (!record) return;
    // Two searches: help tags also belong to inactive controls, while the hover look is for active
    // ones. Without a point the pointer has left the window and both come out null.
    ControlRef pointed = local ? controlAt(record->root, *local, false) : nullptr;
    if (pointed != record->pointed) TrackControlHelp(record->pointed = pointed);
    ControlRef under = local ? controlAt(record->root, *local, true) : nullptr;
    if (under == record->hovered) return;
    // Must be read before the exchange below replaces the control.
    const bool wasText = record->hovered && record->hovered->hasTextCursor();
    if (ControlRef before = std::exchange(record->hovered, under)) {
        // The flag changes before the drawing, as state() reads it to choose the look.
        before->hovered = false;
        if (before->showsHover()) before->refresh();
    }
    if (under) {
        under->hovered = true;
        if (under->showsHover()) under->refresh();
    }
    const bool isText = under && under->hasTextCursor();
    // The cursor is set only on passing between text and other ground, not at every move.
    if (isText != wasText) SetThemeCursor(isText ? kThemeIBeamCursor : kThemeArrowCursor);
}

void activateControls(WindowRef window, bool active) {
    // The focus itself stays in the record while the window is behind, so it is there again when
    // the window returns.
    if (const WindowRecord* record = recordOf(window); record && record->focus) record->focus->windowActivated(active);
}

void drawControls(WindowRef window, RgnHandle area) {
    const WindowRecord* record = recordOf(window);
    if (!record) return;
    const ControlWork work;
    const PortGuard port(GetWindowPort(window));
    // Without a region the whole port is drawn. Otherwise the bounding rectangle of the region
    // decides what is drawn; finer limits are up to the clip.
    const Rect bounds = area ? area->bounds() : GetWindowPort(window)->portRect;
    // The ground comes first, or it would cover the controls.
    if (record->hasGround) Look::fill(bounds, Look::colours().*record->ground);
    drawTree(record->root, &bounds);
}

void disposeControls(WindowRef window) {
    const ControlWork work;
    const WindowRecord* record = recordOf(window);
    if (!record) return;
    // Ends the timer's interest in this window before its record goes.
    if (typing.window == window) typeInto(nullptr);
    // Before the record is erased, as bury still looks it up to clear the focus and the pointers.
    // The memory itself is freed when the outermost ControlWork ends.
    DisposeControl(record->root);
    windows().erase(window);
}

EventTargetRef controlTargetAt(WindowRef window, Point local) {
    if (const WindowRecord* record = recordOf(window))
        for (const Control* control : record->root->children)
            if (control->isShown() && PtInRect(local, &control->wheelArea)) return control->target;
    ControlRef control = FindControlUnderMouse(local, window, nullptr);
    return control ? control->target : nullptr;
}

WindowRecord& needRecord(WindowRef window) {
    // A local static is set up once, so the functions are handed over with the first record and
    // not again.
    static const bool told = [] {
        UseWindowControls({clickControls, keyControls, typingWindow, pressControls, hoverControls, activateControls,
                           drawControls, disposeControls, controlTargetAt});
        return true;
    }();
    static_cast<void>(told);
    WindowRecord& record = windows()[window];
    if (!record.root) {
        // Nearly the full range of 16-bit coordinates, so that the root encloses whatever is
        // placed in it.
        const Rect everything{-32767, -32767, 32767, 32767};
        auto root = std::make_unique<RootControl>(window, everything);
        record.root = root.get();
        // From here on a plain pointer stands for ownership; bury puts it back into a unique_ptr.
        liveControls().insert(root.release());
    }
    return record;
}

// --- What a control does with events that no handler took

OSStatus scrollNearby(ControlRef control, EventRef event) {
    const int delta = EventParameter<int32_t>(event, kEventParamMouseWheelDelta, typeSInt32);
    const bool sideways =
        EventParameter<uint16_t>(event, kEventParamMouseWheelAxis, typeMouseWheelAxis) == kEventMouseWheelAxisX;
    // From the control outwards: a control with nothing to scroll leaves the notch to its
    // container. If none takes it, the event stays unhandled.
    for (; control; control = control->parent) {
        if (control->wheel(delta, sideways)) return noErr;
    }
    return eventNotHandledErr;
}

OSStatus standardHandling(ControlRef control, EventRef event) {
    // A handler that ran before this one may have disposed of the control.
    if (!IsValidControlHandle(control)) return eventNotHandledErr;
    // Wheel events are of the mouse class, so they must be picked out before the test for control
    // events.
    if (GetEventClass(event) == kEventClassMouse && GetEventKind(event) == kEventMouseWheelMoved) {
        return scrollNearby(control, event);
    }
    if (GetEventClass(event) != kEventClassControl) return eventNotHandledErr;
    switch (GetEventKind(event)) {
    case kEventControlDraw: {
        // In a context the port takes no other drawing; the caller draws the control when the context is closed.
        if (EventParameter<CGContextRef>(event, kEventParamCGContextRef, typeCGContextRef)) return eventNotHandledErr;
        control->draw();
        return noErr;
    }
    case kEventControlClick: {
        const Point global = EventParameter<Point>(event, kEventParamMouseLocation, typeQDPoint);
        const auto modifiers = EventParameter<uint32_t>(event, kEventParamKeyModifiers, typeUInt32);
        // kControlOwnAction stands for the action stored in the control, which HandleControlClick
        // looks up.
        const ControlPartCode part = HandleControlClick(control, localPoint(control->window, global),
                                                        static_cast<EventModifiers>(modifiers), kControlOwnAction);
        // The hit is told after tracking has ended with a part, that is, not when the button came
        // up outside.
        if (part != kControlNoPart && IsValidControlHandle(control)) TellHit(control, part);
        // Handled even when nothing was hit, so that clickControls reports the press as taken.
        return noErr;
    }
    default:
        return eventNotHandledErr;
    }
}

// Takes the control out of its container's list. The root and loose controls have no parent and
// pass through unchanged.
void unlink(ControlRef control) {
    if (control->parent) std::erase(control->parent->children, control);
    control->parent = nullptr;
}

// Makes a control and all beneath it invalid at once, children first, while their memory stays
// until the outermost ControlWork ends.
void bury(ControlRef control) {
    for (ControlRef child : std::vector(control->children))
        bury(child);
    if (WindowRecord* record = recordOf(control->window)) {
        if (record->focus == control) record->focus = nullptr;
        if (record->hovered == control) record->hovered = nullptr;
        if (record->pointed == control) record->pointed = nullptr;
    }
    HMSetControlHelpContent(control, nullptr); // or the next control at this address would show its tag
    liveControls().erase(control);
    disposed.emplace_back(control);
}

ControlRef nextFocus(const std::vector<ControlRef>& order, ControlRef from, int direction) {
    if (order.empty()) return nullptr;
    const auto at = std::ranges::find(order, from);
    // When the focus is nowhere in the list, going forward starts at the first control and going
    // back at the last.
    if (at == order.end()) return direction > 0 ? order.front() : order.back();
    // The size is added so that a step back from the first wraps round: with three controls, (0 +
    // 3 - 1) % 3 is 2, the last.
    return order[(at - order.begin() + order.size() + direction) % order.size()];
}

void collectFocusable(ControlRef control, std::vector<ControlRef>& order) {
    for (ControlRef child : control->children) {
        // A hidden or inactive container shuts out everything inside it as well.
        if (!child->visible || !child->active) continue;
        if (child->takesFocus()) order.push_back(child);
        collectFocusable(child, order);
    }
}

// As people read: row by row, whatever the order in which the controls were made.
bool readsBefore(const Control* a, const Control* b) {
    constexpr int kRowHeight = 12;
    const auto row = [](const Control* control) { // a tall one stands where it begins
        // Rows go by the middle of a control, with its height counted up to that of a dialog
        // control. Middles at 30 and 35 both give row 2; 36 begins row 3.
        return (control->bounds.top + std::min(RectHeightOf(control->bounds), Look::kDialogControlHeight) / 2) /
               kRowHeight;
    };
    return std::pair(row(a), a->bounds.left) < std::pair(row(b), b->bounds.left);
}

OSStatus moveFocus(WindowRef window, int direction) {
    const WindowRecord* record = recordOf(window);
    if (!record) return errControlNotFound;
    std::vector<ControlRef> order;
    collectFocusable(record->root, order);
    // Stable, so controls with the same row and left edge stay in the order of the tree.
    std::ranges::stable_sort(order, readsBefore);
    ControlRef next = nextFocus(order, record->focus, direction);
    return next ? SetKeyboardFocus(window, next, kControlFocusNextPart) : errControlNotFound;
}

} // namespace

// --- The record

Control::Control(WindowRef owner, const Rect& place) : window(owner), bounds(place) {
    target = NewEventTarget(GetWindowEventTarget(owner));
    // The handler keeps a bare pointer to the control, which holds because the destructor disposes
    // of the target.
    SetStandardHandler(target, [this](EventRef event) { return standardHandling(this, event); });
}

Control::~Control() { DisposeEventTarget(target); }

bool Control::isShown() const {
    for (const Control* control = this; control; control = control->parent) {
        if (!control->visible) return false;
    }
    // The window is checked for validity first, since a loose control may have none.
    return IsValidWindowPtr(window) && IsWindowVisible(window);
}

bool Control::isActive() const {
    for (const Control* control = this; control; control = control->parent) {
        if (!control->active) return false;
    }
    return true;
}

Look::State Control::state() const {
    const WindowRecord* record = recordOf(window);
    return {.active = isActive(),
            .pressed = pressedPart != kControlNoPart,
            .hover = hovered,
            .focus = record && record->focus == this,
            .on = value != 0};
}

void Control::refresh() {
    if (!isShown()) return;
    if (IsComposited(window)) {
        // Drawing waits for the window's update, where the ground and whatever lies beneath are
        // drawn too.
        InvalWindowRect(window, &bounds);
        return;
    }
    const ControlWork work;
    const PortGuard port(GetWindowPort(window));
    // The old look would otherwise shine through wherever the new one leaves the ground bare.
    if (showsGround()) Look::fill(bounds, WindowGround(window));
    drawTree(this, nullptr);
}

void Control::setText(std::string utf8) {
    // Compares with what text() answers, which a kind of control may override. Setting the same
    // text again neither calls the hook nor draws.
    if (utf8 == text()) return;
    title = std::move(utf8);
    titleChanged();
    refresh();
}

ControlPartCode Control::track(Point where, ControlPartCode part, EventModifiers, ControlActionUPP run) {
    // Redraws only when the pointer crosses the edge, not at every step of the press.
    const auto press = [&](ControlPartCode shown) {
        if (pressedPart == shown) return;
        pressedPart = shown;
        refresh();
    };
    do {
        press(PtInRect(where, &bounds) ? part : kControlNoPart);
        // The action runs at once and then at each step while the pointer is inside, at least
        // about every 0.05 seconds. So a held button repeats.
        if (run && pressedPart != kControlNoPart) run(this, part);
    } while (IsValidControlHandle(this) && FollowPress(window, &where));
    if (!IsValidControlHandle(this)) return kControlNoPart;
    // Taken before the release clears the pressed part. A lost press counts as released outside.
    const ControlPartCode result = IsPressLost() ? kControlNoPart : pressedPart;
    press(kControlNoPart);
    return result;
}

ControlWork::ControlWork() { ++workDepth; }
ControlWork::~ControlWork() {
    // The list is emptied before its controls are deleted, so a destructor that disposes of others
    // adds to a fresh list. With two nested works, the inner one frees nothing.
    if (--workDepth == 0) std::exchange(disposed, {}).clear();
}

bool FollowPress(WindowRef window, Point* where) {
    if (!IsValidWindowPtr(window)) return false;
    MouseTrackingResult result = 0;
    const OSStatus status = TrackMouseLocationWithOptions(GetWindowPort(window), 0, 0.05, where, nullptr, &result);
    // Running out of time is no failure here: the press goes on and the caller gets its next step.
    // Other errors end it.
    return (status == noErr || result == kMouseTrackingTimedOut) && result != kMouseTrackingMouseUp;
}

OSStatus SendControlEvent(ControlRef control, uint32_t kind, ControlPartCode part, uint32_t options) {
    const OwnedEvent owned = MakeEvent(kEventClassControl, kind);
    const EventRef event = owned.get();
    SetParameter(event, kEventParamDirectObject, typeControlRef, control);
    SetParameter(event, kEventParamControlPart, typeControlPartCode, part);
    return SendEventToEventTargetWithOptions(event, control->target, options);
}

// No options are given, so the event may travel on from the control to its window.
void TellHit(ControlRef control, ControlPartCode part) { SendControlEvent(control, kEventControlHit, part, 0); }

bool IsComposited(WindowRef window) {
    WindowAttributes attributes = 0;
    return GetWindowAttributes(window, &attributes) == noErr && (attributes & kWindowCompositingAttribute);
}

// Hidden or inactive containers count, so hiding a group also frees the focus of a field deep
// inside it.
void DropLostFocus(WindowRef window) {
    const WindowRecord* record = recordOf(window);
    if (!record || !record->focus) return;
    if (!IsControlVisible(record->focus) || !record->focus->isActive()) ClearKeyboardFocus(window);
}

bool HasWindowGround(WindowRef window) {
    const WindowRecord* record = recordOf(window);
    return record && record->hasGround;
}

uint32_t WindowGround(WindowRef window) {
    const WindowRecord* record = recordOf(window);
    // A window without a record gets the panel colour, the same as a fresh record.
    return Look::colours().*(record ? record->ground : &Look::Palette::panel);
}

void SetWindowGround(WindowRef window, uint32_t Look::Palette::*colour) {
    // Makes the record if need be, so the ground can be set before the first control exists.
    // Nothing is drawn here.
    WindowRecord& record = needRecord(window);
    record.ground = colour;
    record.hasGround = true;
}

void RedrawWindowArea(WindowRef window, const Rect& area) {
    if (!IsValidWindowPtr(window)) return;
    const PortGuard port(GetWindowPort(window));
    const ClipGuard clip;
    // Cut with the clip already in force, so the drawing cannot spill beyond what the caller
    // allowed.
    Region inside = GetWindowPort(window)->clip & Region(area);
    SetClip(&inside);
    drawControls(window, &inside);
}

OSStatus CopyControlData(const void* from, size_t length, size_t size, void* data, size_t* actualSize) {
    // The full length, even when less is copied, so that the caller can tell that its buffer was
    // too small.
    if (actualSize) *actualSize = length;
    if (data) std::memcpy(data, from, std::min(length, size));
    return noErr;
}

ControlRef InstallControl(std::unique_ptr<Control> control) {
    // Fetched while the control is still owned here, as this may have to make the window's record
    // and root.
    ControlRef root = needRecord(control->window).root;
    ControlRef made = control.release();
    made->parent = root;
    root->children.push_back(made);
    // Before the first drawing, because the handle must already count as valid when it is drawn.
    liveControls().insert(made);
    made->refresh();
    return made;
}

// The control is valid but belongs to no tree, so neither the drawing of a window nor a search for
// clicks finds it until it is embedded.
ControlRef InstallLooseControl(std::unique_ptr<Control> control) {
    return *liveControls().insert(control.release()).first;
}

// --- The tree

OSStatus CreateRootControl(WindowRef window, ControlRef* root) {
    *root = needRecord(window).root;
    return noErr;
}

// Makes the root when the window has none yet.
OSStatus GetRootControl(WindowRef window, ControlRef* root) { return CreateRootControl(window, root); }

bool IsValidControlHandle(ControlRef control) { return liveControls().contains(control); }

void DisposeControl(ControlRef control) {
    // Null and a control that is already disposed of end here, so a second call does no harm.
    if (!IsValidControlHandle(control)) return;
    const ControlWork work;
    const WindowRef window = control->window;
    const Rect area = control->bounds;
    // Asked before unlink, which cuts the chain of containers. The root has no parent, so closing
    // a window asks for no redrawing.
    const bool wasShown = control->parent && control->isShown();
    unlink(control);
    bury(control);
    if (wasShown && IsComposited(window)) InvalWindowRect(window, &area);
}

WindowRef GetControlOwner(ControlRef control) { return control->window; }

OSStatus EmbedControl(ControlRef control, ControlRef container) {
    // Refuses a container that is the control itself or lies inside it, which would close the tree
    // into a ring.
    for (const Control* one = container; one; one = one->parent) {
        if (one == control) return paramErr;
    }
    // Leaves the old container first, so that the control is in one list only. Its bounds stay,
    // being in window coordinates, and it lands on top of its new siblings.
    unlink(control);
    control->parent = container;
    container->children.push_back(control);
    return noErr;
}

OSStatus GetSuperControl(ControlRef control, ControlRef* parent) {
    *parent = control->parent;
    // The root is the usual case without a container; the parent given back is then null.
    return control->parent ? noErr : errControlNotFound;
}

// --- Drawing, clicks and keys

void Draw1Control(ControlRef control) {
    const ControlWork work;
    if (!control->isShown()) return;
    const PortGuard port(GetWindowPort(control->window));
    // Draws at once even in a composited window, but there the ground is left alone.
    if (control->showsGround() && !IsComposited(control->window)) {
        Look::fill(control->bounds, WindowGround(control->window));
    }
    drawTree(control, nullptr);
}

void DrawControls(WindowRef window) { drawControls(window, nullptr); }
void UpdateControls(WindowRef window, RgnHandle area) { drawControls(window, area); }

// Also finds inactive controls, so that a press on one is not mistaken for a press on the ground.
// Without a control the part is kControlNoPart.
ControlRef FindControlUnderMouse(Point local, WindowRef window, ControlPartCode* part) {
    const WindowRecord* record = recordOf(window);
    ControlRef control = record ? controlAt(record->root, local, false) : nullptr;
    if (part) *part = control ? control->partAt(local) : kControlNoPart;
    return control;
}

ControlPartCode FindControl(Point local, WindowRef window, ControlRef* control) {
    const WindowRecord* record = recordOf(window);
    *control = record ? controlAt(record->root, local, true) : nullptr;
    // Here inactive controls are passed over, so an active one beneath may be found instead.
    return *control ? (*control)->partAt(local) : kControlNoPart;
}

ControlPartCode TestControl(ControlRef control, Point local) {
    return control->isShown() && control->isActive() && PtInRect(local, &control->bounds) ? control->partAt(local)
                                                                                          : kControlNoPart;
}

ControlPartCode TrackControl(ControlRef control, Point local, ControlActionUPP action) {
    // The old call knows no modifier keys, so none are reported.
    return HandleControlClick(control, local, 0, action);
}

ControlPartCode HandleControlClick(ControlRef control, Point local, EventModifiers modifiers, ControlActionUPP action) {
    if (!IsValidControlHandle(control) || !control->isActive() || IsOtherButtonPress()) return kControlNoPart;
    const ControlWork work;
    const ControlPartCode part = control->partAt(local);
    if (part == kControlNoPart) return part;
    // A text field takes the focus before tracking starts, so that it is ready for the selection
    // made by the press.
    if (control->hasTextCursor()) {
        SetKeyboardFocus(control->window, control, part);
    } else if (const WindowRecord* record = recordOf(control->window); record && record->focus != control) {
        // A press elsewhere ends the work in a field.
        if (record->focus && record->focus->hasTextCursor() && control->takesFocus())
            ClearKeyboardFocus(control->window);
    }
    // Moving the focus runs handlers, which may have disposed of the control.
    if (!IsValidControlHandle(control)) return kControlNoPart;
    const ControlActionUPP run = action == kControlOwnAction ? control->action : action;
    const ControlPartCode result = control->track(local, part, modifiers, run);
    // The control reacts by itself first, a caller such as standardHandling tells the handlers
    // afterwards, so they find the new state.
    if (result != kControlNoPart && IsValidControlHandle(control)) control->hit(result);
    return result;
}

OSStatus HandleControlSetCursor(ControlRef control, Point local, EventModifiers modifiers, bool* cursorWasSet) {
    const OwnedEvent owned = MakeEvent(kEventClassControl, kEventControlSetCursor);
    const EventRef event = owned.get();
    SetParameter(event, kEventParamDirectObject, typeControlRef, control);
    SetParameter(event, kEventParamMouseLocation, typeQDPoint, local);
    SetParameter(event, kEventParamKeyModifiers, typeUInt32, uint32_t{modifiers});
    const OSStatus status = SendEventToEventTargetWithOptions(event, control->target, kEventTargetDontPropagate);
    *cursorWasSet = status == noErr;
    // A handler's cursor goes first; the text cursor is the fallback for fields that nobody
    // answered for.
    if (status != noErr && IsValidControlHandle(control) && control->hasTextCursor()) {
        *cursorWasSet = SetThemeCursor(kThemeIBeamCursor) == noErr;
    }
    return noErr;
}

ControlPartCode HandleControlKey(ControlRef control, const EventRecord& event) {
    if (!IsValidControlHandle(control) || !control->isActive()) return kControlNoPart;
    // The key may lead to the control's own disposal, and its memory must last until key returns.
    const ControlWork work;
    return control->key(event);
}

// --- The keyboard focus

OSStatus SetKeyboardFocus(WindowRef window, ControlRef control, ControlPartCode part) {
    WindowRecord& record = needRecord(window);
    if (part == kControlFocusNoPart) control = nullptr;
    // Moving the focus to where it is sends no events, which also ends the round when a tab finds
    // a single control.
    if (record.focus == control) return noErr;
    // Refused before the old focus is touched, so a failed call leaves everything as it was.
    if (control && (!control->takesFocus() || !control->isActive())) return errControlNotFound;
    const ControlWork work;
    // Handlers may move the focus again, or dispose of controls.
    if (typing.window == window) typeInto(nullptr);
    // The record is emptied before the old control is told, so a handler that moves the focus
    // again does not tell it a second time.
    if (ControlRef before = std::exchange(record.focus, nullptr)) {
        SendControlEvent(before, kEventControlSetFocusPart, kControlFocusNoPart, kEventTargetDontPropagate);
        if (IsValidControlHandle(before)) {
            before->focusChanged(false);
            before->refresh();
        }
    }
    // If a handler has meanwhile given the focus to another control, that choice stands. The
    // record is looked up afresh because the window may have gone too.
    if (!control || !IsValidControlHandle(control) || !recordOf(window) || recordOf(window)->focus) return noErr;
    recordOf(window)->focus = control;
    // Starts the timer for fields with a text cursor only; other controls with the focus do
    // without.
    if (control->hasTextCursor()) typeInto(window);
    SendControlEvent(control, kEventControlSetFocusPart, control->partAt({control->bounds.top, control->bounds.left}),
                     kEventTargetDontPropagate);
    if (!IsValidControlHandle(control)) return noErr;
    control->focusChanged(true);
    control->refresh();
    return noErr;
}

OSStatus GetKeyboardFocus(WindowRef window, ControlRef* control) {
    const WindowRecord* record = recordOf(window);
    *control = record ? record->focus : nullptr;
    return noErr;
}

OSStatus ClearKeyboardFocus(WindowRef window) {
    // The test keeps a window without controls from getting a record, which SetKeyboardFocus would
    // make.
    return recordOf(window) ? SetKeyboardFocus(window, nullptr, kControlFocusNoPart) : noErr;
}
OSStatus AdvanceKeyboardFocus(WindowRef window) { return moveFocus(window, 1); }
OSStatus ReverseKeyboardFocus(WindowRef window) { return moveFocus(window, -1); }

EventTargetRef GetControlEventTarget(ControlRef control) {
    if (!IsValidControlHandle(control)) return nullptr;
    // Asking for the target is enough to count, since handlers can be installed on it from
    // outside. From then on drawing goes through events.
    control->hasHandlers = true;
    return control->target;
}

OSStatus InstallControlEventHandler(ControlRef control, EventHandlerUPP handler, size_t count,
                                    const EventTypeSpec* types, void* data, EventHandlerRef* installed) {
    // Goes through GetControlEventTarget so that the control is marked as having handlers;
    // otherwise a drawing handler would not be called.
    return InstallEventHandler(GetControlEventTarget(control), handler, count, types, data, installed);
}
