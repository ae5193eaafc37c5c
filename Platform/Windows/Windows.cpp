/*
 * Keeps the live windows in one list, front to back, and makes, moves, shows, orders and activates
 * them. Each window's group decides its layer, and the place in the list decides the order within
 * that layer, so a change to a group has to be followed by a new sort. Activation follows from the
 * list: the first shown window that accepts it becomes active. Changes of look or place mark the
 * window's area for the screen, often both before and after. Some events are sent at once and
 * their handlers may dispose of the window, so a pointer has to be checked against the list before
 * it is used again.
 */
#include "Platform/Windows/Windows.h"

#include "Platform/Basics/Text.h"
#include "Platform/Windows/WindowInternals.h"

namespace {

// --- Groups and order

enum Level : int32_t {
    // Greater levels lie in front. None of them is 0, because KeyOf leaves out groups of that
    // level.
    kBackdropLevel = -10,
    kDocumentLevel = 1,
    kFloatingLevel = 10,
    kUtilityLevel = 12,
    kOverlayLevel = 15,
    kDialogLevel = 20,
    kMenuLevel = 30,
    kHelpLevel = 40,
};

// Classes that share a level share a layer, so alerts and both kinds of modal window are ordered
// among themselves. Plain windows fall under the default and lie among the documents.
int32_t LevelOfClass(WindowClass windowClass) {
    switch (windowClass) {
    case kAlertWindowClass:
    case kModalWindowClass:
    case kMovableModalWindowClass:
        return kDialogLevel;
    case kFloatingWindowClass:
        return kFloatingLevel;
    case kUtilityWindowClass:
        return kUtilityLevel;
    case kHelpWindowClass:
        return kHelpLevel;
    case kMenuWindowClass:
        return kMenuLevel;
    case kOverlayWindowClass:
        return kOverlayLevel;
    case kSimpleWindowClass:
        return kBackdropLevel;
    default:
        return kDocumentLevel;
    }
}

using GroupKey = std::vector<std::pair<int32_t, double>>;

// The key runs from the outermost group to the innermost and is compared pair by pair. A level 2
// group inside a level 1 group gives two pairs and lies in front of windows directly in the outer
// group, since the longer of two keys with the same beginning is greater. A group of level 0 adds
// nothing, so its windows rank as if they were directly in its parent.
GroupKey KeyOf(WindowGroupRef group) {
    GroupKey key;
    for (; group; group = group->parent)
        if (group->level != 0) key.insert(key.begin(), {group->level, group->order});
    return key;
}

// The list owns the windows. Reordering moves only the owning pointers, so a WindowRef stays good
// until its window is disposed of.
std::vector<std::unique_ptr<Window>>& Windows() {
    static std::vector<std::unique_ptr<Window>> windows;
    return windows;
}

// Holds the groups made by CreateWindowGroup; those of the window classes live in
// GetWindowGroupOfClass.
std::vector<std::unique_ptr<WindowGroup>>& Groups() {
    static std::vector<std::unique_ptr<WindowGroup>> groups;
    return groups;
}

WindowControls controls;

auto FindWindowInList(WindowRef window) {
    return std::ranges::find_if(Windows(), [window](const auto& other) { return other.get() == window; });
}

// The greatest key comes first. The sort must be stable, or windows of the same layer would lose
// their order.
void SortWindows() {
    std::ranges::stable_sort(Windows(), std::greater{}, [](const auto& window) { return KeyOf(window->group); });
}

// In front of the first window that lies in the same layer or a lower one.
void PutInFront(std::unique_ptr<Window> window) {
    const GroupKey key = KeyOf(window->group);
    // This relies on the list being sorted by falling key. With levels 20, 10, 1 in the list, a
    // new window of level 10 goes between 20 and the old 10.
    const auto place =
        std::ranges::find_if(Windows(), [&key](const auto& other) { return KeyOf(other->group) <= key; });
    Windows().insert(place, std::move(window));
}

// The window must be in the list. Until it is put back, IsValidWindowPtr denies it and the caller
// holds the only ownership.
std::unique_ptr<Window> TakeOut(WindowRef window) {
    const auto place = FindWindowInList(window);
    auto taken = std::move(*place);
    Windows().erase(place);
    return taken;
}

void Raise(WindowRef window) { PutInFront(TakeOut(window)); }

// --- Activation

bool TakesActivation(const Window& window) {
    if (window.attributes & kWindowNoActivatesAttribute) return false;
    switch (window.windowClass) {
    case kFloatingWindowClass:
    case kUtilityWindowClass:
    case kHelpWindowClass:
    case kMenuWindowClass:
    case kOverlayWindowClass:
    case kSimpleWindowClass:
        return false;
    default:
        return true;
    }
}

// Nothing happens without a change, so the program gets one event for each. The event is queued,
// not sent, which keeps its handlers out of the loop in ActivateFront. Windows with the
// no-activates attribute change their look and their controls but get no event.
void SetActive(Window& window, bool active) {
    if (window.active == active) return;
    window.active = active;
    HiliteWindow(&window, active);
    if (controls.activate) controls.activate(&window, active);
    if (window.attributes & kWindowNoActivatesAttribute) return;
    OwnedEvent event = MakeEvent(kEventClassWindow, active ? kEventWindowActivated : kEventWindowDeactivated);
    event->window = &window;
    SetParameter(event.get(), kEventParamDirectObject, typeWindowRef, WindowRef{&window});
    QueueEvent(std::move(event));
}

// The first window that can be active is; the others are told first that they no longer are.
void ActivateFront() {
    const WindowRef front = FrontNonFloatingWindow();
    // Windows that do not take activation are passed over, so one made active through
    // ActivateWindow stays so.
    for (const auto& window : Windows())
        if (window.get() != front && TakesActivation(*window)) SetActive(*window, false);
    if (front) SetActive(*front, true);
}

// Goes straight to the window's own target and does not travel on to the application's.
void SendWindowEvent(Window& window, uint32_t kind) {
    const OwnedEvent event = MakeEvent(kEventClassWindow, kind);
    event->window = &window;
    SetParameter(event.get(), kEventParamDirectObject, typeWindowRef, WindowRef{&window});
    SendEventToEventTargetWithOptions(event.get(), window.target, kEventTargetDontPropagate);
}

void SetShown(Window& window, bool visible) {
    if (window.visible == visible) return;
    // A press must not outlive the window it began in, so it is dropped before the window
    // disappears.
    if (!visible) ForgetPress(&window);
    // Has to be worked out while the window is still hidden. A menu or tip that already holds
    // drawing needs no update, which would only have it drawn twice.
    const bool drawn = visible && IsDrawnHidden(window) && !window.port->damage.empty();
    MarkWindow(window);
    // Must be set before the next steps: ResetVisibleRegion reads it, and InvalWindowRgn ignores a
    // hidden window.
    window.visible = visible;
    ResetVisibleRegion(window);
    Rect local;
    GetPortBounds(window.port, &local);
    if (visible && !drawn) InvalWindowRect(&window, &local);
    MarkWindow(window);
    // Comes last, because a handler may dispose of the window.
    SendWindowEvent(window, visible ? kEventWindowShown : kEventWindowHidden);
}

// A port bigger than the screen can show would only cost memory.
int PortLength(int length) { return std::clamp(length, 1, 32767); }

} // namespace

// Menus, tips and overlays are drawn before they are shown; drawing into other hidden windows has no effect.
bool IsDrawnHidden(const Window& window) {
    return !TakesActivation(window) && window.windowClass != kFloatingWindowClass &&
           window.windowClass != kUtilityWindowClass;
}

// Gives back the whole port or nothing, and so also undoes the cut made by BeginUpdate. It is
// needed after each change of visibility, class or port size.
void ResetVisibleRegion(Window& window) {
    Rect local;
    GetPortBounds(window.port, &local);
    window.port->visible = window.visible || IsDrawnHidden(window) ? Region(local) : Region();
}

const std::vector<std::unique_ptr<Window>>& WindowList() { return Windows(); }
const WindowControls& Controls() { return controls; }
void UseWindowControls(const WindowControls& all) { controls = all; }

// Only the outermost group with a level counts, so a group nested in a menu's layer is above the
// bar too. Dialogs at 20 are below it, menus at 30 and help at 40 above.
bool IsAboveMenuBar(const Window& window) {
    const GroupKey key = KeyOf(window.group);
    return !key.empty() && key.front().first >= kMenuLevel;
}

// --- Making a window

OSStatus CreateNewWindow(WindowClass windowClass, WindowAttributes attributes, const Rect* content, WindowRef* window) {
    if (!content || !window) return paramErr;
    auto made = std::make_unique<Window>();
    made->windowClass = windowClass;
    made->attributes = attributes;
    made->group = GetWindowGroupOfClass(windowClass);
    made->content = *content;
    // A rectangle that is inside out becomes empty: left 100 and right 80 give right 100. The port
    // is still one pixel wide, through PortLength.
    made->content.right = std::max(content->left, content->right);
    made->content.bottom = std::max(content->top, content->bottom);
    made->standardState = made->userState = made->content;
    made->port = NewPort(PortLength(RectWidthOf(made->content)), PortLength(RectHeightOf(made->content)));
    if (!made->port) return memFullErr;
    made->port->screenOrigin = {made->content.top, made->content.left};
    ResetVisibleRegion(*made);
    made->port->hasCoverage = made->Translucent();
    // A translucent window starts with all its pixels at zero. The count uses the same limited
    // height as NewPort, so it ends with the port's last row.
    if (made->Translucent())
        std::fill_n(PortPixels(made->port), size_t(PortRowWords(made->port)) * PortLength(RectHeightOf(made->content)),
                    0);
    made->target = NewEventTarget(GetApplicationEventTarget());
    *window = made.get();
    // The handler keeps a bare pointer. That holds because DisposeWindow disposes of the target
    // before the window itself is freed.
    SetStandardHandler(made->target,
                       [window = *window](EventRef event) { return StandardWindowHandling(window, event); });
    // Ownership passes to the list here; the caller's WindowRef is only borrowed and ends with
    // DisposeWindow.
    PutInFront(std::move(made));
    return noErr;
}

// Translates a numbered window definition into a class and attributes. Value, title and place are
// set before the window is shown, so handlers of the shown event already find them.
WindowRef NewCWindow(void*, const Rect* bounds, ConstStr255Param title, bool visible, int16_t definition,
                     WindowRef behind, bool closeBox, intptr_t refCon) {
    struct Form {
        int16_t definition;
        WindowClass windowClass;
        WindowAttributes attributes;
    };
    constexpr WindowAttributes sizes = kWindowCollapseBoxAttribute | kWindowResizableAttribute;
    static constexpr Form forms[] = {
        {0, kDocumentWindowClass, sizes},
        {1, kModalWindowClass, 0},
        {2, kPlainWindowClass, 0},
        {3, kPlainWindowClass, 0},
        {4, kDocumentWindowClass, 0},
        {5, kMovableModalWindowClass, 0},
        {8, kDocumentWindowClass, sizes | kWindowFullZoomAttribute},
        {1057, kFloatingWindowClass, 0},
        {1073, kFloatingWindowClass, kWindowSideTitlebarAttribute},
        {1104, kPlainWindowClass, kWindowNoActivatesAttribute},
    };
    // A number that is not in the table, such as 9, gets the first form: a document window with
    // collapse box and resizing.
    const auto* form = std::ranges::find(forms, definition, &Form::definition);
    if (form == std::end(forms)) form = forms;
    WindowRef window = nullptr;
    const WindowAttributes close = closeBox ? WindowAttributes{kWindowCloseBoxAttribute} : 0;
    if (!bounds || CreateNewWindow(form->windowClass, form->attributes | close, bounds, &window) != noErr)
        return nullptr;
    window->refCon = refCon;
    if (title) window->title = UTF8FromPascal(title);
    // Minus one means in front, where CreateNewWindow has already put it. Null sends the window to
    // the back of its layer.
    if (behind != reinterpret_cast<WindowRef>(-1)) SendBehind(window, behind);
    if (visible) ShowWindow(window);
    return window;
}

// The order matters. Hiding passes activation on to another window, and the controls and handlers
// are told while the window is still valid. Only then is it forgotten by events and tracking and
// taken out of the list.
void DisposeWindow(WindowRef window) {
    if (!IsValidWindowPtr(window)) return;
    HideWindow(window);
    if (controls.dispose) controls.dispose(window);
    SendWindowEvent(*window, kEventWindowClosed);
    ForgetTrackingRegions(window);
    ForgetWindowEvents(window);
    GrafPtr current = nullptr;
    GetPort(&current);
    // Drawing must not go on into the port of a window that is gone.
    if (current == window->port) SetPort(nullptr);
    // Keeps the window alive to the end of the function, as its target is still needed on the next
    // line.
    const std::unique_ptr<Window> gone = TakeOut(window);
    DisposeEventTarget(gone->target);
}

// Compares addresses and never follows the pointer, so null and pointers to disposed windows may
// be asked about.
bool IsValidWindowPtr(const void* window) {
    return std::ranges::any_of(Windows(), [window](const auto& live) { return live.get() == window; });
}

EventTargetRef GetWindowEventTarget(WindowRef window) { return IsValidWindowPtr(window) ? window->target : nullptr; }

// --- What it is

OSStatus GetWindowClass(WindowRef window, WindowClass* windowClass) {
    *windowClass = window->windowClass;
    return noErr;
}

OSStatus SetWindowClass(WindowRef window, WindowClass windowClass) {
    MarkWindow(*window);
    // Must be found out before the class changes, since it compares with the group of the old
    // class. A window that the program put into a group of its own stays there.
    const bool ownGroup = window->group != GetWindowGroupOfClass(window->windowClass);
    window->windowClass = windowClass;
    window->port->hasCoverage = window->Translucent();
    ResetVisibleRegion(*window);
    if (!ownGroup) SetWindowGroup(window, GetWindowGroupOfClass(windowClass));
    MarkTitleBar(*window);
    MarkWindow(*window);
    return noErr;
}

OSStatus GetWindowAttributes(WindowRef window, WindowAttributes* attributes) {
    *attributes = window->attributes;
    return noErr;
}

OSStatus ChangeWindowAttributes(WindowRef window, WindowAttributes set, WindowAttributes clear) {
    MarkWindow(*window);
    // Clearing comes first, so a bit named in both set and clear ends up set.
    window->attributes = (window->attributes & ~clear) | set;
    MarkTitleBar(*window);
    MarkWindow(*window);
    return noErr;
}

int16_t GetWindowKind(WindowRef window) { return window->kind; }
intptr_t GetWRefCon(WindowRef window) { return window->refCon; }
void SetWRefCon(WindowRef window, intptr_t value) { window->refCon = value; }
std::string WindowTitle(WindowRef window) { return window->title; }
void GetWTitle(WindowRef window, StringPtr title) { PascalFromUTF8(title, window->title); }
// Titles are kept in UTF-8 and converted only where a Pascal string comes in or goes out.
void SetWTitle(WindowRef window, ConstStr255Param title) { SetWindowTitle(window, UTF8FromPascal(title)); }

void SetWindowTitle(WindowRef window, std::string_view title) {
    if (window->title == title) return;
    const bool resized = window->title.empty() != title.empty(); // some frames are higher with a title
    if (resized) MarkWindow(*window);
    window->title = title;
    MarkTitleBar(*window);
    if (resized) MarkWindow(*window);
}

bool IsWindowModified(WindowRef window) { return window->modified; }

OSStatus SetWindowModified(WindowRef window, bool modified) {
    if (window->modified == modified) return noErr;
    window->modified = modified;
    MarkTitleBar(*window);
    return noErr;
}

// Title bars have no picture of the file.
OSStatus SetWindowProxyCreatorAndType(WindowRef, OSType, OSType, int16_t) { return noErr; }

// Every modality other than none sets the same flag, and the parent window is ignored.
OSStatus SetWindowModality(WindowRef window, uint32_t modality, WindowRef) {
    window->modal = modality != kWindowModalityNone;
    return noErr;
}

// Counts rather than sets a flag, so loops for the same window can nest. The window may be
// disposed of inside the loop, hence the check at both ends.
ModalLoop::ModalLoop(WindowRef window) : window_(window) {
    if (IsValidWindowPtr(window_)) ++window_->modalLoops;
}
ModalLoop::~ModalLoop() {
    if (IsValidWindowPtr(window_)) --window_->modalLoops;
}

// Looks from the front and stops at the window itself, so neither a modal window nor anything in
// front of it is blocked by it. Only what lies behind a shown modal window is.
bool IsWindowBlocked(WindowRef window) {
    for (const auto& other : Windows()) {
        if (other.get() == window) return false;
        if (other->IsModal() && other->Shown()) return true;
    }
    return false;
}

// --- Port

CGrafPtr GetWindowPort(WindowRef window) { return window ? window->port : nullptr; }

Rect* GetWindowPortBounds(WindowRef window, Rect* bounds) { return GetPortBounds(window->port, bounds); }
void SetPortWindowPort(WindowRef window) { SetPort(window->port); }

// --- Place and size

void ChangeContentBounds(WindowRef window, const Rect& content, bool invalidateNew) {
    // Copied, because the event at the end reports the bounds from before the change.
    const Rect before = window->content;
    if (before == content) return;
    MarkWindow(*window);
    const int width = PortLength(RectWidthOf(content)), height = PortLength(RectHeightOf(content));
    const bool sized = RectWidthOf(before) != RectWidthOf(content) || RectHeightOf(before) != RectHeightOf(content);
    Rect old;
    GetPortBounds(window->port, &old);
    if (sized) ResizePort(window->port, width, height); // first: there may be no memory for it
    window->content = content;
    window->port->screenOrigin = {content.top, content.left};
    if (sized) {
        Rect local;
        GetPortBounds(window->port, &local);
        ResetVisibleRegion(*window);
        // Damage left in a hidden port would make SetShown take a menu or tip for already drawn
        // and skip its update.
        if (!window->visible) TakePortDamage(window->port);
        // What waited outside a smaller port can no longer be drawn.
        window->update = window->update & Region(local);
        if (invalidateNew) {
            // Only the gained part needs drawing: growing from 100 to 150 wide asks for the strip
            // from 100 to 150.
            Region uncovered = Region(local) - Region(old);
            InvalWindowRgn(window, &uncovered);
        }
        window->barStale = true;
    }
    MarkWindow(*window);

    // Sent when everything is in place. A handler may dispose of the window, so callers that go on
    // using it check it again.
    const OwnedEvent event = MakeEvent(kEventClassWindow, kEventWindowBoundsChanged);
    event->window = window;
    SetParameter(event.get(), kEventParamDirectObject, typeWindowRef, window);
    SetParameter(event.get(), kEventParamPreviousBounds, typeQDRectangle, before);
    SetParameter(event.get(), kEventParamCurrentBounds, typeQDRectangle, content);
    SendEventToEventTargetWithOptions(event.get(), window->target, kEventTargetDontPropagate);
}

// All answers are in screen coordinates. The parts of the title bar that drag it or hold its text
// count as the whole bar.
OSStatus GetWindowBounds(WindowRef window, WindowRegionCode code, Rect* bounds) {
    if (!IsValidWindowPtr(window)) return errInvalidWindowPtr;
    switch (code) {
    case kWindowContentRgn:
    case kWindowGlobalPortRgn:
        *bounds = window->content;
        return noErr;
    case kWindowStructureRgn:
        *bounds = StructureOf(*window);
        return noErr;
    case kWindowTitleBarRgn:
    case kWindowDragRgn:
    case kWindowTitleTextRgn:
        *bounds = TitleBarOf(*window);
        return noErr;
    case kWindowCloseBoxRgn:
    case kWindowCollapseBoxRgn:
    case kWindowZoomBoxRgn: {
        const int box = code == kWindowCloseBoxRgn ? 1 : code == kWindowCollapseBoxRgn ? 2 : 3;
        // Without a title bar there are no boxes, and the answer is an empty rectangle.
        const Rect bar = TitleBarOf(*window);
        *bounds = EmptyRect(&bar) ? Rect{} : Look::titleBarBox(bar, FrameOf(*window), box);
        return noErr;
    }
    case kWindowGrowRgn:
        *bounds = GrowBoxOf(*window);
        return noErr;
    case kWindowUpdateRgn:
        *bounds = window->update.bounds();
        // The update region is kept in the window's coordinates, so the corner of the content is
        // added.
        OffsetRect(bounds, window->content.left, window->content.top);
        return noErr;
    default:
        return errWindowRegionCodeInvalid;
    }
}

OSStatus GetWindowRegion(WindowRef window, WindowRegionCode code, RgnHandle region) {
    Rect bounds;
    if (const OSStatus status = GetWindowBounds(window, code, &bounds); status != noErr) return status;
    // The update region is given in its exact shape; the other codes yield a plain rectangle.
    if (code == kWindowUpdateRgn) {
        *region = window->update;
        region->offset(window->content.left, window->content.top);
    } else {
        RectRgn(region, &bounds);
    }
    return noErr;
}

// The result is not a place on the screen: each side of the rectangle holds the thickness of the
// frame there.
OSStatus GetWindowStructureWidths(WindowRef window, Rect* widths) {
    const Look::FrameSizes sizes = FrameSizesOf(*window);
    *widths = {static_cast<int16_t>(sizes.top), static_cast<int16_t>(sizes.left), static_cast<int16_t>(sizes.bottom),
               static_cast<int16_t>(sizes.right)};
    return noErr;
}

OSStatus SetWindowBounds(WindowRef window, WindowRegionCode code, const Rect* bounds) {
    if (!IsValidWindowPtr(window)) return errInvalidWindowPtr;
    Rect content = *bounds;
    // The frame is taken off to get the content. With 20 at the top and 1 at the bottom, a
    // structure from 100 to 300 gives content from 120 to 299. One too small for its frame gives
    // empty content, never a reversed one.
    if (code == kWindowStructureRgn) {
        const Look::FrameSizes sizes = FrameSizesOf(*window);
        content.top += sizes.top;
        content.left += sizes.left;
        content.bottom = std::max<int>(content.top, content.bottom - sizes.bottom);
        content.right = std::max<int>(content.left, content.right - sizes.right);
    } else if (code != kWindowContentRgn) {
        return errWindowRegionCodeInvalid;
    }
    ChangeContentBounds(window, content, true);
    return noErr;
}

void MoveWindow(WindowRef window, int16_t h, int16_t v, bool front) {
    // The distance is fixed before anything moves, so all windows of a group that moves together
    // shift by the same amount.
    const int dh = h - window->content.left, dv = v - window->content.top;
    const auto move = [dh, dv](WindowRef moved) {
        Rect content = moved->content;
        OffsetRect(&content, dh, dv);
        ChangeContentBounds(moved, content, false);
    };
    if (window->group->attributes & kWindowGroupAttrMoveTogether) {
        // Each move sends an event whose handler may dispose of windows, so the walk uses a copy
        // and checks each one.
        for (const WindowRef other : AllWindows())
            if (IsValidWindowPtr(other) && other->group == window->group) move(other);
    } else {
        move(window);
    }
    if (front && IsValidWindowPtr(window)) SelectWindow(window);
}

// The top left corner stays where it is, and negative lengths count as 0.
void SizeWindow(WindowRef window, int16_t width, int16_t height, bool update) {
    Rect content = window->content;
    content.right = static_cast<int16_t>(content.left + std::max<int>(0, width));
    content.bottom = static_cast<int16_t>(content.top + std::max<int>(0, height));
    ChangeContentBounds(window, content, update);
}

void SetWindowStandardState(WindowRef window, const Rect* bounds) { window->standardState = *bounds; }
void SetWindowUserState(WindowRef window, const Rect* bounds) { window->userState = *bounds; }

bool IsWindowInStandardState(WindowRef window, const Point* idealSize, Rect* idealBounds) {
    Rect standard = window->standardState;
    if (idealSize) {
        // The ideal size where the window stands, moved and cut so that it fits on the screen.
        Rect space;
        GetAvailableWindowPositioningBounds(nullptr, &space);
        const Look::FrameSizes sizes = FrameSizesOf(*window);
        // The content has to leave room for the title bar above it.
        space.top += sizes.top;
        // The size is limited first, otherwise the upper limit of the clamps below could fall
        // under the lower one.
        const int width = std::min<int>(idealSize->h, RectWidthOf(space));
        const int height = std::min<int>(idealSize->v, RectHeightOf(space));
        // In a space from 0 to 1920, a window at 500 with an ideal width of 1600 moves to 320.
        const int left = std::clamp<int>(window->content.left, space.left, space.right - width);
        const int top = std::clamp<int>(window->content.top, space.top, space.bottom - height);
        SetRect(&standard, left, top, left + width, top + height);
    }
    if (idealBounds) *idealBounds = standard;
    return window->content == standard;
}

// Zooming out remembers the present content as the user state; any other part returns to the
// remembered one.
void ZoomWindow(WindowRef window, WindowPartCode part, bool front) {
    if (part == inZoomOut) window->userState = window->content;
    ChangeContentBounds(window, part == inZoomOut ? window->standardState : window->userState, true);
    if (front && IsValidWindowPtr(window)) SelectWindow(window);
}

// Only the flag changes. The content keeps its bounds, so expanding the window needs no stored
// size.
OSStatus CollapseWindow(WindowRef window, bool collapse) {
    if (window->collapsed == collapse) return noErr;
    MarkWindow(*window);
    window->collapsed = collapse;
    MarkWindow(*window);
    return noErr;
}

bool IsWindowCollapsed(WindowRef window) { return window->collapsed; }

// The whole screen below the menu bar, whichever device is asked for.
OSStatus GetAvailableWindowPositioningBounds(GDHandle, Rect* bounds) {
    *bounds = ScreenBounds();
    bounds->top += GetMBarHeight();
    return noErr;
}

// --- Order and visibility

// Dialogs open in the middle of the program's window. Where that reaches over several monitors, they move to the middle
// of that with the pointer: a pen may reach no other. One that was put elsewhere, as beside its picture, stays whole.
void KeepOnMonitor(WindowRef dialog) {
    const auto monitor = CurrentHost().PartWithPointer();
    if (!monitor) return;
    const auto [left, top, right, bottom] = *monitor;
    const Rect frame = StructureOf(*dialog);
    // Compares twice the middle of the frame with the screen's right edge: 700 and 1221 add up to
    // 1921, which is near enough to 1920. The tolerance allows for rounding.
    const bool isInMiddle = std::abs(frame.left + frame.right - ScreenBounds().right) <= 2;
    const bool isElsewhere = frame.right <= left || frame.left >= right || frame.bottom <= top || frame.top >= bottom;
    if (isElsewhere && !isInMiddle) return;
    // Gives the shift along one axis, and 0 if the dialog already fits or is too long for the
    // monitor. On a monitor from 1920 to 3840, a middle dialog from 1660 to 2180 moves by 960. One
    // placed elsewhere, from 1900 to 2100, moves only by the 20 that stick out.
    const auto into = [&](int near, int far, int least, int most) {
        if ((near >= least && far <= most) || far - near > most - least) return 0;
        if (isInMiddle) return (least + most - near - far) / 2;
        return near < least ? least - near : most - far;
    };
    MoveWindow(dialog, static_cast<int16_t>(dialog->content.left + into(frame.left, frame.right, left, right)),
               static_cast<int16_t>(dialog->content.top + into(frame.top, frame.bottom, top, bottom)), false);
}

void ShowWindow(WindowRef window) {
    // Moved while still hidden, so it does not appear in one place and jump to another.
    if (window->IsDialog() && !window->visible) KeepOnMonitor(window);
    const bool isDocument = window->windowClass == kDocumentWindowClass;
    if ((isDocument || window->IsDialog()) && !window->visible) window->shownAfter = LastInputNumber();
    SetShown(*window, true);
    // ActivateFront passes these windows over, so they get their highlighted look here. A handler
    // of the shown event may already have disposed of the window.
    if (IsValidWindowPtr(window) && !TakesActivation(*window)) HiliteWindow(window, true);
    ActivateFront();
}

void HideWindow(WindowRef window) {
    // Has to come before SetShown, which calls ForgetPress and clears the visible flag tested
    // here.
    if (window->IsDialog() && window->visible) KeepPressesOf(*window);
    SetShown(*window, false);
    ActivateFront();
}

// Unlike ShowWindow and HideWindow, this leaves activation and highlighting alone.
void ShowHide(WindowRef window, bool show) { SetShown(*window, show); }
bool IsWindowVisible(WindowRef window) { return IsValidWindowPtr(window) && window->visible; }

// A floating window comes forward without taking activation from the active one.
void SelectWindow(WindowRef window) {
    BringToFront(window);
    if (TakesActivation(*window)) ActivateFront();
}

void BringToFront(WindowRef window) {
    if (window->group->attributes & kWindowGroupAttrLayerTogether) {
        // Raising the others from back to front keeps their order. With A, B, C from the front and
        // C asked for, B is raised, then A, then C, which gives C, A, B.
        std::vector<WindowRef> all = AllWindows();
        std::ranges::reverse(all);
        for (const WindowRef other : all) {
            if (other->group != window->group || other == window) continue;
            Raise(other);
            MarkWindow(*other);
        }
    }
    const auto place = FindWindowInList(window);
    // Already in front of its layer: an overlay that follows the pointer asks at every step.
    if (place == Windows().begin() || KeyOf((*std::prev(place))->group) != KeyOf(window->group)) return;
    Raise(window);
    MarkWindow(*window);
}

void SendBehind(WindowRef window, WindowRef behind) {
    // The window is out of the list during the search, so being asked to go behind itself is
    // treated like null and sends it to the back.
    std::unique_ptr<Window> moved = TakeOut(window);
    auto place = Windows().end();
    if (behind && behind != window) place = std::next(FindWindowInList(behind));
    Windows().insert(place, std::move(moved));
    // The place asked for may lie in another layer; sorting brings the window back into its own.
    SortWindows();
    MarkWindow(*window);
    ActivateFront();
}

// Menus, tips and overlays are passed over, but floating windows count, unlike in
// FrontNonFloatingWindow.
WindowRef FrontWindow() {
    for (const auto& window : Windows()) {
        const bool passing = window->windowClass == kOverlayWindowClass || window->windowClass == kHelpWindowClass ||
                             window->windowClass == kMenuWindowClass;
        if (window->Shown() && !passing) return window.get();
    }
    return nullptr;
}

WindowRef FrontNonFloatingWindow() {
    for (const auto& window : Windows())
        if (window->Shown() && TakesActivation(*window)) return window.get();
    return nullptr;
}

// Hidden windows are returned too. The last window and one that is not in the list give null.
WindowRef GetNextWindow(WindowRef window) {
    const auto place = FindWindowInList(window);
    if (place == Windows().end() || std::next(place) == Windows().end()) return nullptr;
    return std::next(place)->get();
}

// No other window is deactivated here, and the next ActivateFront decides again by order.
OSStatus ActivateWindow(WindowRef window, bool activate) {
    if (!IsValidWindowPtr(window)) return errInvalidWindowPtr;
    SetActive(*window, activate);
    return noErr;
}

bool IsWindowActive(WindowRef window) { return window->active; }

void HiliteWindow(WindowRef window, bool hilite) {
    if (window->hilited == hilite) return;
    window->hilited = hilite;
    MarkTitleBar(*window);
    MarkWindow(*window); // the shadow differs too
}

bool IsWindowHilited(WindowRef window) { return window->hilited; }

OSStatus SetWindowAlpha(WindowRef window, float alpha) {
    alpha = std::clamp(alpha, 0.0F, 1.0F);
    if (window->alpha != alpha) MarkWindow(*window);
    window->alpha = alpha;
    return noErr;
}

// A copy, so that callers can loop while handlers open, close or reorder windows. Its pointers may
// go stale meanwhile.
std::vector<WindowRef> AllWindows() {
    std::vector<WindowRef> all;
    all.reserve(Windows().size());
    for (const auto& window : Windows())
        all.push_back(window.get());
    return all;
}

void ApplicationActivated(bool active) {
    if (active) FollowDesktopLook();
    for (const auto& window : Windows()) {
        // Passes over windows already in the right state: those not suspended when activating,
        // those suspended when deactivating. The flag is separate from visible, so a window the
        // program hid stays hidden on return.
        if (!(window->attributes & kWindowHideOnSuspendAttribute) || window->suspended != active) continue;
        window->suspended = !active;
        MarkWindow(*window);
    }
    OwnedEvent event = MakeEvent(kEventClassApplication, active ? kEventAppActivated : kEventAppDeactivated);
    if (active) SetParameter(event.get(), kEventParamAttributes, typeUInt32, convertClipboardFlag);
    QueueEvent(std::move(event));
}

// --- Groups

OSStatus CreateWindowGroup(uint32_t attributes, WindowGroupRef* group) {
    auto made = std::make_unique<WindowGroup>();
    made->attributes = attributes;
    // Decides between groups of the same level, the greater lying in front: the first group made
    // gets 1, the second 2.
    made->order = static_cast<double>(Groups().size() + 1);
    *group = made.get();
    Groups().push_back(std::move(made));
    return noErr;
}

// Windows move up to the parent group, or to that of their class if there is none, and child
// groups move up likewise. All this comes before the erasing, because they hold bare pointers to
// the group.
OSStatus ReleaseWindowGroup(WindowGroupRef group) {
    for (const auto& window : Windows())
        if (window->group == group)
            window->group = group->parent ? group->parent : GetWindowGroupOfClass(window->windowClass);
    for (const auto& other : Groups())
        if (other->parent == group) other->parent = group->parent;
    std::erase_if(Groups(), [group](const auto& live) { return live.get() == group; });
    SortWindows();
    return noErr;
}

// Attributes are no part of the key, so no sorting is needed.
OSStatus ChangeWindowGroupAttributes(WindowGroupRef group, uint32_t set, uint32_t clear) {
    group->attributes = (group->attributes & ~clear) | set;
    return noErr;
}

// One group for each level, made on first use. A map does not move its entries, so the pointers
// handed out remain good.
WindowGroupRef GetWindowGroupOfClass(WindowClass windowClass) {
    static std::map<int32_t, WindowGroup> groups;
    const int32_t level = LevelOfClass(windowClass);
    WindowGroup& group = groups[level];
    group.level = level;
    return &group;
}

WindowGroupRef GetWindowGroup(WindowRef window) { return window->group; }

namespace {

// For changes that alter keys. The sort must follow the change, and every window is marked because
// any of them may now be covered or uncovered.
void RearrangeGroups(const std::function<void()>& change) {
    change();
    SortWindows();
    for (const auto& window : Windows())
        MarkWindow(*window);
}

} // namespace

OSStatus SetWindowGroup(WindowRef window, WindowGroupRef group) {
    if (window->group == group) return noErr;
    // The group is changed while the window is out of the list, as PutInFront needs the new key to
    // find its layer. The window itself does not move in memory, so the caller's pointer holds.
    std::unique_ptr<Window> moved = TakeOut(window);
    moved->group = group;
    PutInFront(std::move(moved));
    MarkWindow(*window);
    return noErr;
}

OSStatus SetWindowGroupLevel(WindowGroupRef group, int32_t level) {
    RearrangeGroups([=] { group->level = level; });
    return noErr;
}

OSStatus SetWindowGroupParent(WindowGroupRef group, WindowGroupRef parent) {
    // Refuses a parent that is the group itself or lies inside it. Such a ring would keep KeyOf
    // climbing without end. Null is accepted and makes the group an outermost one.
    for (WindowGroupRef above = parent; above; above = above->parent)
        if (above == group) return paramErr;
    RearrangeGroups([=] { group->parent = parent; });
    return noErr;
}
