// The card of the colour set: its swatches, and the controls and commands for them.
#include "Platform/Basics/Text.h"
#include "Source/Colour/ColourExchange.h"
#include "Source/Colour/ColourSetFile.h"
#include "Source/Colour/ColourSetPalette.h"
#include "Source/Colour/ColourSetWindow.h"
#include "Source/Colour/ColourState.h"
#include "Source/Dialogs/Hints.h"
#include "Source/Dialogs/Monitors.h"
#include "Source/Document/Picture.h"
#include "Source/Palettes/Controls/Areas.h"
#include "Source/Palettes/Lists/ListBuddies.h"
#include "Source/Palettes/ScoreCardPalettes.h"
#include "Source/Palettes/SmallPictures.h"
#include "Source/Palettes/UpdateCategories.h"
#include "Source/Program/Commands/CommandHandlers.h"
#include "Source/ToneEffects/EffectFrame.h"

// Widths and heights, in the order of their menu.
static constexpr std::pair<int16_t, int16_t> kSwatchSizes[] = {{8, 8}, {8, 16}, {16, 16}, {24, 24}};

// The first row in sight, counted in rows and not in pixels. SwatchGrid takes it off when it
// places a cell and adds it when it looks for the one under the mouse.
int16_t g_nSwatchRowScroll = 0;

bool colorset_grid_shown() { return ct_layout.spacing > 0; }
bool colorset_name_shown() { return ct_layout.textheight > 5; }
// A place in kSwatchSizes. A size that isn't there gives the place after the last: 36 by 32
// returns 4, which matches no entry.
int shown_swatch_size() {
    const auto size = std::ranges::find(kSwatchSizes, std::pair(ct_layout.width, ct_layout.height));
    return static_cast<int>(size - std::begin(kSwatchSizes));
}

namespace {

// An index into the records as they now stand, -1 for none. mark_color_in_hand sets it anew after
// another set has been read.
int16_t g_nSwatchSelectIndex = -1;

// Where the swatches lie: in a grid, or one in each row beside its name.
struct SwatchGrid {
    static constexpr int kNameRow = 16;

    // While bar is still false, per_row() takes the scroll strip off by itself; once bar is true,
    // the area has lost it. So the count is the same before and after: if the strip were 15 wide,
    // an area of 198 would leave 183 both times.
    explicit SwatchGrid(const Rect& place) : area(inset_rect(place, 1, 1)) {
        bar = n_colors_in_set > per_row() * rows_in_sight();
        if (bar) area.right -= CListBuddy::kScrollStrip;
    }
    // For callers that get no rectangle handed to them. Without a list on the card a square of 200
    // stands in, so that the sums still work.
    static SwatchGrid of_card() {
        const quickdraw_rect_object* list = get_qdraw_rect_object(UpdateCategory::ColorSetList);
        return SwatchGrid(list ? list->hit_rect : Rect{0, 0, 200, 200});
    }

    int height() const { return colorset_name_shown() ? kNameRow : ct_layout.height; }
    // As many as there are beside a scroll bar, so that it moves none to another row.
    int per_row() const {
        // With 183 pixels of room and swatches 36 wide, 5 go in a row. The result is at least 1,
        // also for a card narrower than one swatch, because rows() and cell() divide by it.
        const int room = RectWidthOf(area) - (bar ? 0 : CListBuddy::kScrollStrip);
        return colorset_name_shown() ? 1 : std::max(1, room / std::max<int>(1, ct_layout.width));
    }
    // Rounded up, so that a last row that isn't full counts too: 11 swatches at 5 in a row make
    // (11 + 4) / 5 = 3 rows.
    int rows() const { return (n_colors_in_set + per_row() - 1) / per_row(); }
    // Whole rows, but at least one, even when a swatch is higher than the list.
    int rows_in_sight() const { return std::max(1, RectHeightOf(area) / height()); }
    // Here the last row is the lowest whole one in sight. It is 0 when the rows fit.
    int16_t furthest_scroll() const { return static_cast<int16_t>(std::max(0, rows() - rows_in_sight())); }
    // They share the width of the row.
    Rect cell(int index) const {
        // The edges are worked out from the full width, not by adding up a rounded one. 183 pixels
        // for 5 swatches give edges at 0, 36, 73, 109, 146 and 183: neighbours meet without a gap
        // and the last one ends at the area's right. A row above the first in sight gets a top
        // above the area.
        const int top = area.top + (index / per_row() - g_nSwatchRowScroll) * height(), column = index % per_row();
        const auto edge = [this](int n) { return area.left + n * RectWidthOf(area) / per_row(); };
        return make_rect(top, edge(column), top + height(), edge(column + 1));
    }
    // Those that show, if only in part.
    std::pair<int, int> in_sight() const {
        // One row more than the whole ones, for the one that the lower edge cuts. If the scroll
        // lies past the end, the first index is beyond the second, and the loops, which test with
        // <, do nothing.
        return {g_nSwatchRowScroll * per_row(),
                std::min<int>(n_colors_in_set, (g_nSwatchRowScroll + rows_in_sight() + 1) * per_row())};
    }
    const crec* record_at(Point where) const {
        if (!PtInRect(where, &area)) return nullptr;
        // The row comes from a division, but columns differ in width by a pixel, so the column is
        // found by walking right. That walk ends within the row, since the point lies inside the
        // area and the last cell reaches its right edge. A place after the last swatch gives null.
        int index = per_row() * ((where.v - area.top) / height() + g_nSwatchRowScroll);
        while (where.h >= cell(index).right)
            ++index;
        return index < n_colors_in_set ? &color_set_records()[static_cast<size_t>(index)] : nullptr;
    }

    Rect area;
    bool bar = false; // at its right
};

class CColorSetBuddy : public CPalettedBuddy {
public:
    void OnDraw(WindowRef window, const Rect& area) override {
        Look::well(area, {});
        const SwatchGrid grid(area);
        // The last row that in_sight() gives can hang over the lower edge, so drawing is kept to
        // the grid's area.
        const CRegionClipper clip(grid.area, window);
        for (auto [index, end] = grid.in_sight(); index < end; ++index)
            draw_swatch(color_set_records()[static_cast<size_t>(index)], grid.cell(index),
                        index == g_nSwatchSelectIndex);
    }

    // With the command key the swatch takes the current colour.
    bool OnHit(WindowRef, const Rect& area, Point where, uint32_t, uint16_t modifiers) override {
        const crec* record = SwatchGrid(area).record_at(where);
        // The pointer becomes an index by its distance from the first record. A click beside the
        // swatches gives -1, which takes the selection away and which use_swatch ignores.
        g_nSwatchSelectIndex = static_cast<int16_t>(record ? record - color_set_records().data() : -1);
        use_swatch(g_nSwatchSelectIndex, modifiers & cmdKey);
        update_void_dispatcher(UpdateCategory::ColorSetList, false);
        return true;
    }

    bool OnToolTip(const Rect& area, Point where, unsigned char* text) override {
        const crec* record = SwatchGrid(area).record_at(where);
        if (record) SetPascal(text, color_name(*record));
        return record;
    }

    void OnParentResize(int, int) override {
        // A taller or wider card needs less scrolling. Without this limit the old row would leave
        // empty space below the last swatch.
        g_nSwatchRowScroll = std::min(g_nSwatchRowScroll, SwatchGrid::of_card().furthest_scroll());
        update_void_dispatcher(UpdateCategory::ColorSetList, false);
    }

    // Gives the cells that OnDraw fills, from the same grid. The names are copied, because a view
    // from color_name holds just until the set changes.
    std::vector<NamedPlace> NamedPlaces(const Rect& area) override {
        const SwatchGrid grid(area);
        std::vector<NamedPlace> places;
        for (auto [index, end] = grid.in_sight(); index < end; ++index)
            places.push_back(
                {std::string(color_name(color_set_records()[static_cast<size_t>(index)])), grid.cell(index)});
        return places;
    }

private:
    static void draw_swatch(const crec& record, const Rect& cell, bool selected) {
        constexpr int kBesideName = 32, kNameGap = 5;
        Rect swatch = cell;
        if (colorset_name_shown()) {
            // With names the colour is a patch of 32 pixels at the left, and the name starts 5
            // further on. The rest of the cell belongs to the row, which also shows the selection.
            swatch.right = static_cast<int16_t>(cell.left + kBesideName);
            Look::listRow(cell, selected, true);
            draw_value(color_name(record), make_rect(cell.top, swatch.right + kNameGap, cell.bottom, cell.right));
        }
        // The pixel left free at the right and below lets the background through, and that is the
        // grid.
        if (colorset_grid_shown()) --swatch.right, --swatch.bottom;
        Look::fill(swatch, record.color);
        if (!selected || colorset_name_shown()) return;
        // White goes on after black, so that the mark can be told from dark and light swatches
        // alike. In the other order the black would cover it.
        Look::outline(swatch, 0, 2, 0x000000);
        Look::outline(swatch, 0, 1, 0xFFFFFF);
    }
};

// In rows, like g_nSwatchRowScroll, so that colorset_scroll_hit can store the bar's value as it
// comes.
ScrollMetrics colorset_scroll_metrics(scroll_bar_object*) {
    const SwatchGrid grid = SwatchGrid::of_card();
    return {0, static_cast<int16_t>(grid.rows()), g_nSwatchRowScroll, static_cast<int16_t>(grid.rows_in_sight())};
}

bool colorset_scroll_hit(scroll_bar_object* bar, const EventRecord& event) {
    const ScrollMetrics metrics = colorset_scroll_metrics(bar);
    // A page leaves one row of the old view in sight, but is no more than half the set and no less
    // than 2 rows. 40 rows with 6 in sight move by min(20, 5) = 5; 3 rows with 2 in sight would
    // give 1 and move by 2.
    return bar->track(event, 1, std::max(2, std::min(metrics.extent / 2, metrics.visible - 1)), [](int16_t row) {
        g_nSwatchRowScroll = row;
        update_void_dispatcher(UpdateCategory::ColorSetList, true);
    });
}

// --- The layout

// A change that the lock refuses leaves the controls as they were.
void change_layout(int16_t color_set_layout::*field, int value) {
    color_set_layout changed = ct_layout;
    changed.*field = static_cast<int16_t>(value);
    // The lock is asked about only when there is a set. Going from 100 to 200 columns with 100
    // rows would make 20000 cells, above kMostCells, and is dropped without a message.
    if (color_set_handle && color_set_may_change() && changed != ct_layout && changed.fits()) {
        ct_layout = changed;
        color_set_changes = true;
    }
    show_color_set();
}

// Hiding the names sets their height to 0, so the last height that showed them is kept here for
// the way back. It starts at 14 and outlives a change of set.
void set_cs_text(bool show) {
    static int16_t old_ct_textheight = 14;
    if (colorset_name_shown()) old_ct_textheight = ct_layout.textheight;
    change_layout(&color_set_layout::textheight, show ? old_ct_textheight : 0);
    constexpr int16_t kNoNames = 344;
    const auto named = [](const crec& record) { return !color_name(record).empty(); };
    // Looks at the layout and not at the argument, since the lock may have refused the change.
    if (colorset_name_shown() && n_colors_in_set > 0 && std::ranges::none_of(color_set_records(), named))
        show_hint(kNoNames);
}

// Works like set_cs_text: a set with a spacing of 3 gets its 3 back when the grid returns, and 1
// serves until a spacing has been seen.
void set_cs_spacing(bool show) {
    static int16_t old_ct_spacing = 1;
    if (colorset_grid_shown()) old_ct_spacing = ct_layout.spacing;
    change_layout(&color_set_layout::spacing, show ? old_ct_spacing : 0);
}

void choose_swatch_size(int place) {
    // The lock is asked about here because colorset_set_swatch_size doesn't look at it.
    if (color_set_may_change()) colorset_set_swatch_size(kSwatchSizes[place].first, kSwatchSizes[place].second);
}

void add_layout_buttons(ControlTables& t, const std::string& what, int16_t color_set_layout::*field, int most) {
    const auto add = [&](const std::string& function, int (*step)(int)) {
        // The closure copies the field, the step and the limit, which are gone when the button is
        // pressed, but reads ct_layout at that moment. The limits hold for each step: half of 1
        // stays 1, and twice 200 for a width gives 256.
        t.button(function, [=] { change_layout(field, std::clamp(step(ct_layout.*field), 1, most)); });
    };
    add("Increment " + what + " By One", [](int n) { return n + 1; });
    add("Decrement " + what + " By One", [](int n) { return n - 1; });
    add("Double " + what, [](int n) { return n * 2; });
    add("Halve " + what, [](int n) { return n / 2; });
}

} // namespace

void fit_card_to_swatches(int room) {
    constexpr int kShareOfScreen = 5;
    score_card_object* card = CScoreCardMgr::GetAt(CardNumber::ColourSets);
    const SwatchGrid grid = SwatchGrid::of_card();
    // On a screen 1000 high with 300 of room, a list of 90 may grow to min(200, 390) = 200, which
    // is 6 rows of 32. For 10 rows of swatches the card then grows by 6 * 32 - 90 = 102; for a
    // single row the sum is -58 and it shrinks, though not below its least content height.
    const int most = std::min(RectHeightOf(Monitors::instance().getMain(false)) / kShareOfScreen,
                              RectHeightOf(grid.area) + room) /
                     grid.height(); // whole rows
    const int taller = std::min(grid.rows(), most) * grid.height() - RectHeightOf(grid.area);
    card->OnParentResize(0, std::max(taller, card->min_content_height - card->content_height));
}

void ShowEntry(int16_t index) {
    if (index < 0 || index >= n_colors_in_set) return;
    const SwatchGrid grid = SwatchGrid::of_card();
    const int row = index / grid.per_row();
    g_nSwatchSelectIndex = index;
    // Scrolls no further than it must. With 4 rows in sight from row 0, row 9 gives clamp(0, 6, 9)
    // = 6 and becomes the lowest; a row that already shows moves nothing.
    const int first = std::clamp<int>(g_nSwatchRowScroll, std::max(0, row - grid.rows_in_sight() + 1), row);
    // A scroll left over from a longer set can lie beyond the end of this one.
    g_nSwatchRowScroll = std::min(static_cast<int16_t>(first), grid.furthest_scroll());
    update_void_dispatcher(UpdateCategory::ColorSetList, false);
    select_csw_cell(index);
}

void mark_color_in_hand() {
    bool exact = false;
    // The search gives the nearest colour, so only an exact one is marked. Otherwise the old mark
    // goes, as it would point to a colour that isn't in hand.
    const int16_t index = lookup_color2(fore_rgb_color, &exact);
    g_nSwatchSelectIndex = -1;
    exact ? ShowEntry(index) : update_void_dispatcher(UpdateCategory::ColorSetList, false);
}

void use_swatch(int index, bool store) {
    if (index < 0 || index >= n_colors_in_set) return;
    // Taking a colour from the set leaves the set as it is, so the lock matters only for storing.
    if (!store)
        set_color_rgb(color_set_records()[static_cast<size_t>(index)].color, false);
    else if (color_set_may_change())
        add_color_to_color_set_index(static_cast<int16_t>(index));
}

// Checks neither the lock nor the range and marks the set as changed. Who calls it has to ask
// color_set_may_change first, as choose_swatch_size and CMDCustomizeColorSets do.
void colorset_set_swatch_size(int16_t width, int16_t height) {
    ct_layout.width = width;
    ct_layout.height = height;
    color_set_changes = true;
    show_color_set();
}

void add_colour_set_controls(ControlTables& t) {
    using Layout = color_set_layout;
    t.buddy("Color Set List", [](quickdraw_rect_object*) { return std::make_unique<CColorSetBuddy>(); });
    t.scrollBar("Color Set List", colorset_scroll_hit, colorset_scroll_metrics);
    add_layout_buttons(t, "Color Square Width", &Layout::width, Layout::kLargestSwatch);
    add_layout_buttons(t, "Color Square Height", &Layout::height, Layout::kLargestSwatch);
    add_layout_buttons(t, "Color Set Cols", &Layout::cols, Layout::kMostLines);
    add_layout_buttons(t, "Color Set Rows", &Layout::rows, Layout::kMostLines);
    t.onOff("Toggle Display Color Set Grid", set_cs_spacing);
    t.onOff("Toggle Display Color Set Text", set_cs_text);
    t.choice("Set Color Set Sort Type", sort_colors);
    t.button("Toggle Color Set Lock", toggle_color_set_lock);
    t.button("Delete Color From Color Set", [] { delete_color_from_color_set(g_nSwatchSelectIndex); });
    t.button("Toggle Color Set Palette", [] {});
    t.atStart(show_color_set);
}

// --- Commands

void CMDNewColorSet(const CMDParams&) { make_new_color_set(); }
void CMDAddColor(const CMDParams&) { add_color_to_color_set(); }
void CMDOpenColorSet(const CMDParams&) { open_existing_color_set(); }
void CMDAppendColorSet(const CMDParams&) { append_existing_color_set(); }
// False lets the user choose the file; true would write the default one.
void CMDSaveSwatchSet(const CMDParams&) { save_color_set(false); }
void CMDDefaultColorSet(const CMDParams&) { restore_default_color_set(); }
void CMDFindColor(const CMDParams&) { find_color(); }

void CMDSwapPalvetColors(const CMDParams& params) {
    constexpr int16_t kExchangeColors = 155; // names the undo step; no script has it
    constexpr int16_t kNoOtherColours = 304;
    if (!params.mayRun) return;
    // True at the start, so that the hint stays away when no pass has run, for instance because no
    // target was chosen.
    bool found = true;
    const auto exchange = [&found](const EffectPass& pass) { return found = swap_rgb_colors(pass); };
    choose_effect_target(false, [&](EffectPass& pass) {
        pass.area = pass.target->whole(); // whatever is selected
        pass.masked = false;
        return apply_effect({.command = kExchangeColors, .work = exchange, .in_scripts = false}, pass);
    });
    if (!found) show_hint(kNoOtherColours);
}

void CMDColSetShowGrid(const CMDParams&) { set_cs_spacing(!colorset_grid_shown()); }
void CMDColSetShowName(const CMDParams&) { set_cs_text(!colorset_name_shown()); }

void CMDSetColorSetSortSaved(const CMDParams&) { sort_colors(ColorSetOrder::Saved); }
void CMDSetColorSetSortHLS(const CMDParams&) { sort_colors(ColorSetOrder::Hue); }
void CMDSetColorSetSortLHS(const CMDParams&) { sort_colors(ColorSetOrder::Luminance); }
void CMDSetColorSetSortSHL(const CMDParams&) { sort_colors(ColorSetOrder::Saturation); }

// The numbers of these four are places in kSwatchSizes, so its order can't change without them.
void CMD8x8Swatches(const CMDParams&) { choose_swatch_size(0); }
void CMD8x16Swatches(const CMDParams&) { choose_swatch_size(1); }
void CMD16x16Swatches(const CMDParams&) { choose_swatch_size(2); }
void CMD24x24Swatches(const CMDParams&) { choose_swatch_size(3); }
void CMDCustomizeColorSets(const CMDParams&) {
    // The dialog changes the swatches while it is open, so the lock has to be asked about before.
    if (color_set_may_change()) customize_swatch_size();
}
