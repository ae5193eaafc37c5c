// Dialogs and alerts made from resources, whose items are addressed by number from 1. The program sets check boxes and
// radio buttons itself; the layer only tells which item was hit.
//
// The keyboard reaches everything: Tab and Shift-Tab go from item to item, Space presses the one with the focus, Return
// the button with the focus or else the default one, Escape the one that cancels, and Alt with the first letter of a
// title presses its button.
#pragma once

#include "Platform/Controls/Controls.h"
#include "Platform/Text/TextEdit.h"

struct Dialog;
using DialogRef = Dialog*;
using DialogPtr = DialogRef;
using DialogItemIndex = int16_t;

// Kinds of items; 128 is added for disabled ones, which are drawn but never hit.
enum : int16_t {
    kUserDialogItem = 0,
    kControlDialogItem = 4,
    kButtonDialogItem = 4,
    kCheckBoxDialogItem = 5,
    kRadioButtonDialogItem = 6,
    kResourceControlDialogItem = 7,
    kStaticTextDialogItem = 8,
    kEditTextDialogItem = 16,
    kIconDialogItem = 32,
    kPictureDialogItem = 64,
    kItemDisableBit = 128,
};
inline constexpr int16_t kStdOkItemIndex = 1;
inline constexpr int16_t kStdCancelItemIndex = 2;

// Draws a user item. Kept whole in the item's handle.
using UserItemProcPtr = void (*)(DialogRef dialog, DialogItemIndex item);
using UserItemUPP = UserItemProcPtr;
inline UserItemUPP NewUserItemUPP(UserItemProcPtr procedure) { return procedure; }
inline void DisposeUserItemUPP(UserItemUPP) {}
inline Handle UserItemHandle(UserItemUPP procedure) { return reinterpret_cast<Handle>(procedure); }

// Sees every event first; true ends the round with `item`.
using ModalFilterProcPtr = bool (*)(DialogRef dialog, EventRecord* event, DialogItemIndex* item);
using ModalFilterUPP = ModalFilterProcPtr;

// --- Alerts. The item that ended it; -1 when the 'ALRT' or its items are missing.

// They replace ^0 to ^3 in texts of alerts and dialogs, and stay until changed; null leaves a text as it was.
void ParamText(ConstStr255Param text0, ConstStr255Param text1, ConstStr255Param text2, ConstStr255Param text3);
void ParamTextUTF8(int index, const std::string& text);
// A text with ^0 to ^3 replaced by those of ParamText, as dialogs show theirs; UTF-8.
std::string SubstituteParamText(const std::string& text);
// An empty rectangle in the loaded resource is centred; any other place is taken as it stands.
DialogItemIndex StopAlert(int16_t alertID, ModalFilterUPP filter);
DialogItemIndex NoteAlert(int16_t alertID, ModalFilterUPP filter);
DialogItemIndex CautionAlert(int16_t alertID, ModalFilterUPP filter);

// --- Dialogs

// From 'DLOG' and its 'DITL'; null when either is missing. `storage` is not used; behind -1 (or null) is in front.
inline const WindowRef kFirstWindow = reinterpret_cast<WindowRef>(intptr_t{-1});
DialogRef GetNewDialog(int16_t dialogID, void* storage, WindowRef behind);
// From an item list in memory, which the dialog then owns.
DialogRef NewDialog(void* storage, const Rect* bounds, ConstStr255Param title, bool visible, int16_t procID,
                    WindowRef behind, bool goAway, void* reference, Handle items);
void DisposeDialog(DialogRef dialog);

WindowRef GetDialogWindow(DialogRef dialog);
DialogRef GetDialogFromWindow(WindowRef window); // null for other windows
CGrafPtr GetDialogPort(DialogRef dialog);
OSStatus SetDialogDefaultItem(DialogRef dialog, DialogItemIndex item); // 0 for none
OSStatus SetDialogCancelItem(DialogRef dialog, DialogItemIndex item);
DialogItemIndex GetDialogDefaultItem(DialogRef dialog);

// --- Items

int16_t CountDITL(DialogRef dialog);
inline constexpr int16_t overlayDITL = 0;
inline constexpr int16_t appendDITLRight = 1;
inline constexpr int16_t appendDITLBottom = 2;
// Adds copies of the items and grows the window where the method says so.
void AppendDITL(DialogRef dialog, Handle items, int16_t method);

// The handle is the control of a control item, the procedure of a user item, the text of a text item. Items out of
// range give kind 0, null and an empty rectangle.
void GetDialogItem(DialogRef dialog, DialogItemIndex item, int16_t* kind, Handle* handle, Rect* area);
void SetDialogItem(DialogRef dialog, DialogItemIndex item, int16_t kind, Handle handle, const Rect* area);
// Lets the keyboard reach an item that the program draws: Space, the arrows, Home and End then hit it, and the event
// tells which. The drawing shows the focus.
void TakeKeysInUserItem(DialogRef dialog, DialogItemIndex item);
bool HasUserItemFocus(DialogRef dialog, DialogItemIndex item);
// Such an item has the focus from the start, unless another one does.
void BeginInUserItem(DialogRef dialog, DialogItemIndex item);
OSErr GetDialogItemAsControl(DialogRef dialog, DialogItemIndex item, ControlRef* control);
// The item there, counted from 0; -1 for none.
DialogItemIndex FindDialogItem(DialogRef dialog, Point local);
// Moves an item 16384 pixels to the right, and back.
void HideDialogItem(DialogRef dialog, DialogItemIndex item);
void ShowDialogItem(DialogRef dialog, DialogItemIndex item);
OSErr MoveDialogItem(DialogRef dialog, DialogItemIndex item, int16_t left, int16_t top);
OSErr SizeDialogItem(DialogRef dialog, DialogItemIndex item, int16_t width, int16_t height);

// Texts of static and edit items, by their handle: at most 255 bytes. Setting one keeps focus and selection sensible
// and redraws only that item.
void GetDialogItemText(Handle item, Str255 text);
void SetDialogItemText(Handle item, ConstStr255Param text);
// Gives an edit item the focus and selects everything, for a text that must be typed anew.
void SelectItemText(Handle item);
// Gives an edit item the focus; 0 to 32767 selects everything.
void SelectDialogItemText(DialogRef dialog, DialogItemIndex item, int16_t start, int16_t end);
DialogItemIndex GetDialogKeyboardFocusItem(DialogRef dialog); // -1 for none
DialogItemIndex GetDialogFocusedButton(DialogRef dialog);     // the push button; 0 for none

// --- Events

// Runs the program's other windows too, until an enabled item is hit; 0 when no event can come any more.
void ModalDialog(ModalFilterUPP filter, DialogItemIndex* item);
// Whether the event belongs to the dialog.
bool IsDialogEvent(const EventRecord* event);
// Types, tracks and draws; true when an enabled item was hit. The dialog is that of the event's window.
bool DialogSelect(const EventRecord* event, DialogRef* dialog, DialogItemIndex* item);
// Return, Enter, Escape and command-period press the default and the cancel button, shown as pressed for a moment.
bool StdFilterProc(DialogRef dialog, EventRecord* event, DialogItemIndex* item);

void DrawDialog(DialogRef dialog);
