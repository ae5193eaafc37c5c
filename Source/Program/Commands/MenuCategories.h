// Facts about the documents and the program, by number, and the menu items and palette controls that follow them. Items
// are registered by the name of their function; which facts concern it stands in one table.
#pragma once

#include "Platform/Menus/Menus.h"
#include "Source/Program/Commands/MenuFacts.h"

#include <string_view>

struct menu_table_item;
struct palette_obj;

inline constexpr int16_t kLastMenuCategory = 178;

// Applies a value at once to everything that follows the fact; whoever changes a fact calls this. 2 changes nothing.
void update_menu_category(int16_t category, int value);
// Enables everything, then applies all facts.
void complete_menu_update();

// What belongs to a menu item (entry and item) or a palette control. Names that no fact concerns are ignored.
void register_for_menu_update(menu_table_item* entry, int16_t item, palette_obj* control, std::string_view name);
void unregister_from_menu_update(menu_table_item* entry, int16_t item, palette_obj* control);
void unregister_menu_from_update(menu_table_item* entry); // all its items
// An item's registrations follow it when items before it come or go.
void renumber_in_menu_update(menu_table_item* entry, int16_t from, int16_t by);

void register_for_menu_category(FactUse use, menu_table_item* entry, int16_t item, palette_obj* control);

// The fact that mainly decides about a function, or -1.
int16_t primary_menu_category(std::string_view name);

void disable_enable_menu_item_smart(std::string_view name, bool enable);
void disable_enable_menu_items_in_menu(std::string_view name, MenuRef menu, bool enable);
void disable_enable_all_menu_items(bool enable);
void disable_enable_all_tear_off_menus(bool enable);
