/*
 * Runs the system's file chooser for a library, with a grid of the selected library's items as its
 * preview and a button for making a new library. library_browser keeps a Browser on its stack and
 * passes its address to NavGetFile; the three callbacks cast it back, so state passes between them
 * through that object alone. A selection changes the path in it, and the next drawing reads the
 * items and makes the grid. The button notes a wish and cancels the chooser, and the new file is
 * asked for once the chooser is gone. Creating library files and asking about lost items are here
 * too.
 */
#include "Source/ContentLibraries/LibraryBrowser.h"

#include "Platform/Basics/ResourceQueries.h"
#include "Platform/Basics/Text.h"
#include "Platform/Controls/Lists.h"
#include "Platform/Dialogs/ChooserPlace.h"
#include "Platform/Look/Look.h"
#include "Source/ContentLibraries/ImagePortfolio.h"
#include "Source/ContentLibraries/LibraryFiles.h"
#include "Source/ContentLibraries/LibraryListing.h"
#include "Source/ContentLibraries/LibraryResources.h"
#include "Source/ContentLibraries/PreviousLibraries.h"
#include "Source/Core/FilledText.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Core/Signature.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/DialogHandler.h"
#include "Source/Dialogs/DialogHooks.h"
#include "Source/Dialogs/DialogUtilities.h"
#include "Source/Dialogs/FileDialogs.h"
#include "Source/Dialogs/ItemTips.h"
#include "Source/FileIO/Backups.h"
#include "Source/FileIO/RememberedFolders.h"
#include "Source/Framework/Controls/DisplayNames.h"
#include "Source/Palettes/SmallPictures.h"
#include "Source/Scripting/ScriptLibrary.h"
#include "Source/Workspaces/ContentFiles.h"
#include "Source/Workspaces/ContentsManager.h"

namespace {

using enum LibraryKind;

constexpr OSType kPresets = 'PPRE';
constexpr int16_t kWhyNotNew = 271;

// The title is an index into kTextList, while new_prompt is a number for message_text. A
// second_type of 0 means that the chooser shows files of one type alone.
struct BrowserFacts {
    int16_t title, new_prompt;
    bool can_be_new;
    OSType second_type = 0;
};
// The rows stand in the order of LibraryKind, whose value less one is the index: the kind with
// value 1 takes the first row. A kind added to or moved in the enumeration needs the same change
// here.
constexpr BrowserFacts kBrowsers[] = {
    {148, 141, false},
    {149, 142, true},
    {143, 204, false, kPresets},
    {151, 205, true, 'KVSE'},
    {144, 237, true},
    {145, 323, false, kPresets},
    {152, 322, false, kPresets},
    {146, 321, true, kPresets},
    {150, 489, false},
    {147, 490, true},
};
const BrowserFacts& facts(LibraryKind kind) { return kBrowsers[static_cast<size_t>(kind) - 1]; }
// A reference to the saved entry itself, so library_browser remembers a folder by assigning to it.
SFDirectory& remembered_folder(LibraryKind kind) {
    return *SavedSFState::GetInstance()->GetDefaultFolder(static_cast<int16_t>(kind));
}

// --- The grid of its items

void draw_library_item_icon(const ListedItem* item, const Rect& cell) {
    // The label's rows must fit the cell height of 55 set in MakeGrid: it runs from 37 to 51 below
    // the cell's top. The field colour is laid down first, so a cell without an item ends up
    // blank.
    constexpr int kMargin = 5, kLabelTop = 37, kLabelBottom = 51;
    Look::fill(cell, Look::colours().field);
    if (!item) return;
    const int top = cell.top + kMargin, left = cell.left + kMargin;
    const Rect icon = make_rect(top, left, top + kLibraryIconSide, left + kLibraryIconSide);
    item->icon ? draw_pic(item->icon.get(), icon) : Look::fill(icon, Look::colours().control);
    Look::text(make_rect(cell.top + kLabelTop, cell.left + 1, cell.top + kLabelBottom, cell.right - 1),
               UTF8FromMacRoman(display_string(item->name)), Look::panelFont(), Look::colours().quiet,
               Look::Align::centre);
}

// --- The chooser

struct Browser {
    LibraryKind kind;
    bool wants_new = false;
    int16_t first_item = 0;      // before our own
    // The path in shown is the one the grid was made for. While it differs from selected, the grid
    // is out of date and Draw makes it anew.
    std::string selected, shown; // paths
    std::vector<ListedItem> items;
    ListHandle list = nullptr;
    bool covered = false; // by an update of the window

    // The list may already have been disposed of when the chooser ended; DropGrid sets the handle
    // to null, so a second call does nothing.
    ~Browser() { DropGrid(); }
    void DropGrid() {
        if (list) LDispose(std::exchange(list, nullptr));
    }

    // Cells are numbered row by row: with 5 columns, row 2 and column 1 give item 11. The last row
    // may have cells beyond the last item, and these are drawn empty. The browser is null-checked
    // because MakeGrid stores it in userHandle after the list has been made.
    static void DrawCell(int16_t message, bool, Rect* area, Cell cell, int16_t, int16_t, ListHandle list) {
        const auto* browser = static_cast<const Browser*>((*list)->userHandle);
        const auto index = static_cast<size_t>(cell.v * (*list)->dataBounds.right + cell.h);
        if (message == lDrawMsg && browser)
            draw_library_item_icon(index < browser->items.size() ? &browser->items[index] : nullptr, *area);
    }

    // The list keeps a plain pointer to this Browser, which therefore must not move while the grid
    // exists. With 200 pixels beside the scroll bar there are (200 + 1) / 40 = 5 columns, the 1
    // letting the last cell lack a pixel; 12 items then need (12 + 4) / 5 = 3 rows.
    void MakeGrid(const NavCBRec& chooser) {
        constexpr Point kCell{55, 40};
        FSSpec file;
        items.clear();
        if (!selected.empty() && SpecFromPath(selected, &file) == noErr)
            items = library_listing(kind, LibraryPlace::of(file));
        // Set even when nothing could be listed, so that an empty grid counts as up to date and
        // the file is not read again at each drawing.
        shown = selected;
        Rect view = chooser.previewRect;
        view.right -= Look::kScrollBarWidth;
        const int columns = std::max(1, (RectWidthOf(view) + 1) / kCell.h);
        const Rect cells = make_rect(0, 0, (static_cast<int>(items.size()) + columns - 1) / columns, columns);
        const ListDefSpec drawing{DrawCell};
        DropGrid();
        if (CreateCustomList(&view, &cells, kCell, &drawing, chooser.window, true, false, false, true, &list) == noErr)
            (*list)->userHandle = this;
    }

    void Draw(const NavCBRec& chooser) {
        const PortGuard port(GetWindowPort(chooser.window));
        if (!list || shown != selected) MakeGrid(chooser);
        if (!list) return;
        Look::fill((*list)->rView, Look::colours().field);
        LUpdate(nullptr, list);
    }

    // Item number of the button in the chooser's dialog, right only after Start has asked for
    // first_item.
    int16_t new_library_item() const { return static_cast<int16_t>(first_item + 1); }

    // The button is added for every kind. Where no new library can be made it stays visible but
    // inactive, with a tip that says why.
    void Start(const NavCBRec& chooser, Handle buttons) {
        NavCustomControl(chooser.context, kNavCtlAddControlList, buttons);
        NavCustomControl(chooser.context, kNavCtlGetFirstControlID, &first_item);
        if (facts(kind).can_be_new) return;
        const ControlRef button = ItemControl(NavGetDialog(chooser.context), new_library_item());
        set_tip(button, kWhyNotNew);
        DeactivateControl(button);
    }

    void Handle(const NavCBRec& chooser, const EventRecord& event) {
        const PortGuard port(GetWindowPort(chooser.window));
        Point where = event.where;
        GlobalToLocal(&where);
        // The chooser is still open here, so the wish is just noted and the chooser cancelled;
        // library_browser looks at wants_new after NavGetFile has returned.
        if (chooser.eventData.itemHit == new_library_item()) {
            wants_new = true;
            NavCustomControl(chooser.context, kNavCtlCancel, nullptr);
        } else if (event.what == mouseDown && list && PtInRect(where, &chooser.previewRect)) {
            // The exchange tests the flag left by the event before and stores whether this one is
            // an update. An update event thus draws nothing itself, and the grid is drawn at the
            // next event that gets this far, on top of what the update painted.
            LClick(where, event.modifiers, list);
        } else if (std::exchange(covered, event.what == updateEvt) && list) {
            Draw(chooser);
        }
    }

    // Takes the first of the chosen entries. An empty selection or a folder leaves the path empty,
    // which gives an empty grid. Nothing is drawn here: Draw notices that the path has changed.
    void Select(const AEDescList& chosen) {
        FSRef file;
        const bool one = AEGetNthPtr(&chosen, 1, typeFSRef, nullptr, nullptr, &file, sizeof file, nullptr) == noErr;
        selected = one ? PathFromRef(file) : std::string();
        if (FInfo info; GetFileInfo(selected, &info) != noErr) selected.clear(); // a folder
    }
};

void LBGetNavEventProc(NavEventCallbackMessage message, NavCBRec* chooser, void* data) {
    constexpr int16_t kButtons = 906, kButtonsWidth = 124, kButtonsHeight = 28;
    Browser& browser = *static_cast<Browser*>(data);
    if (message == kNavCBCustomize) {
        // The room is only ever widened: with left 10 and right 100, right becomes 134, and a
        // second call with that result changes nothing.
        Rect& room = chooser->customRect;
        room.right = std::max(room.right, static_cast<int16_t>(room.left + kButtonsWidth));
        room.bottom = std::max(room.bottom, static_cast<int16_t>(room.top + kButtonsHeight));
    }
    if (message == kNavCBStart) browser.Start(*chooser, GetResource('DITL', kButtons));
    if (message == kNavCBSelectEntry)
        browser.Select(*static_cast<AEDescList*>(chooser->eventData.eventDataParms.param));
    if (message == kNavCBEvent) UpdateBelowChooser(*chooser);
    if (message == kNavCBEvent && chooser->eventData.eventDataParms.event)
        browser.Handle(*chooser, *chooser->eventData.eventDataParms.event);
    // The list belongs to the chooser's window and must go before it. The Browser itself lives on,
    // as wants_new is still to be read.
    if (message == kNavCBTerminate) browser.DropGrid();
}

bool lib_browser_PreviewProc(NavCBRec* chooser, void* data) {
    static_cast<Browser*>(data)->Draw(*chooser);
    return true;
}

bool LBFilterProc(AEDesc* item, void* info, void* data, NavFilterModes) {
    const LibraryKind kind = static_cast<Browser*>(data)->kind;
    // The span leaves out a second type of 0, so that it is not taken for a type to look for.
    const OSType types[] = {get_library_ostype(kind), facts(kind).second_type};
    return is_shown_in_chooser(item, *static_cast<NavFileOrFolderInfo*>(info), std::span(types, types[1] ? 2u : 1u));
}

// The current portfolio and the nozzle file in use are known by their place; for other kinds the
// file counts as in use when it is open as a resource file or as a script file.
bool is_in_use(LibraryKind kind, const LibraryPlace& place) {
    if (kind == Portfolio) return place == current_library(kind);
    if (kind == Nozzles) return place == place_of(library_pair(kind).GetUserPortfolioPort());
    return IsResourceFileOpen(place.path()) || is_open_script_file(place.path());
}

bool new_library(LibraryKind kind, FSSpec& file) {
    const OSType type = get_library_ostype(kind);
    // The extension tells what the file is also where it is copied without its companion.
    const std::string name = message_text(kUntitledMessage) + '.' + usual_extension(type);
    if (!PSaveFileDialog(&file, PStr(message_text(facts(kind).new_prompt)), PStr(name), nullptr, nullptr, type,
                         &remembered_folder(kind)))
        return false;
    // Tested before anything is created, because create_library deletes a file already at that
    // place. Cancelling the dialog has returned above without an alert; both failures below end in
    // one.
    const bool in_use = is_in_use(kind, LibraryPlace::of(file));
    if (!in_use)
        if (const FileOfUser place(PathFromSpec(file)); place && create_library(kind, LibraryPlace::of(file)))
            return true;
    library_alert(in_use ? LibraryMessage::InUse : LibraryMessage::NotCreated);
    return false;
}

class LostItemDialog : public CDialogHandler {
public:
    // OK has item number 1 and Cancel 2, so they take the texts first_title and first_title + 1:
    // for 32, texts 32 and 33.
    LostItemDialog(const std::string& message, int16_t first_title) : CDialogHandler(152, nullptr) {
        constexpr int16_t kMessage = 3;
        if (!Dialog()) return;
        SetText(kMessage, PStr(message));
        for (const int16_t button : {kStdOkItemIndex, kStdCancelItemIndex})
            SetControlTitle(ItemControl(Dialog(), button),
                            PStr(IndexedString(kTextList, static_cast<int16_t>(first_title + button - 1))));
    }
};

} // namespace

bool library_browser(LibraryKind kind, FSSpec& chosen) {
    if (!get_library_ostype(kind)) return false;
    NavDialogOptions options;
    options.dialogOptionFlags = kNavNoTypePopup | kNavDontAutoTranslate | kNavAllowPreviews;
    SetPascal(options.windowTitle, IndexedString(kTextList, facts(kind).title));
    options.emptyText = text_of_folder_without(get_library_ostype(kind));
    SFDirectory& folder = remembered_folder(kind);
    const ChooserPlace beside_the_usual(title_of_own_libraries(),
                                        PathFromRef(ContentsManager::GetInstance()->GetFSRef(ContentDomain::User)));
    AEDesc start;
    // The volume is saved with its sign turned: reference number -100 is kept as 100 and turned
    // back here. 0 means that no folder is remembered, and the chooser gets no starting place.
    if (folder.volume) set_stdfile_location(static_cast<int16_t>(-folder.volume), folder.folder, &start);
    Browser browser{kind};
    const ModalMenus menus;
    NavReplyRecord reply;
    NavGetFile(folder.volume ? &start : nullptr, &reply, &options, LBGetNavEventProc, lib_browser_PreviewProc,
               LBFilterProc, nullptr, &browser);
    const bool found = reply.validRecord && SpecFromPath(reply.path, &chosen) == noErr;
    NavDisposeReply(&reply);
    AEDisposeDesc(&start);
    // Comes before the test of found, since the button has cancelled the chooser and the reply
    // holds no file.
    if (browser.wants_new) return new_library(kind, chosen);
    if (found) folder = {chosen.parID, static_cast<int16_t>(-chosen.vRefNum)};
    return found;
}

bool create_library(LibraryKind kind, const LibraryPlace& file) {
    const PStr name(file.name);
    if (file.path().empty() || file.is_shipped()) return false;
    // Kinds without an item type are kept in port files, made by a call of their own. The others
    // are deleted first and made anew, as a script file or a resource file.
    if (!get_library_item_ostype(kind))
        return create_port_file(name, file.vRefNum, file.dirID, get_library_ostype(kind));
    DeleteFile(file.path());
    if (kind == Scripts)
        create_script_file(name, file.vRefNum, file.dirID);
    else
        create_resource_file(name, file.vRefNum, file.dirID, get_library_ostype(kind), kUmbraneSignature, true,
                             nullptr);
    return file.exists();
}

bool handle_lost_lib_item(LibraryKind kind, const std::string& name, int mode) {
    constexpr int16_t kItemMissing = 30, kBrushMissing = 31, kGoOn = 32, kUseCurrentBrush = 34;
    // With alerts turned off nobody is asked and the script goes on.
    if (NoAlerts) return true;
    const std::string word = get_library_item_str(kind), shown = display_string(name);
    const std::string message =
        filled_text(IndexedString(kTextList, mode ? kBrushMissing : kItemMissing), {mode ? shown : word, shown, word});
    return LostItemDialog(message, mode ? kUseCurrentBrush : kGoOn).DoModal();
}
