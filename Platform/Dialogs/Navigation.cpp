/*
 * Runs the choosers for opening and saving as blocking calls and answers what the program's
 * procedure asks meanwhile. NavGetFile and NavPutFile build a NavChooser on the stack and hand it
 * to choose, which creates the dialog, finds a starting folder, runs it and fills the reply.
 * NavCustomControl works on that same chooser through its context, a plain pointer, so a context
 * must not be used after the call that made it has returned. The folder shown last is shared by
 * both kinds of chooser.
 */
#include "Platform/Dialogs/Navigation.h"

#include "Platform/Basics/Mounts.h"
#include "Platform/Basics/Text.h"
#include "Platform/Dialogs/Chooser.h"

#include <algorithm>

using namespace ChooserPaths;

namespace {

// Written after every finished run, a cancelled one too, and empty until then; choose skips it
// while empty.
std::string lastFolder;

// The folder, or the file, that a descriptor names; empty for none.
std::string pathOf(const AEDesc* location) {
    if (!location || location->descriptorType == typeNull) return {};
    if (location->descriptorType == typeFSRef) {
        FSRef ref;
        return AEGetDescData(location, &ref, sizeof ref) == noErr ? PathFromRef(ref) : std::string();
    }
    FSSpec spec;
    if (location->descriptorType != typeFSS || AEGetDescData(location, &spec, sizeof spec) != noErr) return {};
    // The first byte of the name is its length: with 0 the spec stands for the folder parID
    // itself.
    return spec.name[0] == 0 ? PathFromParts(spec.vRefNum, spec.parID, nullptr) : PathFromSpec(spec);
}

OSErr choose(NavChooser& chooser, const AEDesc* location, const std::string& name, NavReplyRecord* reply) {
    *reply = {};
    GrafPtr port = nullptr;
    GetPort(&port);
    if (!chooser.create()) return memFullErr;
    std::string start = pathOf(location), selected;
    if (!Answers(start)) start.clear();
    // The name has to be taken before `start` is cut down to its parent, or the file to select
    // would be lost.
    if (!start.empty() && !isFolder(start)) selected = nameOf(start), start = parentOf(start);
    // The first folder that answers and can be entered wins, so a location that has vanished falls
    // back to the last folder, then Documents, then the root.
    for (const std::string& folder : {start, lastFolder, FolderPath(kDocumentsFolderType), std::string("/")}) {
        if (!folder.empty() && Answers(folder) && chooser.goTo(folder)) break;
    }
    if (!selected.empty()) chooser.files->select(selected);
    if (chooser.purpose == NavChooser::Purpose::save) {
        chooser.setText(NavChooser::kName, chooser.firstName = name);
        chooser.selectName();
    } else {
        SetKeyboardFocus(chooser.window, chooser.files->control(), 1);
    }
    chooser.updateAccept();
    // The program adds its items here, before the first drawing, so they appear together with the
    // chooser's own.
    chooser.call(kNavCBStart);
    DrawDialog(chooser.dialog);
    ShowWindow(chooser.window);
    SelectWindow(chooser.window);
    chooser.run();
    chooser.call(kNavCBTerminate);
    // Read before DisposeDialog below, while the list still has its dialog.
    lastFolder = chooser.files->folder();
    if (chooser.accepted) {
        reply->validRecord = true;
        reply->replacing = chooser.replaces;
        reply->selection = chooser.result;
        reply->path = chooser.resultPath;
        if (chooser.purpose == NavChooser::Purpose::save)
            reply->saveFileName = UTF16FromUTF8(nameOf(chooser.resultPath));
    }
    DisposeDialog(chooser.dialog);
    SetPort(port);
    return chooser.accepted ? noErr : OSErr{userCanceledErr};
}

} // namespace

OSErr NavGetDefaultDialogOptions(NavDialogOptions* options) {
    *options = {};
    return noErr;
}

OSErr NavDisposeReply(NavReplyRecord* reply) {
    // Resetting the record afterwards leaves an empty descriptor, so no stale handle stays in the
    // reply.
    AEDisposeDesc(&reply->selection);
    *reply = {};
    return noErr;
}

OSErr NavGetFile(AEDesc* location, NavReplyRecord* reply, NavDialogOptions* options, NavEventUPP event,
                 NavPreviewUPP preview, NavObjectFilterUPP filter, const NavTypeList* types, void* data) {
    NavChooser chooser(NavChooser::Purpose::open, options ? *options : NavDialogOptions(), event, preview, filter,
                       types, data);
    return choose(chooser, location, {}, reply);
}

OSErr NavPutFile(AEDesc* location, NavReplyRecord* reply, NavDialogOptions* options, NavEventUPP event, OSType, OSType,
                 void* data) {
    NavChooser chooser(NavChooser::Purpose::save, options ? *options : NavDialogOptions(), event, nullptr, nullptr,
                       nullptr, data);
    // The name comes from the chooser's own options because `options` may be null.
    return choose(chooser, location, chooser.options.savedFileName, reply);
}

DialogRef NavGetDialog(NavContext context) { return context->dialog; }

OSErr NavCustomControl(NavContext context, NavCustomControlMessage message, void* parameter) {
    if (!context || !context->dialog) return paramErr;
    NavChooser& chooser = *context;
    switch (message) {
    case kNavCtlGetLocation:
        return describe(chooser.files->folder(), static_cast<AEDesc*>(parameter));
    case kNavCtlSetLocation:
        return chooser.goTo(pathOf(static_cast<AEDesc*>(parameter))) ? noErr : fnfErr;
    case kNavCtlGetSelection:
        *static_cast<AEDesc*>(parameter) = chooser.selectedItems();
        return noErr;
    case kNavCtlSetSelection:
        chooser.files->select(nameOf(pathOf(static_cast<AEDesc*>(parameter))));
        return noErr;
    case kNavCtlSelectCustomType: {
        const auto& wanted = *static_cast<NavMenuItemSpec*>(parameter);
        const auto& entries = chooser.options.popupExtension;
        const auto found = std::ranges::find_if(entries, [&](const NavMenuItemSpec& one) {
            return one.menuCreator == wanted.menuCreator && one.menuType == wanted.menuType;
        });
        if (found == entries.end() || !chooser.popup) return paramErr;
        // Menu items count from 1, so entry 0 of the extension is item 1.
        SetControl32BitValue(chooser.popup, static_cast<int32_t>(found - entries.begin() + 1));
        chooser.followPopup();
        return noErr;
    }
    case kNavCtlCancel:
        // Only a flag is set: the dialog lives on until choose disposes of it after run has
        // returned.
        chooser.finished = true;
        return noErr;
    case kNavCtlAccept:
        // Unlike cancelling, this leaves `finished` alone: it is a request, not yet an end.
        chooser.wantsAccept = true;
        return noErr;
    case kNavCtlAddControlList:
        // A negative number makes AppendDITL place the new items relative to the item of that
        // number, here the custom area.
        AppendDITL(chooser.dialog, static_cast<Handle>(parameter), -NavChooser::kCustomArea);
        return noErr;
    case kNavCtlGetFirstControlID:
        *static_cast<int16_t*>(parameter) = NavChooser::kOwnItems;
        return noErr;
    case kNavCtlGetEditFileName:
        *static_cast<std::string*>(parameter) = chooser.textOf(NavChooser::kName);
        return noErr;
    case kNavCtlSetEditFileName:
        chooser.changeName(*static_cast<std::string*>(parameter));
        return noErr;
    default:
        return paramErr;
    }
}
