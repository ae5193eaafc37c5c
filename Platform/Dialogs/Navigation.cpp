#include "Platform/Dialogs/Navigation.h"

#include "Platform/Basics/Mounts.h"
#include "Platform/Basics/Text.h"
#include "Platform/Basics/Time.h"
#include "Platform/Basics/UserFolders.h"
#include "Platform/Controls/ControlRecord.h"
#include "Platform/Dialogs/ChooserPlace.h"
#include "Platform/Dialogs/DialogItems.h"
#include "Platform/Dialogs/FolderView.h"
#include "Platform/Drawing/Images.h"
#include "Platform/Events/Keys.h"
#include "Platform/Host/Host.h"
#include "Platform/Menus/Menus.h"
#include "Platform/Text/TextEdit.h"
#include "Platform/Windows/Cursors.h"
#include "Platform/Windows/Help.h"

#include <algorithm>
#include <cctype>
#include <cstring>
#include <filesystem>

namespace {

constexpr int kWidth = 760;
constexpr int kMargin = 16;
constexpr int kGap = 8;
constexpr int kRow = Look::kDialogControlHeight;
constexpr int kListHeight = 300, kLeastListHeight = 84; // less where the screen is small
constexpr int kPlacesWidth = 132;
constexpr int kUpWidth = 28;
constexpr int kPreviewWidth = 180;
constexpr int kPopupWidth = 210;
constexpr uint32_t kPreviewTicks = 12; // the selection rests so long before a picture is read
constexpr int16_t kMovableDialogProc = 5;

enum Item : DialogItemIndex {
    kAccept = 1,
    kCancel,
    kUp,
    kNewFolder,
    kPath,
    kName,
    kNameLabel,
    kFolderLabel,
    kCustomArea,
    kOwnItems = kCustomArea
};

enum class Purpose { open, save, folder };

std::string lastFolder;

struct Place {
    std::string title;
    std::string path;
};

Place extraPlace;

// One that opens.
bool isFolder(const std::string& path) {
    std::error_code error;
    const std::filesystem::directory_iterator first(path, error);
    return !error;
}

// Which a link into the network may lead to, though lists show it as a folder: they don't ask there.
bool isFile(const std::string& path) {
    std::error_code error;
    return std::filesystem::is_regular_file(path, error);
}

std::vector<Place> usualPlaces() {
    std::vector<Place> places;
    const std::string home = FolderPath(kCurrentUserFolderType, false);
    const auto add = [&](std::string title, const std::string& path) {
        const bool isNew = std::ranges::find(places, path, &Place::path) == places.end();
        if (isNew && !path.empty() && (LeadsAway(home, path) || isFolder(path)))
            places.push_back({std::move(title), path});
    };
    add("Home", home);
    add("Desktop", FolderPath(kDesktopFolderType, false));
    add("Documents", FolderPath(kDocumentsFolderType, false));
    add("Pictures", PicturesFolder());
    add("Downloads", DownloadsFolder());
    add(extraPlace.title, extraPlace.path);
    for (const VolumeInfo& volume : MountedVolumes())
        add(volume.path == "/" ? "Computer" : volume.name, volume.path);
    return places;
}

std::string parentOf(const std::string& path) {
    const size_t slash = path.rfind('/');
    return slash == 0 || slash == path.npos ? "/" : path.substr(0, slash);
}

std::string nameOf(const std::string& path) { return path.substr(path.rfind('/') + 1); }

// The folder, or the file, that a descriptor names; empty for none.
std::string pathOf(const AEDesc* location) {
    if (!location || location->descriptorType == typeNull) return {};
    if (location->descriptorType == typeFSRef) {
        FSRef ref;
        return AEGetDescData(location, &ref, sizeof ref) == noErr ? PathFromRef(ref) : std::string();
    }
    FSSpec spec;
    if (location->descriptorType != typeFSS || AEGetDescData(location, &spec, sizeof spec) != noErr) return {};
    return spec.name[0] == 0 ? PathFromParts(spec.vRefNum, spec.parID, nullptr) : PathFromSpec(spec);
}

OSErr describe(const std::string& path, AEDesc* descriptor) {
    FSRef ref;
    const OSErr error = RefFromPath(path, &ref);
    return error != noErr ? error : AECreateDesc(typeFSRef, &ref, sizeof ref, descriptor);
}

struct PreviewPane : Control {
    PreviewPane(WindowRef owner, const Rect& place) : Control(owner, place) {}
    void draw() override {
        Look::well(bounds, {});
        Rect room = bounds;
        InsetRect(&room, 8, 8);
        if (image) {
            const int width = static_cast<int>(CGImageGetWidth(image)),
                      height = static_cast<int>(CGImageGetHeight(image));
            // At most a square: the words go below.
            const double scale = std::min({1.0, double(RectWidthOf(room)) / width, double(RectWidthOf(room)) / height});
            Rect place;
            const int wide = std::max(1, static_cast<int>(width * scale)),
                      high = std::max(1, static_cast<int>(height * scale));
            const int left = (room.left + room.right - wide) / 2;
            SetRect(&place, left, room.top, left + wide, room.top + high);
            DrawImageInWindow(window, place, image, false);
            room.top = static_cast<int16_t>(place.bottom + 8);
        }
        Look::paragraph(room, words, Look::panelFont(), Look::colours().quiet, Look::Align::centre);
    }
    ControlPartCode partAt(Point) const override { return kControlNoPart; }
    void show(CGImageRef picture, std::string text) {
        if (image) CGImageRelease(image);
        image = picture;
        words = std::move(text);
        refresh();
    }
    ~PreviewPane() override {
        if (image) CGImageRelease(image);
    }
    CGImageRef image = nullptr;
    std::string words;
};

} // namespace

ChooserPlace::ChooserPlace(std::string title, std::string path) { extraPlace = {std::move(title), std::move(path)}; }
ChooserPlace::~ChooserPlace() { extraPlace = {}; }

struct NavChooser {
    NavChooser(Purpose what, const NavDialogOptions& wanted, NavEventUPP event, NavPreviewUPP drawPreview,
               NavObjectFilterUPP judge, const NavTypeList* listed, void* userData)
        : purpose(what), options(wanted), eventProc(event), previewProc(drawPreview), filter(judge), data(userData) {
        if (listed) types = listed->types;
    }

    // --- Calls to the program

    void call(NavEventCallbackMessage message, void* parameter = nullptr, EventRecord* event = nullptr,
              DialogItemIndex item = 0) {
        if (!eventProc) return;
        record.context = this;
        record.window = window;
        record.eventData.eventDataParms = {event, parameter};
        record.eventData.itemHit = item;
        eventProc(message, &record, data);
    }

    bool shows(const std::string& path, bool folder) {
        const std::string name = nameOf(path);
        const bool visible = !name.starts_with('.');
        if (!visible && !(options.dialogOptionFlags & kNavAllowInvisibleFiles)) return false;
        if (purpose == Purpose::folder && !folder) return false;
        const auto isListed = [this](OSType type) { return std::ranges::find(types, type) != types.end(); };
        if (!filter && (folder || types.empty() || isListed('****'))) return true;
        NavFileOrFolderInfo info{.isFolder = folder, .visible = visible};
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

    // --- The window

    // Where things stand that are no items of the dialog.
    struct Arrangement {
        std::vector<ItemSource> items;
        int width = kWidth, height = 0;
        Rect places, files, popupLabel, popup;
    };

    static int HighestTop() { return GetMBarHeight() + 40; }
    bool hasPreview() const { return purpose == Purpose::open && (options.dialogOptionFlags & kNavAllowPreviews); }
    bool hasKinds() const { return !options.popupExtension.empty() && !(options.dialogOptionFlags & kNavNoTypePopup); }

    // From the name down to the program's own controls, whose place the program is told.
    Arrangement arrange(const std::string& accept) {
        SetRect(&record.customRect, 0, 0, kWidth - 2 * kMargin, 0);
        call(kNavCBCustomize);
        const int customWidth = RectWidthOf(record.customRect), customHeight = RectHeightOf(record.customRect);
        Arrangement all{.items = std::vector<ItemSource>(kCustomArea)};
        all.width = std::max(kWidth, customWidth + 2 * kMargin);
        const ItemSource none{kStaticTextDialogItem | kItemDisableBit, {}, {}};
        const int right = all.width - kMargin, listLeft = kMargin + kPlacesWidth + kGap;
        int top = 4;
        all.items[kNameLabel - 1] = all.items[kName - 1] = none;
        if (purpose == Purpose::save) {
            all.items[kNameLabel - 1] = {kStaticTextDialogItem, BoxAt(kMargin, top, kPlacesWidth, kRow), "Name"};
            all.items[kName - 1] = {kEditTextDialogItem, BoxAt(listLeft, top, right - listLeft, kRow), {}};
            top += kRow + kGap;
        }
        arrangeFolder(all.items, listLeft, top, right);
        top += kRow + kGap;
        const int room = RectHeightOf(ScreenBounds()) - HighestTop() - kGap;
        const int foot = (customHeight > 0 ? customHeight + 2 * kGap : kGap) + kRow + kMargin;
        const int listHeight = std::clamp(room - top - kGap - foot, kLeastListHeight, kListHeight);
        all.places = BoxAt(kMargin, top, kPlacesWidth, listHeight);
        const int previewWidth = hasPreview() ? kPreviewWidth + kGap : 0;
        all.files = BoxAt(listLeft, top, right - listLeft - previewWidth, listHeight);
        if (hasPreview()) record.previewRect = BoxAt(right - kPreviewWidth, top, kPreviewWidth, listHeight);
        top += listHeight + kGap;
        record.customRect = BoxAt(kMargin, top, std::max(customWidth, all.width - 2 * kMargin), customHeight);
        all.items[kCustomArea - 1] = {kUserDialogItem | kItemDisableBit, record.customRect, {}};
        top += customHeight > 0 ? customHeight + 2 * kGap : kGap;
        arrangeButtons(all.items, accept, top, right);
        all.popupLabel = BoxAt(kMargin, top, kPlacesWidth, kRow);
        all.popup = BoxAt(purpose == Purpose::save ? listLeft : kMargin, top, kPopupWidth, kRow);
        all.height = top + kRow + kMargin;
        return all;
    }
    void arrangeFolder(std::vector<ItemSource>& items, int left, int top, int right) const {
        constexpr int kNewFolderWidth = 96;
        const bool makesFolders = purpose != Purpose::open;
        items[kFolderLabel - 1] = {kStaticTextDialogItem, BoxAt(kMargin, top, kPlacesWidth - kUpWidth - kGap, kRow),
                                   "Folder"};
        items[kUp - 1] = {kButtonDialogItem, BoxAt(left - kGap - kUpWidth, top, kUpWidth, kRow), {}};
        items[kNewFolder - 1] = {kStaticTextDialogItem | kItemDisableBit, {}, {}};
        if (makesFolders) {
            items[kNewFolder - 1] = {kButtonDialogItem, BoxAt(right - kNewFolderWidth, top, kNewFolderWidth, kRow),
                                     "New folder"};
            right -= kNewFolderWidth + kGap;
        }
        items[kPath - 1] = {kEditTextDialogItem, BoxAt(left, top, right - left, kRow), {}};
    }
    void arrangeButtons(std::vector<ItemSource>& items, const std::string& accept, int top, int right) const {
        const std::string cancel = optionText(options.cancelButtonLabel, "Cancel");
        const int acceptWidth = std::max(76, MeasureText(Look::dialogFont(true), accept) + 32);
        const int cancelWidth = std::max(76, MeasureText(Look::dialogFont(), cancel) + 32);
        items[kAccept - 1] = {kButtonDialogItem, BoxAt(right - acceptWidth, top, acceptWidth, kRow), accept};
        items[kCancel - 1] = {kButtonDialogItem,
                              BoxAt(right - acceptWidth - kGap - cancelWidth, top, cancelWidth, kRow), cancel};
    }

    bool create() {
        const std::string accept = optionText(options.actionButtonLabel, purpose == Purpose::save   ? "Save"
                                                                         : purpose == Purpose::open ? "Open"
                                                                                                    : "Choose");
        const Arrangement all = arrange(accept);
        Rect bounds = BoxAt(0, 0, all.width, all.height);
        const Rect screen = ScreenBounds();
        OffsetRect(&bounds, (RectWidthOf(screen) - all.width) / 2,
                   std::max(HighestTop(), (RectHeightOf(screen) - all.height) * 2 / 5));
        Handle list = MakeItemList(all.items);
        if (!list) return false;
        const std::string title = optionText(options.windowTitle, optionText(options.message, accept));
        dialog = NewDialog(nullptr, &bounds, PStr(MacRomanFromUTF8(title)), false, kMovableDialogProc, kFirstWindow,
                           false, nullptr, list);
        if (!dialog) return false;
        window = GetDialogWindow(dialog);

        allowAnyLetters(dialog, kName);
        allowAnyLetters(dialog, kPath);
        markAsLabel(field(kFolderLabel));
        showUpArrow();
        makePlaces(all.places);
        files = std::make_unique<FolderView>(
            window, all.files, purpose == Purpose::open && (options.dialogOptionFlags & kNavAllowMultipleFiles),
            FolderView::Events{[this](const std::string& path, bool folder) { return shows(path, folder); },
                               [this] { selectionChanged(); }, [this] { wantsAccept = true; }});
        SetDataBrowserEmptyText(files->control(), !options.emptyText.empty()   ? options.emptyText
                                                  : hasPreview() && hasKinds() ? "No pictures to open in this folder"
                                                                               : "Nothing to show in this folder");
        if (hasPreview()) {
            ControlRef pane = nullptr;
            MakeControl<PreviewPane>(&pane, window, &record.previewRect);
            preview = static_cast<PreviewPane*>(pane);
        }
        if (hasKinds()) makePopup(all.popup);
        if (hasKinds() && purpose == Purpose::save) {
            ControlRef label = nullptr;
            CreateStaticTextControl(window, &all.popupLabel, CFSTR("Save as"), nullptr, &label);
            markAsLabel(label);
        }
        return true;
    }

    static void markAsLabel(ControlRef text) {
        const bool isLabel = true;
        SetControlData(text, 0, kControlStaticTextIsLabelTag, sizeof isLabel, &isLabel);
    }

    void showUpArrow() const {
        HMHelpContent tip;
        tip.content[0] = {kHMCFStringContent, CFSTR("The folder above")};
        HMSetControlHelpContent(field(kUp), &tip);
        field(kUp)->setText("\u2191");
    }

    static std::string optionText(ConstStr255Param text, const std::string& usual) {
        return text[0] > 0 ? UTF8FromPascal(text) : usual;
    }

    void makePlaces(const Rect& box) {
        places = usualPlaces();
        if (CreateDataBrowserControl(window, &box, kDataBrowserListView, &placeList) != noErr) return;
        SetControlReference(placeList, this);
        DataBrowserCallbacks callbacks;
        callbacks.itemDataCallback = [](ControlRef list, DataBrowserItemID item, DataBrowserPropertyID property,
                                        DataBrowserItemDataRef answer, bool) -> OSStatus {
            if (property != 'name') return errDataBrowserPropertyNotSupported;
            const auto& chooser = *static_cast<NavChooser*>(GetControlReference(list));
            const CFStringRef title = CFStringCreateWithUTF8(chooser.places[item - 1].title);
            SetDataBrowserItemDataText(answer, title);
            CFRelease(title);
            return noErr;
        };
        callbacks.itemNotificationCallback = [](ControlRef list, DataBrowserItemID item,
                                                DataBrowserItemNotification message) {
            auto& chooser = *static_cast<NavChooser*>(GetControlReference(list));
            if (message == kDataBrowserItemSelected && !chooser.followsFolder)
                chooser.goToPlace(chooser.places[item - 1].path);
        };
        SetDataBrowserCallbacks(placeList, &callbacks);
        const DataBrowserListViewColumnDesc column{.propertyID = 'name'};
        AddDataBrowserListViewColumn(placeList, &column, 0);
        SetDataBrowserTableViewRowHeight(placeList, 22);
        AddDataBrowserItems(placeList, kDataBrowserNoItem, static_cast<uint32_t>(places.size()), nullptr, 0);
    }

    void makePopup(const Rect& box) {
        MenuRef menu = NewMenu(0, PStr(""));
        for (const NavMenuItemSpec& entry : options.popupExtension)
            AppendMenuItemText(menu, entry.menuItemName);
        constexpr int16_t kMenuComesLater = -12345;
        const CFStringRef none = CFSTR("");
        if (CreatePopupButtonControl(window, &box, none, kMenuComesLater, false, 0, 0, 0, &popup) != noErr) return;
        SetControlData(popup, 0, kControlPopupButtonOwnedMenuRefTag, sizeof menu, &menu);
        shownEntry = GetControl32BitValue(popup);
    }

    // --- Where it is

    static ControlRef field(DialogRef dialog, DialogItemIndex item) {
        ControlRef control = nullptr;
        GetDialogItemAsControl(dialog, item, &control);
        return control;
    }
    ControlRef field(Item item) const { return field(dialog, item); }
    void setText(Item item, const std::string& text) { field(item)->setText(text); }
    std::string textOf(Item item) const { return field(item)->text(); }
    static void allowAnyLetters(DialogRef dialog, DialogItemIndex item) {
        TEHandle record = nullptr;
        if (GetControlData(field(dialog, item), 0, kControlEditTextTEHandleTag, sizeof record, &record, nullptr) ==
            noErr)
            TEFeatureFlag(teFAnyLetters, teBitSet, record);
    }

    // Says so when a path leads into a network folder that is lost: whoever asks the disk there waits for good.
    static bool answers(const std::string& path) {
        if (Answers(path)) return true;
        AskQuestion(Look::Sign::caution,
                    "The network folder of \u201C" + nameOf(path) + "\u201D does not answer. Is the network connected?",
                    {"Go back"}, 1);
        return false;
    }

    void markPlace(const std::string& folder) {
        followsFolder = true;
        const auto place = std::ranges::find(places, folder, &Place::path);
        const auto id = static_cast<DataBrowserItemID>(place - places.begin() + 1);
        SetDataBrowserSelectedItems(placeList, place == places.end() ? 0 : 1, &id, kDataBrowserItemsAssign);
        followsFolder = false;
    }

    void goToPlace(const std::string& folder) {
        if (!answers(folder) || !goTo(folder)) markPlace(files->folder());
    }

    bool goTo(const std::string& folder) {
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

    void goUp() {
        const std::string from = files->folder();
        if (goTo(parentOf(from))) files->select(nameOf(from));
    }

    // Without its extension, in letters.
    int16_t nameLength() const {
        const std::u32string name = UTF32FromUTF8(textOf(kName));
        const size_t dot = name.rfind('.');
        return static_cast<int16_t>(dot == 0 || dot == name.npos ? name.size() : dot);
    }

    // Who types the extension, too, has it twice.
    static std::string withOneExtension(const std::string& name) {
        const std::filesystem::path path(name), extension = path.extension();
        const bool twice = path.stem().extension() == extension && extension.native().size() > 1 &&
                           std::isalpha(static_cast<unsigned char>(extension.native()[1]));
        return twice ? path.stem().string() : name;
    }

    // The extension stays when the user types another name.
    void selectName() const { SelectDialogItemText(dialog, kName, 0, nameLength()); }

    // The program's changes leave the caret where the user types.
    void changeName(const std::string& name) {
        const std::u32string before = UTF32FromUTF8(textOf(kName)), now = UTF32FromUTF8(name);
        if (before == now) return;
        ControlEditTextSelectionRec caret{};
        GetControlData(field(kName), 0, kControlEditTextSelectionTag, sizeof caret, &caret, nullptr);
        const bool changedBehind = now.starts_with(before.substr(0, static_cast<size_t>(caret.selEnd)));
        const bool beforeExtension = caret.selEnd <= nameLength();
        setText(kName, name);
        if (GetDialogKeyboardFocusItem(dialog) != kName || !(changedBehind || beforeExtension)) return;
        const int16_t last = changedBehind ? caret.selEnd : nameLength();
        SelectDialogItemText(dialog, kName, std::min(caret.selStart, last), std::min(caret.selEnd, last));
    }

    static void add(const std::string& path, AEDescList& list) {
        FSRef ref;
        if (RefFromPath(path, &ref) == noErr) AEPutPtr(&list, typeFSRef, &ref, sizeof ref);
    }

    AEDescList selectedItems() const {
        AEDescList list;
        AECreateList(&list);
        for (const FolderItem* item : files->selection()) {
            const std::string path = files->pathOf(*item);
            if (!item->isFolder || Answers(path)) add(path, list);
        }
        return list;
    }

    void selectionChanged() {
        if (!files) return;
        const std::vector<const FolderItem*> chosen = files->selection();
        if (!chosen.empty()) setText(kPath, files->folder()); // what was typed there no longer counts
        if (purpose == Purpose::save && chosen.size() == 1 && !chosen[0]->isFolder) setText(kName, chosen[0]->name);
        AEDescList list = selectedItems();
        call(kNavCBSelectEntry, &list);
        AEDisposeDesc(&list);
        previewDue = TickCount() + kPreviewTicks;
        updateAccept();
    }

    void updateAccept() {
        const ControlRef button = field(kAccept);
        const bool possible = purpose == Purpose::folder || pathTyped() ||
                              (purpose == Purpose::save ? !textOf(kName).empty() : !files->selection().empty());
        if (possible != IsControlActive(button)) possible ? ActivateControl(button) : DeactivateControl(button);
    }

    void updatePreview() {
        if (previewDue == 0 || TickCount() < previewDue) return;
        previewDue = 0;
        const std::vector<const FolderItem*> chosen = files->selection();
        call(kNavCBAdjustPreview);
        if (previewProc && previewProc(&record, data)) return;
        if (!preview) return;
        if (chosen.size() != 1)
            return preview->show(nullptr, chosen.empty() ? "" : std::to_string(chosen.size()) + " files");
        std::string words = chosen[0]->name + "\n" + ReadableTime(chosen[0]->modified);
        CGImageRef image = nullptr;
        if (!chosen[0]->isFolder) {
            words += "\n" + ReadableSize(chosen[0]->size);
            const PicHandle own = std::exchange(record.previewPicture, nullptr);
            if (const auto pixels = own ? PixelsFromPicture(own) : ReadImageFile(files->pathOf(*chosen[0]))) {
                image = CGImageFromPixels(pixels->pixels.data(), pixels->width, pixels->height, pixels->width);
                if (!own)
                    words +=
                        "\n" + std::to_string(pixels->width) + " \u00D7 " + std::to_string(pixels->height) + " pixels";
            }
            if (own) KillPicture(own);
        }
        preview->show(image, words);
    }

    // --- What the user does

    bool hasFocus(ControlRef control) const {
        ControlRef focus = nullptr;
        GetKeyboardFocus(window, &focus);
        return focus == control;
    }

    // Who goes on in the list means what is chosen there.
    bool pathTyped() const { return !hasFocus(files->control()) && textOf(kPath) != files->folder(); }

    void accept() {
        const bool byKey = GetDialogKeyboardFocusItem(dialog) == kPath; // who presses Return there looks on
        if (pathTyped()) {
            if (!followPath()) return;
            if (byKey || purpose == Purpose::open) return goOnInFolder();
        }
        const std::vector<const FolderItem*> chosen = files->selection();
        const bool entersFolder = chosen.size() == 1 && chosen[0]->isFolder;
        if (entersFolder && (purpose == Purpose::open || hasFocus(files->control()))) {
            const std::string path = files->pathOf(*chosen[0]);
            if (!answers(path) || goTo(path) || purpose == Purpose::folder || !isFile(path)) return;
            if (purpose == Purpose::save) setText(kName, chosen[0]->name);
        }
        if (purpose == Purpose::save) return acceptName();
        call(kNavCBAccept);
        result = selectedItems();
        resultPath = chosen.empty() || purpose == Purpose::folder ? files->folder() : files->pathOf(*chosen[0]);
        finished = accepted = true;
    }

    void goOnInFolder() const {
        purpose == Purpose::save ? selectName() : void(SetKeyboardFocus(window, files->control(), 1));
    }

    static std::string fromHome(const std::string& path) {
        return path == "~" || path.starts_with("~/") ? FolderPath(kCurrentUserFolderType, false) + path.substr(1)
                                                     : path;
    }

    static std::string withoutEndSlash(std::string path) {
        while (path.size() > 1 && path.ends_with('/'))
            path.pop_back();
        return path;
    }

    // A typed path leads to a folder, or to a file in it. Whether it was a folder.
    bool followPath() {
        std::string path = fromHome(textOf(kPath));
        if (!path.starts_with("/")) path = files->pathOf(path);
        path = withoutEndSlash(path);
        if (!answers(path)) return false;
        if (goTo(path)) return true;
        if (purpose == Purpose::open) {
            openTyped(path);
        } else if (!goTo(parentOf(path))) {
            CurrentHost().Beep();
            SelectDialogItemText(dialog, kPath, 0, 32767);
        } else {
            if (purpose == Purpose::save) setText(kName, nameOf(path));
            goOnInFolder();
        }
        return false;
    }

    // Where a menu chooses among kinds of files, the program itself says what it makes of one that isn't listed.
    void openTyped(const std::string& path) {
        FSRef file;
        const bool exists = RefFromPath(path, &file) == noErr;
        if (!exists || (!hasKinds() && !shows(path, false))) {
            const std::string name = "\u201C" + nameOf(path) + "\u201D";
            AskQuestion(Look::Sign::caution,
                        exists ? name + " is no file that can be chosen here."
                               : "There is no " + name + " in \u201C" + parentOf(path) + "\u201D.",
                        {"Go back"}, 1);
            return SelectDialogItemText(dialog, kPath, 0, 32767);
        }
        goTo(parentOf(path));
        call(kNavCBAccept);
        AECreateList(&result);
        add(path, result);
        resultPath = path;
        finished = accepted = true;
    }

    static bool canBeName(const std::string& name) {
        return name.find('/') == name.npos && name != "." && name != "..";
    }
    static void refuseName(const std::string& name) {
        const std::string why =
            name.starts_with('/') && !name.ends_with('/')
                ? "There is no folder \u201C" + parentOf(name) + "\u201D."
                : "The name \u201C" + name + "\u201D can\u2019t be used. Please choose one without \u201C/\u201D.";
        AskQuestion(Look::Sign::caution, why, {"Go back"}, 1);
    }

    // The path of a folder that was typed in place of the name. The extension may have stayed behind it. True when no
    // name is left to save under.
    bool followFolderInName() {
        const std::string typed = textOf(kName);
        const size_t end = typed.find_last_of("./");
        const bool extended = end != typed.npos && typed[end] == '.';
        for (const std::string& path : {fromHome(typed), fromHome(extended ? typed.substr(0, end) : typed)}) {
            if (!path.starts_with('/')) continue;
            if (!answers(path)) return true;
            if (!goTo(withoutEndSlash(path))) continue;
            setText(kName, firstName);
            selectName();
            return true;
        }
        return false;
    }

    void acceptName() {
        if (textOf(kName).empty() || followFolderInName()) return;
        call(kNavCBAccept);
        if (std::exchange(record.refused, false)) return selectName();
        std::string name = fromHome(withOneExtension(textOf(kName))); // the program may have completed it
        if (name.starts_with('/') && !name.ends_with('/') && goTo(parentOf(name))) { // a whole path
            name = nameOf(name);
            setText(kName, name);
        }
        if (!canBeName(name)) {
            refuseName(name);
            return SelectDialogItemText(dialog, kName, 0, 32767);
        }
        resultPath = (files->folder() == "/" ? "" : files->folder()) + "/" + name;
        if (!answers(resultPath)) return;
        FSRef existing;
        replaces = RefFromPath(resultPath, &existing) == noErr;
        if (replaces && isFolder(resultPath)) {
            goTo(resultPath);
            return;
        }
        if (replaces && resultPath != options.ownFile &&
            AskQuestion(Look::Sign::caution,
                        "\u201C" + name + "\u201D exists already. Replacing it overwrites what it holds now.",
                        {"Cancel", "Replace"}, 1) != 2)
            return selectName();
        describe(files->folder(), &result);
        finished = accepted = true;
    }

    // Empty when none is wanted after all.
    std::string askFolderName(const std::string& usual) const {
        constexpr DialogItemIndex kFolderName = kCancel + 1;
        constexpr int kTop = 4, kAskWidth = 320, kRight = kAskWidth - kMargin;
        std::vector<ItemSource> items(kFolderName);
        arrangeButtons(items, "Create", kTop + kRow + 2 * kGap, kRight);
        items[kFolderName - 1] = {kEditTextDialogItem, BoxAt(kMargin, kTop, kRight - kMargin, kRow), {}};
        Rect bounds = BoxAt(0, 0, kAskWidth, kTop + 2 * kRow + 2 * kGap + kMargin);
        const Rect screen = ScreenBounds();
        OffsetRect(&bounds, (RectWidthOf(screen) - kAskWidth) / 2, RectHeightOf(screen) / 3);
        const DialogRef asking = NewDialog(nullptr, &bounds, PStr("New Folder"), false, kMovableDialogProc,
                                           kFirstWindow, false, nullptr, MakeItemList(items));
        if (!asking) return {};
        SetDialogDefaultItem(asking, kAccept);
        SetDialogCancelItem(asking, kCancel);
        allowAnyLetters(asking, kFolderName);
        field(asking, kFolderName)->setText(usual);
        SelectDialogItemText(asking, kFolderName, 0, 32767);
        ShowWindow(GetDialogWindow(asking));
        DialogItemIndex hit = 0;
        while (hit != kAccept && hit != kCancel)
            ModalDialog(nullptr, &hit);
        const std::string name = hit == kAccept ? field(asking, kFolderName)->text() : std::string();
        DisposeDialog(asking);
        return name;
    }

    void makeFolder() {
        std::string name = "New folder";
        for (int number = 2; isFolder(files->pathOf(name)); ++number)
            name = "New folder " + std::to_string(number);
        name = askFolderName(name);
        if (name.empty()) return;
        if (!canBeName(name)) return refuseName(name);
        const std::string path = files->pathOf(name);
        if (isFolder(path)) return void(goTo(path));
        FSSpec spec;
        const OSErr found = SpecFromPath(path, &spec);
        int32_t made = 0;
        if (found != fnfErr || FSpDirCreate(&spec, 0, &made) != noErr) {
            AskQuestion(Look::Sign::stop,
                        "A folder can\u2019t be made here. You may lack the right to write in this place.", {"Go back"},
                        1);
            return;
        }
        goTo(path);
    }

    void hit(DialogItemIndex item, EventRecord& event) {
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
    bool pressOwnItem(EventRecord& event) {
        WindowRef under = nullptr;
        if (event.what != mouseDown || FindWindow(event.where, &under) != inContent || under != window) return false;
        const PortGuard port(GetWindowPort(window));
        Point local = event.where;
        GlobalToLocal(&local);
        const auto item = static_cast<DialogItemIndex>(FindDialogItem(dialog, local) + 1);
        int16_t kind = 0;
        GetDialogItem(dialog, item, &kind, nullptr, nullptr);
        const bool inPreview = previewProc && PtInRect(local, &record.previewRect);
        if (!inPreview && (item <= kOwnItems || (kind & ~kItemDisableBit) != kUserDialogItem)) return false;
        call(kNavCBEvent, nullptr, &event, item);
        return true;
    }

    void followPopup() {
        if (!popup || GetControl32BitValue(popup) == shownEntry) return;
        shownEntry = GetControl32BitValue(popup);
        call(kNavCBPopupMenuSelect, &options.popupExtension[shownEntry - 1]);
        if (purpose != Purpose::save) files->refresh();
    }

    bool isKeyIn(ControlRef control, const EventRecord& event, char key) const {
        return event.what == keyDown && hasFocus(control) &&
               (event.message & charCodeMask) == static_cast<uint32_t>(key);
    }

    // Who has clicked the way to a folder types the name next, or that of a file in it.
    void goOnWithName(const std::string& before) const {
        if (hasFocus(placeList) || (purpose == Purpose::save && files->folder() != before)) goOnInFolder();
    }

    void run() {
        const ModalLoop modal(window);
        InitCursor(); // a key may have opened it while the pointer was a tool
        while (!finished && GetDialogFromWindow(window) && !CurrentHost().Gone()) {
            EventRecord event;
            WaitNextEvent(kModalEvents, &event, kModalSleepTicks, nullptr);
            updatePreview();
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
            } else if ((isKeyIn(field(kPath), event, kReturnCharacter) ||
                        isKeyIn(field(kPath), event, kEnterCharacter)) &&
                       !pathTyped()) {
                goOnInFolder(); // it is shown already
            } else if (!pressOwnItem(event) && !finished && ServeModalEvent(dialog, &event, &item)) {
                hit(item, event);
            }
            followPopup();
            updateAccept();
            if (std::exchange(wantsAccept, false) && !finished) accept();
            if (event.what == mouseDown && !finished) goOnWithName(before);
        }
    }

    Purpose purpose;
    NavDialogOptions options;
    NavEventUPP eventProc;
    NavPreviewUPP previewProc;
    NavObjectFilterUPP filter;
    void* data;
    std::vector<OSType> types;

    NavCBRec record;
    DialogRef dialog = nullptr;
    WindowRef window = nullptr;
    std::unique_ptr<FolderView> files;
    ControlRef placeList = nullptr;
    ControlRef popup = nullptr;
    PreviewPane* preview = nullptr;
    std::vector<Place> places;
    bool followsFolder = false; // the list of places only shows where the chooser is
    int32_t shownEntry = 0;
    uint32_t previewDue = 0;

    bool wantsAccept = false;
    bool finished = false;
    bool accepted = false;
    bool replaces = false;
    AEDesc result;
    std::string resultPath;
    std::string firstName; // that the program has proposed
};

namespace {

OSErr choose(NavChooser& chooser, const AEDesc* location, const std::string& name, NavReplyRecord* reply) {
    *reply = {};
    GrafPtr port = nullptr;
    GetPort(&port);
    if (!chooser.create()) return memFullErr;
    std::string start = pathOf(location), selected;
    if (!Answers(start)) start.clear();
    if (!start.empty() && !isFolder(start)) selected = nameOf(start), start = parentOf(start);
    for (const std::string& folder : {start, lastFolder, FolderPath(kDocumentsFolderType), std::string("/")}) {
        if (!folder.empty() && Answers(folder) && chooser.goTo(folder)) break;
    }
    if (!selected.empty()) chooser.files->select(selected);
    if (chooser.purpose == Purpose::save) {
        chooser.setText(kName, chooser.firstName = name);
        chooser.selectName();
    } else {
        SetKeyboardFocus(chooser.window, chooser.files->control(), 1);
    }
    chooser.updateAccept();
    chooser.call(kNavCBStart);
    DrawDialog(chooser.dialog);
    ShowWindow(chooser.window);
    SelectWindow(chooser.window);
    chooser.run();
    chooser.call(kNavCBTerminate);
    lastFolder = chooser.files->folder();
    if (chooser.accepted) {
        reply->validRecord = true;
        reply->replacing = chooser.replaces;
        reply->selection = chooser.result;
        reply->path = chooser.resultPath;
        if (chooser.purpose == Purpose::save) reply->saveFileName = UTF16FromUTF8(nameOf(chooser.resultPath));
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
    AEDisposeDesc(&reply->selection);
    *reply = {};
    return noErr;
}

OSErr NavGetFile(AEDesc* location, NavReplyRecord* reply, NavDialogOptions* options, NavEventUPP event,
                 NavPreviewUPP preview, NavObjectFilterUPP filter, const NavTypeList* types, void* data) {
    NavChooser chooser(Purpose::open, options ? *options : NavDialogOptions(), event, preview, filter, types, data);
    return choose(chooser, location, {}, reply);
}

OSErr NavPutFile(AEDesc* location, NavReplyRecord* reply, NavDialogOptions* options, NavEventUPP event, OSType, OSType,
                 void* data) {
    NavChooser chooser(Purpose::save, options ? *options : NavDialogOptions(), event, nullptr, nullptr, nullptr, data);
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
        SetControl32BitValue(chooser.popup, static_cast<int32_t>(found - entries.begin() + 1));
        chooser.followPopup();
        return noErr;
    }
    case kNavCtlCancel:
        chooser.finished = true;
        return noErr;
    case kNavCtlAccept:
        chooser.wantsAccept = true;
        return noErr;
    case kNavCtlAddControlList:
        AppendDITL(chooser.dialog, static_cast<Handle>(parameter), -kCustomArea);
        return noErr;
    case kNavCtlGetFirstControlID:
        *static_cast<int16_t*>(parameter) = kOwnItems;
        return noErr;
    case kNavCtlGetEditFileName:
        *static_cast<std::string*>(parameter) = chooser.textOf(kName);
        return noErr;
    case kNavCtlSetEditFileName:
        chooser.changeName(*static_cast<std::string*>(parameter));
        return noErr;
    default:
        return paramErr;
    }
}
