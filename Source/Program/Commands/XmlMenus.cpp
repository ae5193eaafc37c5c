// Builds menus from the bars of the workspace's menu file.
#include "Source/Core/Signature.h"
#include "Source/Program/Commands/Shortcuts.h"

#include "Platform/Basics/Resources.h"
#include "Source/Shell/MenuBar.h"

#include <algorithm>
#include <unordered_map>

namespace {

// fill_menu sends this entry through AppendMenu, which reads signs in the title as instructions,
// so that "-" makes a dividing line; other titles go in as plain text.
const std::string kSeparator = "674CBA2A-9144-466F-A2F0-5569F2C59B02";

constexpr OSType kItemGuid = 'GUID';

// Menus by the GUID of the item that opens them. Entries are replaced but not erased, so a menu
// taken off the menu bar can still be found and put back.
std::unordered_map<std::string, MENU_INFO>& menu_map() {
    static std::unordered_map<std::string, MENU_INFO> map;
    return map;
}

// Menus are also made from resources and found by their ids, so those ids are passed over.
MenuID next_menu_id() {
    // The number keeps rising, so a menu that is built but not yet inserted, which GetMenuHandle
    // does not find, still has its id to itself. With 100 and 101 taken, 102 is returned and the
    // next search starts at 103.
    static MenuID next = 100;
    while (GetMenuHandle(next) || GetResource('MENU', next))
        ++next;
    return next++;
}

const BarData* find_bar(const std::string& guid) {
    const auto& bars = CSCKManager::GetBarList();
    const auto found = std::ranges::find(bars, guid, [](const auto& bar) -> const std::string& { return bar->guid; });
    return found == bars.end() ? nullptr : found->get();
}

using Path = std::vector<const BarData*>; // the bars that are being built, from the outermost

// Declared ahead because it and add_submenu call each other.
void fill_menu(MenuRef menu, const BarData& bar, Path& path);

void add_submenu(MenuRef menu, int16_t item, const ItemData& data, ConstStr255Param title, Path& path) {
    const MenuRef submenu = NewMenu(next_menu_id(), title);
    SetMenuItemHierarchicalID(menu, item, GetMenuID(submenu));
    const BarData* bar = find_bar(data.flyoutBarRef);
    if (!bar) return;
    fill_menu(submenu, *bar, path);
    // The item knows its submenu by id alone, so the submenu has to be in the menu list to open.
    // This happens even when dontInsert holds back the top menu.
    InsertMenu(submenu, kInsertHierarchicalMenu);
    SetMenuInfo(data.guid, {submenu, GetMenuID(submenu)});
}

void fill_menu(MenuRef menu, const BarData& bar, Path& path) {
    // Bars are compared by address. If A opens B and B opens A again, the path is A, B when the
    // inner A comes up, and that innermost menu stays empty instead of recursing for ever.
    if (std::ranges::find(path, &bar) != path.end()) return; // a bar that opens itself
    path.push_back(&bar);
    for (const std::string& guid : bar.items) {
        Str255 title;
        get_command_title(guid, title);
        if (guid == kSeparator) {
            AppendMenu(menu, title);
            continue;
        }
        const int16_t item = AppendMenuItemText(menu, title);
        const ItemData* data = CSCKManager::GetItem(guid);
        // An item that the bar lists but the file does not declare keeps its title, without GUID,
        // shortcut or submenu.
        if (!data) continue;
        SetMenuItemGuid(menu, item, guid);
        update_menu_sck(menu, item, guid);
        if (!data->flyoutBarRef.empty()) add_submenu(menu, item, *data, title, path);
    }
    // Taken off again so that two items side by side may open the same bar.
    path.pop_back();
}

void insert_top_menu(const std::string& guid, bool inMenuBar, bool dontInsert) {
    const ItemData* item = CSCKManager::GetItem(guid);
    const BarData* bar = item && !item->flyoutBarRef.empty() ? find_bar(item->flyoutBarRef) : nullptr;
    if (!bar) return;
    Str255 title;
    get_command_title(guid, title);
    const MenuRef menu = NewMenu(next_menu_id(), title);
    Path path;
    fill_menu(menu, *bar, path);
    // Before id 0 means at the end of the menu bar, so the menus stand in the order of the bar's
    // items. kApplicationItems goes among the submenus instead, and AddMenuBar and RemoveMenuBar
    // pass it over to match.
    if (!dontInsert) InsertMenu(menu, inMenuBar && guid != kApplicationItems ? 0 : kInsertHierarchicalMenu);
    SetMenuInfo(guid, {menu, GetMenuID(menu)});
}

template <typename Do>
void for_each_menu(const std::string& barGUID, const Do& act) {
    const BarData* bar = find_bar(barGUID);
    if (!bar) return;
    for (const std::string& guid : bar->items)
        if (const MENU_INFO info = GetMenuInfo(guid); info.menu) act(guid, info);
}

constexpr struct {
    int16_t palette;
    const char* menu;
} palette_menus[] = {
    {17, "1075781E-C655-4AD5-91E9-8246D3D95707"},  // colour
    {18, "24FD4BBE-5313-4E5C-8621-3A029A3E0F9E"},  // mixer
    {19, "37461087-370E-4F3A-A85A-5A7C1817E571"},  // colour sets
    {22, "B9261C22-1638-45BC-8434-93625B9A5F4E"},  // information
    {28, "D3C5AA6B-2E4D-4473-9D64-4AA62B730721"},  // layers
    {31, "6E19C22D-E964-48BB-9C2E-BF88972910D8"},  // channels
    {35, "A2410DE3-19CB-4A23-87E3-B55F8A8F2C91"},  // papers
    {37, "16D56A56-57A6-499b-A1F4-215FA4A84035"},  // patterns
    {38, "E790D410-C284-4401-97AC-257CC4C62036"},  // gradients
    {53, "1D792B98-CE9F-42A2-BD1D-5D46B770A0C3"},  // weaves
    {176, "D74BFED8-AEB7-4D08-94E9-528EB5EDA088"}, // scripts
    {181, "3F13E110-AD50-447A-A651-6FD8839097F4"}, // nozzles
    {226, "1818BC5D-E436-4E32-B9E6-81806C7B65C3"}, // looks
    {227, "7A8E0901-0387-4690-8D15-C37E7DD502FE"}, // image portfolio
    {228, "17A29C2C-911C-4942-A37E-53A0A9FBCCA9"}, // selection portfolio
    {229, "57C893B8-551D-524B-82CC-1A179EB76B01"}, // recent brushes
};

} // namespace

MENU_INFO GetMenuInfo(const std::string& guid) {
    const auto found = menu_map().find(guid);
    return found == menu_map().end() ? MENU_INFO() : found->second;
}

void SetMenuInfo(const std::string& guid, const MENU_INFO& info) { menu_map()[guid] = info; }

// Null also while no menu has been built for the palette's item. The lookup compares GUIDs letter
// for letter, case included.
MenuRef GetPaletteMenuHandle(int16_t palette) {
    const auto found = std::ranges::find(palette_menus, palette, [](const auto& m) { return m.palette; });
    return found == std::end(palette_menus) ? nullptr : GetMenuInfo(found->menu).menu;
}

void InsertContainer(const std::string& barGUID, bool inMenuBar, bool dontInsert) {
    if (const BarData* bar = find_bar(barGUID))
        for (const std::string& guid : bar->items)
            insert_top_menu(guid, inMenuBar, dontInsert);
}

void AddMenuBar(const std::string& barGUID) {
    for_each_menu(barGUID, [](const std::string& guid, const MENU_INFO& info) {
        if (guid != kApplicationItems) InsertMenu(info.menu, 0);
    });
}

void RemoveMenuBar(const std::string& barGUID) {
    for_each_menu(barGUID, [](const std::string& guid, const MENU_INFO& info) {
        // DeleteMenu takes the menu off the list without disposing of it, so the handle in
        // menu_map still serves AddMenuBar.
        if (guid != kApplicationItems) DeleteMenu(info.id);
    });
}

void UpdateContainer(const std::string& barGUID, bool enable) {
    for_each_menu(barGUID, [enable](const std::string&, const MENU_INFO& info) {
        // Item 0 stands for the menu as a whole.
        enable ? EnableMenuItem(info.menu, 0) : DisableMenuItem(info.menu, 0);
    });
}

const std::string* GetMenuItemGuid(MenuRef menu, int16_t item) {
    const std::string* guid = nullptr;
    return GetMenuItemProperty(menu, item, kUmbraneSignature, kItemGuid, sizeof guid, nullptr, &guid) ? nullptr : guid;
}

void SetMenuItemGuid(MenuRef menu, int16_t item, const std::string& guid) {
    // Menus outlast the manager's items, which another workspace reads anew.
    static std::set<std::string> known;
    if (!CSCKManager::GetItem(guid)) return;
    // A set's strings do not move as it grows, so the address stays valid for the menu, and one
    // GUID in several menus shares one string. The property holds the pointer itself, not the
    // text.
    const std::string* kept = &*known.insert(guid).first;
    SetMenuItemProperty(menu, item, kUmbraneSignature, kItemGuid, sizeof kept, &kept);
}
