// The menu bar: building it at the start, running what is chosen, and keeping its items in step with the program.
#pragma once

#include "Platform/Menus/Menus.h"

#include <string>
#include <vector>

struct canvas;
struct palette_obj;
class UmbrEditArea;

// The identities of menus that several files fill.
inline const std::string kApplicationItems = "B7DBAB51-6B81-4997-9D01-1B2C452D2790"; // for the application's own menu
inline const std::string kCloneSourceMenu = "386BF5A1-0A5C-4AFF-8C53-B0193FD7CEC8";
inline const std::string kWindowMenu = "98FC0CC0-9D37-4745-B562-C6C3D1882E82";
inline const std::string kTemplatesMenu = "4c0639ac-fa42-11db-8314-0800200c9a66";
inline const std::string kToolsMenu = "F1217472-ED1B-58AA-BD85-A8F1A67586D8";

// Builds the whole menu bar; the workspace's menu and shortcut file must have been read.
void load_menus();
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

// --- The open documents

extern std::vector<UmbrEditArea*> windows_on_menu; // in the order of the Window menu
// The list of documents in the Window menu and the choice of clone sources.
void redo_windows_menu();
extern int16_t first_window_on_menu; // the item of the first document

// --- Templates for new documents

void build_templates_menu();
void open_template_file_from_menu(int16_t item);
// Opens a copy as an untitled document.
bool open_template_with_path(const char* path);

// --- Menus that others fill or show

extern MenuRef apple_menu, file_menu, help_menu;
extern MenuRef interface_palettes_menu;
extern int16_t first_cust_pal_menu_id; // its item of the first custom palette
extern MenuRef palette_layout_menu;
extern int16_t first_pal_layout_menu_id; // its item of the first saved layout
extern MenuRef tool_menu, zoom_factor_menu, stroke_type_menu, dab_types_menu, source_menu;
extern MenuRef floaters_group_menu, floaters_command_menu, colorset_create_menu;
extern MenuRef hBrushSelectorMenu, hGradSelectorMenu, hPaperSelectorMenu, hPatternSelectorMenu, hWeaveSelectorMenu,
    hLookSelectorMenu, hNozzleSelectorMenu, hScriptSelectorMenu, hVariantSelectorMenu, hBrushSimpleSelectorMenu,
    hColorSelectorMenu, hGoldenGridPresetSelectorMenu, hLayoutGridPresetSelectorMenu;
extern MenuRef hAutoPaintingStrokeFlyoutMenu, hUnderPaintingColorScheme, hAutoPaintingStyle, hAutoPaintingColor;
extern MenuID MenuIDPFloaters; // -1 until there are plug-in layers to choose from

// --- The clone source

// Null is ignored.
void set_clone_source(canvas* document);
// An item of the menu of clone sources: the current pattern, then the documents.
void choose_clone_source(int16_t item);

// Whether the last selection can be had back.
bool can_reselect();
