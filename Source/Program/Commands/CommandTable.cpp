/*
 * Holds the tables of commands and titles, finds their rows by GUID or number, and runs commands.
 * Whether one can run is decided by its rule, which writes its answer to a menu item. For callers
 * without a menu that item is the single one of a hidden menu, so its mark, text and help must be
 * read right after the question, before another command is asked about. The last functions put
 * titles, help and shortcuts on real menu items.
 */
#include "Source/Program/Commands/CommandTable.h"

#include "Platform/Basics/Text.h"
#include "Platform/Windows/Help.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Program/Commands/CommandHandlers.h"
#include "Source/Program/Commands/CommandUpdates.h"
#include "Source/Program/Commands/FunctionKeys.h"
#include "Source/Program/Commands/LastEffect.h"
#include "Source/Program/Commands/Shortcuts.h"
#include "Source/Program/StartFacts.h"
#include "Source/Workspaces/CustomiseDialog.h"
#include "Source/Workspaces/WorkspaceManager.h"

#include <algorithm>
#include <unordered_map>

namespace {

// CommandRows.inc mixes both kinds of row and is included twice. Here TITLE expands to nothing,
// and for the titles below ROW does, so each table picks out its own kind.
constexpr UIITEM_DATA command_rows[] = {
#define ROW(guid, id, execute, rule) {guid, id, execute, rule},
#define TITLE(guid, list, index)
#include "CommandRows.inc"
#undef ROW
#undef TITLE
};

constexpr UIITEM_RESOURCE_DATA title_rows[] = {
#define ROW(guid, id, execute, rule)
#define TITLE(guid, list, index) {guid, list, index},
#include "CommandRows.inc"
#undef ROW
#undef TITLE
};

template <typename Row>
const Row* find_row(std::span<const Row> rows, const std::string& guid) {
    // Built once for each type of row, from the rows of the first call; later calls ignore their
    // argument. Each type must therefore always come with the same table.
    static const auto map = [&] {
        // The keys are views of the GUIDs in the rows, which works because the tables last as long
        // as the program. Of two rows with the same GUID, the first is kept.
        std::unordered_map<std::string_view, const Row*> byGuid;
        for (const Row& row : rows)
            byGuid.emplace(row.guid, &row);
        return byGuid;
    }();
    const auto found = map.find(guid);
    return found == map.end() ? nullptr : found->second;
}

const UIITEM_DATA* find_command(const std::string& guid) { return find_row(CommandRows(), guid); }

const UIITEM_DATA* find_command(uint32_t id) {
    const auto rows = CommandRows();
    const auto found = std::ranges::find(rows, id, &UIITEM_DATA::id);
    return found == rows.end() ? nullptr : &*found;
}

// A menu that is never shown. Rules work on menu items, so whether a command can run is asked of its only item.
constexpr MenuID kHiddenMenu = 4565;
// Made at the first call and found by its number afterwards. It is inserted as a hierarchical menu
// because GetMenuHandle finds only menus in the menu list, and this way it does not appear in the
// menu bar.
MenuRef hidden_menu() {
    if (const MenuRef menu = GetMenuHandle(kHiddenMenu)) return menu;
    const MenuRef menu = NewMenu(kHiddenMenu, PStr(" "));
    InsertMenu(menu, kInsertHierarchicalMenu);
    AppendMenu(menu, PStr(" "));
    return menu;
}

// Keys without a printable character, by their code and character, and the sign that menus show for them.
constexpr struct {
    // The upper byte is the key code and the lower one the character: space is 0x3120, code 0x31
    // and character 0x20.
    uint16_t key;
    int16_t glyph;
} key_glyphs[] = {
    {0x3009, 0x02}, // tab
    {0x3120, 0x61}, // space
    {0x3308, 0x17}, // backspace
    {0x471B, 0x1C}, // clear
    {0x6010, 0x73}, // F5
    {0x6110, 0x74}, // F6
    {0x6210, 0x75}, // F7
    {0x6310, 0x71}, // F3
    {0x6410, 0x76}, // F8
    {0x6510, 0x77}, // F9
    {0x6710, 0x79}, // F11
    {0x6910, 0x87}, // F13
    {0x6D10, 0x78}, // F10
    {0x6F10, 0x7A}, // F12
    {0x7205, 0x67}, // insert
    {0x7301, 0x18}, // home
    {0x740B, 0x62}, // page up
    {0x757F, 0x0A}, // delete
    {0x7610, 0x72}, // F4
    {0x7704, 0x1A}, // end
    {0x7810, 0x70}, // F2
    {0x790C, 0x6B}, // page down
    {0x7A10, 0x6F}, // F1
    {0x7B1C, 0x64}, // left
    {0x7C1D, 0x65}, // right
    {0x7D1F, 0x6A}, // down
    {0x7E1E, 0x68}, // up
};

} // namespace

void CMDNothing(const CMDParams&) {}

std::span<const UIITEM_DATA> CommandRows() { return command_rows; }
std::span<const UIITEM_RESOURCE_DATA> TitleRows() { return title_rows; }

// Does nothing for an unknown GUID, while a menu is being torn off, or when the rule forbids the
// command. The version that takes a number asks no rule and leaves the checks to the command's
// function.
void execute_command(const std::string& guid, const CMDParams& params) {
    const UIITEM_DATA* row = find_command(guid);
    if (row && !tearing_off_menu && CanExecute(*row)) row->execute(params);
}

void execute_command(uint32_t id, const CMDParams& params) {
    if (const UIITEM_DATA* row = find_command(id)) row->execute(params);
}

bool is_command_enabled(const std::string& guid) {
    const UIITEM_DATA* row = find_command(guid);
    // An unknown GUID counts as enabled and leaves the hidden item as the last question left it.
    return !row || CanExecute(*row);
}

CommandLook look_of_command(const std::string& guid) {
    const MenuRef menu = hidden_menu();
    // Mark and text are wiped first, since a command for which no rule runs would otherwise show
    // those of the one before.
    CheckMenuItem(menu, 1, false);
    SetMenuItemText(menu, 1, PStr(""));
    // This runs the rule, which may set the mark and text that are read below.
    CommandLook look{.enabled = is_command_enabled(guid)};
    int16_t mark = 0;
    GetItemMark(menu, 1, &mark);
    look.checked = mark != 0;
    Str255 text = {};
    // A button that would change its name with every effect could not be told from one of that effect.
    runs_past_effect(guid) ? get_command_title(guid, text) : GetMenuItemText(menu, 1, text);
    look.text = TextOf(text);
    return look;
}

std::string reason_against_command(const std::string& guid) {
    // A refusal means that the rule has just run on the hidden item, so the help found there
    // belongs to this command.
    return is_command_enabled(guid) ? "" : GetMenuItemHelp(hidden_menu(), 1);
}

bool can_run_by_hand(const std::string& guid) {
    if (is_command_enabled(guid)) return true;
    ShowMenuItemHelp(hidden_menu(), 1);
    return false;
}

bool CanExecute(const UIITEM_DATA& row) {
    const ItemData* item = CSCKManager::GetItem(row.guid);
    // A command that the manager has no item for is allowed without asking its rule.
    if (!item) return true;
    const MenuRef menu = hidden_menu();
    update_item_by_rule(row.rule, {true, kHiddenMenu, 1, &item->guid});
    return IsMenuItemEnabled(menu, 1);
}

void update_command(const CMDUpdateParams& params) {
    // A title in list 128 at index 5 has its help in list 1128 at index 5.
    constexpr int16_t kHelpLists = 1000; // above those of the titles
    const UIITEM_DATA* row = find_command(*params.guid);
    if (!row) return;
    update_item_by_rule(row->rule, params);
    const MenuRef menu = GetMenuHandle(params.menuID);
    const UIITEM_RESOURCE_DATA* title = GetUIItemResource(*params.guid);
    // A disabled item keeps the help that its rule may have set, such as the reason why it cannot
    // run.
    if (!title || !params.updateItem || !IsMenuItemEnabled(menu, params.menuItem)) return;
    SetMenuItemHelp(menu, params.menuItem,
                    UTF8FromMacRoman(IndexedString(static_cast<int16_t>(kHelpLists + title->stringListID),
                                                   static_cast<int16_t>(title->index))));
}

std::string get_guid(uint32_t id) {
    const UIITEM_DATA* row = find_command(id);
    return row ? row->guid : "";
}

// Gives the bare function, without asking whether the command can run; null for an unknown GUID.
void (*get_handler(const std::string& guid))(const CMDParams&) {
    const UIITEM_DATA* row = find_command(guid);
    return row ? row->execute : nullptr;
}

const UIITEM_RESOURCE_DATA* GetUIItemResource(const std::string& guid) { return find_row(TitleRows(), guid); }

void get_command_title(const std::string& guid, unsigned char* title) {
    const ResourceHelper file(application_rsrcid);
    // A length of 0 marks failure: it remains when there is no row, and GetIndString sets it when
    // the string is missing. Both end in the fallback text. The buffer must have room for a full
    // Str255.
    title[0] = 0;
    if (const UIITEM_RESOURCE_DATA* row = GetUIItemResource(guid))
        GetIndString(title, static_cast<int16_t>(row->stringListID), static_cast<int16_t>(row->index));
    if (!title[0]) SetPascal(title, "Bad Resource");
}

void update_menu_sck(MenuRef menu, int16_t item, const std::string& guid) {
    const uint32_t key = CSCKManager::GetSCKey(guid);
    if (key) {
        uint8_t modifiers = 0;
        if (key & kShortcutShift) modifiers |= kMenuShiftModifier;
        if (key & kShortcutOption) modifiers |= kMenuOptionModifier;
        if (key & kShortcutControl) modifiers |= kMenuControlModifier;
        // Menus assume the Command key, so a shortcut without it has to say so. Shift alone gives
        // kMenuShiftModifier together with kMenuNoCommandModifier.
        if (!(key & kShortcutCommand)) modifiers |= kMenuNoCommandModifier;
        SetMenuItemModifiers(menu, item, modifiers);
    }
    // Also called when the key is 0, which clears the item's character and glyph.
    SetMenuCmdGlyph(menu, item, key);
}

void SetMenuCmdGlyph(MenuRef menu, int16_t item, uint32_t key) {
    // Nothing in the second byte means a plain character. Menus show capitals, so 'a', 97, becomes
    // 65, and any glyph from an earlier shortcut is removed.
    if (!(key & 0xFF00)) {
        const auto character = static_cast<unsigned char>(key);
        SetItemCmd(menu, item, character >= 'a' && character <= 'z' ? character - 'a' + 'A' : character);
        SetMenuItemKeyGlyph(menu, item, 0);
        return;
    }
    // The cast keeps the low 16 bits, code and character, which is what the table holds: 0x6010
    // finds glyph 0x74. A key that is not listed leaves the item as it was.
    const auto found = std::ranges::find(key_glyphs, static_cast<uint16_t>(key), [](const auto& k) { return k.key; });
    if (found != std::end(key_glyphs)) SetMenuItemKeyGlyph(menu, item, found->glyph);
}
