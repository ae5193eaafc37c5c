// A window as its own code sees it.
#pragma once

#include "Platform/Drawing/QuickDraw.h"
#include "Platform/Events/EventInternals.h"
#include "Platform/Look/Look.h"
#include "Platform/Windows/Windows.h"

struct WindowGroup {
    WindowGroupRef parent = nullptr;
    int32_t level = 0; // 0: its windows mingle with those of the parent
    double order = 0;  // among groups of one level
    uint32_t attributes = 0;
};

struct Window {
    Window() = default;
    ~Window() {
        DisposePort(port);
        DisposePort(bar);
    }
    Window(const Window&) = delete;
    Window& operator=(const Window&) = delete;

    WindowClass windowClass = kDocumentWindowClass;
    WindowAttributes attributes = 0;
    WindowGroupRef group = nullptr;
    EventTargetRef target = nullptr;
    int16_t kind = 8;
    intptr_t refCon = 0;
    std::string title;

    Rect content; // on the screen
    CGrafPtr port = nullptr;
    CGrafPtr bar = nullptr; // the title bar's picture
    bool barStale = true;
    int pressedBox = 0;
    bool pointerInBar = false;

    bool visible = false;
    uint32_t shownAfter = 0; // this input; only dialogs and documents tell
    bool suspended = false;  // hidden while the program is in the background
    bool hilited = false;
    bool active = false;
    bool collapsed = false;
    bool modified = false;
    std::optional<bool> modal; // when the program has decided it
    int modalLoops = 0;
    float alpha = 1;

    Region update; // local
    bool updating = false;
    double updateTold = -1; // when the program was told of it the classic way

    Rect standardState, userState;

    struct Place {
        Rect screen, content;
    };
    std::vector<Place> earlier; // on screens of other sizes, oldest first, as long as nobody moves it
    Rect settled;               // where it was left after the last change

    bool Shown() const { return visible && !suspended; }
    bool IsModal() const { return modal.value_or(modalLoops > 0); }
    bool IsDialog() const { return windowClass == kMovableModalWindowClass; } // lists that drop down are no dialogs
    // Its pixels have transparency: 0xAARRGGBB, premultiplied.
    bool Translucent() const { return windowClass == kOverlayWindowClass; }
};

Look::Frame FrameOf(const Window& window);
Look::FrameSizes FrameSizesOf(const Window& window);
Rect StructureOf(const Window& window);
Rect TitleBarOf(const Window& window); // empty when it has none
// The corner by which a window is sized, empty when it can't be.
Rect GrowBoxOf(const Window& window);

// Drawn before it is shown, as menus, tips and overlays are; drawing into other hidden windows has no effect.
bool IsDrawnHidden(const Window& window);
void ResetVisibleRegion(Window& window);

// What lies there must be composed again.
void MarkScreen(const Rect& global);
// The window with its frame and shadow.
void MarkWindow(const Window& window);
void MarkTitleBar(Window& window);

// To be called before a dialog that shows is hidden.
void KeepPressesOf(const Window& dialog);
// A window goes from sight that may have been pressed.
void ForgetPress(WindowRef window);

// Moves and sizes; tells the window's handlers.
void ChangeContentBounds(WindowRef window, const Rect& content, bool invalidateNew);
const WindowControls& Controls();
// Whether menus and tips lie above the menu bar with it.
bool IsAboveMenuBar(const Window& window);
// Front to back.
const std::vector<std::unique_ptr<Window>>& WindowList();
