// Menus are a plain data model that works without ever being shown: the program keeps state in marks, texts and
// enabled items. Drawing and tracking are a view on it.
//
// Items count from 1; item 0 means the menu itself (its title in the bar).
#pragma once

#include "Platform/Basics/CoreFoundation.h"
#include "Platform/Windows/Windows.h"

#include <string>
#include <string_view>

struct Menu;
using MenuRef = Menu*;

using MenuID = int16_t;
using MenuItemIndex = uint16_t;
using MenuCommand = uint32_t;

// Making and finding menus

MenuRef NewMenu(MenuID id, ConstStr255Param title);
OSStatus CreateNewMenu(MenuID id, uint32_t attributes, MenuRef* menu);
// From the 'MENU' resource. A second call gives the same menu; null when there is no such resource.
MenuRef GetMenu(MenuID id);
// A menu that stands in the menu list, or null.
MenuRef GetMenuHandle(MenuID id);
void DisposeMenu(MenuRef menu);
bool IsValidMenu(MenuRef menu);

inline constexpr MenuID kInsertHierarchicalMenu = -1;
// Before the menu with that id in the bar; 0 puts it last, kInsertHierarchicalMenu keeps it out of the bar but makes
// it known as a submenu and pop-up.
void InsertMenu(MenuRef menu, MenuID beforeId);
// Takes the menu out of the list; the menu itself stays.
void DeleteMenu(MenuID id);

MenuID GetMenuID(MenuRef menu);
StringPtr GetMenuTitle(MenuRef menu, Str255 title);

// Items

uint16_t CountMenuItems(MenuRef menu);
// These two read metacharacters: ; or return between items, "(" disabled, "-" a line, "/K" key, "!m" mark, "<B" style,
// "^n" icon. Names that the user gave go in with the third, which answers the number of the item.
void AppendMenu(MenuRef menu, ConstStr255Param text);
void InsertMenuItem(MenuRef menu, ConstStr255Param text, int16_t afterItem);
int16_t AppendMenuItemText(MenuRef menu, ConstStr255Param text);

void DeleteMenuItem(MenuRef menu, int16_t item);
OSStatus DeleteMenuItems(MenuRef menu, MenuItemIndex first, uint32_t count);
// Everything of an item: text, key, mark, state, submenu, properties. It replaces the item at `toItem`.
OSStatus CopyMenuItemData(MenuRef from, MenuItemIndex fromItem, MenuRef to, MenuItemIndex toItem);

void GetMenuItemText(MenuRef menu, int16_t item, Str255 text);
void SetMenuItemText(MenuRef menu, int16_t item, ConstStr255Param text);
OSStatus SetMenuItemTextWithCFString(MenuRef menu, MenuItemIndex item, CFStringRef text);

// Draws the item in the letters of one face, as far as that has them.
void SetMenuItemFace(MenuRef menu, MenuItemIndex item, uint32_t face);

void EnableMenuItem(MenuRef menu, MenuItemIndex item);
void DisableMenuItem(MenuRef menu, MenuItemIndex item);
// False as well when the whole menu is disabled.
bool IsMenuItemEnabled(MenuRef menu, MenuItemIndex item);
void CheckMenuItem(MenuRef menu, int16_t item, bool checked);

inline constexpr int16_t kCheckMark = 18;
inline constexpr int16_t kDiamondMark = 19;
inline constexpr int16_t kHierarchicalMenuCommand = 0x1B;
// The mark left of the text. For an item whose command character is kHierarchicalMenuCommand it is the low byte of the
// submenu's id; ids above 255 need SetMenuItemHierarchicalID.
void GetItemMark(MenuRef menu, int16_t item, int16_t* mark);
OSStatus GetMenuItemHierarchicalID(MenuRef menu, MenuItemIndex item, MenuID* submenu);
OSStatus SetMenuItemHierarchicalID(MenuRef menu, MenuItemIndex item, MenuID submenu);

// Shortcuts are only shown here; the program finds the command of a key itself.
void GetItemCmd(MenuRef menu, int16_t item, int16_t* character);
void SetItemCmd(MenuRef menu, int16_t item, int16_t character);
inline constexpr uint8_t kMenuShiftModifier = 1;
inline constexpr uint8_t kMenuOptionModifier = 2;
inline constexpr uint8_t kMenuControlModifier = 4;
inline constexpr uint8_t kMenuNoCommandModifier = 8;
OSStatus SetMenuItemModifiers(MenuRef menu, MenuItemIndex item, uint8_t modifiers);
// A key without a character: 0x02 tab, 0x0B return, 0x1B escape, 0x6F to 0x7A F1 to F12, 0x87 F13...; 0 for none.
OSStatus SetMenuItemKeyGlyph(MenuRef menu, MenuItemIndex item, int16_t glyph);

OSStatus GetMenuItemCommandID(MenuRef menu, MenuItemIndex item, MenuCommand* command);

// Values of any size under a creator and a tag; pointers are kept whole.
inline constexpr OSStatus menuPropertyNotFoundErr = -5604;
inline constexpr OSStatus menuItemNotFoundErr = -5622;
OSStatus SetMenuItemProperty(MenuRef menu, MenuItemIndex item, OSType creator, OSType tag, uint32_t size,
                             const void* data);
// `actualSize` may be null. At most `size` bytes are copied.
OSStatus GetMenuItemProperty(MenuRef menu, MenuItemIndex item, OSType creator, OSType tag, uint32_t size,
                             uint32_t* actualSize, void* data);
OSStatus RemoveMenuItemProperty(MenuRef menu, MenuItemIndex item, OSType creator, OSType tag);

// What a command event carries as its direct object.
struct HICommand {
    uint32_t attributes = 0;
    MenuCommand commandID = 0;
    struct {
        MenuRef menuRef = nullptr;
        MenuItemIndex menuItemIndex = 0;
    } menu;
};

// The help menu stands last in the bar; it is made by the first call. The program's items begin at `firstItem`.
OSStatus HMGetHelpMenu(MenuRef* menu, MenuItemIndex* firstItem);

// The bar and its tracking; GetMBarHeight is in Windows.h

void DrawMenuBar();
// Shows a title as chosen; 0 none.
void HiliteMenu(MenuID id);
// Runs from a mouse-down in the bar until something is chosen or given up: menu id in the high half, item in the low,
// 0 for nothing. Opening a menu sends 'menu' populate and opening events first. A click without a drag keeps the menu
// open; arrows, letters, return and escape work too.
int32_t MenuSelect(Point start);
// The same from the keyboard: opens the first menu of the bar, or the first with that small initial, if there is one.
int32_t MenuSelectByKeyboard(char initial = 0);
// Opens with `item` at that place of the screen, as wide at least as the button that it covers.
int32_t PopUpMenuSelect(MenuRef menu, int16_t top, int16_t left, int16_t item, int leastWidth = 0);
// What MenuSelect would answer, for tests and the stage: finds an enabled item by its title path, "File/New...".
int32_t FindMenuChoice(std::string_view titlePath);

// An item's shortcut as people of this desktop read it, "Ctrl+Shift+S"; empty without one.
std::string MenuShortcutText(MenuRef menu, MenuItemIndex item);
