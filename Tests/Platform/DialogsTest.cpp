/*
 * Works dialogs and alerts with simulated keys and clicks and checks which item number each one
 * answers with. The fixture opens a dialog with six items before each test. Tests play their input
 * first and call Run afterwards, because ModalDialog returns only once an item is hit. The last
 * two tests write item lists and templates as resource bytes and open dialogs and alerts from
 * those.
 */
#include "Platform/Dialogs/Dialogs.h"

#include "Platform/Basics/Text.h"
#include "Platform/Dialogs/DialogItems.h"
#include "Tests/Platform/MemoryDesktop.h"
#include "Tests/Platform/Resources.h"

namespace {

// Item numbers start at 1 and follow the order of Items(), so a new item must go into both at the
// same place.
enum : DialogItemIndex { kCreate = 1, kCancelButton, kWidth, kName, kGrain, kPreview };

std::vector<ItemSource> Items() {
    return {{kButtonDialogItem, {120, 200, 144, 280}, "Create"},
            {kButtonDialogItem, {120, 110, 144, 190}, "Cancel"},
            {kEditTextDialogItem, {10, 100, 34, 200}, "2400"},
            {kEditTextDialogItem, {40, 100, 64, 200}, "Untitled"},
            {kCheckBoxDialogItem, {70, 100, 90, 200}, "With grain"},
            {kUserDialogItem | kItemDisableBit, {10, 220, 60, 280}, {}}};
}

std::vector<uint8_t> ListBytes(const std::vector<ItemSource>& items) {
    const OwnedHandle list(MakeItemList(items));
    const auto bytes = HandleBytes(list.get());
    return {bytes.begin(), bytes.end()};
}

// Appends the bytes of the fields with no gaps between them. In the DLOG record the 32-bit field
// starts at offset 14, where a struct would normally be padded to 16. The width of each argument
// is part of the format, hence int16_t{0} at the calls and not a plain 0.
template <class... Fields>
std::vector<uint8_t> NativeRecord(Fields... fields) {
    std::vector<uint8_t> record;
    const auto add = [&](const auto& field) {
        const auto* bytes = reinterpret_cast<const uint8_t*>(&field);
        record.insert(record.end(), bytes, bytes + sizeof field);
    };
    (add(fields), ...);
    return record;
}

} // namespace

class DialogsTest : public MemoryDesktop {
protected:
    void SetUp() override {
        MemoryDesktop::SetUp();
        const Rect bounds{200, 200, 360, 500};
        dialog = NewDialog(nullptr, &bounds, PStr("New picture"), true, 5, kFirstWindow, false, nullptr,
                           MakeItemList(Items()));
        ASSERT_NE(dialog, nullptr);
        Settle();
    }
    void TearDown() override {
        DisposeDialog(dialog);
        MemoryDesktop::TearDown();
    }
    Handle HandleOf(DialogItemIndex item) const {
        Handle handle = nullptr;
        GetDialogItem(dialog, item, nullptr, &handle, nullptr);
        return handle;
    }
    std::string TextIn(DialogItemIndex item) const {
        Str255 text;
        GetDialogItemText(HandleOf(item), text);
        return std::string(TextOf(text));
    }
    static DialogItemIndex Run(ModalFilterUPP filter = nullptr) {
        // No item has this number, so a ModalDialog that returned without setting it would fail
        // the comparison.
        DialogItemIndex item = -5;
        ModalDialog(filter, &item);
        return item;
    }
    DialogRef dialog = nullptr;
};

TEST_F(DialogsTest, AreWorkedByKeyboardAlone) {
    PlayKey("7", 0); // the first field has the focus and is selected
    // The typed 7 replaces the selected 2400, and a change in a field counts as a hit on it.
    EXPECT_EQ(Run(), kWidth);
    PlayKey("\t", 0x30);
    PlayKey("S", 0);
    EXPECT_EQ(Run(), kName);
    EXPECT_EQ(GetDialogKeyboardFocusItem(dialog), kName);
    PlayKey("\t", 0x30);
    PlayKey(" ", 0x31);
    EXPECT_EQ(Run(), kGrain);
    EXPECT_EQ(GetControlValue(reinterpret_cast<ControlRef>(HandleOf(kGrain))), 0); // the program's to set
    PlayKey("\r", 0x24);
    EXPECT_EQ(Run(), kCreate);
    PlayKey("\x1B", 0x35);
    EXPECT_EQ(Run(), kCancelButton);
    PlayKey("w", 0, optionKey);
    EXPECT_EQ(Run(), kGrain);
    EXPECT_EQ(TextIn(kWidth), "7");
    EXPECT_EQ(TextIn(kName), "S");
}

TEST_F(DialogsTest, LeaveTheFieldAloneThatTheUserTypesIn) {
    SelectDialogItemText(dialog, kName, 2, 4);
    SetDialogItemText(HandleOf(kWidth), PStr("99"));
    // The selection from 2 to 4 outlasts the change of text: in Harbour it covers rb, which the
    // hyphen then replaces, giving Ha-our.
    SetDialogItemText(HandleOf(kName), PStr("Harbour"));
    EXPECT_EQ(GetDialogKeyboardFocusItem(dialog), kName);
    PlayKey("-", 0);
    EXPECT_EQ(Run(), kName);
    EXPECT_EQ(TextIn(kName), "Ha-our");
}

TEST_F(DialogsTest, HideItemsFarToTheRight) {
    Rect area;
    HideDialogItem(dialog, kWidth);
    GetDialogItem(dialog, kWidth, nullptr, nullptr, &area);
    EXPECT_EQ(area.left, 100 + 16384);
    // Hiding a hidden item must not shift it a second time, or the single ShowDialogItem below
    // would not bring it back to 100.
    HideDialogItem(dialog, kWidth);
    ShowDialogItem(dialog, kWidth);
    GetDialogItem(dialog, kWidth, nullptr, nullptr, &area);
    EXPECT_EQ(area.left, 100);
    // Both start out set, so the checks below show that a missing item number clears them.
    int16_t kind = 1;
    Handle handle = HandleOf(kWidth);
    GetDialogItem(dialog, 40, &kind, &handle, &area); // callers fetch numbers that aren't there
    EXPECT_EQ(kind, 0);
    EXPECT_EQ(handle, nullptr);
}

TEST_F(DialogsTest, LetTheProgramDrawAndFilter) {
    static DialogItemIndex drawn = 0;
    const UserItemUPP draw = NewUserItemUPP([](DialogRef owner, DialogItemIndex item) {
        drawn = item;
        EXPECT_EQ(CountDITL(owner), 6);
    });
    const Rect area{10, 220, 60, 280};
    // Sets the item without kItemDisableBit, which lets the click below end ModalDialog with
    // kPreview.
    SetDialogItem(dialog, kPreview, kUserDialogItem, UserItemHandle(draw), &area);
    EXPECT_EQ(HandleOf(kPreview), UserItemHandle(draw));
    DrawDialog(dialog);
    EXPECT_EQ(drawn, kPreview);

    // The dialog's top left is at 200, 200, so this point is 240 across and 30 down in it, within
    // the preview's 220 to 280 by 10 to 60.
    Play(Kind::pointerDown, 200 + 240, 200 + 32 + 30 - 32);
    Play(Kind::pointerUp, 200 + 240, 200 + 30);
    EXPECT_EQ(Run(), kPreview);
    PlayKey("\r", 0x24);
    // Return would hit Create, but a filter that answers true ends the dialog with its own item
    // number, here 33.
    EXPECT_EQ(Run([](DialogRef, EventRecord* event, DialogItemIndex* item) {
                  *item = 33;
                  return event->what == keyDown;
              }),
              33);
}

TEST_F(DialogsTest, ComeFromResources) {
    const TestResources resources;
    const Rect bounds{100, 100, 260, 400};
    resources.Add('DITL', 500, ListBytes(Items()));
    std::vector<uint8_t> record = NativeRecord(bounds, int16_t{5}, int16_t{0}, int16_t{0}, int32_t{0}, int16_t{500});
    record.insert(record.end(), {3, 'O', 'i', 'l'});
    resources.Add('DLOG', 501, record);
    DialogRef made = GetNewDialog(501, nullptr, kFirstWindow);
    ASSERT_NE(made, nullptr);
    EXPECT_EQ(WindowTitle(GetDialogWindow(made)), "Oil");
    EXPECT_FALSE(IsWindowVisible(GetDialogWindow(made)));
    EXPECT_EQ(CountDITL(made), 6);
    DisposeDialog(made);
    EXPECT_EQ(GetNewDialog(502, nullptr, kFirstWindow), nullptr);

    std::vector<uint8_t> cut = ListBytes(Items());
    // A list that breaks off halfway must give no dialog at all, not one with fewer items.
    cut.resize(cut.size() / 2);
    resources.Add('DITL', 503, cut);
    resources.Add('DLOG', 504, NativeRecord(bounds, int16_t{5}, int16_t{0}, int16_t{0}, int32_t{0}, int16_t{503}));
    EXPECT_EQ(GetNewDialog(504, nullptr, kFirstWindow), nullptr);
}

TEST_F(DialogsTest, AlertsAnswerWithTheirButton) {
    const TestResources resources;
    const Rect bounds{100, 100, 200, 400};
    resources.Add('DITL', 6,
                  ListBytes({{kButtonDialogItem, {}, "Replace"},
                             {kButtonDialogItem, {}, "Cancel"},
                             {kStaticTextDialogItem, {}, "^0 exists already."}}));
    resources.Add('ALRT', 6, NativeRecord(bounds, int16_t{6}, uint16_t{0x0000}));
    resources.Add('ALRT', 7, NativeRecord(bounds, int16_t{6}, uint16_t{0x0008})); // the second is the default
    ParamText(PStr("Paper"), nullptr, nullptr, nullptr);
    // Only ^0 to ^3 stand for the four texts; a caret before anything else stays as it is.
    EXPECT_EQ(SubstituteParamText("^0 exists^ ^4"), "Paper exists^ ^4");
    PlayInTurn({HostInput{.kind = Kind::keyDown, .text = "\r"}});
    EXPECT_EQ(CautionAlert(6, nullptr), 1);
    PlayInTurn({HostInput{.kind = Kind::keyDown, .text = "\r"}});
    EXPECT_EQ(NoteAlert(7, nullptr), 2);
    PlayInTurn({HostInput{.kind = Kind::keyDown, .text = "\x1B"}});
    // Escape answers with Cancel, item 2, though Return gave item 1 in this alert.
    EXPECT_EQ(StopAlert(6, nullptr), 2);
    EXPECT_EQ(StopAlert(8, nullptr), -1);
}
