/*
 * Plays keys and clicks into a desktop held in memory and checks what message boxes, progress
 * windows and dialogs answer, where they stand and what they log. One fixture opens the program's
 * resources and lets windows appear; keys for a message are queued before the call that waits for
 * them. The other is for tests that turn alerts off and read the log from a preferences folder
 * inside the test's own folder. Both set NoAlerts back to false at the end, so that a test can't
 * silence the next one.
 */
#include "Source/Dialogs/Alerts.h"
#include "Platform/Basics/Resources.h"
#include "Platform/Basics/Text.h"
#include "Source/Core/Utilities.h"
#include "Source/Dialogs/DialogUtilities.h"
#include "Source/Dialogs/Progress.h"
#include "Tests/Basics/TestFolder.h"
#include "Tests/Platform/MemoryDesktop.h"

namespace {

// The program's own messages on a screen in memory.
class Alerts : public MemoryDesktop {
protected:
    void SetUp() override {
        MemoryDesktop::SetUp();
        ASSERT_NE(OpenProgramResources(), -1);
    }
    void TearDown() override {
        NoAlerts = false;
        MemoryDesktop::TearDown();
    }
    static inline const HostInput kReturn = Key("\r", 0x24), kEscape = Key("\x1B", 0x35);

    // Tests compare this with an earlier count, so windows that were visible before don't matter.
    static int ShownWindows() {
        const std::vector<WindowRef> windows = AllWindows();
        return static_cast<int>(std::count_if(windows.begin(), windows.end(), IsWindowVisible));
    }
};

class AlertLog : public FolderTest {
protected:
    // The preferences folder follows this variable, so alert_log.txt is written inside the test's
    // folder and holds nothing from earlier runs.
    void SetUp() override { setenv("XDG_CONFIG_HOME", folder.c_str(), 1); }
    void TearDown() override {
        unsetenv("XDG_CONFIG_HOME");
        NoAlerts = false;
    }
};

} // namespace

TEST_F(Alerts, AnswerTheButtonOfTheKey) {
    PlayInTurn({kReturn});
    EXPECT_EQ(stop_alert(11), 1);
    Handle alert = GetResource('ALRT', 6);
    const Rect bounds = *reinterpret_cast<Rect*>(*alert);
    Rect screen;
    GetAvailableWindowPositioningBounds(nullptr, &screen);
    // An odd remainder can't be split evenly, so the margins may differ by one pixel.
    EXPECT_LE(std::abs((bounds.left - screen.left) - (screen.right - bounds.right)), 1);

    PlayInTurn({kEscape});
    EXPECT_EQ(stop_cancel_alert(11), 2);
    PlayInTurn({kReturn});
    EXPECT_EQ(stop_cancel_alert(11), 1);
    const int beeps = Desktop().Beeps();
    // No key is queued for this call: it has to come back with 2 by itself, after one beep.
    EXPECT_EQ(stop_alrt(32000), 2);
    EXPECT_EQ(Desktop().Beeps(), beeps + 1);
}

TEST_F(AlertLog, HasMessagesWithTheirNames) {
    FSSpec file;
    ASSERT_EQ(SpecFromPath(ShippedFile("Umbrane.rsrc"), &file), noErr);
    ASSERT_NE(FSpOpenResFile(&file, fsRdPerm), -1);
    NoAlerts = true;
    // The name is the fourth parameter and has to turn up within the logged sentence, quotation
    // marks included.
    ParamText(nullptr, nullptr, nullptr, PStr("harbour.rif"));
    constexpr int16_t kCannotPerform = 40;
    stop_alert(21);
    error_scripting(kCannotPerform);
    const std::string log = TextIn(FolderPath(kPreferencesFolderType) + "/alert_log.txt");
    EXPECT_NE(log.find("harbour.rif"), std::string::npos);
    EXPECT_NE(log.find("the command “harbour.rif”"), std::string::npos);
}

TEST_F(Alerts, ProgressComesWhenWorkIsLong) {
    const int before = ShownWindows();
    wk_start(PStr("Softening"));
    EXPECT_FALSE(wk_fraction(20000, true));
    EXPECT_EQ(ShownWindows(), before);
    // The window needs both enough time gone by and enough work left. After 91 ticks, about a
    // second and a half, 50000 still brings none, but 0.5 does.
    Delay(91, nullptr);
    EXPECT_FALSE(wk_fraction(50000, true)); // nearly done: no window for the rest
    EXPECT_EQ(ShownWindows(), before);
    EXPECT_FALSE(wk_fraction(0.5, true));
    EXPECT_EQ(ShownWindows(), before + 1);

    // Inner levels of any depth leave it alone.
    for (int i = 0; i < 20; ++i)
        wk_start(PStr("inner"));
    // Each wk_done ends one level, so after twenty of them the outermost work is still running and
    // keeps its window.
    for (int i = 0; i < 20; ++i)
        wk_done();
    EXPECT_EQ(ShownWindows(), before + 1);
    Desktop().Play(kEscape);
    Delay(2, nullptr);
    EXPECT_TRUE(wk_fraction(40000, true) && test_abort());
    wk_done();
    EXPECT_EQ(ShownWindows(), before);
    // The request to stop belongs to the work that ended. Were it kept, the next work would be
    // aborted at its start.
    wk_start(PStr("next"));
    EXPECT_FALSE(test_abort());
    wk_done();

    // A click on Stop does the same, one beside it nothing. What is done beside the window waits until the work is
    // over.
    wk_start_heap(PStr("stopped"), false);
    Play(Kind::pointerDown, 5, 500);
    Play(Kind::pointerUp, 90, 500);
    const DialogRef dialog = GetDialogFromWindow(FrontNonFloatingWindow());
    int16_t left = 0, top = 0;
    GetDialogPosition(dialog, &left, &top);
    const Rect stop = ItemArea(dialog, 2);
    // Ten pixels left of the Stop button: this press must not count as a stop. The item's area is
    // relative to the dialog, so the dialog's position is added.
    Play(Kind::pointerDown, left + stop.left - 10, top + stop.top + 5);
    Delay(2, nullptr);
    EXPECT_FALSE(test_abort());
    Play(Kind::pointerUp, left + stop.left - 10, top + stop.top + 5);
    Play(Kind::pointerDown, left + stop.left + 10, top + stop.top + 5);
    Delay(2, nullptr);
    EXPECT_TRUE(test_abort());
    wk_done();
    std::vector<Point> presses;
    for (const EventRecord& event : Settle())
        if (event.what == mouseDown) presses.push_back(event.where);
    // Just the press outside the window comes out again. Point holds the vertical part first, so x
    // 5, y 500 reads {500, 5}.
    EXPECT_EQ(presses, (std::vector<Point>{{500, 5}}));
}

TEST_F(Alerts, DialogsStandInTheMiddle) {
    DialogRef dialog = GetPositionDialogNoShow(99, nullptr, kFirstWindow, 25);
    ASSERT_NE(dialog, nullptr);
    Rect screen;
    GetAvailableWindowPositioningBounds(nullptr, &screen);
    int16_t left = 0, top = 0;
    GetDialogPosition(dialog, &left, &top);
    const Rect& own = GetDialogPort(dialog)->portRect;
    EXPECT_EQ(left, screen.left + (RectWidth(&screen) - own.right) / 2);
    // Sideways the spare room is halved, but here 25 percent of it goes above the dialog.
    EXPECT_EQ(top, screen.top + (RectHeight(&screen) - own.bottom) * 25 / 100);
    // A position off the screen is pulled back, to the left edge and to just below the menu bar.
    SetDialogPosition(dialog, -20, 0);
    GetDialogPosition(dialog, &left, &top);
    EXPECT_TRUE(left == 0 && top == GetMBarHeight());
    EXPECT_EQ(GetCenterDialogNoShow(32000), nullptr);
    DisposeDialog(dialog);
}

TEST_F(AlertLog, TakesAlertsThatAreNotShown) {
    NoAlerts = true;
    EXPECT_EQ(stop_alrt(146), 1);
    // 0x8E is é in Mac Roman, while the log is expected in UTF-8.
    error("caf\x8E");
    EXPECT_EQ(stop_alert(1, 1, PStr("own text")), 1);
    EXPECT_EQ(unimplemented_msg(1, 'code', "name"), OSType{'!IMP'});
    const std::string log = TextIn(FolderPath(kPreferencesFolderType) + "/alert_log.txt");
    EXPECT_TRUE(log.starts_with("Alert number '146' was triggered.\nAlert: caf\u00e9\nAlert: own text\n")) << log;
}
