/*
 * Lists one folder in a data browser with a single column that it draws itself, folders before
 * files. The browser holds only numbers: item n is `items_[n - 1]`, and its callbacks find the
 * view through the control's reference, then look the entry up there. So `show` has to refill
 * `items_` and the browser together. Selection changes and double clicks go out through `events_`,
 * and the owner then asks `selection` what is chosen.
 */
#include "Platform/Dialogs/FolderView.h"

#include "Platform/Basics/Files.h"
#include "Platform/Basics/Mounts.h"
#include "Platform/Basics/Text.h"
#include "Platform/Look/Look.h"

#include <algorithm>
#include <ctime>
#include <sys/stat.h>

namespace {

constexpr DataBrowserPropertyID kNameColumn = 'name';
constexpr int kTimeWidth = 116;

// The flap reaches 4 pixels down into the body in the same colour, so the two rectangles read as
// one shape.
void drawFolderSign(const Rect& row) {
    const int middle = (row.top + row.bottom) / 2;
    const uint32_t colour = Look::mix(Look::colours().accent, Look::colours().quiet, 70);
    Rect flap, body;
    SetRect(&flap, row.left + 8, middle - 6, row.left + 15, middle);
    SetRect(&body, row.left + 8, middle - 4, row.left + 23, middle + 6);
    Look::roundRect(flap, 1.5f, colour);
    Look::roundRect(body, 1.5f, colour);
}

void drawFileSign(const Rect& row) {
    const int middle = (row.top + row.bottom) / 2;
    const Look::Palette& c = Look::colours();
    Rect page;
    SetRect(&page, row.left + 10, middle - 7, row.left + 21, middle + 7);
    Look::roundRect(page, 1.5f, Look::mix(c.field, c.quiet, 40), c.quiet);
}

} // namespace

// Divides by 1000, not 1024, and stops at TB however large the number. 1400000 becomes 1400, then
// 1.4, giving "1.4 MB"; 25300 gives "25 KB", as only values below 10 keep a decimal. Plain bytes
// never have one.
std::string ReadableSize(int64_t bytes) {
    static constexpr const char* units[] = {"bytes", "KB", "MB", "GB", "TB"};
    double size = static_cast<double>(bytes);
    size_t unit = 0;
    while (size >= 1000 && unit + 1 < std::size(units))
        size /= 1000, ++unit;
    char digits[32];
    std::snprintf(digits, sizeof digits, unit > 0 && size < 10 ? "%.1f " : "%.0f ", size);
    std::string text(digits);
    // Done before the unit is added, so only the number's own point can change.
    std::ranges::replace(text, '.', DecimalSeparator());
    return text + units[unit];
}

// In local time. `strftime` returns 0 when the text doesn't fit, which gives an empty string.
std::string ReadableTime(int64_t seconds) {
    const std::time_t time = seconds;
    std::tm parts = {};
    localtime_r(&time, &parts);
    char text[64];
    const size_t length = std::strftime(text, sizeof text, "%d %b %Y %H:%M", &parts);
    return {text, length};
}

FolderView::FolderView(WindowRef window, const Rect& place, bool multiple, Events events) : events_(std::move(events)) {
    if (CreateDataBrowserControl(window, &place, kDataBrowserListView, &browser_) != noErr) return;
    // The callbacks cast this reference back to the view, so it is set before they are. It also
    // ties the view to its address, hence no copying.
    SetControlReference(browser_, this);
    DataBrowserCallbacks callbacks;
    callbacks.itemDataCallback = answer;
    callbacks.itemNotificationCallback = notify;
    SetDataBrowserCallbacks(browser_, &callbacks);
    DataBrowserCustomCallbacks custom;
    custom.drawItemCallback = draw;
    SetDataBrowserCustomCallbacks(browser_, &custom);
    const DataBrowserListViewColumnDesc column{.propertyID = kNameColumn, .propertyType = kDataBrowserCustomType};
    AddDataBrowserListViewColumn(browser_, &column, 0);
    SetDataBrowserTableViewRowHeight(browser_, 22);
    SetDataBrowserMultipleSelection(browser_, multiple);
}

// The folder is read before anything changes, so a failure leaves the old list intact. The
// browser's items go before `items_` is cleared, because their numbers point into it.
bool FolderView::show(const std::string& folder) {
    std::vector<FolderEntry> entries;
    if (ListFolder(folder, &entries) != noErr) return false;
    RemoveDataBrowserItems(browser_, kDataBrowserNoItem, 0, nullptr, 0);
    folder_ = folder;
    items_.clear();
    for (const FolderEntry& entry : entries) {
        FolderItem item{.name = entry.name, .isFolder = entry.isFolder};
        const std::string path = pathOf(item);
        const bool leadsAway = entry.isFolder && LeadsAway(folder, path); // it may never answer: shown unseen
        if (!leadsAway && events_.shows && !events_.shows(path, entry.isFolder)) continue;
        // Zeroed, so that the FIFO test below is false when `stat` was skipped or failed; such an
        // entry stays listed with size and time 0.
        struct stat status = {};
        if (!leadsAway && stat(path.c_str(), &status) == 0) item.size = status.st_size, item.modified = status.st_mtime;
        if (S_ISFIFO(status.st_mode)) continue; // to read it is to wait
        items_.push_back(std::move(item));
    }
    // Must come before the browser gets its items, since positions become their numbers. Within
    // folders and within files the order of `ListFolder` is kept.
    std::ranges::stable_partition(items_, &FolderItem::isFolder);
    SetDataBrowserScrollPosition(browser_, 0, 0);
    AddDataBrowserItems(browser_, kDataBrowserNoItem, static_cast<uint32_t>(items_.size()), nullptr, 0);
    // The old selection went with the old items, so the owner is told even though the user did
    // nothing.
    if (events_.selected) events_.selected();
    return true;
}

void FolderView::select(const std::string& name) {
    const auto found = std::ranges::find(items_, name, &FolderItem::name);
    if (found == items_.end()) return;
    // Numbers start at 1, as 0 is `kDataBrowserNoItem`: the third entry has number 3.
    const auto id = static_cast<DataBrowserItemID>(found - items_.begin() + 1);
    SetDataBrowserSelectedItems(browser_, 1, &id, kDataBrowserItemsAssign);
}

// The pointers lead into `items_` and hold only until the next `show` or `refresh`.
std::vector<const FolderItem*> FolderView::selection() const {
    std::vector<const FolderItem*> chosen;
    for (const DataBrowserItemID id : SelectedDataBrowserItems(browser_))
        chosen.push_back(&items_[id - 1]);
    return chosen;
}

// The root already ends in a slash: "tmp" there gives "/tmp", not "//tmp".
std::string FolderView::pathOf(const std::string& name) const {
    return folder_ == "/" ? "/" + name : folder_ + "/" + name;
}

OSStatus FolderView::answer(ControlRef browser, DataBrowserItemID item, DataBrowserPropertyID property,
                            DataBrowserItemDataRef data, bool setValue) {
    const auto& view = *static_cast<FolderView*>(GetControlReference(browser));
    if (setValue || property != kNameColumn) return errDataBrowserPropertyNotSupported;
    const CFStringRef name = CFStringCreateWithUTF8(view.items_[item - 1].name);
    SetDataBrowserItemDataText(data, name);
    CFRelease(name);
    return noErr;
}

void FolderView::notify(ControlRef browser, DataBrowserItemID, DataBrowserItemNotification message) {
    const auto& view = *static_cast<FolderView*>(GetControlReference(browser));
    const bool isSelection = message == kDataBrowserItemSelected || message == kDataBrowserItemDeselected;
    if (isSelection && view.events_.selected) view.events_.selected();
    if (message == kDataBrowserItemDoubleClicked && view.events_.opened) view.events_.opened();
}

void FolderView::draw(ControlRef browser, DataBrowserItemID item, DataBrowserPropertyID, uint32_t, const Rect* area,
                      int16_t, bool) {
    const auto& view = *static_cast<FolderView*>(GetControlReference(browser));
    view.drawItem(view.items_[item - 1], *area);
}

// Lays the row out from right to left, the name taking what remains. In an area from 0 to 400 the
// time has 274 to 390 and the size ends at 266; a size 40 wide leaves the name 30 to 214. A folder
// shows no size, so its name may run to 266.
void FolderView::drawItem(const FolderItem& item, const Rect& area) const {
    const Look::Palette& c = Look::colours();
    item.isFolder ? drawFolderSign(area) : drawFileSign(area);
    Rect cell = area;
    cell.right = static_cast<int16_t>(area.right - 10);
    cell.left = static_cast<int16_t>(cell.right - kTimeWidth);
    // A time of 0 means none was read, so the place stays blank but is still kept free.
    if (item.modified) Look::text(cell, ReadableTime(item.modified), Look::panelFont(), c.quiet, Look::Align::right);
    cell.right = static_cast<int16_t>(cell.left - 8);
    cell.left = static_cast<int16_t>(area.left + 30);
    if (!item.isFolder) {
        const int size = Look::text(cell, ReadableSize(item.size), Look::panelFont(), c.quiet, Look::Align::right);
        cell.right = static_cast<int16_t>(cell.right - size - 12);
    }
    // Long names often differ at their end.
    Look::text(cell, TruncateText(Look::dialogFont(), item.name, RectWidthOf(cell), true), Look::dialogFont(), c.text);
}
