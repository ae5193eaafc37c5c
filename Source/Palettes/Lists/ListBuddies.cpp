/*
 * Shows items as named rows or as a grid of pictures in a palette, and turns presses on them into
 * a selection, a drag out of the window or a double click. Drawing, hit testing and tips all work
 * from first_row, columns and item_size, so these must agree. A press runs from OnHit through
 * MapPointToIndex to the selection, and reaches a derived list by OnChange. Scroll bars find their
 * list by category.
 */
#include "Source/Palettes/Lists/ListBuddies.h"

#include "Platform/Basics/Text.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Framework/Controls/DisplayNames.h"
#include "Source/Palettes/ControlNames.h"
#include "Source/Palettes/Controls/Areas.h"
#include "Source/Palettes/SmallPictures.h"
#include "Source/Palettes/UpdateCategories.h"
#include "Source/Program/SettingsRecords.h"
#include "Source/Shell/EventLoop.h"
#include "Source/Workspaces/WorkspaceElements.h"

// Answers null for 0, -1 or a number past the end, so callers pass unchecked results and loops use
// it as their end.
CListItem* CListBuddy::Item(int index) const {
    return index >= 1 && index <= std::ssize(items) ? items[static_cast<size_t>(index - 1)].get() : nullptr;
}

Handle CListBuddy::GetSelectedIcon() const { return Item(selected) ? Item(selected)->icon.get() : nullptr; }

bool CListBuddy::FindIndexByName(std::string_view key, uint16_t& index) const {
    const auto found = std::ranges::find_if(items, [&](const auto& item) { return item && item->key == key; });
    index = found == items.end() ? 0 : static_cast<uint16_t>(found - items.begin() + 1);
    return index != 0;
}

void CListBuddy::Choose(std::string_view key) {
    uint16_t index = 0;
    if (!FindIndexByName(key, index)) return;
    selected = static_cast<int16_t>(index);
    CentreOnSelection();
    OnChange();
}

ScrollMetrics CListBuddy::GetScrollMetrics() const {
    // Rounds up so that a part-filled last row counts: 11 items in 5 columns give (11 + 4) / 5 =
    // 3.
    return {0, static_cast<int16_t>((std::ssize(items) + columns - 1) / columns), first_row, visible_rows};
}

void CListBuddy::CentreOnSelection() {
    const int last = std::max(0, GetScrollMetrics().extent - visible_rows);
    // In list mode, item 10 of 20 gives 10 - (5 + 2) / 2 = 7: rows 7 to 11 show, and the item, in
    // row 9 counted from 0, is in the middle.
    first_row = static_cast<int16_t>(std::clamp(selected / columns - (visible_rows + 2) / 2, 0, last));
}

// The filter may drop items, so the selection is checked after it. The selection is a position,
// not a key; one past the new end falls back to the first item.
void CListBuddy::ResetData() {
    if (workspace_filter) apply_workspace_order(items, GetWorkspaceClassName(), {});
    if (!items.empty() && !Item(selected)) selected = 1;
    CentreOnSelection();
    OnChange();
}

// --- Places

Rect CListBuddy::CellsOf(const Rect& area) const {
    const ScrollMetrics metrics = GetScrollMetrics();
    const int bar = metrics.extent > metrics.visible ? kScrollStrip : 0;
    return make_rect(area.top, area.left, area.bottom, area.right - bar);
}

Rect CListBuddy::CellOf(int index, const Rect& area) const {
    // Neighbours overlap by their shared edge. In the grid the pitch is 34, so item 7, unscrolled,
    // starts 34 right and 34 down. Rows above first_row lie above the area.
    const int pitch = item_size - 1;
    const int top = area.top + pitch * ((index - 1) / columns - first_row),
              left = area.left + pitch * ((index - 1) % columns);
    return make_rect(top, left, top + item_size, columns == 1 ? CellsOf(area).right : left + item_size);
}

int16_t CListBuddy::MapPointToIndex(const Rect& area, Point where) const {
    const Rect cells = CellsOf(area);
    const int pitch = item_size - 1;
    // Rounds up to a column from 1: an offset of 34 gives (34 + 33) / 34 = 1 and 35 gives 2, so
    // the shared edge belongs to the left cell.
    const int column = columns == 1 ? 1 : (std::max(where.h - area.left, 1) + pitch - 1) / pitch;
    if (!PtInRect(where, &cells) || column > columns) return -1;
    // With first_row 2, a point 40 right and 70 down in the grid has column 2 and row 2 + 70 / 34
    // = 4, hence item 4 * 5 + 2 = 22.
    return static_cast<int16_t>((first_row + std::max(where.v - area.top, 1) / pitch) * columns + column);
}

std::string CListBuddy::NameOf(const CListItem& item) const {
    return name_given_by_user(GetWorkspaceClassName(), item.key).value_or(display_string(item.key));
}

std::vector<CPalettedBuddy::NamedPlace> CListBuddy::NamedPlaces(const Rect& area) {
    std::vector<NamedPlace> places;
    // A cell starting on the last pixel line would show only its edge, so it is left out. OnDraw
    // stops by the same test, which keeps these places equal to what is drawn.
    for (int index = first_row * columns + 1; Item(index) && CellOf(index, area).top < area.bottom - 1; ++index)
        places.push_back({NameOf(*Item(index)), CellOf(index, area)});
    return places;
}

bool CListBuddy::OnToolTip(const Rect& area, Point where, unsigned char* text) {
    const CListItem* item = Item(MapPointToIndex(area, where));
    if (text && item) SetPascal(text, NameOf(*item));
    return text && item;
}

// --- Drawing

void CListBuddy::DrawCell(const CListItem& item, const Rect& cell, bool isSelected, bool withName) {
    const Look::Palette& colours = Look::colours();
    // The fill stops one pixel inside the cell and the picture starts three inside, so in a grid
    // the accent frames the picture of the selected item.
    Look::fill(inset_rect(cell, 1, 1), !isSelected ? colours.field : withName ? colours.selected : colours.accent);
    const Rect box = inset_rect(make_rect(cell.top, cell.left, cell.bottom, cell.left + RectHeightOf(cell)), 3, 3);
    draw_pic(item.icon.get(), box);
    if (withName) draw_value(NameOf(item), make_rect(cell.top, box.right + 5, cell.bottom, cell.right - right_margin));
}

void CListBuddy::OnDraw(WindowRef window, const Rect& area) {
    const Rect cells = CellsOf(area);
    const CRegionClipper clip(cells, window);
    Look::fill(cells, Look::colours().field);
    for (int index = first_row * columns + 1; Item(index) && CellOf(index, area).top < area.bottom - 1; ++index)
        DrawCell(*Item(index), CellOf(index, area), index == selected, columns == 1);
}

void CListBuddy::DrawItem(std::string_view key, WindowRef window, const Rect& rect, bool isSelected) {
    const CRegionClipper clip(rect, window);
    if (uint16_t index = 0; FindIndexByName(key, index)) DrawCell(*Item(index), rect, isSelected, true);
}

void CListBuddy::DrawPreview(std::string_view key, WindowRef window, const Rect& rect, PreviewMode preview) {
    const CRegionClipper clip(rect, window);
    if (uint16_t index = 0; FindIndexByName(key, index)) draw_preview_pic(Item(index)->icon.get(), rect, preview);
}

// --- Clicks

// True when the button went up outside the window, at that place.
bool CListBuddy::DragOut(WindowRef window, Point& global) {
    const PortGuard before;
    const std::unique_ptr<GrafPort, void (*)(CGrafPtr)> screen(CreateNewPort(), DisposePort);
    Rect frame;
    GetWindowBounds(window, kWindowContentRgn, &frame);
    // What is on the screen now. Drawing inverts, so a second drawing at the same place erases it;
    // it is empty while the pointer is inside the window.
    std::optional<Rect> outline;
    follow_pointer(window, [&](Point where) {
        SetPt(&global, where.h + frame.left, where.v + frame.top);
        std::optional<Rect> now;
        if (!PtInRect(global, &frame))
            now = centred_rect({global.v, global.h, global.v, global.h}, tear_height, tear_width);
        if (now == outline) return;
        // A braced list is evaluated left to right: the exchange stores the new outline and yields
        // the old one, which is erased before the new one is drawn.
        for (const std::optional<Rect>& drawn : {std::exchange(outline, now), now})
            if (drawn) xor_gray_rect(screen.get(), window, *drawn);
    });
    if (outline) xor_gray_rect(screen.get(), window, *outline);
    return outline.has_value();
}

bool CListBuddy::OnHit(WindowRef window, const Rect& area, Point where, uint32_t when, uint16_t modifiers) {
    // Control must be the only one of these four keys held; the selection is not changed first.
    if ((modifiers & (cmdKey | shiftKey | optionKey | controlKey)) == controlKey)
        return ContextualMenu({mouseDown, 0, when, where, modifiers}, true);
    const bool twice = last_click.IsSecond(where, when, GetDblTime());
    const int16_t index = MapPointToIndex(area, where);
    if (!Item(index)) return false;
    selected = index;
    OnDraw(window, area);
    OnChange();
    if (in_moveable_modal) return true; // the dialog relies on the picture as it is
    Point global;
    // Without a size from TearOffSetup no drag is followed, and global stays unset, which only
    // TearOff reads. A drag out wins over a double click.
    const bool torn = TearOffSetup(&tear_height, &tear_width) && DragOut(window, global);
    last_click.Remember(where);
    if (torn)
        TearOff(global);
    else if (twice)
        DoubleClick();
    return true;
}

// --- Modes

bool CListBuddy::ChangeMode(int16_t newMode) {
    if (newMode == mode) return false;
    const bool known = newMode == ListMode::List || newMode == ListMode::Grid;
    if (known) {
        const bool rows = newMode == ListMode::List;
        mode = newMode;
        columns = rows ? 1 : 5;
        item_size = rows ? 25 : 35;
        visible_rows = rows ? 5 : 4;
        CentreOnSelection();
    }
    // Writes the mode in force, so an unknown number read from the settings is replaced by it.
    WriteSettings();
    return known;
}

void CListBuddy::ReadSettings() {
    int16_t saved = GetDefaultMode();
    if (const auto record = LoadRecord('PRTS', settings_id, sizeof saved); !record.empty())
        FieldReader{record.data()}(0, saved);
    // Sets the layout along with the mode; when the saved mode is already in force, nothing
    // changes or is written.
    ChangeMode(saved);
}

void CListBuddy::WriteSettings() const {
    uint8_t record[sizeof mode];
    FieldWriter{record}(0, mode);
    WriteRecord('PRTS', settings_id, record, "PRTS");
}

// --- In palettes

void draw_list_hint(const Rect& area, int16_t text) {
    Look::paragraph(inset_rect(area, 8, 8), UTF8FromMacRoman(IndexedString(kTextList, text)), Look::panelFont(),
                    Look::colours().quiet);
}

CListBuddy* find_list_buddy(int16_t category) {
    const quickdraw_rect_object* area = get_qdraw_rect_object(category);
    return area ? dynamic_cast<CListBuddy*>(area->buddy.get()) : nullptr;
}

void add_list_scroll_rows(ControlTables& t, std::string_view name) {
    const int16_t category = NameToCategory(name);
    // Both handlers keep the category and look the list up at each call, so they hold no pointer
    // that could outlive it.
    const auto hit = [category](scroll_bar_object* bar, const EventRecord& event) {
        CListBuddy* list = find_list_buddy(category);
        return list && bar->track(event, 1, list->GetScrollMetrics().visible, [&](int16_t row) {
            list->SetCurrent(row);
            update_void_dispatcher(category, true);
        });
    };
    t.scrollBar(name, hit, [category](scroll_bar_object*) {
        const CListBuddy* list = find_list_buddy(category);
        return list ? list->GetScrollMetrics() : ScrollMetrics{};
    });
}

static int16_t ModeOfList(int16_t category) {
    const CListBuddy* list = find_list_buddy(category);
    return list ? list->GetMode() : int16_t{0};
}

int16_t selection_list_mode() { return ModeOfList(UpdateCategory::SelectionList); }
int16_t image_list_mode() { return ModeOfList(UpdateCategory::ImageList); }
