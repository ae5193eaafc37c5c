/*
 * Builds a document's window from child views and answers its Carbon events through one handler. A
 * change of size arrives as an event, resizes the views and has to reach resize_window, which
 * derives the visible rectangle and the document's transforms; its callers here follow it with
 * set_view_transform. Full screen belongs to one window, while the maximised mode is a single
 * state shared by the document windows. ConstrainBounds can switch that mode during a drag, and
 * user_changing then keeps SetMaximizedMode from moving the window under the user's hand.
 */
#include "Source/DocumentView/DocumentWindow.h"

#include "Platform/Basics/Resources.h"
#include "Platform/Drawing/QuickDraw.h"
#include "Platform/Events/ClickMemory.h"
#include "Platform/Events/LateInput.h"
#include "Platform/Look/Look.h"
#include "Source/Dialogs/Cursors.h"
#include "Source/Dialogs/Monitors.h"
#include "Source/DocumentView/DragAndDrop.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/DocumentView/Tools/Tool.h"
#include "Source/DocumentView/WindowControls.h"
#include "Source/DocumentView/WindowEvents.h"
#include "Source/DocumentView/WindowLifeCycle.h"
#include "Source/DocumentView/Zoom.h"
#include "Source/Framework/Controls/BackgroundWindow.h"
#include "Source/Palettes/PaletteLayout.h"
#include "Source/Program/Preferences.h"
#include "Source/Program/WindowObjects.h"
#include "Source/Shell/DocumentMenus.h"
#include "Source/Shell/MenuBar.h"
#include "Source/VuvudAzo/BLWindow.h"

using Tessary::Umbrane::Tools::CToolSelector;

namespace Framework = Tessary::Umbrane::Framework;

namespace {

// In seconds. HandleCursorChange starts the wait anew at each real movement, so a tip comes only
// once the pointer rests.
constexpr double kToolTipDelay = 1 / 6.0;
constexpr int kBar = Look::kScrollBarWidth; // the zoom controls too
constexpr int kReachable = 15;              // of a window that is dragged away
// Full screen takes these off and the way back restores them, so both directions have to use the
// same set.
constexpr WindowAttributes kFrameControls =
    kWindowFullZoomAttribute | kWindowCollapseBoxAttribute | kWindowResizableAttribute;

// Carbon delivers only the kinds listed here; a new case in HandleWindowEvent or HandleSizeEvent
// needs its entry as well.
constexpr EventTypeSpec kWindowEvents[] = {
    {kEventClassWindow, kEventWindowUpdate},
    {kEventClassWindow, kEventWindowActivated},
    {kEventClassWindow, kEventWindowDeactivated},
    {kEventClassWindow, kEventWindowGetClickActivation},
    {kEventClassWindow, kEventWindowBoundsChanging},
    {kEventClassWindow, kEventWindowBoundsChanged},
    {kEventClassWindow, kEventWindowResizeStarted},
    {kEventClassWindow, kEventWindowResizeCompleted},
    {kEventClassWindow, kEventWindowDragStarted},
    {kEventClassWindow, kEventWindowDragCompleted},
    {kEventClassWindow, kEventWindowClickContentRgn},
    {kEventClassWindow, kEventWindowCursorChange},
    {kEventClassWindow, kEventWindowClose},
    {kEventClassWindow, kEventWindowZoom},
    {kEventClassWindow, kEventWindowContextualMenuSelect},
    {kEventClassWindow, kEventWindowGetIdealSize},
    {kEventClassWindow, kEventWindowGetMinimumSize},
    {kEventClassMouse, kEventMouseExited},
    {kEventClassMouse, kEventMouseMoved},
    {kEventClassMouse, kEventMouseDragged},
    {kEventClassMouse, kEventMouseDown},
    {kEventClassMouse, kEventMouseUp},
    {kEventClassTablet, kEventTabletPoint},
    {kEventClassTablet, kEventTabletProximity},
};

Rect StructureOf(WindowRef window) {
    Rect r;
    GetWindowBounds(window, kWindowStructureRgn, &r);
    return r;
}

} // namespace

UmbrDocWindow* UmbrDocWindow::GetCurrent() {
    const UmbrEditArea* area = UmbrEditArea::GetCurrent();
    return area ? area->GetDocWindow() : nullptr;
}

UmbrDocWindow::UmbrDocWindow(WindowRef itsWindow, canvas& doc, bool vuvudAzo)
    : UmbrWindow(itsWindow), object(std::make_unique<edit_object>()) {
    object->Init(window);
    InstallWindowEventHandler(
        window,
        [](EventHandlerCallRef, EventRef event, void* data) {
            return static_cast<UmbrDocWindow*>(data)->HandleWindowEvent(event);
        },
        std::size(kWindowEvents), kWindowEvents, this, nullptr);
    // An interval of zero makes the timer fire once for each time it is set, not periodically. It
    // gets a bare pointer to this object, so the destructor has to remove it.
    InstallEventLoopTimer(
        GetMainEventLoop(), kToolTipDelay, 0,
        [](EventLoopTimerRef, void* data) {
            auto* self = static_cast<UmbrDocWindow*>(data);
            Point where;
            GetGlobalMouse(&where);
            self->GlobalToLocal(where);
            self->ShowToolTip(where);
        },
        this, &tool_tip_timer);
    CreateControls(doc, vuvudAzo);
    accept_dropped_pictures(window, !vuvudAzo);
    SetTrackingArea();
    Framework::backgroundWindowStateDS = prefs.background_window != 0;
    // The frame keeps its size but moves to the top left corner of the free space; this is where
    // the window goes when the maximised mode ends. It has to be noted before SetMaximizedMode can
    // enlarge the window.
    normal_bounds = StructureOf(window);
    const Rect all = GetMaximizedBounds(kWindowStructureRgn);
    OffsetRect(&normal_bounds, all.left - normal_bounds.left, all.top - normal_bounds.top);
    if (!vuvudAzo) SetMaximizedMode(IsMaximizedMode());
}

UmbrDocWindow::~UmbrDocWindow() {
    accept_dropped_pictures(window, false);
    RemoveEventLoopTimer(tool_tip_timer);
    if (tracking) ReleaseMouseTrackingRegion(tracking);
    RemoveChildren();
}

// --- Its views

void UmbrDocWindow::CreateControls(canvas& doc, bool vuvudAzo) {
    const Rect pad = UmbrEditArea::Pad(vuvudAzo);
    const int32_t width = bounds.GetWidth(), height = bounds.GetHeight();
    // With a window 600 wide, no padding and bars of 15, the edit area ends at 585. The vertical
    // bar then runs from 585 to 601, one pixel past the window's edge.
    const int32_t right = width - pad.right - kBar, bottom = height - pad.bottom - kBar;

    edit_area =
        &AddChild(std::make_unique<UmbrEditArea>(TQzRect{pad.left, pad.top, right, bottom}, doc, window, vuvudAzo));
    edit_area->GetBindings() = {true, true, true, true};
    const TQzRect vertical{right, pad.top, right + kBar + 1, bottom + 1};
    v_scroll_bar = &AddChild(std::make_unique<UmbrDocScrollBar>(vertical));
    v_scroll_bar->GetBindings() = {false, true, true, true};
    TQzRect horizontal{pad.left, bottom, right + 1, bottom + kBar + 1};
    if (!vuvudAzo) horizontal.left += UmbrDocScaleSlider::kWidth;
    h_scroll_bar = &AddChild(std::make_unique<UmbrDocScrollBar>(horizontal));
    h_scroll_bar->GetBindings() = {true, true, false, true};
    AddChild(std::make_unique<UmbrDocCorner>(TQzRect{right, bottom, right + kBar, bottom + kBar})).GetBindings() = {
        false, true, false, true};
    // The zoom slider stays null here, which UpdateZoomControls checks for.
    if (vuvudAzo) return;
    const TQzRect corner{0, height - kBar, UmbrDocScaleSlider::kWidth, height};
    zoom_slider = &AddChild(std::make_unique<UmbrDocScaleSlider>(corner));
    zoom_slider->GetBindings().BindBottomLeft();
}

void UmbrDocWindow::UpdateScrollBarPositions() {
    v_scroll_bar->UpdateBarPosition();
    h_scroll_bar->UpdateBarPosition();
}

void UmbrDocWindow::UpdateZoomControls() {
    if (zoom_slider) zoom_slider->Invalidate();
}

void UmbrDocWindow::resize_window() {
    canvas& doc = *edit_area->GetCanvas();
    const Rect pad = edit_area->GetPad();
    const TQzRect size = GetWindowBounds(window);
    Rect& view = doc.view_rect;
    // On the full screen the view is as large as the window, only shifted by the padding.
    // Otherwise its lower right corner is drawn in by padding and bars, to match the edit area
    // that CreateControls laid out.
    view = {pad.top, pad.left, static_cast<int16_t>(size.GetHeight() + pad.top),
            static_cast<int16_t>(size.GetWidth() + pad.left)};
    if (!full_screen) {
        view.bottom = static_cast<int16_t>(size.GetHeight() - pad.bottom - kBar);
        view.right = static_cast<int16_t>(size.GetWidth() - pad.right - kBar);
    }
    // Half of kFixedOne divides by two without losing the half pixel: edges at 0 and 585 give
    // 292.5 in fixed point.
    doc.window_centre[0] = (view.left + view.right) * (kFixedOne / 2);
    doc.window_centre[1] = (view.top + view.bottom) * (kFixedOne / 2);
    if (full_screen) { // the middle of what the palettes leave free
        Rect space, all;
        GetMaxEditWindowRect(space);
        ::GetWindowBounds(window, kWindowContentRgn, &all);
        // Both rectangles are on the screen, so the difference of their middles is the shift. A
        // window from 0 to 1600 with free space from 100 to 1300 gives half of 1400 minus 1600,
        // that is 100 pixels to the left.
        doc.window_centre[0] += (space.left + space.right - all.left - all.right) * (kFixedOne / 2);
        doc.window_centre[1] += (space.top + space.bottom - all.top - all.bottom) * (kFixedOne / 2);
    }
    doc.transforms.Init(doc.picture_centre, doc.window_centre, doc.zoom, doc.matrix);
    edit_area->compute_edit_rect();
}

void UmbrDocWindow::BoundsChanged() {
    if (!edit_area) return;
    BLEventHandler* lab = edit_area->vuvudAzoHandler.get();
    if (lab) lab->applyForeBackColor();
    resize_window();
    edit_area->set_view_transform();
    UpdateScrollBarPositions();
    if (!lab) return;
    // The brush creator wants differences, not sizes: a view 700 wide in a window of 737 is
    // resized by 37. Unchanged sizes are not passed on.
    const Rect old = lab->getViewRect();
    const TQzRect now = GetWindowBounds(window);
    const int dw = now.GetWidth() - RectWidthOf(old), dh = now.GetHeight() - RectHeightOf(old);
    if (dw != 0 || dh != 0) lab->resize(dw, dh);
}

void UmbrDocWindow::SetTrackingArea() {
    if (tracking) ReleaseMouseTrackingRegion(tracking);
    // Cleared at once, so that a failure to create the new region cannot leave the released one to
    // be released again.
    tracking = nullptr;
    Region area(RectConverter::GetRect(edit_area->GetBounds()));
    CreateMouseTrackingRegion(window, &area, nullptr, kMouseTrackingOptionsLocalClip, {'UMBR', 1}, nullptr, nullptr,
                              &tracking);
}

// --- In front and behind

void UmbrDocWindow::Activate(bool active) {
    if (IsWindowHilited(window) != active) HiliteWindow(window, active);
}

void UmbrDocWindow::BringWindowToFront() {
    BringToFront(window);
    object->Destroy();
    object->Init(window);
}

void UmbrDocWindow::OnActivate(bool active) {
    // The event may be late: another window can have come to the front meanwhile.
    active = active && IsWindowActive(window);
    if (active) {
        edit_area->UpdateCursor();
        if (!edit_area->IsCurrent()) make_buffer_active(edit_area->GetCanvas());
    } else {
        CToolSelector::Instance()->EraseGhost(edit_area, false);
    }
    if (edit_area->vuvudAzoHandler) edit_area->vuvudAzoHandler->activate_event(active, false);
}

// --- Full screen

void UmbrDocWindow::ShowControls(bool show) {
    for (const auto& view : GetChildren())
        if (view.get() != edit_area) view->Show(show);
    const Rect pad = edit_area->GetPad();
    const int32_t bar = show ? kBar : 0;
    const TQzRect old = edit_area->GetBounds();
    // The wanted edge less the present one. With a window of 600, no padding and bars of 15,
    // hiding the bars takes the edge from 585 to 600, so dw is 15; showing them again gives -15.
    const int dw = bounds.right - pad.right - bar - old.right, dh = bounds.bottom - pad.bottom - bar - old.bottom;
    if (!edit_area->Resize(dw, dh, true, true)) return;
    resize_window();
    edit_area->set_view_transform();
}

void UmbrDocWindow::window_into_full_screen() {
    ::GetWindowBounds(window, kWindowContentRgn, &saved_bounds);
    Rect screen = Monitors::instance().findBestMonitor(saved_bounds);
    ChangeWindowAttributes(window, kWindowNoShadowAttribute, kFrameControls);
    // Has to be set before the bounds change: the event that this causes leads to resize_window,
    // which gives the room of the bars to the view only when it sees the flag.
    full_screen = true;
    SetWindowBounds(window, kWindowContentRgn, &screen);
    ShowControls(false);
}

void UmbrDocWindow::window_out_of_full_screen() {
    ChangeWindowAttributes(window, kFrameControls, kWindowNoShadowAttribute);
    // Cleared first, because SetMaximizedMode leaves the bounds alone as long as the flag is set,
    // and resize_window has to count the bars again.
    full_screen = false;
    SetWindowBounds(window, kWindowContentRgn, &saved_bounds);
    if (IsMaximizedMode()) SetMaximizedMode(true); // the palettes may have changed meanwhile
    ShowControls(true);
    UpdateScrollBarPositions();
}

void UmbrDocWindow::KeepBesidePalettes() {
    if (!full_screen) return;
    resize_window();
    edit_area->set_view_transform();
}

// --- Maximised: all documents fill the space between the palettes

bool UmbrDocWindow::IsMaximizedMode() {
    return Framework::backgroundWindowStateDS == Framework::kBackgroundWindowMaximized;
}

Rect UmbrDocWindow::GetMaximizedBounds(WindowRegionCode region) const {
    Rect r;
    GetMaxEditWindowRect(r);
    r = {r.top, static_cast<int16_t>(r.left + 1), static_cast<int16_t>(r.bottom - 8), r.right};
    if (region != kWindowContentRgn) return r;
    Rect frame;
    GetWindowStructureWidths(window, &frame);
    // The content is the frame less its borders: with a frame that starts at 22 and a title bar of
    // 22, the content begins at 44.
    return {static_cast<int16_t>(r.top + frame.top), static_cast<int16_t>(r.left + frame.left),
            static_cast<int16_t>(r.bottom - frame.bottom), static_cast<int16_t>(r.right - frame.right)};
}

bool UmbrDocWindow::AlmostMaximized(const Rect& r, WindowRegionCode region) const {
    const Rect all = GetMaximizedBounds(region);
    // An edge off by exactly the threshold is no longer close, which makes this the opposite of
    // far in ConstrainBounds.
    const auto close = [](int a, int b) { return std::abs(a - b) < Framework::DragThreshold(); };
    return close(r.top, all.top) && close(r.left, all.left) && close(r.bottom, all.bottom) && close(r.right, all.right);
}

void UmbrDocWindow::SetMaximizedMode(bool on) {
    // Noted for all windows, even when this one fills the screen and leaves its bounds for later;
    // window_out_of_full_screen then looks at it.
    Framework::backgroundWindowStateDS = on;
    if (full_screen) return;
    if (on)
        ChangeWindowAttributes(window, kWindowNoShadowAttribute, kWindowNoAttributes);
    else
        ChangeWindowAttributes(window, kWindowNoAttributes, kWindowNoShadowAttribute);
    // During a drag the bounds come from ConstrainBounds, and setting them here would work against
    // the hand.
    if (user_changing) return;
    const Rect target = on ? GetMaximizedBounds(kWindowStructureRgn) : normal_bounds;
    SetWindowBounds(window, kWindowStructureRgn, &target);
}

void UmbrDocWindow::MaximizeAllWindows(bool on) {
    const KeepPagesFitted pages;
    for (const UmbrEditArea* area : windows_on_menu)
        if (area) area->GetDocWindow()->SetMaximizedMode(on);
    // The constructor reads this, so the next window opens in the same mode.
    prefs.background_window = on;
    if (const UmbrDocWindow* front = GetCurrent()) ActivateWindow(front->window, true);
}

void UmbrDocWindow::UpdateMaximizedWindows() {
    if (IsMaximizedMode()) MaximizeAllWindows(true);
}

Rect UmbrDocWindow::ConstrainBounds(const Rect& start, const Rect& proposed) {
    constexpr int kTitleBar = 21;
    Rect r = proposed, space;
    GetMaxEditWindowRect(space);
    // The rectangles are those of the content, so the title bar above it needs its own room: with
    // space that starts at 22, the content's top cannot go above 43.
    if (r.top < space.top + kTitleBar) OffsetRect(&r, 0, space.top + kTitleBar - r.top);
    if (r.top > space.bottom) OffsetRect(&r, 0, space.bottom - r.top);
    // Shifted, not cut, so the size stays. With space from 60, a right edge at 50 is moved by 25
    // to 75, and 15 pixels remain to take hold of.
    if (r.right < space.left + kReachable) OffsetRect(&r, space.left + kReachable - r.right, 0);
    if (r.left > space.right - kReachable) OffsetRect(&r, space.right - kReachable - r.left, 0);
    if (edit_area->vuvudAzo) return r; // the pictures stay where they are

    const bool isMoved = RectWidthOf(start) == RectWidthOf(proposed) && RectHeightOf(start) == RectHeightOf(proposed);
    // A window in the maximised place cannot be moved out of it; from here on only a change of its
    // size counts.
    if (IsMaximizedMode() && isMoved && AlmostMaximized(start, kWindowContentRgn)) return start;
    const auto far = [](int a, int b) { return std::abs(a - b) >= Framework::DragThreshold(); };
    const bool draggedEnough = far(start.left, r.left) || far(start.top, r.top) ||
                               far(RectWidthOf(start), RectWidthOf(r)) || far(RectHeightOf(start), RectHeightOf(r));
    // Small changes of size count as none, so a slight slip at the edge does not end the mode for
    // all documents.
    if (IsMaximizedMode() && !draggedEnough && AlmostMaximized(start, kWindowContentRgn)) r = start;
    if (AlmostMaximized(r, kWindowContentRgn)) {
        r = GetMaximizedBounds(kWindowContentRgn);
        // During a drag user_changing is set for this window, so it takes its bounds from the
        // return value, while the others are moved by SetMaximizedMode.
        if (!IsMaximizedMode()) MaximizeAllWindows(true);
    } else if (IsMaximizedMode()) {
        MaximizeAllWindows(false);
    }
    return r;
}

Point UmbrDocWindow::GetIdealSize() const {
    const canvas& doc = *edit_area->GetCanvas();
    if (edit_area->vuvudAzo) {
        constexpr int kBeside = 389, kAbove = 68;
        // The zoom has 16 bits of fraction, so 800 pixels at one half, 0x8000, give 400. The
        // product is made in 64 bits because 40000 pixels at full size already exceed a signed 32.
        const auto shown = [&](int pixels) { return static_cast<int>(int64_t{pixels} * doc.zoom >> 16); };
        return {static_cast<int16_t>(shown(doc.height) + kBar + kAbove),
                static_cast<int16_t>(shown(doc.width) + kBar + kBeside)};
    }
    Rect r, frame;
    GetMaxEditWindowRect(r);
    GetWindowStructureWidths(window, &frame);
    return {static_cast<int16_t>(RectHeightOf(r) - frame.top - frame.bottom - 2),
            static_cast<int16_t>(RectWidthOf(r) - frame.left - frame.right - 2)};
}

void UmbrDocWindow::OnBoundsChanged() {
    const TQzRect now = GetWindowBounds(window);
    // The view's bounds still hold the former size, so a window that was only moved gives two
    // zeros. The tracking region lies in window coordinates and is renewed only when Resize
    // reports a change.
    if (Resize(now.GetWidth() - bounds.GetWidth(), now.GetHeight() - bounds.GetHeight(), true, true)) SetTrackingArea();
}

// --- Tool tips

void UmbrDocWindow::ShowToolTip(Point local) {
    constexpr int16_t kToolTips = 401;
    // One tip at a time: while the global one stands, no other is made.
    if (!prefs.tool_tips || get_global_tool_tip() || !IsWindowVisible(window)) return;
    if (edit_area->vuvudAzoHandler) return edit_area->vuvudAzoHandler->ShowToolTip(local);
    const UmbrView* view = FindChildView({local.h, local.v});
    const int32_t index = view ? view->GetToolTipIndex() : 0;
    if (index == 0) return;
    Str255 text;
    GetIndString(text, kToolTips, static_cast<int16_t>(index));
    CToolSelector::Instance()->EraseGhost(edit_area, true);
    set_global_tool_tip(create_tool_tip(text, local, window));
}

// --- Events

OSStatus UmbrDocWindow::HandleCursorChange(EventRef event) {
    Point where;
    uint32_t modifiers = 0;
    if (const OSStatus err = DocEvent::GetMouseFromEvent(event, where, modifiers)) return err;
    if (!AreOnePlace(where, last_global_mouse, 0)) { // a pen is never quite still
        dispose_global_tool_tip();
        last_global_mouse = where;
        // Arms the one-shot timer again, so a tip waits until the pointer has been still for the
        // whole delay.
        SetEventLoopTimerNextFireTime(tool_tip_timer, kToolTipDelay);
    }
    ShowPointer(where, modifiers);
    return noErr;
}

void UmbrDocWindow::ShowPointer(Point where, uint32_t modifiers) {
    GlobalToLocal(where);
    BLEventHandler* lab = edit_area->vuvudAzoHandler.get();
    if (lab && lab->track_cursor(DocEvent(window, where, true, modifiers).Export(true))) {
        CToolSelector::Instance()->EraseGhost(edit_area, true);
        return;
    }
    bool wasSet = false;
    if (const ControlRef control = FindControlUnderMouse(where, window, nullptr))
        HandleControlSetCursor(control, where, static_cast<EventModifiers>(modifiers), &wasSet);
    if (!wasSet) set_arrow_cursor();
}

// What its places and sizes are, may be and have become.
OSStatus UmbrDocWindow::HandleSizeEvent(EventRef event) {
    switch (GetEventKind(event)) {
    case kEventWindowBoundsChanging: {
        const Rect start = EventParameter<Rect>(event, kEventParamOriginalBounds, typeQDRectangle);
        const Rect proposed = EventParameter<Rect>(event, kEventParamCurrentBounds, typeQDRectangle);
        // What is written back here becomes the window's new bounds, so the drag itself is held
        // in.
        SetParameter(event, kEventParamCurrentBounds, typeQDRectangle, ConstrainBounds(start, proposed));
        return noErr;
    }
    case kEventWindowBoundsChanged:
        OnBoundsChanged();
        return noErr;
    case kEventWindowResizeStarted:
    case kEventWindowDragStarted:
        user_changing = true;
        return noErr;
    case kEventWindowResizeCompleted:
        ::GetWindowBounds(window, kWindowContentRgn, &edit_area->fitted_in);
        [[fallthrough]];
    case kEventWindowDragCompleted:
        user_changing = false;
        // In the maximised mode this would store the maximised frame, and leaving the mode would
        // change nothing.
        if (!IsMaximizedMode()) normal_bounds = StructureOf(window);
        return noErr;
    case kEventWindowZoom:
        if (edit_area->vuvudAzo) return noErr; // it has its own size
        MaximizeAllWindows(!IsMaximizedMode());
        return noErr;
    case kEventWindowGetIdealSize:
        SetParameter(event, kEventParamDimensions, typeQDPoint, GetIdealSize());
        return noErr;
    case kEventWindowGetMinimumSize:
        // Point takes the height first: 492 high and 737 wide.
        SetParameter(event, kEventParamDimensions, typeQDPoint, edit_area->vuvudAzo ? Point{492, 737} : Point{32, 32});
        return noErr;
    default:
        return eventNotHandledErr;
    }
}

OSStatus UmbrDocWindow::HandleWindowEvent(EventRef event) {
    const uint32_t eventClass = GetEventClass(event), kind = GetEventKind(event);
    if (eventClass == kEventClassMouse && kind == kEventMouseExited) {
        CToolSelector::Instance()->EraseGhost(edit_area, true);
        set_arrow_cursor();
        return noErr;
    }
    const auto pointerEvent = [&] {
        Point where;
        uint32_t modifiers = 0;
        DocEvent::GetMouseFromEvent(event, where, modifiers);
        return DocEvent(window, where, false, modifiers);
    };
    if (eventClass != kEventClassWindow) {
        // The pen's handler sits on the application, and has to know a press before the tool gets it.
        SendEventToEventTarget(event, GetApplicationEventTarget());
        // The place is looked up last, and only for a press in the active window that passes the
        // button test.
        const bool paints = kind == kEventMouseDown && IsWindowActive(window) && !IsOtherButtonPress() &&
                            comes_over_page(pointerEvent());
        return paints ? edit_area->Click(event, true) : OSStatus{eventNotHandledErr};
    }
    BLEventHandler* lab = edit_area->vuvudAzoHandler.get();
    switch (kind) {
    case kEventWindowUpdate: {
        if (!lab) return eventNotHandledErr;
        BeginUpdate(window);
        Region visible;
        // BeginUpdate narrows the visible region to what needs redrawing, so it has to be read
        // after that call and before EndUpdate.
        lab->update_event(GetPortVisibleRegion(GetWindowPort(window), &visible));
        EndUpdate(window);
        return noErr;
    }
    case kEventWindowActivated:
        OnActivate(true);
        return noErr;
    case kEventWindowDeactivated:
        OnActivate(false);
        CToolSelector::Instance()->EraseGhost(edit_area, true);
        return noErr;
    case kEventWindowGetClickActivation: {
        const bool activates = !in_modal_menu_state && edit_area->ClickActivate(pointerEvent());
        // A click that brings the window to the front is used up by that and paints nothing; one
        // that does not activate it is handled as usual.
        SetParameter(event, kEventParamClickActivation, typeClickActivationResult,
                     uint32_t{activates ? kActivateAndIgnoreClick : kDoNotActivateAndHandleClick});
        return noErr;
    }
    case kEventWindowClickContentRgn:
        return lab && lab->mouse_down_event(pointerEvent().Export(true)) ? OSStatus{noErr} : eventNotHandledErr;
    case kEventWindowCursorChange:
        return HandleCursorChange(event);
    case kEventWindowClose:
        // After a close this object is gone, so nothing of it may be used after the call.
        if (!in_modal_menu_state) CloseFile(true);
        return noErr;
    case kEventWindowContextualMenuSelect:
        edit_area->ContextClick(pointerEvent());
        return eventNotHandledErr;
    default:
        return HandleSizeEvent(event);
    }
}
