// How dialogs answer to events, and alerts.
#include "Platform/Basics/Resources.h"
#include "Platform/Basics/Text.h"
#include "Platform/ControlRecord.h"
#include "Platform/DialogItems.h"
#include "Platform/Host/Host.h"

#include <algorithm>
#include <cstring>

namespace {

// Finds the dialog an event belongs to, turns clicks and keys into item numbers, and runs modal
// dialogs and resource alerts on top of that. DialogSelect handles one event and reports an item
// above 0 when something was hit. ModalDialog loops over events: the caller's filter sees each
// first, then StdFilterProc takes Return and Escape, and DialogSelect gets what is left. Filters
// and control actions may close the dialog, so the window is looked up again after them before the
// dialog is used. runAlert builds a hidden dialog, shows it and repeats ModalDialog until a button
// is hit.
int characterOf(const EventRecord& event) { return static_cast<int>(event.message & charCodeMask); }

// The dialog that an event is for, or null.
DialogRef dialogOf(const EventRecord& event) {
    WindowRef window = nullptr;
    switch (event.what) {
    case mouseDown:
        // Clicks in the title bar or other parts of the frame are no dialog events; ModalDialog
        // handles dragging itself.
        if (FindWindow(event.where, &window) != inContent) return nullptr;
        break;
    case updateEvt:
    case activateEvt:
        // Update and activate events carry their window in the message, which need not be the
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
    if (window != FrontNonFloatingWindow()) {
        // The first click on a dialog behind others just brings it forward and hits no item.
        SelectWindow(window);
        return 0;
    }
    Point local = event.where;
    // GlobalToLocal converts to the coordinates of the current port, so the dialog's port must be
    // set first.
    const PortGuard port(GetWindowPort(window));
    GlobalToLocal(&local);
    ControlRef control = nullptr;
    if (FindControl(local, window, &control) == kControlNoPart) return 0;
    // Looked up before the click is handled, because an action may close the dialog and take the
    // control with it. In that case the answer below is 0.
    const DialogItemIndex item = DialogItemOfControl(dialog, control);
    const ControlPartCode part = HandleControlClick(control, local, event.modifiers, kControlOwnAction);
    return part != kControlNoPart && GetDialogFromWindow(window) ? item : DialogItemIndex{0};
}

DialogItemIndex key(DialogRef dialog, const EventRecord& event) {
    const WindowRef window = GetDialogWindow(dialog);
    ControlRef focus = nullptr;
    GetKeyboardFocus(window, &focus);
    const int character = characterOf(event);
    if (character == 9) {
        event.modifiers& shiftKey ? ReverseKeyboardFocus(window) : AdvanceKeyboardFocus(window);
        return 0;
    }
    // Works without a focus too. If no button matches the letter, the key goes on to the focused
    // field, so characters typed with Option still reach it.
    if (event.modifiers & optionKey) {
        const DialogItemIndex item =
            DialogButtonWithLetter(dialog, UnicodeFromMacRoman(static_cast<uint8_t>(character)));
        if (item > 0) {
            PressDialogButton(dialog, item);
            return item;
        }
    }
    if (!focus) return 0;
    const ControlPartCode part = HandleControlKey(focus, event);
    if (part == kControlNoPart || !GetDialogFromWindow(window)) return 0;
    return DialogItemOfControl(dialog, focus);
}

void update(WindowRef window) {
    // BeginUpdate limits drawing to the part that needs it and clears the update region; without
    // the pair the same update event would come again and again.
    BeginUpdate(window);
    DrawControls(window);
    EndUpdate(window);
}

} // namespace

bool IsDialogEvent(const EventRecord* event) { return dialogOf(*event) != nullptr; }

bool DialogSelect(const EventRecord* event, DialogRef* outDialog, DialogItemIndex* outItem) {
    DialogRef dialog = dialogOf(*event);
    DialogItemIndex item = 0;
    // Set even when the function returns false, so callers can tell which dialog an event went to.
    // outItem, in contrast, is left alone if there is no dialog.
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
    case nullEvent: {
        ControlRef focus = nullptr;
        GetKeyboardFocus(GetDialogWindow(dialog), &focus);
        // Gives the focused control its regular time, which EditText passes to TEIdle to blink the
        // caret.
        if (focus) focus->idle();
        break;
    }
    default:
        break;
    }
    if (outItem) *outItem = item;
    return item > 0;
}

bool StdFilterProc(DialogRef dialog, EventRecord* event, DialogItemIndex* item) {
    // Repeats from a held key arrive as autoKey and are let through, so holding Return does not
    // press the button again.
    if (event->what != keyDown) return false;
    const int character = characterOf(*event);
    DialogItemIndex wanted = 0;
    if (character == 13 || character == 3) wanted = GetDialogDefaultItem(dialog);
    if (character == 27 || (character == '.' && (event->modifiers & cmdKey))) wanted = DialogCancelItem(dialog);
    // Without such an item, or when it cannot be pressed, the event goes on to DialogSelect and
    // may reach the focused field.
    if (wanted == 0 || !PressDialogButton(dialog, wanted)) return false;
    *item = wanted;
    return true;
}

void ModalDialog(ModalFilterUPP filter, DialogItemIndex* item) {
    // A tick is a sixtieth of a second, so null events come about ten times a second and keep the
    // filter and the caret going.
    constexpr uint32_t kSleepTicks = 6;
    *item = 0;
    const WindowRef window = FrontNonFloatingWindow();
    DialogRef dialog = GetDialogFromWindow(window);
    if (!dialog) return;
    while (GetDialogFromWindow(window)) {
        EventRecord event;
        WaitNextEvent(everyEvent, &event, kSleepTicks, nullptr);
        if (filter && filter(dialog, &event, item)) return;
        // The filter may have closed the dialog even though it answered false.
        if (!GetDialogFromWindow(window)) return;
        if (StdFilterProc(dialog, &event, item)) return;
        WindowRef under = nullptr;
        if (event.what == mouseDown) {
            const WindowPartCode part = FindWindow(event.where, &under);
            if (under == window && part == inDrag) {
                DragWindow(window, event.where, nullptr);
                continue;
            }
            // A click elsewhere beeps and goes no further; otherwise DialogSelect could bring
            // another dialog to the front.
            if (under != window) {
                CurrentHost().Beep();
                continue;
            }
        }
        if (DialogSelect(&event, nullptr, item)) return;
    }
}

// --- Alerts

namespace {

constexpr int kSignSize = 32;
constexpr int kMargin = 16;
constexpr uint16_t kSecondIsDefault = 0x0008;

struct AlertSign : Control {
    AlertSign(WindowRef owner, const Rect& place, Look::Sign shown) : Control(owner, place), sign(shown) {}
    void draw() override { Look::alertSign(bounds, sign); }
    // Names no part, so a click on the sign hits no item.
    ControlPartCode partAt(Point) const override { return kControlNoPart; }
    Look::Sign sign;
};

// Half of the spare width goes to the left and a third of the spare height above: on a screen of
// 1000 by 800 from 0, 0, an alert of 400 by 200 lands at 300, 200.
void centreOnScreen(Rect& bounds) {
    const Rect screen = ScreenBounds();
    OffsetRect(&bounds, (RectWidthOf(screen) - RectWidthOf(bounds)) / 2 - bounds.left,
               (RectHeightOf(screen) - RectHeightOf(bounds)) / 3 - bounds.top);
}

DialogItemIndex runAlert(int16_t alertID, ModalFilterUPP filter, const Look::Sign* sign) {
    struct Record {
        Rect bounds;
        int16_t items;
        uint16_t stages;
    } record;
    Handle resource = GetResource('ALRT', alertID);
    if (!resource || GetHandleSize(resource) < static_cast<int32_t>(sizeof record)) return -1;
    std::memcpy(&record, *resource, sizeof record);
    Handle list = GetResource('DITL', record.items);
    Handle items = list;
    // NewDialog takes over the item list and DisposeDialog frees it, so the dialog gets a copy and
    // the resource stays intact for the next alert.
    if (!list || HandToHand(&items) != noErr) return -1;
    if (record.bounds.left == 0 && record.bounds.top == 0) centreOnScreen(record.bounds);

    constexpr int16_t kMovableDialogProc = 5;
    DialogRef dialog =
        NewDialog(nullptr, &record.bounds, nullptr, false, kMovableDialogProc, kFirstWindow, false, nullptr, items);
    if (!dialog) return -1;
    const WindowRef window = GetDialogWindow(dialog);
    SetDialogDefaultItem(dialog, record.stages & kSecondIsDefault ? 2 : 1);
    // Lets Escape answer an alert that names no cancel item.
    if (CountDITL(dialog) > 0 && DialogCancelItem(dialog) == 0) SetDialogCancelItem(dialog, 1);
    if (sign) {
        Rect place;
        SetRect(&place, kMargin, kMargin, kMargin + kSignSize, kMargin + kSignSize);
        ControlRef control = nullptr;
        MakeControl<AlertSign>(&control, window, &place, *sign);
    }
    ShowWindow(window);
    SelectWindow(window);
    DialogItemIndex item = 0;
    do {
        ModalDialog(filter, &item);
        int16_t kind = 0;
        GetDialogItem(dialog, item, &kind, nullptr, nullptr);
        // A hit on a text or another kind of item keeps the alert open. Item 0 means that the
        // dialog is gone or a filter ended it without a choice, which is answered as -1.
        if (item == 0 || kind == kButtonDialogItem) break;
    } while (true);
    DisposeDialog(dialog);
    return item == 0 ? DialogItemIndex{-1} : item;
}

DialogItemIndex runSign(int16_t alertID, ModalFilterUPP filter, Look::Sign sign) {
    return runAlert(alertID, filter, &sign);
}

} // namespace

DialogItemIndex Alert(int16_t alertID, ModalFilterUPP filter) { return runAlert(alertID, filter, nullptr); }
DialogItemIndex StopAlert(int16_t alertID, ModalFilterUPP filter) { return runSign(alertID, filter, Look::Sign::stop); }
DialogItemIndex NoteAlert(int16_t alertID, ModalFilterUPP filter) { return runSign(alertID, filter, Look::Sign::note); }
DialogItemIndex CautionAlert(int16_t alertID, ModalFilterUPP filter) {
    return runSign(alertID, filter, Look::Sign::caution);
}
