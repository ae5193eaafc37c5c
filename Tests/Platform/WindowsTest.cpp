/*
 * Runs windows on a desktop in memory: a test makes windows, draws or plays pointer input, and
 * then looks at composed pixels, regions or the events that the program got. Input that is played
 * waits until Settle or an event call takes it, so what happens between Play and Settle is part of
 * several tests. Rectangles and points of the toolbox are given as top, left, bottom, right and as
 * v, h, while Play and PixelAt take x before y. Windows mostly start at 100, 100, which is the
 * offset between local and screen places.
 */
#include "Platform/Windows/Windows.h"

#include "Platform/Controls/Controls.h"
#include "Platform/Drawing/CoreGraphics.h"
#include "Platform/Windows/WindowInternals.h"
#include "Tests/Platform/MemoryDesktop.h"

#include <random>

namespace {

class WindowsTest : public MemoryDesktop {
protected:
    static void Fill(WindowRef window, const Rect& area, const RGBColor& colour) {
        // RGBForeColor and PaintRect work on the current port, so the guard has to come first. The
        // area is in the window's own coordinates.
        const PortGuard guard(GetWindowPort(window));
        RGBForeColor(&colour);
        PaintRect(&area);
    }
    // Keeps the order of the events, on which the checks of activation rely.
    static std::vector<EventRecord> OfKind(const std::vector<EventRecord>& events, EventKind kind) {
        std::vector<EventRecord> found;
        std::ranges::copy_if(events, std::back_inserter(found), [kind](const auto& e) { return e.what == kind; });
        return found;
    }
    static constexpr RGBColor kRed{0xFFFF, 0, 0}, kBlue{0, 0, 0xFFFF};
};

TEST_F(WindowsTest, DrawingShowsAtOnceAndOnlyWhatChangedIsComposed) {
    const WindowRef below = MakeWindow({100, 100, 400, 400}), above = MakeWindow({200, 200, 500, 500});
    Settle();
    Fill(below, {0, 0, 300, 300}, kRed);
    Fill(above, {0, 0, 300, 300}, kBlue);
    EXPECT_EQ(PixelAt(150, 150), 0xFF0000u);
    EXPECT_EQ(PixelAt(300, 300), 0x0000FFu);

    const size_t before = Desktop().PixelsShown();
    // 10 high and 20 wide makes the 200 pixels counted below; composing the whole window would
    // show 90000.
    Fill(above, {100, 100, 110, 120}, kRed);
    EXPECT_EQ(PixelAt(305, 305), 0xFF0000u);
    EXPECT_EQ(Desktop().PixelsShown() - before, 200u);

    // Nothing draws in the lower window again, so its red must come from its own stored picture.
    HideWindow(above);
    EXPECT_EQ(PixelAt(300, 300), 0xFF0000u) << "the picture below has lasted";
}

// Compares two ways to the same screen: composing just what a change has marked, and composing
// everything. A change that marks too little leaves old pixels in the first picture, and the two
// differ.
TEST_F(WindowsTest, PartsComposedOneByOneMakeTheWholePicture) {
    // A fixed seed, so a failing step comes again when the test is run again.
    std::mt19937 random(7);
    const auto upTo = [&random](int limit) { return static_cast<int16_t>(random() % limit); };
    constexpr WindowClass classes[] = {kDocumentWindowClass, kFloatingWindowClass, kMovableModalWindowClass,
                                       kMenuWindowClass,     kOverlayWindowClass,  kSimpleWindowClass};
    for (const WindowClass windowClass : classes)
        MakeWindow({100, 100, 250, 300}, windowClass, upTo(32));
    const std::function<void(WindowRef)> changes[] = {
        [&](WindowRef window) { MoveWindow(window, upTo(700), upTo(500), false); },
        [&](WindowRef window) { SizeWindow(window, upTo(300), upTo(200), true); },
        [&](WindowRef window) { ShowHide(window, upTo(2)); },
        [&](WindowRef window) { SelectWindow(window); },
        [&](WindowRef window) { SendBehind(window, nullptr); },
        [&](WindowRef window) { SetWindowTitle(window, upTo(2) ? "Title" : ""); },
        [&](WindowRef window) { SetWindowAlpha(window, upTo(3) / 2.0F); },
        [&](WindowRef window) { CollapseWindow(window, upTo(2)); },
        [&](WindowRef window) { SetWindowClass(window, classes[upTo(6)]); },
        [&](WindowRef window) { ChangeWindowAttributes(window, upTo(32), upTo(32)); },
        [&](WindowRef window) {
            // A bottom or right below 10 makes the area empty, which is a case worth having too.
            Fill(window, {10, 10, upTo(200), upTo(300)}, upTo(2) ? kRed : kBlue);
        },
    };
    for (int step = 0; step < 200; ++step) {
        const size_t change = random() % std::size(changes);
        // The loop makes and disposes no window, so the six from above remain the ones to choose
        // from.
        changes[change](AllWindows()[random() % std::size(classes)]);
        PresentScreen();
        // The picture has to be copied before the whole screen is marked and composed again.
        const std::vector<uint32_t> parts = Desktop().Picture();
        MarkScreen(ScreenBounds());
        PresentScreen();
        ASSERT_TRUE(parts == Desktop().Picture()) << "step " << step << ", change " << change;
    }
}

TEST_F(WindowsTest, OneUpdateForManyChanges) {
    const WindowRef window = MakeWindow({100, 100, 300, 300});
    Settle();
    const Rect left{0, 0, 10, 10}, right{0, 90, 10, 100};
    InvalWindowRect(window, &left);
    InvalWindowRect(window, &right);
    // Takes the left square back, so the right one alone waits for drawing.
    ValidWindowRect(window, &left);

    EventRecord event;
    ASSERT_TRUE(WaitNextEvent(everyEvent, &event, 0, nullptr));
    EXPECT_EQ(event.what, updateEvt);
    EXPECT_EQ(reinterpret_cast<WindowRef>(event.message), window);
    // The window still needs its update here; the event just isn't repeated to a loop that asks
    // for everything.
    EXPECT_FALSE(WaitNextEvent(everyEvent, &event, 0, nullptr)) << "told once; idle events go on";
    EXPECT_TRUE(GetNextEvent(updateMask, &event)) << "but who asks for it gets it";
    BeginUpdate(window);
    // BeginUpdate narrows drawing to what waited. The fill that follows covers the whole content,
    // but reaches the right square at x 190 to 200 and not the left one.
    EXPECT_EQ(GetWindowPort(window)->visible, Region(right));
    Fill(window, {0, 0, 200, 200}, kRed);
    EndUpdate(window);
    EXPECT_EQ(PixelAt(195, 105), 0xFF0000u);
    EXPECT_NE(PixelAt(105, 105), 0xFF0000u);
    // BeginUpdate and EndUpdate as a pair settle the request; the events before them did not.
    EXPECT_FALSE(IsWindowUpdatePending(window));
}

TEST_F(WindowsTest, ScrollingMovesWhatStillWaitsForDrawing) {
    const WindowRef window = MakeWindow({100, 100, 300, 300});
    Settle();
    Fill(window, {20, 0, 40, 200}, kRed);
    const Rect whole{0, 0, 200, 200}, waiting{50, 0, 60, 200};
    InvalWindowRect(window, &waiting);
    // Moves the waiting strip from 50 to 30 before the scroll. Done afterwards, it would also
    // shift the strip that the scroll newly uncovers at the bottom.
    OffsetWindowUpdate(window, 0, -20);
    ScrollWindowRect(window, &whole, 0, -20, kScrollWindowInvalidate, nullptr);
    // The red from rows 20 to 40 now lies in rows 0 to 20.
    EXPECT_EQ(PixelAt(110, 110), 0xFF0000u);
    Region update;
    GetWindowRegion(window, kWindowUpdateRgn, &update);
    // In screen coordinates: the moved strip, 30 to 40, and the uncovered one, 180 to 200, each
    // 100 further down.
    EXPECT_EQ(update, Region(Rect{130, 100, 140, 300}) | Region(Rect{280, 100, 300, 300}));
}

TEST_F(WindowsTest, LayersKeepTheirOrderAndActivationGoesToDocuments) {
    const WindowRef first = MakeWindow({100, 100, 300, 300});
    const WindowRef palette = MakeWindow({100, 100, 200, 200}, kFloatingWindowClass);
    Settle();
    const WindowRef second = MakeWindow({120, 120, 320, 320});
    // The palette stays in front of a document made after it.
    EXPECT_EQ(FrontWindow(), palette);
    EXPECT_EQ(GetNextWindow(palette), second);

    // Activation changes come as a pair, the old document's end before the new one's start, and
    // the palette has no part in them.
    auto changes = OfKind(Settle(), activateEvt);
    ASSERT_EQ(changes.size(), 2u);
    EXPECT_EQ(reinterpret_cast<WindowRef>(changes[0].message), first);
    EXPECT_FALSE(changes[0].modifiers & activeFlag);
    EXPECT_EQ(reinterpret_cast<WindowRef>(changes[1].message), second);
    EXPECT_TRUE(changes[1].modifiers & activeFlag);

    SelectWindow(palette);
    EXPECT_TRUE(IsWindowActive(second)) << "a palette leaves the document active";
    // With no window to go behind, it goes to the back of its layer, and the next document becomes
    // active.
    SendBehind(second, nullptr);
    EXPECT_TRUE(IsWindowActive(first));
    EXPECT_EQ(FrontWindow(), palette);

    WindowGroupRef group = nullptr;
    CreateWindowGroup(0, &group);
    // The group hangs in the floating layer, and its level of 5 lifts the document even above the
    // palette.
    SetWindowGroupParent(group, GetWindowGroupOfClass(kFloatingWindowClass));
    SetWindowGroupLevel(group, 5);
    SetWindowGroup(first, group);
    EXPECT_EQ(AllWindows().front(), first);
    ReleaseWindowGroup(group);
}

TEST_F(WindowsTest, HandlersMayChangeWhereADragGoes) {
    const WindowRef window = MakeWindow({100, 100, 200, 200}, kDocumentWindowClass, kWindowStandardHandlerAttribute);
    Settle();
    const EventTypeSpec types[] = {{kEventClassWindow, kEventWindowBoundsChanging}};
    InstallWindowEventHandler(
        window,
        [](EventHandlerCallRef, EventRef event, void*) -> OSStatus {
            // The handler sees the place the window is about to take and may write another. The
            // first move puts left at 130 and is let through; the second puts it at 160, which is
            // over 140, so it becomes 300.
            auto bounds = EventParameter<Rect>(event, kEventParamCurrentBounds, typeQDRectangle);
            if (bounds.left > 140) OffsetRect(&bounds, 300 - bounds.left, 0); // snaps to 300
            SetParameter(event, kEventParamCurrentBounds, typeQDRectangle, bounds);
            return noErr;
        },
        1, types, nullptr, nullptr);
    WindowRef found = nullptr;
    ASSERT_EQ(FindWindow({90, 150}, &found), inDrag);
    ASSERT_EQ(found, window);
    // The point must lie in the title bar, above the content, as FindWindow has just confirmed.
    Play(Kind::pointerDown, 150, 90);
    PlayInTurn({Pointer(Kind::pointerMove, 180, 100), Pointer(Kind::pointerMove, 210, 120),
                Pointer(Kind::pointerUp, 210, 120)});
    Settle();
    Rect bounds;
    GetWindowBounds(window, kWindowContentRgn, &bounds);
    // The drag is 60 right and 30 down; the top follows it to 130, while the left comes from the
    // handler.
    EXPECT_EQ(bounds, (Rect{130, 300, 230, 400}));
}

TEST_F(WindowsTest, ResizesAtTheCornerDownToTheSmallestSize) {
    const WindowRef window = MakeWindow({100, 100, 200, 200}, kDocumentWindowClass,
                                        kWindowStandardHandlerAttribute | kWindowResizableAttribute);
    Settle();
    Play(Kind::pointerDown, 195, 195);
    PlayInTurn({Pointer(Kind::pointerMove, 245, 205), Pointer(Kind::pointerUp, 245, 205)});
    Settle();
    Rect bounds;
    // 50 wider and 10 higher than the 100 by 100 at the start.
    EXPECT_EQ(*GetWindowPortBounds(window, &bounds), (Rect{0, 0, 110, 150}));
    // The corner has moved with the last drag, so this one must take hold at the new place.
    Play(Kind::pointerDown, 245, 205);
    // The pointer ends above and left of the window, where width and height would be negative;
    // both stop at 32.
    PlayInTurn({Pointer(Kind::pointerMove, 10, 10), Pointer(Kind::pointerUp, 10, 10)});
    Settle();
    EXPECT_EQ(*GetWindowPortBounds(window, &bounds), (Rect{0, 0, 32, 32}));
}

TEST_F(WindowsTest, AClickAsksThenActivatesThenReachesTheContent) {
    // Static, since a handler without captures can become a plain function pointer and can still
    // reach it. It outlives the test, so it is cleared first.
    static std::string log;
    log.clear();
    const WindowRef window = MakeWindow({100, 100, 200, 200}, kDocumentWindowClass, kWindowStandardHandlerAttribute);
    const WindowRef front = MakeWindow({300, 300, 400, 400});
    Settle();
    const EventTypeSpec types[] = {{kEventClassWindow, kEventWindowGetClickActivation},
                                   {kEventClassWindow, kEventWindowActivated},
                                   {kEventClassWindow, kEventWindowClickContentRgn}};
    InstallWindowEventHandler(
        window,
        [](EventHandlerCallRef, EventRef event, void*) -> OSStatus {
            log += std::to_string(GetEventKind(event)) + ' ';
            // The answer decides whether the click ends with the activation. This one lets it go
            // on, so the content click follows.
            if (GetEventKind(event) == kEventWindowGetClickActivation)
                SetParameter(event, kEventParamClickActivation, typeClickActivationResult,
                             uint32_t{kActivateAndHandleClick});
            return noErr;
        },
        3, types, nullptr, nullptr);
    Play(Kind::pointerDown, 150, 150);
    Play(Kind::pointerUp, 150, 150);
    Settle();
    // The numbers are the event kinds in the order they came: the question, the activation, the
    // click in the content.
    EXPECT_EQ(log, "7 5 37 ");
    EXPECT_FALSE(IsWindowActive(front));

    // Behind a modal window nothing of this happens: its loop gets the click.
    SelectWindow(front);
    // While this lives, clicks outside the front window come back as ordinary mouse events, and
    // the handlers hear nothing.
    const ModalLoop modal(front);
    Settle();
    // Cleared after Settle, so that the change of front window can't leave anything in the log.
    log.clear();
    Play(Kind::pointerDown, 150, 150);
    Play(Kind::pointerUp, 150, 150);
    EXPECT_EQ(OfKind(Settle(), mouseDown).size(), 1u);
    EXPECT_EQ(log, "");
    SetWindowModality(front, kWindowModalityNone, nullptr); // the program has the last word
    Play(Kind::pointerDown, 150, 150);
    Play(Kind::pointerUp, 150, 150);
    Settle();
    EXPECT_EQ(log, "7 5 37 ");
}

TEST_F(WindowsTest, AControlLearnsOfAPressWithItsOwnTime) {
    static uint32_t sample, click;
    const WindowRef window = MakeWindow({100, 100, 200, 200}, kDocumentWindowClass, kWindowStandardHandlerAttribute);
    const Rect bounds{0, 0, 100, 100};
    ControlRef control = nullptr;
    CreatePushButtonControl(window, &bounds, nullptr, &control);
    const auto note = [](EventHandlerCallRef, EventRef event, void* ticks) -> OSStatus {
        *static_cast<uint32_t*>(ticks) = static_cast<uint32_t>(GetEventTime(event) * 60 + 0.5);
        // The window's handler must leave the press unhandled, or the control would never hear of
        // it.
        return GetEventClass(event) == kEventClassControl ? OSStatus{noErr} : eventNotHandledErr;
    };
    const EventTypeSpec press{kEventClassMouse, kEventMouseDown}, hit{kEventClassControl, kEventControlClick};
    InstallWindowEventHandler(window, note, 1, &press, &sample, nullptr);
    InstallControlEventHandler(control, note, 1, &hit, &click, nullptr);
    Settle();
    Play(Kind::pointerDown, 150, 150);
    // Half a second passes before the press is handled. A time read from the clock then would be
    // 30 ticks later than the press.
    Delay(30, nullptr); // the program was busy
    Play(Kind::pointerUp, 150, 150);
    Settle();
    EXPECT_EQ(click, sample);
    // Both start at 0, so equality alone would also hold if neither handler had been called.
    EXPECT_GT(click, 0u);
}

TEST_F(WindowsTest, EventsThatAWindowSendsOnReachTheApplicationOnce) {
    static std::string log;
    log.clear();
    const WindowRef window = MakeWindow({100, 100, 200, 200}, kDocumentWindowClass, kWindowStandardHandlerAttribute);
    MakeWindow({300, 300, 400, 400}, kFloatingWindowClass);
    Settle();
    const EventTypeSpec types[] = {{kEventClassMouse, kEventMouseDown},
                                   {kEventClassMouse, kEventMouseUp},
                                   {kEventClassMouse, kEventMouseMoved},
                                   {kEventClassMouse, kEventMouseDragged}};
    InstallWindowEventHandler(
        window,
        [](EventHandlerCallRef, EventRef event, void*) -> OSStatus {
            // The event is sent on by hand and then reported as unhandled, so it could reach the
            // application a second time by the usual way.
            SendEventToEventTarget(event, GetApplicationEventTarget());
            return eventNotHandledErr;
        },
        4, types, nullptr, nullptr);
    EventHandlerRef handler = nullptr;
    InstallApplicationEventHandler(
        [](EventHandlerCallRef, EventRef event, void*) -> OSStatus {
            log += std::to_string(GetEventKind(event));
            return eventNotHandledErr;
        },
        4, types, nullptr, &handler);
    for (const int16_t place : {150, 350}) {
        Play(Kind::pointerMove, place, place);
        Play(Kind::pointerDown, place, place);
        // A move with the button down counts as dragging, a kind of its own.
        Play(Kind::pointerMove, place + 1, place);
        Play(Kind::pointerUp, place + 1, place);
        Settle();
        log += ' ';
    }
    // Moved, down, dragged and up, once each: first over the window that sends on, then over the
    // palette, which has no handler.
    EXPECT_EQ(log, "5162 5162 ");
    // The application's target outlives the test, and later events would still come to this log.
    RemoveEventHandler(handler);
}

TEST_F(WindowsTest, WindowsFollowTheDesktopsSize) {
    const WindowRef document = MakeWindow({100, 100, 300, 300});
    const WindowRef panel = MakeWindow({60, 590, 300, 790}, kFloatingWindowClass);
    Settle();
    Desktop().Resize(1000, 500);
    EventRecord event;
    // EventAvail looks without taking, and the new size must wait for a call that takes events.
    EXPECT_FALSE(EventAvail(everyEvent, &event));
    EXPECT_EQ(ScreenBounds().right, 800) << "a peek moves nothing";
    EXPECT_EQ(OfKind(Settle(), kHighLevelEvent).size(), 1u) << "the program hears of the new size";
    Rect bounds;
    GetWindowBounds(panel, kWindowContentRgn, &bounds);
    // The palette was 10 from the right edge at 800 and is 10 from it at 1000. The document has
    // room and stays.
    EXPECT_EQ(bounds, (Rect{60, 790, 300, 990}));
    GetWindowBounds(document, kWindowContentRgn, &bounds);
    EXPECT_EQ(bounds, (Rect{100, 100, 300, 300}));
    PixelAt(0, 0);
    Desktop().Resize(800, 600);
    Settle();
}

TEST_F(WindowsTest, PopUpsKeepWhatWasDrawnBeforeTheyShow) {
    const Rect bounds{50, 50, 100, 100};
    WindowRef menu = nullptr;
    CreateNewWindow(kMenuWindowClass, 0, &bounds, &menu);
    // A new window is hidden until ShowWindow, so this is drawn before anyone can see it.
    Fill(menu, {0, 0, 50, 50}, kBlue);
    ShowWindow(menu);
    EXPECT_EQ(PixelAt(75, 75), 0x0000FFu);
    // An update here would ask the program to draw again what is already complete.
    EXPECT_FALSE(IsWindowUpdatePending(menu));
}

TEST_F(WindowsTest, ADialogGetsNoPressFromBeforeItCameUpAndLeavesNoneBehind) {
    // Settle takes in the waiting input, so a click counts from the moment this is called and not
    // from when it was played.
    const auto presses = [] { return std::ranges::count(Settle(), uint16_t{mouseDown}, &EventRecord::what); };
    const auto click = [](int x = 150) {
        Play(Kind::pointerDown, x, 150);
        Play(Kind::pointerUp, x, 150);
    };
    MakeWindow({100, 100, 200, 200});
    click();
    // The click was played over the plain window, but is still waiting when the dialog covers the
    // same place. It belongs to neither and is dropped.
    const WindowRef dialog = MakeWindow({100, 100, 200, 200}, kMovableModalWindowClass);
    EXPECT_EQ(presses(), 0);
    click();
    EXPECT_EQ(presses(), 1);
    click();
    // The same the other way round: a click meant for the dialog must not fall through to the
    // window behind.
    HideWindow(dialog);
    EXPECT_EQ(presses(), 0);
    // 30 pixels away from the last one, so it isn't taken for the second half of a double click.
    click(120); // no second click
    EXPECT_EQ(presses(), 1);
}

TEST_F(WindowsTest, APictureGetsNoPressFromBeforeItCameUp) {
    const Rect place{100, 100, 200, 200};
    MakeWindow(place);
    Settle();
    Play(Kind::pointerDown, 150, 150);
    Play(Kind::pointerUp, 150, 150);
    // Two windows of the same class: the rule isn't special to dialogs.
    MakeWindow(place);
    EXPECT_EQ(std::ranges::count(Settle(), uint16_t{mouseDown}, &EventRecord::what), 0);
}

TEST_F(WindowsTest, ADoubleClickInAListThatGoesIsNotForThePictureBehind) {
    const Rect place{100, 100, 200, 200};
    MakeWindow(place);
    const WindowRef list = MakeWindow(place, kModalWindowClass);
    // The first click reaches the list, which then goes. The second, at the same place and soon
    // after, would complete a double click, so the window behind doesn't get it.
    for (const int expected : {1, 0}) {
        Play(Kind::pointerDown, 130, 170);
        Play(Kind::pointerUp, 130, 170);
        EXPECT_EQ(std::ranges::count(Settle(), uint16_t{mouseDown}, &EventRecord::what), expected);
        HideWindow(list);
    }
}

TEST_F(WindowsTest, OverlaysLetThePicturesBelowAndTheClicksThrough) {
    const WindowRef window = MakeWindow({100, 100, 200, 200});
    Settle();
    Fill(window, {0, 0, 100, 100}, kRed);
    const WindowRef overlay = MakeWindow({100, 100, 200, 200}, kOverlayWindowClass, kWindowIgnoreClicksAttribute);
    // Blue is already multiplied by its alpha of 0x80. Over red this leaves 255 - 128 = 127 of the
    // red and adds 0x80 of blue.
    PortPixels(GetWindowPort(overlay))[0] = 0x80000080; // half of blue
    // Writing straight to the pixels marks nothing, so the changed spot has to be reported by
    // hand.
    AddPortDamage(GetWindowPort(overlay), {0, 0, 1, 1});
    EXPECT_NEAR(PixelAt(100, 100) >> 16, 0x7F, 1);
    EXPECT_EQ(PixelAt(100, 100) & 0xFF, 0x80u);
    // Where nothing was drawn the overlay is clear, and the red comes through whole.
    EXPECT_EQ(PixelAt(150, 150), 0xFF0000u);
    Fill(overlay, {20, 20, 30, 30}, kBlue);
    CGContextRef context = nullptr;
    QDBeginCGContext(GetWindowPort(overlay), &context);
    CGContextSetRGBFillColor(context, 0, 0, 1, 0.5f);
    // y counts upwards here: 50 to 60 from the bottom of 100 is rows 40 to 50, hence 145 on the
    // screen.
    CGContextFillRect(context, CGRectMake(50, 50, 10, 10));
    QDEndCGContext(GetWindowPort(overlay), &context);
    EXPECT_EQ(PixelAt(125, 125), 0x0000FFu);
    EXPECT_NEAR(PixelAt(155, 145) >> 16, 0x7F, 1);
    EXPECT_EQ(PixelAt(155, 145) & 0xFF, 0x80u);
    WindowRef found = nullptr;
    // The attribute makes the search pass over the overlay, though it lies in front.
    EXPECT_EQ(FindWindow({150, 150}, &found), inContent);
    EXPECT_EQ(found, window);
}

} // namespace
