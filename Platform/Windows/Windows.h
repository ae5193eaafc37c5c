// The windows of the program. The layer owns their order, their frames and one lasting picture for each, and composes
// them into the screen picture that the host shows. All drawing goes to a window's port, at any time.
//
// Coordinates are global (the screen's top left is 0, 0) unless a call says local (the content's top left is 0, 0).
#pragma once

#include "Platform/Basics/CoreFoundation.h"
#include "Platform/Events/CarbonEvents.h"

#include <string>
#include <vector>

struct GDevice;
using GDHandle = GDevice**;
struct WindowGroup;
using WindowGroupRef = WindowGroup*;

using WindowClass = uint32_t;
enum : WindowClass {
    kMovableModalWindowClass = 4,
    kFloatingWindowClass = 5,
    kDocumentWindowClass = 6,
    kUtilityWindowClass = 8,
    kHelpWindowClass = 10,
    kMenuWindowClass = 12, // open menus and pop-ups, above all others
    kPlainWindowClass = 13,
    kOverlayWindowClass = 14,
    kModalWindowClass = 3,
    kAlertWindowClass = 1,
    kSimpleWindowClass = 18,
};

using WindowAttributes = uint32_t;
enum : WindowAttributes {
    kWindowNoAttributes = 0,
    kWindowCloseBoxAttribute = 1 << 0,
    kWindowHorizontalZoomAttribute = 1 << 1,
    kWindowVerticalZoomAttribute = 1 << 2,
    kWindowFullZoomAttribute = 6,
    kWindowCollapseBoxAttribute = 1 << 3,
    kWindowResizableAttribute = 1 << 4,
    kWindowSideTitlebarAttribute = 1 << 5,
    kWindowNoUpdatesAttribute = 1 << 16,
    kWindowNoActivatesAttribute = 1 << 17,
    kWindowCompositingAttribute = 1 << 19,
    kWindowNoShadowAttribute = 1 << 21,
    kWindowNoTitleBarAttribute = 1 << 9,
    kWindowHideOnSuspendAttribute = 1 << 24,
    kWindowStandardHandlerAttribute = 1 << 25,
    kWindowLiveResizeAttribute = 1 << 28,
    kWindowIgnoreClicksAttribute = 1 << 29,
    kWindowNoConstrainAttribute = 1u << 31,
};

// Parts of a window as FindWindow names them.
using WindowPartCode = int16_t;
enum : WindowPartCode {
    inDesk = 0,
    inMenuBar = 1,
    inSysWindow = 2,
    inContent = 3,
    inDrag = 4,
    inGrow = 5,
    inGoAway = 6,
    inZoomIn = 7,
    inZoomOut = 8,
    inCollapseBox = 11,
};

using WindowRegionCode = uint16_t;
enum : WindowRegionCode {
    kWindowTitleBarRgn = 0,
    kWindowTitleTextRgn = 1,
    kWindowCloseBoxRgn = 2,
    kWindowZoomBoxRgn = 3,
    kWindowDragRgn = 5,
    kWindowGrowRgn = 6,
    kWindowCollapseBoxRgn = 7,
    kWindowStructureRgn = 32,
    kWindowContentRgn = 33,
    kWindowUpdateRgn = 34,
    kWindowGlobalPortRgn = 40,
};

inline constexpr OSStatus errInvalidWindowPtr = -5600;
inline constexpr OSStatus errWindowRegionCodeInvalid = -5607;

// --- Making a window, hidden at first

OSStatus CreateNewWindow(WindowClass windowClass, WindowAttributes attributes, const Rect* content, WindowRef* window);
// The older form. `definition` names the frame: 0 and 8 document without and with zoom box, 1 alert, 2 plain box, 5
// movable dialog, 1057 and 1073 floating, 1104 pop-up; `behind` null is last, (WindowRef)-1 is first.
WindowRef NewCWindow(void* storage, const Rect* bounds, ConstStr255Param title, bool visible, int16_t definition,
                     WindowRef behind, bool closeBox, intptr_t refCon);
void DisposeWindow(WindowRef window);
bool IsValidWindowPtr(const void* window);

// --- What it is

OSStatus GetWindowClass(WindowRef window, WindowClass* windowClass);
OSStatus SetWindowClass(WindowRef window, WindowClass windowClass);
OSStatus GetWindowAttributes(WindowRef window, WindowAttributes* attributes);
OSStatus ChangeWindowAttributes(WindowRef window, WindowAttributes set, WindowAttributes clear);
int16_t GetWindowKind(WindowRef window); // negative: not the program's own
intptr_t GetWRefCon(WindowRef window);
void SetWRefCon(WindowRef window, intptr_t value);
void GetWTitle(WindowRef window, StringPtr title);
void SetWTitle(WindowRef window, ConstStr255Param title);
std::string WindowTitle(WindowRef window); // UTF-8, as the next
void SetWindowTitle(WindowRef window, std::string_view title);
// The changed mark in the close box.
bool IsWindowModified(WindowRef window);
OSStatus SetWindowModified(WindowRef window, bool modified);
OSStatus SetWindowProxyCreatorAndType(WindowRef window, OSType creator, OSType type, int16_t volume);
// While a modal window is shown, no handler of a window behind it gets a click; the event is handed out the classic
// way.
enum : uint32_t { kWindowModalityNone = 0, kWindowModalitySystemModal = 1, kWindowModalityAppModal = 2 };
OSStatus SetWindowModality(WindowRef window, uint32_t modality, WindowRef unavailable);
// Makes a window modal for as long as a dialog's loop runs, unless the program has set its modality itself.
class ModalLoop {
public:
    explicit ModalLoop(WindowRef window);
    ~ModalLoop();
    ModalLoop(const ModalLoop&) = delete;
    ModalLoop& operator=(const ModalLoop&) = delete;

private:
    WindowRef window_;
};

// --- Its port

CGrafPtr GetWindowPort(WindowRef window);
Rect* GetWindowPortBounds(WindowRef window, Rect* bounds);
void SetPortWindowPort(WindowRef window);

// --- Place and size

OSStatus GetWindowBounds(WindowRef window, WindowRegionCode region, Rect* bounds);
OSStatus SetWindowBounds(WindowRef window, WindowRegionCode region, const Rect* bounds);
OSStatus GetWindowRegion(WindowRef window, WindowRegionCode code, RgnHandle region);
// How far the frame reaches beyond the content: top, left, bottom, right.
OSStatus GetWindowStructureWidths(WindowRef window, Rect* widths);
void MoveWindow(WindowRef window, int16_t h, int16_t v, bool front);
void SizeWindow(WindowRef window, int16_t width, int16_t height, bool update);
void SetWindowStandardState(WindowRef window, const Rect* bounds);
void SetWindowUserState(WindowRef window, const Rect* bounds);
// Whether the window is zoomed to its standard state, or to an ideal size when one is given.
bool IsWindowInStandardState(WindowRef window, const Point* idealSize, Rect* idealBounds);
void ZoomWindow(WindowRef window, WindowPartCode part, bool front);
OSStatus CollapseWindow(WindowRef window, bool collapse);
bool IsWindowCollapsed(WindowRef window);
// The screen without the menu bar; a null device is the main one.
OSStatus GetAvailableWindowPositioningBounds(GDHandle device, Rect* bounds);

// --- Order and visibility

void ShowWindow(WindowRef window);
void KeepOnMonitor(WindowRef dialog); // ShowWindow does it by itself
void HideWindow(WindowRef window);
void ShowHide(WindowRef window, bool show); // leaves order and activation alone
bool IsWindowVisible(WindowRef window);
void SelectWindow(WindowRef window);
void BringToFront(WindowRef window); // within its group
void SendBehind(WindowRef window, WindowRef behind);
WindowRef FrontWindow();
WindowRef GetNextWindow(WindowRef window); // the next one behind, hidden ones included
WindowRef FrontNonFloatingWindow();
OSStatus ActivateWindow(WindowRef window, bool activate);
bool IsWindowActive(WindowRef window);
void HiliteWindow(WindowRef window, bool hilite);
bool IsWindowHilited(WindowRef window);
// The pixels of overlay windows have transparency: 0xAARRGGBB, premultiplied, all clear at first.
OSStatus SetWindowAlpha(WindowRef window, float alpha);

// --- Groups: the layers of the screen

enum : uint32_t {
    kWindowGroupAttrMoveTogether = 1 << 1,
    kWindowGroupAttrLayerTogether = 1 << 2,
    kWindowGroupAttrSharedActivation = 1 << 3,
    kWindowGroupAttrHideOnCollapse = 1 << 4,
};
OSStatus CreateWindowGroup(uint32_t attributes, WindowGroupRef* group);
OSStatus ReleaseWindowGroup(WindowGroupRef group);
OSStatus ChangeWindowGroupAttributes(WindowGroupRef group, uint32_t set, uint32_t clear);
WindowGroupRef GetWindowGroupOfClass(WindowClass windowClass);
WindowGroupRef GetWindowGroup(WindowRef window);
OSStatus SetWindowGroup(WindowRef window, WindowGroupRef group);
OSStatus SetWindowGroupLevel(WindowGroupRef group, int32_t level);
OSStatus SetWindowGroupParent(WindowGroupRef group, WindowGroupRef parent);

// --- What must be drawn again. Marking never draws; one update event follows later.

OSStatus InvalWindowRect(WindowRef window, const Rect* local);
OSStatus InvalWindowRgn(WindowRef window, RgnHandle local);
OSStatus ValidWindowRect(WindowRef window, const Rect* local);
OSStatus ValidWindowRgn(WindowRef window, RgnHandle local);
bool IsWindowUpdatePending(WindowRef window);
// Moves the part that still waits for drawing, before the pixels under it are scrolled.
void OffsetWindowUpdate(WindowRef window, int16_t dh, int16_t dv);
// Clips drawing to the update region and empties it, until EndUpdate.
void BeginUpdate(WindowRef window);
void EndUpdate(WindowRef window);
enum : uint32_t { kScrollWindowNoOptions = 0, kScrollWindowInvalidate = 1, kScrollWindowEraseToPortBackground = 2 };
// Shifts the pixels; the uncovered part goes to `exposed` (may be null) and, when asked for, to the update region.
OSStatus ScrollWindowRect(WindowRef window, const Rect* local, int16_t dh, int16_t dv, uint32_t options,
                          RgnHandle exposed);

// --- The pointer and the frame

WindowPartCode FindWindow(Point global, WindowRef* window);
// Each follows the pointer until the release. A null limit is the whole desktop.
void DragWindow(WindowRef window, Point start, const Rect* limit);
bool ResizeWindow(WindowRef window, Point start, const Rect* sizeLimits, Rect* newContent);
bool TrackBox(WindowRef window, Point start, WindowPartCode part);
bool TrackGoAway(WindowRef window, Point start);

// --- The screen, for the rest of the platform layer

// The size of the desktop in which the windows lie.
Rect ScreenBounds();
// After a change of the screen's size windows are where they belong. Those that stay there return to their earlier
// places when the screen gets an earlier size again, as after a full screen.
void WindowsHaveSettled();
// Draws everything anew when the desktop has turned light or dark.
void FollowDesktopLook();
// The menu bar lies on top of the screen, as wide as it; the window layer asks `resized` to draw it again.
void SetMenuBarPort(CGrafPtr port, std::function<void(int width)> resized);
int16_t GetMBarHeight();
// Composes what changed since the last time and shows it. Every wait and every peek at the queue does so by itself.
void PresentScreen();
// The composed picture: rows of `width` pixels 0xRRGGBB.
// Front to back, hidden ones included.
std::vector<WindowRef> AllWindows();

// What the control layer does in windows. It hands this over when the first control is made; points are local.
struct WindowControls {
    bool (*click)(WindowRef window, const EventRecord& event) = nullptr; // true when a control took it
    bool (*key)(WindowRef window, const EventRecord& event) = nullptr;
    WindowRef (*typing)() = nullptr;           // whose field takes the keys, also in a palette; null for none
    void (*press)(WindowRef window) = nullptr; // a press anywhere, before it is handled
    void (*hover)(WindowRef window, const Point* local) = nullptr; // null: the pointer left the window
    void (*activate)(WindowRef window, bool active) = nullptr;
    void (*draw)(WindowRef window, RgnHandle area) = nullptr;
    void (*dispose)(WindowRef window) = nullptr;
    EventTargetRef (*targetAt)(WindowRef window, Point local) = nullptr; // of the innermost control; null for none
};
void UseWindowControls(const WindowControls& controls);
