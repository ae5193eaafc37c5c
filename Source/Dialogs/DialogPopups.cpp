/*
 * Joins pop-up menus to dialog items or to places in a window, each record pointing at the
 * caller's choice. Records in dialogs are listed by address, and through that list draw_item finds
 * what to draw and popup_terminate what to remove. A record with a control leaves drawing and
 * tracking to it, and popup_respond only fetches its value; without one popup_update draws the
 * button and popup_respond opens the menu. A listed record must stay where it is until
 * popup_remove.
 */
#include "Source/Dialogs/DialogPopups.h"

#include <algorithm>
#include <vector>

#include "Platform/Basics/Resources.h"
#include "Platform/Basics/Text.h"
#include "Platform/Controls/Controls.h"
#include "Platform/Look/Look.h"
#include "Platform/Windows/Windows.h"
#include "Source/Core/Qz/UnicodeString.h"

namespace {

std::vector<popup_record*> in_dialogs;

// A choice of 0 or less, or a missing menu, gives an empty text.
std::string chosen_text(const popup_record& popup) {
    Str255 text = {};
    if (popup.menu && *popup.selection > 0) GetMenuItemText(popup.menu, *popup.selection, text);
    return UTF8FromPascal(text);
}

void invalidate(const popup_record& popup) {
    if (popup.window) InvalWindowRect(popup.window, &popup.area);
}

// A menu passed in stays the caller's. A control with no menu id brings its own, which
// popup_install fetches afterwards.
void attach(popup_record& popup, int16_t resource_file, int16_t menu_id, MenuRef menu, int16_t* selection) {
    popup.menu = menu;
    popup.menu_id = menu_id;
    popup.selection = selection;
    popup.enabled = true;
    popup.owns_menu = false;
    if (menu || (popup.control && menu_id <= 0)) return;
    // The current resource file is shared by the whole program, so it is put back after the menu
    // is read.
    const int16_t before = CurResFile();
    UseResFile(resource_file);
    popup.menu = GetMenu(menu_id);
    UseResFile(before);
    popup.owns_menu = popup.menu && !GetMenuHandle(menu_id); // one that is listed stays
}

void draw_item(DialogRef dialog, int16_t item) {
    for (const popup_record* popup : in_dialogs)
        if (popup->window == GetDialogWindow(dialog) && popup->item == item) popup_update(popup);
}

} // namespace

void popup_initialize(DialogRef dialog) { popup_terminate(dialog); }

void popup_terminate(DialogRef dialog) {
    // A copy, because popup_remove erases from in_dialogs during the loop.
    const std::vector<popup_record*> installed = in_dialogs;
    for (popup_record* popup : installed)
        if (popup->window == GetDialogWindow(dialog)) popup_remove(popup);
}

void popup_install(popup_record* popup, int16_t resource_file, DialogRef dialog, int16_t item, int16_t menu_id,
                   MenuRef menu, int16_t* selection, bool check_marks) {
    int16_t kind = 0;
    Handle handle = nullptr;
    *popup = {.window = GetDialogWindow(dialog), .item = item, .check_marks = check_marks};
    GetDialogItem(dialog, item, &kind, &handle, &popup->area);
    if (kind & kControlDialogItem) GetDialogItemAsControl(dialog, item, &popup->control);
    attach(*popup, resource_file, menu_id, menu, selection);
    // A record installed a second time is listed once.
    std::erase(in_dialogs, popup);
    in_dialogs.push_back(popup);
    if (popup->control) {
        // A given menu is handed to the control first, then the control is asked which it has, so
        // its own is used when none was given.
        if (popup->menu) SetControlPopupMenuHandle(popup->control, popup->menu);
        popup->menu = GetControlPopupMenuHandle(popup->control);
        modify_popup_menu(popup);
    } else {
        SetDialogItem(dialog, item, kind, UserItemHandle(draw_item), &popup->area);
    }
    // Comes after modify_popup_menu has set the maximum, because a control cuts its value to that.
    // With a maximum of 1, a choice of 7 would become 1.
    if (popup->control || check_marks) recheck_popup(popup, false);
}

// Not listed, so popup_terminate doesn't find it: the owner of the window removes it with
// popup_remove.
void popup_install(popup_record* popup, int16_t resource_file, WindowRef window, const Rect* area, int16_t menu_id,
                   MenuRef menu, int16_t* selection, bool check_marks) {
    *popup = {.window = window, .area = *area, .check_marks = check_marks};
    attach(*popup, resource_file, menu_id, menu, selection);
    if (check_marks) recheck_popup(popup, false);
}

// Disposes only of a menu that attach read and found unlisted. The fields are reset, so a second
// call does nothing more.
void popup_remove(popup_record* popup) {
    if (!popup) return;
    std::erase(in_dialogs, popup);
    if (popup->owns_menu) DisposeMenu(popup->menu);
    popup->owns_menu = false;
    popup->menu = nullptr;
    popup->menu_id = -1;
}

void popup_update(const popup_record* popup) {
    if (popup->control) return;
    const PortGuard port(GetWindowPort(popup->window));
    Look::popupButton(popup->area, popup->enabled ? chosen_text(*popup) : "", {.active = popup->enabled},
                      Look::dialogFont());
}

bool popup_respond(popup_record* popup) {
    if (!popup->enabled) return false;
    // The control has tracked the press already. The exchange stores its value and compares it
    // with the old choice.
    if (popup->control) {
        const int16_t value = GetControlValue(popup->control);
        return std::exchange(*popup->selection, value) != value;
    }
    if (!popup->menu) return false;
    // A small square button opens its menu beside itself, a wide one over itself.
    const Rect& area = popup->area;
    // Up to one and a half times as wide as high is small: 24 by 16 is (48 against 48), 25 by 16
    // is not (50).
    const bool small = 2 * RectWidthOf(area) <= 3 * RectHeightOf(area);
    Point corner{area.top, small ? static_cast<int16_t>(area.right + 1) : area.left};
    {
        const PortGuard port(GetWindowPort(popup->window));
        LocalToGlobal(&corner);
    }
    const int32_t choice = PopUpMenuSelect(popup->menu, corner.v, corner.h, *popup->selection);
    // The low half of the result is the item, 0 when the menu was left without a choice.
    const auto chosen = static_cast<int16_t>(choice & 0xFFFF);
    if (!chosen || chosen == *popup->selection) return false;
    *popup->selection = chosen;
    if (popup->check_marks) recheck_popup(popup, false);
    invalidate(*popup);
    return true;
}

void recheck_popup(popup_record* popup, bool redraw) {
    if (popup->control) {
        SetControlValue(popup->control, *popup->selection);
        return;
    }
    if (!popup->menu) return;
    const auto items = static_cast<int16_t>(CountMenuItems(popup->menu));
    // Goes through all items, so the mark also leaves the item chosen before.
    for (int16_t item = 1; item <= items; ++item)
        CheckMenuItem(popup->menu, item, item == *popup->selection);
    if (redraw) invalidate(*popup);
}

void modify_popup_menu(popup_record* popup) {
    if (popup->control && popup->menu)
        SetControlMaximum(popup->control, static_cast<int16_t>(CountMenuItems(popup->menu)));
    invalidate(*popup);
}

// The exchange gives the former state; nothing is redrawn when it was enabled already.
void popup_enable(popup_record* popup) {
    if (std::exchange(popup->enabled, true)) return;
    if (popup->control) HiliteControl(popup->control, 0);
    invalidate(*popup);
}

void popup_disable(popup_record* popup) {
    if (!std::exchange(popup->enabled, false)) return;
    if (popup->control) HiliteControl(popup->control, kControlInactivePart);
    invalidate(*popup);
}

void popup_get_selected_string(const popup_record* popup, TQzStringUTF8& text) {
    text = TQzStringUTF8::FromUTF8(chosen_text(*popup));
}
