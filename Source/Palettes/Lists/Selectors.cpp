/*
 * Lets the user pick a colour of the open colour set from a drop-down grid, and shows the present
 * one on the face of the control. A press on the face opens the grid with the matching cell
 * selected; a pick writes the record's colour through colour_. The derived selectors point colour_
 * at a copy of their own, which they fill from a getter before drawing and hand to a setter after
 * a pick, followed by an update of their category. The records are asked for afresh each time, so
 * no place in the set is kept but the selected index.
 */
#include "Source/Palettes/Lists/Selectors.h"

#include "Source/Colour/ColourSet.h"
#include "Source/Colour/ColourState.h"
#include "Source/Document/Picture.h"
#include "Source/Palettes/ControlNames.h"
#include "Source/Palettes/UpdateCategories.h"
#include "Source/Program/SharedMenus.h"

// Null for an index outside the set, so callers can pass a selection that matches nothing or is
// out of date. The pointer is for use at once, not for keeping.
static const crec* Entry(int index) {
    const std::span<crec> records = color_set_records();
    return index >= 0 && index < std::ssize(records) ? &records[static_cast<size_t>(index)] : nullptr;
}

CBaseColorSelector::CBaseColorSelector(uint32_t* colour) : colour_(colour) {
    constexpr int16_t kSettings = 11;
    selector_menu = hColorSelectorMenu;
    settings_id = kSettings;
    CBaseColorSelector::InitDefaults();
    InitControl();
}

void CBaseColorSelector::InitDefaults() {
    grid_layout = {17, 17, 8, 10};
    list_layout = {170, 21, 6, 1};
    list_mode = ListMode::Grid;
}

void CBaseColorSelector::ResetData() {
    cell_count = static_cast<int>(color_set_records().size());
    // If the set has become smaller than the selection, the first cell is taken: 40 selected of 32
    // records becomes 0.
    if (selected >= cell_count) selected = 0;
}

std::string CBaseColorSelector::GetShownName(int index) const {
    return Entry(index) ? std::string(color_name(*Entry(index))) : "";
}

void CBaseColorSelector::OnSelectionChanged() {
    if (const crec* entry = Entry(selected)) SetColor(entry->color);
}

void CBaseColorSelector::ShowWindow(const Rect& anchor) {
    ResetData();
    const std::span<crec> records = color_set_records();
    // Compares only the low 24 bits, so 0xFF102030 finds a record of 0x00102030. Of equal records
    // the first is taken.
    const auto same = std::ranges::find_if(
        records, [colour = *colour_](const crec& record) { return ((record.color ^ colour) & 0xFFFFFF) == 0; });
    selected = same == records.end() ? kNoneSelected : static_cast<int>(same - records.begin());
    RedoList(ListMode::Grid);
    ShowListWindow(anchor);
}

bool CBaseColorSelector::OnHit(WindowRef window, const Rect& face, Point, uint32_t, uint16_t) {
    ShowWindow(global_rect(window, face));
    return true;
}

void CBaseColorSelector::OnDraw(WindowRef window, const Rect& face) {
    const PortGuard port(GetWindowPort(window));
    control_rect = face;
    const uint32_t colour = *colour_ & 0xFFFFFF;
    Look::colourField(DrawFace({}), disabled ? dimmed(colour) : colour, false);
}

void CBaseColorSelector::OnListDraw(bool isSelected, const Rect& rect, Point cell) {
    const Rect swatch = DrawCell(isSelected, rect, IndexOf(cell));
    if (const crec* entry = Entry(IndexOf(cell))) Look::fill(swatch, entry->color & 0xFFFFFF);
}

CColorSelector::CColorSelector(Getter get, Setter set, int16_t category)
    : CBaseColorSelector(&own_), get_(std::move(get)), set_(std::move(set)), category_(category) {}

void CColorSelector::OnDraw(WindowRef window, const Rect& face) {
    // Fetched at each draw, so the face follows changes made elsewhere.
    SetColor(get_());
    CBaseColorSelector::OnDraw(window, face);
}

void CColorSelector::OnSelectionChanged() {
    // Without an entry the setter would be called with the old colour, and an update sent, though
    // nothing was picked.
    if (!Entry(selected)) return;
    CBaseColorSelector::OnSelectionChanged();
    // The setter comes before the update, so that what is redrawn can read the new colour.
    set_(*colour_);
    update_void_dispatcher(category_, false);
}

void add_colour_selector_row(ControlTables& t, std::string_view category, CColorSelector::Getter get,
                             CColorSelector::Setter set) {
    // The category is looked up once, here; each area then gets a selector with its own copies of
    // get and set.
    t.buddy(category, [=, number = NameToCategory(category)](quickdraw_rect_object*) {
        return std::make_unique<CColorSelector>(get, set, number);
    });
}

CMainColorSelector::CMainColorSelector()
    : CColorSelector([] { return fore_rgb_color; }, [](uint32_t colour) { set_fg_bg_colors(colour, back_rgb_color); },
                     UpdateCategory::ColorBucketTool) {}

// Both functions keep the pointer itself, so the colour has to outlive the selector.
CGridColorSelector::CGridColorSelector(uint32_t* colour, int16_t category)
    : CColorSelector([colour] { return *colour; },
                     [colour](uint32_t picked) {
                         *colour = picked;
                         if (canvas::main_buffer) canvas::main_buffer->Invalidate();
                     },
                     category) {}
