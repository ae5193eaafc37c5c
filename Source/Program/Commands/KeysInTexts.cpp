/*
 * Replaces command names in braces with the shortcut or menu path that holds now. WithKeysInForce
 * cuts the text at the braces, filled_in finds the GUIDs of a name in the command rows, and key_of
 * or place_in_menus turns a GUID into words.
 */
#include "Source/Program/Commands/KeysInTexts.h"

#include "Platform/Basics/Text.h"
#include "Platform/Host/KeyTable.h"
#include "Source/Program/Commands/MenuFacts.h"
#include "Source/Program/Commands/Shortcuts.h"
#include "Source/VuvudAzo/BLMenus.h"

#include <algorithm>

namespace {

constexpr std::string_view kInto = " > ";

constexpr std::pair<std::string_view, const char*> guids_of_commands[] = {
#define ROW(guid, id, execute, rule) {#execute, guid},
#define TITLE(guid, list, index)
#include "CommandRows.inc"
#undef ROW
#undef TITLE
};

// Texts are about the whole program, also while the brush creator's own keys hold.
struct MainKeys {
    MainKeys() { CSCKManager::SwitchTable(kMainKeys); }
    ~MainKeys() {
        // The value can also be 2, for no answer, so it is compared with 1.
        if (get_update_cat_value(MenuFact::BrushCreatorActive) == 1) CSCKManager::SwitchTable(kBrushCreatorKeys);
    }
};

// As a menu shows it.
std::string key_of(const std::string& guid) {
    // Must stand before update_menu_sck, which looks up the key while the main table is switched
    // in.
    const MainKeys keys;
    constexpr MenuID kNowhere = 4566;
    const MenuRef menu = NewMenu(kNowhere, PStr(" "));
    update_menu_sck(menu, AppendMenuItemText(menu, PStr(" ")), guid);
    const std::string key = MenuShortcutText(menu, 1);
    DisposeMenu(menu);
    return key;
}

std::string title_of(const std::string& guid) {
    Str255 title;
    get_command_title(guid, title);
    const std::string text = UTF8FromPascal(title), dots = "…";
    return text.ends_with(dots) ? text.substr(0, text.size() - dots.size()) : text;
}

// Empty for a command that no menu shows.
std::string place_in_menus(const std::string& guid) {
    const auto& bars = CSCKManager::GetBarList();
    const auto holder =
        std::ranges::find_if(bars, [&](const auto& bar) { return std::ranges::count(bar->items, guid); });
    if (holder == bars.end()) return {};
    // Looks for the item that opens the holder as a flyout and puts its path in front. The
    // recursion ends at a bar that no item opens.
    for (const auto& bar : bars)
        for (const std::string& item : bar->items)
            if (const ItemData* data = CSCKManager::GetItem(item); data && data->flyoutBarRef == (*holder)->guid)
                return place_in_menus(item).append(kInto) + title_of(guid);
    return title_of(guid);
}

// Of what stands between braces; empty when it names no command. Of several rows with one function the first counts
// that has a key, or a place.
std::string filled_in(std::string_view name) {
    constexpr std::string_view kPlace = "menu ";
    const bool place = name.starts_with(kPlace);
    if (place) name.remove_prefix(kPlace.size());
    // All rows are tried for a key before any is tried for a place, so a key in a later row wins
    // over a place in an earlier one.
    for (const auto& find : {key_of, place_in_menus})
        for (const auto& [command, guid] : guids_of_commands)
            if (command == name && !(place && find == key_of))
                if (const std::string text = find(guid); !text.empty()) return text;
    return {};
}

} // namespace

std::string WithKeysInForce(std::string_view text) {
    std::string filled;
    while (!text.empty()) {
        const size_t opening = text.find('{'), closing = text.find('}', opening);
        if (closing == text.npos) return filled + NameUserKeys(text);
        const std::string inside = filled_in(text.substr(opening + 1, closing - opening - 1));
        // An unknown name keeps its brace: "Press {x} now" gives "Press {" and the search goes on
        // at "x} now". NameUserKeys sees the text around a filled-in name, not the name's
        // replacement.
        filled += NameUserKeys(text.substr(0, inside.empty() ? opening + 1 : opening)) + inside;
        text.remove_prefix((inside.empty() ? opening : closing) + 1);
    }
    return filled;
}

std::string MenusBefore(const std::string& guid) {
    const std::string place = place_in_menus(guid);
    const size_t last = place.rfind(kInto);
    // "Effects > Tone > Invert" is cut after the last separator; a path without one gives an empty
    // text.
    return last == place.npos ? "" : place.substr(0, last + kInto.size());
}
