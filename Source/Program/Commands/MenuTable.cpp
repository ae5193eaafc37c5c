/*
 * Keeps an entry for each menu whose items run named functions, and turns a chosen item into a
 * call of the function dispatcher. Entering a menu splits the names from the item texts, registers
 * the items with the update categories and shows their shortcuts. Names and registrations both go
 * by item number, so inserting or removing an item has to change them together; the menu itself is
 * left to the caller.
 */
#include "Source/Program/Commands/MenuTable.h"

#include "Platform/Basics/Text.h"
#include "Source/Palettes/ControlNames.h"
#include "Source/PluginHost/PluginLayers.h"
#include "Source/Program/Commands/CommandTable.h"
#include "Source/Program/Commands/FunctionDispatcher.h"
#include "Source/Program/Commands/FunctionKeys.h"
#include "Source/Program/Commands/MenuCategories.h"
#include "Source/Program/Commands/Shortcuts.h"

#include <algorithm>
#include <list>

namespace {

std::list<menu_table_item> table; // registrations keep pointers to the entries

// An entry that already has this menu ID goes first, so an ID occurs only once. The names start
// out empty, one for each item, because set_menu_item_rec_info refuses numbers beyond them.
menu_table_item& new_entry(MenuRef menu) {
    remove_menu_from_menu_table(GetMenuID(menu));
    return table.emplace_back(GetMenuID(menu), menu, std::vector<std::string>(CountMenuItems(menu)));
}

// The keys of the command that the function stands for. Without any, the key of the menu resource stays; there a small
// letter asks for the shift key.
void show_key(MenuRef menu, int16_t item, const std::string& name) {
    const int16_t number = NameToCommand(name);
    const std::string guid = number < 0 ? std::string() : get_guid(number);
    // GetSCKey gives 0 for a command without a key and also while no table is current; in both
    // cases the key of the menu resource decides.
    if (!guid.empty() && CSCKManager::GetSCKey(guid)) {
        update_menu_sck(menu, item, guid);
        return;
    }
    int16_t key = 0;
    GetItemCmd(menu, item, &key);
    if (key < 'a' || key > 'z') return;
    // A resource key of 's' is shown as 'S' with the shift modifier.
    SetItemCmd(menu, item, key - 'a' + 'A');
    SetMenuItemModifiers(menu, item, kMenuShiftModifier);
}

} // namespace

void init_menu_table() {
    while (!table.empty())
        remove_menu_from_menu_table(table.back().id);
}

menu_table_item* get_menu_table_item(MenuID id) {
    const auto found = std::ranges::find(table, id, &menu_table_item::id);
    return found == table.end() ? nullptr : &*found;
}

void for_each_named_menu(const std::function<void(menu_table_item&)>& act) {
    for (menu_table_item& entry : table)
        act(entry);
}

void remove_menu_from_menu_table(MenuID id) {
    menu_table_item* entry = get_menu_table_item(id);
    if (!entry) return;
    // The registrations point to the entry, so they have to go before it is destroyed.
    unregister_menu_from_update(entry);
    table.remove_if([entry](const menu_table_item& other) { return &other == entry; });
}

bool parse_a_menu_item(std::string& text, std::string& name) {
    const size_t bar = text.find('|');
    // A bar at the very end counts as none, and both strings stay as they were. Only the first bar
    // divides: "A|B|C" leaves the text "A" and the name "B|C".
    if (bar == text.npos || bar + 1 == text.size()) return false;
    name = text.substr(bar + 1);
    text.resize(bar);
    return true;
}

void parse_a_menu(MenuRef menu) {
    if (!menu) return;
    const menu_table_item& entry = new_entry(menu);
    for (int16_t item = 1; item <= static_cast<int16_t>(entry.names.size()); ++item) {
        Str255 title;
        GetMenuItemText(menu, item, title);
        std::string text(TextOf(title));
        // Without a bar the shown text is also the name. With one, the name is taken out of the
        // menu's text, so parsing the same menu again would find only what is shown.
        std::string name = text;
        if (parse_a_menu_item(text, name)) SetMenuItemText(menu, item, PStr(text));
        set_menu_item_rec_info(entry.id, item, name);
        show_key(menu, item, name);
    }
}

// The whole item text serves as the name here, and the facts are registered directly instead of
// through that name.
void set_menu_items_rec_info_pfloater(MenuRef menu) {
    menu_table_item& entry = new_entry(menu);
    for (int16_t item = 1; item <= static_cast<int16_t>(entry.names.size()); ++item) {
        EnableMenuItem(menu, item);
        Str255 title;
        GetMenuItemText(menu, item, title);
        entry.names[item - 1] = TextOf(title);
        const auto follow = [&](std::initializer_list<FactUse> facts) {
            for (const FactUse& use : facts)
                register_for_menu_category(use, &entry, item, nullptr);
        };
        // Items count from 1 but the kinds asked about from 0, so item 1 asks about 0.
        if (pfloater_needs_selection(static_cast<int16_t>(item - 1)))
            follow({needs(MenuFact::LayerUnlocked), needs(MenuFact::SelectionOrLayer),
                    unless(MenuFact::SeveralLayersSelected)});
        follow({needs(MenuFact::DocumentOpen), unless(MenuFact::Never), unless(MenuFact::GroupSelected)});
    }
}

void set_menu_item_rec_info(MenuID id, int16_t item, const std::string& name) {
    menu_table_item* entry = get_menu_table_item(id);
    if (!entry || item < 1 || static_cast<size_t>(item) > entry->names.size()) return;
    entry->names[item - 1] = name;
    register_for_menu_update(entry, item, nullptr, name);
}

void insert_menu_item_rec(MenuID id, int16_t position, const std::string& name) {
    menu_table_item* entry = get_menu_table_item(id);
    // One past the last item is allowed and appends.
    if (!entry || position < 1 || static_cast<size_t>(position) > entry->names.size() + 1) return;
    // The later items move before the new one is registered, or its registration would move too.
    // Inserting at 3 turns 3 and 4 into 4 and 5, and then 3 is free.
    renumber_in_menu_update(entry, position, 1);
    entry->names.insert(entry->names.begin() + position - 1, name);
    register_for_menu_update(entry, position, nullptr, name);
}

void remove_menu_item_rec(MenuID id, int16_t item) {
    menu_table_item* entry = get_menu_table_item(id);
    if (!entry || item < 1 || static_cast<size_t>(item) > entry->names.size()) return;
    // Unregistering comes first: once item 3 has been renumbered to 2, its registrations could not
    // be told from those of the removed item 2.
    unregister_from_menu_update(entry, item, nullptr);
    renumber_in_menu_update(entry, static_cast<int16_t>(item + 1), -1);
    entry->names.erase(entry->names.begin() + item - 1);
}

void execute_menu_command(menu_table_item& entry, int16_t item, int16_t modifiers, palette_obj* control) {
    if (item < 1 || static_cast<size_t>(item) > entry.names.size()) return;
    if (customizing_keys || tearing_off_menu) {
        set_new_fkey_mitem(entry.id, item);
        return;
    }
    const PStr name(entry.names[item - 1]); // the function may rebuild the menu
    // The menu ID goes above the low 16 bits and the item into them: menu 129, item 3 gives
    // 8454147.
    function_dispatcher(name, control, entry.id * 65536 + item, modifiers);
}
