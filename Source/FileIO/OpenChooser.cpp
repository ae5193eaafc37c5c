/*
 * Lets the user pick documents in the system's file chooser, and asks whether layers may be
 * converted. choose_documents shows the chooser again and again until there are files or the user
 * gives up. An OpenChooser lives for one showing: its static callbacks get it back from the data
 * pointer, filter the list by the chosen kind and fill in extra items about the selected file.
 * When the user asks for thumbnails, the chooser closes and leaves the folder in `browsed`, and
 * browser takes over; if that returns nothing, the chooser comes back in that folder.
 */
#include "Source/Dialogs/Alerts.h"
#include "Source/FileIO/DocumentDialogs.h"

#include "Platform/Basics/Resources.h"
#include "Platform/Basics/Text.h"
#include "Platform/Dialogs/FolderView.h"
#include "Source/Core/FilledText.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Dialogs/Cursors.h"
#include "Source/Dialogs/DialogHooks.h"
#include "Source/Dialogs/DialogUtilities.h"
#include "Source/Dialogs/FileDialogs.h"
#include "Source/FileIO/DocumentThumbnails.h"
#include "Source/FileIO/RememberedFolders.h"
#include "Source/Shell/ThumbnailBrowser.h"
#include "Source/Workspaces/Templates.h"

#include <algorithm>
#include <fstream>

namespace {

constexpr int16_t kItems = 904, kNoPictures = 155;
constexpr OSType kEveryType = '****';

// Apple event lists count from 1, so the next index is the number of files so far plus one. The
// first item that can't be had as an FSSpec ends the loop, as does the end of the list.
std::vector<FSSpec> FilesOf(const AEDescList& list) {
    std::vector<FSSpec> files;
    FSSpec file;
    AEKeyword keyword = 0;
    while (AEGetNthPtr(&list, static_cast<int32_t>(files.size() + 1), typeFSS, &keyword, nullptr, &file, sizeof file,
                       nullptr) == noErr)
        files.push_back(file);
    return files;
}

class OpenChooser {
public:
    explicit OpenChooser(std::span<const OSType> types) : types(types) {}

    // With a kind chosen in the menu the list of types shrinks to that one; the span then points
    // into the chooser itself, which outlives the dialog.
    static bool Shows(AEDesc* item, void* info, void* data, NavFilterModes) {
        const auto& chooser = *static_cast<const OpenChooser*>(data);
        const auto shown = chooser.filter == kEveryType ? chooser.types : std::span(&chooser.filter, 1);
        return is_shown_in_chooser(item, *static_cast<const NavFileOrFolderInfo*>(info), shown);
    }

    std::optional<FSRef> browsed; // the folder whose thumbnails the user wants to see

    static void OnEvent(NavEventCallbackMessage message, NavCBRec* parameters, void* data) {
        static_cast<OpenChooser*>(data)->Handle(message, *parameters);
    }

private:
    // Places of the items in the DITL, counted from 1. The chooser numbers them after its own, so
    // an item is addressed as `first` plus this.
    enum Item : int16_t { kThumbnails = 1, kSpare, kDimensions, kSize, kKind };

    void Handle(NavEventCallbackMessage message, NavCBRec& parameters) {
        const auto* parameter = parameters.eventData.eventDataParms.param;
        switch (message) {
        case kNavCBCustomize: {
            Rect& area = parameters.customRect;
            // Asks for a strip at least 24 pixels high; a larger one is left as it is.
            area.bottom = std::max<int16_t>(area.bottom, static_cast<int16_t>(area.top + 24));
            return;
        }
        // Without the items the chooser still works: has_items stays false and SetText does
        // nothing.
        case kNavCBStart:
            if (const ::Handle items = GetResource('DITL', kItems))
                has_items = NavCustomControl(parameters.context, kNavCtlAddControlList, items) == noErr &&
                            NavCustomControl(parameters.context, kNavCtlGetFirstControlID, &first) == noErr;
            return;
        case kNavCBEvent:
            UpdateBelowChooser(parameters);
            if (parameters.eventData.eventDataParms.event->what == mouseDown &&
                parameters.eventData.itemHit - first == kThumbnails)
                ShowThumbnails(parameters);
            return;
        case kNavCBSelectEntry:
            return Describe(parameters, *static_cast<const AEDescList*>(parameter));
        case kNavCBAdjustPreview:
            // `selected` is filled by Describe, and just for types whose preview has to be made
            // here.
            if (!selected.empty()) parameters.previewPicture = preview_of_file(selected[0]);
            return;
        case kNavCBPopupMenuSelect: {
            // Entry 0 stands for all types, and entry n for types[n - 1], as kind_entries numbers
            // them: 3 gives types[2].
            const OSType entry = static_cast<const NavMenuItemSpec*>(parameter)->menuType;
            filter = entry == 0 ? kEveryType : types[entry - 1];
            return;
        }
        default:
            return;
        }
    }

    // The chooser gives way to them, and comes back when none was chosen.
    void ShowThumbnails(const NavCBRec& parameters) {
        AEDesc location;
        if (NavCustomControl(parameters.context, kNavCtlGetLocation, &location) != noErr) return;
        FSRef folder;
        // Must be set before the cancel below: choose_documents tells by it that the user wants
        // thumbnails and hasn't given up.
        if (AEGetDescData(&location, &folder, sizeof folder) == noErr) browsed = folder;
        AEDisposeDesc(&location);
        NavCustomControl(parameters.context, kNavCtlCancel, nullptr);
    }

    // Kind and size of the selected file.
    void Describe(const NavCBRec& parameters, const AEDescList& selection) {
        constexpr int16_t kHighAndWide = 102, kWhenOpen = 103;
        std::string dimensions, size, kind_name;
        const std::vector<FSSpec> files = FilesOf(selection);
        // With several files or none, this stays 0 and the three texts stay empty, which wipes
        // what the last selection left there.
        OSType type = 0;
        const bool one = files.size() == 1 && get_cfs_type(&files[0], &type, false);
        selected = needs_own_preview(type) ? files : std::vector<FSSpec>();
        if (const document_kind* kind = one ? find_document_kind(UmbrFileType::type2sot(type)) : nullptr) {
            std::fstream in(PathFromSpec(files[0]), std::ios::in | std::ios::binary);
            int16_t rows = 0, columns = 0;
            if (in.good() && kind->measure(in, files[0], rows, columns)) {
                dimensions = filled_text(message_text(kHighAndWide), {std::to_string(rows), std::to_string(columns)});
                // Four bytes a pixel, counted in 64 bits: 3000 rows of 4000 columns take 48000000.
                size = filled_text(message_text(kWhenOpen), {ReadableSize(int64_t{rows} * columns * 4)});
                kind_name = chooser_name(*kind);
            }
        }
        SetText(parameters, kDimensions, dimensions);
        SetText(parameters, kSize, size);
        SetText(parameters, kKind, kind_name);
    }

    void SetText(const NavCBRec& parameters, Item item, const std::string& text) const {
        ::Handle handle = nullptr;
        if (has_items)
            GetDialogItem(NavGetDialog(parameters.context), static_cast<int16_t>(first + item), nullptr, &handle,
                          nullptr);
        if (handle) SetDialogItemText(handle, PStr(text));
    }

    std::span<const OSType> types;
    OSType filter = kEveryType;
    std::vector<FSSpec> selected; // one, or none
    bool has_items = false;
    int16_t first = 0;
};

// For each type its name, below one for all of them.
std::vector<NavMenuItemSpec> kind_entries(std::span<const OSType> types) {
    constexpr int16_t kAllReadable = 139;
    std::vector<NavMenuItemSpec> entries;
    NavMenuItemSpec entry;
    GetIndString(entry.menuItemName, kTextList, kAllReadable);
    entries.push_back(entry);
    for (const OSType type : types) {
        // The number of entries so far is this type's place in the list plus one, which Handle
        // turns back into an index.
        entry.menuType = static_cast<OSType>(entries.size());
        constexpr int16_t kMovie = 365; // the one type that is no kind of picture
        const document_kind* kind = find_document_kind(UmbrFileType::type2sot(type));
        SetPascal(entry.menuItemName, kind ? chooser_name(*kind) : message_text(kMovie));
        entries.push_back(entry);
    }
    return entries;
}

} // namespace

bool choose_documents(std::span<const OSType> types, SFDirectory& remembered, const unsigned char* title, FSSpec& file,
                      const OpenFurther& open_further) {
    NavDialogOptions options;
    NavGetDefaultDialogOptions(&options);
    options.dialogOptionFlags |=
        kNavDontAutoTranslate | kNavDontAddTranslateItems | kNavAllowPreviews | kNavSelectDefaultLocation;
    // Without a function for the further files there would be nobody to open them, so one file is
    // all that can be chosen.
    if (!open_further) options.dialogOptionFlags &= ~kNavAllowMultipleFiles;
    if (title)
        SetPascal(options.windowTitle, TextOf(title));
    else
        GetIndString(options.windowTitle, kMessageList, 8);
    options.popupExtension = kind_entries(types);
    options.emptyText =
        types.size() == 1 ? text_of_folder_without(types[0]) : UTF8FromMacRoman(message_text(kNoPictures));

    const ChooserPlace beside_the_usual = place_of_templates();
    std::vector<FSSpec> files;
    while (files.empty()) {
        AEDesc location;
        // Volumes are remembered with their sign turned, so -2 is kept as 2, and 0 means that no
        // folder is remembered yet.
        if (remembered.volume) set_stdfile_location(remembered.volume, remembered.folder, &location);
        // A new one for each round, so the menu of kinds starts at all types again and `browsed`
        // is empty.
        OpenChooser chooser(types);
        const ModalMenus menus;
        NavReplyRecord reply;
        const OSErr error = NavGetFile(&location, &reply, &options, OpenChooser::OnEvent, nullptr, OpenChooser::Shows,
                                       nullptr, &chooser);
        AEDisposeDesc(&location);
        if (error == noErr) files = FilesOf(reply.selection);
        NavDisposeReply(&reply);
        if (!files.empty()) break;
        // No files and no folder to browse means cancelled, or an error.
        if (!chooser.browsed) return false;
        int16_t volume = 0;
        if (FolderFromPath(PathFromRef(*chooser.browsed), &volume, &remembered.folder) != noErr) return false;
        remembered.volume = static_cast<int16_t>(-volume);
        files = browser(volume, remembered.folder, types, static_cast<bool>(open_further));
    }
    remembered = {files[0].parID, static_cast<int16_t>(-files[0].vRefNum)};
    set_stdfile_location(remembered.volume, remembered.folder);
    // The further files are opened here, before the first is handed back to the caller.
    for (size_t i = 1; i < files.size() && open_further; ++i)
        open_further(files[i]);
    file = files[0];
    return true;
}

bool ContinueWithLayerConversionDialog(int16_t id) {
    DialogRef dialog = GetCenterDialogNoShow(id);
    // A dialog that can't be had counts as agreement, so reading goes on.
    if (!dialog) return true;
    set_arrow_cursor();
    ShowWindow(GetDialogWindow(dialog));
    int16_t item = 0;
    while (item != kStdOkItemIndex && item != kStdCancelItemIndex)
        ModalDialog(draws_others, &item);
    DisposeDialog(dialog);
    set_wait_cursor();
    return item == kStdOkItemIndex;
}
