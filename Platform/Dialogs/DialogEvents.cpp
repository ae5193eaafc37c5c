// How dialogs answer to events, and alerts.
#include "Platform/Basics/Resources.h"
#include "Platform/Basics/Text.h"
#include "Platform/Controls/ControlRecord.h"
#include "Platform/Dialogs/DialogItems.h"
#include "Platform/Events/Keys.h"
#include "Platform/Events/LateInput.h"
#include "Platform/Host/Host.h"

#include <algorithm>
#include <cstring>

namespace {

int characterOf(const EventRecord& event) { return static_cast<int>(event.message & charCodeMask); }
bool isReturn(int character) { return character == kReturnCharacter || character == kEnterCharacter; }

// The dialog that an event is for, or null.
DialogRef dialogOf(const EventRecord& event) {
    WindowRef window = nullptr;
    switch (event.what) {
    case mouseDown:
        // A press on the frame or title bar is not for the items; ServeModalEvent handles the
        // drag.
        if (FindWindow(event.where, &window) != inContent) return nullptr;
        break;
    case updateEvt:
    case activateEvt:
        // Update and activate events carry their window in the message, so it need not be the
        // front one.
        window = reinterpret_cast<WindowRef>(event.message);
        break;
    case keyDown:
    case autoKey:
    case nullEvent:
        window = FrontNonFloatingWindow();
        break;
    default:
        return nullptr;
    }
    return GetDialogFromWindow(window);
}

DialogItemIndex click(DialogRef dialog, const EventRecord& event) {
    const WindowRef window = GetDialogWindow(dialog);
    WindowClass kind = kDocumentWindowClass;
    GetWindowClass(window, &kind);
    // The first click on a dialog further back only brings it forward. Floating windows are
    // exempt, as they are not what FrontNonFloatingWindow returns.
    if (kind != kFloatingWindowClass && window != FrontNonFloatingWindow()) {
        SelectWindow(window);
        return 0;
    }
    Point local = event.where;
    const PortGuard port(GetWindowPort(window));
    // GlobalToLocal converts for the current port, so the dialog's port has to be set first.
    GlobalToLocal(&local);
    ControlRef control = nullptr;
    if (FindControl(local, window, &control) == kControlNoPart) return 0;
    // The number is looked up before the click is followed, because the control's action may close
    // the dialog. The check below then reports 0 instead.
    const DialogItemIndex item = DialogItemOfControl(dialog, control);
    const ControlPartCode part = HandleControlClick(control, local, event.modifiers, kControlOwnAction);
    return part != kControlNoPart && GetDialogFromWindow(window) ? item : DialogItemIndex{0};
}

// A figure typed on the pop-up behind a field, such as its unit, is meant for the field that comes next.
ControlRef skipPopup(WindowRef window, ControlRef popup) {
    ControlRef next = nullptr;
    // Moves the focus on as a trial. It stays there if it lands on a control with a text cursor,
    // otherwise the pop-up gets it back.
    AdvanceKeyboardFocus(window);
    GetKeyboardFocus(window, &next);
    if (next && next->hasTextCursor()) return next;
    SetKeyboardFocus(window, popup, kControlMenuPart);
    return popup;
}

// Offers the key in a fixed order: Tab moves the focus, Option with a letter picks a button,
// Return presses a focused button, and what is left goes to the focused control. Returns the
// number of the item hit, or 0.
DialogItemIndex key(DialogRef dialog, const EventRecord& event) {
    const WindowRef window = GetDialogWindow(dialog);
    ControlRef focus = nullptr;
    GetKeyboardFocus(window, &focus);
    const int character = characterOf(event);
    if (character == kTabCharacter) {
        event.modifiers& shiftKey ? ReverseKeyboardFocus(window) : AdvanceKeyboardFocus(window);
        return 0;
    }
    if (event.modifiers & optionKey) {
        const DialogItemIndex item =
            DialogButtonWithLetter(dialog, UnicodeFromMacRoman(static_cast<uint8_t>(character)));
        if (item > 0) {
            // A check box or radio button isn't pressed by this call, but its number is returned
            // all the same.
            PressDialogButton(dialog, item);
            return item;
        }
    }
    if (!focus) return 0;
    if (const DialogItemIndex button = isReturn(character) ? GetDialogFocusedButton(dialog) : DialogItemIndex{0}) {
        PressDialogButton(dialog, button);
        return button;
    }
    const bool isFigure = character >= '0' && character <= '9';
    if (isFigure && focus->partAt({}) == kControlMenuPart) focus = skipPopup(window, focus);
    // A field of one line has no use for these two, but its dialog may count by them.
    const bool steps = focus->hasTextCursor() && (character == kUpCharacter || character == kDownCharacter);
    const ControlPartCode part = HandleControlKey(focus, event);
    // Tested before the dialog is used again, since the key may have closed it and the pointer
    // would then be stale.
    if ((part == kControlNoPart && !steps) || !GetDialogFromWindow(window)) return 0;
    return DialogItemOfControl(dialog, focus);
}

void update(WindowRef window) {
    // The pair limits drawing to the part that needs it and marks that part as done; without it
    // the update event would keep coming back.
    BeginUpdate(window);
    DrawControls(window);
    EndUpdate(window);
}

} // namespace

bool IsDialogEvent(const EventRecord* event) { return dialogOf(*event) != nullptr; }

// `outDialog` is filled even when no item was hit. `outItem` stays untouched if the event is for
// no dialog, and otherwise gets 0 or the number. Events without a case here still count as
// belonging to the dialog but do nothing.
bool DialogSelect(const EventRecord* event, DialogRef* outDialog, DialogItemIndex* outItem) {
    DialogRef dialog = dialogOf(*event);
    DialogItemIndex item = 0;
    if (outDialog) *outDialog = dialog;
    if (!dialog) return false;
    switch (event->what) {
    case mouseDown:
        item = click(dialog, *event);
        break;
    case keyDown:
    case autoKey:
        item = key(dialog, *event);
        break;
    case updateEvt:
        update(GetDialogWindow(dialog));
        break;
    default:
        break;
    }
    if (outItem) *outItem = item;
    return item > 0;
}

bool StdFilterProc(DialogRef dialog, EventRecord* event, DialogItemIndex* item) {
    // Repeats from a held key arrive as autoKey and are left out, so holding Return doesn't press
    // the button over and over.
    if (event->what != keyDown) return false;
    const int character = characterOf(*event);
    DialogItemIndex wanted = 0;
    // With a button in focus, Return belongs to that button, and key() presses it.
    if (isReturn(character) && !GetDialogFocusedButton(dialog)) wanted = GetDialogDefaultItem(dialog);
    if (character == kEscapeCharacter || (character == '.' && (event->modifiers & cmdKey)))
        wanted = DialogCancelItem(dialog);
    // A button that is missing, hidden or inactive can't be pressed; the event then goes on to the
    // usual handling.
    if (wanted == 0 || !PressDialogButton(dialog, wanted)) return false;
    *item = wanted;
    return true;
}

bool ServeModalEvent(DialogRef dialog, EventRecord* event, DialogItemIndex* item) {
    const WindowRef window = GetDialogWindow(dialog);
    if (StdFilterProc(dialog, event, item)) return true;
    // The dialog may have closed while its button was shown as pressed.
    if (!GetDialogFromWindow(window)) return false;
    if (event->what == mouseDown) {
        WindowRef under = nullptr;
        const WindowPartCode part = FindWindow(event->where, &under);
        if (under == window && part == inDrag) {
            DragWindow(window, event->where, nullptr);
            return false;
        }
        if (under != window) {
            // Clicks outside the dialog end here with a beep and reach no other window.
            CurrentHost().Beep();
            return false;
        }
    }
    // DialogSelect finds the dialog from the event itself, so another dialog behind this one still
    // gets its updates drawn.
    return DialogSelect(event, nullptr, item);
}

void ModalDialog(ModalFilterUPP filter, DialogItemIndex* item) {
    *item = 0;
    const WindowRef window = FrontNonFloatingWindow();
    DialogRef dialog = GetDialogFromWindow(window);
    // If the front window is no dialog, the call returns at once with item 0.
    if (!dialog) return;
    const ModalLoop modal(window);
    while (GetDialogFromWindow(window) && !CurrentHost().Gone()) {
        EventRecord event;
        WaitNextEvent(kModalEvents, &event, kModalSleepTicks, nullptr);
        // Return on a focused button bypasses the caller's filter, which might otherwise turn it
        // into the default button.
        const bool pressesFocus =
            event.what == keyDown && isReturn(characterOf(event)) && GetDialogFocusedButton(dialog);
        if (filter && !pressesFocus && filter(dialog, &event, item)) return;
        // The filter may have closed the dialog, hence the second look before it is used.
        if (GetDialogFromWindow(window) && ServeModalEvent(dialog, &event, item)) return;
    }
}
