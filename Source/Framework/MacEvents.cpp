/*
 * Connects layout objects to Carbon windows, controls and events, and draws images into QuickDraw
 * ports. Events arrive at plain functions that get the object as user data and call its virtual
 * handlers, so the handlers have to be removed before the object goes. A WindowObject makes its
 * window from its content bounds; after that updateNative() brings the window's place and
 * visibility into line with the object.
 */
#include "Source/Framework/MacEvents.h"

#include "Platform/Controls/Appearance.h"
#include "Platform/Controls/HIView.h"
#include "Platform/Events/ClickMemory.h"
#include "Source/Framework/ItemFactory.h"
#include "Source/Palettes/PaletteWindows.h"
#include "Source/Program/WindowObjects.h"

namespace Tessary::Umbrane::Framework::Mac {

WindowRef windowOfParent(const Object& object) {
    const auto* parent = object.getParent<IMacObject>();
    return parent ? parent->getWindowRef() : nullptr;
}

// Adds the corner of the window's content: with the content at 100, 50 a local left of 10 and top
// of 20 become 110 and 70.
Rect toGlobal(WindowRef window, const Rect& local) {
    ::Rect content;
    if (window) GetWindowBounds(window, kWindowContentRgn, &content);
    return local.offset(content.left, content.top);
}

bool pressMovesOn(Point start, int slip) {
    // Waits from the latest position but compares with the start, so small steps add up to a drag.
    // The wait ends with false when the button is released, and then the press did not move on.
    for (Point now = start; WaitMouseMoved(now);) {
        GetGlobalMouse(&now);
        if (!AreOnePlace(now, start, slip)) return true;
    }
    return false;
}

// --- Handlers

OSStatus EventHandler::install(EventTargetRef target, EventHandlerUPP procedure, Types types,
                               EventHandlerRef& handler) {
    // One handler serves a target: later calls only add event types to it, and the procedure given
    // first stays.
    if (handler) return AddEventTypesToHandler(handler, types.size(), types.begin());
    return InstallEventHandler(target, procedure, types.size(), types.begin(), this, &handler);
}

OSStatus EventHandler::installControlEventHandler(Types types) {
    if (controlHandler) return AddEventTypesToHandler(controlHandler, types.size(), types.begin());
    // The control must exist already, so this can't be called before the object has made it.
    if (!getControlRef()) return paramErr;
    return InstallControlEventHandler(getControlRef(), baseControlEventHandler, types.size(), types.begin(), this,
                                      &controlHandler);
}

OSStatus EventHandler::installWindowEventHandler(Types types) {
    if (!getWindowRef()) return paramErr;
    const auto route = [](EventHandlerCallRef call, EventRef event, void* object) {
        return static_cast<EventHandler*>(object)->windowEventHandler(call, event);
    };
    return install(GetWindowEventTarget(getWindowRef()), route, types, windowHandler);
}

OSStatus EventHandler::installApplicationEventHandler(Types types) {
    const auto route = [](EventHandlerCallRef call, EventRef event, void* object) {
        return static_cast<EventHandler*>(object)->applicationEventHandler(call, event);
    };
    return install(GetApplicationEventTarget(), route, types, applicationHandler);
}

OSStatus EventHandler::baseControlEventHandler(EventHandlerCallRef call, EventRef event, void* object) {
    auto& self = *static_cast<EventHandler*>(object);
    // Drawing is offered to drawEventHandler() first, if the event brings a context. Any result
    // but eventNotHandledErr, an error too, ends it there; otherwise controlEventHandler() gets
    // the event like all others.
    if (GetEventClass(event) == kEventClassControl && GetEventKind(event) == kEventControlDraw) {
        const auto context = EventParameter<CGContextRef>(event, kEventParamCGContextRef, typeCGContextRef);
        if (const OSStatus status = context ? self.drawEventHandler(context) : eventNotHandledErr;
            status != eventNotHandledErr)
            return status;
    }
    return self.controlEventHandler(call, event);
}

void EventHandler::removeHandlers() {
    // Each reference is cleared as it is removed, so a second call does nothing and a later
    // install starts with a new handler.
    for (EventHandlerRef* handler : {&controlHandler, &windowHandler, &applicationHandler})
        if (*handler) RemoveEventHandler(std::exchange(*handler, nullptr));
}

// --- Windows

WindowObject::WindowObject(Object* parent, const Attributes& attributes) : Object(parent, attributes) {
    visible = false;
}

WindowObject::~WindowObject() {
    // The order matters: without handlers no event reaches an object that is half gone, and the
    // children go while the window that holds their controls still exists.
    removeHandlers();
    deleteChildren();
    if (IsValidWindowPtr(window)) DisposeWindow(window);
}

void WindowObject::createWindow(WindowClass windowClass, WindowAttributes attributes) {
    const ::Rect place = getContentBounds().getMacRect();
    if (CreateNewWindow(windowClass, attributes | kWindowStandardHandlerAttribute, &place, &window) != noErr) return;
    // Overlay windows are transparent, and a theme background would fill them.
    if (windowClass != kOverlayWindowClass) SetThemeWindowBackground(window, kThemeBrushDialogBackgroundActive, false);
    SetWindowTitle(window, TQzStringUTF8(caption).UTF8());
    // As a press in any other palette does.
    const auto endListAndTyping = [](EventHandlerCallRef, EventRef, void*) {
        const PressClosesList closes(nullptr);
        deactivate_obj_with_focus();
        // The press is only observed; reporting it as not handled lets it go on to the control
        // under it.
        return OSStatus{eventNotHandledErr};
    };
    const EventTypeSpec press{kEventClassMouse, kEventMouseDown};
    InstallWindowEventHandler(window, endListAndTyping, 1, &press, nullptr, nullptr);
}

void WindowObject::updateNative() {
    if (window) {
        ::Rect now;
        GetWindowBounds(window, kWindowContentRgn, &now);
        // The window is moved only when its place differs, which spares it needless bounds events.
        if (const ::Rect place = getContentBounds().getMacRect(); place != now)
            SetWindowBounds(window, kWindowContentRgn, &place);
        // Being put away is worked out here and not stored in the object, so a window that was
        // hidden for its own reasons stays hidden when the palettes come back.
        const bool shown = isWindowShown() && !(LayoutsArePutAway() && hidesWithPalettes());
        if (shown != IsWindowVisible(window)) ShowHide(window, shown);
    }
    Object::updateNative();
}

void WindowObject::passPressToApplication(EventRef event) {
    // With this option the event stays with the application's handlers and is not passed on from
    // there.
    if (GetEventClass(event) == kEventClassMouse && GetEventKind(event) == kEventMouseDown)
        SendEventToEventTargetWithOptions(event, GetApplicationEventTarget(), kEventTargetDontPropagate);
}

bool WindowObject::contentContains(EventRef mouseEvent) const {
    // The mouse location is global, as are the content bounds that place the window. PtInRect
    // counts the left and top edges as inside, the right and bottom ones not.
    const ::Rect content = getContentBounds().getMacRect();
    return PtInRect(EventParameter<Point>(mouseEvent, kEventParamMouseLocation, typeQDPoint), &content);
}

// --- Pictures

void drawImage(const ::Rect& area, CGImageRef image, const ImageStyle& style) {
    constexpr CGFloat kDimmed = 0.4f;
    GrafPtr port = nullptr;
    GetPort(&port);
    CGContextRef context = nullptr;
    if (!image || QDBeginCGContext(port, &context) != noErr) return;
    // QuickDraw counts down from the top, Core Graphics up from the bottom: in a port whose bottom
    // is 200, a rectangle with top 30 and height 40 starts at 130.
    const auto upward = [&](const Rect& r) {
        return CGRectMake(r.left - port->portRect.left, port->portRect.bottom - r.top - r.height, r.width, r.height);
    };
    const Rect room(area);
    const auto width = static_cast<int32_t>(CGImageGetWidth(image)),
               height = static_cast<int32_t>(CGImageGetHeight(image));
    // The image keeps its pixel size. One 16 wide in a room of 40 starts 12 from the left; a
    // larger one gets a negative offset and is cut by the clip on both sides.
    const CGRect place = upward({room.left + (style.left ? 0 : (room.width - width) / 2),
                                 room.top + (room.height - height) / 2, width, height});
    CGContextClipToRect(context, upward(room));
    // Only the bounding box of the port's clip is used, whatever its shape.
    if (!port->clip.empty()) CGContextClipToRect(context, upward(Rect(port->clip.bounds())));
    if (style.dimmed) CGContextSetAlpha(context, kDimmed);
    CGContextDrawImage(context, place, image);
    // Each context that was begun must be ended before QuickDraw uses the port again; the early
    // return above comes before there is one.
    QDEndCGContext(port, &context);
}

} // namespace Tessary::Umbrane::Framework::Mac
