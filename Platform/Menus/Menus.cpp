/*
 * Keeps the program's menus as plain data in one process-wide list and answers the calls that
 * make, find, change and search them. addMenu creates a menu; its items come from a 'MENU' record
 * through readMenu or from a packed string through parseItems. InsertMenu then makes it findable
 * by id, in the bar or among the submenus, while the help menu is findable as soon as it is made.
 * Calls on a single item go through itemOf, often by way of withItem, so a number without an item
 * gives an error, an empty answer or no change.
 */
#include "Platform/Menus/Menus.h"

#include "Platform/Basics/Endian.h"
#include "Platform/Basics/Resources.h"
#include "Platform/Basics/Text.h"
#include "Platform/Host/KeyTable.h"
#include "Platform/Menus/MenuItems.h"
#include "Platform/Text/Fonts.h"

#include <algorithm>
#include <cstring>
#include <map>
#include <memory>
#include <set>
#include <utility>

namespace {

constexpr MenuID kHelpMenuID = -16490;

// `all` owns the menus; the other members only borrow pointers from it. A menu that leaves `all`
// must leave the others too, or they keep a dangling pointer.
struct MenuList {
    std::vector<std::unique_ptr<Menu>> all;
    // The file is part of the key because two open resource files may each have a 'MENU' with the
    // same id, and those are different menus.
    std::map<std::pair<int16_t, MenuID>, MenuRef> loaded; // by resource file
    std::vector<MenuRef> bar;
    std::vector<MenuRef> hierarchical;
    MenuRef help = nullptr;
};

MenuList& list() {
    // Built on the first call, so code that runs during static initialization can already make
    // menus.
    static MenuList menus;
    return menus;
}

MenuText romanText(std::string_view roman) { return {std::string(roman), UTF8FromMacRoman(roman)}; }
// Braces evaluate from left to right, so the conversion reads the text before it is moved away.
// Swapping the two members would convert an emptied string.
MenuText utf8Text(std::string text) { return {MacRomanFromUTF8(text), std::move(text)}; }

void setText(MenuItem& item, MenuText text) {
    item.text = std::move(text);
    // Here only a text of exactly "-" is a line. parseItems and readMenu widen this afterwards to
    // any text that starts with "-", so they must set isLine after this call.
    item.isLine = item.text.utf8 == "-";
}

MenuRef addMenu(MenuID id, MenuText title) {
    auto menu = std::make_unique<Menu>();
    menu->id = id;
    menu->title = std::move(title);
    // The pointer stays good while the vector grows, since the vector moves the unique_ptrs and
    // not the menus. The new menu is in neither bar nor submenu list yet, so GetMenuHandle doesn't
    // find it.
    return list().all.emplace_back(std::move(menu)).get();
}

uint8_t styleOfLetter(char letter) {
    switch (letter) {
    case 'B':
        return bold;
    case 'I':
        return italic;
    case 'U':
        return underline;
    default:
        return normal;
    }
}

// Splits at the separators first and then reads the metacharacters of each part. "New/N;(-;Open"
// gives "New" with key N, a disabled line, and "Open". An empty string still gives one blank item,
// and so does a separator at the very end.
std::vector<MenuItem> parseItems(std::string_view text) {
    std::vector<MenuItem> items;
    while (true) {
        const size_t end = text.find_first_of(";\r\n");
        const std::string_view part = text.substr(0, end);
        MenuItem item;
        std::string plain;
        for (size_t i = 0; i < part.size(); ++i) {
            const char letter = part[i];
            // A metacharacter that needs a letter after it counts as ordinary text when it is the
            // last of its part.
            const bool more = i + 1 < part.size();
            if (letter == '(') {
                // Works at any place in the part, not just at its start, and the bracket is left
                // out of the text.
                item.enabled = false;
            } else if (letter == '/' && more) {
                // The character is taken as it stands, so "/(" makes the bracket the key and
                // doesn't disable the item. A semicolon can't be a key, as the text was split
                // there before.
                item.commandKey = static_cast<uint8_t>(part[++i]);
            } else if (letter == '!' && more) {
                item.mark = static_cast<uint8_t>(part[++i]);
            } else if (letter == '<' && more) {
                item.style |= styleOfLetter(part[++i]);
            } else if (letter == '^' && more) {
                item.icon = static_cast<int16_t>(part[++i] - '0');
            } else {
                plain += letter;
            }
        }
        setText(item, romanText(plain));
        item.isLine = plain.starts_with('-');
        items.push_back(std::move(item));
        // Without another separator `end` is npos and substr took the whole rest, so this was the
        // last item.
        if (end == text.npos) return items;
        text.remove_prefix(end + 1);
    }
}

// A cut or damaged record gives the items up to the damage.
MenuRef readMenu(MenuID id, std::span<const uint8_t> data) {
    BigReader record(data);
    // The id comes from the caller, so nothing in these first bytes is needed.
    record.Skip(10);
    // Bit 0 is the state of the menu itself, bits 1 to 31 those of the items with these numbers.
    const uint32_t enabled = record.UInt();
    const std::string_view title = record.Pascal();
    // Checked before addMenu, so a record with a damaged head leaves no half-made menu in the
    // list.
    if (!record.Good()) return nullptr;
    MenuRef menu = addMenu(id, romanText(title));
    menu->enabled = enabled & 1;
    while (true) {
        const std::string_view words = record.Pascal();
        MenuItem item;
        item.icon = record.Byte();
        item.commandKey = record.Byte();
        item.mark = record.Byte();
        item.style = record.Byte();
        // An empty text ends the record. The check comes after the four bytes are read, so an item
        // that is cut off within them is dropped whole instead of being added with wrong values.
        if (!record.Good() || words.empty()) return menu;
        setText(item, romanText(words));
        item.isLine = words.starts_with('-');
        // A submenu item keeps the submenu's id in its mark byte. It moves to `submenu` and the
        // mark becomes 0, so that the id isn't taken for a mark.
        if (item.commandKey == kHierarchicalMenuCommand) item.submenu = std::exchange(item.mark, int16_t{0});
        const size_t number = menu->items.size() + 1;
        // With flags 0xFFFFFFFB bit 2 is clear, so item 2 is disabled. Items after 31 have no bit
        // and start enabled; the test for them must come first, because shifting 32 bits by 32 or
        // more is undefined. Lines are disabled whatever their bit says.
        item.enabled = !item.isLine && (number > 31 || (enabled >> number & 1));
        menu->items.push_back(std::move(item));
    }
}

MenuItem* itemOf(MenuRef menu, int item) { return menu ? menu->item(item) : nullptr; }

// Calls with an item that isn't there answer this.
template <class Change>
OSStatus withItem(MenuRef menu, int item, Change change) {
    // `change` runs only for an item that exists. Callers that return nothing drop the status, so
    // for them a wrong number has no effect.
    MenuItem* found = itemOf(menu, item);
    if (!found) return menuItemNotFoundErr;
    change(*found);
    return noErr;
}

} // namespace

// --- Menus

MenuRef NewMenu(MenuID id, ConstStr255Param title) { return addMenu(id, romanText(TextOf(title))); }

// The attributes are ignored. The menu starts with an empty title and no items.
OSStatus CreateNewMenu(MenuID id, uint32_t, MenuRef* menu) {
    if (!menu) return paramErr;
    *menu = addMenu(id, {});
    return noErr;
}

MenuRef GetMenu(MenuID id) {
    // A menu in the list wins over the resource, even if it was made by NewMenu and has nothing to
    // do with a 'MENU' of that id.
    if (MenuRef menu = GetMenuHandle(id)) return menu;
    Handle resource = GetResource('MENU', id);
    if (!resource) return nullptr;
    // The key uses the file where the resource was found, so the same id can give another menu
    // once a different file supplies it.
    const std::pair key(HomeResFile(resource), id);
    if (const auto found = list().loaded.find(key); found != list().loaded.end()) return found->second;
    MenuRef menu = readMenu(id, HandleBytes(resource));
    // A failed read isn't remembered, so the next call tries the record again.
    if (menu) list().loaded[key] = menu;
    return menu;
}

std::vector<MenuRef> MenusOfBar() {
    // A copy, so adding the help menu at the end doesn't change the bar itself.
    std::vector<MenuRef> menus = list().bar;
    if (MenuRef help = list().help) menus.push_back(help);
    return menus;
}

MenuRef GetMenuHandle(MenuID id) {
    const auto hasId = [&](MenuRef menu) { return menu->id == id; };
    // The bar comes first, then help, then the submenus. When two menus share an id, the first in
    // this order is found.
    for (const std::vector<MenuRef>& menus : {MenusOfBar(), list().hierarchical}) {
        if (const auto found = std::ranges::find_if(menus, hasId); found != menus.end()) return *found;
    }
    return nullptr;
}

bool IsValidMenu(MenuRef menu) {
    // Compares addresses without following `menu`, so it can be asked about a menu that was
    // already disposed of. Null answers false.
    return std::ranges::any_of(list().all, [&](const auto& one) { return one.get() == menu; });
}

// Takes the borrowed pointers out before `all` frees the menu. Items that named it as their
// submenu hold just its id, so SubmenuOf looks that id up afresh and doesn't reach the freed menu.
// A later GetMenu reads the resource again.
void DisposeMenu(MenuRef menu) {
    if (!menu) return;
    std::erase(list().bar, menu);
    std::erase(list().hierarchical, menu);
    std::erase_if(list().loaded, [&](const auto& entry) { return entry.second == menu; });
    if (list().help == menu) list().help = nullptr;
    std::erase_if(list().all, [&](const auto& one) { return one.get() == menu; });
}

void InsertMenu(MenuRef menu, MenuID beforeId) {
    if (!menu || menu == list().help) return;
    // Removing it first makes a second insertion a move, so a menu stands in one list and once. It
    // must also come before the search below, since erasing invalidates iterators.
    std::erase(list().bar, menu);
    std::erase(list().hierarchical, menu);
    if (beforeId == kInsertHierarchicalMenu) {
        list().hierarchical.push_back(menu);
        return;
    }
    const auto before = std::ranges::find_if(list().bar, [&](MenuRef one) { return one->id == beforeId; });
    // With a bar of 1, 2, 3, inserting menu 3 before 2 gives 1, 3, 2. An id that isn't in the bar
    // leaves `before` at the end, so the menu goes last. Zero is tested by itself so that it can't
    // match a menu whose id is 0.
    list().bar.insert(beforeId == 0 ? list().bar.end() : before, menu);
}

void DeleteMenu(MenuID id) {
    // An unknown id gives null, which neither list holds, so nothing happens. The help menu is
    // found but stands in neither list, so it stays in the bar.
    MenuRef menu = GetMenuHandle(id);
    std::erase(list().bar, menu);
    std::erase(list().hierarchical, menu);
}

MenuID GetMenuID(MenuRef menu) { return menu ? menu->id : 0; }

StringPtr GetMenuTitle(MenuRef menu, Str255 title) {
    SetPascal(title, menu ? std::string_view(menu->title.roman) : std::string_view());
    return title;
}

// --- Items

uint16_t CountMenuItems(MenuRef menu) { return menu ? static_cast<uint16_t>(menu->items.size()) : 0; }

// The large number is cut down to the item count by InsertMenuItem, which puts the new items last.
void AppendMenu(MenuRef menu, ConstStr255Param text) { InsertMenuItem(menu, text, INT16_MAX); }

void InsertMenuItem(MenuRef menu, ConstStr255Param text, int16_t afterItem) {
    if (!menu) return;
    std::vector<MenuItem> items = parseItems(TextOf(text));
    // The inner limit comes first because a negative number would turn into a huge size_t; it now
    // means the front. In a menu of three items, 1 makes the first new item number 2, and 9 acts
    // like 3.
    const size_t at = std::min<size_t>(std::max<int16_t>(afterItem, 0), menu->items.size());
    menu->items.insert(menu->items.begin() + at, std::make_move_iterator(items.begin()),
                       std::make_move_iterator(items.end()));
}

int16_t AppendMenuItemText(MenuRef menu, ConstStr255Param text) {
    // The blank is a placeholder that parses into exactly one item. The real text then goes in
    // through SetMenuItemText, which reads no metacharacters, so "A/B;C" stays one item with that
    // text. A null menu answers 0.
    AppendMenu(menu, PStr(" "));
    const auto item = static_cast<int16_t>(CountMenuItems(menu));
    SetMenuItemText(menu, item, text);
    return item;
}

void DeleteMenuItem(MenuRef menu, int16_t item) {
    // The items behind it move up, so their numbers drop by one.
    if (itemOf(menu, item)) menu->items.erase(menu->items.begin() + item - 1);
}

OSStatus DeleteMenuItems(MenuRef menu, MenuItemIndex first, uint32_t count) {
    if (!itemOf(menu, first)) return menuItemNotFoundErr;
    const auto begin = menu->items.begin() + first - 1;
    // The count is limited to what is left: in a menu of five, first 4 and count 10 removes items
    // 4 and 5.
    menu->items.erase(begin, begin + std::min<size_t>(count, menu->items.end() - begin));
    return noErr;
}

OSStatus CopyMenuItemData(MenuRef from, MenuItemIndex fromItem, MenuRef to, MenuItemIndex toItem) {
    const MenuItem* source = itemOf(from, fromItem);
    if (!source) return menuItemNotFoundErr;
    // The source stays valid during the assignment because no item is added or removed, even when
    // both are in one menu. The submenu is copied as an id, so both items open the same menu.
    return withItem(to, toItem, [&](MenuItem& item) { item = MenuItem(*source); });
}

void GetMenuItemText(MenuRef menu, int16_t item, Str255 text) {
    const MenuItem* found = itemOf(menu, item);
    SetPascal(text, found ? std::string_view(found->text.roman) : std::string_view());
}

void SetMenuItemText(MenuRef menu, int16_t item, ConstStr255Param text) {
    // Changes the text and whether the item is a line; key, mark and style stay.
    withItem(menu, item, [&](MenuItem& found) { setText(found, romanText(TextOf(text))); });
}

OSStatus SetMenuItemTextWithCFString(MenuRef menu, MenuItemIndex item, CFStringRef text) {
    return withItem(menu, item, [&](MenuItem& found) { setText(found, utf8Text(UTF8FromCFString(text))); });
}

void SetMenuItemFace(MenuRef menu, MenuItemIndex item, uint32_t face) {
    withItem(menu, item, [face](MenuItem& found) { found.face = face; });
}

void EnableMenuItem(MenuRef menu, MenuItemIndex item) {
    // The menu's state is separate from its items' states, so after disabling and enabling the
    // whole menu each item is as it was.
    if (menu && item == 0) menu->enabled = true;
    withItem(menu, item, [](MenuItem& found) { found.enabled = true; });
}

void DisableMenuItem(MenuRef menu, MenuItemIndex item) {
    if (menu && item == 0) menu->enabled = false;
    withItem(menu, item, [](MenuItem& found) { found.enabled = false; });
}

bool IsMenuItemEnabled(MenuRef menu, MenuItemIndex item) {
    // Three cases in one: a null menu is false, a disabled menu is false for every item, and item
    // 0 answers the state of the menu itself.
    if (!menu || !menu->enabled || item == 0) return menu && menu->enabled;
    const MenuItem* found = itemOf(menu, item);
    return found && found->enabled;
}

void CheckMenuItem(MenuRef menu, int16_t item, bool checked) {
    // Unchecking clears whatever mark was there, a diamond as well.
    withItem(menu, item, [&](MenuItem& found) { found.mark = checked ? kCheckMark : 0; });
}

// --- Marks, submenus, icons

void GetItemMark(MenuRef menu, int16_t item, int16_t* mark) {
    const MenuItem* found = itemOf(menu, item);
    *mark = !found ? 0 : found->commandKey == kHierarchicalMenuCommand ? found->submenu : found->mark;
}

OSStatus GetMenuItemHierarchicalID(MenuRef menu, MenuItemIndex item, MenuID* submenu) {
    // When the item isn't there, `submenu` keeps its old value, so callers must look at the
    // status.
    return withItem(menu, item, [&](MenuItem& found) { *submenu = found.submenu; });
}

OSStatus SetMenuItemHierarchicalID(MenuRef menu, MenuItemIndex item, MenuID submenu) {
    // The command character isn't touched. SubmenuOf goes by the id alone, so the submenu works
    // without kHierarchicalMenuCommand.
    return withItem(menu, item, [&](MenuItem& found) { found.submenu = submenu; });
}

// The id is looked up at each call, so the submenu must have been inserted, in the bar or with
// kInsertHierarchicalMenu, by the time it is needed.
MenuRef SubmenuOf(const MenuItem& item) { return item.submenu != 0 ? GetMenuHandle(item.submenu) : nullptr; }

// --- Shortcuts

void GetItemCmd(MenuRef menu, int16_t item, int16_t* character) {
    const MenuItem* found = itemOf(menu, item);
    *character = found ? found->commandKey : 0;
}

void SetItemCmd(MenuRef menu, int16_t item, int16_t character) {
    withItem(menu, item, [&](MenuItem& found) {
        // A program may set the submenu's id as a mark before it sets the command character; the
        // mark then becomes the id. The low byte is kept, so a mark of -56 gives id 200. A mark of
        // 0 leaves an id from SetMenuItemHierarchicalID alone, and repeating the call changes
        // nothing.
        if (character == kHierarchicalMenuCommand && found.commandKey != kHierarchicalMenuCommand && found.mark != 0) {
            found.submenu = std::exchange(found.mark, int16_t{0}) & 0xFF;
        }
        found.commandKey = character;
    });
}

OSStatus SetMenuItemModifiers(MenuRef menu, MenuItemIndex item, uint8_t modifiers) {
    return withItem(menu, item, [&](MenuItem& found) { found.keyModifiers = modifiers; });
}

OSStatus SetMenuItemKeyGlyph(MenuRef menu, MenuItemIndex item, int16_t glyph) {
    return withItem(menu, item, [&](MenuItem& found) { found.keyGlyph = glyph; });
}

std::string MenuShortcutText(MenuRef menu, MenuItemIndex item) {
    static const std::map<int16_t, const char*> glyphs = {
        {0x02, "Tab"},    {0x03, "Tab"},    {0x04, "Enter"},     {0x09, "Space"}, {0x0A, "Delete"},    {0x0B, "Return"},
        {0x0C, "Return"}, {0x0D, "Return"}, {0x17, "Backspace"}, {0x18, "Home"},  {0x1A, "End"},       {0x1B, "Esc"},
        {0x61, "Space"},  {0x1C, "Clear"},  {0x62, "Page Up"},   {0x64, "Left"},  {0x65, "Right"},     {0x66, "Home"},
        {0x67, "Insert"}, {0x68, "Up"},     {0x69, "End"},       {0x6A, "Down"},  {0x6B, "Page Down"}, {0x6F, "F1"},
        {0x70, "F2"},     {0x71, "F3"},     {0x72, "F4"},        {0x73, "F5"},    {0x74, "F6"},        {0x75, "F7"},
        {0x76, "F8"},     {0x77, "F9"},     {0x78, "F10"},       {0x79, "F11"},   {0x7A, "F12"},       {0x87, "F13"},
        {0x88, "F14"},    {0x89, "F15"},
    };
    const MenuItem* found = itemOf(menu, item);
    if (!found || found->commandKey == kHierarchicalMenuCommand) return {};
    std::string key;
    // A known glyph wins over the command character; glyph 0 or one outside the table falls back
    // to the character.
    if (const auto glyph = glyphs.find(found->keyGlyph); found->keyGlyph != 0 && glyph != glyphs.end()) {
        key = glyph->second;
    } else if (found->commandKey > ' ') {
        const char character = static_cast<char>(found->commandKey);
        // Goes by way of Unicode so that letters beyond ASCII get their capitals too.
        std::u32string letter = UTF32FromUTF8(UTF8FromMacRoman({&character, 1}));
        for (const char32_t one : letter)
            AppendUTF8(key, ToUpper(one));
    }
    if (key.empty()) return {};
    std::string text;
    // This bit works the other way round: modifiers 0 give "Ctrl+", while 9, which is no command
    // plus shift, gives just "Shift+".
    if (!(found->keyModifiers & kMenuNoCommandModifier)) text += "Ctrl+";
    if (found->keyModifiers & kMenuControlModifier) text += "Super+";
    if (found->keyModifiers & kMenuOptionModifier) text += "Alt+";
    if (found->keyModifiers & kMenuShiftModifier) text += "Shift+";
    // Only the modifiers pass through NameUserKeys, so the key's own name is not changed by it.
    return NameUserKeys(text) + key;
}

// --- Commands and properties

OSStatus GetMenuItemCommandID(MenuRef menu, MenuItemIndex item, MenuCommand* command) {
    return withItem(menu, item, [&](MenuItem& found) { *command = found.command; });
}

OSStatus SetMenuItemProperty(MenuRef menu, MenuItemIndex item, OSType creator, OSType tag, uint32_t size,
                             const void* data) {
    if (!data && size > 0) return paramErr;
    return withItem(menu, item, [&](MenuItem& found) {
        // Removes an older value first, so a creator and tag name at most one property. Its error
        // is ignored, as a property that wasn't there yet is the normal case.
        RemoveMenuItemProperty(menu, item, creator, tag);
        const uint8_t* bytes = static_cast<const uint8_t*>(data);
        found.properties.push_back({creator, tag, {bytes, bytes + size}});
    });
}

OSStatus GetMenuItemProperty(MenuRef menu, MenuItemIndex item, OSType creator, OSType tag, uint32_t size,
                             uint32_t* actualSize, void* data) {
    const MenuItem* found = itemOf(menu, item);
    if (!found) return menuItemNotFoundErr;
    const auto named = [&](const MenuItemProperty& one) { return one.creator == creator && one.tag == tag; };
    const auto property = std::ranges::find_if(found->properties, named);
    if (property == found->properties.end()) return menuPropertyNotFoundErr;
    // Gives the full size even if less is copied: for 8 stored bytes and a size of 4, four are
    // copied and this is 8. Passing null data asks for the size alone.
    if (actualSize) *actualSize = static_cast<uint32_t>(property->data.size());
    if (data) std::memcpy(data, property->data.data(), std::min<size_t>(size, property->data.size()));
    return noErr;
}

OSStatus RemoveMenuItemProperty(MenuRef menu, MenuItemIndex item, OSType creator, OSType tag) {
    const auto named = [&](const MenuItemProperty& one) { return one.creator == creator && one.tag == tag; };
    size_t removed = 0;
    const OSStatus status =
        withItem(menu, item, [&](MenuItem& found) { removed = std::erase_if(found.properties, named); });
    // A missing item is reported before a missing property.
    return status != noErr ? status : removed > 0 ? noErr : menuPropertyNotFoundErr;
}

OSStatus HMGetHelpMenu(MenuRef* menu, MenuItemIndex* firstItem) {
    if (!list().help) list().help = addMenu(kHelpMenuID, utf8Text("Help"));
    if (menu) *menu = list().help;
    // Counts the items at the time of the call: 1 for the new menu, 3 after two were added. A
    // program should keep the answer from before it added its own.
    if (firstItem) *firstItem = static_cast<MenuItemIndex>(CountMenuItems(list().help) + 1);
    return noErr;
}

// Walks the path one title at a time, first among the bar's menus, then among items, going down
// through submenus. Titles are compared exactly and in UTF-8. As every slash divides, a title that
// contains one can't be reached.
int32_t FindMenuChoice(std::string_view titlePath) {
    std::vector<MenuRef> menus = MenusOfBar();
    MenuRef menu = nullptr;
    while (!titlePath.empty()) {
        const size_t end = std::min(titlePath.find('/'), titlePath.size());
        const std::string_view title = titlePath.substr(0, end);
        // The last title has no slash behind it, so the length is limited to what remains.
        titlePath.remove_prefix(std::min(end + 1, titlePath.size()));
        if (!menu) {
            const auto found = std::ranges::find_if(menus, [&](MenuRef one) { return one->title.utf8 == title; });
            if (found == menus.end() || !(*found)->enabled) return 0;
            menu = *found;
            continue;
        }
        const auto named = [&](const MenuItem& one) { return one.text.utf8 == title && one.selectable(); };
        const auto found = std::ranges::find_if(menu->items, named);
        if (found == menu->items.end()) return 0;
        if (titlePath.empty()) {
            // Item 2 of menu 129 gives 0x00810002. The id is that of the menu which holds the
            // item, so for a nested item it is the submenu's.
            return static_cast<int32_t>(menu->id) * 0x10000 + static_cast<int32_t>(found - menu->items.begin() + 1);
        }
        menu = SubmenuOf(*found);
        // Needed because a null `menu` would make the next round search the bar again.
        if (!menu) return 0;
    }
    // Reached by an empty path or one that names just a menu.
    return 0;
}
