/*
 * Keeps a grid of cells row by row in memory, draws it through the caller's list procedure or in a
 * standard look, and turns clicks, keys and scroll bars into selection and scrolling. The handle
 * given to callers leads back to the private record behind it, where the entries hold both bytes
 * and selection. Changes to the rows update the entries first, then the visible range and scroll
 * bars, then the picture. The packed copy of the cells that a list procedure reads is rebuilt just
 * before it is next needed. Scrolling by bar, key or call ends in one function, which keeps the
 * place within the data.
 */
#include "Platform/Controls/Lists.h"

#include "Platform/Basics/Memory.h"
#include "Platform/Basics/Text.h"
#include "Platform/Basics/Time.h"
#include "Platform/Controls/ControlRecord.h"
#include "Platform/Events/Keys.h"
#include "Platform/Events/LateInput.h"

#include <algorithm>
#include <cstring>

namespace {

// The selection is stored with the bytes, so it moves along when rows are inserted or removed
// above it.
struct Entry {
    std::string bytes;
    bool selected = false;
};

// The record must stay at its address: `master` points to the record itself, a ListHandle points
// to `master`, and the scroll bars hold the record's address as their reference. Copying or moving
// it would leave these pointing at the old one.
struct List : ListRec {
    ListRec* master = this; // what a ListHandle points to
    WindowRef window = nullptr;
    ListDefProcPtr procedure = nullptr;
    std::vector<Entry> entries; // row by row
    // Valid only while `stale` is false, since a change in one entry's length shifts those behind
    // it.
    std::vector<int> offsets;   // of each entry in `cells`
    bool stale = true;          // `cells` has to be put together again
    bool drawing = true;
    Cell lastClick{-1, -1};
    // The fixed end of a Shift selection. Deleting rows can leave it outside the data, so it is
    // checked before a Shift click uses it.
    Cell anchor;
    uint32_t lastClickTime = 0;
    std::string typed;
    uint32_t typedTime = 0;

    int rows() const { return dataBounds.bottom - dataBounds.top; }
    int columns() const { return dataBounds.right - dataBounds.left; }
    // Counts whole rows only, and at least one: a view 100 high with cells of 18 gives 5. The
    // inner maximum prevents a division by zero.
    int shownRows() const { return std::max(RectHeightOf(rView) / std::max<int>(cellSize.v, 1), 1); }
    int shownColumns() const { return std::max(RectWidthOf(rView) / std::max<int>(cellSize.h, 1), 1); }
    // Cells are numbered from the corner of `dataBounds`, which need not be 0, 0. A cell outside
    // gives null, which callers use as their range check. The pointer holds only until rows are
    // added or removed.
    Entry* entry(Cell cell) {
        const int row = cell.v - dataBounds.top, column = cell.h - dataBounds.left;
        if (row < 0 || column < 0 || row >= rows() || column >= columns()) return nullptr;
        return &entries[static_cast<size_t>(row) * columns() + column];
    }
    // The reverse of `entry`: with 3 columns and bounds starting at 0, index 7 is row 2, column 1.
    // There must be at least one column, as the index is divided by their number.
    Cell cellOf(size_t index) const {
        return {static_cast<int16_t>(dataBounds.top + index / columns()),
                static_cast<int16_t>(dataBounds.left + index % columns())};
    }
};

// The downcast relies on the handle having come from `handleOf`, so that a whole List lies behind
// the ListRec.
List& listOf(ListHandle handle) { return static_cast<List&>(**handle); }
ListHandle handleOf(List& list) { return &list.master; }

// Joins the bytes of all entries without separators and notes where each begins: "ab", "" and
// "cde" give offsets 0, 2 and 2. Lengths are not kept here; `drawCell` takes them from the
// entries.
void packCells(List& list) {
    if (!list.stale) return;
    list.stale = false;
    list.offsets.clear();
    std::string all;
    for (const Entry& entry : list.entries) {
        list.offsets.push_back(static_cast<int>(all.size()));
        all += entry.bytes;
    }
    SetHandleSize(list.cells, static_cast<int32_t>(all.size()));
    if (MemError() == noErr) std::memcpy(*list.cells, all.data(), all.size());
}

// Works for cells scrolled out of sight too, whose rectangles then lie outside `rView`; `drawArea`
// clips them away.
Rect placeOf(const List& list, Cell cell) {
    Rect place;
    const int left = list.rView.left + (cell.h - list.visible.left) * list.cellSize.h;
    const int top = list.rView.top + (cell.v - list.visible.top) * list.cellSize.v;
    SetRect(&place, left, top, left + list.cellSize.h, top + list.cellSize.v);
    return place;
}

void drawText(const Rect& place, const Entry& entry) {
    Rect words = place;
    InsetRect(&words, 6, 0);
    Look::text(words, UTF8FromMacRoman(entry.bytes), Look::dialogFont(), Look::colours().text);
}

void drawCell(List& list, Cell cell) {
    const Entry* entry = list.entry(cell);
    if (!entry) return;
    Rect place = placeOf(list, cell);
    // Without a procedure the row's ground shows the selection itself, so there is no separate
    // highlighting step and the packed copy is not needed.
    if (!list.procedure) {
        Look::listRow(place, entry->selected, list.lActive);
        return drawText(place, *entry);
    }
    // Has to come before the offset is read, because `offsets` may still describe the entries
    // before their last change.
    packCells(list);
    const size_t index = entry - list.entries.data();
    // The procedure takes a 16-bit offset, so a larger one is held at 32767 instead of turning
    // negative.
    const int16_t offset = static_cast<int16_t>(std::min(list.offsets[index], INT16_MAX + 0));
    const int16_t length = static_cast<int16_t>(entry->bytes.size());
    const bool selected = entry->selected;
    list.procedure(lDrawMsg, selected, &place, cell, offset, length, handleOf(list));
    // Highlighting comes after drawing, so it acts on the finished cell. With `lNoNilHilite` set,
    // a selected cell without bytes is left unhighlighted.
    if (selected && (length > 0 || !(list.selFlags & lNoNilHilite))) {
        list.procedure(lHiliteMsg, selected, &place, cell, offset, length, handleOf(list));
    }
}

// Draws what is seen of some cells, all of them with a ground.
void drawArea(List& list, const Region& area) {
    if (!list.drawing || !list.port) return;
    const PortGuard port(list.port);
    const ClipGuard clip;
    // Starts from the port's present clip, so nothing the caller has clipped away is painted over.
    Region inside = list.port->clip & Region(list.rView) & area;
    if (inside.empty()) return;
    SetClip(&inside);
    // Fills the ground first, so that space beyond the last row or column is cleared as well, for
    // example after rows were deleted.
    Look::fill(list.rView, Look::colours().field);
    // One row more than fits whole, for the one cut off at the bottom edge: a view 100 high with
    // rows of 18 shows 5 whole rows and part of a sixth.
    const int bottom = std::min<int>(list.visible.top + list.shownRows() + 1, list.dataBounds.bottom);
    const int right = std::min<int>(list.visible.left + list.shownColumns() + 1, list.dataBounds.right);
    for (int row = list.visible.top; row < bottom; ++row) {
        for (int column = list.visible.left; column < right; ++column) {
            const Cell cell{static_cast<int16_t>(row), static_cast<int16_t>(column)};
            if (inside.touches(placeOf(list, cell))) drawCell(list, cell);
        }
    }
}

void drawAll(List& list) { drawArea(list, Region(list.rView)); }

// The scroll bars follow the data and the place.
void settle(List& list) {
    // The last row that may stand at the top: rows 0 to 20 with 5 shown give 15. With fewer rows
    // than fit it is the first row, so the bar's minimum and maximum become equal and there is
    // nothing to scroll.
    const int lastRow = std::max<int>(list.dataBounds.bottom - list.shownRows(), list.dataBounds.top);
    const int lastColumn = std::max<int>(list.dataBounds.right - list.shownColumns(), list.dataBounds.left);
    const int top = std::clamp<int>(list.visible.top, list.dataBounds.top, lastRow);
    const int left = std::clamp<int>(list.visible.left, list.dataBounds.left, lastColumn);
    SetRect(&list.visible, left, top, left + list.shownColumns(), top + list.shownRows());
    const auto follow = [](ControlRef bar, int first, int last, int at, int shown) {
        if (!bar) return;
        SetControl32BitMinimum(bar, first);
        SetControl32BitMaximum(bar, last);
        SetControlViewSize(bar, shown);
        // The value is set last, once the range it belongs to is in place.
        SetControl32BitValue(bar, at);
    };
    follow(list.vScroll, list.dataBounds.top, lastRow, top, list.shownRows());
    follow(list.hScroll, list.dataBounds.left, lastColumn, left, list.shownColumns());
}

// Callers may ask for any place, even outside the data: `settle` brings it back into range and
// sets the bars. The rows are redrawn only if the place really changed, so pushing on at either
// end costs no drawing.
void scrollTo(List& list, int column, int row) {
    const ListBounds before = list.visible;
    OffsetRect(&list.visible, column - before.left, row - before.top);
    settle(list);
    if (list.visible != before) drawAll(list);
}

void scrollAction(ControlRef bar, ControlPartCode part) {
    List& list = *static_cast<List*>(GetControlReference(bar));
    const bool isVertical = bar == list.vScroll;
    // A page is one less than what is shown, so one row or column stays in sight as a guide, but
    // it is at least 1 so that a page always moves.
    const int page = std::max((isVertical ? list.shownRows() : list.shownColumns()) - 1, 1);
    int at = GetControl32BitValue(bar);
    switch (part) {
    case kControlUpButtonPart:
        at -= 1;
        break;
    case kControlDownButtonPart:
        at += 1;
        break;
    case kControlPageUpPart:
        at -= page;
        break;
    case kControlPageDownPart:
        at += page;
        break;
    // For other parts, such as the dragged thumb, the bar's own value already is the place wanted.
    default:
        break;
    }
    isVertical ? scrollTo(list, list.visible.left, at) : scrollTo(list, at, list.visible.top);
}

// The bar lies just outside `rView`, to its right or below it, so the caller has to leave room
// there. If it can't be made the result is null, and the list works without it.
ControlRef makeScrollBar(List& list, bool isVertical) {
    Rect place = list.rView;
    if (isVertical) {
        SetRect(&place, place.right, place.top, place.right + Look::kScrollBarWidth, place.bottom);
    } else {
        SetRect(&place, place.left, place.bottom, place.right, place.bottom + Look::kScrollBarWidth);
    }
    ControlRef bar = nullptr;
    if (CreateScrollBarControl(list.window, &place, 0, 0, 0, 1, true, scrollAction, &bar) == noErr) {
        // `scrollAction` finds its list through this reference.
        SetControlReference(bar, &list);
        if (isVertical) bar->wheelArea = list.rView;
    }
    return bar;
}

// Draws only when the state changes, so callers can run it over all the cells without needless
// repainting. A cell outside the data is ignored.
void select(List& list, Cell cell, bool wanted) {
    Entry* entry = list.entry(cell);
    if (!entry || entry->selected == wanted) return;
    entry->selected = wanted;
    drawArea(list, Region(placeOf(list, cell)));
}

// With a cell outside the data, this clears the whole selection. A cell that is already selected
// is left alone and not redrawn.
void selectOnly(List& list, Cell cell) {
    for (size_t i = 0; i < list.entries.size(); ++i) {
        if (const Cell other = list.cellOf(i); list.entries[i].selected && !(other == cell)) select(list, other, false);
    }
    select(list, cell, true);
}

// The range runs in reading order and is not a rectangle: with 3 columns, from row 0, column 2 to
// row 1, column 0 takes just those two cells. Everything outside it is deselected. Both cells must
// lie in the data, since their entries are subtracted without a check.
void selectRange(List& list, Cell from, Cell to) {
    const size_t a = list.entry(from) - list.entries.data(), b = list.entry(to) - list.entries.data();
    for (size_t i = 0; i < list.entries.size(); ++i)
        select(list, list.cellOf(i), i >= std::min(a, b) && i <= std::max(a, b));
}

// The first entry from `start` on, and round the end, that begins so in whatever case. Without one, the number of all.
size_t findBeginning(const List& list, std::string_view beginning, size_t start) {
    const auto isSame = [](char a, char b) {
        const auto lower = [](char c) { return ToLower(UnicodeFromMacRoman(static_cast<uint8_t>(c))); };
        return lower(a) == lower(b);
    };
    const size_t count = list.entries.size();
    for (size_t tries = 0; tries < count; ++tries) {
        // The remainder wraps the search round: with 5 entries and a start of 4 the order is 4, 0,
        // 1, 2, 3. A start equal to the count is therefore allowed too.
        const size_t index = (start + tries) % count;
        const std::string_view text = list.entries[index].bytes;
        // A text shorter than the beginning can't match, because the lengths are compared too.
        if (std::ranges::equal(text.substr(0, beginning.size()), beginning, isSame)) return index;
    }
    return count;
}

template <class Change>
void changeRows(List& list, Change change) {
    change();
    list.stale = true;
    settle(list);
    drawAll(list);
}

} // namespace

OSStatus CreateCustomList(const Rect* view, const ListBounds* data, Point cellSize, const ListDefSpec* definition,
                          WindowRef window, bool drawIt, bool, bool scrollHorizontal, bool scrollVertical,
                          ListHandle* out) {
    *out = nullptr;
    // Allocated before the record, so a failure here leaves nothing to undo.
    Handle cells = NewHandle(0);
    if (!cells) return memFullErr;
    auto* list = new List;
    list->window = window;
    list->port = GetWindowPort(window);
    list->rView = *view;
    list->dataBounds = *data;
    list->cells = cells;
    list->procedure = definition ? definition->procedure : nullptr;
    list->drawing = drawIt;
    list->lActive = true;
    // A width of 0 shares the view among the columns: 200 across 2 columns gives 100 each. This
    // needs `dataBounds` to be set already.
    list->cellSize.h =
        cellSize.h > 0 ? cellSize.h : static_cast<int16_t>(RectWidthOf(*view) / std::max(list->columns(), 1));
    list->cellSize.v = cellSize.v > 0 ? cellSize.v : int16_t{Look::kListRowHeight};
    list->entries.resize(static_cast<size_t>(std::max(list->rows(), 0)) * std::max(list->columns(), 0));
    // Empty at first, at the top left of the data; `settle` gives it its size.
    list->visible = {data->top, data->left, data->top, data->left};
    if (scrollVertical) list->vScroll = makeScrollBar(*list, true);
    if (scrollHorizontal) list->hScroll = makeScrollBar(*list, false);
    settle(*list);
    *out = handleOf(*list);
    // The procedure hears of the list once its cells, bars and visible range exist, but before it
    // is asked to draw.
    if (list->procedure) list->procedure(lInitMsg, false, &list->rView, {}, 0, 0, *out);
    drawAll(*list);
    return noErr;
}

ListHandle LNew(const Rect* view, const ListBounds* data, Point cellSize, ListDefProcPtr definition, WindowRef window,
                bool drawIt, bool hasGrow, bool scrollHorizontal, bool scrollVertical) {
    // A null procedure is passed on and selects the standard look. If creation fails, the result
    // stays null.
    const ListDefSpec spec{definition};
    ListHandle list = nullptr;
    CreateCustomList(view, data, cellSize, &spec, window, drawIt, hasGrow, scrollHorizontal, scrollVertical, &list);
    return list;
}

void LDispose(ListHandle handle) {
    if (!handle) return;
    List& list = listOf(handle);
    // The procedure is told first, while the cells and the bars still exist. The bars go before
    // the record, because they refer to it.
    if (list.procedure) list.procedure(lCloseMsg, false, &list.rView, {}, 0, 0, handle);
    if (list.vScroll) DisposeControl(list.vScroll);
    if (list.hScroll) DisposeControl(list.hScroll);
    DisposeHandle(list.cells);
    delete &list;
}

// --- Cells

int16_t LAddRow(int16_t count, int16_t beforeRow, ListHandle handle) {
    List& list = listOf(handle);
    // A row beyond the end appends, and one before the start inserts at the top: with rows 0 to 2,
    // asking for 100 adds at 3. The result tells the caller where the rows really went.
    const int at = std::clamp<int>(beforeRow, list.dataBounds.top, list.dataBounds.bottom);
    changeRows(list, [&] {
        const size_t first = static_cast<size_t>(at - list.dataBounds.top) * list.columns();
        list.entries.insert(list.entries.begin() + first, static_cast<size_t>(std::max<int>(count, 0)) * list.columns(),
                            {});
        list.dataBounds.bottom = static_cast<int16_t>(list.dataBounds.bottom + std::max<int>(count, 0));
    });
    return static_cast<int16_t>(at);
}

void LDelRow(int16_t count, int16_t fromRow, ListHandle handle) {
    List& list = listOf(handle);
    // A count of 0 means all rows, whatever `fromRow` says. Otherwise the count is cut to what is
    // left: 5 rows from row 8 of 10 removes 2.
    const int first = count == 0 ? 0 : std::clamp<int>(fromRow - list.dataBounds.top, 0, list.rows());
    const int number = count == 0 ? list.rows() : std::clamp<int>(count, 0, list.rows() - first);
    changeRows(list, [&] {
        const auto begin = list.entries.begin() + static_cast<size_t>(first) * list.columns();
        list.entries.erase(begin, begin + static_cast<size_t>(number) * list.columns());
        list.dataBounds.bottom = static_cast<int16_t>(list.dataBounds.bottom - number);
    });
}

void LSetCell(const void* data, int16_t length, Cell cell, ListHandle handle) {
    List& list = listOf(handle);
    Entry* entry = list.entry(cell);
    if (!entry || length < 0) return;
    entry->bytes.assign(static_cast<const char*>(data), length);
    // Even though only this cell is redrawn, the entries behind it may have shifted in the packed
    // copy.
    list.stale = true;
    drawArea(list, Region(placeOf(list, cell)));
}

// --- Selection

void LSetSelect(bool wanted, Cell cell, ListHandle handle) {
    List& list = listOf(handle);
    // With `lOnlyOne`, selecting a cell has to deselect the others; deselecting needs no such
    // care.
    if (wanted && (list.selFlags & lOnlyOne)) return selectOnly(list, cell);
    select(list, cell, wanted);
}

bool LGetSelect(bool next, Cell* cell, ListHandle handle) {
    List& list = listOf(handle);
    const Entry* entry = list.entry(*cell);
    if (!next) return entry && entry->selected;
    // The search includes the given cell, so a caller going through the selection must step past
    // each cell found before asking again. A starting cell outside the data ends the search at
    // once with false.
    for (size_t i = entry ? entry - list.entries.data() : list.entries.size(); i < list.entries.size(); ++i) {
        if (!list.entries[i].selected) continue;
        *cell = list.cellOf(i);
        return true;
    }
    return false;
}

// --- Pointer and keys

bool LClick(Point local, uint16_t modifiers, ListHandle handle) {
    List& list = listOf(handle);
    for (ControlRef bar : {list.vScroll, list.hScroll}) {
        if (!bar || !PtInRect(local, &bar->bounds)) continue;
        TrackControl(bar, local, scrollAction);
        return false;
    }
    if (!PtInRect(local, &list.rView) || IsOtherButtonPress()) return false;
    const auto cellAt = [&](Point where) {
        const int row = list.visible.top + (where.v - list.rView.top) / list.cellSize.v - (where.v < list.rView.top);
        const int column = list.visible.left + (where.h - list.rView.left) / list.cellSize.h;
        return Cell{static_cast<int16_t>(row), static_cast<int16_t>(column)};
    };
    const Cell first = cellAt(local);
    // Decided before the last click is overwritten below. Both clicks must fall on the same cell
    // within the system's double-click time.
    const bool isDouble = first == list.lastClick && LastInputTicks() - list.lastClickTime < GetDblTime();
    list.lastClick = first;
    list.lastClickTime = LastInputTicks();
    const bool single = list.selFlags & lOnlyOne;
    // A press on the empty space behind the data clears the selection, whichever modifiers are
    // held.
    if (!list.entry(first)) {
        selectOnly(list, {-1, -1});
        return false;
    }
    // Command toggles one cell and Shift extends from the anchor; neither moves the anchor, so a
    // later Shift click measures from the same cell. A plain click sets it.
    if (!single && (modifiers & cmdKey)) {
        select(list, first, !list.entry(first)->selected);
    } else if (!single && (modifiers & shiftKey) && list.entry(list.anchor)) {
        selectRange(list, list.anchor, first);
    } else {
        list.anchor = first;
        selectOnly(list, first);
    }
    constexpr double kScrollPause = 0.05;
    double scrollsAgain = 0; // however often the mouse tells of the hand
    // Runs until the button is released, with `local` following the pointer.
    while (FollowPress(list.window, &local)) {
        // A pointer held above or below scrolls.
        const int beyond = (local.v >= list.rView.bottom) - (local.v < list.rView.top);
        // At most one row per 0.05 seconds, so the speed doesn't depend on how often the loop
        // runs.
        if (const double now = GetCurrentEventTime(); beyond && now >= scrollsAgain) {
            scrollTo(list, list.visible.left, list.visible.top + beyond);
            scrollsAgain = now + kScrollPause;
        }
        Point inside = local;
        // Held within the view, so a pointer below it picks the lowest visible row; `bottom`
        // itself is already outside. As the scrolling comes first, the selection grows onto the
        // row just brought into sight.
        inside.v = std::clamp<int16_t>(local.v, list.rView.top, static_cast<int16_t>(list.rView.bottom - 1));
        const Cell cell = cellAt(inside);
        // A Command drag doesn't go on to other cells, so only the cell first pressed is toggled.
        if (!list.entry(cell) || (modifiers & cmdKey)) continue;
        single ? selectOnly(list, cell) : selectRange(list, list.anchor, cell);
        list.lastClick = cell;
    }
    return isDouble;
}

bool LKey(const EventRecord& event, ListHandle handle) {
    List& list = listOf(handle);
    if (list.entries.empty()) return false;
    // The search starts at the first cell, so keys move from the topmost selected one. Without a
    // selection `cell` stays here, and an arrow key selects the first cell instead of stepping
    // past it.
    Cell cell{list.dataBounds.top, list.dataBounds.left};
    const bool hasSelection = LGetSelect(true, &cell, handle);
    const int character = static_cast<int>(event.message & charCodeMask);
    const int keyCode = static_cast<int>((event.message & keyCodeMask) >> 8);
    int row = cell.v, column = cell.h;
    if (keyCode == kPageUpKey || keyCode == kPageDownKey) {
        row += keyCode == kPageUpKey ? -list.shownRows() : list.shownRows();
    } else if (character == kUpCharacter || character == kDownCharacter) {
        if (hasSelection) row += character == kDownCharacter ? 1 : -1;
    } else if ((character == kLeftCharacter || character == kRightCharacter) && list.columns() > 1) {
        if (hasSelection) column += character == kRightCharacter ? 1 : -1;
    } else if (character == kHomeCharacter) {
        row = list.dataBounds.top;
    } else if (character == kEndCharacter) {
        // One past the last row; the clamp below brings it back, as it does for pages and arrows
        // that run over an end.
        row = list.dataBounds.bottom;
    } else if (character >= ' ' && character != kDeleteCharacter && !(event.modifiers & (cmdKey | optionKey))) {
        constexpr uint32_t kTypingPause = 45;
        // 45 ticks are three quarters of a second; after that a letter begins a new word.
        if (TickCount() - list.typedTime > kTypingPause) list.typed.clear();
        // A space counts only inside a word being typed. As the first character it is left to the
        // caller.
        if (character == ' ' && list.typed.empty()) return false;
        list.typedTime = TickCount();
        list.typed += static_cast<char>(character);
        // As in menus, the same letter again goes on to the next name that begins with it.
        const size_t chosen = hasSelection ? list.entry(cell) - list.entries.data() : 0, behind = chosen + hasSelection;
        const bool isRepeated = list.typed.find_first_not_of(list.typed[0]) == std::string::npos;
        // A first letter searches behind the chosen entry, but further letters start at the entry
        // itself, so that typing "be" after "b" can stay on "bell". If "bb" finds nothing, it
        // counts as "b" pressed again and, from "bat", moves on to a following "bell".
        size_t found = findBeginning(list, list.typed, list.typed.size() == 1 ? behind : chosen);
        if (found == list.entries.size() && isRepeated) found = findBeginning(list, list.typed.substr(0, 1), behind);
        // Nothing matches, but the key was used as typing, so the selection stays and the caller
        // hears that it was handled.
        if (found == list.entries.size()) return true;
        const Cell match = list.cellOf(found);
        row = match.v, column = match.h;
    } else {
        return false;
    }
    row = std::clamp<int>(row, list.dataBounds.top, list.dataBounds.bottom - 1);
    column = std::clamp<int>(column, list.dataBounds.left, list.dataBounds.right - 1);
    // A Shift click after moving by keys extends from here.
    list.anchor = {static_cast<int16_t>(row), static_cast<int16_t>(column)};
    selectOnly(list, list.anchor);
    // Must follow the selection, because it scrolls to the first selected cell.
    LAutoScroll(handle);
    return true;
}

// --- Drawing and scrolling

void LRect(Rect* area, Cell cell, ListHandle handle) { *area = placeOf(listOf(handle), cell); }

// Moves by a number of cells from the present place; negative numbers go up or left.
void LScroll(int16_t columns, int16_t rows, ListHandle handle) {
    List& list = listOf(handle);
    scrollTo(list, list.visible.left + columns, list.visible.top + rows);
}

void LAutoScroll(ListHandle handle) {
    List& list = listOf(handle);
    Cell cell{list.dataBounds.top, list.dataBounds.left};
    if (!LGetSelect(true, &cell, handle)) return;
    int row = list.visible.top, column = list.visible.left;
    // The smallest move that shows the cell whole: with 5 rows shown from 0, row 7 allows tops
    // from 3 to 7, so the top becomes 3. A place already within these limits stays.
    row = std::clamp<int>(row, cell.v - list.shownRows() + 1, cell.v);
    column = std::clamp<int>(column, cell.h - list.shownColumns() + 1, cell.h);
    scrollTo(list, column, row);
}

void LSetDrawingMode(bool drawIt, ListHandle handle) {
    List& list = listOf(handle);
    // Changes made while drawing is off are still recorded, so one redraw on turning it on shows
    // them all. Turning it on twice draws nothing more.
    const bool begins = drawIt && !list.drawing;
    list.drawing = drawIt;
    if (begins) drawAll(list);
}

void LUpdate(RgnHandle area, ListHandle handle) {
    List& list = listOf(handle);
    // A null area stands for the whole view.
    drawArea(list, area ? *area : Region(list.rView));
    for (ControlRef bar : {list.vScroll, list.hScroll}) {
        if (bar && bar->isShown()) Draw1Control(bar);
    }
}
