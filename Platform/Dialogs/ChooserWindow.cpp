/*
 * Lays out and builds the chooser's window. arrange works out all places from top to bottom before
 * there is a dialog, after asking the program how much room its own controls need; create then
 * makes the dialog from the items and adds the controls that are none: places, file list, preview
 * and popup. Those controls report back to the NavChooser by its address. askFolderName is a small
 * dialog of its own with a loop of its own, and shares the layout of the buttons.
 */
#include "Platform/Dialogs/Chooser.h"

#include "Platform/Basics/Text.h"
#include "Platform/Controls/ControlRecord.h"
#include "Platform/Menus/Menus.h"
#include "Platform/Text/TextEdit.h"
#include "Platform/Windows/Help.h"

#include <algorithm>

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
constexpr int16_t kMovableDialogProc = 5;

int HighestTop() { return GetMBarHeight() + 40; }

void markAsLabel(ControlRef text) {
    const bool isLabel = true;
    SetControlData(text, 0, kControlStaticTextIsLabelTag, sizeof isLabel, &isLabel);
}

// The first byte of a Pascal string is its length, so 0 there means that the program has given no
// text.
std::string optionText(ConstStr255Param text, const std::string& usual) {
    return text[0] > 0 ? UTF8FromPascal(text) : usual;
}

ControlRef fieldOf(DialogRef dialog, DialogItemIndex item) {
    ControlRef control = nullptr;
    GetDialogItemAsControl(dialog, item, &control);
    return control;
}

void allowAnyLetters(DialogRef dialog, DialogItemIndex item) {
    TEHandle record = nullptr;
    // create asks this for kName whatever the purpose, and outside saving that item is no edit
    // field. The check leaves such an item alone.
    if (GetControlData(fieldOf(dialog, item), 0, kControlEditTextTEHandleTag, sizeof record, &record, nullptr) == noErr)
        TEFeatureFlag(teFAnyLetters, teBitSet, record);
}

} // namespace

ControlRef NavChooser::field(Item item) const { return fieldOf(dialog, item); }
void NavChooser::setText(Item item, const std::string& text) { field(item)->setText(text); }
std::string NavChooser::textOf(Item item) const { return field(item)->text(); }

// From the name down to the program's own controls, whose place the program is told.
NavChooser::Arrangement NavChooser::arrange(const std::string& accept) {
    // The program is offered a width of 728 and no height, and changes the rectangle to what it
    // needs. The window isn't made yet, so record.window is still null in this call.
    SetRect(&record.customRect, 0, 0, kWidth - 2 * kMargin, 0);
    call(kNavCBCustomize);
    const int customWidth = RectWidthOf(record.customRect), customHeight = RectHeightOf(record.customRect);
    Arrangement all{.items = std::vector<ItemSource>(kCustomArea)};
    // Program controls 900 wide make the window 932 wide; up to 728 it stays at 760.
    all.width = std::max(kWidth, customWidth + 2 * kMargin);
    // An item that the purpose doesn't need stays in the list as an empty text. Leaving it out
    // would shift the numbers of those behind it.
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
    // All that comes below the list: the program's controls with their gaps, the row of buttons
    // and the margin.
    const int foot = (customHeight > 0 ? customHeight + 2 * kGap : kGap) + kRow + kMargin;
    // The list takes what the screen leaves within its limits: 500 give 300, 200 give 200, and 50
    // still give 84.
    const int listHeight = std::clamp(room - top - kGap - foot, kLeastListHeight, kListHeight);
    all.places = BoxAt(kMargin, top, kPlacesWidth, listHeight);
    const int previewWidth = hasPreview() ? kPreviewWidth + kGap : 0;
    all.files = BoxAt(listLeft, top, right - listLeft - previewWidth, listHeight);
    if (hasPreview()) record.previewRect = BoxAt(right - kPreviewWidth, top, kPreviewWidth, listHeight);
    top += listHeight + kGap;
    // From here on the rectangle is no longer a wish but the real place in the window, and at
    // least as wide as the space between the margins.
    record.customRect = BoxAt(kMargin, top, std::max(customWidth, all.width - 2 * kMargin), customHeight);
    all.items[kCustomArea - 1] = {kUserDialogItem | kItemDisableBit, record.customRect, {}};
    top += customHeight > 0 ? customHeight + 2 * kGap : kGap;
    arrangeButtons(all.items, accept, top, right);
    all.popupLabel = BoxAt(kMargin, top, kPlacesWidth, kRow);
    // Only a save chooser has a label before the popup; elsewhere the popup starts at the margin
    // itself.
    all.popup = BoxAt(purpose == Purpose::save ? listLeft : kMargin, top, kPopupWidth, kRow);
    all.height = top + kRow + kMargin;
    return all;
}

void NavChooser::arrangeFolder(std::vector<ItemSource>& items, int left, int top, int right) const {
    constexpr int kNewFolderWidth = 96;
    const bool makesFolders = purpose != Purpose::open;
    items[kFolderLabel - 1] = {kStaticTextDialogItem, BoxAt(kMargin, top, kPlacesWidth - kUpWidth - kGap, kRow),
                               "Folder"};
    items[kUp - 1] = {kButtonDialogItem, BoxAt(left - kGap - kUpWidth, top, kUpWidth, kRow), {}};
    items[kNewFolder - 1] = {kStaticTextDialogItem | kItemDisableBit, {}, {}};
    if (makesFolders) {
        items[kNewFolder - 1] = {kButtonDialogItem, BoxAt(right - kNewFolderWidth, top, kNewFolderWidth, kRow),
                                 "New folder"};
        // right is a copy, so this shortens only the path field, by 104, to make room for the
        // button.
        right -= kNewFolderWidth + kGap;
    }
    items[kPath - 1] = {kEditTextDialogItem, BoxAt(left, top, right - left, kRow), {}};
}

// Fills nothing but kAccept and kCancel, which lets askFolderName use it for its own, shorter
// list.
void NavChooser::arrangeButtons(std::vector<ItemSource>& items, const std::string& accept, int top, int right) const {
    const std::string cancel = optionText(options.cancelButtonLabel, "Cancel");
    // A text 60 wide gives a button of 92, one of 30 the least width of 76.
    const int acceptWidth = std::max(76, MeasureText(Look::dialogFont(true), accept) + 32);
    const int cancelWidth = std::max(76, MeasureText(Look::dialogFont(), cancel) + 32);
    items[kAccept - 1] = {kButtonDialogItem, BoxAt(right - acceptWidth, top, acceptWidth, kRow), accept};
    items[kCancel - 1] = {kButtonDialogItem, BoxAt(right - acceptWidth - kGap - cancelWidth, top, cancelWidth, kRow),
                          cancel};
}

// False when the item list or the dialog can't be made. arrange has to come first, since the size
// of the window follows from it, and field works only once dialog is set.
bool NavChooser::create() {
    const std::string accept = optionText(options.actionButtonLabel, purpose == Purpose::save   ? "Save"
                                                                     : purpose == Purpose::open ? "Open"
                                                                                                : "Choose");
    const Arrangement all = arrange(accept);
    Rect bounds = BoxAt(0, 0, all.width, all.height);
    const Rect screen = ScreenBounds();
    // Two fifths of the spare height go above the window: on a screen 900 high, one of 500 starts
    // at 160, unless HighestTop() is lower down.
    OffsetRect(&bounds, (RectWidthOf(screen) - all.width) / 2,
               std::max(HighestTop(), (RectHeightOf(screen) - all.height) * 2 / 5));
    Handle list = MakeItemList(all.items);
    if (!list) return false;
    // The title falls back to the program's message, and then to the text of the accept button.
    const std::string title = optionText(options.windowTitle, optionText(options.message, accept));
    dialog = NewDialog(nullptr, &bounds, PStr(MacRomanFromUTF8(title)), false, kMovableDialogProc, kFirstWindow, false,
                       nullptr, list);
    if (!dialog) return false;
    window = GetDialogWindow(dialog);

    allowAnyLetters(dialog, kName);
    allowAnyLetters(dialog, kPath);
    markAsLabel(field(kFolderLabel));
    showUpArrow();
    makePlaces(all.places);
    // The events hold this, as does the reference of placeList, so the chooser must stay at its
    // address while the window lives. Several files can be selected only when opening, and only if
    // the program allows it.
    files = std::make_unique<FolderView>(
        window, all.files, purpose == Purpose::open && (options.dialogOptionFlags & kNavAllowMultipleFiles),
        FolderView::Events{[this](const std::string& path, bool folder) { return shows(path, folder); },
                           [this] { selectionChanged(); }, [this] { wantsAccept = true; }});
    SetDataBrowserEmptyText(files->control(),
                            options.emptyText.empty() ? "Nothing to show in this folder" : options.emptyText);
    if (hasPreview()) makePreview();
    if (hasKinds()) makePopup(all.popup);
    if (hasKinds() && purpose == Purpose::save) {
        ControlRef label = nullptr;
        CreateStaticTextControl(window, &all.popupLabel, CFSTR("Save as"), nullptr, &label);
        markAsLabel(label);
    }
    return true;
}

void NavChooser::showUpArrow() const {
    HMHelpContent tip;
    tip.content[0] = {kHMCFStringContent, CFSTR("The folder above")};
    HMSetControlHelpContent(field(kUp), &tip);
    field(kUp)->setText("\u2191");
}

void NavChooser::makePlaces(const Rect& box) {
    // Has to be filled before the rows are added, and to keep its order afterwards: the callbacks
    // find title and path at places[item - 1].
    places = usualPlaces();
    if (CreateDataBrowserControl(window, &box, kDataBrowserListView, &placeList) != noErr) return;
    // The callbacks capture nothing, being plain functions, and get back to the chooser through
    // this reference.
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
    // Without given ids the rows are numbered from 1, which markPlace and the callbacks rely on.
    AddDataBrowserItems(placeList, kDataBrowserNoItem, static_cast<uint32_t>(places.size()), nullptr, 0);
}

void NavChooser::makePopup(const Rect& box) {
    MenuRef menu = NewMenu(0, PStr(""));
    for (const NavMenuItemSpec& entry : options.popupExtension)
        AppendMenuItemText(menu, entry.menuItemName);
    // This id makes the button without a menu. The menu is handed over below, and as an owned one
    // it then belongs to the button, so nothing disposes of it here.
    constexpr int16_t kMenuComesLater = -12345;
    const CFStringRef none = CFSTR("");
    if (CreatePopupButtonControl(window, &box, none, kMenuComesLater, false, 0, 0, 0, &popup) != noErr) return;
    SetControlData(popup, 0, kControlPopupButtonOwnedMenuRefTag, sizeof menu, &menu);
    // Starts from the button's first value, so that followPopup doesn't report a choice that
    // nobody has made.
    shownEntry = GetControl32BitValue(popup);
}

// Empty when none is wanted after all.
std::string NavChooser::askFolderName(const std::string& usual) const {
    // Accept and cancel keep their numbers 1 and 2 for arrangeButtons, and the field becomes item
    // 3.
    constexpr DialogItemIndex kFolderName = kCancel + 1;
    constexpr int kTop = 4, kAskWidth = 320, kRight = kAskWidth - kMargin;
    std::vector<ItemSource> items(kFolderName);
    arrangeButtons(items, "Create", kTop + kRow + 2 * kGap, kRight);
    items[kFolderName - 1] = {kEditTextDialogItem, BoxAt(kMargin, kTop, kRight - kMargin, kRow), {}};
    Rect bounds = BoxAt(0, 0, kAskWidth, kTop + 2 * kRow + 2 * kGap + kMargin);
    const Rect screen = ScreenBounds();
    OffsetRect(&bounds, (RectWidthOf(screen) - kAskWidth) / 2, RectHeightOf(screen) / 3);
    const DialogRef asking = NewDialog(nullptr, &bounds, PStr("New Folder"), false, kMovableDialogProc, kFirstWindow,
                                       false, nullptr, MakeItemList(items));
    // An empty name makes makeFolder give up, just as cancelling does.
    if (!asking) return {};
    // With both set, Return and Escape count as hits of the two buttons, so keys can end the loop
    // below.
    SetDialogDefaultItem(asking, kAccept);
    SetDialogCancelItem(asking, kCancel);
    allowAnyLetters(asking, kFolderName);
    fieldOf(asking, kFolderName)->setText(usual);
    // The proposed name is selected as a whole, so the first letter typed replaces it.
    SelectDialogItemText(asking, kFolderName, 0, 32767);
    ShowWindow(GetDialogWindow(asking));
    DialogItemIndex hit = 0;
    while (hit != kAccept && hit != kCancel)
        ModalDialog(nullptr, &hit);
    // Read before the dialog is disposed of, since the field goes with it.
    const std::string name = hit == kAccept ? fieldOf(asking, kFolderName)->text() : std::string();
    DisposeDialog(asking);
    return name;
}
