/*
 * Lets the user choose pictures from a folder in a dialog that shows them as a grid. The folder is
 * read once into a vector of entries, and a custom list shows one cell for each. The list calls
 * back into static functions, which find the browser through the list's refCon or through a static
 * pointer to the one that is open. A preview is made when its cell is first drawn and is kept
 * until the browser goes. The browser has to go before the dialog whose window holds its list.
 */
#include "Source/Shell/ThumbnailBrowser.h"

#include "Platform/Basics/Files.h"
#include "Platform/Basics/Text.h"
#include "Platform/Controls/Lists.h"
#include "Platform/Dialogs/Dialogs.h"
#include "Platform/Drawing/Images.h"
#include "Platform/Look/Look.h"
#include "Source/Core/FilledText.h"
#include "Source/Core/Rectangles.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/Cursors.h"
#include "Source/Dialogs/DialogHooks.h"
#include "Source/Dialogs/DialogUtilities.h"
#include "Source/Dialogs/Monitors.h"
#include "Source/FileIO/DocumentKinds.h"
#include "Source/FileIO/DocumentThumbnails.h"
#include "Source/Shell/EventLoop.h"

#include <filesystem>
#include <fstream>

namespace {

constexpr int16_t kDialog = 61;
constexpr int16_t kList = 3;
// A cell has 4 above the preview, 120 for it, a gap of 3 and two lines of 14, together 155, which
// leaves 6 below. Across, 127 leaves 7 beside the preview.
constexpr int kCellWidth = 127, kCellHeight = 161, kPreview = 120, kLine = 14;

// The Browser that holds an entry also owns its preview and kills it. A copied entry shares the
// handle, so entries are copied only while there is no preview yet.
struct Entry {
    FSSpec file;
    std::string size; // "640 x 480, TIFF"
    PicHandle preview = nullptr;
    bool looked = false; // for the preview
};

std::string Message(int16_t number) { return UTF8FromMacRoman(message_text(number)); }

std::string SizeLine(const FSSpec& file, const document_kind& kind) {
    constexpr int16_t kFormat = 154;
    int16_t rows = 0, columns = 0;
    std::fstream in(PathFromSpec(file), std::ios::in | std::ios::binary);
    // The rows are measured first, but the text names the columns first, as in 640 x 480. A file
    // that can't be opened or measured gets an empty line and still appears in the grid.
    if (!in.good() || !kind.measure(in, file, rows, columns)) return {};
    return filled_text(Message(kFormat),
                       {std::to_string(columns), std::to_string(rows), UTF8FromMacRoman(chooser_name(kind))});
}

std::vector<Entry> PicturesIn(const std::string& folder, std::span<const OSType> types) {
    std::vector<FolderEntry> files;
    ListFolder(folder, &files);
    std::vector<Entry> entries;
    for (const auto& [name, is_folder] : files) {
        Entry entry;
        OSType type = 0;
        // With an error code the test answers false instead of throwing, so a file that vanishes
        // meanwhile is just passed over.
        std::error_code error; // a pipe would wait for good
        if (is_folder || name.starts_with('.') || !std::filesystem::is_regular_file(folder + '/' + name, error) ||
            SpecFromPath(folder + '/' + name, &entry.file) != noErr)
            continue;
        if (!get_cfs_type(&entry.file, &type, false) || std::ranges::find(types, type) == types.end()) continue;
        // A type that the caller asked for is still left out when the program knows no kind of
        // document for it.
        const document_kind* kind = find_document_kind(UmbrFileType::type2sot(type));
        if (!kind) continue;
        entry.size = SizeLine(entry.file, *kind);
        entries.push_back(entry);
    }
    return entries;
}

// The one that the program has stored with the file, else the picture itself.
PicHandle PreviewOf(const FSSpec& file) {
    // Whichever way the picture comes, the caller has to dispose of it. Null means that there is
    // nothing to show.
    if (const PicHandle own = preview_of_file(file)) return own;
    if (IsTooLargeToPreview(PathFromSpec(file))) return nullptr;
    const std::optional<ImagePixels> image = ReadImageFile(PathFromSpec(file), kPreview);
    return image ? PictureFromPixels(image->pixels.data(), image->width, image->height, image->width) : nullptr;
}

void DrawPreview(Entry& entry, const Rect& frame) {
    constexpr int16_t kNoPreview = 104;
    // Marked before the attempt, so a file without a preview is tried once and not again at each
    // redraw.
    if (!std::exchange(entry.looked, true)) entry.preview = PreviewOf(entry.file);
    if (!entry.preview) {
        Look::text(frame, Message(kNoPreview), Look::panelFont(), Look::colours().quiet, Look::Align::centre);
        return;
    }
    const Rect picture = (*entry.preview)->picFrame;
    // The longer side becomes 120 and the other follows: 640 by 480 gives 120 by 90, placed 15
    // below the top of the frame. Small pictures are enlarged in the same way. The 1 keeps an
    // empty picture from causing a division by zero.
    const int longer = std::max({RectWidthOf(picture), RectHeightOf(picture), 1});
    const int width = RectWidthOf(picture) * kPreview / longer, height = RectHeightOf(picture) * kPreview / longer;
    const int left = frame.left + (kPreview - width) / 2, top = frame.top + (kPreview - height) / 2;
    const Rect place = make_rect(top, left, top + height, left + width);
    DrawPicture(entry.preview, &place);
}

class Browser {
public:
    Browser(DialogRef dialog, std::vector<Entry> pictures, bool several)
        : dialog(dialog), entries(std::move(pictures)) {
        const WindowRef window = GetDialogWindow(dialog);
        // Arrange also sets columns, which the count of rows needs.
        const Rect area = Arrange(window);
        // Rounded up: 7 pictures in 3 columns take 3 rows, and no pictures take none.
        const auto rows = static_cast<int16_t>((static_cast<int>(entries.size()) + columns - 1) / columns);
        const ListBounds data{0, 0, rows, static_cast<int16_t>(columns)};
        const ListDefSpec drawing{DrawCell};
        // The list is made with drawing off, because DrawCell needs the refCon that is set below.
        // If it can't be made, list stays null and Run gives up before showing the dialog.
        if (CreateCustomList(&area, &data, {kCellHeight, kCellWidth}, &drawing, window, false, false, false, true,
                             &list) != noErr)
            return;
        (*list)->selFlags = static_cast<int8_t>((several ? 0 : lOnlyOne) | lNoNilHilite);
        (*list)->refCon = this;
        // With lNoNilHilite a cell without data can't be selected. Each picture's cell therefore
        // gets its index as data, and the spare cells at the end of the last row stay empty.
        for (int32_t i = 0; i < static_cast<int32_t>(entries.size()); ++i)
            LSetCell(&i, sizeof i, {static_cast<int16_t>(i / columns), static_cast<int16_t>(i % columns)}, list);
        LSetDrawingMode(true, list);
        SetDialogItem(dialog, kList, kUserDialogItem, UserItemHandle(DrawList), &area);
        // DrawList is given only the dialog, so it finds the browser here.
        shown = this;
    }
    ~Browser() {
        // Cleared first, so that DrawList does nothing once the list is on its way out.
        shown = nullptr;
        if (list) LDispose(list);
        for (const Entry& entry : entries)
            if (entry.preview) KillPicture(entry.preview);
    }
    Browser(const Browser&) = delete;
    Browser& operator=(const Browser&) = delete;

    // None when the user gave up.
    std::vector<FSSpec> Run() {
        if (!list) return {};
        ShowWindow(GetDialogWindow(dialog));
        for (EventRecord event;;) {
            // Read anew in each round, so the OK button is dim whenever nothing is selected.
            const std::vector<FSSpec> chosen = Selected();
            HiliteControl(ItemControl(dialog, kStdOkItemIndex), chosen.empty() ? kControlInactivePart : kControlNoPart);
            // Keys are offered to the list, and the answer tells whether it has used them.
            const int16_t item = WaitForItem(dialog, &event, [this](const EventRecord& key) {
                return (key.what == keyDown || key.what == autoKey) && LKey(key, list);
            });
            if (item == kStdCancelItemIndex) return {};
            // LClick follows the mouse, changes the selection and is true for a double click,
            // which then counts as OK.
            const bool twice =
                item == kList && LClick(LocalEvent(GetDialogWindow(dialog), event).where, event.modifiers, list);
            // The click may have changed the selection since the round began, so it is read again.
            // With nothing selected the dialog stays.
            if ((twice || item == kStdOkItemIndex) && !Selected().empty()) return Selected();
        }
    }

private:
    // Whole cells, as many as the screen has room for. Answers the area of the list.
    Rect Arrange(WindowRef window) {
        constexpr int kButtons = 48, kMargin = 8;
        const Rect& screen = Monitors::instance().getActive();
        const int width = RectWidthOf(screen) - 2 * kMargin, height = RectHeightOf(screen) - 2 * kMargin - 22;
        columns = std::max(1, (width - Look::kScrollBarWidth - 2) / kCellWidth);
        // A screen 900 high leaves 862, and 814 without the buttons, which is room for 5 rows; the
        // window then becomes 855 high. One row and one column are kept even on a screen too small
        // for them.
        const int rows = std::max(1, (height - kButtons) / kCellHeight);
        const int w = columns * kCellWidth + Look::kScrollBarWidth + 2, h = rows * kCellHeight + kButtons + 2;
        SizeWindow(window, static_cast<int16_t>(w), static_cast<int16_t>(h), true);
        CenterWindow(window);
        MoveDialogItem(dialog, kStdOkItemIndex, static_cast<int16_t>(w - 88), static_cast<int16_t>(h - 36));
        MoveDialogItem(dialog, kStdCancelItemIndex, static_cast<int16_t>(w - 168), static_cast<int16_t>(h - 36));
        // One pixel in from the corner, and exactly as wide and high as the whole cells.
        return make_rect(1, 1, rows * kCellHeight + 1, w - Look::kScrollBarWidth - 1);
    }

    Entry* EntryOf(Cell cell) {
        // Null for the spare cells: with 7 pictures in 3 columns, row 2 and column 1 give 7, which
        // is past the end.
        const auto index = static_cast<size_t>(cell.v * columns + cell.h);
        return index < entries.size() ? &entries[index] : nullptr;
    }
    // The files come in the order of the grid, not in that of the clicks.
    std::vector<FSSpec> Selected() {
        std::vector<FSSpec> files;
        for (size_t i = 0; i < entries.size(); ++i) {
            Cell cell{static_cast<int16_t>(i / columns), static_cast<int16_t>(i % columns)};
            if (LGetSelect(false, &cell, list)) files.push_back(entries[i].file);
        }
        return files;
    }

    static void DrawCell(int16_t message, bool selected, Rect* area, Cell cell, int16_t, int16_t, ListHandle list) {
        // A change of highlight redraws the whole cell, since the selection is painted beneath the
        // picture and the text.
        if (message != lDrawMsg && message != lHiliteMsg) return;
        Look::fill(*area, Look::colours().panel);
        Entry* entry = static_cast<Browser*>((*list)->refCon)->EntryOf(cell);
        if (!entry) return;
        Rect inside = *area;
        InsetRect(&inside, 2, 2);
        if (selected) Look::roundRect(inside, 4, Look::colours().selected);
        const int left = area->left + (kCellWidth - kPreview) / 2, top = area->top + 4;
        DrawPreview(*entry, make_rect(top, left, top + kPreview, left + kPreview));
        const Typeface font = Look::panelFont();
        const int text = top + kPreview + 3;
        Look::text(make_rect(text, left, text + kLine, left + kPreview),
                   std::filesystem::path(PathFromSpec(entry->file)).filename().string(), font, Look::colours().text,
                   Look::Align::centre);
        Look::text(make_rect(text + kLine, left, text + 2 * kLine, left + kPreview), entry->size, font,
                   Look::colours().quiet, Look::Align::centre);
    }

    static void DrawList(DialogRef dialog, DialogItemIndex) {
        constexpr int16_t kNoPictures = 155;
        if (!shown) return;
        LUpdate(&GetDialogPort(dialog)->visible, shown->list);
        if (shown->entries.empty())
            Look::text((*shown->list)->rView, Message(kNoPictures), Look::dialogFont(), Look::colours().quiet,
                       Look::Align::centre);
    }

    static inline Browser* shown = nullptr;
    DialogRef dialog;
    std::vector<Entry> entries;
    ListHandle list = nullptr;
    int columns = 1;
};

} // namespace

std::vector<FSSpec> browser(int16_t vRefNum, int32_t dirID, std::span<const OSType> types, bool several) {
    set_wait_cursor();
    const DialogRef dialog = GetCenterDialogNoShow(kDialog);
    if (!dialog) return {};
    const ModalMenus menus;
    std::vector<FSSpec> chosen;
    {
        // Files are opened and measured here, hence the wait cursor. The block ends before the
        // dialog is disposed of, so the list goes while its window still exists.
        Browser pictures(dialog, PicturesIn(PathFromParts(vRefNum, dirID, PStr("")), types), several);
        set_arrow_cursor();
        chosen = pictures.Run();
    }
    DisposeDialog(dialog);
    return chosen;
}
