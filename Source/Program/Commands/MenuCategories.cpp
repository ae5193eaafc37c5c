/*
 * Keeps, for each fact number, a list of the menu items and palette controls that depend on it,
 * and applies fact values to them. Registration by function name fills the lists from facts_about.
 * Facts switch things off but not on again, so complete_menu_update first enables everything and
 * then goes through the facts; a thing with several facts stays enabled only if none of them
 * objects.
 */
#include "Source/Program/Commands/MenuCategories.h"

#include "Platform/Basics/Text.h"
#include "Source/ContentLibraries/CloneSettings.h"
#include "Source/Palettes/PaletteObject.h"
#include "Source/Program/Commands/MenuFacts.h"
#include "Source/Program/Commands/MenuRegistrations.h"
#include "Source/Program/Commands/MenuTable.h"
#include "Source/Program/SharedMenus.h"
#include "Source/Shell/Welcome/WelcomeDialog.h"

#include <array>
#include <vector>

namespace {

// Either a menu item, given by entry and item, or a palette control. Code that finds a control
// uses it and leaves entry alone.
struct Registration {
    menu_table_item* entry;
    int16_t item;
    palette_obj* control;
    FactEffect effect;

    bool belongs_to(const menu_table_item* e, int16_t i, const palette_obj* c) const {
        return entry == e && item == i && control == c;
    }
};
// Indexed by fact number, 0 to kLastMenuCategory. One item stands in several lists when several
// facts concern it.
std::array<std::vector<Registration>, kLastMenuCategory + 1> categories;

void enable(const Registration& r, bool on) {
    if (r.control)
        enable_disable_palette_object(on, r.control, false);
    else if (on)
        EnableMenuItem(r.entry->menu, r.item);
    else
        DisableMenuItem(r.entry->menu, r.item);
}

void apply_text(int16_t category, const Registration& r) {
    Str255 text = {};
    menu_category_text(category, text);
    // An empty text means that the fact has none to give now, and the old label stays.
    if (!text[0]) return;
    if (r.control)
        set_object_label(r.control, text);
    else
        SetMenuItemText(r.entry->menu, r.item, text);
    // This text is set whatever the fact's value, so the item's availability is tested here as
    // well.
    if (category == MenuFact::TracingPaperShown && !can_use_tracing_paper(nullptr)) enable(r, false);
}

void apply(int16_t category, const Registration& r, bool value) {
    // Nothing here enables. An item that needs two facts would otherwise be switched on by the
    // second after the first had switched it off.
    switch (r.effect) {
    case FactEffect::unless:
    case FactEffect::only_if_not:
        if (value) enable(r, false);
        break;
    case FactEffect::needs:
    case FactEffect::only_if:
        if (!value) enable(r, false);
        break;
    case FactEffect::checked_by:
        if (r.entry) CheckMenuItem(r.entry->menu, r.item, value);
        break;
    case FactEffect::text_by:
        apply_text(category, r);
        break;
    case FactEffect::none:
        break;
    }
}

bool runs(const Registration& r, std::string_view name) {
    // Items count from 1 and names from 0, so item 3 is names[2]. The range is tested because item
    // 0 stands for the menu itself.
    if (r.entry)
        return r.item > 0 && static_cast<size_t>(r.item) <= r.entry->names.size() && r.entry->names[r.item - 1] == name;
    Str255 function = {};
    get_object_function(r.control, function);
    return TextOf(function) == name;
}

} // namespace

void update_menu_category(int16_t category, int value) {
    // Value 2 is the answer for a fact that does not apply; it leaves items, marks and texts as
    // they were.
    if (category < 0 || category > kLastMenuCategory || value == 2) return;
    for (const Registration& r : categories[category])
        apply(category, r, value != 0);
}

void complete_menu_update() {
    if (apple_menu && welcome_screen_available()) EnableMenuItem(apple_menu, 1);
    disable_enable_all_tear_off_menus(true);
    disable_enable_all_menu_items(true);
    // Facts without registrations are not computed. The enabling above must come first, since this
    // loop only takes away.
    for (int16_t category = 0; category <= kLastMenuCategory; ++category)
        if (!categories[category].empty()) update_menu_category(category, get_update_cat_value(category));
}

void register_for_menu_category(FactUse use, menu_table_item* entry, int16_t item, palette_obj* control) {
    categories[use.fact].push_back({entry, item, control, use.effect});
}

void register_for_menu_update(menu_table_item* entry, int16_t item, palette_obj* control, std::string_view name) {
    // A name with two facts gets two registrations, one in each list.
    for (const FactUse& use : facts_about(name))
        register_for_menu_category(use, entry, item, control);
}

void unregister_from_menu_update(menu_table_item* entry, int16_t item, palette_obj* control) {
    // All three parts must match, so a menu item is removed with the same control value it was
    // registered with.
    for (auto& list : categories)
        std::erase_if(list, [&](const Registration& r) { return r.belongs_to(entry, item, control); });
}

void unregister_menu_from_update(menu_table_item* entry) {
    for (auto& list : categories)
        std::erase_if(list, [&](const Registration& r) { return r.entry == entry; });
}

void renumber_in_menu_update(menu_table_item* entry, int16_t from, int16_t by) {
    // With from 3 and by 1, items 3 and 4 become 4 and 5, while 1 and 2 stay. When an item goes,
    // unregister it before the later ones move down, or its registration shares a number with the
    // next item.
    for (auto& list : categories)
        for (Registration& r : list)
            if (r.entry == entry && r.item >= from) r.item = static_cast<int16_t>(r.item + by);
}

int16_t primary_menu_category(std::string_view name) {
    const MenuRegistration* found = find_registration(name);
    return found ? found->primary : int16_t{-1};
}

void disable_enable_menu_item_smart(std::string_view name, bool on) {
    const int16_t category = primary_menu_category(name);
    if (category < 0) return;
    // The list also holds items of other functions that follow the same fact, so each is compared
    // by name.
    for (const Registration& r : categories[category])
        if (runs(r, name)) enable(r, on);
}

void disable_enable_menu_items_in_menu(std::string_view name, MenuRef menu, bool on) {
    const menu_table_item* entry = get_menu_table_item(GetMenuID(menu));
    if (!entry) return;
    // There is no break, as a menu may hold the same function more than once.
    for (size_t i = 0; i < entry->names.size(); ++i) {
        if (entry->names[i] != name) continue;
        const auto item = static_cast<MenuItemIndex>(i + 1);
        on ? EnableMenuItem(menu, item) : DisableMenuItem(menu, item);
    }
}

void disable_enable_all_menu_items(bool on) {
    if (apple_menu) {
        EnableMenuItem(apple_menu, 0);
        on ? EnableMenuItem(apple_menu, 3) : DisableMenuItem(apple_menu, 3);
    }
    for_each_named_menu([on](menu_table_item& entry) {
        // Starts at 0, which is the menu as a whole, and ends at the last name: five names give
        // items 0 to 5.
        for (MenuItemIndex item = 0; item <= entry.names.size(); ++item)
            on ? EnableMenuItem(entry.menu, item) : DisableMenuItem(entry.menu, item);
    });
}

void disable_enable_all_tear_off_menus(bool on) {
    for (const auto& list : categories)
        for (const Registration& r : list)
            if (r.control) enable_disable_palette_object(on, r.control, false);
}
