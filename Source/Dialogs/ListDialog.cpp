/*
 * Runs a modal dialog around a List Manager list and returns the chosen row. The list is kept in
 * shown_list, where the drawing and event callbacks find it. The filter turns keys and clicks into
 * selections or item numbers, and the loop in choose_from_list acts on these until a row is chosen
 * or the dialog is cancelled.
 */
#include "Source/Dialogs/ListDialog.h"

#include "Platform/Controls/Controls.h"
#include "Platform/Controls/Lists.h"
#include "Platform/Look/Look.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/DialogHooks.h"
#include "Source/Dialogs/DialogUtilities.h"

namespace {

enum Item : int16_t { kChoose = 1, kCancel = 2, kList = 3, kDoubleClick = 20 };

ListHandle shown_list = nullptr; // of the dialog in front

int selected_row() {
    Cell cell;
    return LGetSelect(true, &cell, shown_list) ? cell.v : -1;
}

void fill(const std::vector<std::string>& names, int selected) {
    LSetDrawingMode(false, shown_list);
    // A count of 0 deletes every row.
    LDelRow(0, 0, shown_list);
    LAddRow(static_cast<int16_t>(names.size()), 0, shown_list);
    for (size_t i = 0; i < names.size(); ++i) {
        Cell cell;
        cell.v = static_cast<int16_t>(i);
        LSetCell(names[i].data(), static_cast<int16_t>(names[i].size()), cell, shown_list);
        if (static_cast<int>(i) == selected) LSetSelect(true, cell, shown_list);
    }
    LSetDrawingMode(true, shown_list);
    LAutoScroll(shown_list);
}

void draw_list(DialogRef dialog, DialogItemIndex item) {
    Look::field(ItemArea(dialog, item), {});
    LUpdate(nullptr, shown_list);
}

bool filter_events(DialogRef dialog, EventRecord* event, DialogItemIndex* item) {
    if (draws_others(dialog, event, item) || modal_event_filter(event, dialog, item)) return true;
    if (event->what == keyDown || event->what == autoKey) return LKey(*event, shown_list);
    if (event->what != mouseDown) return false;
    const Point where = LocalEvent(GetDialogWindow(dialog), *event).where;
    const Rect area = ItemArea(dialog, kList);
    if (!PtInRect(where, &area)) return false;
    // LClick selects and scrolls by itself and is true only for a double click. After a single
    // click the filter returns false, so ModalDialog handles the event too.
    if (!LClick(where, event->modifiers, shown_list)) return false;
    *item = kDoubleClick;
    return true;
}

} // namespace

int choose_from_list(int16_t id, std::vector<std::string>& names, int selected,
                     const std::function<void(int16_t item)>& other, bool double_click_chooses) {
    constexpr int16_t kNoDialog = 217;
    const DialogRef dialog = GetCenterDialogNoShow(id);
    if (!dialog) {
        stop_alert(kNoDialog);
        return -1;
    }
    SetItemDrawing(dialog, kList, draw_list);
    Rect area = ItemArea(dialog, kList);
    InsetRect(&area, 1, 1);
    // LNew puts the scroll bar outside the area it is given, so room for it is taken off first.
    area.right -= Look::kScrollBarWidth;
    const ListBounds one_column{0, 0, 0, 1};
    // Should `other` open a further list dialog, that one puts this list back when it ends.
    const ListHandle outer = shown_list;
    shown_list = LNew(&area, &one_column, {Look::kListRowHeight, static_cast<int16_t>(area.right - area.left)}, nullptr,
                      GetDialogWindow(dialog), true, false, false, true);
    (*shown_list)->selFlags = static_cast<int8_t>(lOnlyOne | lNoNilHilite);
    fill(names, selected);
    ShowWindow(GetDialogWindow(dialog));

    int chosen = -1;
    {
        const ModalMenus modal;
        for (DialogItemIndex item = 0; item != kCancel && chosen < 0;) {
            if (const ControlRef choose = ItemControl(dialog, kChoose))
                selected_row() < 0 ? DeactivateControl(choose) : ActivateControl(choose);
            ModalDialog(filter_events, &item);
            if (item == kChoose || (item == kDoubleClick && double_click_chooses)) {
                // Without a selected row this is -1 and the dialog stays open. Double clicks that
                // do not choose go to `other` as item 20.
                chosen = selected_row();
            } else if (item > kList && other) { // 0 for a key that the list took
                const auto before = names;
                other(item);
                // The first name that differs gets selected: adding D to A, B, C selects row 3,
                // and removing B selects C in row 1. Removing the last name selects none.
                const auto come = std::ranges::mismatch(names, before).in1;
                if (names != before) fill(names, static_cast<int>(come - names.begin()));
            }
        }
    }
    // The list goes before its window, which would take the list's scroll bar along with its other
    // controls.
    LDispose(shown_list);
    shown_list = outer;
    DisposeDialog(dialog);
    return chosen;
}
