// What the pointer does in an edit area: cursors, presses and the clicks that only activate its window.
#include "Platform/Drawing/QuickDraw.h"
#include "Platform/Events/LateInput.h"
#include "Platform/Look/Look.h"
#include "RIPLib/Source/BrushEngine/PixelWell.h"
#include "Source/BrushLibrary/CurrentBrush.h"
#include "Source/Colour/Dropper.h"
#include "Source/Core/Utilities.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/DocumentView/Overlays/BrushGhost.h"
#include "Source/DocumentView/Redraw.h"
#include "Source/DocumentView/Tools/BrushTool.h"
#include "Source/DocumentView/WindowControls.h"
#include "Source/DocumentView/WindowEvents.h"
#include "Source/Palettes/ContextMenus.h"
#include "Source/Palettes/PaletteWindows.h"
#include "Source/Program/Preferences.h"
#include "Source/Shell/EventLoop.h"
#include "Source/Shell/MenuBar.h"
#include "Source/Text/TextTool.h"

using Tessary::Umbrane::Tools::CToolSelector;

namespace {

constexpr double kCursorDelay = 0.1;
constexpr double kCursorDelayWhileDrawing = 0.05;

constexpr EventTypeSpec kPointerEvents[] = {{kEventClassMouse, kEventMouseDragged},
                                            {kEventClassMouse, kEventMouseMoved},
                                            {kEventClassMouse, kEventMouseUp},
                                            {kEventClassTablet, kEventTabletPoint},
                                            {kEventClassTablet, kEventTabletProximity}};

// The last press on a picture: its number, and until when a tool followed it, in ticks.
struct {
    uint32_t press = 0, until = 0;
} served;

} // namespace

bool counts_in_press(const TouchedInPress& touched) {
    constexpr uint32_t kMoment = 30; // ticks
    const bool is_key = touched.key.what != nullEvent, on_picture = touched.press == served.press;
    // The hand selects text, and types before the button is up.
    if (is_key && ((on_picture && is_typing()) || is_typing_in_palette())) return true;
    const bool undoes = is_key && takes_back_a_step(KeyEvent(touched.key));
    // While a tool is at work they are none of its business. Only who takes a stroke back may be a little faster than
    // the hand that lifts the pen.
    if (on_picture && touched.key.when <= served.until) return undoes && served.until - touched.key.when <= kMoment;
    return !touched.inDrag || !is_key || undoes || touched.key.modifiers & cmdKey;
}

// --- The control that gets the events

void UmbrEditArea::Create() {
    control = MakeViewControl(
        window, RectConverter::GetRect(bounds),
        [](EventHandlerCallRef, EventRef event, void* area) {
            return static_cast<UmbrEditArea*>(area)->HandleControlEvent(event);
        },
        this);
    const ControlUserPaneHitTestUPP paper = [](ControlRef, Point) -> ControlPartCode { return kControlPicturePart; };
    SetControlData(control, kControlEntireControl, kControlUserPaneHitTestProcTag, sizeof paper, &paper);
    InstallEventLoopTimer(
        GetMainEventLoop(), kCursorDelay, 0,
        [](EventLoopTimerRef, void* area) { static_cast<UmbrEditArea*>(area)->RefreshCursor(); }, this, &cursor_timer);
}

void UmbrEditArea::BoundsChanged() {
    if (!control) return;
    const Rect r = RectConverter::GetRect(bounds);
    SetControlBounds(control, &r);
}

void UmbrEditArea::Show(bool show) {
    if (control) show ? ShowControl(control) : HideControl(control);
    UmbrView::Show(show);
}

OSStatus UmbrEditArea::HandleControlEvent(EventRef event) {
    Point where;
    uint32_t modifiers = 0;
    switch (GetEventKind(event)) {
    case kEventControlDraw:
        drawing = true;
        CToolSelector::Instance()->EraseGhost(this, false);
        update_canvas(*this);
        UpdateCursor();
        drawing = false;
        return noErr;
    case kEventControlSetCursor:
        if (edit_null_active()) return noErr;
        if (const OSStatus err = DocEvent::GetMouseFromEvent(event, where, modifiers)) return err;
        EDI__track_cursor(DocEvent(window, where, true, modifiers));
        return noErr;
    case kEventControlClick:
        return Click(event);
    default:
        return eventNotHandledErr;
    }
}

// --- A press

OSStatus UmbrEditArea::Click(EventRef event, bool isStroke) {
    if (in_modal_menu_state) {
        PostEvent(mouseDown, 0);
        return eventNotHandledErr;
    }
    Point where;
    uint32_t modifiers = 0;
    if (const OSStatus err = DocEvent::GetMouseFromEvent(event, where, modifiers)) return err;
    ServePens(); // the other end of the pen has its own tool, also when it comes down at once
    CToolSelector::Instance()->EraseGhost(this, false);
    CToolSelector::Instance()->StopAction();
    end_tool_of_space_key(); // a press may follow at once on that of the wheel, which took the hand
    DocEvent press(window, where, false, modifiers);
    press.when = EventTimeToTicks(GetEventTime(event));
    const uint32_t number = LastPressNumber();
    EDI__mouse_down_event(press, isStroke);
    // The press may have closed the document, or have chosen another tool.
    const WindowRef pressed = press.window;
    const bool goes_on = GetFromWindow(pressed) == this && edit_null_active();
    if (goes_on) TrackPress();
    constexpr EventTypeSpec kRelease{kEventClassMouse, kEventMouseUp};
    const EventRef release = FindQueuedEvent(1, &kRelease); // freehand tools leave it there
    served = {number, release ? EventTimeToTicks(GetEventTime(release)) : LastInputTicks()};
    if (!goes_on || GetFromWindow(pressed) != this) return noErr;
    Point now;
    GetGlobalMouse(&now);
    EDI__mouse_up_event(DocEvent(window, now, false, GetCurrentKeyModifiers()));
    if (GetFromWindow(pressed) == this) UpdateCursor();
    return noErr;
}

// Until the button is up the tool is called again and again, also while the pointer rests. Brushing tools read the
// pen's samples themselves, as many as have come; timers run and what was drawn is shown between two calls.
void UmbrEditArea::TrackPress() {
    constexpr double kRest = 1 / 60.0;
    const WindowRef pressed = window;
    const auto hasInput = [] { return FindQueuedEvent(std::size(kPointerEvents), kPointerEvents) != nullptr; };
    for (bool released = false; !released;) {
        EventRef event = nullptr;
        while (!released && ReceiveNextEvent(std::size(kPointerEvents), kPointerEvents, kEventDurationNoWait, true,
                                             &event) == noErr) {
            released = GetEventClass(event) == kEventClassMouse && GetEventKind(event) == kEventMouseUp;
            // The pen's handler sits on the application.
            SendEventToEventTarget(event, GetApplicationEventTarget());
            ReleaseEvent(event);
        }
        released = released || (GetCurrentButtonState() == 0 && !hasInput());
        Point now;
        GetGlobalMouse(&now);
        EDI__null_event(DocEvent(window, now, false, GetCurrentKeyModifiers()));
        if (GetFromWindow(pressed) != this || released || !edit_null_active()) return;
        const bool brushing = CToolSelector::Instance()->IsBrushingTool() && !droppering;
        if (PumpUntil(hasInput, {.timeout = kRest, .timers = true, .updates = !brushing}) == PumpResult::closed) return;
        if (GetFromWindow(pressed) != this) return;
    }
}

// --- The cursor

void UmbrEditArea::UpdateCursor() {
    if (cursor_timer) SetEventLoopTimerNextFireTime(cursor_timer, kCursorDelay);
}

void UmbrEditArea::RefreshCursor() {
    if (edit_null_active() || CToolSelector::CurrentTool() != ToolNumber::Brush) return;
    if (CBrushGhost* shown = getBrushGhost(); shown && shown->isGhostVisible()) return;
    if (drawing) {
        SetEventLoopTimerNextFireTime(cursor_timer, kCursorDelayWhileDrawing);
        return;
    }
    Point where;
    GetGlobalMouse(&where);
    WindowRef under = nullptr;
    if (FindWindow(where, &under) != inContent || under != window) return;
    DocEvent e(nullptr);
    if (!e.IsValid()) return;
    e.SetFromWindowPoint(where, false);
    e.modifiers = GetCurrentKeyModifiers();
    EDI__track_cursor(e);
}

CBrushGhost* UmbrEditArea::getBrushGhost() {
    if (ghost && ghost_is_enhanced != prefs.enhanced_brush_ghost) ghost.reset();
    if (!ghost) {
        ghost_is_enhanced = prefs.enhanced_brush_ghost;
        ghost = MakeBrushGhost(*this, ghost_is_enhanced);
    }
    if (const Fixed size = brush_size_on_screen(*this); std::exchange(ghost_size, size) != size) ghost->invalidate();
    return ghost.get();
}

// --- Presses that mean something else

bool UmbrEditArea::ClickActivate(const DocEvent& e) {
    Rect content;
    GetWindowPortBounds(window, &content);
    content.right -= Look::kScrollBarWidth;
    content.bottom -= Look::kScrollBarWidth;
    if (const Point local = e.localPoint; !PtInRect(local, &content)) return true;

    const uint32_t keys = e.modifiers & kToolModifiers;
    const bool option = keys == optionKey;
    switch (CToolSelector::CurrentTool()) {
    case ToolNumber::Brush:
        if (!option || brush_clones()) return true;
        dropper_down(e, use_multi_color_loading());
        return false;
    case ToolNumber::LayerAdjuster:
        if (keys != (optionKey | shiftKey)) return true;
        break;
    case ToolNumber::Crop:
        if (!option) return true;
        break;
    case ToolNumber::Text:
    case ToolNumber::Fill:
        if (!option && keys != cmdKey) return true;
        break;
    case ToolNumber::Dropper:
        break;
    default:
        return true;
    }
    dropper_down(e, false);
    return false;
}

void UmbrEditArea::ContextClick(const DocEvent& e) {
    if (vuvudAzo) return;
    commit_edit_window_scale();
    const PortGuard port(GetWindowPort(e.window)); // the event's place counts from it
    EventRecord event = e.Export(true);
    if (CBrushGhost* shown = getBrushGhost()) shown->erase();
    CToolContextMMngr::DoSelect(&event, CToolSelector::CurrentTool());
}
