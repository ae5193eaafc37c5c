/*
 * Plays keys and pointer input into a test desktop and checks which menu choice comes back. The
 * fixture builds File and Edit menus and a submenu of formats hung on File's third item. Input has
 * to be queued before the menu call, because that call returns only once a choice is made or given
 * up. Other tests skip the screen and look at item states, properties, shortcuts and resources.
 */
#include "Platform/Menus/Menus.h"

#include "Platform/Basics/Endian.h"
#include "Platform/Basics/Resources.h"
#include "Platform/Basics/Text.h"
#include "Tests/Platform/MemoryDesktop.h"
#include "Tests/Platform/Resources.h"

namespace {

std::string ItemText(MenuRef menu, int16_t item) {
    Str255 text;
    GetMenuItemText(menu, item, text);
    return std::string(TextOf(text));
}

// The result of a menu call: menu ID in the high 16 bits, item number in the low ones, so
// Choice(10, 5) is 655365. Plain 0 means nothing was chosen.
constexpr int32_t Choice(int menu, int item) { return menu << 16 | item; }

// The keys that walk through menus, with their characters.
const std::string kLeft = "\x1C", kRight = "\x1D", kUp = "\x1E", kDown = "\x1F", kReturn = "\r", kEscape = "\x1B";

} // namespace

class MenusTest : public MemoryDesktop {
protected:
    void SetUp() override {
        MemoryDesktop::SetUp();
        // Here '/' sets a key, '(' disables and '-' is a dividing line, which counts as an item.
        // So Export is item 3, Revert 4 and Quit 5.
        file = Add(10, "File", "New/N;(-;Export;(Revert;Quit/Q");
        edit = Add(11, "Edit", "Undo/Z;Paste/V");
        formats = NewMenu(12, PStr("Formats"));
        AppendMenu(formats, PStr("PNG;TIFF"));
        // As a hierarchical menu it gets no title in the bar; File's item 3 refers to it by its
        // ID.
        InsertMenu(formats, kInsertHierarchicalMenu);
        SetMenuItemHierarchicalID(file, 3, 12);
        DrawMenuBar();
    }
    void TearDown() override {
        for (MenuRef menu : {file, edit, formats})
            DisposeMenu(menu);
        MemoryDesktop::TearDown();
    }
    static MenuRef Add(MenuID id, const char* title, const char* items) {
        MenuRef menu = NewMenu(id, PStr(title));
        AppendMenu(menu, PStr(items));
        // Before 0 means after the menus already there, so File stands left of Edit.
        InsertMenu(menu, 0);
        return menu;
    }
    static int32_t ChooseByKeys(const std::vector<std::string>& keys) {
        for (const std::string& key : keys)
            PlayKey(key, 0);
        return MenuSelectByKeyboard();
    }
    // The program has taken the press out when it calls for a menu.
    static int32_t PressTitle(const std::vector<HostInput>& then) {
        Play(Kind::pointerDown, 20, 10);
        Settle();
        for (const HostInput& input : then)
            Desktop().Play(input);
        return MenuSelect({10, 20});
    }
    MenuRef file = nullptr, edit = nullptr, formats = nullptr;
};

TEST_F(MenusTest, KeepStateWithoutBeingShown) {
    MenuRef menu = NewMenu(300, PStr("Hidden"));
    AppendMenu(menu, PStr("Plain/K!x;(Off;-"));
    AppendMenu(menu, PStr(" "));
    SetMenuItemText(menu, 4, PStr("a;b/c(d^1<B"));
    ASSERT_EQ(CountMenuItems(menu), 4);
    EXPECT_EQ(ItemText(menu, 1), "Plain");
    EXPECT_EQ(ItemText(menu, 4), "a;b/c(d^1<B"); // texts are keys and come back as they were
    int16_t mark = 0;
    GetItemMark(menu, 1, &mark);
    EXPECT_EQ(mark, 'x');
    EXPECT_FALSE(IsMenuItemEnabled(menu, 2));
    EnableMenuItem(menu, 2);
    EXPECT_TRUE(IsMenuItemEnabled(menu, 2));
    // Item 0 stands for the whole menu: item 2, just enabled, reads as disabled with it.
    DisableMenuItem(menu, 0);
    EXPECT_FALSE(IsMenuItemEnabled(menu, 2));

    const void* pointer = &menu;
    ASSERT_EQ(SetMenuItemProperty(menu, 1, 'KVPC', 'GUID', sizeof pointer, &pointer), noErr);
    MenuRef other = NewMenu(301, PStr(""));
    AppendMenu(other, PStr(" "));
    ASSERT_EQ(CopyMenuItemData(menu, 1, other, 1), noErr);
    const void* read = nullptr;
    uint32_t size = 0;
    EXPECT_EQ(GetMenuItemProperty(other, 1, 'KVPC', 'GUID', sizeof read, &size, &read), noErr);
    EXPECT_EQ(read, pointer);
    EXPECT_EQ(size, sizeof pointer);
    EXPECT_EQ(GetMenuItemProperty(menu, 2, 'KVPC', 'GUID', sizeof read, &size, &read), menuPropertyNotFoundErr);
    DisposeMenu(other);
    DisposeMenu(menu);
}

TEST_F(MenusTest, ShowShortcutsAsTheDesktopDoes) {
    SetMenuItemModifiers(file, 1, kMenuShiftModifier);
    EXPECT_EQ(MenuShortcutText(file, 1), "Ctrl+Shift+N");
    // The glyph shows in place of the letter N, and the new modifiers replace Shift and take Ctrl
    // away, which leaves F1 alone.
    SetMenuItemKeyGlyph(file, 1, 0x6F);
    SetMenuItemModifiers(file, 1, kMenuNoCommandModifier);
    EXPECT_EQ(MenuShortcutText(file, 1), "F1");
    EXPECT_EQ(MenuShortcutText(file, 3), "");
}

TEST_F(MenusTest, ComeFromResourcesAndSurviveDamage) {
    const TestResources resources;
    BigWriter record;
    // Bit 0 of the flags is for the menu and bit n for item n; 0xFFFFFFFB ends in 1011, so just
    // bit 2 is clear. Icon, key, mark and style follow each item's text, and a zero byte ends the
    // list.
    record.Short(40).Zeros(4).Short(0).Short(0).Int(0xFFFFFFFB).Pascal("Brush"); // item 2 is disabled
    record.Pascal("Load").Byte(0).Byte('L').Byte(0).Byte(0);
    record.Pascal("Store").Byte(0).Byte(0).Byte(kCheckMark).Byte(0).Byte(0);
    resources.Add('MENU', 40, record.Data());
    MenuRef menu = GetMenu(40);
    ASSERT_NE(menu, nullptr);
    EXPECT_EQ(GetMenu(40), menu);
    EXPECT_EQ(CountMenuItems(menu), 2);
    EXPECT_TRUE(IsMenuItemEnabled(menu, 1));
    EXPECT_FALSE(IsMenuItemEnabled(menu, 2));
    DisposeMenu(menu);

    std::vector<uint8_t> cut = record.Data();
    // Store takes 6 bytes of text, 4 of attributes and the closing zero, 11 in all. Cutting 8
    // leaves its length and two letters, so only Load is whole.
    cut.resize(cut.size() - 8);
    resources.Add('MENU', 41, cut);
    menu = GetMenu(41);
    EXPECT_EQ(CountMenuItems(menu), 1);
    DisposeMenu(menu);
    EXPECT_EQ(GetMenu(42), nullptr);
}

TEST_F(MenusTest, AreWalkedByKeyboard) {
    // A menu opens with its first usable item current, so Return alone gives New. Up wraps from
    // there to Quit, and Left wraps from File to Edit. The first Escape closes the submenu, the
    // second the menu, which gives 0.
    const struct {
        std::vector<std::string> keys;
        int32_t choice;
    } cases[] = {
        {{kReturn}, Choice(10, 1)},
        {{kDown, kDown, kReturn}, Choice(10, 5)}, // over the line and what is disabled
        {{kUp, kReturn}, Choice(10, 5)},
        {{kDown, kRight, kDown, kReturn}, Choice(12, 2)},
        {{kDown, kRight, kLeft, kRight, kReturn}, Choice(12, 1)},
        {{kRight, kDown, kReturn}, Choice(11, 2)},
        {{kLeft, kReturn}, Choice(11, 1)},
        {{"q", kReturn}, Choice(10, 5)},
        {{kDown, kRight, kEscape, kEscape}, 0},
    };
    for (const auto& [keys, choice] : cases)
        EXPECT_EQ(ChooseByKeys(keys), choice);
    HiliteMenu(0);
}

TEST_F(MenusTest, FollowThePointerAsAClickAndAsADrag) {
    // A short click leaves the menu open.
    EXPECT_EQ(PressTitle({Pointer(Kind::pointerUp, 20, 10), Pointer(Kind::pointerMove, 30, 40),
                          Pointer(Kind::pointerDown, 30, 40), Pointer(Kind::pointerUp, 30, 40)}),
              Choice(10, 1));
    // A drag chooses at its release, also in the menu of another title.
    EXPECT_EQ(PressTitle({Pointer(Kind::pointerMove, 70, 10), Pointer(Kind::pointerMove, 70, 60),
                          Pointer(Kind::pointerUp, 70, 60)}),
              Choice(11, 2));
    EXPECT_EQ(PressTitle({Pointer(Kind::pointerMove, 400, 400), Pointer(Kind::pointerUp, 400, 400)}), 0);
    HiliteMenu(0);
}

TEST_F(MenusTest, KeepTheSecondClickOnAnItemFromThePictureBehind) {
    MakeWindow({30, 0, 200, 200});
    const HostInput press = Pointer(Kind::pointerDown, 30, 40), release = Pointer(Kind::pointerUp, 30, 40);
    EXPECT_NE(PressTitle({Pointer(Kind::pointerUp, 20, 10), Pointer(Kind::pointerMove, 30, 40), press, release}), 0);
    // The second half of a double-click falls where the menu was, inside the window that starts at
    // 30. It must not reach the program as a mouseDown.
    Desktop().Play(press);
    Desktop().Play(release);
    EXPECT_EQ(std::ranges::count(Settle(), uint16_t{mouseDown}, &EventRecord::what), 0);
    HiliteMenu(0);
}

TEST_F(MenusTest, AreUpdatedBeforeTheyOpen) {
    const EventTypeSpec opening{kEventClassMenu, kEventMenuOpening};
    EventHandlerRef handler = nullptr;
    const auto update = [](EventHandlerCallRef, EventRef event, void*) -> OSStatus {
        const auto menu = EventParameter<MenuRef>(event, kEventParamDirectObject, typeMenuRef);
        // The submenu opens too and has to keep its first item, hence the test for ID 10.
        if (GetMenuID(menu) == 10) DisableMenuItem(menu, 1);
        return eventNotHandledErr;
    };
    InstallEventHandler(GetApplicationEventTarget(), update, 1, &opening, nullptr, &handler);
    // With New off, Export is current when File opens; the first Return opens its submenu and the
    // second takes PNG.
    EXPECT_EQ(ChooseByKeys({kReturn, kReturn}), Choice(12, 1)); // the first item is off by now
    RemoveEventHandler(handler);
    EXPECT_FALSE(IsMenuItemEnabled(file, 1));
    HiliteMenu(0);
}

TEST_F(MenusTest, PopUpWithTheCurrentItemUnderThePointer) {
    Play(Kind::pointerMove, 210, 310);
    Play(Kind::pointerDown, 210, 310);
    Play(Kind::pointerUp, 210, 310);
    // Item 2 is laid with its top at 300 and its left edge at 200, so the click at 210, 310 falls
    // on Paste.
    EXPECT_EQ(PopUpMenuSelect(edit, 300, 200, 2), Choice(11, 2));
    // Right under the menu bar there is no room for the items above: all stand below the pointer.
    const auto choose_under_bar = [this](MenuRef menu, int16_t current, int y) {
        Play(Kind::pointerDown, 210, 35);
        Settle();
        Play(Kind::pointerUp, 210, 35);
        Play(Kind::pointerMove, 210, y);
        PlayKey(kReturn, 0);
        return PopUpMenuSelect(menu, 30, 200, current);
    };
    // With item 2 at 30, Undo would lie under the bar. The list moves down instead, and 62 falls
    // on its first item.
    EXPECT_EQ(choose_under_bar(edit, 2, 62), Choice(11, 1));
    // Also of a menu longer than the screen many do, not only the last.
    const MenuRef fonts = NewMenu(14, PStr("Fonts"));
    for (int i = 0; i < 100; ++i)
        AppendMenuItemText(fonts, PStr("Roman"));
    // Which item lies at 200 depends on the layout, so any of menu 14 will do; 0 for no choice
    // fails.
    EXPECT_GT(choose_under_bar(fonts, 100, 200), Choice(14, 0));
    DisposeMenu(fonts);
    EXPECT_EQ(FindMenuChoice("File/Export/TIFF"), Choice(12, 2));
    EXPECT_EQ(FindMenuChoice("File/Revert"), 0);
}
