// Menus whose items name the function that they run. In the menu resource an item reads "Fill...|Fill": what is shown,
// a bar, and the name.
#pragma once

#include "Platform/Menus/Menus.h"

#include <functional>
#include <string>
#include <vector>

struct palette_obj;

struct menu_table_item {
    MenuID id = 0;
    MenuRef menu = nullptr;
    std::vector<std::string> names; // of items 1, 2...
};

void init_menu_table();

// Enters a menu with all its items, and registers them with the update categories.
void parse_a_menu(MenuRef menu);
// The same for the menu of plug-in layers.
void set_menu_items_rec_info_pfloater(MenuRef menu);
// Null for a menu without named functions.
menu_table_item* get_menu_table_item(MenuID id);
void for_each_named_menu(const std::function<void(menu_table_item&)>& act);
// With everything that is registered for its items. Do this before the menu itself goes.
void remove_menu_from_menu_table(MenuID id);

void set_menu_item_rec_info(MenuID id, int16_t item, const std::string& name);
// The items from there on move down or up.
void insert_menu_item_rec(MenuID id, int16_t position, const std::string& name);
void remove_menu_item_rec(MenuID id, int16_t item);

// Splits a text at its bar; false without one.
bool parse_a_menu_item(std::string& text, std::string& name);

// Runs an item's function, or only notes the choice while one is being made for a key or a custom palette.
void execute_menu_command(menu_table_item& entry, int16_t item, int16_t modifiers, palette_obj* control);
