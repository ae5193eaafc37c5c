// Pop-up menus of dialogs and palettes. Each shows and changes a choice of the caller's, counted from 1.
#pragma once

#include "Platform/Dialogs/Dialogs.h"
#include "Platform/Menus/Menus.h"

class TQzStringUTF8;

struct popup_record {
    WindowRef window = nullptr;
    int16_t item = -1; // of the dialog, or -1
    Rect area;
    MenuRef menu = nullptr;
    int16_t menu_id = -1;
    int16_t* selection = nullptr;
    bool enabled = true;
    bool check_marks = false; // on the chosen item
    bool owns_menu = false;
    ControlRef control = nullptr; // when the item is one; it draws and tracks itself
};

// Between the two a dialog may have pop-ups; the second takes away those that are left.
void popup_initialize(DialogRef dialog);
void popup_terminate(DialogRef dialog);

// Joins a record to an item of a dialog: a pop-up control, or a user item, which it draws. Without a menu it reads the
// one with that id from the resource file. With check marks the chosen item carries one.
void popup_install(popup_record* popup, int16_t resource_file, DialogRef dialog, int16_t item, int16_t menu_id,
                   MenuRef menu, int16_t* selection, bool check_marks);
// The same for a place in a window, which its owner draws with popup_update.
void popup_install(popup_record* popup, int16_t resource_file, WindowRef window, const Rect* area, int16_t menu_id,
                   MenuRef menu, int16_t* selection, bool check_marks);
void popup_remove(popup_record* popup);

void popup_update(const popup_record* popup);
// For a press on it, or after its control was hit: true when the choice changed.
bool popup_respond(popup_record* popup);

// After the caller changed the choice, or the items of the menu.
void recheck_popup(popup_record* popup, bool redraw);
void modify_popup_menu(popup_record* popup);
void popup_enable(popup_record* popup);
void popup_disable(popup_record* popup);
void popup_get_selected_string(const popup_record* popup, TQzStringUTF8& text);
