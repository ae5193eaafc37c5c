/*
 * Arranges cards, sections that open and close, one below the other in palettes, and keeps their
 * order, heights, scrolling and menu marks. A palette's list of controls owns its cards, and the
 * index by number just points at them. A card takes its controls from a palette state when it is
 * first added, and later moves as a whole from palette to palette. Changes end in
 * score_card_relayout, whose steps build on each other: heights are shared out, the window is
 * fitted, the cards are stacked and scrolled, and the scroll bar follows.
 */
#include "Source/Palettes/ScoreCardPalettes.h"

#include "Platform/Basics/Resources.h"
#include "Source/Colour/ColourSetPalette.h"
#include "Source/Dialogs/Cursors.h"
#include "Source/Dialogs/Monitors.h"
#include "Source/Palettes/Controls/Areas.h"
#include "Source/Palettes/PaletteDrawing.h"
#include "Source/Palettes/PaletteLayout.h"
#include "Source/Palettes/PaletteMode.h"
#include "Source/Palettes/PaletteWindows.h"
#include "Source/Palettes/SmallPictures.h"
#include "Source/Program/Commands/MenuCategories.h"
#include "Source/Program/Commands/Shortcuts.h"
#include "Source/Program/SharedMenus.h"

namespace {

// Borrowed pointers, which DisposePalette removes before the cards are destroyed. The order by
// number is used too: counts and menu places are found with lower_bound.
std::map<int16_t, score_card_object*> cards_by_number;

constexpr int16_t kFirstMenuCommand = 124;
// The included list is expanded with the macro above into pairs of a menu command and a card's
// number; the name in each row is dropped.
constexpr std::pair<int16_t, int16_t> arMenuCmdMap[] = {
#define CARD_COMMAND(name, fact, card) {fact, CardNumber::card},
#include "Source/Program/Commands/CardCommands.inc"
#undef CARD_COMMAND
};

Rect ContentOf(const palette* p) {
    Rect content;
    palette_get_content_rect(p, content);
    return content;
}

void Invalidate(const palette* p) {
    Rect all;
    InvalWindowRect(p->window, GetWindowPortBounds(p->window, &all));
}

Rect StructureOf(const palette* p) {
    Rect structure;
    GetWindowBounds(p->window, kWindowStructureRgn, &structure);
    return structure;
}

// Gives the cards the content's width, and places those that show one below the other.
void Stack(palette* p) {
    const Rect content = ContentOf(p);
    // The scroll offset is applied here. At offset 50, cards with full heights of 80 and 120 get
    // their tops at -50 and 30, and the next one at 150.
    int top = -p->scroll_offset;
    for (score_card_object* card : score_cards(p)) {
        // Hidden cards are widened too, so they fit when they are shown later.
        if (const int wider = RectWidthOf(content) - RectWidthOf(card->hit_rect)) card->OnParentResize(wider, 0);
        if (!card->Visible()) continue;
        // Moves by the difference from where the card is now, so stacking again without a change
        // leaves it in place.
        card->translate(content.left - card->hit_rect.left, top - card->hit_rect.top);
        if (is_custom_card(card->card_number)) card->LayoutCustomControls();
        top += card->full_height();
    }
    Invalidate(p);
}

// In the dock the colour set takes the height that it needs and the other cards leave, and the list of layers the rest,
// at least three rows. Where the column has to scroll anyway, neither needs to be short, but the buttons below the
// layers stay in sight.
void ShareHeight(palette* p) {
    constexpr int kBelowDock = 8, kTwoRows = 76, kFiveRows = 190; // beside the one that it always has
    if (!is_docked(p)) return;
    const auto open_card = [p](int16_t number) {
        score_card_object* card = CScoreCardMgr::GetAt(number);
        return card && card->owner == p && card->Visible() && !card->closed ? card : nullptr;
    };
    // The height that a card has beyond its least, which is what it could give up. It is 0 for a
    // card that isn't open here.
    const auto above_least = [](const score_card_object* card) {
        return card ? card->content_height - card->min_content_height : 0;
    };
    score_card_object *colours = open_card(CardNumber::ColourSets), *layers = open_card(CardNumber::Layers);
    const int room = Monitors::instance().getMain(false).bottom - kBelowDock - palette_bounds(p).top;
    const int rows = layers ? kTwoRows : 0;
    // Counts the list of layers at its least height, whatever it has now. With room 800, other
    // cards of 350 in all and layers of 250 at their least, 200 is left.
    const auto left_below = [&](const score_card_object* last) { // null for all; with one layer
        int left = room + above_least(layers);
        for (const score_card_object* card : score_cards(p)) {
            if (card->Visible()) left -= card->full_height();
            if (card == last) break;
        }
        return left;
    };
    // A function and not a value, because fitting the colours below changes the heights that it
    // adds up.
    const auto spare = [&] { return left_below(nullptr) - rows; };
    if (colours) {
        const int least = -above_least(colours), in_sight = left_below(layers);
        // What is passed on is how much the colours may change, and a negative amount asks them to
        // shrink. It is the spare height if they can shrink that far, or else what fits with the
        // layers in sight. If neither will do, the column scrolls and the whole room is allowed.
        fit_card_to_swatches(spare() >= least ? spare() : in_sight >= least ? in_sight : room);
    }
    if (!layers) return;
    const int in_sight = left_below(layers);
    // A spare height of 84 gives the layers 84 + 76 = 160 beyond their least. When the column has
    // to scroll, 120 in sight gives 120, 300 is held to 190, and a negative amount gives 190 as
    // well.
    const int more = spare() >= 0 ? spare() + rows : in_sight >= 0 ? std::min(in_sight, kFiveRows) : kFiveRows;
    // Passed on as a change, so what the list already has beyond its least is taken off first.
    layers->OnParentResize(0, more - above_least(layers));
}

// No header is cut at the top: the column goes on past it, or back to where it begins.
int ScrollToWholeHeader(palette* p, int offset, int most) {
    int top = 0;
    for (const score_card_object* card : score_cards(p)) {
        if (!card->Visible()) continue;
        const int below = top + score_card_object::kHeaderHeight;
        // If headers were 20 high, with one at 100, offset 110 would become 120 on the way down
        // and 100 on the way up. The end of the range goes on as well: the result then lies past
        // `most`, and when it is applied again and clamped, this test gives the same answer
        // instead of jumping back.
        if (offset > top && offset < below) return offset > p->scroll_offset || offset == most ? below : top;
        top += card->full_height();
    }
    return offset;
}

// With no card named, the flag alone decides for all of them. The cards are changed first and laid
// out once at the end.
void SetAll(palette* p, const score_card_object* open, bool othersOpen) {
    for (score_card_object* card : score_cards(p))
        card == open || othersOpen ? card->open(false) : card->close(false);
    score_card_relayout(p, open);
}

} // namespace

// --- Finding cards

score_card_object* CScoreCardMgr::GetAt(int16_t number) {
    const auto found = cards_by_number.find(number);
    return found == cards_by_number.end() ? nullptr : found->second;
}

// Null takes the number out of the index. The card itself is not destroyed, as it belongs to its
// palette.
void CScoreCardMgr::SetAt(int16_t number, score_card_object* card) {
    card ? void(cards_by_number[number] = card) : void(cards_by_number.erase(number));
}

// One more than the highest number below kFirstFurtherCard, but at least kFirstCustomCard, even
// when no card is registered.
int16_t CScoreCardMgr::GetCount() {
    const auto end = cards_by_number.lower_bound(kFirstFurtherCard);
    return std::max<int16_t>(kFirstCustomCard, end == cards_by_number.begin() ? 0 : std::prev(end)->first + 1);
}

// Gives the cards from top to bottom, hidden ones included, and none for a null palette. The list
// is a copy, so cards may be moved while going through it.
std::vector<score_card_object*> score_cards(const palette* p) {
    std::vector<score_card_object*> cards;
    for (palette_obj* control : p ? p->controls.Items() : std::vector<palette_obj*>())
        if (control->type == ControlType::ScoreCard) cards.push_back(static_cast<score_card_object*>(control));
    return cards;
}

score_card_object* custom_card(const palette* p) {
    const std::vector<score_card_object*> cards = score_cards(p);
    // The first card decides for the whole palette.
    return !cards.empty() && is_custom_card(cards.front()->card_number) ? cards.front() : nullptr;
}

score_card_object* find_score_card(WindowRef window, Point local) {
    for (score_card_object* card : score_cards(find_palette(window)))
        if (card->PtInside(local)) return card;
    return nullptr;
}

bool IsSectionResizable(int card) {
    return card == CardNumber::Layers || card == CardNumber::QuickGuide || card >= kFirstCustomCard;
}

// --- Building

palette* create_empty_score_card_palette(const Rect& bounds, int16_t number) {
    // A number that is too low or already taken is replaced by the first free one, so callers must
    // read the number from the result.
    if (number < PaletteNumber::FirstWithCards || CPaletteMgr::GetAt(number))
        for (number = PaletteNumber::FirstWithCards; CPaletteMgr::GetAt(number);)
            ++number;
    palette* p = CPaletteMgr::SetAt(number, std::make_unique<palette>());
    p->flags = PaletteFlag::ScoreCards | PaletteFlag::ScrollBar;
    // The palette is registered before its window is made, so a failure has to take it out again.
    if (!create_floating_palette(p, bounds)) return DisposePalette(p), nullptr;
    packed_scroll_bar_object part;
    part.proc_name = "Palette Scroll";
    const packed_palette_obj header{
        .type = ControlType::ScrollBar, .flags = ControlFlag::Clickable, .name = part.proc_name};
    // This bar belongs to the palette and to no card, which is how score_card_get_main_scroll_bar
    // finds it.
    p->controls.PushBack(std::make_unique<scroll_bar_object>(header, part))->MoveToPalette(p);
    return p;
}

palette* build_new_score_card_palette(int16_t number, std::span<const saved_score_card> cards) {
    // The width is that of a card, one pixel, and the strip for the scroll bar.
    const Rect bounds = make_rect(0, 0, score_card_object::kHeaderHeight, score_card_object::kWidth + 1 + kCardStrip);
    palette* p =
        CPaletteMgr::GetAt(number) ? CPaletteMgr::GetAt(number) : create_empty_score_card_palette(bounds, number);
    if (!p) return nullptr;
    // A palette that exists already gets the standard width too, but keeps its height.
    size_palette(p, bounds.right, p->height);
    for (const saved_score_card& card : cards)
        add_score_card(p, PaletteNumber::CardContents, card);
    return p;
}

// Adds a card at the end of the palette, by moving it if it exists or by building it from the
// source palette's state with the same number. In both cases the saved open state, visibility and
// height are then applied.
void add_score_card(palette* p, int16_t source, const saved_score_card& saved) {
    // Tested before the cast, which would turn a larger number into that of some other card.
    if (saved.number > INT16_MAX) return;
    const auto number = static_cast<int16_t>(saved.number);
    score_card_object* card = CScoreCardMgr::GetAt(number);
    if (card) {
        // Removing hands over the ownership and appending takes it. A card that is already in this
        // palette goes to the end, so adding cards one after another also sets their order.
        p->controls.PushBack(card->owner->controls.Remove(card));
        card->MoveToPalette(p);
    } else {
        palette* from = CPaletteMgr::GetAt(source);
        palette_state* state = from ? from->find_state(number) : nullptr;
        if (!state) return;
        const Rect header = make_rect(0, 0, score_card_object::kHeaderHeight, score_card_object::kWidth);
        card = static_cast<score_card_object*>(
            p->controls.PushBack(std::make_unique<score_card_object>(p->controls.Count(), 0, p, header, state->title)));
        card->palette_number = source;
        card->card_number = number;
        card->menu_id = saved.menu_id;
        if (saved.menu_id != -1) card->menu = GetPaletteMenuHandle(saved.menu_id);
        move_state_to_score_card(from, state, card);
        // Registered once it has its contents, so the next call for this number takes the branch
        // that moves it.
        CScoreCardMgr::SetAt(number, card);
    }
    saved.open ? card->open(false) : card->close(false);
    saved.shown ? card->Show(false) : card->Hide(false);
    const int tallest = RectHeightOf(Monitors::instance().getMain(false));
    // In the dock nobody could make a card smaller that needs less height since.
    if (IsSectionResizable(number) && (number < kFirstFurtherCard || !is_docked(p)) &&
        saved.height >= card->min_content_height && saved.height <= tallest)
        card->OnParentResize(0, saved.height - card->content_height);
}

// In a state the controls lie below the palette's own part, so its height comes off. In a palette
// 20 high, a control at 30 goes to 10, and a state of 120 gives a content of 100, which is also
// the card's least.
void move_state_to_score_card(palette* from, palette_state* state, score_card_object* card) {
    for (palette_obj* control : state->controls.Items()) {
        control->translate(0, -from->height);
        card->adopt(state->controls.Remove(control));
    }
    // Splicing moves the list's nodes without copying them, so pointers to the groups stay valid.
    card->groups.splice(card->groups.end(), state->groups);
    card->content_height = card->min_content_height = static_cast<int16_t>(state->height - from->height);
}

// The way back from move_state_to_score_card: ownership returns to the state, and the places are
// counted from the palette's own height again.
void move_score_card_to_state(score_card_object* card, palette* to, palette_state* state) {
    for (palette_obj* control : card->controls.Items()) {
        state->controls.PushBack(card->controls.Remove(control));
        // In an open card the controls lie in the window, below the header; in a closed one they
        // are counted from 0. So with a header that ends at 60 and a palette 20 high, 70 in the
        // open card and 10 in the closed one both become 30.
        control->translate(-card->hit_rect.left, to->height - (card->closed ? 0 : card->hit_rect.bottom));
        // The links to the card are replaced by those to the state, so that the state's controls
        // can be shown and hidden along with it.
        control->card = nullptr;
        control->state = state;
        control->state_id = state->id;
        control->MoveToPalette(to);
    }
    state->groups.splice(state->groups.end(), card->groups);
    state->height = static_cast<int16_t>(card->content_height + to->height);
}

// Serves a palette in a window that was made elsewhere. Its own size is read from the port, while
// the states and their controls are shifted and enlarged by the offset.
void set_palette_window_and_translate(palette* p, WindowRef window, Point offset) {
    p->window = window;
    Rect port;
    GetWindowPortBounds(window, &port);
    p->width = port.right, p->height = port.bottom;
    for (palette_state& state : p->states) {
        state.width += offset.h, state.height += offset.v;
        for (palette_obj* control : state.controls.Items()) {
            control->translate(offset.h, offset.v);
            control->MoveToPalette(p);
        }
    }
    Invalidate(p);
}

// The order of the list counts as well: score_card_restore_layout adds the cards again in this
// order.
std::vector<saved_score_card> score_card_save_state(const palette* p) {
    std::vector<saved_score_card> saved;
    for (const score_card_object* card : score_cards(p))
        saved.push_back({card->card_number, !card->closed, card->Visible(), card->menu_id, card->content_height});
    return saved;
}

void score_card_restore_layout(palette* p, std::span<const saved_score_card> cards) {
    p->flags &= ~PaletteFlag::BottomStrip;
    // Noted before anything moves, as adding cards reorders the palette. With A, B, C here and a
    // layout of C, A, the first loop leaves B, C, A and the second puts B at the end: C, A, B.
    const std::vector<saved_score_card> before = score_card_save_state(p);
    for (const saved_score_card& card : cards)
        add_score_card(p, PaletteNumber::CardContents, card);
    // Those that the layout does not know follow the others.
    for (const saved_score_card& card : before)
        if (std::ranges::find(cards, card.number, &saved_score_card::number) == cards.end())
            add_score_card(p, PaletteNumber::CardContents, card);
}

// --- Layout

CardMetrics score_card_list_metrics(const palette* p) {
    CardMetrics metrics{.scroll = p->scroll_offset, .visible = RectHeightOf(ContentOf(p))};
    for (const score_card_object* card : score_cards(p))
        if (card->Visible()) metrics.total += card->full_height();
    if (metrics.total > 0 && (p->flags & PaletteFlag::BottomStrip)) --metrics.total;
    return metrics;
}

// The room above, the room below to the next palette, and the room below to the screen's edge.
// From 100 to 400 on a screen that ends at 900, with a neighbour at 600, there are 200 and 500
// below. These two are negative when the window hangs over the edge.
GrowthRoom score_card_get_max_grow(const palette* p) {
    const Rect own = StructureOf(p), screen = Monitors::instance().findBestMonitor(own);
    // A docked palette starts from its own top, so it gets no room upwards.
    int upper = is_docked(p) ? own.top : screen.top + palette_margins().top, lower = screen.bottom;
    for (const palette* other : all_palettes()) {
        const Rect r = StructureOf(other);
        // Just those that share a left or right edge with this one stand in its column and limit
        // it.
        if (other == p || !is_palette_visible(other) || (r.left != own.left && r.right != own.right)) continue;
        if (is_docked(p) && !is_docked(other)) continue; // that one floats over the column
        if (r.bottom <= own.top) upper = std::max<int>(upper, r.bottom);
        if (r.top >= own.bottom) lower = std::min<int>(lower, r.top);
    }
    return {std::max(0, own.top - upper), lower - own.bottom, screen.bottom - own.bottom};
}

// Fits the palette to the cards that show. It returns false, with nothing done, if there are no
// cards, and hides the window if none of them shows.
bool score_card_synch(palette* p, bool resize, bool show) {
    std::vector<score_card_object*> shown = score_cards(p);
    if (shown.empty()) return false;
    std::erase_if(shown, [](const score_card_object* card) { return !card->Visible(); });
    if (shown.empty()) return ShowHidePaletteWindow(p, false), columns_close_up(), true;
    // A single visible card sets the size of the whole window; with several the user's height is
    // kept.
    const score_card_object* only = shown.size() == 1 ? shown.front() : nullptr;
    const bool grows = !is_docked(p) && (!only || (!only->closed && IsSectionResizable(only->card_number)));
    p->flags = grows ? p->flags | PaletteFlag::GrowBox : p->flags & ~PaletteFlag::GrowBox;
    // A single card isn't scrolled when it takes over the window, so an offset left from several
    // cards has to go.
    if (only) p->scroll_offset = 0;
    if (show) ShowHidePaletteWindow(p, true);
    if (resize) {
        const Rect content = ContentOf(p);
        const int width = std::max(score_card_object::kWidth, RectWidthOf(only ? only->hit_rect : content));
        // The window changes by the difference in its content, which keeps the strip beside it. A
        // window 300 wide with a content of 280 becomes 270 for a width of 250.
        size_palette(p, p->width + width - RectWidthOf(content),
                     p->height + (only ? only->full_height() - RectHeightOf(content) : 0));
    }
    Stack(p);
    return true;
}

// Fits the height to the cards and then scrolls the given one into sight. `unlimited` ignores the
// neighbours below; without a card, the window is just resized.
void score_card_auto_resize(palette* p, const score_card_object* card, bool unlimited) {
    constexpr int kLowest = 15;
    CardMetrics metrics = score_card_list_metrics(p);
    GrowthRoom room = score_card_get_max_grow(p);
    // With a total of 500 and 300 visible the need is 200, but room for 120 allows a change of
    // 120.
    const int need = metrics.total - metrics.visible;
    // It also gives up what hangs over the screen's edge.
    int change = std::max(kLowest - metrics.visible, unlimited ? need : std::min(need, room.down)), up = 0;
    // A card taller than that may lie over the neighbours below, down to the screen's edge, and
    // after that the window goes up. Continuing with a card of 450, 30 are missing; if the screen
    // has 130 below, 10 more go down and up to 20 go up.
    if (int extra = card && need > 0 ? card->full_height() - metrics.visible - change : 0; extra > 0) {
        const int past = std::clamp(room.screen_down - change, 0, extra);
        change += past;
        up = std::min(extra - past, room.up);
    }
    if (change || up) {
        // Once the upward room is no longer needed, the window returns. Going up 30 from 200 puts
        // it at 170 and stores -30, and subtracting that later gives 200 again.
        const bool back = !up && (p->flags & PaletteFlag::MovedUp);
        const Rect bounds = palette_bounds(p);
        size_palette(p, p->width, p->height + change + up);
        MoveWindow(p->window, bounds.left, static_cast<int16_t>(bounds.top - (back ? p->upward_shift : up)), false);
        p->flags = up ? p->flags | PaletteFlag::MovedUp : p->flags & ~PaletteFlag::MovedUp;
        p->upward_shift = static_cast<int16_t>(-up);
        keep_small_in_front(p);
        // The visible height has changed with the window, and the scrolling below depends on it.
        metrics = score_card_list_metrics(p);
    }
    if (!card || !card->Visible()) return;
    // Scrolls just far enough to show the card's bottom, but not past its top. A card from 250 to
    // 400 with 300 visible gives 100; one that begins at -40 gives -40, which scrolls back.
    int hidden = std::min<int>(card->draw_rect.top, std::max(0, card->draw_rect.bottom - metrics.visible));
    if (hidden > 0) { // on to the next header, which then stands at the top
        const std::vector<score_card_object*> cards = score_cards(p);
        // The search finds a card at the latest at the given one, which is visible and has its top
        // no higher than this.
        hidden = (*std::ranges::find_if(cards, [hidden](const score_card_object* other) {
                     return other->Visible() && other->draw_rect.top >= hidden;
                 }))->draw_rect.top;
        // Going on to a whole header can leave a gap at the foot. At scroll 100, 150 further with
        // at most 200 to scroll leaves 50, which the window gives up unless it is docked.
        const int empty = metrics.scroll + hidden - (metrics.total - metrics.visible); // below the last card
        if (empty > 0 && !is_docked(p)) size_palette(p, p->width, p->height - empty);
    }
    score_card_new_scroll_offset(p, metrics.scroll + hidden);
}

void score_card_relayout(palette* p, const score_card_object* card) {
    if (!p) return;
    // Taken before the steps change the size, so that the palettes around can be told what the
    // column used to cover.
    const Rect before = palette_bounds(p);
    ShareHeight(p);
    score_card_synch(p, true, false);
    score_card_auto_resize(p, card, false);
    // After the last change of size and before the scroll bar, which is placed by the final
    // content.
    own_palettes_make_room(p, before);
    score_card_redo_scroll_bar(p);
}

void score_card_open_all(palette* p) { SetAll(p, nullptr, true); }
void score_card_close_all(palette* p) { SetAll(p, nullptr, false); }
void score_card_focus(palette* p, score_card_object* card) { SetAll(p, card, false); }

// --- Scrolling

scroll_bar_object* score_card_get_main_scroll_bar(const palette* p) {
    for (palette_obj* control : p->controls.Items())
        if (control->type == ControlType::ScrollBar) return static_cast<scroll_bar_object*>(control);
    return nullptr;
}

// Puts the bar in the strip to the right of the content, ending above the grow box if there is
// one.
void score_card_redo_scroll_bar(palette* p) {
    scroll_bar_object* bar = p->flags & PaletteFlag::ScrollBar ? score_card_get_main_scroll_bar(p) : nullptr;
    if (!bar) return;
    const Rect content = ContentOf(p);
    const int foot = p->flags & PaletteFlag::GrowBox ? kGrowBoxHeight : 0;
    bar->draw_rect = bar->hit_rect = make_rect(0, content.right + 1, content.bottom - foot, p->width);
    bar->place_control();
    // The same offset is applied again, because after a change of height it may lie beyond the
    // end.
    score_card_new_scroll_offset(p, p->scroll_offset);
    bar->Update(false);
}

void score_card_new_scroll_offset(palette* p, int offset) {
    const CardMetrics metrics = score_card_list_metrics(p);
    const int most = std::max(0, metrics.total - metrics.visible);
    // With a total of 500 and 300 visible, 260 is held to 200 before it is moved to a whole
    // header.
    offset = ScrollToWholeHeader(p, std::clamp(offset, 0, most), most);
    if (offset == p->scroll_offset) return;
    // Typing ends before the cards move away under the field. An offset that stays the same has
    // returned by now and doesn't disturb it.
    deactivate_obj_with_focus();
    p->scroll_offset = static_cast<int16_t>(offset);
    Stack(p);
}

bool score_cards_scroll(const palette* p) {
    const CardMetrics metrics = score_card_list_metrics(p);
    return metrics.total > metrics.visible;
}

void score_card_hand(palette* p, const EventRecord& event) {
    if (!score_cards_scroll(p)) return;
    // Keeps the grabbed spot under the pointer: pressed at 80 with an offset of 100 the start is
    // 180, and when the pointer is at 50 the offset becomes 130.
    const int start = p->scroll_offset + event.where.v;
    Tessary::Umbrane::CCursor::set_cursor(kHandCursor);
    follow_pointer(p->window, [&](Point where) {
        score_card_new_scroll_offset(p, start - where.v);
        // Drawn at once, so that the column follows while the button is still held.
        draw_palette(p, nullptr, 0);
    });
    set_arrow_cursor();
}

// --- Showing

bool is_score_card_shown(int16_t number) {
    const score_card_object* card = CScoreCardMgr::GetAt(number);
    return card && card->Visible() && is_palette_visible(card->owner);
}

// The first test also makes sure that the card exists before it is asked whether it is closed.
bool is_score_card_open(int16_t number) { return is_score_card_shown(number) && !CScoreCardMgr::GetAt(number)->closed; }

// The card is made visible before the layout, because score_card_synch hides a palette in which no
// card shows. The window is placed and shown next, and laying out comes after that.
void ShowHideScoreCard(score_card_object* card, bool show, bool open) {
    if (!card) return;
    palette* p = card->owner;
    if (!show) return card->Hide(true);
    card->Show(false);
    if (open) card->open(false);
    // A hidden palette first gets its place: a docked one comes back through the palette mode,
    // another one takes a free column.
    if (!is_palette_visible(p)) is_docked(p) ? PaletteModeTabHandler::instance().show(p) : take_free_column(p, false);
    ShowHidePaletteWindow(p, true);
    palette_to_front(p->window);
    score_card_relayout(p, card);
    score_card_palette_update_menu(p);
}

void ToggleScoreCard(int16_t number) {
    // Hides a card just when it is open and in sight. One that is closed, or whose palette is
    // hidden, is shown and opened instead.
    ShowHideScoreCard(CScoreCardMgr::GetAt(number), !is_score_card_open(number), true);
}

bool is_card_of_command_open(int16_t command) {
    return std::ranges::any_of(
        arMenuCmdMap, [&](const auto& entry) { return entry.first == command && is_score_card_open(entry.second); });
}

void reset_show_hide_score_card(int16_t command, unsigned char* text) {
    constexpr int16_t kShowAndHide = 402;
    // The strings come in pairs counted from 1, the first for a card that isn't open. Command 124
    // takes 1 or 2, and command 126 takes 5 or 6.
    GetIndString(text, kShowAndHide,
                 static_cast<int16_t>(2 * (command - kFirstMenuCommand) + 1 + is_card_of_command_open(command)));
}

// Marks the card's menu commands, and for a custom card also its item in the menu of palettes,
// once that menu exists.
void score_card_update_menu(int16_t number) {
    for (const auto& [command, card] : arMenuCmdMap)
        if (card == number) update_menu_category(command, is_score_card_open(number));
    if (!is_custom_card(number) || !interface_palettes_menu) return;
    // The item's place is the number of registered custom cards before this one. If the cards
    // present are the first, second and fifth possible ones, the last has 2 before it, so gaps in
    // the numbers leave none in the menu.
    const auto before =
        std::distance(cards_by_number.lower_bound(kFirstCustomCard), cards_by_number.lower_bound(number));
    CheckMenuItem(interface_palettes_menu, static_cast<int16_t>(first_cust_pal_menu_id + before),
                  is_score_card_open(number));
}

void score_card_palette_update_menu(const palette* p) {
    for (const score_card_object* card : score_cards(p))
        score_card_update_menu(card->card_number);
}

void score_card_update_all_menus() { std::ranges::for_each(all_palettes(), score_card_palette_update_menu); }
