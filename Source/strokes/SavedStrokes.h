// The strokes that are kept by name in the user's presets, and their menu.
#pragma once

#include "Platform/Menus/Menus.h"
#include "RIPLib/Source/BrushEngine/BrushState.h"

inline constexpr const char* kStrokesMenu = "A16C1B07-503A-44E4-AE09-5E4883791DF5"; // in the menu bar
extern MenuRef stroke_resource_menu; // lists them; null until they are looked for
extern int16_t last_checked_stroke_item;

void init_stroke_menu();
void redo_stroke_menu();

// These make one the stored stroke: by the name that is shown, or by its menu item, which `update` also checks.
void set_stroke(const unsigned char* display_name);
void open_stroke_resource(int16_t item, bool update);
// Copies at most kMostStrokePoints out of a 'STRK' resource. A damaged one changes nothing.
void set_stroke_array(Handle resource, int16_t* count, BrushSavePnt* points);

void save_stroke_resource();                             // the stored stroke, under a name that the user gives
void delete_stroke_resource(MenuRef menu, int16_t item); // after asking

// Checks the items with a text, of as many as the presets have resources of a type. Answers the last, or 0.
int16_t recheck_resource_menu(MenuRef menu, ResType type, const unsigned char* name);
// Asks for a name, with `name` proposed, and whether one that exists shall be replaced. The handle stays the caller's.
bool save_handle_to_resource(Handle data, int16_t file, ResType type, unsigned char* name, int16_t name_dialog,
                             int16_t replace_alert);
