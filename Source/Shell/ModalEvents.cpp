// Events of other windows while a modal dialog is up.
#include "Platform/Events/Keys.h"
#include "Platform/Host/Host.h"
#include "Source/Dialogs/Cursors.h"
#include "Source/Dialogs/DialogUtilities.h"
#include "Source/Dialogs/Monitors.h"
#include "Source/DocumentView/Display/DialogPreview.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/Palettes/PaletteLayout.h"
#include "Source/Palettes/PaletteWindows.h"
#include "Source/Program/ChangedSettings.h"
#include "Source/Program/StartFacts.h"
#include "Source/Program/WindowObjects.h"
#include "Source/Shell/EventLoop.h"
#include "Source/Shell/MenuBar.h"

// True only for the lifetime of a BesideDialog, that is, while another window's object handles an
// event under the dialog.
bool in_moveable_modal = false;
// Cleared at the start of each process_modal_event, so what is found here afterwards dates from
// the latest event at the earliest.
uint16_t changed_mask = 0;

namespace {

constexpr MenuID kApplicationMenu = 1;

// While a window's object deals with an event of its own beside the dialog.
class BesideDialog {
public:
    // The destructor writes false and not the former value, so one guard must not be made inside
    // another's scope: the inner one would end the state for both.
    BesideDialog() { in_moveable_modal = true; }
    ~BesideDialog() { in_moveable_modal = false; }
    BesideDialog(const BesideDialog&) = delete;
    BesideDialog& operator=(const BesideDialog&) = delete;
};

void TrackCursorBesideDialog(const EventRecord& event, WindowRef dialogWindow) {
    WindowRef window = nullptr;
    const bool inside = FindWindow(event.where, &window) == inContent;
    // The dialog's own window is never looked up. Without a preview it therefore falls through to
    // the plain arrow.
    window_object* object = inside && window != dialogWindow ? find_object(window) : nullptr;
    if (inside && window == dialogWindow && preview_p) {
        preview_null_event(LocalEvent(window, event));
    } else if (object && member(object, kEditObject | kFrameStackObject)) {
        Tessary::Umbrane::CCursor::set_cursor(kNotNowCursor);
    } else if (object) {
        const BesideDialog beside;
        object->track_cursor(LocalEvent(window, event));
    } else {
        set_arrow_cursor();
    }
}

void ChooseBesideDialog(const EventRecord& event) {
    set_arrow_cursor();
    const int32_t choice = MenuSelect(event.where);
    HiliteMenu(0);
    if (!choice) return;
    // MenuSelect gives the menu in the high half and the item in the low one, and 0 when nothing
    // was chosen. 0x00010003 is menu 1, item 3, and runs; 0x00010001 only beeps, as does a choice
    // from another menu.
    if (choice >> 16 == kApplicationMenu && (choice & 0xFFFF) != 1)
        do_menu(choice, static_cast<int16_t>(event.modifiers), nullptr);
    else
        SysBeep(1);
}

void PressBesideDialog(const EventRecord& event, DialogRef dialog) {
    WindowRef window = nullptr;
    const WindowPartCode part = FindWindow(event.where, &window);
    const bool own = window == GetDialogWindow(dialog);
    window_object* object = own ? nullptr : find_object(window);
    // Leaves before the two guards below are made, so a menu command runs with in_moveable_modal
    // still false.
    if (part == inMenuBar) return ChooseBesideDialog(event);

    const BesideDialog beside;
    const PressClosesList closes(object);
    switch (part) {
    case inContent:
        if (own) {
            preview_mouse_down(LocalEvent(window, event));
        } else if (!object || member(object, kFrameStackObject)) {
            SysBeep(1);
        } else if (!member(object, kEditObject)) {
            // Set before the press is passed on, so it already holds while mouse_down_event runs.
            mouse_up_object = object;
            SetPortWindowPort(window);
            object->mouse_down_event(LocalEvent(window, event));
            preview_inval();
        }
        return;
    case inDrag:
        // For the dialog itself `object` is null by design, so its window is dragged directly.
        if (object)
            object->drag(event);
        else if (own)
            DragWindow(window, event.where, &dragLimitRect);
        else
            SysBeep(1);
        return;
    case inGrow:
        if (object) object->grow(event);
        return;
    case inZoomIn:
    case inZoomOut:
        set_arrow_cursor();
        // TrackBox is true only when the button is released inside the box; letting go elsewhere
        // leaves the window as it was.
        if (TrackBox(window, event.where, part) && object) object->zoom(part == inZoomOut);
        return;
    default:
        set_arrow_cursor();
        SysBeep(1);
    }
}

void UpdateBesideDialog(const EventRecord& event, DialogRef dialog) {
    if (IsDialogEvent(&event)) {
        DialogRef hit = dialog;
        DialogItemIndex item = 0;
        DialogSelect(&event, &hit, &item);
        return;
    }
    const WindowRef window = reinterpret_cast<WindowRef>(event.message);
    // Done for a window without an object too. The pair empties the update region; without it the
    // same update event would come again and again.
    BeginUpdate(window);
    if (window_object* object = find_object(window)) {
        const PortGuard port(GetWindowPort(window));
        object->update_event(event);
    }
    EndUpdate(window);
}

} // namespace

void process_modal_event(const EventRecord& event, DialogRef dialog) {
    const ResFileScope texts(main_rsrcid);
    const WindowRef own = GetDialogWindow(dialog);
    dispose_global_tool_tip();
    changed_mask = 0;
    switch (event.what) {
    case nullEvent:
        TrackCursorBesideDialog(event, own);
        break;
    case mouseDown:
        PressBesideDialog(event, dialog);
        break;
    case keyDown:
    case autoKey: {
        const BesideDialog beside;
        // An open list has the first claim on a key. Only a key it declines goes on to the object
        // with the focus.
        if (selector_window_object* list = open_list(); !list || !list->key_down_event(event))
            key_to_obj_with_focus(event);
        preview_inval();
        break;
    }
    case updateEvt:
        // It may be for the tip, which has just gone.
        if (IsValidWindowPtr(reinterpret_cast<WindowRef>(event.message))) UpdateBesideDialog(event, dialog);
        break;
    case activateEvt:
        if (UmbrEditArea* area = UmbrEditArea::GetCurrent();
            area && area->GetWindow() != reinterpret_cast<WindowRef>(event.message))
            ActivateCurrentDocument(false);
        break;
    case osEvt:
        if (IsMouseMoved(event)) {
            ServePens();
            TrackCursorBesideDialog(event, own);
        } else if (event.message >> 24 == suspendResumeMessage) {
            SuspendOrResume(event);
            ActivateCurrentDocument(false);
        }
        break;
    default:
        break;
    }
    // Any event may have brought another window forward, so the dialog is put back in front. An
    // open list is the exception, since selecting the dialog would cover it.
    if (!open_list() && (FrontWindow() != own || !IsWindowHilited(own))) SelectWindow(own);
    // Handlers above may have left another port current, and the dialog's drawing relies on its
    // own.
    SetPort(GetDialogPort(dialog));
}

// Not null while keys belong to a palette field or an open list. Typing is asked about first, so
// it decides when both hold. WaitForItem tests only for null or not, to keep such keys from the
// dialog's own items.
char key_that_ends_beside_dialog() {
    return is_typing_in_palette() ? kReturnCharacter : open_list() ? kEscapeCharacter : '\0';
}

// Returns the item hit, 0 when `first` took the event, or cancel when the host has gone. Keys for
// palettes are diverted first, then `first` and the filter have their turn, and only then is the
// event shared out between the dialog and the other windows.
int16_t WaitForItem(DialogRef dialog, EventRecord* event, const std::function<bool(const EventRecord&)>& first) {
    constexpr int32_t kSleep = 10;
    int16_t item = 0;
    while (!CurrentHost().Gone()) {
        GetModalEvent(everyEvent, event, kSleep);
        const bool key = event->what == keyDown || event->what == autoKey;
        if (key && key_that_ends_beside_dialog()) {
            process_modal_event(*event, dialog);
            continue;
        }
        if (event->what == mouseDown && IsDialogEvent(event)) {
            deactivate_obj_with_focus();
            const PressClosesList closes(nullptr);
        }
        if (first && first(*event)) return 0;
        // Worked out before the filter, which gets the event by pointer and could alter it.
        const bool works = event->what == mouseDown || key;
        if (modal_event_filter(event, dialog, &item)) return item;
        // Only presses and keys for the dialog reach myDialogSelect. Its idle, update and activate
        // events also take the way through process_modal_event.
        if (!works || !IsDialogEvent(event))
            process_modal_event(*event, dialog);
        else if (myDialogSelect(event, dialog, &item))
            return item;
    }
    return kStdCancelItemIndex;
}
