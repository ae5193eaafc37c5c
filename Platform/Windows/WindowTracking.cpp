// What the pointer meets in a window and its frame, the drags that follow, and where events go.
#include "Platform/Windows/WindowInternals.h"

#include "Platform/Basics/Text.h"
#include "Platform/Events/ClickMemory.h"
#include "Platform/Events/LateInput.h"
#include "Platform/Text/Typing.h"

namespace {

// Finds which part of which window lies at a point, follows the drags that begin there, and sends
// events to their targets. DispatchEvent hands mouse events to SendMouseEvent, which remembers
// where a press began, so that its drags and release reach the same window. Windows with the
// standard handler get their usual behaviour from StandardWindowHandling, where Press chooses the
// action by the part that was hit. Handlers run during nearly every step and may dispose of the
// window, so its pointer is tested again before further use.
constexpr int kGrowBox = 15;
constexpr int kGrowEdge = 4; // how far beyond the content its edges can still be grasped
constexpr int kSmallestSide = 32;
constexpr int kReachable = 24; // of a title bar that is dragged away

// noBox is 0, the value that Window::pressedBox has while nothing is pressed.
enum Box : int { noBox, closeBox, collapseBox, zoomBox };

Box BoxOf(WindowPartCode part) {
    switch (part) {
    case inGoAway:
        return closeBox;
    case inCollapseBox:
        return collapseBox;
    case inZoomIn:
    case inZoomOut:
        return zoomBox;
    default:
        return noBox;
    }
}

bool HasBox(const Window& window, Box box) {
    switch (box) {
    case closeBox:
        return window.attributes & kWindowCloseBoxAttribute;
    case collapseBox:
        return window.attributes & kWindowCollapseBoxAttribute;
    case zoomBox:
        return window.attributes & kWindowFullZoomAttribute;
    default:
        return false;
    }
}

// Expects a point within the window's structure. Rims outside the title bar count as content,
// since what is neither bar nor grow box ends there.
WindowPartCode PartOfFrame(Window& window, Point where) {
    const Rect bar = TitleBarOf(window);
    if (PtInRect(where, &bar)) {
        for (const Box box : {closeBox, collapseBox, zoomBox}) {
            const Rect place = Look::titleBarBox(bar, FrameOf(window), box);
            if (!HasBox(window, box) || !PtInRect(where, &place)) continue;
            if (box == closeBox) return inGoAway;
            if (box == collapseBox) return inCollapseBox;
            // In the standard state the box leads back to the user's size, otherwise out to the
            // standard one.
            return IsWindowInStandardState(&window, nullptr, nullptr) ? inZoomIn : inZoomOut;
        }
        return inDrag;
    }
    const Rect grow = GrowBoxOf(window);
    return PtInRect(where, &grow) ? inGrow : inContent;
}

// Whether the point is on an edge by which the window is sized.
bool OnGrowEdge(const Window& window, Point where) {
    // The strip lies outside the content. With a right edge at 300 it takes 300 to 303, because
    // PtInRect leaves out the right and bottom edges of a rectangle.
    if (!(window.attributes & kWindowResizableAttribute) || window.collapsed) return false;
    Rect outer = window.content;
    outer.right += kGrowEdge;
    outer.bottom += kGrowEdge;
    return PtInRect(where, &outer) && (where.h >= window.content.right || where.v >= window.content.bottom);
}

// The window is noted twice: in the event itself, by which DispatchEvent finds the target, and as
// the direct object for handlers. Whoever copies parameters from another event leaves out that
// one's direct object, so that this one stands.
OwnedEvent WindowEvent(WindowRef window, uint32_t kind) {
    OwnedEvent event = MakeEvent(kEventClassWindow, kind);
    event->window = window;
    SetParameter(event.get(), kEventParamDirectObject, typeWindowRef, window);
    return event;
}

OSStatus Tell(WindowRef window, uint32_t kind) {
    // A window that is gone gives the same answer as a handler that declines, so a caller who goes
    // on after eventNotHandledErr must test the window itself.
    if (!IsValidWindowPtr(window)) return eventNotHandledErr;
    const OwnedEvent event = WindowEvent(window, kind);
    return SendEventToEventTargetWithOptions(event.get(), GetWindowEventTarget(window), kEventTargetDontPropagate);
}

// The window's handlers may change what the user's drag proposes.
Rect ProposeBounds(WindowRef window, const Rect& original, Rect proposed) {
    const OwnedEvent event = WindowEvent(window, kEventWindowBoundsChanging);
    SetParameter(event.get(), kEventParamOriginalBounds, typeQDRectangle, original);
    SetParameter(event.get(), kEventParamPreviousBounds, typeQDRectangle, window->content);
    SetParameter(event.get(), kEventParamCurrentBounds, typeQDRectangle, proposed);
    SendEventToEventTargetWithOptions(event.get(), window->target, kEventTargetDontPropagate);
    // Without a change by a handler this is the proposal as it was. The window may be gone by now,
    // which the callers test.
    return EventParameter(event.get(), kEventParamCurrentBounds, typeQDRectangle, proposed);
}

// A handler may dispose of the window while it is dragged. A pen that slips a little drags nothing.
void FollowDragOf(WindowRef window, Point start, bool updates, const std::function<void(Point)>& follow) {
    bool moves = false;
    FollowDrag(start, {.updates = updates}, [&](Point now) {
        // Once set it stays set, so a drag that returns to its start is followed there, too.
        moves = moves || !AreOnePlace(now, start, 0);
        if (moves && IsValidWindowPtr(window)) follow(now);
        return IsValidWindowPtr(window);
    });
}

Point MinimumSizeOf(WindowRef window) {
    const OwnedEvent event = WindowEvent(window, kEventWindowGetMinimumSize);
    SendEventToEventTargetWithOptions(event.get(), window->target, kEventTargetDontPropagate);
    // Without an answer from a handler, 32 by 32 is the least.
    return EventParameter(event.get(), kEventParamDimensions, typeQDPoint, Point{kSmallestSide, kSmallestSide});
}

// A handler that takes the zoom event does all of it. Otherwise the window is asked for its ideal
// size, for which the whole available space stands in when nobody answers.
void Zoom(WindowRef window) {
    if (Tell(window, kEventWindowZoom) != eventNotHandledErr || !IsValidWindowPtr(window)) return;
    const OwnedEvent event = WindowEvent(window, kEventWindowGetIdealSize);
    SendEventToEventTargetWithOptions(event.get(), window->target, kEventTargetDontPropagate);
    Rect space;
    GetAvailableWindowPositioningBounds(nullptr, &space);
    const Point whole{static_cast<int16_t>(RectHeightOf(space)), static_cast<int16_t>(RectWidthOf(space))};
    const Point ideal = EventParameter(event.get(), kEventParamDimensions, typeQDPoint, whole);
    Rect standard;
    // Asked before the new standard state is stored, as the answer decides the direction: back to
    // the user's size when zoomed already, else out.
    const bool zoomed = IsWindowInStandardState(window, &ideal, &standard);
    SetWindowStandardState(window, &standard);
    ZoomWindow(window, zoomed ? inZoomIn : inZoomOut, true);
}

// --- A press in a window with the standard handler

// Whether the press may go on to the content.
bool ActivateByClick(WindowRef window, EventRef press) {
    // An active window, or one that is never activated by clicks, gets the press without a
    // question.
    if (window->active || window->attributes & kWindowNoActivatesAttribute) return true;
    const OwnedEvent question = WindowEvent(window, kEventWindowGetClickActivation);
    // The question carries the press's own parameters, so that a handler can decide by place and
    // modifier keys.
    for (const auto& parameter : press->parameters)
        if (parameter.name != kEventParamDirectObject) question->parameters.push_back(parameter);
    question->time = press->time;
    SendEventToEventTargetWithOptions(question.get(), window->target, kEventTargetDontPropagate);
    const bool floating = window->windowClass == kFloatingWindowClass || window->windowClass == kUtilityWindowClass;
    // Unless a handler says otherwise, a palette acts on the first click, while in other windows
    // that click only brings them forward.
    const uint32_t usual = floating ? kActivateAndHandleClick : kActivateAndIgnoreClick;
    const auto answer =
        EventParameter<uint32_t>(question.get(), kEventParamClickActivation, typeClickActivationResult, usual);
    if (!IsValidWindowPtr(window)) return false;
    // Coming forward and passing the press on are decided apart. kActivateAndIgnoreClick does only
    // the first, kDoNotActivateAndHandleClick only the second, and an answer outside the three
    // named here does neither.
    if (answer == kActivateAndHandleClick || answer == kActivateAndIgnoreClick) {
        SelectWindow(window);
        SettleActivation();
    }
    return answer == kActivateAndHandleClick || answer == kDoNotActivateAndHandleClick;
}

// Offers the press in turn to the contextual menu, if the control key is down, to the program's
// content handler and to the controls. The first that takes it ends the row.
void PressContent(WindowRef window, EventRef press) {
    if (!ActivateByClick(window, press) || !IsValidWindowPtr(window)) return;
    const auto pass = [&](uint32_t kind) {
        const OwnedEvent event = WindowEvent(window, kind);
        for (const auto& parameter : press->parameters)
            if (parameter.name != kEventParamDirectObject) event->parameters.push_back(parameter);
        event->time = press->time;
        const OSStatus status =
            SendEventToEventTargetWithOptions(event.get(), window->target, kEventTargetDontPropagate);
        // A window that has gone counts as a press that was taken, so the callers stop without a
        // test of their own.
        return status != eventNotHandledErr || !IsValidWindowPtr(window);
    };
    const auto modifiers = EventParameter<uint32_t>(press, kEventParamKeyModifiers, typeUInt32);
    if (modifiers & controlKey) {
        // A menu that was opened has used up the press, and the one that closed it.
        const uint32_t own = LastPressNumber();
        // Even a handler that declined may have waited for input. If the press has ended or a
        // newer one has come, the old one must not reach the content.
        if (pass(kEventWindowContextualMenuSelect) || IsPressOver() || LastPressNumber() != own) return;
    }
    if (pass(kEventWindowClickContentRgn)) return;
    EventRecord record;
    ConvertEventRefToEventRecord(press, &record);
    if (Controls().click) Controls().click(window, record);
}

void Press(WindowRef window, EventRef press, Point where) {
    const auto part = EventParameter<int16_t>(press, kEventParamWindowPartCode, typeControlPartCode);
    const auto modifiers = EventParameter<uint32_t>(press, kEventParamKeyModifiers, typeUInt32);
    static ClickMemory last;
    // Every press is added before its part is looked at, so a click elsewhere takes its place in
    // the sequence as well.
    const bool twice = last.Add(where, LastInputTicks(), GetDblTime());
    // A window comes forward before it is moved or sized; the command key leaves it behind the others.
    const auto bringForward = [&] {
        if (!(modifiers & cmdKey)) {
            SelectWindow(window);
            SettleActivation();
        }
        return IsValidWindowPtr(window);
    };
    switch (part) {
    case inDrag:
        if (!bringForward()) break;
        // Without a zoom box a double click in the bar begins a drag like a single one.
        if (twice && HasBox(*window, zoomBox))
            Zoom(window);
        else
            DragWindow(window, where, nullptr);
        break;
    case inGrow:
        if (bringForward()) ResizeWindow(window, where, nullptr, nullptr);
        break;
    case inGoAway:
        // The window is disposed of only when no handler took the close event. A program that
        // wants to keep it open, say after a question, has to report the event as handled.
        if (TrackGoAway(window, where) && Tell(window, kEventWindowClose) == eventNotHandledErr) DisposeWindow(window);
        break;
    case inZoomIn:
    case inZoomOut:
        // Comes forward only after the release within the box, so a press that is drawn off it
        // leaves the order as it was.
        if (TrackBox(window, where, part) && bringForward()) Zoom(window);
        break;
    case inCollapseBox:
        // Collapsing doesn't bring the window forward.
        if (TrackBox(window, where, part)) CollapseWindow(window, !window->collapsed);
        break;
    default:
        PressContent(window, press);
    }
}

void HoverTitleBar(WindowRef under, Point where) {
    // Goes through all windows, so that the one just left loses its mark in the same pass. Bars
    // whose state stays the same are not drawn again.
    for (const auto& window : WindowList()) {
        const Rect bar = TitleBarOf(*window);
        const bool inside = window.get() == under && PtInRect(where, &bar);
        if (window->pointerInBar == inside) continue;
        window->pointerInBar = inside;
        MarkTitleBar(*window);
    }
}

void Hover(WindowRef window, Point where) {
    static WindowRef last = nullptr;
    HoverTitleBar(window, where);
    if (!Controls().hover) return;
    // The window left behind is told with a null place. It may have been disposed of since the
    // last movement, hence the test.
    if (last != window && IsValidWindowPtr(last)) Controls().hover(last, nullptr);
    last = window;
    if (!window) return;
    // Controls reckon from the content's corner: v 250, h 130 on the screen is 50, 30 in a content
    // whose top is 200 and left 100.
    const Point local{static_cast<int16_t>(where.v - window->content.top),
                      static_cast<int16_t>(where.h - window->content.left)};
    Controls().hover(window, &local);
}

// Returns false when the window neither has a draw handler nor is composited, so that the update
// stays open for the program to do itself.
bool DrawThroughHandlers(WindowRef window) {
    const bool drawsContent = HasHandlerFor(window->target, {kEventClassWindow, kEventWindowDrawContent});
    const bool composited = window->attributes & (kWindowCompositingAttribute | kWindowStandardHandlerAttribute);
    if (!drawsContent && !composited) return false;
    const PortGuard guard(window->port);
    // Copied first, because BeginUpdate empties the update region and the controls still need to
    // know what to draw.
    Region area = window->update;
    BeginUpdate(window);
    Tell(window, kEventWindowDrawContent);
    // After the program's handler, so that controls lie on top of what it drew.
    if (composited && Controls().draw && IsValidWindowPtr(window)) Controls().draw(window, &area);
    EndUpdate(window);
    return true;
}

} // namespace

// --- Parts

WindowPartCode FindWindow(Point global, WindowRef* found) {
    // Searches from front to back, and the first window hit wins. Those that ignore clicks are
    // passed over, so the point falls through to what lies behind them.
    if (found) *found = nullptr;
    const bool inBar = global.v < GetMBarHeight();
    for (const auto& window : WindowList()) {
        if (!window->Shown() || (window->attributes & kWindowIgnoreClicksAttribute)) continue;
        // Within the menu bar's height only windows above the bar can be hit. At the first one
        // below it the search ends, and the bar has the point.
        if (inBar && !IsAboveMenuBar(*window)) break;
        const Rect structure = StructureOf(*window);
        // Tested apart from the structure, because the strip may reach beyond the window's frame.
        const bool edge = OnGrowEdge(*window, global);
        if (!edge && !PtInRect(global, &structure)) continue;
        if (found) *found = window.get();
        return edge ? WindowPartCode{inGrow} : PartOfFrame(*window, global);
    }
    return inBar ? inMenuBar : inDesk;
}

Rect GrowBoxOf(const Window& window) {
    if (!(window.attributes & kWindowResizableAttribute) || window.collapsed) return {};
    const Rect& content = window.content;
    // A content narrower or lower than 15 has no grow box, which would cover all of it. Its edges
    // can still be grasped.
    if (RectWidthOf(content) < kGrowBox || RectHeightOf(content) < kGrowBox) return {};
    return {static_cast<int16_t>(content.bottom - kGrowBox), static_cast<int16_t>(content.right - kGrowBox),
            content.bottom, content.right};
}

// --- Drags of the frame

void DragWindow(WindowRef window, Point start, const Rect* limit) {
    if (!IsValidWindowPtr(window)) return;
    const Rect original = window->content;
    Rect reach = limit ? *limit : ScreenBounds();
    bool dragging = false;
    FollowDragOf(window, start, false, [&](Point now) {
        // Sent once, at the first real movement. The completed event below is tied to the same
        // flag, so a plain click in the bar sends neither.
        if (!std::exchange(dragging, true)) Tell(window, kEventWindowDragStarted);
        if (!IsValidWindowPtr(window)) return;
        now.h = std::clamp<int16_t>(now.h, reach.left, reach.right);
        now.v = std::clamp<int16_t>(now.v, reach.top, reach.bottom);
        // Reckoned from the original place and not from the last one, so that what limits or
        // handlers took away comes back when the pointer returns.
        Rect proposed = original;
        OffsetRect(&proposed, now.h - start.h, now.v - start.v);
        // The title bar stays below the menu bar and partly on the screen.
        if (!(window->attributes & kWindowNoConstrainAttribute)) {
            const Rect screen = ScreenBounds();
            const int top = FrameSizesOf(*window).top;
            // With a screen 1080 high, a menu bar of 22 and a frame top of 20, the content's top
            // stays between 42 and 1076. At the lowest, 24 rows of the window are left in sight.
            const int lowest = screen.bottom + top - kReachable, highest = GetMBarHeight() + top;
            const int v = std::clamp<int>(proposed.top, highest, std::max(highest, lowest));
            // A window 400 wide may go left as far as -376, which leaves 24 columns on the screen.
            const int h = std::clamp<int>(proposed.left, screen.left + kReachable - RectWidthOf(proposed),
                                          std::max<int>(screen.right - kReachable, screen.left));
            OffsetRect(&proposed, h - proposed.left, v - proposed.top);
        }
        proposed = ProposeBounds(window, original, proposed);
        if (!IsValidWindowPtr(window)) return;
        // A handler may have changed the size as well, which a mere move would lose.
        if (RectWidthOf(proposed) == RectWidthOf(window->content) &&
            RectHeightOf(proposed) == RectHeightOf(window->content))
            MoveWindow(window, proposed.left, proposed.top, false);
        else
            ChangeContentBounds(window, proposed, true);
    });
    if (dragging) Tell(window, kEventWindowDragCompleted);
}

bool ResizeWindow(WindowRef window, Point start, const Rect* sizeLimits, Rect* newContent) {
    if (!IsValidWindowPtr(window)) return false;
    const Rect original = window->content;
    const Point smallest = MinimumSizeOf(window);
    // Serves as two ranges and not as a place: left and right are the least and greatest width,
    // top and bottom the least and greatest height.
    Rect limits{smallest.v, smallest.h, 32767, 32767};
    if (sizeLimits) limits = *sizeLimits;
    // An edge is grasped alone, the corner both ways.
    const bool wide = start.h >= original.right - kGrowBox, high = start.v >= original.bottom - kGrowBox;
    bool sizing = false;
    FollowDragOf(window, start, true, [&](Point now) {
        if (!std::exchange(sizing, true)) Tell(window, kEventWindowResizeStarted);
        if (!IsValidWindowPtr(window)) return;
        const int width = RectWidthOf(original) + (wide ? now.h - start.h : 0);
        const int height = RectHeightOf(original) + (high ? now.v - start.v : 0);
        Rect proposed = original;
        proposed.right = static_cast<int16_t>(
            std::min(32767, proposed.left + std::clamp<int>(width, limits.left, std::max(limits.left, limits.right))));
        proposed.bottom = static_cast<int16_t>(
            std::min(32767, proposed.top + std::clamp<int>(height, limits.top, std::max(limits.top, limits.bottom))));
        proposed = ProposeBounds(window, original, proposed);
        if (IsValidWindowPtr(window)) ChangeContentBounds(window, proposed, true);
    });
    if (sizing) Tell(window, kEventWindowResizeCompleted);
    if (!IsValidWindowPtr(window)) return false;
    if (newContent) *newContent = window->content;
    // Compares with the beginning, so a drag that ends at the old size reports no change.
    return window->content != original;
}

// Shows the box pressed while the pointer is on it and tells whether it was let go there. Presses
// of another button are refused.
bool TrackBox(WindowRef window, Point start, WindowPartCode part) {
    const Box box = BoxOf(part);
    if (!IsValidWindowPtr(window) || box == noBox || IsOtherButtonPress()) return false;
    const Rect place = Look::titleBarBox(TitleBarOf(*window), FrameOf(*window), box);
    const auto press = [&](bool inside) {
        window->pressedBox = inside ? box : noBox;
        MarkTitleBar(*window);
    };
    // Begins as true because a press without movement never calls the function below, and is a
    // click in the box all the same.
    bool inside = true;
    press(true);
    FollowDragOf(window, start, false, [&](Point now) { press(inside = PtInRect(now, &place)); });
    // Must come before the box is drawn released, which writes into the window.
    if (!IsValidWindowPtr(window)) return false;
    press(false);
    // A press that was lost has no release by the user and so sets nothing off.
    return inside && !IsPressLost();
}

bool TrackGoAway(WindowRef window, Point start) { return TrackBox(window, start, inGoAway); }

// --- Where events go

OSStatus StandardWindowHandling(WindowRef window, EventRef event) {
    if (!IsValidWindowPtr(window)) return eventNotHandledErr;
    const bool standard = window->attributes & kWindowStandardHandlerAttribute;
    const Point where = EventParameter<Point>(event, kEventParamMouseLocation, typeQDPoint);
    switch (event->eventClass) {
    case kEventClassMouse:
        // The press counts as handled whatever Press made of it.
        if (event->kind == kEventMouseDown && standard) {
            Press(window, event, where);
            return noErr;
        }
        break;
    case kEventClassKeyboard:
        // Releases of keys are not offered to the controls.
        if (standard && event->kind != kEventRawKeyUp && Controls().key) {
            EventRecord record;
            ConvertEventRefToEventRecord(event, &record);
            if (Controls().key(window, record)) return noErr;
        }
        break;
    case kEventClassWindow:
        // Doesn't ask for the standard handler: a window with only a draw handler is updated this
        // way, too.
        if (event->kind == kEventWindowUpdate && DrawThroughHandlers(window)) return noErr;
        break;
    }
    return eventNotHandledErr;
}

namespace {

WindowRef pressed = nullptr; // what begins in a window goes on there, wherever the pointer is
uint32_t pressNumber = 0;    // of the input
bool pressIsBlocked = false; // by a modal window, and so its release
bool isPressing = false;     // what the press does is still going on
// Set by ForgetPress when the window of the last press goes, the second one only for a menu. They
// hold back the rest of a double click.
bool pressedIsGone = false, menuIsGone = false;

// Waits until the press in hand has gone on from there, or is over.
bool BecomesDrag(Point start) {
    constexpr int kSlip = 8;
    bool drags = false;
    PumpUntil([&] {
        // Asked before the places are searched: movements that come in together with the release
        // are then still seen, and a quick drag isn't taken for a click.
        const bool held = Button(); // this may read what has come meanwhile
        drags = FindInPress([start](Point place) { return !AreOnePlace(place, start, kSlip); }).has_value();
        return drags || !held;
    });
    return drags;
}

// The rest of a double click is not for the document that the first click has uncovered or opened, nor for the next
// question, whose buttons may lie in the same places. One on an item of a menu is for nothing behind the menu. But who
// drags at once from there has not clicked twice.
bool BelongsToGoneWindow(EventRef press, Point where, WindowRef window) {
    // A press that isn't part of a multiple click clears the mark for good.
    pressedIsGone = pressedIsGone && EventParameter<uint32_t>(press, kEventParamClickCount, typeUInt32) > 1;
    if (!pressedIsGone || !window) return false;
    // The dialog came up at or after the remembered press: with a press numbered 40 and a dialog
    // shown after input 41, the second click is dropped.
    if (window->IsDialog() && window->shownAfter >= pressNumber) return true;
    // A document takes the press only if it becomes a drag, which may mean waiting here. Other
    // windows lose it only when it was a menu that went.
    return window->windowClass == kDocumentWindowClass ? !BecomesDrag(where) : menuIsGone;
}

// The dialog that went last: where it was, and between which input it showed.
struct {
    Rect place;
    uint32_t shownAfter = 0, lastInput = 0;
} goneDialog;

// What the user did while the program was busy was not meant for the buttons of a dialog that came up there afterwards,
// nor for a picture that was being opened, nor for what lay behind a dialog.
bool WasMeantForOther(const CarbonEvent& press, Point where, const Window* window) {
    if (press.number == 0) return false; // not the user's
    // A window shown after input 57 doesn't get press 55, which was made before it could be seen.
    if (window && press.number <= window->shownAfter) return true;
    // If the dialog came after input 60 and went at 70, presses 61 to 70 within its place are
    // dropped, while 71 goes through. Before any dialog has gone both ends are 0 and nothing
    // matches.
    return press.number > goneDialog.shownAfter && press.number <= goneDialog.lastInput &&
           PtInRect(where, &goneDialog.place);
}

// The wheel turns the control under the pointer if there is one; other mouse events go to the
// window, and without a window to the application.
EventTargetRef TargetOfMouseEvent(EventRef event, WindowRef window, WindowPartCode part) {
    if (!window || !IsValidWindowPtr(window)) return GetApplicationEventTarget();
    if (event->kind == kEventMouseWheelMoved && part == inContent && Controls().targetAt) {
        const Point local = EventParameter<Point>(event, kEventParamWindowMouseLocation, typeQDPoint);
        if (const EventTargetRef control = Controls().targetAt(window, local)) return control;
    }
    return window->target;
}

void AskForPointer(WindowRef window, EventRef movement) {
    const OwnedEvent cursor = WindowEvent(window, kEventWindowCursorChange);
    for (const auto& parameter : movement->parameters)
        if (parameter.name != kEventParamDirectObject) cursor->parameters.push_back(parameter);
    SendEventToEventTargetWithOptions(cursor.get(), window->target, kEventTargetDontPropagate);
}

bool SendMouseEvent(EventRef event) {
    const Point where = EventParameter<Point>(event, kEventParamMouseLocation, typeQDPoint);
    WindowRef window = nullptr;
    const WindowPartCode part = FindWindow(where, &window);
    if (event->kind == kEventMouseDown) {
        // Reported as taken, and before anything is remembered, so a dropped press leaves the
        // state of the last one alone.
        if (BelongsToGoneWindow(event, where, window) || WasMeantForOther(*event, where, window)) return true;
        pressedIsGone = false;
        pressed = window;
        pressNumber = event->number;
        pressIsBlocked = window && IsWindowBlocked(window);
    }
    // The window becomes that of the press, while part still tells what lies under the pointer
    // now. The local place may therefore lie outside the content.
    if ((event->kind == kEventMouseUp || event->kind == kEventMouseDragged) && IsValidWindowPtr(pressed))
        window = pressed;

    event->window = window;
    SetParameter(event, kEventParamWindowPartCode, typeControlPartCode, part);
    if (window) {
        SetParameter(event, kEventParamWindowRef, typeWindowRef, window);
        event->SetPlace(kEventParamWindowMouseLocation, where.h - window->content.left, where.v - window->content.top);
    }
    const bool isOfPress =
        event->kind == kEventMouseDown || event->kind == kEventMouseDragged || event->kind == kEventMouseUp;
    // A modal window stops the press with its drags and release alike, so that no handler sees a
    // release without its press. Movement and the wheel pass.
    if (isOfPress && pressIsBlocked) return false;

    if (event->kind == kEventMouseMoved || event->kind == kEventMouseDragged) FollowPointer(event);
    const EventTargetRef target = TargetOfMouseEvent(event, window, part);
    if (event->kind == kEventMouseDown && Controls().press) Controls().press(window);
    // Controls come first, so that the program's pointer is the one that stays.
    if (event->kind == kEventMouseMoved) Hover(window && !IsWindowBlocked(window) ? window : nullptr, where);
    // Handlers may dispatch further events while a press is being worked on. Such an inner event
    // sets its own value and then puts the outer one back, so the flag holds again for the rest of
    // the press.
    const bool wasPressing = std::exchange(isPressing, event->kind == kEventMouseDown);
    const bool taken = SendEventToEventTarget(event, target) != eventNotHandledErr;
    isPressing = wasPressing;
    if (event->kind != kEventMouseMoved) return taken;

    // The handlers above may have disposed of the window.
    if (window && !IsValidWindowPtr(window)) return taken;
    if (window && part == inContent && (window->attributes & kWindowStandardHandlerAttribute) &&
        !IsWindowBlocked(window))
        AskForPointer(window, event);
    return taken;
}

WindowRef WindowForKeys() {
    const WindowRef typing = Controls().typing ? Controls().typing() : nullptr;
    // A window that is being typed in has the keys even when it isn't in front, unless a modal
    // window blocks it.
    return typing && !IsWindowBlocked(typing) ? typing : FrontNonFloatingWindow();
}

// The key that typed a foreign letter, as it is on a US keyboard.
OwnedEvent KeyOfPlace(EventRef typed) {
    OwnedEvent key = MakeEvent(kEventClassKeyboard, kEventRawKeyDown);
    key->time = typed->time;
    key->parameters = typed->parameters;
    const auto code = EventParameter<uint32_t>(typed, kEventParamKeyCode, typeUInt32);
    const auto modifiers = EventParameter<uint32_t>(typed, kEventParamKeyModifiers, typeUInt32);
    // Only shift is passed on of the modifiers, joined to the key code as KeyTranslate expects it.
    // Time and the other parameters stay those of the typed key.
    const uint32_t letter = KeyTranslate(nullptr, static_cast<uint16_t>(code | (modifiers & shiftKey)), nullptr);
    SetParameter(key.get(), kEventParamKeyMacCharCodes, typeChar, static_cast<char>(letter));
    return key;
}

// A modifier key may change what a press would do, and so the pointer's picture, as if the pointer had moved.
void FollowModifiers(const CarbonEvent& key) {
    // While a button is held the press decides the picture.
    if (IsButtonHeld()) return;
    const OwnedEvent move = MakeEvent(kEventClassMouse, kEventMouseMoved);
    move->time = key.time;
    // SendMouseEvent reads the pointer's place from these, so the key's event has to carry it.
    move->parameters = key.parameters;
    SendMouseEvent(move.get());
}

} // namespace

// Only one dialog is remembered, and each call replaces the one before. The present input number
// becomes the upper end of the range that WasMeantForOther tests.
void KeepPressesOf(const Window& dialog) { goneDialog = {StructureOf(dialog), dialog.shownAfter, LastInputNumber()}; }

void ForgetPress(WindowRef window) {
    const bool isMenu = window->windowClass == kMenuWindowClass; // menus follow their presses themselves
    // Another window that goes, unless it is a menu, leaves the press in hand alone.
    if (pressed != window && !isMenu) return;
    menuIsGone = isMenu;
    pressed = nullptr;
    // A document goes by its close box, or by a key some time after a click.
    pressedIsGone = isPressing || window->windowClass != kDocumentWindowClass;
}

bool DispatchEvent(EventRef event) {
    // Holds the event until the end, even if a handler releases it meanwhile.
    const OwnedEvent kept(RetainEvent(event));
    EventTargetRef target = GetApplicationEventTarget();
    uint32_t options = 0;
    switch (event->eventClass) {
    case kEventClassMouse:
        return SendMouseEvent(event);
    case kEventClassApplication:
        if (event->kind == kEventForeignLetter) {
            // When the letter can't be typed as text, the key is queued again as an ordinary one
            // and comes back here through the keyboard case.
            if (!TypeForeignLetter(EventParameter<uint32_t>(event, kEventParamForeignLetter, typeUInt32)))
                QueueEvent(KeyOfPlace(event));
            return true;
        }
        if (event->kind == kEventLettersReplaced) return RefuseLetters(true), true;
        if (event->kind == kEventAppScreenResized) {
            const Point size = EventParameter<Point>(event, kEventParamDimensions, typeQDPoint);
            // The windows are in their new places before the application's handlers hear of the
            // change below.
            ScreenResized(size.h, size.v);
        }
        break;
    case kEventClassAppleEvent:
        if (TakeDroppedFiles(event)) return true;
        break;
    case kEventClassTablet:
        if (WindowRef window; FindWindow(PointerPlace(), &window), window) target = window->target;
        break;
    case kEventClassKeyboard:
        // The pointer's picture follows first; after that the key goes to its window like any
        // other.
        if (event->kind == kEventRawKeyModifiersChanged) FollowModifiers(*event);
        if (const WindowRef window = WindowForKeys()) target = window->target;
        break;
    case kEventClassWindow:
        // The window was disposed of while its event waited. Nobody is left to take it, so it
        // counts as done.
        if (!IsValidWindowPtr(event->window)) return true;
        target = event->window->target;
        // A window's own events stop at the window and don't go on to the application.
        options = kEventTargetDontPropagate;
        break;
    }
    return SendEventToEventTargetWithOptions(event, target, options) != eventNotHandledErr;
}
