/*
 * Draws the creator's small controls and handles their clicks, and shows the brush's cards inside
 * the creator's window. Sliders wrap a palette slider that writes straight to the value it is
 * given, and report only real changes. The cards aren't copied: BLSwitchingPalette borrows the
 * palette of their contents with lend, moves it into this window and must give it back with
 * takeBack. BLVerticalTab lists the cards, tells the switching palette which to show and keeps the
 * order the user drags them into.
 */
#include "Source/VuvudAzo/BLView/BLControls.h"

#include "Platform/Basics/Text.h"
#include "Platform/Events/CarbonEvents.h"
#include "Platform/Events/ClickMemory.h"
#include "Platform/Look/Look.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Core/Utilities.h"
#include "Source/Dialogs/Cursors.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/DocumentView/Redraw.h"
#include "Source/DocumentView/Zoom.h"
#include "Source/Palettes/PaletteDrawing.h"
#include "Source/Palettes/PaletteLayout.h"
#include "Source/Palettes/PaletteWindows.h"
#include "Source/Palettes/ScoreCardPalettes.h"
#include "Source/VuvudAzo/BLSettings.h"
#include "Source/brushcontrols/SizeOpacityGrain.h"

#include <cmath>

std::string creator_text(int16_t index) { return UTF8FromMacRoman(IndexedString(kCreatorTexts, index)); }

// The base starts with an empty rectangle, which is then set to the bounds of the window's port.
BLWindow::BLWindow(WindowRef window) : BLView({}), window_(window) { GetWindowPortBounds(window, &rect); }
void BLWindow::updateSelf() { Look::fill(rect, Look::colours().panel); }

void BLBevelButton::updateSelf() {
    Look::pushButton(rect, title_, {.pressed = pressed_}, false, Look::panelFont());
    if (!icon_.empty()) draw_icon(icon_, rect);
}

bool BLBevelButton::mouseDownSelf(const EventRecord&) {
    if (trackPress(pressed_)) broadcastValueMessage();
    return true;
}

void BLSeparator::updateSelf() { Look::fill(rect, Look::colours().line); }

void BLStaticText::setText(const std::string& utf8) {
    // The exchange stores the new text and hands back the old, so setting the same text again
    // causes no repaint.
    if (std::exchange(text_, utf8) != utf8) invalidate();
}

void BLStaticText::updateSelf() { Look::text(rect, text_, Look::dialogFont(), Look::colours().quiet); }

// --- Tabs

static constexpr int kTabHeight = 22;

Rect BLTabControl::getInternalRect() const {
    return make_rect(rect.top + kTabHeight + 6, rect.left, rect.bottom, rect.right);
}

// Shares the width equally in whole pixels: three tabs in 200 get 66 each, and 2 pixels are left
// at the right. The callers here loop over titles_, so the divisor isn't 0.
Rect BLTabControl::tabRect(int index) const {
    const int width = RectWidthOf(rect) / static_cast<int>(titles_.size());
    return make_rect(rect.top, rect.left + index * width, rect.top + kTabHeight, rect.left + (index + 1) * width);
}

// Tabs and subviews match by index. The current tab, and an index without a subview, are ignored,
// so one page is hidden for each that is shown.
void BLTabControl::setCurrentTab(int index) {
    if (index == current_ || index < 0 || index >= std::ssize(subviews)) return;
    subviews[std::exchange(current_, index)]->show(false);
    subviews[index]->show(true);
    invalidate();
}

void BLTabControl::updateSelf() {
    for (int i = 0; i < std::ssize(titles_); ++i)
        Look::tab(tabRect(i), titles_[i], {.on = i == current_}, Look::panelFont());
}

bool BLTabControl::mouseDownSelf(const EventRecord& event) {
    for (int i = 0; i < std::ssize(titles_); ++i)
        if (const Rect tab = tabRect(i); PtInRect(event.where, &tab)) setCurrentTab(i);
    return true;
}

// --- Sliders

static constexpr int kLabelWidth = 56, kSliderHeight = 14;

// Centres the track and lowers it by 2: in an area 26 high it starts at (26 - 14) / 2 + 2 = 8. The
// sides are left for the label and the number.
Rect BLSlider::track() const {
    constexpr int kLower = 2; // its middle is that much above that of its area
    const int top = rect.top + (RectHeightOf(rect) - kSliderHeight) / 2 + kLower;
    return make_rect(top, rect.left + kLabelWidth, top + kSliderHeight, rect.right - kSliderNumberRoom);
}

// The record is made without its value, or it would draw itself now.
void BLSlider::create() {
    const Rect area = track();
    slider_.reset(make_slider(&area, setup_.minimum, setup_.maximum, nullptr, getWindow(), setup_.changed,
                              creator_text(setup_.label).c_str(), setup_.report, nullptr, true));
    if (slider_) slider_->value = setup_.value;
}

// The slider's record holds its own place in the window, so it is made anew once rect has moved.
void BLSlider::moveSelf(int dh, int dv) {
    BLView::moveSelf(dh, dv);
    create();
}

void BLSlider::updateSelf() {
    draw_slider(slider_.get());
    for (int i = 0; slider_ && i < setup_.ticks; ++i) {
        // Spreads the ticks over the whole travel, the last at its end: with 10 ticks, number 9
        // stands at 9 * travel / 9. A setup needs no ticks or at least two, as one would divide by
        // 0.
        const int h = slider_->track.left + i * slider_->travel() / (setup_.ticks - 1);
        Look::fill(make_rect(rect.top + 1, h, rect.top + 5, h + 1), Look::colours().quiet);
    }
}

bool BLSlider::mouseDownSelf(const EventRecord& event) {
    if (!slider_ || !pt_in_slider(event.where, slider_.get())) return true;
    // Tracking writes through the same pointer, so the old value is kept to tell whether the drag
    // changed anything.
    const Fixed before = *setup_.value;
    track_slider(slider_.get(), &event.where);
    if (*setup_.value != before) valueChanged();
    invalidate();
    return true;
}

// The value is a base 10 logarithm in 16.16: -39321 is -0.6, which gives 25 percent, and 59179 is
// about 0.903, which gives 800.
static void report_zoom(Fixed value, unsigned char* text, bool percent_sign) {
    const double percent = std::pow(10.0, value / double{kFixedOne}) * 100;
    percent_to_pstring_trimmed(static_cast<int16_t>(std::lround(percent)), text, percent_sign);
}

// Called as the zoom slider changes. The slider has already written the logarithm into the canvas,
// so the window only has to catch up with it.
static void follow_zoom() {
    UmbrEditArea* area = UmbrEditArea::GetCurrent();
    if (!area) return;
    zoom_window(ZoomOfLog(area->GetCanvas()->log_zoom), area, nullptr);
    update_canvas(*area);
}

static constexpr int16_t kZoomLabel = 40, kSizeLabel = 41;
static constexpr Fixed kQuarterSize = -39321, kEightTimes = 59179, kLargestRadiusLog = 433848;

// The slider keeps a pointer into the canvas, which must outlive it.
BLScaleSlider::BLScaleSlider(const Rect& place, UmbrEditArea& area)
    : BLSlider(place, {kZoomLabel, kQuarterSize, kEightTimes, &area.GetCanvas()->log_zoom, report_zoom, follow_zoom}) {}

// The value is the natural logarithm of the radius, doubled here for the diameter: 0 reads as 2,
// and the largest, 433848 or about 6.62, as 1500.
static void report_diameter(Fixed value, unsigned char* text, bool percent_sign) {
    f41_report_proc(static_cast<Fixed>(2 * std::exp(value / double{kFixedOne}) * kFixedOne), text, percent_sign);
}

BLBrushSizeSlider::BLBrushSizeSlider(const Rect& place)
    : BLSlider(place, {kSizeLabel, 0, kLargestRadiusLog, &pdw_max_radius_log, report_diameter}) {}

// Goes through the steps of a brush size drag, with its release, before listeners are told, so
// that they find the new size in force.
void BLBrushSizeSlider::valueChanged() {
    show_brush_size();
    brush_size_dragged();
    brush_size_released();
    BLSlider::valueChanged();
}

// --- The brush's cards

namespace {

// Of the palette from which the cards were made: General, Size and the further ones of brushes.
std::vector<palette_state*> brush_panels() {
    constexpr int16_t kFirstFurther = 1201, kLastFurther = 1216;
    palette* contents = CPaletteMgr::GetAt(PaletteNumber::CardContents);
    std::vector<palette_state*> states;
    // Numbers without both a state and a score card are left out, so callers can use
    // find_score_card on the results without a test.
    const auto add = [&](int16_t number) {
        if (contents && contents->find_state(number) && find_score_card(number))
            states.push_back(contents->find_state(number));
    };
    add(CardNumber::General);
    add(CardNumber::Size);
    for (int16_t number = kFirstFurther; number <= kLastFurther; ++number)
        add(number);
    return states;
}

// None of its controls matters to the current brush.
bool is_disabled(const palette_state& state) {
    const auto works = [](const palette_obj* control) {
        return control->flags & ControlFlag::Clickable && control->IsEnabled();
    };
    return std::ranges::none_of(state.controls.Items(), works) &&
           std::ranges::none_of(find_score_card(state.id)->controls.Items(), works);
}

} // namespace

// Does nothing when the palette is already lent or doesn't exist. The controls move from the cards
// into the palette first, so that they are carried along when it is shifted into this window. Its
// window and size are noted before that, for takeBack.
void BLSwitchingPalette::lend() {
    if (lent_ || !(lent_ = CPaletteMgr::GetAt(PaletteNumber::CardContents))) return;
    for (palette_state* state : brush_panels())
        move_score_card_to_state(find_score_card(state->id), lent_, state);
    own_window_ = lent_->window;
    own_size_ = {lent_->height, lent_->width};
    // Takes the palette's height off, so that what lay at that height lands at rect.top: with a
    // height of 24 and a top of 60, the shift is 36.
    offset_ = {static_cast<int16_t>(rect.top - lent_->height), rect.left};
    set_palette_window_and_translate(lent_, lent_to_ = getWindow(), offset_);
    showPanel(panel_);
}

// Undoes lend: ends any editing, shifts the palette back by the opposite offset, restores its
// window and size, and returns the controls to their cards. lent_ is cleared last, as the steps
// before it need it.
void BLSwitchingPalette::takeBack() {
    if (!lent_) return;
    deactivate_obj_with_focus();
    set_palette_window_and_translate(lent_, lent_to_,
                                     {static_cast<int16_t>(-offset_.v), static_cast<int16_t>(-offset_.h)});
    lent_->window = own_window_;
    lent_->height = own_size_.v, lent_->width = own_size_.h;
    lent_->state = nullptr, lent_->state_id = 0;
    for (palette_state* state : brush_panels())
        move_state_to_score_card(lent_, state, find_score_card(state->id));
    lent_ = nullptr;
    invalidate();
}

// The number is remembered even while nothing is lent, and lend then shows it. A number the
// palette doesn't have leaves no state, so the controls of all the cards are hidden.
void BLSwitchingPalette::showPanel(int16_t number) {
    panel_ = number;
    invalidate();
    if (!lent_) return;
    deactivate_obj_with_focus();
    lent_->state = lent_->find_state(number);
    lent_->state_id = lent_->state ? number : int16_t{0};
    for (palette_state* state : brush_panels())
        for (palette_obj* control : state->controls.Items())
            control->ShowHide(state == lent_->state);
}

void BLSwitchingPalette::updateSelf() { draw_palette(lent_, &rect, 0); }

bool BLSwitchingPalette::mouseDownSelf(const EventRecord& event) {
    if (!lent_ || !lent_->state) return true;
    // Asks the controls from last to first and stops at the first that takes the click. If none
    // does, the click ends editing in the control that had the focus.
    const auto takes = [&](palette_obj* control) { return control->takes_click(event.where) && control->hit(event); };
    if (std::ranges::any_of(lent_->state->controls.Backwards(), takes))
        broadcastMessage(BLMessage::BrushChanged);
    else
        deactivate_obj_with_focus();
    return true;
}

void BLSwitchingPalette::ShowToolTip(Point where) {
    if (lent_) set_global_tool_tip(show_tool_tip(lent_, where));
}

BLVerticalTab::BLVerticalTab(const Rect& place, BLSwitchingPalette& shown)
    : BLView(place), shown_(shown), states_(brush_panels()) {
    if (!states_.empty()) shown.showPanel(states_[0]->id);
}

// As in other lists where the window is high enough for all of them.
int BLVerticalTab::rowHeight() const {
    constexpr int kSmallest = 18;
    const int rows = std::max(1, static_cast<int>(states_.size()));
    return std::clamp(RectHeightOf(rect) / rows, kSmallest, Look::kListRowHeight);
}

int BLVerticalTab::rowAt(Point where) const {
    const int row = (where.v - rect.top) / rowHeight();
    // The test against the top is needed because division rounds towards 0: a point 5 pixels above
    // the list would otherwise count as row 0.
    return where.v >= rect.top && row < std::ssize(states_) ? row : -1;
}

void BLVerticalTab::updateSelf() {
    const Look::Palette& colours = Look::colours();
    Look::fill(rect, colours.field);
    for (int top = rect.top; const palette_state* state : states_) {
        const Rect row = make_rect(top, rect.left, top + rowHeight(), rect.right);
        if (state->id == shown_.panel()) Look::listRow(row, true, true);
        Look::text(inset_rect(row, 8, 0), UTF8FromMacRoman(state->title), Look::panelFont(),
                   is_disabled(*state) ? Look::mix(colours.quiet, colours.field, 96) : colours.text);
        top = row.bottom;
    }
}

// Shows the card at once, then follows the mouse until the button is up or tracking fails. A drag
// starts once the mouse is more than kSlop away and lasts until release.
bool BLVerticalTab::mouseDownSelf(const EventRecord& event) {
    constexpr int kSlop = 2;
    int row = rowAt(event.where);
    if (row < 0) return true;
    shown_.showPanel(states_[row]->id);
    redraw();
    Point where;
    MouseTrackingResult result = kMouseTrackingMouseDown;
    for (bool dragging = false;
         result != kMouseTrackingMouseUp && !TrackMouseLocation(GetWindowPort(getWindow()), &where, &result);) {
        dragging |= !AreOnePlace(where, event.where, kSlop);
        if (dragging) Tessary::Umbrane::CCursor::set_cursor(kHandCursor);
        if (const int over = rowAt(where); dragging && over >= 0 && over != row) {
            // The dragged card changes places with the one under the mouse, and row follows it. A
            // jump from row 0 to row 2 swaps those two and leaves row 1 alone.
            std::swap(states_[std::exchange(row, over)], states_[over]);
            redraw();
        }
    }
    set_arrow_cursor();
    return true;
}

void BLVerticalTab::getSettings(BLSettings& settings) const {
    // No more cards are stored than panel_order has room for.
    settings.panel_count = static_cast<int32_t>(std::min(states_.size(), std::size(settings.panel_order)));
    for (int i = 0; i < settings.panel_count; ++i)
        settings.panel_order[i] = states_[i]->id;
    settings.selected_panel = shown_.panel();
}

// Brings the stored cards to the front, one after another. With cards 1, 2, 3 and a stored order
// of 3, 1, the first swap gives 3, 2, 1 and the second 3, 1, 2. The search starts at place, so
// repeated and unknown numbers are skipped, and cards that weren't stored end up behind. The
// selected card is shown only if it is found.
void BLVerticalTab::setSettings(const BLSettings& settings) {
    auto place = states_.begin();
    for (int i = 0; i < std::min<ptrdiff_t>(settings.panel_count, std::ssize(settings.panel_order)); ++i) {
        const auto found = std::ranges::find(place, states_.end(), settings.panel_order[i], &palette_state::id);
        if (found == states_.end()) continue;
        if ((*found)->id == settings.selected_panel) shown_.showPanel((*found)->id);
        std::iter_swap(place++, found);
    }
}
