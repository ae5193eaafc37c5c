// Where palettes lie on the screen: docked at its edges, and snapped to each other.
#include "Source/Dialogs/Monitors.h"
#include "Source/Framework/DataSource.h"
#include "Source/Palettes/PackedPalettes.h"
#include "Source/Palettes/PaletteLayout.h"
#include "Source/Palettes/PaletteWindows.h"
#include "Source/Palettes/ScoreCardPalettes.h"
#include "Source/Palettes/SmallPictures.h"
#include "Source/Program/StartFacts.h"

namespace {

constexpr int kDockTop = 50; // below the screen's top
constexpr int kMargin = 8;

// Distance from the screen's top, written by place_brush_shelf, which adjust_docking_windows runs
// again after it has laid out the docked windows.
Tessary::Umbrane::Framework::DataSource<int32_t> shelf_top(Tessary::Umbrane::Framework::DataSourceNames::kBrushShelfTop,
                                                           kDockTop);

palette* PaletteOfCard(int16_t number) {
    const score_card_object* card = CScoreCardMgr::GetAt(number);
    return card ? card->owner : nullptr;
}

// Docked cards lie directly on the ground; all others have a strip to move and close them by.
void DockOrFloat(palette* p, const Rect& screen) {
    // The content's place is read before the attributes change and set again afterwards, so a
    // floating palette's cards stay where they were when its frame changes.
    const Rect content = palette_bounds(p);
    if (!is_docked(p)) {
        ChangeWindowAttributes(p->window, kWindowCloseBoxAttribute, kWindowNoShadowAttribute);
        return MoveWindow(p->window, content.left, content.top, false);
    }
    ChangeWindowAttributes(p->window, kWindowNoShadowAttribute, kWindowCloseBoxAttribute);
    // The right edges meet: with the screen's right at 1920 and a width of 300, the left becomes
    // 1620. Whatever place it had before is lost.
    MoveWindow(p->window, static_cast<int16_t>(screen.right - p->width), static_cast<int16_t>(screen.top + kDockTop),
               false);
}

// Counts when less than one palette width lies between the screen's left and its own left: at a
// width of 60 and a screen from 0, a left of 59 counts and 60 doesn't.
bool TakesLeftEdge(const palette* tools) {
    const int left = Monitors::instance().getMain(false).left;
    return is_palette_visible(tools) && palette_bounds(tools).left < left + tools->width;
}

} // namespace

void place_brush_shelf() {
    const palette* tools = CPaletteMgr::GetAt(PaletteNumber::Tools);
    // Built from the height of the tools and not from their actual top, so it takes them to stand
    // at the height of default_palette_place. With a strip of 12 and tools 400 high it is 50 + 12
    // + 400 + 8 = 470.
    shelf_top = TakesLeftEdge(tools) ? kDockTop + palette_top_structure_height + tools->height + kMargin : kDockTop;
}

bool is_docked(const palette* p) {
    // Being docked depends on which cards a palette holds now, not on where it lies, so it passes
    // to another palette together with the card. The null test comes first because PaletteOfCard
    // gives null for a card that isn't there, and null would equal null.
    return p && (p == PaletteOfCard(CardNumber::Colour) || p == PaletteOfCard(CardNumber::SourceImage) ||
                 p->number == PaletteNumber::FirstWithCards);
}

bool is_in_property_bar(const palette* p) {
    return p && (p->number == PaletteNumber::Brushes || p->number == PaletteNumber::Controls);
}

// The brushes come first because the property bar starts where they end and gets the remaining
// width. Hidden brushes are moved too but take no width, so the bar then spans the whole screen.
void adjust_docking_windows() {
    const Rect screen = Monitors::instance().getMain(false);
    int left = screen.left;
    if (const palette* brushes = CPaletteMgr::GetAt(PaletteNumber::Brushes)) {
        MoveWindow(brushes->window, screen.left, screen.top, false);
        if (is_palette_visible(brushes)) left += RectWidthOf(palette_bounds(brushes));
    }
    if (const palette* bar = CPaletteMgr::GetAt(PaletteNumber::Controls)) {
        MoveWindow(bar->window, static_cast<int16_t>(left), screen.top, false);
        resize_property_bar(screen.right - left);
    }
    for (palette* p : all_palettes())
        if (p->flags & PaletteFlag::ScoreCards) DockOrFloat(p, screen);
    place_brush_shelf();
}

// A place for the content, hence the added height of the strip. Twice the width leaves one column
// free at the right for the docked cards: 1920 - 2 * 300 = 1320, so the palette ends at 1620.
Point default_palette_place(const palette* p) {
    const Rect screen = Monitors::instance().getMain(false);
    const bool tools = p->number == PaletteNumber::Tools;
    Point place;
    SetPt(&place, tools ? screen.left + kMargin : screen.right - 2 * p->width,
          screen.top + kDockTop + palette_top_structure_height);
    return place;
}

void fall_into_place(const palette* p) {
    constexpr int kNear = 16;
    if (custom_card(p)) return; // a small one would take the room of a column from the picture
    const Point usual = default_palette_place(p);
    const Rect now = palette_bounds(p);
    // The larger of the two distances decides: 16 across and 16 down still falls into place, 17 in
    // either direction doesn't.
    if (std::max(std::abs(now.left - usual.h), std::abs(now.top - usual.v)) <= kNear)
        MoveWindow(p->window, usual.h, usual.v, false);
}

// Whether it stands where it was put, beside the docked cards, and not where the user has moved it.
static bool stands_in_column(const palette* p, const Rect& screen = Monitors::instance().getMain(false)) {
    // The column is worked out from the place alone, nothing is stored. The room at its right must
    // be a whole number of columns, at least one: for a width of 300, 300 and 600 fit, 0 and 450
    // don't. Either the usual width or its own will do. keep_on_screen passes the former screen to
    // ask where it stood before the change.
    const int usual = score_card_object::kWidth + 1 + kCardStrip; // its corner makes it wider
    const Rect bounds = palette_bounds(p);
    const int beside = screen.right - bounds.right;
    // The comparison also keeps out negative distances, as -300 % 300 is 0 too.
    const auto fits = [beside](int width) { return beside >= width && beside % width == 0; };
    return (p->flags & PaletteFlag::ScoreCards) && !is_docked(p) && bounds.top == default_palette_place(p).v &&
           (fits(usual) || fits(p->width));
}

void resize_beside_docked_cards(palette* p, const std::function<void()>& resize) {
    // Asked before resizing, since a new width shifts the right edge and the palette would no
    // longer pass as standing in its column.
    const bool in_column = stands_in_column(p);
    const Rect before = palette_bounds(p);
    resize();
    if (!in_column) return;
    // The right edge stays and the left one gives: with the right at 1620, growing from 300 to 340
    // moves the left from 1320 to 1280.
    MoveWindow(p->window, static_cast<int16_t>(before.right - RectWidthOf(palette_bounds(p))), before.top, false);
    own_palettes_make_room(p, before);
}

// On narrow screens one palette takes the other's place.
static bool has_one_column(const Rect& screen) { return RectWidthOf(screen) < 1400; }

// Which custom card palettes covers_palette counts: none, the visible ones, or hidden ones as
// well. Other palettes count only while visible, whatever the choice.
enum class UsersOwn { None, InSight, All };

static bool covers_palette(const palette* p, const Rect& place, UsersOwn own) {
    // The negative inset makes the place taller at both ends, for its own strip above and for that
    // of a neighbour below.
    const Rect with_bars = inset_rect(place, 0, -palette_top_structure_height);
    return std::ranges::any_of(all_palettes(), [&](const palette* other) {
        const bool counts =
            custom_card(other) && own != UsersOwn::InSight ? own == UsersOwn::All : is_palette_visible(other);
        return other != p && counts && rects_overlap(palette_bounds(other), with_bars);
    });
}

bool lies_over_palette(const palette* p) { return covers_palette(p, palette_bounds(p), UsersOwn::InSight); }

void take_free_place(const palette* p, const Rect& column) {
    constexpr int kLeft = 100, kTop = 132, kStep = 8, kFoot = 40; // of pictures, with the zoom
    const Rect bounds = palette_bounds(p), screen = Monitors::instance().getMain(false);
    // Goes down each column of places before stepping right: (100, 132), (100, 140) and so on,
    // then (108, 132). The first free one wins. Hidden palettes of the user's own keep their
    // places too, so that they don't come back on top of this one.
    for (int left = kLeft; left + p->width <= screen.right; left += kStep)
        for (int top = kTop; top + p->height <= screen.bottom - kFoot; top += kStep) {
            const Rect place = offset_rect(bounds, left - bounds.left, top - bounds.top);
            if (covers_palette(p, place, UsersOwn::All) || rects_overlap(place, column)) continue;
            return MoveWindow(p->window, place.left, place.top, false);
        }
    // Nothing is free, so it goes to the first place even though it may cover another there.
    MoveWindow(p->window, kLeft, kTop, false);
}

// Compares the whole rectangle, so a palette that has since been moved or resized no longer counts
// as standing aside.
bool stands_aside(const palette* p) { return p->stepped_aside && p->stepped_aside->second == palette_bounds(p); }

// Those of the user's own are small: they step aside, and the picture keeps its room. One that the user has laid over
// the column stays there.
static void own_palettes_step_aside(const palette* p, const Rect& before) {
    const Rect column = palette_bounds(p);
    for (palette* own : all_palettes()) {
        const Rect now = palette_bounds(own);
        if (own == p || !custom_card(own) || !is_palette_visible(own) || !rects_overlap(now, column) ||
            (rects_overlap(now, before) && !stands_aside(own)))
            continue;
        // One that steps aside a second time keeps its first home; otherwise it would later go
        // back to a stopgap and not to where the user had it.
        const Rect home = stands_aside(own) ? own->stepped_aside->first : now;
        take_free_place(own, column);
        // The second rectangle is read after the move, because stands_aside looks for an exact
        // match.
        own->stepped_aside = {home, palette_bounds(own)};
    }
}

static void take_column(const palette* p, const Rect& column) {
    // The move must come first: own_palettes_step_aside takes the column from the palette's
    // present bounds.
    MoveWindow(p->window, column.left, column.top, false);
    own_palettes_step_aside(p, {});
}

static bool is_in_column(const Rect& place) {
    return std::ranges::any_of(all_palettes(), [&](const palette* p) {
        return is_palette_visible(p) && stands_in_column(p) && rects_overlap(palette_bounds(p), place);
    });
}

void own_palettes_go_back() {
    // Hidden ones are handled as well. One whose home is still under a column keeps its record and
    // gets another chance at the next call.
    for (palette* own : all_palettes()) {
        if (!own->stepped_aside) continue;
        const Rect home = own->stepped_aside->first;
        if (!stands_aside(own)) {
            own->stepped_aside.reset(); // the user has moved it
        } else if (!is_in_column(home)) {
            move_on_screen(own, home, 0, false);
            own->stepped_aside.reset();
        }
    }
}

void own_palettes_make_room(const palette* p, const Rect& before) {
    // Expects the palette to be resized and in place already, with `before` as its former bounds.
    // Growing pushes aside those newly covered; getting shorter, say from 400 to 300, also lets
    // earlier ones return where their home is free.
    if (custom_card(p) || !is_palette_visible(p) || !stands_in_column(p)) return;
    own_palettes_step_aside(p, before);
    if (RectHeightOf(palette_bounds(p)) < RectHeightOf(before)) own_palettes_go_back();
}

void take_free_column(palette* p, bool for_now) {
    const Point first = default_palette_place(p);
    const Rect bounds = palette_bounds(p), screen = Monitors::instance().getMain(false);
    if (!stands_in_column(p)) return;
    if (has_one_column(screen)) {
        // The others that stand in columns are hidden and parked at the first column. With for_now
        // they are marked, so that palettes_follow_screen shows them again on a wide screen;
        // without it they stay hidden.
        for (palette* other : all_palettes()) {
            if (other == p || !is_palette_visible(other) || !stands_in_column(other)) continue;
            ShowHidePaletteWindow(other, false);
            MoveWindow(other->window, first.h, first.v, false);
            other->gave_way = for_now;
        }
        return take_column(p, offset_rect(bounds, first.h - bounds.left, 0));
    }
    const int leftmost = screen.left + palette_margins().left;
    // Tries columns from the right, such as 1320, 1020 and 720 for a width of 300. The user's own
    // palettes don't block one, as take_column makes them step aside. When all are taken, the
    // palette stays where it is.
    for (int left = first.h; left >= leftmost; left -= p->width) {
        const Rect column = offset_rect(bounds, left - bounds.left, 0);
        if (!covers_palette(p, column, UsersOwn::None)) return take_column(p, column);
    }
}

void columns_close_up() {
    std::vector<palette*> from_right = all_palettes();
    // The rightmost goes first, so that each one can move into the room left by those before it:
    // once the column at 1320 is free, the palette at 1020 takes it.
    std::ranges::sort(from_right, std::greater(), [](const palette* p) { return palette_bounds(p).left; });
    if (!has_one_column(Monitors::instance().getMain(false)))
        for (palette* p : from_right)
            if (is_palette_visible(p) && !custom_card(p)) take_free_column(p, false);
    own_palettes_go_back();
}

Rect palette_margins() {
    // The result holds distances from the screen's edges, not coordinates, and the bottom isn't
    // set here. The palette reaching furthest left decides the right one: a left of 1320 on a
    // screen ending at 1920 gives 600 + 8 = 608.
    const Rect screen = Monitors::instance().getMain(false);
    Rect margins;
    for (const palette* p : all_palettes()) {
        if (!is_palette_visible(p)) continue;
        const Rect r = palette_bounds(p);
        if (is_in_property_bar(p)) margins.top = kDockTop;
        if (p->number == PaletteNumber::Tools && TakesLeftEdge(p))
            margins.left = static_cast<int16_t>(r.right + kMargin - screen.left);
        if (is_docked(p) || stands_in_column(p))
            margins.right = std::max(margins.right, static_cast<int16_t>(screen.right - r.left + kMargin));
    }
    return margins;
}

int height_to_keep(const palette* p) { return custom_card(p) ? p->height : score_card_object::kHeaderHeight; }

void move_on_screen(const palette* p, Rect place, int16_t edges, bool to_front) {
    const int top = place.top;
    verify_onscreen(&place, edges);
    MoveWindow(p->window, place.left, place.top, to_front);
    // Only a change of height leads to a search for another place; a shift sideways alone is
    // accepted even if it covers something.
    if (custom_card(p) && place.top != top && covers_palette(p, place, UsersOwn::All)) take_free_place(p);
}

static void keep_on_screen(const palette* p, const Rect& last, const Rect& screen) {
    Rect bounds = palette_bounds(p);
    // A palette in a column keeps its distance from the right edge: when that goes from 1920 to
    // 1600, a left of 1320 becomes 1000.
    if (stands_in_column(p, last)) OffsetRect(&bounds, screen.right - last.right, 0);
    // Shortened just for the test of what must stay in view. The window keeps its size, since
    // move_on_screen uses the left and top alone.
    bounds.bottom = static_cast<int16_t>(bounds.top + height_to_keep(p));
    move_on_screen(p, bounds, 0, false);
}

void leave_toolbox_free() {
    const palette* tools = CPaletteMgr::GetAt(PaletteNumber::Tools);
    if (!is_palette_visible(tools)) return;
    // Docked palettes and those of the property bar are left out, because adjust_docking_windows
    // decides their places.
    for (const palette* p : all_palettes())
        if (p != tools && is_palette_visible(p) && !is_docked(p) && !is_in_property_bar(p) &&
            rects_overlap(palette_bounds(p), palette_bounds(tools)))
            take_free_place(p);
}

void palettes_follow_screen() {
    static std::optional<Rect> before;
    const Rect screen = Monitors::instance().getMain(false);
    // On the first call there is no former screen, so the present one stands in for it and nothing
    // counts as changed.
    const Rect last = std::exchange(before, screen).value_or(screen);
    const bool changed = last != screen;
    if (changed)
        for (const palette* p : all_palettes())
            keep_on_screen(p, last, screen);
    if (RectWidthOf(screen) < RectWidthOf(last)) leave_toolbox_free();
    adjust_docking_windows();
    // On a narrow screen the first visible palette in a column hides the rest, which are then
    // passed over as no longer visible. On a wide one, those that gave way look for a column
    // before they are shown.
    for (palette* p : all_palettes()) {
        if (has_one_column(screen) ? is_palette_visible(p) : p->gave_way) {
            take_free_column(p, true);
            ShowHidePaletteWindow(p, true);
        }
        if (p->flags & PaletteFlag::ScoreCards) score_card_relayout(p, nullptr);
    }
}

// --- Snapping

bool palettes_are_snapped_together(const palette* one, const palette* other) {
    const Rect a = palette_bounds(one), b = palette_bounds(other);
    // Side by side, a gap from 0 to the full allowance will do; one above the other, the gap must
    // be exact. Both also need a shared edge: with `down` at 20, a bottom of 300 goes with a top
    // of 320 if the lefts or rights are equal.
    const auto touch = [](int end, int start, int gap) { return start >= end && start <= end + gap; };
    const int across = palette_left_structure_width + palette_right_structure_width + inter_window_h_gap;
    const int down = palette_top_structure_height + palette_bottom_structure_height + inter_window_v_gap;
    return ((a.left == b.left || a.right == b.right) && (a.bottom + down == b.top || b.bottom + down == a.top)) ||
           ((a.top == b.top || a.bottom == b.bottom) &&
            (touch(a.right, b.left, across) || touch(b.right, a.left, across)));
}

std::vector<palette*> compute_palettes_already_snapped_to(palette* p) {
    constexpr size_t kMost = 25;
    std::vector<palette*> group{p};
    // The group grows while it is walked, so palettes joined through others are found too. An
    // index is used because push_back may move the elements. The given palette comes first and
    // isn't itself tested for being visible or docked.
    for (size_t i = 0; i < group.size(); ++i)
        for (palette* other : all_palettes())
            if (group.size() < kMost && is_palette_visible(other) && !is_docked(other) &&
                std::ranges::find(group, other) == group.end() && palettes_are_snapped_together(group[i], other))
                group.push_back(other);
    return group;
}

// Gives the edges as bits, several at once in a corner and 0 when none is within 2 pixels.
// edge_snap takes the same bits.
int16_t find_snap_borders(const Rect& r) {
    const Rect screen = Monitors::instance().findBestMonitor(r);
    const auto near = [](int a, int b, int16_t edge) { return std::abs(a - b) <= 2 ? edge : 0; };
    return static_cast<int16_t>(near(r.left, screen.left, ScreenEdge::Left) | near(r.top, screen.top, ScreenEdge::Top) |
                                near(r.right, screen.right, ScreenEdge::Right) |
                                near(r.bottom, screen.bottom, ScreenEdge::Bottom));
}

void edge_snap(int16_t edges, Rect* r) {
    const Rect screen = Monitors::instance().findBestMonitor(*r);
    // Moves without resizing, so of two opposite edges one must win: right before left, and bottom
    // before top.
    OffsetRect(r,
               edges & ScreenEdge::Right  ? screen.right - r->right
               : edges & ScreenEdge::Left ? screen.left - r->left
                                          : 0,
               edges & ScreenEdge::Bottom ? screen.bottom - r->bottom
               : edges & ScreenEdge::Top  ? screen.top - r->top
                                          : 0);
}

void verify_onscreen(Rect* r, int16_t edges) {
    // Snapping comes first, so that fitting to the screen has the last word.
    edge_snap(edges, r);
    r->top -= palette_top_structure_height; // the strip by which it is moved stays in reach
    Monitors::instance().fitRectToScreen(*r);
    r->top += palette_top_structure_height;
}
