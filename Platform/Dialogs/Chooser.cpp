/*
 * Runs a chooser of files once its window exists: takes each event, serves it to the dialog, moves
 * between folders and tells the program through one callback. The loop in run goes on until
 * finished is set, the window is gone or the host has gone. goTo is the way into another folder
 * that keeps file list, path field and list of places in step. A change of selection comes back
 * through selectionChanged, which tells the program, sets the time for the next preview and
 * settles whether the accept button is active.
 */
#include "Platform/Dialogs/Chooser.h"

#include "Platform/Basics/Mounts.h"
#include "Platform/Events/Keys.h"
#include "Platform/Events/LateInput.h"
#include "Platform/Host/Host.h"
#include "Platform/Windows/Cursors.h"

#include <algorithm>

using namespace ChooserPaths;

// Does nothing without an event procedure, so callers needn't ask first. The same record serves
// for every message, and the program can write into it: callers read customRect or refused from it
// afterwards.
void NavChooser::call(NavEventCallbackMessage message, void* parameter, EventRecord* event, DialogItemIndex item) {
    if (!eventProc) return;
    record.context = this;
    record.window = window;
    record.eventData.eventDataParms = {event, parameter};
    record.eventData.itemHit = item;
    eventProc(message, &record, data);
}

bool NavChooser::shows(const std::string& path, bool folder) {
    const std::string name = nameOf(path);
    const bool visible = !name.starts_with('.');
    if (!visible && !(options.dialogOptionFlags & kNavAllowInvisibleFiles)) return false;
    if (purpose == Purpose::folder && !folder) return false;
    const auto isListed = [this](OSType type) { return std::ranges::find(types, type) != types.end(); };
    // Without a filter of the program, folders pass, and so do all files when no types are listed
    // or '****' is among them.
    if (!filter && (folder || types.empty() || isListed('****'))) return true;
    NavFileOrFolderInfo info{.isFolder = folder, .visible = visible};
    // May run twice for one file: first before its information is read, then again once
    // GetFileInfo has filled info, which is captured by reference. The program's filter must
    // therefore bear being asked twice about the same file.
    const auto isOfUse = [&] {
        if (!filter) return isListed(info.fileInfo.fdType);
        AEDesc item;
        if (describe(path, &item) != noErr) return false;
        const bool answer = filter(&item, &info, data, 0);
        AEDisposeDesc(&item);
        return answer;
    };
    // Most names say enough. Only the other files are opened, which takes its time on a distant disk.
    return isOfUse() || (!folder && GetFileInfo(path, &info.fileInfo) == noErr && isOfUse());
}

// A folder that is none of the places gives a count of 0, and assigning no items clears the mark.
// Otherwise the id is the index plus 1: the third place has id 3.
void NavChooser::markPlace(const std::string& folder) {
    // While this is set, the notification of the list ignores the selection. Without it the mark
    // would count as a click and lead through goToPlace to goTo and back here.
    followsFolder = true;
    const auto place = std::ranges::find(places, folder, &Place::path);
    const auto id = static_cast<DataBrowserItemID>(place - places.begin() + 1);
    SetDataBrowserSelectedItems(placeList, place == places.end() ? 0 : 1, &id, kDataBrowserItemsAssign);
    followsFolder = false;
}

// The click has moved the mark already, so it is put back on the folder still shown when the place
// can't be reached.
void NavChooser::goToPlace(const std::string& folder) {
    if (!answers(folder) || !goTo(folder)) markPlace(files->folder());
}

// On false nothing has changed in the path field or the places. The descriptor for the program
// lives only as long as the call.
bool NavChooser::goTo(const std::string& folder) {
    if (!files->show(folder)) return false;
    setText(kPath, folder);
    markPlace(folder);
    AEDesc location;
    if (describe(folder, &location) == noErr) {
        call(kNavCBNewLocation, &location);
        AEDisposeDesc(&location);
    }
    return true;
}

// From /a/b this shows /a with b selected. The old folder is copied first, because goTo changes
// what files->folder() gives.
void NavChooser::goUp() {
    const std::string from = files->folder();
    if (goTo(parentOf(from))) files->select(nameOf(from));
}

// The caller owns the list and disposes of it, unless it becomes the result. This asks the free
// function Answers, since the method answers would put up a message at a mere selection.
AEDescList NavChooser::selectedItems() const {
    AEDescList list;
    AECreateList(&list);
    for (const FolderItem* item : files->selection()) {
        const std::string path = files->pathOf(*item);
        if (!item->isFolder || Answers(path)) add(path, list);
    }
    return list;
}

void NavChooser::selectionChanged() {
    // Still null while create is making the FolderView, should an event come from its
    // construction.
    if (!files) return;
    const std::vector<const FolderItem*> chosen = files->selection();
    if (!chosen.empty()) setText(kPath, files->folder()); // what was typed there no longer counts
    if (purpose == Purpose::save && chosen.size() == 1 && !chosen[0]->isFolder) setText(kName, chosen[0]->name);
    AEDescList list = selectedItems();
    call(kNavCBSelectEntry, &list);
    AEDisposeDesc(&list);
    previewSoon();
    updateAccept();
}

// A folder chooser can be accepted with nothing selected, as the shown folder is an answer itself.
// Saving needs a name and opening a selection, unless a path has been typed.
void NavChooser::updateAccept() {
    const ControlRef button = field(kAccept);
    const bool possible = purpose == Purpose::folder || pathTyped() ||
                          (purpose == Purpose::save ? !textOf(kName).empty() : !files->selection().empty());
    // run comes here after every served event, so the button is touched only when its state
    // changes.
    if (possible != IsControlActive(button)) possible ? ActivateControl(button) : DeactivateControl(button);
}

bool NavChooser::hasFocus(ControlRef control) const {
    ControlRef focus = nullptr;
    GetKeyboardFocus(window, &focus);
    return focus == control;
}

void NavChooser::hit(DialogItemIndex item, EventRecord& event) {
    switch (item) {
    case kAccept:
        return accept();
    case kCancel:
        call(kNavCBCancel);
        finished = true;
        return;
    case kUp:
        return goUp();
    case kNewFolder:
        return makeFolder();
    default:
        // The program's items are told like clicks, also when a key has hit them.
        if (item > kOwnItems) {
            event.what = mouseDown;
            call(kNavCBEvent, nullptr, &event, item);
        }
    }
}

// The program follows presses in items that it draws itself.
bool NavChooser::pressOwnItem(EventRecord& event) {
    // True means that the program has had the press, and run doesn't serve it to the dialog any
    // more.
    WindowRef under = nullptr;
    if (event.what != mouseDown || FindWindow(event.where, &under) != inContent || under != window) return false;
    const PortGuard port(GetWindowPort(window));
    Point local = event.where;
    GlobalToLocal(&local);
    // FindDialogItem counts from 0 and gives -1 where no item lies, so the sum is an item number
    // or 0.
    const auto item = static_cast<DialogItemIndex>(FindDialogItem(dialog, local) + 1);
    int16_t kind = 0;
    GetDialogItem(dialog, item, &kind, nullptr, nullptr);
    const bool inPreview = previewProc && PtInRect(local, &record.previewRect);
    // The disable bit is masked out first: a user item counts whether or not it is disabled.
    if (!inPreview && (item <= kOwnItems || (kind & ~kItemDisableBit) != kUserDialogItem)) return false;
    call(kNavCBEvent, nullptr, &event, item);
    return true;
}

void NavChooser::followPopup() {
    // Comparing values instead of watching clicks also notices a choice made by key.
    if (!popup || GetControl32BitValue(popup) == shownEntry) return;
    shownEntry = GetControl32BitValue(popup);
    // Menu values start at 1 and the vector at 0: value 2 hands over popupExtension[1].
    call(kNavCBPopupMenuSelect, &options.popupExtension[shownEntry - 1]);
    if (purpose != Purpose::save) files->refresh();
    if (hasFocus(nullptr)) goOnInFolder(); // who has clicked the way to a kind types the name next
}

bool NavChooser::isKeyIn(ControlRef control, const EventRecord& event, char key) const {
    return event.what == keyDown && hasFocus(control) && (event.message & charCodeMask) == static_cast<uint32_t>(key);
}

// Who has clicked the way to a folder types the name next, or that of a file in it.
void NavChooser::goOnWithName(const std::string& before) const {
    if (hasFocus(placeList) || (purpose == Purpose::save && files->folder() != before)) goOnInFolder();
}

void NavChooser::run() {
    const ModalLoop modal(window);
    InitCursor(); // a key may have opened it while the pointer was a tool
    while (!finished && GetDialogFromWindow(window) && !CurrentHost().Gone()) {
        EventRecord event;
        WaitNextEvent(kModalEvents, &event, kModalSleepTicks, nullptr);
        updatePreview();
        // Presses and keys are left out here; the program hears of those that concern its items
        // from pressOwnItem and hit.
        if (event.what != mouseDown && event.what != keyDown && event.what != autoKey)
            call(kNavCBEvent, nullptr, &event);
        if (finished) break;
        const std::string before = files->folder();
        DialogItemIndex item = 0;
        // Who types one of these begins a path, which takes the place of the shown one.
        if (isKeyIn(files->control(), event, '/') || isKeyIn(files->control(), event, '~'))
            SelectDialogItemText(dialog, kPath, 0, 32767);
        if (isKeyIn(files->control(), event, '\b')) {
            goUp();
        } else if ((isKeyIn(field(kPath), event, kReturnCharacter) || isKeyIn(field(kPath), event, kEnterCharacter)) &&
                   !pathTyped()) {
            goOnInFolder(); // it is shown already
        } else if (!pressOwnItem(event) && !finished && ServeModalEvent(dialog, &event, &item)) {
            hit(item, event);
        }
        followPopup();
        updateAccept();
        // The file list merely sets wantsAccept from within its own callback. Accepting waits
        // until the event is served, because it may change the folder that the list is showing.
        if (std::exchange(wantsAccept, false) && !finished) accept();
        if (event.what == mouseDown && !finished) goOnWithName(before);
    }
}
