/*
 * Runs a card that folds open and shut in a palette, and lays out, shows, draws and passes clicks
 * to the controls it holds. Whether they show depends on both state_id, for the card itself, and
 * closed, for its content; show_controls carries the two over to them. The other rects are derived
 * from hit_rect by fit_rects, which has to follow any change of closed or content_height. Opening
 * and closing also shift the later cards of the palette, so open, close and the header's triangle
 * all go through set_closed.
 */
#include "Source/Palettes/Controls/ScoreCards.h"

#include "Platform/Basics/Text.h"
#include "Source/Dialogs/Cursors.h"
#include "Source/Palettes/PaletteDrawing.h"
#include "Source/Palettes/PaletteMode.h"
#include "Source/Palettes/PaletteWindows.h"
#include "Source/Palettes/ScoreCardPalettes.h"
#include "Source/Palettes/SmallPictures.h"
#include "Source/Program/Commands/FunctionKeys.h"
#include "Source/Shell/Commands/CustomCommands.h"
#include "Source/Shell/EventLoop.h"
#include "Source/Shell/MenuBar.h"

namespace {

// A press in this part of the header, left of the title, folds or unfolds the card.
constexpr int kTriangleZone = 20;
constexpr int kGap = 4; // of ground at the foot of an open card
// A control with this state_id is passed over by show_controls and stays hidden while the card
// opens and closes.
constexpr int16_t kAlwaysHidden = -1;

// Clicks and the pointer's shape both use this edge, so that the pointer tells truly what a press
// will do.
int TitleEnd(const score_card_object& card) {
    return card.hit_rect.left + kTriangleZone + MeasureQDText(PStr(card.name), kTitleFont).h;
}

} // namespace

score_card_object::score_card_object(int16_t itsId, uint32_t itsFlags, palette* p, const Rect& header,
                                     std::string_view title)
    : palette_obj(itsId, ControlType::ScoreCard, itsFlags, p, nullptr, header, title) {
    using namespace ControlFlag;
    // Whatever flags are passed, the card follows its parent's right edge but not its bottom, as
    // its height comes from its content.
    flags = (flags & ~BottomFollows) | TopPinned | RightFollows | LeftPinned | Clickable;
}

palette_obj* score_card_object::adopt(std::unique_ptr<palette_obj> control) {
    control->state = nullptr;
    control->card = this;
    // The place arrives relative to the header. An open card turns it into a place in the palette
    // at once; a closed one adds only the left edge. With the header's lower edge at 117, a
    // control at 10 goes to 127 or stays at 10.
    control->translate(hit_rect.left, closed ? 0 : hit_rect.bottom);
    control->MoveToPalette(owner);
    palette_obj* added = controls.PushBack(std::move(control));
    show_controls();
    return added;
}

// --- Opening and showing

void score_card_object::show_controls() {
    const bool shown = Visible() && !closed;
    for (palette_obj* control : controls.Items()) {
        if (control->state_id == kAlwaysHidden) continue;
        // The focus goes before its control is hidden, or typing would still reach a control that
        // no one sees.
        if (!shown && control == get_obj_with_focus()) deactivate_obj_with_focus();
        control->state_id = !shown;
        control->ShowHide(shown);
    }
}

void score_card_object::fit_rects() {
    draw_rect = make_rect(hit_rect.top, hit_rect.left, hit_rect.top + full_height(), hit_rect.right);
    readout_rect = closed ? Rect{} : make_rect(hit_rect.bottom, hit_rect.left, draw_rect.bottom, hit_rect.right);
}

void score_card_object::set_closed(bool close, bool relayout) {
    // The shifts below are relative, so running them for a state that already holds would move
    // everything twice.
    if (std::exchange(closed, close) == close) return;
    const int way = close ? -1 : 1;
    // The flag is raised after the test, so the card itself stays and only those after it move, by
    // the height that appears or goes. A hidden card takes no room and moves none.
    for (bool later = false; score_card_object * other : score_cards(owner)) {
        if (later && Visible()) other->translate(0, way * content_height);
        later |= other == this;
    }
    fit_rects();
    // Switches the controls between places relative to the header and places in the palette. This
    // comes before show_controls, so that they are never shown at their relative places.
    for (palette_obj* control : controls.Items())
        control->translate(0, way * hit_rect.bottom);
    show_controls();
    if (relayout) score_card_relayout(owner, close ? nullptr : this);
    score_card_update_menu(card_number);
    BinPosition::instance().update();
}

void score_card_object::open(bool relayout) { set_closed(false, relayout); }
void score_card_object::close(bool relayout) { set_closed(true, relayout); }

void score_card_object::set_hidden(bool hidden, bool relayout) {
    // Visible is the opposite of hidden, so the two differ just when the card is already as asked.
    if (Visible() != hidden) return;
    state_id = hidden;
    show_controls();
    if (relayout) score_card_relayout(owner, hidden ? nullptr : this);
    score_card_update_menu(card_number);
}

void score_card_object::OnPaletteVisibilityChange(bool visible) {
    if (!Visible() || closed) return;
    for (palette_obj* control : controls.Items())
        control->OnPaletteVisibilityChange(visible);
}

// --- Places

void score_card_object::translatedeep(int dh, int dv) {
    fit_rects();
    // A closed card's controls follow sideways only. Their height is measured from the header, and
    // set_closed adds its lower edge on opening.
    for (palette_obj* control : controls.Items())
        control->translate(dh, closed ? 0 : dv);
}

void score_card_object::OnParentResize(int dh, int dv) {
    hit_rect.right += dh;
    content_height += dv;
    fit_rects();
    for (palette_obj* control : controls.Items())
        control->OnParentResize(dh, dv);
    // Comes last, because the rows wrap at the card's new right edge.
    if (flags & ControlFlag::CustomLayout) LayoutCustomControls();
}

void score_card_object::MoveToPalette(palette* p) {
    if (std::exchange(owner, p) == p) return;
    for (palette_obj* control : controls.Items())
        control->MoveToPalette(p);
}

void score_card_object::LayoutCustomControls() {
    const int left = hit_rect.left + kGridMargin, top = (closed ? 0 : hit_rect.bottom) + kGridMargin;
    int x = left, y = top;
    for (palette_obj* control : controls.Items()) {
        const Rect& r = control->hit_rect;
        // Rounds the width up to whole cells: 44 takes one cell of 44, 50 takes two, or 88.
        const int room = (RectWidthOf(r) + kGridCell - 1) / kGridCell * kGridCell;
        // A command of a custom palette names its own column and row. Other controls follow the
        // one before, placed or not, and wrap at the margin. A card 200 wide from 0 has its limit
        // at 190, so four single cells end at 186 and a fifth starts a new row.
        if (const auto* placed = dynamic_cast<Tessary::Umbrane::Commands::CCustomPalCommand*>(control->command.get()))
            x = left + kGridCell * placed->column, y = top + kGridCell * placed->row;
        else if (x + room > hit_rect.right - kGridMargin)
            x = left, y += kGridCell;
        // Centres the control in its cells, so one 30 wide in 44 is set in by 7. One taller than a
        // cell starts at the cell's top. The shift is a difference, so laying out again moves
        // nothing that is in place.
        control->translate(x + (room - RectWidthOf(r)) / 2 - r.left,
                           y + std::max(0, (kGridCell - RectHeightOf(r)) / 2) - r.top);
        x += room;
    }
}

Rect score_card_object::menu_button() const {
    return menu ? make_rect(hit_rect.top, hit_rect.right - 24, hit_rect.bottom - 1, hit_rect.right) : Rect{};
}

// These are the conditions under which hit_header calls score_card_focus instead of closing the
// card; they must change together.
bool score_card_object::OpensAlone(Point where) const {
    return closed && where.h >= hit_rect.left + kTriangleZone && where.h < TitleEnd(*this);
}

palette_obj* score_card_object::FindObject(Point where) {
    if (!PtInside(where)) return nullptr;
    if (PtInRect(where, &hit_rect)) return this;
    // Searched from last to first, the reverse of drawing, so that of two overlapping controls the
    // one drawn on top is found.
    for (palette_obj* control : controls.Backwards())
        if (palette_obj* found = control->state_id == 0 ? control->FindObject(where) : nullptr) return found;
    return nullptr;
}

// --- Drawing

bool score_card_object::draw(Handle pic, const Rect& area, int16_t pass) {
    if (!Visible() || !rects_overlap(draw_rect, area)) return false;
    bool drawn = pass == DrawPass::Window;
    for (palette_obj* control : controls.Items()) {
        if (control->state_id != 0 || !rects_overlap(control->draw_rect, area)) continue;
        const CRegionClipper clip(control->draw_rect, nullptr);
        drawn |= control->draw(pic, area, pass);
    }
    if (pass != DrawPass::Window) return drawn;
    const Look::Palette& colours = Look::colours();
    const Rect& r = draw_rect;
    Look::cardHeader(hit_rect, UTF8FromMacRoman(name), !closed);
    if (header_pressed || title_highlight) Look::outline(hit_rect, 3, 1, colours.accent);
    if (menu) {
        draw_icon_ground(menu_button(), {.hover = get_obj_with_over() == this});
        draw_icon("menu", menu_button());
    }
    // An open card ending at 100 has its line from 95 to 96 and ground below it. A closed one has
    // the line at 99 and the second fill is empty.
    const int foot = r.bottom - (closed ? 0 : kGap);
    Look::fill(make_rect(foot - 1, r.left, foot, r.right), colours.line);
    Look::fill(make_rect(foot, r.left, r.bottom, r.right), colours.ground);
    return true;
}

// --- The pointer

bool score_card_object::hit(const EventRecord& event) {
    if (!Visible()) return false;
    // An open dialog keeps the layer and the channel that it works on, and no script plays meanwhile.
    constexpr int16_t kAtRest[] = {CardNumber::Layers, CardNumber::Channels, CardNumber::Scripts};
    if (in_moveable_modal && !tearing_off_menu && std::ranges::count(kAtRest, card_number)) return true;
    for (palette_obj* control : controls.Backwards()) {
        if (control->state_id != 0 || !control->takes_click(event.where)) continue;
        if (control->hit(event)) return true;
    }
    // Reached only when no control took the press, so a press within the focused control leaves
    // its focus to that control.
    deactivate_obj_with_focus();
    return PtInRect(event.where, &hit_rect) && hit_header(event);
}

bool score_card_object::hit_header(const EventRecord& event) {
    if (const Rect button = menu_button(); PtInRect(event.where, &button)) {
        const Rect place = global_rect(window(), button);
        if (const int32_t choice = PopUpMenuSelect(menu, place.bottom, place.left, 0))
            do_menu(choice, static_cast<int16_t>(event.modifiers), this);
        return true;
    }
    // Refused rather than swallowed, so that the caller can still use a press on the empty part of
    // the header.
    if (event.where.h >= TitleEnd(*this)) return false;
    if (event.where.h >= hit_rect.left + kTriangleZone) {
        closed ? score_card_focus(owner, this) : close(true);
        return true;
    }
    const bool released = track_press(window(), hit_rect, [this](bool inside) {
        header_pressed = inside;
        Update(true);
    });
    // Letting go outside the header changes nothing, but the press counts as handled.
    if (!released) return true;
    // With shift, this card's state decides for the whole palette: pressing a closed one opens
    // all.
    if (event.modifiers & shiftKey)
        closed ? score_card_open_all(owner) : score_card_close_all(owner);
    else
        set_closed(!closed, true);
    return true;
}

int16_t score_card_object::GetCursor(const EventRecord& event) {
    if (!PtInRect(event.where, &hit_rect)) return kArrowCursor;
    const bool free = event.where.h >= TitleEnd(*this) && event.where.h < hit_rect.right - 30;
    return !free ? kFingerCursor : score_cards_scroll(owner) ? kHandCursor : kArrowCursor;
}

bool score_card_object::HandlesOptionKey(const EventRecord& event) {
    // The first control that takes a click there decides, even if its answer is no.
    for (palette_obj* control : controls.Backwards())
        if (control->state_id == 0 && control->takes_click(event.where)) return control->HandlesOptionKey(event);
    return false;
}
