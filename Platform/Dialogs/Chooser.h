// A running chooser of files, for the files that it is made of. ChooserWindow.cpp has its parts and their places,
// ChooserPreview.cpp what a chosen file looks like, and ChooserAnswers.cpp what it makes of what the user types or
// accepts.
#pragma once

#include "Platform/Dialogs/DialogItems.h"
#include "Platform/Dialogs/FolderView.h"
#include "Platform/Dialogs/Navigation.h"

#include <filesystem>
#include <memory>
#include <string>
#include <vector>

struct ChooserPreview;

// Paths are whole ones, in UTF-8.
namespace ChooserPaths {
// One that opens.
inline bool isFolder(const std::string& path) {
    // With an error code the iterator reports a failure instead of throwing, so a missing path, a
    // plain file and a folder without the right to read all give false.
    std::error_code error;
    const std::filesystem::directory_iterator first(path, error);
    return !error;
}
// /a/b gives /a, while /a, / and a name without a slash give /. An end slash has to be gone
// before: /a/b/ would give /a/b.
inline std::string parentOf(const std::string& path) {
    const size_t slash = path.rfind('/');
    return slash == 0 || slash == path.npos ? "/" : path.substr(0, slash);
}
// Without a slash, npos + 1 wraps round to 0 and the whole text is the name. For / the name is
// empty.
inline std::string nameOf(const std::string& path) { return path.substr(path.rfind('/') + 1); }
// After noErr the caller has to dispose of the descriptor. When the path gives no FSRef, it is
// left untouched.
inline OSErr describe(const std::string& path, AEDesc* descriptor) {
    FSRef ref;
    const OSErr error = RefFromPath(path, &ref);
    return error != noErr ? error : AECreateDesc(typeFSRef, &ref, sizeof ref, descriptor);
}
// Passes over a path without an FSRef in silence, so the list can stay empty.
inline void add(const std::string& path, AEDescList& list) {
    FSRef ref;
    if (RefFromPath(path, &ref) == noErr) AEPutPtr(&list, typeFSRef, &ref, sizeof ref);
}
} // namespace ChooserPaths

// The order is construction, create, then run: the fields and the file list exist only after
// create has returned true. Afterwards accepted says whether there is an answer in result and
// resultPath.
struct NavChooser {
    // These are item numbers of the dialog, counted from 1, and arrange puts each at items[number
    // - 1]. A new one belongs before kCustomArea and needs an entry there. askFolderName shares
    // the first two.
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
        // This is 9, so the program's own items begin at 10.
        kOwnItems = kCustomArea
    };
    enum class Purpose { open, save, folder };
    struct Place {
        std::string title;
        std::string path;
    };

    NavChooser(Purpose what, const NavDialogOptions& wanted, NavEventUPP event, NavPreviewUPP drawPreview,
               NavObjectFilterUPP judge, const NavTypeList* listed, void* userData)
        : purpose(what), options(wanted), eventProc(event), previewProc(drawPreview), filter(judge), data(userData) {
        // Without a list types stays empty, which shows takes as leave for every file.
        if (listed) types = listed->types;
    }

    // --- Calls to the program

    void call(NavEventCallbackMessage message, void* parameter = nullptr, EventRecord* event = nullptr,
              DialogItemIndex item = 0);
    bool shows(const std::string& path, bool folder);

    // --- The window

    bool create();
    bool hasPreview() const { return purpose == Purpose::open && (options.dialogOptionFlags & kNavAllowPreviews); }
    bool hasKinds() const { return !options.popupExtension.empty() && !(options.dialogOptionFlags & kNavNoTypePopup); }
    ControlRef field(Item item) const;
    void setText(Item item, const std::string& text);
    std::string textOf(Item item) const;
    std::string askFolderName(const std::string& usual) const;

    // Where things stand that are no items of the dialog.
    struct Arrangement {
        std::vector<ItemSource> items;
        int width = 0, height = 0;
        Rect places, files, popupLabel, popup;
    };
    Arrangement arrange(const std::string& accept);
    void arrangeFolder(std::vector<ItemSource>& items, int left, int top, int right) const;
    void arrangeButtons(std::vector<ItemSource>& items, const std::string& accept, int top, int right) const;
    void showUpArrow() const;
    void makePlaces(const Rect& box);
    static std::vector<Place> usualPlaces();
    void makePopup(const Rect& box);

    void makePreview();
    void previewSoon(); // of what is selected now
    void updatePreview();

    // --- Where it is

    static bool answers(const std::string& path);
    bool goTo(const std::string& folder);
    void goToPlace(const std::string& folder);
    void goUp();
    void markPlace(const std::string& folder);
    AEDescList selectedItems() const;
    void selectionChanged();
    void updateAccept();

    // --- What the user does

    void run();
    void hit(DialogItemIndex item, EventRecord& event);
    bool pressOwnItem(EventRecord& event);
    void followPopup();
    bool hasFocus(ControlRef control) const;
    bool isKeyIn(ControlRef control, const EventRecord& event, char key) const;
    void goOnWithName(const std::string& before) const;
    void goOnInFolder() const;

    void accept();
    bool pathTyped() const;
    bool followPath();
    void openTyped(const std::string& path);
    void acceptName();
    bool followFolderInName();
    void makeFolder();

    int16_t nameLength() const;
    void selectName() const;
    void changeName(const std::string& name);

    Purpose purpose;
    NavDialogOptions options;
    NavEventUPP eventProc;
    NavPreviewUPP previewProc;
    NavObjectFilterUPP filter;
    void* data;
    std::vector<OSType> types;

    // Lasts from call to call. arrange writes customRect and previewRect, and both the program and
    // the preview pane go by them.
    NavCBRec record;
    DialogRef dialog = nullptr;
    WindowRef window = nullptr;
    std::unique_ptr<FolderView> files;
    ControlRef placeList = nullptr;
    ControlRef popup = nullptr;
    // Null unless hasPreview() holds.
    ChooserPreview* preview = nullptr;
    std::vector<Place> places;
    bool followsFolder = false; // the list of places only shows where the chooser is
    // The value of the popup that the program knows of, from 1; 0 while there is no popup.
    int32_t shownEntry = 0;
    // In ticks, as TickCount gives them; 0 when no preview is waiting.
    uint32_t previewDue = 0;

    bool wantsAccept = false;
    // Ends run. Cancelling sets this alone, an answer sets accepted with it.
    bool finished = false;
    bool accepted = false;
    // Whether something stood at resultPath when acceptName looked.
    bool replaces = false;
    // When saving, this describes the folder, and the name is only in resultPath. Otherwise it is
    // a list of the chosen items.
    AEDesc result;
    std::string resultPath;
    std::string firstName; // that the program has proposed
};
