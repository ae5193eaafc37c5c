#include "Source/Dialogs/Alerts.h"
#include "Source/FileIO/DocumentDialogs.h"

#include "Platform/Basics/FileTypes.h"
#include "Platform/Basics/Mounts.h"
#include "Platform/Basics/Resources.h"
#include "Platform/Basics/Text.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Core/ScopedValue.h"
#include "Source/Dialogs/DialogHooks.h"
#include "Source/Dialogs/FileDialogs.h"
#include "Source/Document/Picture.h"
#include "Source/FileIO/Frames/FrameStack.h"
#include "Source/FileIO/OpenAndSave.h"
#include "Source/FileIO/RememberedFolders.h"
#include "Source/Program/Preferences.h"
#include "Source/Workspaces/Templates.h"

#include <algorithm>
#include <filesystem>

int16_t sot = UmbrFileType::Riff;
canvas* so_picture = nullptr;
int16_t so_uncompressed = 0;
int16_t so_savemask = 1;
int16_t so_append = 1;

namespace {

constexpr int16_t kItems = 905;
constexpr OSType kKindEntry = 'extn'; // in the pop-up
constexpr uint8_t kExtension = 4;     // that the chooser appends; it does not count for the length of a name

bool IsWritten(int16_t kind) {
    const document_kind* found = find_document_kind(kind);
    return found && found->write;
}

// One may be clicked in the list, for its name.
bool IsMovie(const unsigned char* name) {
    OSType type = 0;
    GetFileTypeFromExt(name, type);
    return type == kFrameStackType || type == 'MooV';
}

class SaveChooser {
public:
    explicit SaveChooser(const file_save_settings& settings)
        : lowercase(settings.lowercase != 0),
          may_append(settings.append_mode != kAlways && settings.append_mode != kNever) {
        so_append = settings.append_mode == kAlways || (may_append && settings.last_append);
    }

    // An extension that stands for a kind of document gives way to that of the chosen one.
    std::string NameAfterKind(std::string typed) const {
        const size_t name_begins = typed.rfind('/') + 1; // a whole path may be typed
        const std::string folder = typed.substr(0, name_begins);
        typed.erase(0, name_begins);
        LimitFileName(typed, kExtension);
        Str255 name; // in UTF-8; only its end is looked at
        SetPascal(name, typed);
        const int16_t kind = get_file_type(name);
        if (kind != UmbrFileType::None || IsMovie(name)) remove_extension(name);
        if (so_append) append_extension(name, sot, lowercase);
        const std::string complete(TextOf(name));
        // "tiff" and "jpeg" are as good as the shorter ones.
        return folder + (so_append && kind == sot && complete.size() < typed.size() ? typed : complete);
    }

    static void OnEvent(NavEventCallbackMessage message, NavCBRec* parameters, void* data) {
        static_cast<SaveChooser*>(data)->Handle(message, *parameters);
    }

private:
    enum Mode : int16_t { kAlways = 1, kNever = 2 };
    enum Item : int16_t { kUncompressed = 1, kSaveMask, kLabel, kAppend, kLowercase };

    void Handle(NavEventCallbackMessage message, NavCBRec& parameters) {
        context = parameters.context;
        switch (message) {
        case kNavCBCustomize: {
            Rect& area = parameters.customRect;
            area.bottom = std::max<int16_t>(area.bottom, static_cast<int16_t>(area.top + 48));
            return;
        }
        case kNavCBStart:
            return Start();
        case kNavCBSelectEntry: // what is clicked in the list is nobody's typing, and a typed way to a folder no name
            if (const std::string name = Name(); !name.starts_with('~') && name.find('/') == name.npos) {
                if (name != last_shown && get_file_type(PStr(name)) != UmbrFileType::None) offered = last_shown = name;
                KeepName();
            }
            break;
        case kNavCBNewLocation: // a way that was typed before it no longer leads there
            kept.erase(0, kept.rfind('/') + 1);
            break;
        case kNavCBPopupMenuSelect:
            ChooseKind(static_cast<int16_t>(
                static_cast<const NavMenuItemSpec*>(parameters.eventData.eventDataParms.param)->menuType + 1));
            ShowOptions();
            if (follows_typing) return;
            FollowKind();
            return KeepName();
        case kNavCBAccept:
            // Who types only an extension doesn't mean a hidden file, which no chooser shows.
            if (const std::string name = Name(), whole = kept + name.substr(0, name.find('.', 1));
                name.starts_with('.') && !kept.empty() && NamesKind(whole))
                SetName(whole);
            KeepName(); // the chooser may ask for another kind
            if (const int16_t elsewhere = AlertForTyped(Name()); (parameters.refused = elsewhere != 0))
                return void(note_alert(elsewhere));
            ChooseKind(TypedKind());
            if (so_append) FollowKind();
            LimitName();
            if (!Answers(Path())) return; // the chooser says so
            parameters.refused = refuse_file_of_another_window(Path(), so_picture);
            return;
        case kNavCBEvent:
            UpdateBelowChooser(parameters);
            if (parameters.eventData.eventDataParms.event->what == mouseDown) Hit(parameters.eventData.itemHit - first);
            FollowTyping();
            break;
        default:
            break;
        }
        if (message != kNavCBTerminate) LimitName();
    }

    void Start() {
        if (const ::Handle items = GetResource('DITL', kItems))
            has_items = NavCustomControl(context, kNavCtlAddControlList, items) == noErr &&
                        NavCustomControl(context, kNavCtlGetFirstControlID, &first) == noErr;
        ShowKind(sot);
        ShowOptions();
        if (has_items && !emptyqueue(&so_picture->user_masks))
            ShowDialogItem(NavGetDialog(context), static_cast<int16_t>(first + kSaveMask));
        offered = last_shown = Name();
        KeepName();
    }

    void ShowKind(int16_t kind) const {
        NavMenuItemSpec entry;
        entry.menuCreator = kKindEntry;
        entry.menuType = static_cast<OSType>(kind - 1);
        NavCustomControl(context, kNavCtlSelectCustomType, &entry);
    }

    static void ChooseKind(int16_t kind) {
        if (kind != sot) so_savemask = kind != UmbrFileType::Tiff;
        sot = kind;
    }

    void Hit(int item) {
        switch (item) {
        case kUncompressed:
            so_uncompressed = !so_uncompressed;
            break;
        case kSaveMask:
            so_savemask = !so_savemask;
            break;
        case kAppend:
            if (may_append) so_append = !so_append;
            break;
        case kLowercase:
            lowercase = !lowercase;
            break;
        default:
            return;
        }
        ShowOptions();
        if (item == kAppend || item == kLowercase) FollowKind();
    }

    // What a format leaves no choice about shows as it will be.
    void ShowOptions() {
        const bool native = sot == UmbrFileType::Riff, layered = native || sot == UmbrFileType::Photoshop;
        const bool compresses = sot == UmbrFileType::Gif || sot == UmbrFileType::Jpeg;
        const bool has_alpha = sot == UmbrFileType::Photoshop || sot == UmbrFileType::Tiff;
        Show(kUncompressed, layered, layered ? so_uncompressed != 0 : !compresses);
        Show(kSaveMask, has_alpha, has_alpha ? so_savemask != 0 : native);
        Show(kAppend, may_append, so_append != 0);
        Show(kLowercase, so_append != 0, lowercase);
    }

    void Show(Item item, bool enabled, bool on) {
        ControlRef box = nullptr;
        if (!has_items ||
            GetDialogItemAsControl(NavGetDialog(context), static_cast<int16_t>(first + item), &box) != noErr)
            return;
        SetControlValue(box, on);
        enabled ? ActivateControl(box) : DeactivateControl(box);
    }

    std::string Name() const {
        std::string name;
        NavCustomControl(context, kNavCtlGetEditFileName, &name);
        return name;
    }
    std::string Path() const {
        AEDesc location;
        FSRef folder;
        const bool known = NavCustomControl(context, kNavCtlGetLocation, &location) == noErr &&
                           AEGetDescData(&location, &folder, sizeof folder) == noErr;
        AEDisposeDesc(&location);
        return known ? PathFromRef(folder) + '/' + Name() : Name();
    }
    void SetName(std::string name) const { NavCustomControl(context, kNavCtlSetEditFileName, &name); }

    // Without its extension, for one that is typed in its place.
    void KeepName() {
        const std::string name = without_extension(Name());
        if (!name.starts_with('.')) kept = AlertForTyped(name) ? name.substr(0, name.rfind('.')) : name;
    }

    void FollowKind() {
        SetName(NameAfterKind(Name()));
        replaced.clear();
    }

    // The kind that stands before the extension, as in "poster.jpg.rif".
    static int16_t InnerKind(const std::string& of, std::string* without_last = nullptr) {
        Str255 name;
        SetPascal(name, of);
        if (get_file_type(name) == UmbrFileType::None) return UmbrFileType::None;
        remove_extension(name);
        if (without_last) *without_last = std::string(TextOf(name));
        return get_file_type(name);
    }

    // Only the name is selected at first, so an extension may be typed before the one that stands there. It takes that
    // one's place, which comes back when the user goes on typing. So does one that is typed behind it, but for good.
    void ShowOneExtension() {
        const std::string shown = Name(), before = std::exchange(last_shown, shown);
        std::string name;
        if (const int16_t inner = InnerKind(shown, &name); inner != InnerKind(offered) && IsWritten(inner)) {
            const std::string last = shown.substr(name.size());
            const bool behind = !before.ends_with(last);
            if (behind) name.replace(name.rfind('.'), std::string::npos, last);
            replaced = behind ? std::string() : last;
            SetName(name);
        } else if (!replaced.empty() && get_file_type(PStr(shown)) == UmbrFileType::None) {
            SetName(shown + std::exchange(replaced, {}));
        }
    }

    // The name follows the pop-up, so an extension of another kind has been typed after it was last used.
    int16_t TypedKind() {
        ShowOneExtension();
        const int16_t typed = get_file_type(PStr(Name()));
        return IsWritten(typed) ? typed : sot;
    }

    // What is asked about the kind shows at once.
    void FollowTyping() {
        const int16_t typed = TypedKind();
        if (typed == sot) return;
        const ScopedValue typing(follows_typing, true);
        ShowKind(typed);
    }

    // The extension before that of a kind of document, as in "poster.pdf.rif".
    static std::string OtherExtension(const std::string& of) {
        Str255 name;
        SetPascal(name, of);
        if (get_file_type(name) != UmbrFileType::None) remove_extension(name);
        std::string extension = std::filesystem::path(TextOf(name)).extension().string();
        std::ranges::transform(extension, extension.begin(), [](unsigned char c) { return std::tolower(c); });
        return extension;
    }

    // Says where a kind of file is made that the user has typed and that isn't here; 0 for others.
    int16_t AlertForTyped(const std::string& name) const {
        constexpr std::pair<std::string_view, int16_t> kElsewhere[] = {{".eps", 1933}, {".pdf", 1939}, {".png", 1940}};
        const std::string typed = OtherExtension(name);
        const auto* found = std::ranges::find(kElsewhere, typed, &std::pair<std::string_view, int16_t>::first);
        return found == std::end(kElsewhere) || typed == OtherExtension(offered) ? 0 : found->second;
    }
    bool NamesKind(const std::string& name) const {
        return get_file_type(PStr(name)) != UmbrFileType::None || AlertForTyped(name) != 0;
    }

    void LimitName() const {
        std::string name = Name();
        LimitFileName(name, so_append && is_right_extension(PStr(name), sot) ? kExtension : 0);
        SetName(name);
    }

    NavContext context = nullptr;
    bool has_items = false;
    int16_t first = 0;
    std::string offered; // the name at the start, or of the file that was chosen in the list
    std::string last_shown;
    std::string kept;     // the last whole name, for an extension that is typed in its place
    std::string replaced; // the extension that gave way to a typed one
    bool follows_typing = false;
    bool lowercase;
    bool may_append;
};

// The kinds of documents to choose from stand in a pop-up.
NavDialogOptions OptionsWithKinds() {
    NavDialogOptions options;
    NavGetDefaultDialogOptions(&options);
    options.dialogOptionFlags |= kNavDontAutoTranslate | kNavSelectDefaultLocation;
    options.dialogOptionFlags &= ~kNavAllowStationery;
    GetIndString(options.message, kMessageList, 9);
    const auto kinds = document_kinds();
    for (size_t i = 0; i < kinds.size(); ++i) {
        if (!kinds[i].write) continue;
        NavMenuItemSpec entry;
        entry.menuCreator = kKindEntry;
        entry.menuType = static_cast<OSType>(i);
        constexpr int16_t kForPhones = 650;
        SetPascal(entry.menuItemName, kinds[i].type == 'JPEG' ? message_text(kForPhones) : chooser_name(kinds[i]));
        options.popupExtension.push_back(entry);
    }
    return options;
}

// Beside the document's own file; a document without one, or a template, goes where the user has saved last.
SFDirectory StartingFolder(const canvas& doc) {
    const std::string own = doc.getPathPOSIX().UTF8();
    if (!Answers(own)) return {}; // the chooser knows others
    int16_t volume = 0;
    int32_t folder = 0;
    FSRef file;
    const bool has_file = doc.save_state || RefFromPath(doc.getFullPathPOSIX().UTF8(), &file) == noErr;
    if (has_file && !holds_users_templates(own) && FolderFromPath(own, &volume, &folder) == noErr)
        return {folder, static_cast<int16_t>(-volume)};
    const SavedSFState& folders = *SavedSFState::GetInstance();
    return folders.SaveAs.volume ? folders.SaveAs : folders.Open;
}

// The document has its place, name and kind from the chooser now, and the next one is offered the same folder; but not
// that of the templates, with which it may have begun.
void TakeChoice(canvas* doc, const std::string& path) {
    const size_t slash = path.rfind('/') + 1;
    doc->setPathPOSIX(TQzStringUTF8::FromUTF8(path.substr(0, slash)));
    doc->setNameOnDisk(TQzStringUTF8::FromUTF8(path.substr(slash)));
    doc->uncompressed = so_uncompressed;
    doc->file_type->SetFileType(sot);
    if (holds_users_templates(path.substr(0, slash))) return;
    int16_t volume = 0;
    SFDirectory& chosen = SavedSFState::GetInstance()->SaveAs;
    if (FolderFromPath(path.substr(0, slash), &volume, &chosen.folder) == noErr)
        chosen.volume = static_cast<int16_t>(-volume);
    set_stdfile_location(chosen.volume, chosen.folder);
}

} // namespace

bool get_save_file(canvas* doc, bool first, const std::string& own_file) {
    if (first) {
        const int16_t kind = doc->file_type->GetFileType();
        sot = IsWritten(kind) ? kind : int16_t{UmbrFileType::Riff};
        so_picture = doc;
        so_uncompressed = doc->uncompressed;
        so_savemask = keeps_channels(*doc);
    }
    AEDesc location;
    const SFDirectory start = StartingFolder(*doc);
    if (start.volume) set_stdfile_location(start.volume, start.folder, &location);
    file_save_settings settings;
    read_filesave_settings(&settings);
    SaveChooser chooser(settings);
    NavDialogOptions options = OptionsWithKinds();
    options.ownFile = doc->getFullPathPOSIX().UTF8() == doc->kept_in ? doc->kept_in : own_file;
    options.savedFileName = chooser.NameAfterKind(doc->getNameOnDisk().UTF8());
    const ChooserPlace beside_the_usual = place_of_templates();
    const ModalMenus menus;
    NavReplyRecord reply;
    const OSErr error =
        NavPutFile(&location, &reply, &options, SaveChooser::OnEvent, UmbrFileType::sot2type(sot), '****', &chooser);
    AEDisposeDesc(&location);
    const std::string path = reply.path;
    NavDisposeReply(&reply);
    if (error != noErr || path.empty()) return false;

    settings.last_append = so_append;
    write_filesave_settings(&settings);
    TakeChoice(doc, path);
    return true;
}

// --- Settings: six numbers, of which the last two lie in the file with their low byte first

namespace {
constexpr ResType kSettings = 'KVVE';
constexpr int32_t kSettingsSize = 12;

template <typename Settings, typename Field>
void for_each_field(Settings& s, Field field) {
    for (auto* value : {&s.append_mode, &s.lowercase, &s.reserved[0], &s.reserved[1], &s.last_append, &s.last_reserved})
        field(*value);
}
} // namespace

void read_filesave_settings(file_save_settings* settings) {
    if (!settings) return;
    *settings = {};
    const ResourceHelper file(SettingsFile(), true);
    Handle record = Get1IndResource(kSettings, 1);
    if (!record || GetHandleSize(record) < kSettingsSize) return;
    const char* from = *record;
    for_each_field(*settings, [&](int16_t& value) {
        std::memcpy(&value, from, sizeof value);
        from += sizeof value;
    });
}

void write_filesave_settings(const file_save_settings* settings) {
    if (!settings) return;
    const ResourceHelper file(SettingsFile(), true);
    std::vector<int16_t> values;
    for_each_field(*settings, [&](int16_t value) { values.push_back(value); });
    if (Handle old = Get1IndResource(kSettings, 1)) DestroyResourceAndHandle(old);
    int16_t id = Unique1ID(kSettings);
    add_resource(CurResFile(), kSettingsSize, values.data(), kSettings, id, PStr("KVVE"), true);
}
