// A small program for trying the platform layer: one draws in its window, with a pen by its pressure. With a scenario
// it runs on the stage, without one on the desktop.
#include "Platform/Basics/CoreFoundation.h"
#include "Platform/Basics/Resources.h"
#include "Platform/Basics/Text.h"
#include "Platform/Dialogs/Dialogs.h"
#include "Platform/Drawing/QuickDraw.h"
#include "Platform/Events/AppleEvents.h"
#include "Platform/Host/Desktop.h"
#include "Platform/Menus/Menus.h"
#include "Platform/Windows/Windows.h"
#include "Tests/Stage/Stage.h"

namespace {

constexpr MenuID kFileMenu = 1, kDrawMenu = 2;
// Places in the item text that RunSketch gives to the Draw menu, counted from 1. The dividing line
// in "Clear;-;Thick" is item 2, so Thick is 3: change text and numbers together.
enum DrawItem : int16_t { kClear = 1, kThick = 3 };
constexpr int16_t kCloseAlert = 10; // Umbrane's own: save, cancel, don't save

// Shared by the event loop and the quit handler, a lambda that captures nothing and so can't reach
// a local of RunSketch.
bool quitting = false;
void Clear(WindowRef window) {
    const PortGuard port(GetWindowPort(window));
    Rect bounds;
    EraseRect(GetWindowPortBounds(window, &bounds));
}

// Takes each sample from the queue, as a brush does.
void DrawLine(WindowRef window, Point last, bool thick) {
    constexpr EventTypeSpec samples[] = {{kEventClassMouse, kEventMouseDragged}, {kEventClassMouse, kEventMouseUp}};
    const PortGuard port(GetWindowPort(window));
    // Mouse positions come in screen coordinates, while QuickDraw draws in those of the current
    // port. So the port is set first and each point is converted before use.
    GlobalToLocal(&last);
    for (bool drawing = true; drawing;) {
        EventRef sample = nullptr;
        // Asks only for drags and the release of the button; other events stay in the queue. The
        // true takes the event out, which leaves it to this loop to release it.
        if (ReceiveNextEvent(2, samples, kEventDurationForever, true, &sample) != noErr) break;
        drawing = GetEventKind(sample) == kEventMouseDragged;
        Point where = EventParameter<Point>(sample, kEventParamMouseLocation, typeQDPoint);
        GlobalToLocal(&where);
        const auto pen = EventParameter<TabletPointRec>(sample, kEventParamTabletPointRec, typeTabletPointRec);
        // Pressure adds whole pixels in steps of 8192: 20000 adds 2, for a width of 4, or 10 when
        // thick.
        const int width = (thick ? 8 : 2) + pen.pressure / 8192;
        PenSize(width, width);
        MoveTo(last.h, last.v);
        if (drawing) LineTo(where.h, where.v);
        last = where;
        ReleaseEvent(sample);
    }
    // The pen size belongs to the port and would outlast this call.
    PenNormal();
}

// In the items a semicolon parts, a lone hyphen makes a dividing line and a slash gives the
// command key. InsertMenu with 0 adds the menu behind the others, so the order of calls is the
// order in the bar.
MenuRef AddMenu(MenuID id, const char* title, const char* items) {
    const MenuRef menu = NewMenu(id, PStr(title));
    AppendMenu(menu, PStr(items));
    InsertMenu(menu, 0);
    return menu;
}

int RunSketch(std::unique_ptr<Host> host) {
    SetHost(std::move(host));
    CurrentHost().SetTitle("Sketch");
    FSSpec resources;
    SpecFromPath(ShippedFile("Umbrane.rsrc"), &resources);
    FSpOpenResFile(&resources, 1);
    AddMenu(kFileMenu, "File", "Close...;Quit/Q");
    const MenuRef drawMenu = AddMenu(kDrawMenu, "Draw", "Clear;-;Thick");
    DrawMenuBar();
    AEInstallEventHandler(
        kCoreEventClass, kAEQuitApplication,
        [](const AppleEvent*, AppleEvent*, intptr_t) -> OSErr {
            quitting = true;
            return noErr;
        },
        0, false);

    const Rect bounds{80, 60, 480, 660};
    const WindowRef window = NewCWindow(nullptr, &bounds, PStr("Untitled"), true, 8, nullptr, true, 0);
    Clear(window);
    bool thick = false;
    const auto choose = [&](int32_t choice) {
        // The menu is in the high half and the item in the low one: 0x00020003 is Thick in the
        // Draw menu. A 0, when nothing was chosen, matches no branch and only takes the highlight
        // off the title.
        const int16_t menu = static_cast<int16_t>(choice >> 16), item = static_cast<int16_t>(choice);
        if (menu == kFileMenu && item == 1) {
            ParamText(PStr("Untitled"), nullptr, nullptr, nullptr);
            SetWindowTitle(window, "Answer " + std::to_string(CautionAlert(kCloseAlert, nullptr)));
        }
        if (menu == kFileMenu && item == 2) quitting = true;
        if (menu == kDrawMenu && item == kClear) Clear(window);
        if (menu == kDrawMenu && item == kThick) CheckMenuItem(drawMenu, kThick, thick = !thick);
        HiliteMenu(0);
    };

    while (!quitting) {
        EventRecord event;
        WaitNextEvent(everyEvent, &event, 30, nullptr);
        if (event.what == kHighLevelEvent) AEProcessAppleEvent(&event);
        if (event.what == updateEvt) {
            // The pair empties the window's update region; without it the update event would keep
            // coming.
            BeginUpdate(window);
            EndUpdate(window);
        }
        if (event.what == keyDown && (event.modifiers & cmdKey)) quitting |= (event.message & charCodeMask) == 'q';
        if (event.what != mouseDown) continue;
        WindowRef hit = nullptr;
        switch (const WindowPartCode part = FindWindow(event.where, &hit)) {
        case inMenuBar:
            choose(MenuSelect(event.where));
            break;
        case inContent:
            DrawLine(window, event.where, thick);
            break;
        case inDrag:
            DragWindow(window, event.where, nullptr);
            break;
        case inGrow:
            ResizeWindow(window, event.where, nullptr, nullptr);
            break;
        case inGoAway:
            quitting = TrackGoAway(window, event.where);
            break;
        case inZoomIn:
        case inZoomOut:
            if (TrackBox(window, event.where, part)) ZoomWindow(window, part, true);
            break;
        }
    }
    return 0;
}

} // namespace

int main(int argc, char** argv) {
    if (argc > 1) return RunStage(argv[1], RunSketch);
    std::unique_ptr<Host> host = MakeDesktopHost(argc, argv, {});
    return host ? RunSketch(std::move(host)) : 1;
}
