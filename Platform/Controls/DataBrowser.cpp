/*
 * Shows a scrolling list of rows in columns, where container rows can be opened to show rows below
 * them. Only ids, nesting and selection are kept here; cell texts are asked of the program through
 * its callbacks whenever a row is drawn or searched by typing. The rows stand in one flat list in
 * display order, and clicks, keys and the public functions work on it. After a change, layOut
 * brings the scroll offset and the scroll bar into line, and refresh follows. Callbacks may add
 * rows or dispose of the control, so code that runs after them has to reckon with both.
 */
#include "Platform/Controls/DataBrowser.h"

#include "Platform/Basics/Text.h"
#include "Platform/Basics/Time.h"
#include "Platform/Controls/ControlRecord.h"
#include "Platform/Events/Keys.h"
#include "Platform/Events/LateInput.h"

#include <algorithm>
#include <cstring>

// Carries one answer from the program back to ask: text for a cell, truth for a yes or no question
// such as whether an item is a container.
struct DataBrowserItemData {
    std::string text;
    bool truth = false;
};

namespace {

constexpr int kIndent = 16;
constexpr int kRowMargin = 6;

// Rows refer to their container by id, not by index, so inserting or erasing rows does not break
// the link.
struct Row {
    DataBrowserItemID id = 0;
    DataBrowserItemID parent = 0;
    // Depth of nesting: 0 for a top row, one more than the container's for the others. It sets the
    // indent and tells AddDataBrowserItems where a container's content ends.
    int level = 0;
    int height = 0; // 0: the browser's
    bool open = false;
    bool selected = false;
};

struct Browser : Control {
    Browser(WindowRef owner, const Rect& place) : Control(owner, place) { font = Look::panelFont(); }

    // --- Rows and their places

    int heightOf(const Row& row) const { return row.height > 0 ? row.height : rowHeight; }
    // Adds up row by row, since a row may have a height of its own. This is the full height,
    // whether or not it fits.
    int contentHeight() const {
        int height = 0;
        for (const Row& row : rows)
            height += heightOf(row);
        return height;
    }
    // The area left for rows, in window coordinates: without 2 pixels of frame on each side and
    // without the bar when that shows. The bar takes only width, so the height is the same with or
    // without it; layOut relies on that.
    Rect inside() const {
        Rect area = bounds;
        if (hasFrame) InsetRect(&area, 2, 2);
        if (bar && bar->visible) area.right = static_cast<int16_t>(area.right - Look::kScrollBarWidth);
        return area;
    }
    // The place can lie partly or wholly outside the visible area. The index must be that of an
    // existing row.
    Rect placeOf(size_t index) const {
        Rect place = inside();
        int top = place.top - scroll;
        for (size_t i = 0; i < index; ++i)
            top += heightOf(rows[i]);
        SetRect(&place, place.left, top, place.right, top + heightOf(rows[index]));
        return place;
    }
    // Walks down the same sums as placeOf and answers -1 outside the row area or below the last
    // row. With the area's top at 10, scroll 30 and rows 20 high, a click at 25 starts from -20,
    // passes the lower edges 0 and 20 and stops at 40: row 2.
    int indexAt(Point where) const {
        const Rect area = inside();
        if (!PtInRect(where, &area)) return -1;
        int top = area.top - scroll;
        for (size_t i = 0; i < rows.size(); ++i) {
            top += heightOf(rows[i]);
            if (where.v < top) return static_cast<int>(i);
        }
        return -1;
    }
    // Answers -1 for an id that has no row. The first match wins, so ids have to be unique in the
    // whole browser, not just within a container.
    int indexOf(DataBrowserItemID item) const {
        const auto found = std::ranges::find(rows, item, &Row::id);
        return found == rows.end() ? -1 : static_cast<int>(found - rows.begin());
    }

    // --- What the program answers

    DataBrowserItemData ask(DataBrowserItemID item, DataBrowserPropertyID property) {
        // The program fills in this local answer, so the reference it is handed is good only
        // during the callback. Without a callback the answer is empty text and false.
        DataBrowserItemData answer;
        if (callbacks.itemDataCallback) callbacks.itemDataCallback(this, item, property, &answer, false);
        return answer;
    }
    void tell(DataBrowserItemID item, DataBrowserItemNotification message) {
        if (callbacks.itemNotificationCallback) callbacks.itemNotificationCallback(this, item, message);
    }
    // Without a disclosure column nothing can be opened, and the program is not even asked.
    bool opens(DataBrowserItemID item) {
        return disclosure != 0 && ask(item, kDataBrowserItemIsContainerProperty).truth;
    }

    // --- Drawing

    void draw() override {
        if (hasFrame) {
            Look::well(bounds, {});
        } else {
            Look::fill(bounds, Look::colours().panel);
        }
        const PortGuard port(GetWindowPort(window));
        const Rect area = inside();
        const Region before = GetWindowPort(window)->clip;
        // Rows at the edges may be only partly visible and would paint over the frame. The clip is
        // cut down to the row area, within what was clipped before, and put back before the focus
        // ring is drawn, because the ring lies outside that area.
        Region shown = before & Region(area);
        SetClip(&shown);
        const bool hasFocus = state().focus;
        for (size_t i = 0; i < rows.size(); ++i) {
            const Rect place = placeOf(i);
            if (place.bottom > area.top && place.top < area.bottom) drawRow(i, place, hasFocus);
        }
        if (rows.empty()) Look::text(area, emptyText, Look::dialogFont(), Look::colours().quiet, Look::Align::centre);
        GetWindowPort(window)->clip = before;
        if (hasFrame && hasFocus) Look::focusRing(bounds, 2);
    }
    bool showsGround() const override { return false; }

    void drawRow(size_t index, const Rect& place, bool hasFocus) {
        // A copy, because ask calls the program, and a reference into rows would dangle if that
        // added or removed rows.
        const Row row = rows[index];
        Look::listRow(place, row.selected, hasFocus);
        int left = place.left;
        for (const DataBrowserListViewColumnDesc& column : columns) {
            Rect cell = place;
            cell.left = static_cast<int16_t>(left);
            // A column without a maximum width takes the rest of the row. In a row 200 wide,
            // widths 150 and 0 give cells of 150 and 50; a column that begins at the right edge
            // gets an empty cell.
            const int width = column.maximumWidth > 0 ? column.maximumWidth : place.right - left;
            cell.right = static_cast<int16_t>(std::min<int>(left + width, place.right));
            left = cell.right;
            if (column.propertyType == kDataBrowserCustomType) {
                drawCustom(row, column.propertyID, cell);
                continue;
            }
            if (column.propertyID == disclosure) {
                // The text begins one indent further in than the level alone asks, which leaves
                // room for the triangle. At level 1 it starts 32 pixels into the cell, and the
                // triangle stands in the 16 pixels before it.
                cell.left = static_cast<int16_t>(cell.left + row.level * kIndent + kIndent);
                if (opens(row.id)) drawTriangle(cell, row.open);
            } else {
                cell.left = static_cast<int16_t>(cell.left + kRowMargin);
            }
            Look::text(cell, ask(row.id, column.propertyID).text, font, Look::colours().text);
        }
    }

    void drawTriangle(const Rect& cell, bool open) {
        // The cell has been indented already, so the triangle goes to the left of it. Both shapes
        // have their centre 8 pixels before the text: 8 by 4 when open, 4 by 8 when closed, so it
        // seems to turn in place.
        const int middle = (cell.top + cell.bottom) / 2, left = cell.left - 12;
        Rect arrow;
        open ? SetRect(&arrow, left, middle - 2, left + 8, middle + 2)
             : SetRect(&arrow, left + 2, middle - 4, left + 6, middle + 4);
        Look::triangle(arrow, open ? Look::Direction::down : Look::Direction::right, Look::colours().quiet);
    }

    // A draw callback comes first; without one the cell is offered as an event to handlers
    // installed on this control.
    void drawCustom(const Row& row, DataBrowserPropertyID property, const Rect& cell) {
        if (custom.drawItemCallback) {
            custom.drawItemCallback(this, row.id, property, row.selected ? kDataBrowserItemIsSelected : 0, &cell, 32,
                                    true);
            return;
        }
        EventRef event = nullptr;
        CGContextRef context = nullptr;
        const CGrafPtr port = GetWindowPort(window);
        if (CreateEvent(nullptr, kEventClassDataBrowser, kEventDataBrowserDrawCustomItem, GetCurrentEventTime(), 0,
                        &event) != noErr)
            return;
        if (QDBeginCGContext(port, &context) == noErr) {
            FlipContext(context);
            // Handlers draw in coordinates that start at the browser's top left corner. The clip
            // and the cell's bounds are shifted the same way: with the browser at 20, a cell at 52
            // is passed on as 32.
            CGContextTranslateCTM(context, bounds.left, bounds.top);
            const Rect area = inside();
            CGContextClipToRect(context, CGRectMake(area.left - bounds.left, area.top - bounds.top, RectWidthOf(area),
                                                    RectHeightOf(area)));
            SetParameter(event, kEventParamCGContextRef, typeCGContextRef, context);
        }
        SetParameter(event, kEventParamDirectObject, typeControlRef, static_cast<ControlRef>(this));
        SetParameter(event, kEventParamDataBrowserItemID, typeUInt32, row.id);
        SetParameter(event, kEventParamBounds, typeHIRect,
                     CGRectMake(cell.left - bounds.left, cell.top - bounds.top, RectWidthOf(cell), RectHeightOf(cell)));
        // The context must stay open until the handlers have drawn, so it is ended only after the
        // event was sent. If no context could be had, the event still goes out, without that
        // parameter.
        SendEventToEventTargetWithOptions(event, target, kEventTargetDontPropagate);
        ReleaseEvent(event);
        if (context) QDEndCGContext(port, &context);
    }

    // --- Scrolling

    void layOut() {
        const int room = RectHeightOf(inside());
        scroll = std::clamp(scroll, 0, std::max(contentHeight() - room, 0));
        // There is no bar yet while the control is being made.
        if (!bar) return;
        Rect place = bounds;
        if (hasFrame) InsetRect(&place, 2, 2);
        place.left = static_cast<int16_t>(place.right - Look::kScrollBarWidth);
        SetControlBounds(bar, &place);
        SetControlVisibility(bar, wantsBar && (!hidesBar || contentHeight() > room), false);
        SetControlViewSize(bar, room);
        // The maximum goes before the value, since a control keeps its value within its range and
        // would cut a larger offset down to the old maximum.
        SetControl32BitMaximum(bar, std::max(contentHeight() - room, 0));
        SetControl32BitValue(bar, scroll);
    }
    // Takes any offset, also a negative one, and repaints only if the offset that layOut leaves
    // differs from the one before.
    void scrollTo(int top) {
        const int before = scroll;
        scroll = top;
        layOut();
        if (scroll != before) refresh();
    }
    // Scrolls just as far as needed to show the whole row. With the area's top at 10, a row at -10
    // and scroll 100, the new offset is 80; a row in full view moves nothing.
    void reveal(size_t index) {
        const Rect area = inside(), place = placeOf(index);
        if (place.top < area.top) scrollTo(scroll + place.top - area.top);
        if (place.bottom > area.bottom) scrollTo(scroll + place.bottom - area.bottom);
    }
    // Action of the scroll bar, which finds its browser through the bar's reference. Arrows move
    // by a row and page parts by the height less one row, so that a row of context remains; for
    // other parts, such as the thumb, the bar's own value is the new offset.
    static void scrolled(ControlRef bar, ControlPartCode part) {
        Browser& browser = *static_cast<Browser*>(bar->reference);
        const int page = std::max(RectHeightOf(browser.bounds) - browser.rowHeight, browser.rowHeight);
        int top = bar->value;
        if (part == kControlUpButtonPart) top -= browser.rowHeight;
        if (part == kControlDownButtonPart) top += browser.rowHeight;
        if (part == kControlPageUpPart) top -= page;
        if (part == kControlPageDownPart) top += page;
        browser.scrollTo(top);
    }
    bool wheel(int notches, bool sideways) override {
        // False says that the wheel did nothing here, as when everything fits. Otherwise a notch
        // is two rows, and positive notches go towards the top.
        if (sideways || contentHeight() <= RectHeightOf(inside())) return false;
        scrollTo(scroll - notches * rowHeight * 2);
        return true;
    }
    void boundsChanged() override { layOut(); }

    // --- Selection

    // The rows that lose the selection are told first.
    void assign(const std::vector<DataBrowserItemID>& items) {
        const auto wanted = [&](const Row& row) { return std::ranges::find(items, row.id) != items.end(); };
        std::vector<std::pair<DataBrowserItemID, DataBrowserItemNotification>> news;
        for (const Row& row : rows) {
            if (row.selected && !wanted(row)) news.emplace_back(row.id, kDataBrowserItemDeselected);
        }
        for (Row& row : rows) {
            if (!row.selected && wanted(row)) news.emplace_back(row.id, kDataBrowserItemSelected);
            row.selected = wanted(row);
        }
        if (news.empty()) return;
        refresh();
        for (const auto& [item, message] : news) {
            // The messages come from a list of their own because a callback may change rows, and
            // each is preceded by this test because the one before may have disposed of the
            // browser. For the same reason a caller can't take it for granted that the browser
            // still exists on return.
            if (IsValidControlHandle(this)) tell(item, message);
        }
    }
    // Command toggles one row, shift selects the stretch from the anchor, and anything else
    // selects just this row and makes it the anchor. With the anchor at row 2, shift at row 5
    // gives 2 to 5, and shift at row 1 after that gives 1 to 2, as the anchor stays. If the
    // anchor's row is gone, shift acts like a plain click.
    void choose(int index, EventModifiers modifiers) {
        std::vector<DataBrowserItemID> items = SelectedDataBrowserItems(this);
        const DataBrowserItemID item = rows[index].id;
        if (multiple && (modifiers & cmdKey)) {
            if (std::erase(items, item) == 0) items.push_back(item);
        } else if (multiple && (modifiers & shiftKey) && indexOf(anchor) >= 0) {
            items.clear();
            const int from = std::min(index, indexOf(anchor)), to = std::max(index, indexOf(anchor));
            for (int i = from; i <= to; ++i)
                items.push_back(rows[i].id);
        } else {
            items = {item};
            anchor = item;
        }
        // Set before assign, whose callbacks may dispose of the browser. The row is then looked up
        // again by id, since the index may no longer fit.
        reached = item;
        assign(items);
        if (IsValidControlHandle(this) && indexOf(item) >= 0) reveal(indexOf(item));
    }

    void setOpen(int index, bool open) {
        Row& row = rows[index];
        if (row.open == open) return;
        row.open = open;
        // Copied before the program is told: rows added from that callback can move the list in
        // memory and leave the reference dangling.
        const DataBrowserItemID item = row.id;
        if (open) {
            // Opening adds no rows itself; the program can add the content in answer to this
            // message. Closing removes the rows below, so they have to be added again at the next
            // opening.
            tell(item, kDataBrowserContainerOpened);
        } else {
            removeBelow(item);
        }
        layOut();
        refresh();
    }
    void removeBelow(DataBrowserItemID parent) {
        std::vector<DataBrowserItemID> gone;
        // One pass finds all depths, because a container stands before its content. With A, B in A
        // and C in B, removing below A first notes B, then C, whose parent is noted by then.
        for (const Row& row : rows) {
            const bool inside = row.parent == parent || std::ranges::find(gone, row.parent) != gone.end();
            if (inside) gone.push_back(row.id);
        }
        std::vector<DataBrowserItemID> kept = SelectedDataBrowserItems(this);
        std::erase_if(kept, [&](DataBrowserItemID item) { return std::ranges::find(gone, item) != gone.end(); });
        // Deselecting comes before erasing, so that the program still gets the message for rows
        // that are about to go.
        assign(kept);
        std::erase_if(rows, [&](const Row& row) { return std::ranges::find(gone, row.id) != gone.end(); });
    }

    OSStatus setData(ControlPartCode, OSType tag, size_t size, const void* data) override {
        if (tag != kControlDataBrowserIncludesFrameAndFocusTag) return errDataNotSupported;
        if (!ReadControlData(&hasFrame, size, data)) return paramErr;
        layOut();
        refresh();
        return noErr;
    }

    // --- Pointer and keys

    ControlPartCode partAt(Point) const override { return kControlContentPart; }
    static constexpr ControlPartCode kControlContentPart = 24;

    ControlPartCode track(Point where, ControlPartCode part, EventModifiers modifiers, ControlActionUPP) override {
        SetKeyboardFocus(window, this, part);
        const int index = indexAt(where);
        if (index < 0) {
            // A click beside the rows clears the selection only where several can be selected;
            // otherwise the selected row stays.
            if (!multiple) return part;
            assign({});
            return part;
        }
        const Rect place = placeOf(index);
        const DataBrowserItemID item = rows[index].id;
        // The strip up to the end of the triangle's indent opens and closes the row without
        // selecting it: 16 pixels at level 0, 32 at level 1.
        if (disclosure != 0 && opens(item) && where.h < place.left + (rows[index].level + 1) * kIndent) {
            setOpen(index, !rows[index].open);
            return part;
        }
        // The program's own tracking takes over the press completely: no selection and no double
        // click happen here.
        if (custom.trackingCallback) {
            custom.trackingCallback(this, item, columns.empty() ? 0 : columns[0].propertyID, &place, where, modifiers);
            return IsValidControlHandle(this) ? part : kControlNoPart;
        }
        // Judged at the press, against the previous press on a row, but told only after release,
        // when the selecting is done.
        const bool isDouble = item == lastItem && LastInputTicks() - lastTime < GetDblTime();
        lastItem = item;
        lastTime = LastInputTicks();
        choose(index, modifiers);
        while (IsValidControlHandle(this) && FollowPress(window, &where)) {
            const int under = indexAt(where);
            // Dragging extends the selection from the anchor, or moves a single one along. With
            // the command key it does nothing, since each step would toggle rows again.
            if (under >= 0 && !(modifiers & cmdKey)) choose(under, multiple ? shiftKey : 0);
        }
        if (!IsValidControlHandle(this)) return kControlNoPart;
        if (isDouble) tell(item, kDataBrowserItemDoubleClicked);
        return IsValidControlHandle(this) ? part : kControlNoPart;
    }

    bool takesFocus() const override { return true; }
    void focusChanged(bool) override {
        if (isShown()) refresh();
    }
    ControlPartCode key(const EventRecord& event) override {
        if (rows.empty()) return kControlNoPart;
        const int character = static_cast<int>(event.message & charCodeMask);
        const int keyCode = static_cast<int>((event.message & keyCodeMask) >> 8);
        const int last = static_cast<int>(rows.size()) - 1;
        const auto selected = std::ranges::find(rows, true, &Row::selected);
        int current = selected == rows.end() ? -1 : static_cast<int>(selected - rows.begin());
        // Keys start from the row last reached if it is still selected, so that a shifted arrow
        // goes on from the moving end. Failing that they start from the first selected row, or
        // from -1 if there is none.
        if (const int newest = indexOf(reached); newest >= 0 && rows[newest].selected) current = newest;
        const int page = std::max(RectHeightOf(bounds) / rowHeight - 1, 1);
        int wanted = current;
        if (keyCode == kPageUpKey) {
            wanted -= page;
        } else if (keyCode == kPageDownKey) {
            wanted += page;
        } else if (character == kUpCharacter) {
            // With nothing selected, up starts at the last row, while down goes from -1 to row 0.
            wanted = current < 0 ? last : current - 1;
        } else if (character == kDownCharacter) {
            ++wanted;
        } else if (character == kHomeCharacter) {
            wanted = 0;
        } else if (character == kEndCharacter) {
            wanted = last;
        } else if ((character == kLeftCharacter || character == kRightCharacter) && current >= 0 &&
                   opens(rows[current].id)) {
            setOpen(current, character == kRightCharacter);
            return kControlContentPart;
        } else if ((character > ' ' || (character == ' ' && isTyping())) && character != kDeleteCharacter &&
                   !(event.modifiers & (cmdKey | optionKey))) {
            wanted = findTyped(static_cast<uint8_t>(character), current);
        } else {
            return kControlNoPart;
        }
        // Steps past either end stop at the first or last row. Shift extends the selection only
        // for control characters such as arrows; with a letter it just makes a capital.
        choose(std::clamp(wanted, 0, last), event.modifiers & shiftKey && character < ' ' ? shiftKey : 0);
        return kControlContentPart;
    }
    bool isTyping() const {
        // In ticks of a sixtieth of a second, so typing ends after three quarters of a second
        // without a key.
        constexpr uint32_t kTypingPause = 45;
        return !typed.empty() && TickCount() - typedTime <= kTypingPause;
    }
    int findTyped(uint8_t character, int current) {
        // Must be asked before the time is renewed, or an old beginning would never be dropped.
        if (!isTyping()) typed.clear();
        typedTime = TickCount();
        typed += ToLower(UnicodeFromMacRoman(character));
        const DataBrowserPropertyID property = disclosure != 0   ? disclosure
                                               : columns.empty() ? 0
                                                                 : columns[0].propertyID;
        // Finds the first row from the top whose text begins with what was typed, ignoring case.
        // With Apple, Banana and Blue, b gives row 1, and l soon after gives row 2. Without a
        // match the current row stays, or row 0 if there is none.
        for (size_t i = 0; i < rows.size(); ++i) {
            std::u32string text = UTF32FromUTF8(ask(rows[i].id, property).text);
            std::ranges::transform(text, text.begin(), ToLower);
            if (text.starts_with(typed)) return static_cast<int>(i);
        }
        return std::max(current, 0);
    }

    DataBrowserCallbacks callbacks;
    DataBrowserCustomCallbacks custom;
    // In display order: a container's content follows it directly, deeper levels included.
    // Insertion, removal and drawing rely on this order.
    std::vector<Row> rows;
    std::string emptyText; // in place of rows
    std::vector<DataBrowserListViewColumnDesc> columns;
    DataBrowserPropertyID disclosure = 0;
    int rowHeight = Look::kListRowHeight;
    // Pixels of content above the visible area. This is the value that counts; the bar is set from
    // it.
    int scroll = 0;
    ControlRef bar = nullptr;
    bool wantsBar = true;
    bool hidesBar = true; // while everything fits
    bool multiple = false;
    bool hasFrame = true;
    DataBrowserItemID anchor = 0;  // where a selection of several began
    DataBrowserItemID reached = 0; // and its other end
    DataBrowserItemID lastItem = 0;
    uint32_t lastTime = 0;
    // In lower case, to be compared with row texts turned into lower case as well.
    std::u32string typed;
    uint32_t typedTime = 0;
};

// Validity is tested first, because dynamic_cast must not touch a control that has been disposed
// of. Another kind of control gives null too.
Browser* browserOf(ControlRef control) {
    return IsValidControlHandle(control) ? dynamic_cast<Browser*>(control) : nullptr;
}

// Shared path of the setters: it refuses anything but a live browser with paramErr, applies the
// change, then lays out and repaints.
template <class Change>
OSStatus change(ControlRef control, Change apply) {
    Browser* browser = browserOf(control);
    if (!browser) return paramErr;
    apply(*browser);
    browser->layOut();
    browser->refresh();
    return noErr;
}

} // namespace

OSStatus CreateDataBrowserControl(WindowRef window, const Rect* bounds, uint32_t style, ControlRef* control) {
    if (style != kDataBrowserListView) return paramErr;
    if (const OSStatus status = MakeControl<Browser>(control, window, bounds); status != noErr) return status;
    auto* browser = static_cast<Browser*>(*control);
    ControlRef bar = nullptr;
    // The bounds passed here are only provisional; layOut moves the bar to the right edge and
    // decides whether it shows.
    if (CreateScrollBarControl(window, bounds, 0, 0, 0, 1, true, Browser::scrolled, &bar) != noErr) return memFullErr;
    // Has to be set before the bar is used, since scrolled takes its browser from here.
    bar->reference = browser;
    EmbedControl(bar, browser);
    browser->bar = bar;
    browser->layOut();
    browser->refresh();
    return noErr;
}

OSStatus SetDataBrowserCallbacks(ControlRef browser, const DataBrowserCallbacks* callbacks) {
    return change(browser, [&](Browser& one) { one.callbacks = *callbacks; });
}

OSStatus SetDataBrowserCustomCallbacks(ControlRef browser, const DataBrowserCustomCallbacks* callbacks) {
    return change(browser, [&](Browser& one) { one.custom = *callbacks; });
}

// --- Columns and sizes

OSStatus AddDataBrowserListViewColumn(ControlRef browser, const DataBrowserListViewColumnDesc* column,
                                      uint32_t position) {
    return change(browser, [&](Browser& one) {
        // A position beyond the end appends: with 3 columns, position 10 puts the new one last.
        one.columns.insert(one.columns.begin() + std::min<size_t>(position, one.columns.size()), *column);
    });
}

OSStatus SetDataBrowserTableViewNamedColumnWidth(ControlRef browser, DataBrowserPropertyID column, uint16_t width) {
    return change(browser, [&](Browser& one) {
        for (DataBrowserListViewColumnDesc& each : one.columns) {
            if (each.propertyID == column) each.maximumWidth = width;
        }
    });
}

OSStatus SetDataBrowserEmptyText(ControlRef browser, const std::string& utf8) {
    return change(browser, [&](Browser& one) { one.emptyText = utf8; });
}

OSStatus SetDataBrowserTableViewRowHeight(ControlRef browser, uint16_t height) {
    // At least 1, because paging by key divides by the row height.
    return change(browser, [&](Browser& one) { one.rowHeight = std::max<int>(height, 1); });
}

OSStatus SetDataBrowserListViewDisclosureColumn(ControlRef browser, DataBrowserPropertyID column, bool) {
    return change(browser, [&](Browser& one) { one.disclosure = column; });
}

OSStatus SetDataBrowserHasScrollBars(ControlRef browser, bool, bool vertical) {
    return change(browser, [&](Browser& one) {
        one.wantsBar = vertical;
        // Once this was called the bar no longer hides when everything fits: it shows or not just
        // as asked.
        one.hidesBar = false;
    });
}

OSStatus SetDataBrowserScrollPosition(ControlRef browser, uint32_t top, uint32_t) {
    // Capped so that the signed offset can't turn negative; layOut then limits it to the content.
    return change(browser, [&](Browser& one) { one.scroll = static_cast<int>(std::min<uint32_t>(top, INT32_MAX)); });
}

// --- Rows

OSStatus AddDataBrowserItems(ControlRef control, DataBrowserItemID container, uint32_t count,
                             const DataBrowserItemID* items, DataBrowserPropertyID sortProperty) {
    return change(control, [&](Browser& browser) {
        const int parent = container == kDataBrowserNoItem ? -1 : browser.indexOf(container);
        // An unknown container adds nothing, yet the call still answers noErr.
        if (container != kDataBrowserNoItem && parent < 0) return;
        const int level = parent < 0 ? 0 : browser.rows[parent].level + 1;
        std::vector<Row> added;
        // Without a list of ids the rows are numbered 1 to count.
        for (uint32_t i = 0; i < count; ++i)
            added.push_back({.id = items ? items[i] : i + 1, .parent = container, .level = level});
        // Only the new rows are sorted among themselves; those already there keep their places.
        if (const auto compare = browser.callbacks.itemCompareCallback) {
            std::ranges::stable_sort(
                added, [&](const Row& a, const Row& b) { return compare(control, a.id, b.id, sortProperty); });
        }
        // They follow what the container holds already.
        size_t at = parent < 0 ? browser.rows.size() : parent + 1;
        // Skips content of any depth until a row outside the container. With levels 0, 1, 0 and
        // the first row as container, it starts at 1, passes the level 1 row and inserts at 2.
        while (parent >= 0 && at < browser.rows.size() && browser.rows[at].level >= level)
            ++at;
        browser.rows.insert(browser.rows.begin() + at, added.begin(), added.end());
    });
}

OSStatus RemoveDataBrowserItems(ControlRef control, DataBrowserItemID container, uint32_t count,
                                const DataBrowserItemID* items, DataBrowserPropertyID) {
    return change(control, [&](Browser& browser) {
        // Without a list, everything goes, or everything below the container, which itself stays.
        // With a list the container is not looked at.
        if (!items && container == kDataBrowserNoItem) {
            browser.assign({});
            browser.rows.clear();
        } else if (!items) {
            browser.removeBelow(container);
        }
        for (uint32_t i = 0; items && i < count; ++i) {
            // Content goes first, then the item is deselected while its row still exists, and last
            // the row is erased.
            browser.removeBelow(items[i]);
            std::vector<DataBrowserItemID> kept = SelectedDataBrowserItems(&browser);
            std::erase(kept, items[i]);
            browser.assign(kept);
            std::erase_if(browser.rows, [&](const Row& row) { return row.id == items[i]; });
        }
    });
}

OSStatus SetDataBrowserSelectedItems(ControlRef control, uint32_t count, const DataBrowserItemID* items,
                                     uint32_t operation) {
    Browser* browser = browserOf(control);
    if (!browser) return paramErr;
    std::vector<DataBrowserItemID> wanted = SelectedDataBrowserItems(control);
    if (operation == kDataBrowserItemsAssign) wanted.clear();
    for (uint32_t i = 0; i < count; ++i) {
        // Each item is taken out before it may be put back, so none is listed twice. Toggling 2
        // and 3 when 1 and 2 are selected leaves 1 and 3; an operation that doesn't add just
        // removes.
        const bool was = std::erase(wanted, items[i]) > 0;
        const bool adds = operation <= kDataBrowserItemsAssign || (operation == kDataBrowserItemsToggle && !was);
        if (adds) wanted.push_back(items[i]);
    }
    browser->assign(wanted);
    if (!wanted.empty() && browser->indexOf(wanted[0]) >= 0) browser->reveal(browser->indexOf(wanted[0]));
    return noErr;
}

// Lists ids from top to bottom, not in the order of selecting. It is a copy, so callers can edit
// it and hand it to assign. Anything but a live browser gives an empty list.
std::vector<DataBrowserItemID> SelectedDataBrowserItems(ControlRef control) {
    std::vector<DataBrowserItemID> items;
    if (const Browser* browser = browserOf(control)) {
        for (const Row& row : browser->rows) {
            if (row.selected) items.push_back(row.id);
        }
    }
    return items;
}

OSStatus SetDataBrowserMultipleSelection(ControlRef control, bool multiple) {
    return change(control, [&](Browser& one) { one.multiple = multiple; });
}

OSStatus SetDataBrowserItemDataText(DataBrowserItemDataRef data, CFStringRef text) {
    data->text = UTF8FromCFString(text);
    return noErr;
}

OSStatus SetDataBrowserItemDataBooleanValue(DataBrowserItemDataRef data, bool value) {
    data->truth = value;
    return noErr;
}
