// What dialogs, their events and their controls share.
#pragma once

#include "Platform/Dialogs/Dialogs.h"

#include "Platform/Look/Look.h"

#include <string>
#include <vector>

inline constexpr uint32_t kModalSleepTicks = 6;
// What the desktop asks of the program (open these files, quit) waits until the dialog is done.
inline constexpr EventMask kModalEvents = everyEvent & ~highLevelEventMask;
// What a modal dialog does with an event that nobody else wanted; true when an enabled item was hit.
bool ServeModalEvent(DialogRef dialog, EventRecord* event, DialogItemIndex* item);

// An item list in memory, for the layer's own dialogs.
struct ItemSource {
    int16_t kind = 0;
    Rect place;
    std::string text; // UTF-8
};
inline Rect BoxAt(int left, int top, int width, int height) {
    Rect place;
    SetRect(&place, left, top, left + width, top + height);
    return place;
}
Handle MakeItemList(const std::vector<ItemSource>& items);
// An alert of the layer's own: a text and buttons, of which the first is the default.
DialogItemIndex AskQuestion(Look::Sign sign, const std::string& text, const std::vector<std::string>& buttons,
                            DialogItemIndex cancelItem, ModalFilterUPP filter = nullptr);

DialogItemIndex DialogCancelItem(DialogRef dialog);
// 0 for controls that belong to no item, and for items that are never hit.
DialogItemIndex DialogItemOfControl(DialogRef dialog, ControlRef control);
// Shows an active push button as pressed for a moment; false when the item is none.
bool PressDialogButton(DialogRef dialog, DialogItemIndex item);
// The first button or box whose title begins with the letter; 0 for none.
DialogItemIndex DialogButtonWithLetter(DialogRef dialog, char32_t letter);
