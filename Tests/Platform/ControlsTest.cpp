/*
 * Drives controls as a user would: input is played to the desktop, Settle lets the windows handle
 * it, and then the value, the pixels or the recorded calls are looked at. Callbacks are plain
 * functions without captures, so what they note goes to static or global variables, which most
 * tests empty before use. Rectangles and points give the vertical part first, while played input
 * gives x first and counts from the desktop's corner, 100 to the left of and above the fixture's
 * window.
 */
#include "Platform/Controls/Controls.h"

#include "Platform/Basics/Text.h"
#include "Platform/Controls/DataBrowser.h"
#include "Platform/Controls/Lists.h"
#include "Platform/Menus/Menus.h"
#include "Platform/Windows/Help.h"
#include "Tests/Platform/MemoryDesktop.h"

namespace {

std::vector<std::pair<ControlPartCode, int>> actions;
// Takes the value at the moment of the call, so a test sees whether the control had already moved
// when its action ran.
void Record(ControlRef control, ControlPartCode part) { actions.emplace_back(part, GetControlValue(control)); }

} // namespace

class ControlsTest : public MemoryDesktop {
protected:
    void SetUp() override {
        MemoryDesktop::SetUp();
        Delay(GetDblTime(), nullptr); // clicks don't go with those of the test before
        actions.clear();
        // Top, left, bottom, right: a window 400 wide and 300 high, with its corner at 100, 100.
        // Click relies on that corner.
        window = MakeWindow({100, 100, 400, 500}, kDocumentWindowClass, kWindowStandardHandlerAttribute);
        Settle();
    }
    // Points are local to the window.
    static void Click(int x, int y, uint8_t button = 1) {
        // Press and release are both played before Settle, so a control that follows the pointer
        // finds the release waiting.
        for (const Kind kind : {Kind::pointerDown, Kind::pointerUp}) {
            HostInput input = Pointer(kind, 100 + x, 100 + y);
            input.button = button;
            Desktop().Play(input);
        }
        Settle();
    }
    WindowRef window = nullptr;
};

TEST_F(ControlsTest, SliderFollowsThePointerAndKeepsItsRange) {
    const Rect place{10, 10, 26, 120}; // a track of 100 pixels
    ControlRef slider = nullptr;
    CreateSliderControl(window, &place, 0, 0, 1000, 0, 0, true, Record, &slider);
    // The track runs from 115 to 215 on the desktop, so 165 is its middle and gives 500. The move
    // to 700 is far past the end and stops at 1000.
    Play(Kind::pointerDown, 165, 118);
    Play(Kind::pointerMove, 190, 118);
    Play(Kind::pointerMove, 700, 118);
    Play(Kind::pointerUp, 700, 118);
    Settle();
    EXPECT_EQ(GetControl32BitValue(slider), 1000);
    ASSERT_GE(actions.size(), 2u);
    EXPECT_EQ(actions.front(), std::pair(kControlIndicatorPart, 500));
    actions.clear();
    // A smaller range must pull the value along, from 1000 to 300.
    SetControl32BitMaximum(slider, 300);
    EXPECT_EQ(GetControl32BitValue(slider), 300);
    SetControl32BitValue(slider, -5);
    EXPECT_EQ(GetControl32BitValue(slider), 0);
    EXPECT_TRUE(actions.empty()); // only the user runs the action
}

TEST_F(ControlsTest, AHintStaysWhenThePointerLeavesAControlAndALetterIsTyped) {
    const Rect place{10, 10, 26, 120};
    ControlRef slider = nullptr;
    CreateSliderControl(window, &place, 0, 0, 1000, 0, 0, true, nullptr, &slider);
    // Hints are counted by window class among all windows, as ShowPassingHelp returns nothing to
    // ask.
    const auto hints = [] {
        return std::ranges::count_if(AllWindows(), [](WindowRef each) {
            WindowClass kind = 0;
            return GetWindowClass(each, &kind) == noErr && kind == kHelpWindowClass;
        });
    };
    Play(Kind::pointerMove, 150, 118);
    Settle();
    ShowPassingHelp("Try another place.");
    // The slider ends at 126 on the desktop, so this move from 118 to 135 leaves it.
    Play(Kind::pointerMove, 150, 135);
    Settle();
    EXPECT_EQ(hints(), 1);
    PlayKey("a", 38); // who clicks and types at once can still read it
    Settle();
    EXPECT_EQ(hints(), 1);
    PlayKey("\x1b", 9);
    Settle();
    EXPECT_EQ(hints(), 0);
}

TEST_F(ControlsTest, ScrollBarPagesWhileItIsHeld) {
    const Rect place{0, 380, 300, 395};
    ControlRef bar = nullptr;
    // The bar does not page by itself: the action has to change the value. It may ask for more
    // than 100, and the control has to keep its range.
    const auto page = [](ControlRef control, ControlPartCode part) {
        Record(control, part);
        SetControlValue(control, static_cast<int16_t>(GetControlValue(control) + 10));
    };
    CreateScrollBarControl(window, &place, 0, 0, 100, 100, true, page, &bar);
    ControlRef found = nullptr;
    EXPECT_EQ(FindControl({290, 385}, window, &found), kControlPageDownPart);
    Desktop().Play(Pointer(Kind::pointerDown, 485, 390));
    int waits = 0;
    // The release is played from the idle hook, at the thirtieth wait, because the bar may still
    // be following the held button inside Settle. Waits are cut to 0.05 seconds so that they add
    // up quickly.
    Desktop().idle = [&](double seconds) {
        if (++waits == 30) Desktop().Play(Pointer(Kind::pointerUp, 485, 390));
        return std::min(seconds, 0.05);
    };
    Settle();
    while (waits < 30)
        Settle(), Delay(1, nullptr);
    // One press must run the action again and again while the button is held, so at least four
    // calls are wanted.
    EXPECT_GT(actions.size(), 3u);
    EXPECT_LE(GetControlValue(bar), 100);
}

TEST_F(ControlsTest, CheckBoxAsksForItsNextValue) {
    const Rect place{10, 10, 30, 120};
    ControlRef box = nullptr;
    CreateCheckBoxControl(window, &place, CFSTR("Grain"), 0, true, &box);
    Click(20, 20);
    EXPECT_EQ(GetControlValue(box), 1);
    Click(20, 20, 2);
    EXPECT_EQ(GetControlValue(box), 1) << "the second button presses nothing";
    HostInput taken = Pointer(Kind::pointerUp, 120, 120);
    // A release marked as lost ends the press without counting as a click.
    taken.isLost = true;
    Desktop().Play(Pointer(Kind::pointerDown, 120, 120));
    Desktop().Play(taken);
    Settle();
    EXPECT_EQ(GetControlValue(box), 1) << "nor does one that the desktop took away";
    const EventTypeSpec asks{kEventClassControl, kEventControlGetAutoToggleValue};
    // The box asks for the value that a click should give it. This answer is 1 while the box is
    // already 1, so the next click leaves it on, where it would otherwise turn off.
    const auto keep = [](EventHandlerCallRef, EventRef event, void*) -> OSStatus {
        SetParameter(event, kEventParamControlValue, typeSInt32, int32_t{1});
        return noErr;
    };
    InstallControlEventHandler(box, keep, 1, &asks, nullptr, nullptr);
    Click(20, 20);
    EXPECT_EQ(GetControlValue(box), 1);
    DeactivateControl(box);
    EXPECT_EQ(GetControlHilite(box), kControlInactivePart);
    EXPECT_EQ(HandleControlClick(box, {20, 20}, 0, nullptr), kControlNoPart);
}

TEST_F(ControlsTest, FieldTellsWhenItLosesTheFocus) {
    static int commits = 0;
    commits = 0;
    const Rect place{10, 10, 34, 120}, other{50, 10, 74, 120};
    ControlRef field = nullptr, second = nullptr;
    CreateEditUnicodeTextControl(window, &place, CFSTR("12"), false, nullptr, &field);
    CreateEditUnicodeTextControl(window, &other, CFSTR(""), false, nullptr, &second);
    // Characters below the space pass too, or the Tab that moves the focus later would be blocked.
    const ControlKeyFilterUPP digits = [](ControlRef, int16_t*, int16_t* character,
                                          EventModifiers*) -> ControlKeyFilterResult {
        return *character < ' ' || std::isdigit(*character) ? kControlKeyFilterPassKey : kControlKeyFilterBlockKey;
    };
    // The data is the function pointer itself, so its address and its size are handed over.
    SetControlData(field, 0, kControlEditTextKeyFilterTag, sizeof digits, &digits);
    const EventTypeSpec focus{kEventClassControl, kEventControlSetFocusPart};
    const auto commit = [](EventHandlerCallRef, EventRef event, void*) -> OSStatus {
        // Part 0 means that the focus goes away. The fallback is 1, so an event without the
        // parameter is not counted as a loss.
        commits += EventParameter<ControlPartCode>(event, kEventParamControlPart, typeControlPartCode, 1) == 0;
        // The event must go on to the field's own handling, or the focus would not change.
        return eventNotHandledErr;
    };
    InstallControlEventHandler(field, commit, 1, &focus, nullptr, nullptr);
    // A click near the right end puts the caret behind "12", so that "3" is appended, and "x" is
    // then refused by the filter.
    Click(115, 20);
    PlayKey("3", 0);
    PlayKey("x", 0);
    Settle();
    char text[8] = {};
    size_t length = 0;
    EXPECT_EQ(GetControlData(field, 0, kControlEditTextTextTag, sizeof text, text, &length), noErr);
    EXPECT_EQ(std::string(text, length), "123");
    EXPECT_EQ(commits, 0);
    PlayKey("\t", 0x30);
    Settle();
    EXPECT_EQ(commits, 1);
    ControlRef focused = nullptr;
    GetKeyboardFocus(window, &focused);
    EXPECT_EQ(focused, second);
}

TEST_F(ControlsTest, PaletteFieldTakesTheKeysUntilAPressElsewhere) {
    WindowRef palette = MakeWindow({100, 550, 200, 700}, kFloatingWindowClass, kWindowStandardHandlerAttribute);
    const Rect place{10, 10, 34, 120};
    ControlRef field = nullptr;
    CreateEditUnicodeTextControl(palette, &place, CFSTR(""), false, nullptr, &field);
    Settle();
    // The palette's corner is at 550, 100, so this is the point 50, 20 within it, inside the
    // field.
    Play(Kind::pointerDown, 600, 120);
    Play(Kind::pointerUp, 600, 120);
    PlayKey("5", 0);
    Settle();
    // This press lands in the document window, and from then on keys belong to the program again:
    // "6" must come out as a keyDown event and not reach the field.
    Click(200, 200);
    PlayKey("6", 0);
    const std::vector<EventRecord> events = Settle();
    EXPECT_TRUE(std::ranges::any_of(events, [](const EventRecord& event) { return event.what == keyDown; }));
    Str255 text;
    EXPECT_EQ(TextOf(GetControlTitle(field, text)), "5");
}

TEST_F(ControlsTest, ViewDrawsFromItsOwnCorner) {
    WindowRef composited = MakeWindow({50, 600, 250, 780}, kDocumentWindowClass, kWindowCompositingAttribute);
    ControlRef root = nullptr, view = nullptr;
    GetRootControl(composited, &root);
    ASSERT_EQ(HIObjectCreate(CFSTR("view"), nullptr, &view), noErr);
    const EventTypeSpec draws{kEventClassControl, kEventControlDraw};
    const auto draw = [](EventHandlerCallRef, EventRef event, void*) -> OSStatus {
        const auto context = EventParameter<CGContextRef>(event, kEventParamCGContextRef, typeCGContextRef);
        CGContextSetRGBFillColor(context, 1, 0, 0, 1);
        CGContextFillRect(context, CGRectMake(0, 0, 500, 4)); // cut at the view's edge
        return noErr;
    };
    InstallControlEventHandler(view, draw, 1, &draws, nullptr, nullptr);
    ASSERT_EQ(HIViewAddSubview(root, view), noErr);
    // With the window's corner at 600, 50 the view covers x from 620 to 659 and y from 80 to 129.
    // The red stripe is four rows high, so it ends with row 83, and although it is drawn 500 wide
    // it must stop after 659.
    const HIRect frame = CGRectMake(20, 30, 40, 50);
    HIViewSetFrame(view, &frame);
    HIViewSetVisible(view, true);
    Settle();
    EXPECT_EQ(PixelAt(620, 80), 0xFF0000u);
    EXPECT_EQ(PixelAt(659, 83), 0xFF0000u);
    EXPECT_NE(PixelAt(620, 84), 0xFF0000u);
    EXPECT_NE(PixelAt(660, 80), 0xFF0000u);
}

TEST_F(ControlsTest, MayBeDisposedOfByTheirOwnAction) {
    const Rect place{10, 10, 34, 120};
    ControlRef button = nullptr;
    CreatePushButtonControl(window, &place, CFSTR("Close"), &button);
    // The control is gone when its action returns, so the code that called the action must not
    // touch it afterwards.
    SetControlAction(button, [](ControlRef control, ControlPartCode) { DisposeControl(control); });
    Click(20, 20);
    EXPECT_FALSE(IsValidControlHandle(button));
    // And with their window.
    CreatePushButtonControl(window, &place, CFSTR("Close"), &button);
    // This disposes of the fixture's window as well, so nothing after it may use that window.
    SetControlAction(button, [](ControlRef control, ControlPartCode) { DisposeWindow(GetControlOwner(control)); });
    Click(20, 20);
    EXPECT_FALSE(IsValidControlHandle(button));
    // The handle is dead already, and disposing of it once more has to do nothing.
    DisposeControl(button);
}

TEST_F(ControlsTest, PopupTellsTheCommandThatWasChosen) {
    const Rect place{10, 10, 34, 120};
    ControlRef popup = nullptr;
    MenuRef menu = NewMenu(70, PStr(""));
    AppendMenu(menu, PStr("Wet;Dry;Damp"));
    CreatePopupButtonControl(window, &place, CFSTR(""), -12345, false, 0, 0, 0, &popup);
    // From here the popup owns the menu, which is why disposing of the popup at the end makes the
    // menu invalid.
    SetControlData(popup, 0, kControlPopupButtonOwnedMenuRefTag, sizeof menu, &menu);
    static int chosen = 0;
    const EventTypeSpec process{kEventClassCommand, kEventCommandProcess};
    const auto take = [](EventHandlerCallRef, EventRef event, void*) -> OSStatus {
        chosen = EventParameter<HICommand>(event, kEventParamDirectObject, typeHICommand).menu.menuItemIndex;
        return eventNotHandledErr;
    };
    InstallControlEventHandler(popup, take, 1, &process, nullptr, nullptr);
    // The first press and release leave the menu open. The pointer then goes down to the third
    // item, "Damp", and a second click chooses it, so both the value and the command's item index
    // are 3.
    PlayInTurn({Pointer(Kind::pointerDown, 120, 122), Pointer(Kind::pointerUp, 120, 122),
                Pointer(Kind::pointerMove, 120, 166), Pointer(Kind::pointerDown, 120, 166),
                Pointer(Kind::pointerUp, 120, 166)});
    // The menu needs several rounds, with a little time between them, to open, follow the pointer
    // and close.
    for (int i = 0; i < 10; ++i)
        Settle(), Delay(1, nullptr);
    EXPECT_EQ(GetControlValue(popup), 3);
    EXPECT_EQ(chosen, 3);
    DisposeControl(popup);
    EXPECT_FALSE(IsValidMenu(menu));
}

TEST_F(ControlsTest, ListSelectsScrollsAndKeepsBytes) {
    const Rect view{10, 10, 110, 200};
    const ListBounds data{0, 0, 40, 1};
    // Cells are 20 high in a view of 100, so five of the forty rows show at a time.
    ListHandle list = LNew(&view, &data, {20, 0}, nullptr, window, true, false, false, true);
    (*list)->selFlags = lOnlyOne;
    for (int16_t row = 0; row < 40; ++row) {
        // The capital in "Wash" shows that typing a small "w" finds rows whatever their case.
        const std::string name = (row < 20 ? "ink " : "Wash ") + std::to_string(row);
        LSetCell(name.data(), static_cast<int16_t>(name.size()), {row, 0}, list);
    }
    // The point is 25 below the top of the view, and 25 / 20 gives row 1. The first call is a
    // single click, and the second follows soon enough to count as a double click, for which
    // LClick returns true.
    const auto click = [&] {
        Play(Kind::pointerDown, 150, 135);
        Settle();
        Play(Kind::pointerUp, 150, 135);
        return LClick({35, 50}, 0, list);
    };
    EXPECT_FALSE(click());
    EXPECT_TRUE(click());
    Cell cell{0, 0};
    ASSERT_TRUE(LGetSelect(true, &cell, list));
    EXPECT_EQ(cell.v, 1);
    const std::string umber = MacRomanFromUTF8("Übermalung"), letter = MacRomanFromUTF8("ü");
    LSetCell(umber.data(), static_cast<int16_t>(umber.size()), {30, 0}, list);
    const auto row_after_typing = [&](char typed) {
        // The cast to an unsigned byte matters for "ü", which lies above 127 in Mac Roman: a
        // signed char would fill the upper bits of the message.
        EXPECT_TRUE(LKey({.what = keyDown, .message = static_cast<uint8_t>(typed)}, list));
        // LGetSelect searches from the given cell onwards, so it has to start at the top again
        // each time.
        cell = {0, 0};
        EXPECT_TRUE(LGetSelect(true, &cell, list));
        return cell.v;
    };
    EXPECT_EQ(row_after_typing(letter[0]), 30);
    // A second's pause makes "w" a new search instead of the second letter after "ü". The search
    // goes on from the selected row 30, so it finds 31.
    Delay(60, nullptr);
    EXPECT_EQ(row_after_typing('w'), 31);
    // The same letter typed again at once goes to the next match and does not look for "ww".
    EXPECT_EQ(row_after_typing('w'), 32);
    // With nothing selected the search begins at the top, and the first "Wash" is row 20. The list
    // has to scroll to show it.
    LSetSelect(false, {32, 0}, list);
    Delay(60, nullptr);
    EXPECT_EQ(row_after_typing('w'), 20);
    EXPECT_LE((*list)->visible.top, 20);
    EXPECT_GT((*list)->visible.bottom, 20);
    // A count of 0 deletes all rows.
    LDelRow(0, 0, list);
    EXPECT_EQ((*list)->dataBounds.bottom, 0);
    cell = {0, 0};
    EXPECT_FALSE(LGetSelect(true, &cell, list));
    LDispose(list);
}

TEST_F(ControlsTest, BrowserTellsOfTheOldRowFirstAndOpensContainers) {
    static std::vector<std::pair<int, int>> told;
    told.clear();
    const Rect place{10, 10, 200, 200};
    ControlRef browser = nullptr;
    ASSERT_EQ(CreateDataBrowserControl(window, &place, kDataBrowserListView, &browser), noErr);
    DataBrowserCallbacks callbacks;
    callbacks.itemDataCallback = [](ControlRef, DataBrowserItemID item, DataBrowserPropertyID property,
                                    DataBrowserItemDataRef data, bool) -> OSStatus {
        // Only the question whether a row is a container gets an answer, and only row 2 is one.
        if (property != kDataBrowserItemIsContainerProperty) return errDataBrowserPropertyNotSupported;
        return SetDataBrowserItemDataBooleanValue(data, item == 2);
    };
    callbacks.itemNotificationCallback = [](ControlRef control, DataBrowserItemID item,
                                            DataBrowserItemNotification message) {
        told.emplace_back(item, message);
        const DataBrowserItemID inner[] = {7, 8};
        // The rows inside are added when the container has been opened, not before, so 7 and 8
        // first exist after the Right key.
        if (message == kDataBrowserContainerOpened) AddDataBrowserItems(control, item, 2, inner, 0);
    };
    SetDataBrowserCallbacks(browser, &callbacks);
    const DataBrowserListViewColumnDesc column{.propertyID = 'medi'};
    AddDataBrowserListViewColumn(browser, &column, 0);
    SetDataBrowserListViewDisclosureColumn(browser, 'medi', false);
    // Without a list of identifiers the three rows are numbered 1, 2 and 3.
    AddDataBrowserItems(browser, kDataBrowserNoItem, 3, nullptr, 0);

    const auto press = [&](char key) {
        HandleControlKey(browser, {.what = keyDown, .message = static_cast<uint8_t>(key)});
    };
    // Down selects 1. Down again deselects 1 before it selects 2, Right opens 2, and Down goes to
    // its first inner row, 7. In the notifications 5 is selected, 6 deselected and 8 opened.
    press(31), press(31), press(29), press(31);
    EXPECT_EQ(told, (std::vector<std::pair<int, int>>{{1, 5}, {1, 6}, {2, 5}, {2, 8}, {2, 6}, {7, 5}}));
    EXPECT_EQ(SelectedDataBrowserItems(browser), std::vector<DataBrowserItemID>{7});
    // Up returns to 2, Left closes it, and Down then passes over the hidden 7 and 8 to 3.
    press(30), press(28), press(31);
    EXPECT_EQ(SelectedDataBrowserItems(browser), std::vector<DataBrowserItemID>{3});
    SetDataBrowserMultipleSelection(browser, true);
    // From row 1 two steps with Shift extend the selection to 3, as the closed container's rows
    // are not counted.
    press(1); // Home
    for (int i = 0; i < 2; ++i)
        HandleControlKey(browser, {.what = keyDown, .message = 31, .modifiers = shiftKey});
    EXPECT_EQ(SelectedDataBrowserItems(browser), (std::vector<DataBrowserItemID>{1, 2, 3}));
}
