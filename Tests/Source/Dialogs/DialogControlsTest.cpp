/*
 * Drives sliders, pop-up menus, number fields, dialog handlers and image previews with played
 * input, and checks the values and places that come of it. The fixture opens the program's
 * resources, from which the dialogs are built. Drags and keys are queued first, then the tracking
 * call is made, which takes them from the queue. Values are handed to the controls by address, so
 * the tests read results from their own variables. Conversions between text and numbers are tried
 * with tables of cases.
 */
#include "Platform/Basics/Resources.h"
#include "Platform/Basics/Text.h"
#include "Platform/Controls/Controls.h"
#include "Source/Core/Qz/UnicodeString.h"
#include "Source/Dialogs/DialogHandler.h"
#include "Source/Dialogs/DialogUtilities.h"
#include "Source/Dialogs/LengthUnits.h"
#include "Source/Dialogs/NumericFields.h"
#include "Source/Dialogs/PreviewControl.h"
#include "Tests/Platform/MemoryDesktop.h"

namespace {

constexpr int kCheckBox = 4; // of the dialog that all these tests use

class DialogControls : public MemoryDesktop {
protected:
    void SetUp() override {
        MemoryDesktop::SetUp();
        ASSERT_NE(OpenProgramResources(), -1);
    }
    static constexpr int16_t kDialog = 205;
};

} // namespace

TEST_F(DialogControls, SlidersFollowTheThumb) {
    const WindowRef window = MakeWindow({100, 100, 200, 600});
    const Rect area{20, 100, 36, 366}; // the thumb travels 256 pixels
    int32_t value = 50;
    // Static, because a lambda without captures is passed as the callback and can reach no local
    // variable. It is set to 0 apart from its definition, as a static is initialised just once.
    static int changes;
    changes = 0;
    slider* s = make_slider(
        &area, 0, 100, &value, window, [] { ++changes; }, "Size", nullptr, nullptr, true);
    // 50 of 0 to 100 is halfway, and half of 256 pixels is 128.
    EXPECT_EQ(s->position, 128);
    const int16_t middle = (s->thumb.left + s->thumb.right) / 2, height = (s->thumb.top + s->thumb.bottom) / 2;
    // The press is two pixels off the thumb's middle, and that distance must not enter the result.
    // The drag of 64 pixels is a quarter of the way, so 25 is added to 50.
    const Point grip{height, static_cast<int16_t>(middle + 2)};
    PlayDrag(window, grip, {height, static_cast<int16_t>(grip.h + 64)});
    track_slider(s, &grip);
    EXPECT_EQ(value, 75);
    EXPECT_GT(changes, 0);

    const Point beside{height, s->track.left};
    PlayDrag(window, beside, beside);
    track_slider(s, &beside);
    EXPECT_EQ(value, 0) << "a press on the track takes the thumb there";
    const Point number{height, static_cast<int16_t>(s->frame.right + 12)};
    PlayDrag(window, number, number);
    track_slider(s, &number);
    EXPECT_EQ(value, 0) << "a press on the number beside it doesn't";
    // Values outside the slider's range are brought to its nearest end, here 100.
    set_slider(s, 1000);
    EXPECT_EQ(value, 100);
    // This filter hands back its first argument, so the value stays at 100 although the press has
    // taken the thumb to position 0.
    s->filter = [](int32_t before, int32_t) { return before; };
    PlayDrag(window, beside, beside);
    track_slider(s, &beside);
    EXPECT_EQ(value, 100);
    EXPECT_EQ(s->position, 0);
    dispose_slider(s);
}

TEST(SliderReports, WriteValues) {
    struct {
        SliderReport report;
        double value;
        const char* text;
    } cases[] = {{percent_report_proc, 0.08, "  8"},
                 {trimmed_percent_report_proc, 0.08, "8"},
                 {integer_pixels_report_proc, 11.6, "12 px"},
                 {f41_report_proc, 2.25, "2.2"},
                 {f42_report_proc, 2.25, "2.25"},
                 {f43_report_proc, -1.5, "-1.500"}};
    for (const auto& c : cases) {
        Str255 text = {};
        // Fixed has 16 bits of fraction and the cast cuts off the rest: 0.08 becomes 5242,
        // slightly less than 8 percent, so the report has to round to get 8. 2.25 is exact and
        // lies midway between two tenths; the expected text is 2.2.
        c.report(static_cast<Fixed>(c.value * 65536), text, false);
        EXPECT_EQ(TextOf(text), c.text);
    }
}

TEST_F(DialogControls, PopUpsShowAnyTextAndTakeTheChoice) {
    const WindowRef window = MakeWindow({100, 100, 200, 600});
    const MenuRef menu = NewMenu(7001, PStr(""));
    int16_t choice = 1;
    const Rect area{20, 20, 40, 180};
    Popup popup;
    popup_install(&popup, 0, window, &area, 7001, menu, &choice, true);
    popup.Append(PStr("(none)"));
    // In menu text an opening parenthesis disables an item, a semicolon starts another, and a
    // slash or exclamation mark sets a key or a mark. Append has to keep them as plain characters,
    // so this stays a single item.
    popup.Append(PStr("Sharp; /quick!"));
    EXPECT_TRUE(IsMenuItemEnabled(menu, 1));
    TQzStringUTF8 text;
    popup_get_selected_string(&popup, text);
    EXPECT_EQ(text.UTF8(), "(none)");
    // The menu opens with item 1 chosen, so one step down and Return give 2.
    PlayKey("\x1F", 0x7D);
    PlayKey("\r", 0x24);
    EXPECT_TRUE(popup_respond(&popup));
    EXPECT_EQ(choice, 2);
    popup_disable(&popup);
    EXPECT_FALSE(popup_respond(&popup));
    // The menu was made by the test, so the test disposes of it, after the pop-up that uses it is
    // removed.
    popup_remove(&popup);
    DisposeMenu(menu);
}

TEST_F(DialogControls, ArrowKeysStepNumbersWithinTheirRange) {
    constexpr int16_t kNewPicture = 9, kWhole = 3, kLength = 4, kPlain = 5;
    const DialogRef dialog = GetNewDialog(kNewPicture, nullptr, kFirstWindow);
    ASSERT_TRUE(dialog);
    int16_t unit = 0;
    const double resolution = 72;
    EditControlHelper arrows(dialog);
    arrows.TrapUpDownArrow(kWhole, int32_t{1}, int32_t{10}, int32_t{5});
    // At 72 pixels to the inch the step of 36 is half an inch and the range runs from 0.5 to 10
    // inches. The unit and the resolution go in by address, so the loop below can change the unit
    // for a case.
    arrows.TrapUpDownArrow(kLength, 36.0, 720.0, 36.0, &unit, &resolution); // pixels
    arrows.TrapUpDownArrow(kPlain, 0.01, 100.0, 1.0);
    constexpr int kUp = 0x7E, kDown = 0x7D, kLeft = 0x7B;
    // A step past the range stops at its end: 9 + 5 gives 10, and 3 - 5 gives 1. A number already
    // beyond the limit, such as 11, stays, as does text that is no number. In percent the step is
    // taken as it stands, so 50 becomes 86.0.
    constexpr struct {
        int16_t item;
        int key;
        const char *before, *after;
        int16_t unit = LengthUnit::Inches;
    } cases[] = {{kWhole, kUp, "9", "10"},
                 {kWhole, kDown, "9", "4"},
                 {kWhole, kDown, "3", "1"},
                 {kWhole, kUp, "11", "11"},
                 {kWhole, kLeft, "9", "9"},
                 {kLength, kUp, "2", "2.5"},
                 {kLength, kUp, "10", "10.0"},
                 {kLength, kDown, "x", "x"},
                 {kPlain, kUp, "0.25", "1.25"},
                 {kPlain, kDown, "1", "0.01"},
                 {kLength, kUp, "50", "86.0", LengthUnit::Percent}};
    for (const auto& c : cases) {
        unit = c.unit;
        const Handle text = ItemText(dialog, c.item);
        SetDialogItemText(text, PStr(c.before));
        EventRecord event;
        event.what = keyDown;
        // The key code sits in the second byte of the message. The character byte is left zero, so
        // the arrows are told apart by code alone.
        event.message = static_cast<uint32_t>(c.key) << 8;
        arrows.HandleEvent(c.item, event);
        Str255 shown;
        GetDialogItemText(text, shown);
        EXPECT_EQ(TextOf(shown), c.after) << c.before << ' ' << c.key;
    }
    // "inf" is something a C number parser accepts, but the field must read it as 0.
    SetDialogItemText(ItemText(dialog, kWhole), PStr("inf"));
    EXPECT_EQ(QGetDoubleIText(ItemText(dialog, kWhole)), 0);
    DisposeDialog(dialog);
}

TEST_F(DialogControls, HandlersHearOfItemsAndKeys) {
    // Refuses the first OK and accepts the second, which shows that DoModal goes on until OnOk
    // returns true. OnEvent notes the item and returns None, so a click doesn't close the dialog.
    struct Handler : CDialogHandler {
        Handler() : CDialogHandler(kDialog, nullptr) {}
        DialogChoice OnEvent(int16_t item, const EventRecord&) override {
            hit = item;
            return DialogChoice::None;
        }
        bool OnOk() override { return ++asked > 1; }
        void OnCancel() override { cancelled = true; }
        int hit = 0, asked = 0;
        bool cancelled = false;
    } handler;
    const auto key = [](const char* text, uint8_t code) {
        HostInput input;
        input.kind = Kind::keyDown;
        input.text = text;
        input.keyCode = code;
        return input;
    };
    Rect box;
    GetDialogItem(handler.Dialog(), kCheckBox, nullptr, nullptr, &box);
    const Rect content = ContentOf(GetDialogWindow(handler.Dialog()));
    // Item areas are relative to the window's content. Six pixels from the left edge is on the box
    // itself.
    const double x = content.left + box.left + 6, y = content.top + (box.top + box.bottom) / 2.0;
    // Both Return and the keypad's Enter, code 0x4C, count as OK. The first is refused, so the
    // second is needed to end DoModal.
    PlayInTurn({Pointer(Kind::pointerMove, x, y), Pointer(Kind::pointerDown, x, y), Pointer(Kind::pointerUp, x, y),
                key("\r", 0x24), key("\x03", 0x4C)});
    EXPECT_TRUE(handler.DoModal());
    EXPECT_EQ(handler.hit, kCheckBox);
    EXPECT_EQ(handler.asked, 2) << "it stayed open after the first";
    PlayInTurn({key("\x1B", 0x35)});
    EXPECT_FALSE(handler.DoModal());
    EXPECT_TRUE(handler.cancelled);
}

TEST_F(DialogControls, ImagesStandInTheMiddleOrAreDragged) {
    // Records the two rectangles instead of drawing, so the layout can be checked without pixels.
    struct Control : CPreviewCtrl {
        void DrawPreview(const BitMap*, const Rect& from, const Rect& to) override {
            source = from;
            place = to;
        }
        using CPreviewCtrl::GetTempFS;
        Rect source, place;
    } control;
    const DialogRef dialog = GetNewDialog(kDialog, nullptr, kFirstWindow);
    const Rect view{10, 20, 30, 60};
    SetDialogItem(dialog, kCheckBox, kUserDialogItem, nullptr, &view);
    control.SetParentCtrl(dialog, kCheckBox);
    control.SetImageInfo(10, 12);
    control.UpdatePreview();
    EXPECT_FALSE(control.bIsHandEnabled());
    // The view is 20 high and 40 wide, the image 12 high and 10 wide. The spare 8 and 30 pixels
    // are halved, which puts its corner at 10 + 4 and 20 + 15.
    EXPECT_EQ(control.place, (Rect{14, 35, 26, 45}));

    control.SetImageInfo(100, 12);
    control.UpdatePreview();
    // 100 pixels don't fit in 40, so the middle is shown: (100 - 40) / 2 = 30 up to 70.
    EXPECT_EQ(control.source, (Rect{0, 30, 12, 70}));
    EventRecord press;
    press.where = {15, 25};
    PlayDrag(GetDialogWindow(dialog), press.where, {15, 400});
    EXPECT_TRUE(control.DoPreviewMouse(press));
    // The drag of 375 pixels to the right asks for far more than the 30 hidden on the left, so the
    // source stops at 0.
    EXPECT_EQ(control.source, (Rect{0, 0, 12, 40}));
    DisposeDialog(dialog);

    const std::string one = Control::GetTempFS(), two = Control::GetTempFS();
    EXPECT_NE(one, two);
    // remove returns 0 just for something that exists, so this also proves that both names stand
    // for files already made on disk.
    EXPECT_EQ(std::remove(one.c_str()) + std::remove(two.c_str()), 0);
}

TEST_F(DialogControls, WholeNumbersNeverWrapAround) {
    constexpr int16_t kNameDialog = 7;
    const DialogRef dialog = GetCarbonDialog(kNameDialog);
    const Handle field = ItemText(dialog, 3);
    // A refused text leaves the value at its starting -1, which therefore can't be a good case
    // itself. 4294967396 is 2^32 + 100 and would turn into 100 if it wrapped to 32 bits.
    constexpr struct {
        const char* text;
        int32_t value; // -1: refused
    } cases[] = {{"- 12", -12},      {"2147483647", INT32_MAX},
                 {"4294967396", -1}, {"99999999999999999999", -1},
                 {"--5", -1},        {"1-2", -1}};
    for (const auto& c : cases) {
        int32_t value = -1;
        SetDialogItemText(field, PStr(c.text));
        // The lower limit 1 is above the upper limit 0, and -12 is taken all the same: such a pair
        // sets no limits.
        EXPECT_EQ(GetLongIText(field, &value, 1, 0), c.value != -1) << c.text;
        EXPECT_EQ(value, c.value) << c.text;
    }
    DisposeDialog(dialog);
}
