/*
 * Runs the choosers for opening and saving files and turns their answers into file specifications.
 * POpenFileDialog and PSaveFileDialog put the caller's wishes into a Chooser, which OnChooserEvent
 * gets back as its data pointer while the chooser runs; get_resource_filename and text_file_start
 * build on them. Remembered folders hold the volume's reference number negated, with 0 for none,
 * and the code that reads or writes them here relies on that. The New button of the resource-file
 * chooser works by cancelling it, and newPressed tells that from a real cancel.
 */
#include "Source/Dialogs/FileDialogs.h"

#include "Platform/Basics/FileTypes.h"
#include "Platform/Basics/Mounts.h"
#include "Platform/Basics/Resources.h"
#include "Platform/Basics/Text.h"
#include "Source/Core/FilledText.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Core/Signature.h"
#include "Source/Core/Utilities.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/DialogHooks.h"
#include "Source/Dialogs/DialogUtilities.h"

#include <algorithm>
#include <cctype>
#include <cstring>
#include <filesystem>
#include <span>

void DoUpdateEvent(EventRecord* event) { dialog_hooks.update_window(reinterpret_cast<WindowRef>(event->message)); }

// The chooser draws its own window, which the program would only mark as drawn.
void UpdateBelowChooser(const NavCBRec& chooser, UpdateEventProc update) {
    EventRecord* event = chooser.eventData.eventDataParms.event;
    if (event && event->what == updateEvt &&
        reinterpret_cast<WindowRef>(event->message) != GetDialogWindow(NavGetDialog(chooser.context)))
        update(event);
}

namespace {

constexpr size_t kLongestName = 100;
constexpr int16_t kNewButtonItems = 907;

// What a chooser's procedures need while it runs.
struct Chooser {
    // A view of the caller's array, which must last until the chooser is closed.
    std::span<const OSType> types;
    UpdateEventProc update = nullptr;
    NavEventUPP custom = nullptr;
    bool saves = false;
    std::string extension = {}; // of the name that was offered, for one that is typed without
};

// Empty for "Sky 1.2", whose end says nothing about the kind of file.
std::string ExtensionOf(const std::string& name) {
    const std::string extension = std::filesystem::path(name).extension().string();
    return extension.size() > 1 && std::isalpha(static_cast<unsigned char>(extension[1])) ? extension : "";
}

// With the usual extension where it has none, or that of another kind of file, as when one was clicked in the list.
std::string NameOfKind(std::string name, const std::string& usual) {
    const std::string own = ExtensionOf(name);
    OSType type = 0, wanted = 0;
    GetFileTypeFromExt(PStr(own), type);
    GetFileTypeFromExt(PStr(usual), wanted);
    // An ending gives way only when it belongs to a known type other than the usual one. With .png
    // as usual and .jpg known as another type, Sky.jpg becomes Sky.png; Sky 1.2 has no ending that
    // counts and becomes Sky 1.2.png; an unknown ending stays.
    if (!usual.empty() && type && type != wanted) name.resize(name.size() - own.size());
    return ExtensionOf(name).empty() ? name + usual : name;
}

// Owns the descriptor of the folder a chooser starts in, so it has to outlive the call that runs
// the chooser and cannot be copied, which would dispose of the descriptor twice. Get answers null
// when no folder is remembered or it can no longer be found.
class Location {
public:
    explicit Location(const SFDirectory* remembered) {
        FSRef folder;
        const bool known =
            remembered && remembered->volume != 0 &&
            FSMakeFSRef(static_cast<int16_t>(-remembered->volume), remembered->folder, nullptr, &folder) == noErr;
        if (known) AECreateDesc('fsrf', &folder, sizeof folder, &descriptor);
    }
    ~Location() { AEDisposeDesc(&descriptor); }
    Location(const Location&) = delete;
    Location& operator=(const Location&) = delete;
    AEDesc* Get() { return descriptor.dataHandle ? &descriptor : nullptr; }

private:
    AEDesc descriptor;
};

bool ShowItem(AEDesc* item, void* information, void* data, NavFilterModes) {
    const auto& chooser = *static_cast<const Chooser*>(data);
    return is_shown_in_chooser(item, *static_cast<const NavFileOrFolderInfo*>(information), chooser.types);
}

void OnChooserEvent(NavEventCallbackMessage message, NavCBRec* parameters, void* data) {
    const auto& chooser = *static_cast<const Chooser*>(data);
    // While saving, this happens at each message, so an overlong name is cut while the chooser is
    // still open. Where the chooser has no name to give, the step is skipped.
    if (std::string name;
        chooser.saves && NavCustomControl(parameters->context, kNavCtlGetEditFileName, &name) == noErr) {
        // The ending is put right only on acceptance, not in the middle of typing, and before
        // LimitFileName, because it can make the name longer.
        if (message == kNavCBAccept && !name.empty()) name = NameOfKind(name, chooser.extension);
        LimitFileName(name);
        NavCustomControl(parameters->context, kNavCtlSetEditFileName, &name);
    }
    if (message == kNavCBEvent) UpdateBelowChooser(*parameters, chooser.update ? chooser.update : DoUpdateEvent);
    if (chooser.custom) chooser.custom(message, parameters, data);
}

NavDialogOptions Options(const unsigned char* title) {
    NavDialogOptions options;
    NavGetDefaultDialogOptions(&options);
    options.dialogOptionFlags |= kNavNoTypePopup | kNavDontAutoTranslate;
    options.dialogOptionFlags &= ~(kNavAllowPreviews | kNavAllowMultipleFiles | kNavAllowStationery);
    std::string_view text = TextOf(title);
    if (text.ends_with('/')) text.remove_suffix(1);
    SetPascal(options.windowTitle, text);
    return options;
}

void Remember(SFDirectory* remembered, const FSSpec& file) {
    if (remembered) *remembered = {file.parID, static_cast<int16_t>(-file.vRefNum)};
}

// The New button of the resource-file chooser, at the right of the chooser's own area.
bool newPressed = false;

void AlignNewButton(const NavCBRec& parameters) {
    DialogRef dialog = NavGetDialog(parameters.context);
    // The added list stands after the chooser's own items, so the New button is taken to be the
    // dialog's last item.
    NSRightAlignControl(dialog, CountDITL(dialog), &parameters.customRect);
}

void OnNewButton(NavEventCallbackMessage message, NavCBRec* parameters, void*) {
    switch (message) {
    case kNavCBCustomize: {
        Rect& area = parameters->customRect;
        area.right = std::max<int16_t>(area.right, static_cast<int16_t>(area.left + 400));
        area.bottom = std::max<int16_t>(area.bottom, static_cast<int16_t>(area.top + 30));
        break;
    }
    case kNavCBStart: {
        // The flag outlives the chooser, so a press from an earlier run has to be cleared.
        newPressed = false;
        Handle items = GetResource('DITL', kNewButtonItems);
        if (items && NavCustomControl(parameters->context, kNavCtlAddControlList, items) == noErr)
            AlignNewButton(*parameters);
        break;
    }
    case kNavCBAdjustRect:
        AlignNewButton(*parameters);
        break;
    case kNavCBEvent: {
        int16_t firstItem = 0;
        NavCustomControl(parameters->context, kNavCtlGetFirstControlID, &firstItem);
        if (parameters->eventData.itemHit <= firstItem) break;
        // Set before the cancel, which makes POpenFileDialog answer false just as the Cancel
        // button would; get_resource_filename then looks at the flag.
        newPressed = true;
        NavCustomControl(parameters->context, kNavCtlCancel, nullptr);
        break;
    }
    default:
        break;
    }
}

} // namespace

bool is_shown_in_chooser(const AEDesc* item, const NavFileOrFolderInfo& info, std::span<const OSType> types) {
    if (item->descriptorType != 'fsrf' || !info.visible) return false;
    const auto isWanted = [&](OSType type) { return std::ranges::find(types, type) != types.end(); };
    OSType type = info.fileInfo.fdType;
    // Folders show whatever the types, so that the user can get through them to the files. An
    // empty list lets all visible files through.
    if (info.isFolder || types.empty() || isWanted(type)) return true;
    // The file's stored type was not a wanted one, so its extension gets the last word.
    FSRef file;
    if (AEGetDescData(item, &file, sizeof file) != noErr) return false;
    GetFileTypeFromExt(&file, type);
    return isWanted(type);
}

std::string usual_extension(OSType type) {
    constexpr size_t kLongestOfFormat = 4; // formats go by the short one, as in "eps", libraries by a word
    const char* known = GetExtFromFileType(type, true);
    if (!known) return {};
    // A long form of five letters or more is kept; one of up to four gives way to the short form.
    std::string extension = std::strlen(known) > kLongestOfFormat ? known : GetExtFromFileType(type, false);
    std::ranges::transform(extension, extension.begin(), [](unsigned char c) { return std::tolower(c); });
    return extension;
}

std::string text_of_folder_without(OSType type) {
    constexpr int16_t kNoFiles = 267;
    const std::string extension = usual_extension(type);
    if (extension.empty()) return {};
    return filled_text(UTF8FromMacRoman(IndexedString(kTextList, kNoFiles)), {extension});
}

void LimitFileName(std::string& name, size_t extra) {
    // Without a slash rfind answers npos, and adding 1 wraps that to 0, so only paths enter here.
    // Their folders stay whole and just the last part is limited.
    if (const size_t folder = name.rfind('/') + 1; folder > 0) { // a whole path may be typed
        std::string own = name.substr(folder);
        LimitFileName(own, extra);
        name.replace(folder, name.npos, own);
        return;
    }
    constexpr size_t kMostBytes = 240; // a companion's name is longer
    std::u32string text = UTF32FromUTF8(name);
    size_t longest = kLongestName + extra;
    // Turns the limit in bytes into one in letters by the name's average: 100 letters of 3 bytes
    // make 300 bytes, and 100 * 240 / 300 allows 80.
    if (name.size() > kMostBytes) longest = std::min(longest, text.size() * kMostBytes / name.size());
    if (text.size() <= longest) return;
    constexpr size_t kEarliestDot = 18;
    const size_t excess = text.size() - longest;
    const size_t dot = text.rfind('.');
    // The letters to drop are those just before the extension: of 110 with the dot at 105, 10 are
    // too many, so 95 to 104 go and the ending stays. A dot that stands too early, or has too few
    // letters before it, does not count, and the name loses its end.
    const size_t end = dot != std::string::npos && dot >= std::max(kEarliestDot, excess) ? dot : text.size();
    text.erase(end - excess, excess);
    name.clear();
    for (const char32_t letter : text)
        AppendUTF8(name, letter);
    // The average can mislead when the longer letters are the ones left, so the result is measured
    // again. A name still too long loses at least one letter each round, so this ends.
    LimitFileName(name, extra);
}

OSErr get_saved_directory(SFDirectory* directory, const SavedDirectory* saved) {
    *directory = {};
    std::string name = UTF8FromPascal(saved->volumeName);
    if (name.ends_with(':')) name.pop_back();
    // Nothing was saved, which is no error: the directory keeps volume 0, and Location reads that
    // as no folder.
    if (name.empty()) return noErr;
    for (const VolumeInfo& volume : MountedVolumes()) {
        // Volumes are matched by name, since a reference number may be another after the next
        // mounting.
        if (volume.name != name) continue;
        FSRef folder;
        const std::string path = PathFromParts(volume.vRefNum, saved->folder, nullptr);
        const bool is_far = !path.empty() && LeadsAway("/", path); // not looked at
        // A far folder is accepted unseen, so noErr does not prove that it still exists.
        const OSErr error = is_far ? OSErr{noErr} : FSMakeFSRef(volume.vRefNum, saved->folder, nullptr, &folder);
        if (error) return error;
        *directory = {saved->folder, static_cast<int16_t>(-volume.vRefNum)};
        return noErr;
    }
    return nsvErr;
}

void put_saved_directory(const SFDirectory* directory, SavedDirectory* saved) {
    *saved = {};
    const std::string volume = directory->volume ? VolumeName(static_cast<int16_t>(-directory->volume)) : "";
    // The record stays empty when the volume is not known, and get_saved_directory reads that as
    // nothing saved. The colon added below is the one it takes off.
    if (volume.empty()) return;
    PascalFromUTF8(saved->volumeName, volume + ':', 31);
    saved->folder = directory->folder;
}

bool POpenFileDialog(FSSpec* file, OSType& type, const unsigned char* title, int typeCount, const OSType* types,
                     UpdateEventProc update, NavEventUPP custom, SFDirectory* remembered) {
    Chooser chooser{.types = {types, static_cast<size_t>(typeCount)}, .update = update, .custom = custom};
    NavDialogOptions options = Options(title);
    if (typeCount > 0) options.emptyText = text_of_folder_without(types[0]);
    Location start(remembered);
    const ModalMenus menus;
    NavReplyRecord reply;
    const OSErr error = NavGetFile(start.Get(), &reply, &options, OnChooserEvent, nullptr, ShowItem, nullptr, &chooser);
    // The path has to become a file specification before NavDisposeReply gives up the reply.
    const bool chosen = error == noErr && reply.validRecord && SpecFromPath(reply.path, file) == noErr;
    NavDisposeReply(&reply);
    if (!chosen) return false;
    Remember(remembered, *file);
    FInfo info;
    type = FSpGetFInfo(file, &info) == noErr ? info.fdType : 0;
    return true;
}

bool PSaveFileDialog(FSSpec* file, const unsigned char* title, const unsigned char* defaultName, UpdateEventProc update,
                     NavEventUPP custom, OSType type, SFDirectory* remembered) {
    NavDialogOptions options = Options(title);
    options.savedFileName = UTF8FromPascal(defaultName);
    // The usual ending comes from the offered name: after Untitled.png, a plain Sky is saved as
    // Sky.png. An offered name without an ending adds none.
    Chooser chooser{.update = update, .custom = custom, .saves = true, .extension = ExtensionOf(options.savedFileName)};
    Location start(remembered);
    const ModalMenus menus;
    NavReplyRecord reply;
    const OSErr error = NavPutFile(start.Get(), &reply, &options, OnChooserEvent, type, kUmbraneSignature, &chooser);
    const bool chosen =
        error == noErr && reply.validRecord && FSSpecFromFullPathname(TQzStringUTF8::FromUTF8(reply.path), *file) == 0;
    NavDisposeReply(&reply);
    if (chosen) Remember(remembered, *file);
    return chosen;
}

bool get_resource_filename(const unsigned char* title, unsigned char* name, int16_t* vRefNum, int32_t* dirID,
                           OSType type1, OSType type2, OSType creator, SFDirectory* remembered) {
    std::vector<OSType> types{type1, type2};
    // A type of 0 stands for none; left in the list, it would let files without a type through.
    std::erase(types, 0);
    FSSpec file;
    OSType type = 0;
    if (!POpenFileDialog(&file, type, title, static_cast<int>(types.size()), types.data(), DoUpdateEvent, OnNewButton,
                         remembered)) {
        if (!newPressed) return false;
        Str255 prompt, defaultName;
        GetIndString(prompt, kMessageList, 7);
        GetIndString(defaultName, kMessageList, kUntitledMessage);
        if (!PSaveFileDialog(&file, prompt, defaultName, DoUpdateEvent, nullptr, type1, remembered)) return false;
        const auto make = [&] {
            // An old file of that name goes before the new one is made. If replace_file answers
            // false, the caller's name, vRefNum and dirID stay untouched.
            FSpDelete(&file);
            return create_resource_file(file.name, file.vRefNum, file.parID, type1, creator, true, nullptr) == noErr;
        };
        if (!dialog_hooks.replace_file(PathFromSpec(file), make)) return false;
    }
    pstrcpy(name, file.name);
    *vRefNum = file.vRefNum;
    *dirID = file.parID;
    return true;
}

TextFileResult text_file_start(unsigned char* name, int16_t& vRefNum, int32_t& dirID, const unsigned char* prompt,
                               OSType type, SFDirectory* saved, bool onlyThisType) {
    const OSType types[] = {type, 'TEXT'};
    // Plain text is offered besides the caller's type unless that is unwanted; when the type is
    // 'TEXT' itself, the first entry is enough.
    const int typeCount = onlyThisType || type == 'TEXT' ? 1 : 2;
    FSSpec file;
    OSType chosen = 0;
    if (!POpenFileDialog(&file, chosen, prompt, typeCount, types, DoUpdateEvent, nullptr, saved))
        return kTextFileCancelled;
    pstrcpy(name, file.name);
    vRefNum = file.vRefNum;
    dirID = file.parID;
    return text_file_start(name, vRefNum, dirID);
}
