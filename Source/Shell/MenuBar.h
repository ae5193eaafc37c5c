// The menu bar: building it at the start, running what is chosen, and keeping its items in step with the program.
#pragma once

#include "Platform/Menus/Menus.h"

#include <string>

struct palette_obj;

// The identities of menus that several files fill.
inline const std::string kApplicationItems = "B7DBAB51-6B81-4997-9D01-1B2C452D2790"; // for the application's own menu
inline const std::string kCloneSourceMenu = "386BF5A1-0A5C-4AFF-8C53-B0193FD7CEC8";
inline const std::string kWindowMenu = "98FC0CC0-9D37-4745-B562-C6C3D1882E82";
inline const std::string kTemplatesMenu = "4c0639ac-fa42-11db-8314-0800200c9a66";
inline const std::string kToolsMenu = "F1217472-ED1B-58AA-BD85-A8F1A67586D8";

// Builds the whole menu bar; the workspace's menu and shortcut file must have been read.
void load_menus();
// The command for the colour-managed display stands last in its menu, where the workspace has a profile for the screen.
void offer_managed_display();
// Runs a choice: menu id in the high half, item in the low one. `control` is the palette control that showed the menu,
// null for the menu bar.
void do_menu(int32_t choice, int16_t modifiers, palette_obj* control);

// Brings the enabling, marks and texts of all menu items up to date.
void menu_update();
// The same for one menu that is about to open.
OSStatus UpdateMenuRef(MenuRef menu);
// After an effect or plug-in has run: the items that repeat it.
void update_last_commands();
// Undo, redo and paste, with the names of what they would do.
void undo_paste_enables();
// The mark in a document's title bar.
void UpdateWindowModification(WindowRef window, bool modified);

// While a modal dialog is up nothing in the menu bar can be chosen. Calls may nest.
void modal_menu_state(bool on);
extern bool in_modal_menu_state;
