/*
 * Checks the command tables, titles, shortcuts and undo texts against a menu bar built from the
 * program's own resources. The fixture builds that bar on the first SetUp, and the tests share it
 * together with program globals such as the chosen shortcut table, the last effects and the
 * current document. A test that needs to add, remove or toggle items makes a small menu with an ID
 * from 9001 on. Where a test changes a shared value that others read, the order of its last lines
 * matters, as they put the value back.
 */
#include "Platform/Basics/Text.h"
#include "Source/ContentLibraries/Nozzles.h"
#include "Source/Dialogs/DialogHooks.h"
#include "Source/Document/Picture.h"
#include "Source/Document/PictureCreation.h"
#include "Source/Document/Undo/UndoPool.h"
#include "Source/Document/Undo/UndoStep.h"
#include "Source/Program/Commands/CommandHandlers.h"
#include "Source/Program/Commands/CommandUpdates.h"
#include "Source/Program/Commands/KeysInTexts.h"
#include "Source/Program/Commands/LastEffect.h"
#include "Source/Program/Commands/MenuCategories.h"
#include "Source/Program/Commands/MenuRegistrations.h"
#include "Source/Program/Commands/MenuTable.h"
#include "Source/Program/Commands/Shortcuts.h"
#include "Source/Program/StartFacts.h"
#include "Source/Shell/MenuBar.h"
#include "Tests/Platform/MemoryDesktop.h"

#include <filesystem>
#include <fstream>
#include <set>
#include <sstream>
#include <utility>

namespace {

// The whole menu bar as the program has it, built once.
class Commands : public MemoryDesktop {
protected:
    void SetUp() override {
        MemoryDesktop::SetUp();
        // A local static is initialised once, so only the first test pays for the menus and later
        // ones reuse the stored result. The resource file is opened first and its number goes into
        // both globals before the handlers and menus are read.
        static const bool built = [] {
            application_rsrcid = main_rsrcid = OpenProgramResources();
            const bool read = CSCKManager::InitSCKHandlers();
            load_menus();
            return read;
        }();
        // A fatal failure in SetUp keeps the test's body from running. As the result is stored, a
        // failed build fails the later tests too, instead of letting them run on half a menu bar.
        ASSERT_TRUE(built);
    }

    static std::string ItemText(MenuRef menu, int16_t item) {
        Str255 text;
        GetMenuItemText(menu, item, text);
        return UTF8FromPascal(text);
    }
    // Looks a command up by the function it runs, so that a test need not spell out a GUID. The
    // first row with that function wins, and without one the result is empty.
    static std::string GuidOf(void (*execute)(const CMDParams&)) {
        for (const UIITEM_DATA& row : CommandRows())
            if (row.execute == execute) return row.guid;
        return {};
    }
};

// Comparing this count with the number of rows shows whether a GUID occurs twice: a repeated one
// goes into the set once, so the count falls short. It takes rows of any type with a guid.
template <typename Rows>
size_t DistinctGuids(const Rows& rows) {
    std::set<std::string> guids;
    for (const auto& row : rows)
        guids.insert(row.guid);
    return guids.size();
}

// A menu with one item of each function.
MenuRef NamedMenu(MenuID id, std::initializer_list<const char*> items) {
    const MenuRef menu = NewMenu(id, PStr("Test"));
    // This puts the menu into the menu list without showing it in the bar, so that it can be found
    // by its ID.
    InsertMenu(menu, kInsertHierarchicalMenu);
    for (const char* item : items)
        AppendMenuItemText(menu, PStr(item));
    // Parsing has to come after the items are in, since the table entries are made from their
    // texts.
    parse_a_menu(menu);
    return menu;
}

} // namespace

// Stored workspaces, shortcuts, palettes and scripts rely on these: rows may come, but none may go.
TEST_F(Commands, KeepTheirRowsNumbersAndTitles) {
    EXPECT_GE(CommandRows().size(), 528);
    EXPECT_EQ(DistinctGuids(CommandRows()), CommandRows().size());
    EXPECT_GE(TitleRows().size(), 564);
    EXPECT_EQ(DistinctGuids(TitleRows()), TitleRows().size());
    std::set<uint32_t> numbers;
    for (const UIITEM_DATA& row : CommandRows()) {
        // Rows without a number are left out, and rows that share one count once, so the floor for
        // numbers below is lower than the one for rows.
        if (row.id != kNoCommandNumber) numbers.insert(row.id);
        EXPECT_TRUE(is_rule(row.rule)) << row.rule;
    }
    EXPECT_GE(numbers.size(), 402);
    EXPECT_EQ(get_guid(63), "D45DC054-A7C6-4C8A-A907-E0E6214CFE81"); // of two rows the first
    // A number that no row has gives an empty GUID, not an error.
    EXPECT_EQ(get_guid(62000), "");
    const std::pair<const char*, std::pair<uint32_t, uint32_t>> places[] = {
        {"25287EC2-94B6-4703-B13F-2E098428E118", {149, 1}},
        {"B6C53419-570A-440C-AB84-306ADD980B7E", {170, 2}},
        {"A16C1B07-503A-44E4-AE09-5E4883791DF5", {169, 5}},
        {"4c0639ac-fa42-11db-8314-0800200c9a66", {128, 45}},
    };
    for (const auto& [guid, place] : places) {
        const UIITEM_RESOURCE_DATA* title = GetUIItemResource(guid);
        // Fatal, because the next line reads through the pointer.
        ASSERT_TRUE(title) << guid;
        EXPECT_EQ(std::pair(title->stringListID, title->index), place);
    }
}

// A command without a title yields the text "Bad Resource", so that is what must not turn up in a
// bar. The expectation is not fatal, so one run lists each command that lacks a title.
TEST_F(Commands, HaveATitleWhereverAMenuShowsThem) {
    for (const auto& bar : CSCKManager::GetBarList())
        for (const std::string& guid : bar->items) {
            Str255 title;
            get_command_title(guid, title);
            EXPECT_NE(TextOf(title), "Bad Resource") << guid << " in " << bar->guid;
        }
}

// The menu table is searched by id first, so a choice would run the other menu's function.
TEST_F(Commands, GiveTheirMenusIdsOfTheirOwn) {
    std::set<MenuID> ids;
    for (const auto& item : CSCKManager::GetBarList())
        if (const MENU_INFO info = GetMenuInfo(item->guid); info.menu) {
            // insert reports false when another bar's menu already has this ID.
            EXPECT_TRUE(ids.insert(info.id).second);
            // An ID must not be that of a MENU resource either, or the bar's menu could be taken
            // for that one.
            EXPECT_FALSE(GetResource('MENU', info.id)) << info.id;
        }
    // Bars without a menu are passed over above, so this keeps the test from passing because
    // hardly a menu was looked at.
    EXPECT_GT(ids.size(), 40);
}

TEST_F(Commands, ReadKeysFromTheMenuFile) {
    CSCKManager keys;
    const auto bind = [](const char* key, const char* guid) {
        return std::string("<keySequence itemRef=\"") + guid + "\">" + key + "</keySequence>";
    };
    // Shift+a is bound twice, and the first binding must win over "late". In the last key a
    // character reference stands within the name, so the text may reach the reader in pieces,
    // which it has to join to get VK_F6.
    const std::string xml = "<menus><table tableID=\"t\">" + bind("<key cmd=\"true\">VK_F5</key>", "named") +
                            bind("<key shift=\"true\">a</key>", "typed") + bind("<key shift=\"true\">a</key>", "late") +
                            bind("<key alt=\"true\">VK&#95;F6</key>", "in pieces") + "</table></menus>";
    ASSERT_TRUE(keys.ReadSCKTables(xml));
    const auto& table = keys.CurrentTable();
    // The modifiers are in the highest byte: 0x01 for command, 0x02 for shift, 0x08 for alt.
    // Shift+a is thus 0x02000000 with the character code 0x61, and Command+F5 is 0x01000000 with
    // 0x6010.
    EXPECT_EQ(table, (std::map<uint32_t, std::string>{
                         {0x01006010, "named"}, {0x02000061, "typed"}, {0x08006110, "in pieces"}}));
    // Text that breaks off within an element makes the reading fail.
    EXPECT_FALSE(keys.ReadSCKTables("<menus><table tableID=\"t\"><key>"));
}

TEST_F(Commands, StopAtABarThatOpensItself) {
    // The item "ring" opens the bar "ring", which holds that same item, so building the menus
    // would never end if nothing broke the circle. Of the two items listed in the bar, one may end
    // up in its menu. The bars go into the shared manager, as InsertContainer is not given one.
    CSCKManager::Instance().ReadSCKTables(R"(<menus>
        <itemData guid="ring" flyoutBarRef="ring"/>
        <commandBarData guid="ring"><item guidRef="ring"/><item guidRef="other" os="win"/></commandBarData>
        <commandBarData guid="top"><item guidRef="ring"/></commandBarData></menus>)");
    InsertContainer("top", false, true);
    EXPECT_EQ(CountMenuItems(GetMenuInfo("ring").menu), 1);
}

TEST_F(Commands, BelongToTheirKeysInTheChosenTable) {
    const std::string save = get_guid(283);
    const uint32_t key = kShortcutCommand | 's';
    EXPECT_EQ(CSCKManager::GetSCKey(save), key);
    EXPECT_EQ(CSCKManager::GetSCKGuid(key), save);
    // With a name that no table has, the lookup must find nothing rather than go on answering from
    // the table chosen before.
    CSCKManager::SwitchTable("there is none");
    EXPECT_EQ(CSCKManager::GetSCKGuid(key), "");
    // The chosen table is shared by all tests, so the usual one has to be chosen again.
    CSCKManager::SwitchTable("79A807A4-CC19-4AE7-BC6D-02B74BD1F235");
}

TEST_F(Commands, FollowTheFactsOfTheirRules) {
    const MenuRef menu = NewMenu(9001, PStr("Test"));
    InsertMenu(menu, kInsertHierarchicalMenu);
    AppendMenu(menu, PStr("item"));
    const std::string guid = get_guid(283);
    // Applies a rule to item 1 and reads back whether it is enabled. The rule is given the menu's
    // ID and not its reference, which is why the menu had to be inserted above.
    const auto enabled = [&](const char* rule) {
        update_item_by_rule(rule, {true, 9001, 1, &guid});
        return IsMenuItemEnabled(menu, 1);
    };
    // The answers below hold only while no document is open.
    ASSERT_FALSE(canvas::main_buffer);
    EXPECT_TRUE(enabled("Generic"));
    EXPECT_FALSE(enabled("NoDocument"));                 // needs a yes
    EXPECT_TRUE(enabled("AddColor"));                    // needs a no
    EXPECT_FALSE(enabled("InvokeCurrentPluginFloater")); // a fact that never holds
    {
        // Two at once, as when one dialog opens another. Both end at the closing brace, the later
        // one first, and the item must then be allowed again.
        const ModalMenus dialog;
        const ModalMenus another;
        EXPECT_FALSE(enabled("Generic"));
    }
    EXPECT_TRUE(enabled("Generic"));
    // The menu leaves the list before it is disposed of, so that the list keeps no dead reference
    // and the ID is free for the next test.
    DeleteMenu(9001);
    DisposeMenu(menu);
}

TEST_F(Commands, AddOnlyANozzleFromAFileToTheLibrary) {
    canvas* doc = make_picture(20, 20, nullptr, 0, false);
    canvas::main_buffer = doc;
    const MenuRef menu = NewMenu(9001, PStr("Test"));
    InsertMenu(menu, kInsertHierarchicalMenu);
    AppendMenu(menu, PStr("item"));
    const std::string guid = get_guid(8);
    // Keeps the shared nozzle aside, to be put back at the end.
    picture* const before = std::exchange(structured_clone_source, nullptr);
    // The casts give both entries one type, which the list needs. The document stands in for a
    // nozzle, as the rule is to tell none from one.
    for (picture* nozzle : {static_cast<picture*>(nullptr), static_cast<picture*>(doc)}) {
        structured_clone_source = nozzle;
        update_item_by_rule("AddNozzleToLibrary", {true, 9001, 1, &guid});
        EXPECT_EQ(IsMenuItemEnabled(menu, 1), nozzle != nullptr);
    }
    // Put back before the document is disposed of, so that the global does not point to a picture
    // that is gone.
    structured_clone_source = before;
    DeleteMenu(9001);
    DisposeMenu(menu);
    dispose_cruiser(doc);
}

// An empty reason means that the command may run. The same command is refused without a layer,
// allowed for a closed group that is selected, and refused for another reason once that group is
// open.
TEST_F(Commands, SayOnPalettesTooWhatForbidsThem) {
    canvas* doc = make_picture(20, 20, nullptr, 0, false);
    canvas::main_buffer = doc;
    EXPECT_EQ(reason_against_function("Delete Floater"), "Choose a layer first.");
    auto* group = make_empty_cruiser_group();
    insqueue(doc->children.prev, group);
    set_floating_picture(doc, group);
    group->selected = true;
    EXPECT_EQ(reason_against_function("Delete Floater"), "");
    group->open = true;
    EXPECT_EQ(reason_against_function("Delete Floater"), "Close the group first: click its folder.");
    dispose_cruiser(doc);
}

TEST_F(Commands, TickDefinePatternWhileThePictureIsOne) {
    canvas* doc = make_picture(20, 20, nullptr, 0, false);
    canvas::main_buffer = doc;
    // The false case comes second to show that the tick goes away again.
    for (const bool is_pattern : {true, false}) {
        doc->wrap_on = is_pattern;
        EXPECT_EQ(look_of_command(GuidOf(CMDDefinePattern)).checked, is_pattern);
    }
    dispose_cruiser(doc);
}

TEST_F(Commands, NameTheStepThatUndoAndRedoWouldTake) {
    canvas* doc = make_picture(20, 20, nullptr, 0, false);
    canvas::main_buffer = doc;
    const MenuRef edit = GetMenuInfo("3F5E197A-1049-471A-8E6E-85620BFB9D25").menu;
    // Brings the Edit menu up to date and compares its first two items, Undo and Redo. An item
    // must be enabled exactly when its text does not say "Can’t".
    const auto shows = [&](const char* undo_text, const char* redo_text) {
        undo_paste_enables();
        EXPECT_EQ(ItemText(edit, 1), undo_text);
        EXPECT_EQ(ItemText(edit, 2), redo_text);
        for (int16_t item : {1, 2})
            EXPECT_EQ(IsMenuItemEnabled(edit, item), ItemText(edit, item).find("Can’t") == std::string::npos);
    };
    shows("Can’t Undo", "Can’t Redo");
    const Rect all{0, 0, 20, 20};
    save_for_undo(doc, &all, 52);
    ASSERT_TRUE(init_other_undo(doc, kUndoOperations, 93, false));
    // The operation has two names, and this flag picks the second, "Ungroup".
    newest_undo_step(doc)->second_name = true;
    shows("Undo Ungroup", "Can’t Redo");
    // A menu choice packs the menu's ID into the upper 16 bits and the item into the lower ones.
    // Item 1 takes back the newest step, so Ungroup goes first and Paint Bucket next, and item 2
    // brings them back in the opposite order.
    do_menu(GetMenuID(edit) << 16 | 1, 0, nullptr);
    shows("Undo Paint Bucket", "Redo Ungroup");
    do_menu(GetMenuID(edit) << 16 | 1, 0, nullptr);
    shows("Can’t Undo", "Redo Paint Bucket");
    do_menu(GetMenuID(edit) << 16 | 2, 0, nullptr);
    shows("Undo Paint Bucket", "Redo Ungroup");
    dispose_cruiser(doc);
}

TEST_F(Commands, RememberTheLastTwoEffects) {
    const std::string surface = last_effect();
    set_last_effect("sharpen");
    set_last_effect("soften");
    // Setting the same effect again must change nothing: if it moved on, "soften" would fill both
    // places and "sharpen" would be lost.
    set_last_effect("soften");
    EXPECT_EQ(last_effect(), "soften");
    EXPECT_EQ(second_last_effect(), "sharpen");
    set_last_effect(second_last_effect().c_str()); // as running it again does
    EXPECT_EQ(last_effect(), "sharpen");
    EXPECT_EQ(second_last_effect(), "soften");
    // Each new effect moves the last one to second place, so it takes two calls to push out both
    // names used here. The effect found at the start ends up as the last one again.
    set_last_effect("9DB6EA3D-863E-4A5D-B0E0-9E100F0D8966");
    set_last_effect(surface.c_str());
}

TEST_F(Commands, RunByTheNamesBehindTheBar) {
    // The part before the bar is shown and the part behind it is the function's name. With nothing
    // behind the bar the whole text stays the name, and without a bar the text serves as both.
    const MenuRef menu = NamedMenu(9002, {"Save As...|Save As File", "Open File|", "Plain"});
    EXPECT_EQ(ItemText(menu, 1), "Save As...");
    EXPECT_EQ(get_menu_table_item(9002)->names, (std::vector<std::string>{"Save As File", "Open File|", "Plain"}));
    remove_menu_from_menu_table(9002);
    EXPECT_FALSE(get_menu_table_item(9002));
}

// Registrations follow their items, and go with their menu.
TEST_F(Commands, OfNamedItemsFollowTheFacts) {
    const MenuRef menu = NamedMenu(9003, {"About", "Zoom In", "Quit"});
    const auto states = [&] {
        // Without a document the Zoom items are switched off, while About and Quit stay on.
        update_menu_category(MenuFact::DocumentOpen, 0);
        std::string text;
        for (MenuItemIndex item = 1; item <= CountMenuItems(menu); ++item) {
            text += IsMenuItemEnabled(menu, item) ? '+' : '-';
            // Each item is switched on again after it is read, so a minus in the next round can
            // only come from that round's update.
            EnableMenuItem(menu, item);
        }
        return text;
    };
    EXPECT_EQ(states(), "+-+");
    InsertMenuItem(menu, PStr("Zoom Out"), 0);
    // The table goes by item numbers, so it has to be told of each insertion and deletion in the
    // menu. Otherwise the states would land on the neighbours: here About moves from 1 to 2 and
    // Zoom In from 2 to 3.
    insert_menu_item_rec(9003, 1, "Zoom Out");
    EXPECT_EQ(states(), "-+-+");
    DeleteMenuItem(menu, 2);
    remove_menu_item_rec(9003, 2);
    EXPECT_EQ(states(), "--+");
    remove_menu_from_menu_table(9003);
    EXPECT_EQ(states(), "+++");
}

// Texts name commands, and neither the help nor tips and messages one that is not there.
TEST_F(Commands, KeysAreFilledIntoTexts) {
    // A command with a key turns into the key, one without into its place in the menus, and "menu"
    // asks for the place in any case. An opening brace whose content is no command name leaves the
    // text up to the closing brace as it was.
    EXPECT_EQ(WithKeysInForce("{CMDUndo} is {menu CMDUndo}; {CMDAlign}; {CMDQuickClone}; {a {CMDFillet}"),
              "Ctrl+Z is Edit > Undo; Layers > Align; File > Quick Clone; {a {CMDFillet}");
    int files = 0;
    const auto resources = std::filesystem::path(ShippedFile("Umbrane.rsrc")).parent_path();
    for (const auto& file : std::filesystem::recursive_directory_iterator(resources)) {
        if (file.path().extension() != ".html" && file.path().filename() != "Umbrane.rsrc") continue;
        std::ostringstream text;
        text << std::ifstream(file.path()).rdbuf();
        // Counts the files that have something to fill in, so that the test cannot pass on a
        // folder without such texts.
        files += text.str().find("{CMD") != std::string::npos;
        const std::string filled = WithKeysInForce(text.str());
        // A name that no command has stays in the text, so a mark that is left over points to it.
        EXPECT_EQ(filled.find("{CMD"), std::string::npos) << file.path();
        EXPECT_EQ(filled.find("{menu CMD"), std::string::npos) << file.path();
    }
    EXPECT_GT(files, 2);
}

TEST(MenuRegistrationTable, NamesOnlyFunctionsThatExist) {
    std::set<std::string_view> seen;
    for (const MenuRegistration& row : MenuRegistrations())
        for (std::string_view rest = row.functions; !rest.empty();) {
            // For the last name find gives npos, and substr then takes all that is left.
            const std::string_view name = rest.substr(0, rest.find('|'));
            EXPECT_EQ(primary_menu_category(name), row.primary) << name;
            EXPECT_TRUE(seen.insert(name).second) << name;
            // Drops the name and its bar. From "A|BC" the first round removes two characters, and
            // the second would remove three of the remaining two, so the count is limited to what
            // is there.
            rest.remove_prefix(std::min(name.size() + 1, rest.size()));
        }
}
