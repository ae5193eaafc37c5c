// The records behind Menus.h, for the layer itself.
#pragma once

#include "Platform/Menus/Menus.h"

#include <vector>

struct MenuItemProperty {
    OSType creator = 0;
    OSType tag = 0;
    std::vector<uint8_t> data;
};

// Text in both forms: Mac Roman as the program set it, since it looks items up by their text, and UTF-8 for drawing.
struct MenuText {
    std::string roman;
    std::string utf8;
};

struct MenuItem {
    MenuText text;
    bool enabled = true;
    bool isLine = false;
    int16_t mark = 0;
    int16_t commandKey = 0;
    int16_t keyGlyph = 0;
    uint8_t keyModifiers = 0;
    uint8_t style = 0;
    int16_t icon = 0;
    MenuID submenu = 0;
    MenuCommand command = 0;
    std::vector<MenuItemProperty> properties;
    std::string help;  // in UTF-8
    uint32_t face = 0; // the ATSUFontID of its letters; 0 for the menu's

    // What can be chosen; an item with a submenu opens that instead.
    bool selectable() const { return enabled && !isLine; }
};

struct Menu {
    MenuID id = 0;
    MenuText title;
    bool enabled = true;
    int16_t font = 0;
    uint16_t fontSize = 0;
    std::vector<MenuItem> items;

    // Null when there is no such item.
    MenuItem* item(int index) {
        return index >= 1 && static_cast<size_t>(index) <= items.size() ? &items[index - 1] : nullptr;
    }
};

// The menus of the bar from left to right, the help menu last.
std::vector<MenuRef> MenusOfBar();
// The same with the place of each title on the screen.
std::vector<std::pair<MenuRef, Rect>> MenuTitlePlaces();
// Whether a submenu could open here.
MenuRef SubmenuOf(const MenuItem& item);
