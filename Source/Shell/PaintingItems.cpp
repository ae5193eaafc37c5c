// What one paints with, at the end of the Tools menu: the colour, a menu for each category of brushes, and one of
// papers.
#include "Platform/Basics/Text.h"
#include "Source/BrushLibrary/BrushSelectors.h"
#include "Source/BrushLibrary/VariantSelection.h"
#include "Source/Colour/ColourPicker.h"
#include "Source/Colour/ColourState.h"
#include "Source/ContentLibraries/LibrarySelectors.h"
#include "Source/Shell/Commands/CommandTable.h"
#include "Source/Shell/Commands/Shortcuts.h"
#include "Source/Shell/MenuBar.h"

namespace {

constexpr MenuID kPaintingItems = 310;
enum PaintingItem { kColour = 1, kBrushes, kPapers };
constexpr MenuID kBrushesMenu = 311;
constexpr MenuID kPapersMenu = 312;
// Category i has the submenu 3000 + i, up to 3199. choose_painting_item subtracts the same base to
// find the category again.
constexpr MenuID kFirstCategoryMenu = 3000;
constexpr int kMostCategories = 200;

// Below the categories, by their numbers: capturing a dab, a new category, back to what shipped, libraries.
constexpr uint32_t kBrushCommands[] = {46, 285, 275, 161, 222};
// Below the papers: capturing and making one, and turning it over.
constexpr uint32_t kPaperCommands[] = {49, 192, 563};

int16_t colour_item = 0; // in the Tools menu

// AppendMenuItemText takes the name literally; AppendMenu would read characters such as ( or / in
// it as instructions.
void append_name(MenuRef menu, const std::string& name, bool checked) {
    CheckMenuItem(menu, AppendMenuItemText(menu, PStr(name)), checked);
}

void clear(MenuRef menu) { DeleteMenuItems(menu, 1, CountMenuItems(menu)); }

// Item n stands for cell n - 1, which choose_painting_item relies on.
void list_papers(MenuRef menu) {
    const CDropDownListControl& papers = library_selector(LibraryKind::Papers);
    clear(menu);
    for (int i = 0; i < papers.GetCellCount(); ++i)
        append_name(menu, papers.GetDisplayName(i), i == papers.GetSelectedIndex());
}

void list_variants_of(MenuRef menu, const std::string& category) {
    const BrushKeys current = CurrentBrushSelection::keys();
    clear(menu);
    // The category is compared as well, since two categories may have variants of the same name
    // and only one is current.
    for (const std::string& variant : get_variants(current.library, category))
        append_name(menu, variant, category == current.category && variant == current.variant);
}

void list_categories(MenuRef menu) {
    const CBrushSelector& categories = *CBrushSelector::getInstance();
    const std::string current = CurrentBrushSelection::getCategoryKey();
    clear(menu);
    // The limit keeps the submenu ids inside their range.
    for (int i = 0; i < std::min(categories.GetCellCount(), kMostCategories); ++i) {
        const auto id = static_cast<MenuID>(kFirstCategoryMenu + i);
        // Submenus from an earlier listing are used again and just refilled. When there are fewer
        // categories now, the spare ones stay, with no item leading to them.
        MenuRef variants = GetMenuHandle(id);
        if (!variants) InsertMenu(variants = NewMenu(id, PStr("")), kInsertHierarchicalMenu);
        list_variants_of(variants, categories.GetKey(i));
        append_name(menu, categories.GetDisplayName(i), categories.GetKey(i) == current);
        SetMenuItemHierarchicalID(menu, static_cast<MenuItemIndex>(i + 1), id);
    }
}

// Comes after the lists, which empty the menu first. The order of `commands` must be the one later
// given to choose_command.
void list_commands(MenuRef menu, std::span<const uint32_t> commands) {
    AppendMenu(menu, PStr("(-"));
    for (const uint32_t number : commands) {
        const std::string command = get_guid(number);
        Str255 title;
        get_command_title(command, title);
        const auto item = static_cast<int16_t>(AppendMenuItemText(menu, title));
        update_command({.updateItem = true, .menuID = GetMenuID(menu), .menuItem = item, .guid = &command});
    }
}

// Runs a command that stands at the end of a menu; false when the item is none.
bool choose_command(MenuID id, int16_t item, std::span<const uint32_t> commands) {
    // Counted from the end, since the list above varies in length. With 10 papers, a line and 3
    // commands, item 12 gives 14 - 12 + 1 = 3 and so the first command, item 14 the last. Item 11,
    // the line, gives 4 and is none.
    const size_t from_end = CountMenuItems(GetMenuHandle(id)) - static_cast<size_t>(item) + 1;
    if (from_end > commands.size()) return false;
    execute_command(get_guid(commands[commands.size() - from_end]), {id, item, true});
    return true;
}

} // namespace

void add_painting_items(MenuRef tools) {
    const MenuRef items = GetMenu(kPaintingItems);
    if (!items) return;
    AppendMenu(tools, PStr("(-"));
    for (MenuItemIndex item = 1; item <= CountMenuItems(items); ++item) {
        // A placeholder, which the copy on the next step overwrites with the item from the
        // resource.
        AppendMenu(tools, PStr("x"));
        const uint16_t last = CountMenuItems(tools);
        CopyMenuItemData(items, item, tools, last);
        if (item == kColour) {
            colour_item = static_cast<int16_t>(last);
            continue;
        }
        const MenuID id = item == kBrushes ? kBrushesMenu : kPapersMenu;
        // Inserted empty; list_brushes_and_papers fills them.
        InsertMenu(NewMenu(id, PStr("")), kInsertHierarchicalMenu);
        SetMenuItemHierarchicalID(tools, last, id);
    }
}

// May be called at any time: each menu is rebuilt from the start, and one that was never added is
// passed over.
void list_brushes_and_papers() {
    if (const MenuRef menu = GetMenuHandle(kBrushesMenu)) {
        list_categories(menu);
        list_commands(menu, kBrushCommands);
    }
    if (const MenuRef menu = GetMenuHandle(kPapersMenu)) {
        list_papers(menu);
        list_commands(menu, kPaperCommands);
    }
}

void choose_painting_item(MenuID id, int16_t item) {
    if (id == GetMenuInfo(kToolsMenu).id) {
        uint32_t colour = fore_rgb_color;
        // Acts only when the picker was accepted. The background colour is handed back unchanged.
        if (item == colour_item && choose_local_color(colour, colour, nullptr, nullptr))
            set_fg_bg_colors(colour, back_rgb_color);
        return;
    }
    if (id == kPapersMenu) {
        // Commands are tried first, because only what is left can be a paper.
        if (choose_command(id, item, kPaperCommands)) return;
        CDropDownListControl& papers = library_selector(LibraryKind::Papers);
        if (papers.SelectByIndex(item - 1)) papers.OnSelectionChanged();
        return;
    }
    if (id == kBrushesMenu) {
        // The result doesn't matter: the other items lead to submenus, whose choices arrive under
        // their own ids.
        choose_command(id, item, kBrushCommands);
        return;
    }
    // What remains is a category's submenu. An empty key means that the list has no such category,
    // and nothing is chosen.
    const std::string category = CBrushSelector::getInstance()->GetKey(id - kFirstCategoryMenu);
    const MenuRef menu = GetMenuHandle(id);
    if (category.empty() || !menu) return;
    Str255 variant;
    // The items were made from the variants' keys, so the text can serve as the key again.
    GetMenuItemText(menu, item, variant);
    goto_brush_by_key(category, std::string(TextOf(variant)));
}
