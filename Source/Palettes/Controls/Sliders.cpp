/*
 * Lets the user set a number by dragging, with the arrow keys or by typing, and shows it in the
 * form of its readout kind. The slider and the field each own a slider record whose value points
 * at the bound setting, or at storage in the control itself, and both type through a
 * PaletteTextBox. Open starts the typing, keydown feeds it, and Commit or Cancel ends it. During a
 * drag the change procedure runs at each move, and the function itself runs at the end. The field
 * can open a pop-up slider on its own record. The notched slider has no record and counts in
 * positions.
 */
#include "Source/Palettes/Controls/Sliders.h"

#include "Platform/Basics/Text.h"
#include "Platform/Events/Keys.h"
#include "Source/Core/Utilities.h"
#include "Source/Dialogs/Monitors.h"
#include "Source/Framework/MacEvents.h"
#include "Source/Palettes/ControlTables.h"
#include "Source/Palettes/Lists/DropDownList.h"
#include "Source/Palettes/PaletteWindows.h"
#include "Source/Palettes/SmallPictures.h"
#include "Source/Palettes/SoftShadows.h"
#include "Source/Program/WindowObjects.h"
#include "Source/Shell/EventLoop.h"

#include <sstream>

namespace {

// Character codes from the low byte of an event's message. They lie below the space, so
// BelongsInNumber lets them through as control characters and keydown gets to test them with
// Steps.
constexpr uint32_t kLeftArrow = 28, kRightArrow = 29, kUpArrow = 30, kDownArrow = 31;
constexpr int kDropDownWidth = 13;
constexpr Rect kPopUpSlider{0, 0, 24, 140};

uint32_t Character(const EventRecord& event) { return event.message & charCodeMask; }
int Steps(const EventRecord& event) {
    return Character(event) == kUpArrow ? 1 : Character(event) == kDownArrow ? -1 : 0;
}
// The sum is made in 64 bits, so a large step cannot overflow a Fixed before it is clamped.
// std::clamp needs its bounds in order, hence the max: with highest below lowest the result is
// lowest. A step of 0 just clamps, which edit_text_object::GetFixed relies on.
Fixed Stepped(Fixed value, int64_t by, Fixed lowest, Fixed highest) {
    return static_cast<Fixed>(std::clamp<int64_t>(value + by, lowest, std::max(lowest, highest)));
}

// A typed direction goes round, so that -10° is 350°.
Fixed GoneRound(int16_t readout, Fixed typed) {
    // Fixed has 16 bits of fraction, so this is 2π, 6.2832 times 65536: directions are held in
    // radians.
    constexpr Fixed kFullTurn = 411775;
    // Exactly one full turn passes unchanged, so a typed 360° does not collapse to 0°.
    if (readout != Readout::Direction || (typed >= 0 && typed <= kFullTurn)) return typed;
    // The remainder takes the sign of typed, so a turn is added and the remainder taken again:
    // -1000 stays -1000, then becomes 410775, while 411875 becomes 100 and is still 100 after the
    // second step.
    return (typed % kFullTurn + kFullTurn) % kFullTurn;
}

// Other keys keep their meaning as shortcuts.
bool BelongsInNumber(const EventRecord& event) {
    const auto character = static_cast<char>(Character(event));
    // Control characters count as part of the number, so that Backspace, Delete and the arrows
    // reach the code that edits it.
    return character < ' ' || character == 127 ||
           std::string_view("0123456789.,+-%").find(character) != std::string_view::npos;
}

// A unit is typed behind the figures: its first letter alone, or a space, would keep its meaning as a shortcut.
bool BeginsUnit(const EventRecord& event) {
    // How long the first letter waits for a second one before it is given back as a shortcut.
    constexpr double kBetweenLetters = 0.3;
    constexpr std::string_view kUnits[] = {" p", " m", " c", " i", "px", "pt", "mm", "cm", "in"};
    const auto letter = [](const EventRecord& key) { return static_cast<char>(std::tolower(Character(key))); };
    const char first = letter(event);
    if (std::ranges::none_of(kUnits, [=](std::string_view unit) { return unit.front() == first; })) return false;
    EventRecord next;
    // EventAvail only looks at the next event and leaves it in the queue, so a key that completes
    // no unit is still there for its usual meaning. A mouse click ends the wait too.
    PumpUntil([&next] { return EventAvail(mDownMask | keyDownMask, &next); }, {.timeout = kBetweenLetters});
    if (next.what != keyDown || !std::ranges::count(kUnits, std::string{first, letter(next)})) return false;
    // After a space the second letter stays queued, because it may begin a unit itself: for " px"
    // the space is taken on the strength of the p, then the p is tested and takes the x with it.
    // After a letter the second key is removed here. None of them enters the text.
    return first == ' ' || GetNextEvent(keyDownMask, &next);
}

// The number with which a text begins; one with two points is none.
std::optional<double> LeadingNumber(std::string text) {
    std::ranges::replace(text, ',', '.'); // both signs, whichever is the user's
    if (std::ranges::count(text, '.') > 1) return std::nullopt;
    // Reading stops at the first character that cannot belong to the number, so "12 px" gives 12.
    // The classic locale makes the point the decimal sign whatever the user's settings are.
    std::istringstream in(text);
    in.imbue(std::locale::classic());
    double number = 0;
    return in >> number ? std::optional(number) : std::nullopt;
}

// The kind must have a report procedure, since the dispatcher's result is called unchecked; the
// callers test it first or choose a kind that has one.
std::string Reported(int16_t kind, Fixed value, bool withUnit) {
    Str255 text = {};
    sldr_reportproc_dispatcher(kind)(value, text, withUnit);
    return std::string(TextOf(text));
}

// The caller owns the record and hands it to a unique_ptr with SliderDisposer. The value passed in
// is the control's own storage, and must live as long as the record.
slider* NewRecord(const packed_slider_object& part, Fixed* value) {
    auto* record =
        new slider{.minimum = part.min_value, .maximum = part.max_value, .value = value, .show_readout = false};
    // The stuffing procedure may point value at a setting elsewhere. Should it leave null there,
    // the control's own storage is put back, so that the record has a value to show.
    if (const auto& stuff = control_tables().sldr_stuffingproc[part.command_name]) stuff(record);
    if (!record->value) record->value = value;
    return record;
}

void PlaceRecord(slider& record, WindowRef window, const Rect& place) {
    record.window = window;
    record.frame = inset_rect(place, 1, 1);
    record.track = inset_rect(record.frame, 4, 0);
}

// Follows the pointer; what the setting changes elsewhere shows meanwhile.
void Track(slider& record, Point where, const std::string& function, const std::function<void()>& show) {
    // The callback given to the record captures nothing, so it reaches this call's parameters
    // through a static. That static holds references which are good only until Track returns,
    // which is why record.changed is cleared after tracking.
    static std::function<void()> changed;
    changed = [&] {
        // The change procedure goes first, so that what is shown and redrawn after it already
        // reflects its effect.
        if (const auto& change = control_tables().sldr_changeproc[function]) change();
        show();
        MainDispatcher::HandleOldUpdateEvents();
    };
    record.changed = [] { changed(); };
    track_slider(&record, &where);
    record.changed = nullptr;
}

} // namespace

// --- The text box

std::string PaletteTextBox::Text() const {
    // While the box is active the current text is in the TextEdit record, whose length stands in
    // teLength; otherwise text_ holds it.
    return edit_ ? std::string(*TEGetText(edit_), static_cast<size_t>((*edit_)->teLength)) : text_;
}

// An active box has its whole text selected again, so the next character typed replaces it. A
// caller that wants to keep the insertion point must not call this, which is what
// slider_object::edited is for.
void PaletteTextBox::SetText(std::string_view text) {
    text_ = text;
    if (!edit_) return;
    TESetText(text_.data(), static_cast<int32_t>(text_.size()), edit_);
    TESetSelect(0, INT16_MAX, edit_);
}

void PaletteTextBox::Activate(WindowRef window, const Rect& field, bool number) {
    // A second call leaves the text and the selection as they are, so keydown can call this for
    // each key.
    if (edit_) return;
    const PortGuard port(GetWindowPort(window));
    const PenGuard pen;
    const Typeface face = Look::panelFont();
    // TENew takes font, size and style from the current port, so these must be set before it.
    TextFont(face.font), TextSize(face.size), TextFace(face.face);
    const Rect line = centred_rect(field, Look::lineHeight(face), RectWidthOf(field) - 8);
    Rect seen = inset_rect(field, 2, 2); // a low field's frame is nearer
    SectRect(&line, &seen, &seen);
    edit_ = TENew(&line, &seen);
    // Without a TextEdit record the box stays inactive and goes on drawing text_.
    if (!edit_) return;
    TEFeatureFlag(teFWhiteBackground, teBitSet, edit_);
    TESetAlignment(number ? teFlushRight : teFlushDefault, edit_);
    TEAutoView(true, edit_);
    // SetText assigns to text_, so it is given a copy and not a view into the string it is about
    // to overwrite.
    SetText(std::string(text_));
    TEActivate(edit_);
}

// The text is fetched before the record goes, and edit_ is null from then on, so Text and Draw
// fall back on text_. On an inactive box this changes nothing, and the destructor can call it
// freely.
void PaletteTextBox::Deactivate() {
    text_ = Text();
    if (edit_) TEDispose(std::exchange(edit_, nullptr));
}

void PaletteTextBox::Draw(const Rect& field, bool enabled, bool number) const {
    Look::field(field, {.active = enabled, .focus = edit_ != nullptr});
    if (edit_) return TEUpdate(&field, edit_);
    const Rect room = inset_rect(field, 4, 0);
    // A number that is too long loses its fraction, and then its margin.
    const bool tooLong = number && label_width(text_) > RectWidthOf(room);
    // Only the drawing is shortened; text_ stays whole. With a point as decimal sign "1234.5 px"
    // is drawn as "1234", the unit going with the fraction. Without a decimal sign find gives npos
    // and the text is kept, just with the narrower margin.
    draw_value(tooLong ? text_.substr(0, text_.find(GetDecimalPoint())) : text_,
               tooLong ? inset_rect(field, 2, 0) : room, enabled, number ? Look::Align::right : Look::Align::left);
}

// The second half of a double click that opened the field leaves all of it selected.
void PaletteTextBox::Click(const EventRecord& event) {
    // TEClick would set an insertion point and so undo the selection made by SetText. The place
    // compared here was remembered by OpenedBy. The box must be active, as both hit methods check.
    if (!opened_.IsSecond(event.where, event.when, GetDblTime()))
        TEClick(event.where, event.modifiers & shiftKey, edit_);
}

void PaletteTextBox::Key(const EventRecord& event) {
    if (edit_) TEKeyEvent(event, edit_);
}

void PaletteTextBox::Idle() {
    if (edit_) TEIdle(edit_);
}

// --- The slider

slider_object::slider_object(const packed_palette_obj& header, const packed_slider_object& part)
    : packed_control(header, part), record(NewRecord(part, &value)) {
    AddRemoveUpdateTable(true);
}

// hit_rect and disabled can change between uses, so the record is brought up to date before each
// drawing and each drag rather than once at the start.
void slider_object::place_record() {
    PlaceRecord(*record, window(), hit_rect);
    record->disabled = disabled;
}

// A kind without a report form shows the raw Fixed as an integer.
std::string slider_object::ValueText(bool withUnit) const {
    const Fixed now = record->value ? *record->value : 0;
    return sldr_reportproc_dispatcher(readout_kind) ? Reported(readout_kind, now, withUnit) : std::to_string(now);
}

bool slider_object::draw(Handle, const Rect&, int16_t pass) {
    if (pass != DrawPass::Window) return false;
    place_record();
    draw_label(name, make_rect(draw_rect.top, draw_rect.left, draw_rect.bottom, hit_rect.left), !disabled);
    draw_slider(record.get());
    // Until something is typed the text follows the setting, with its unit when idle and without
    // it while the box is active. Once edited is set the text belongs to the user: refilling it
    // would lose the typing and select everything.
    if (!edited) box.SetText(ValueText(!box.IsActive()));
    box.Draw(readout_rect, !disabled, true);
    return true;
}

bool slider_object::hit(const EventRecord& event) {
    if (disabled) return false;
    const bool inReadout = PtInRect(event.where, &readout_rect) && readout_kind != Readout::None;
    // A click inside the open box counts as editing even before a key is pressed, because the next
    // draw would otherwise refill the text and select all of it.
    if (inReadout && box.IsActive()) return edited = true, box.Click(event), true;
    deactivate_obj_with_focus();
    if (inReadout) return box.OpenedBy(event), Open();
    place_record();
    tracking = true;
    // The drag redraws just the readout at each move. The function runs once, below, after the
    // button is released.
    Track(*record, event.where, command_name, [this] { Refresh(readout_rect, true); });
    tracking = false;
    run(command_name, event.modifiers);
    // Taking the focus after a drag lets the arrow keys step the value; the box itself opens with
    // the first figure typed.
    set_obj_with_focus(this);
    Update(true);
    return true;
}

bool slider_object::Open() {
    if (disabled || readout_kind == Readout::None) return false;
    box.Activate(window(), readout_rect, true);
    set_obj_with_focus(this);
    Update(true);
    return true;
}

bool slider_object::keydown(const EventRecord& event) {
    // Command keys go to the open box even when they are no part of a number.
    const bool edits = box.IsActive() && (event.modifiers & cmdKey);
    if (readout_kind == Readout::None) return false;
    // A unit can follow only figures that are being typed, so with the box closed its letters keep
    // their meaning.
    if (!edits && !BelongsInNumber(event)) return box.IsActive() && BeginsUnit(event);
    if (const int steps = Steps(event)) {
        // GetFixed must run before edited is cleared and the box closed: it takes in a number
        // typed so far, and the step starts from there.
        set_slider_value(record.get(), Stepped(GetFixed(), int64_t{steps} * step, record->minimum, record->maximum));
        edited = false;
        box.Deactivate();
        run(command_name, 0);
    } else {
        // Until a figure is typed, Backspace and the like are the document's.
        if (!box.IsActive() && (Character(event) < ' ' || Character(event) == 127)) return false;
        // On a closed box the whole old text comes up selected, so this first figure replaces it.
        box.Activate(window(), readout_rect, true);
        edited = true;
        box.Key(event);
    }
    Update(false);
    return true;
}

// More than a getter: a typed number is written to the setting here. Text equal to the setting's
// own is not parsed, since it may be rounded; a value of 12.34 shown as 12 would otherwise lose
// its fraction just by being opened.
Fixed slider_object::GetFixed() {
    if (const std::optional<double> typed =
            edited && box.Text() != ValueText(false) ? LeadingNumber(box.Text()) : std::nullopt)
        if (const std::optional<Fixed> wanted = readout_to_value(readout_kind, *typed, true))
            set_slider_value(record.get(), GoneRound(readout_kind, *wanted));
    return record->value ? *record->value : 0;
}

void slider_object::Commit() {
    // Called for its effect of storing the typed number, which it does only while edited is still
    // set.
    GetFixed();
    box.Deactivate();
    Update(false);
    // edited is cleared before the function starts, so a GetFixed from within it reads the setting
    // and not the text. An untouched box closes without running anything.
    if (std::exchange(edited, false)) run(command_name, 0);
}

void slider_object::Cancel() {
    // With edited cleared, the next draw fills the box from the setting again.
    edited = false;
    box.Deactivate();
    Update(false);
}

// Lays out label, track and readout from left to right. Without a name and with draw_rect starting
// at 0, the track runs from 0 to 92 and the readout from 98 to 142, where draw_rect then ends.
void slider_object::IdealResize() {
    constexpr int kTrack = 92, kReadout = 44, kGap = 6;
    const int top = draw_rect.top, bottom = top + Look::kPanelControlHeight;
    const int left = draw_rect.left + (name.empty() ? 0 : label_width(name) + kGap);
    hit_rect = make_rect(top, left, bottom, left + kTrack);
    readout_rect = make_rect(top, hit_rect.right + kGap, bottom, hit_rect.right + kGap + kReadout);
    draw_rect = make_rect(top, draw_rect.left, bottom, readout_rect.right);
}

void slider_object::OnParentResize(int dh, int dv) {
    const Rect before = draw_rect;
    palette_obj::OnParentResize(dh, dv);
    // The readout goes along with the right edge and keeps its width: if draw_rect grows by 10 at
    // the right, the readout moves by 10.
    OffsetRect(&readout_rect, draw_rect.right - before.right, draw_rect.top - before.top);
}

// --- The field

edit_text_object::edit_text_object(const packed_palette_obj& header, const packed_edit_text_object& part)
    : packed_control(header, part), min_value(lowest * kFixedOne), max_value(highest * kFixedOne) {
    // No drop_down is made here, and HasRORect reads this flag alone when it reserves room for the
    // button.
    flags &= ~ControlFlag::DropDown;
    AddRemoveUpdateTable(true);
}

edit_text_object::edit_text_object(const packed_palette_obj& header, const packed_slider_object& part)
    : packed_control(header, {part, part.edit_font, part.edit_size, static_cast<int16_t>(part.min_value >> 16),
                              static_cast<int16_t>(part.max_value >> 16)}),
      min_value(part.min_value), max_value(part.max_value), step(part.step), readout_kind(part.readout_kind),
      own_value(part.min_value) {
    type = ControlType::EditText;
    flags |= ControlFlag::DropDown;
    record.reset(NewRecord(part, &own_value));
    // The pop-up keeps plain pointers to the record and to this field, so the record must exist
    // first. As drop_down is the last member declared, it is destroyed before the record.
    drop_down = std::make_unique<CDropDownSliderControl>(record.get(), this);
    // Needs the DropDown flag set above, or no room would be left for the button.
    split(hit_rect);
    ShowValue(*record->value, false);
    AddRemoveUpdateTable(true);
}

// Copies the description of the slider, not its record: the delegated constructor makes a new one,
// with own_value as fallback storage. commit_modifiers is what later goes to run.
edit_text_object::edit_text_object(const slider_object& other, palette* p, palette_state* itsState, int16_t modifiers)
    : edit_text_object(static_cast<const packed_palette_obj&>(other), static_cast<const packed_slider_object&>(other)) {
    owner = p;
    state = itsState;
    state_id = state ? state->id : int16_t{0};
    commit_modifiers = modifiers;
}

// Defined here because unique_ptr needs the whole of CDropDownSliderControl to delete it, while
// the header only declares its name.
edit_text_object::~edit_text_object() = default;

void edit_text_object::split(const Rect& whole) {
    readout_rect = hit_rect = draw_rect = whole;
    // A width of 60 with a button gives a text part from 0 to 47 and a button from 47 to 60.
    // Without one, readout_rect is empty at the right edge.
    readout_rect.left = hit_rect.right = static_cast<int16_t>(draw_rect.right - (HasRORect() ? kDropDownWidth : 0));
}

void edit_text_object::IdealResize() {
    int widest = 0;
    if (sldr_reportproc_dispatcher(readout_kind))
        for (const Fixed value : {max_value, max_value - max_value / 500}) // 359.3° is wider than a whole turn
            widest = std::max<int>(widest, label_width(Reported(readout_kind, value, true)));
    // A text field keeps the width it has. A number field fits its widest value, at least "99.99",
    // and 12 more, of which the box uses 4 on each side as margin.
    const int width = HasString() ? RectWidthOf(draw_rect) : std::max(label_width("99.99"), widest) + 12;
    split(make_rect(draw_rect.top, draw_rect.left, draw_rect.top + Look::kPanelControlHeight,
                    draw_rect.left + width + (HasRORect() ? kDropDownWidth : 0)));
}

void edit_text_object::OnParentResize(int dh, int dv) {
    palette_obj::OnParentResize(dh, dv);
    split(Rect(draw_rect));
}

bool edit_text_object::draw(Handle, const Rect&, int16_t pass) {
    if (pass != DrawPass::Window) return false;
    if (HasRORect()) {
        Look::bevelButton(draw_rect, {.active = !disabled, .hover = get_obj_with_over() == this});
        Look::triangle(centred_rect(readout_rect, 4, 7), Look::Direction::down,
                       disabled ? dimmed(Look::colours().text) : Look::colours().text);
    }
    // Drawn after the bevel, which spans the whole control, so that the bevel remains visible only
    // under the triangle.
    box.Draw(hit_rect, !disabled, HasShort());
    return true;
}

bool edit_text_object::hit(const EventRecord& event) {
    if (disabled) return false;
    const bool onButton = drop_down && PtInRect(event.where, &readout_rect);
    if (!onButton && box.IsActive()) return box.Click(event), true;
    deactivate_obj_with_focus();
    if (onButton) {
        const Rect place = global_rect(window(), hit_rect);
        drop_down->ShowSlider({static_cast<int16_t>(place.bottom + 4), place.left});
        return true;
    }
    box.OpenedBy(event);
    return Open();
}

bool edit_text_object::Open() {
    if (disabled) return false;
    set_obj_with_focus(this);
    // Cancel returns to these two. text_before also tells is_typed_into whether the user has
    // altered the text.
    value_before = own_value, text_before = box.Text();
    box.Activate(window(), hit_rect, HasShort());
    Refresh(draw_rect, true);
    return true;
}

bool edit_text_object::keydown(const EventRecord& event) {
    if (HasShort() && !BelongsInNumber(event) && !(event.modifiers & cmdKey)) return BeginsUnit(event);
    // Steps start from the number typed so far and change only the field; the setting and the
    // function wait for Commit. Without a pop-up slider the arrows go to the text.
    if (drop_down && Steps(event))
        ShowValue(Stepped(GetFixed(), int64_t{Steps(event)} * step, min_value, max_value), false);
    else
        box.Key(event);
    return true;
}

Fixed edit_text_object::GetFixed() {
    // shown can be rounded, so as long as the text is unaltered the exact own_value is returned
    // instead of being read back from it. Unlike the slider's GetFixed, this one writes nothing.
    if (box.Text() == shown) return own_value;
    const std::optional<double> typed = LeadingNumber(box.Text());
    if (!typed) return own_value;
    // The turn is made before the clamp: -10° clamped first would end at a minimum of 0 instead of
    // 350°.
    return Stepped(GoneRound(readout_kind, *readout_to_value(readout_kind, *typed, false)), 0, min_value, max_value);
}

void edit_text_object::GetString(unsigned char* text) { SetPascal(text, box.Text()); }

void edit_text_object::Update(bool redraw) {
    // A bound field reads its setting anew, but not while it is open, as that would replace what
    // is being typed.
    is_bound() && !box.IsActive() ? ShowValue(*record->value, redraw) : palette_obj::Update(redraw);
}

void edit_text_object::ShowValue(Fixed value, bool redraw) {
    own_value = value;
    // 2.0 is 131072, a multiple of 65536, and is shown without decimals; 2.5 leaves a remainder of
    // 32768 and goes by its readout kind, or with three decimals if that has no form.
    const bool whole = readout_kind == Readout::None && value % kFixedOne == 0;
    const int16_t kind = whole                                      ? int16_t{Readout::Whole}
                         : sldr_reportproc_dispatcher(readout_kind) ? readout_kind
                                                                    : int16_t{Readout::ThreeDecimals};
    Show(shown = Reported(kind, value, true), redraw);
}

void edit_text_object::SetShort(int16_t value, bool redraw) { SetFixed(value * kFixedOne, redraw); }

void edit_text_object::SetFixed(Fixed value, bool redraw) {
    // A bound field shows its setting, whatever value is pushed to it. While the user types,
    // value_before alone is renewed, so Cancel goes back to the latest value.
    value_before = is_bound() ? *record->value : value;
    if (is_typed_into()) return;
    ShowValue(value_before, redraw);
    text_before = box.Text();
}

void edit_text_object::SetString(const unsigned char* text, bool redraw) {
    // Tested before text_before changes, because is_typed_into compares the box with it.
    if (!is_typed_into()) Show(TextOf(text), redraw);
    text_before = TextOf(text);
}

void edit_text_object::Show(std::string_view text, bool redraw) {
    box.SetText(text);
    Refresh(draw_rect, redraw);
}

void edit_text_object::Commit() {
    box.Deactivate();
    // Showing the value again replaces the typed text by its proper form, clamped and with its
    // unit, and sets own_value, which is then stored in the setting.
    HasShort() ? ShowValue(GetFixed(), false) : Refresh(draw_rect, false);
    // A function may read the setting itself.
    if (is_bound()) *record->value = own_value;
    run(command_name, commit_modifiers);
}

void edit_text_object::Cancel() {
    box.Deactivate();
    HasShort() ? ShowValue(value_before, false) : box.SetText(text_before);
    Refresh(draw_rect, false);
}

// --- Its pop-up slider

CDropDownSliderControl::CDropDownSliderControl(slider* itsSlider, edit_text_object* itsField)
    : record(itsSlider), field(itsField), largest(itsSlider->maximum) {}

void CDropDownSliderControl::ShowSlider(Point global) {
    selector_window_object* holder = GetSelectorWindowObject();
    if (!holder) return;
    holder->attach(this);
    // A value beyond the usual maximum stretches the range so that the thumb can stand for it.
    // Starting from largest undoes an earlier stretch: with a largest of 100 a value of 250 gives
    // 250, and a later one of 40 gives 100 again.
    record->maximum = std::max(largest, *record->value);
    Rect place = offset_rect(kPopUpSlider, global.h, global.v);
    Monitors::instance().fitRectToScreen(place);
    SetWindowBounds(holder->window, kWindowContentRgn, &place);
    // The window has the global place, which may have been shifted to fit the screen; the record's
    // frame is in the window's own coordinates.
    PlaceRecord(*record, holder->window, inset_rect(kPopUpSlider, 6, 2));
    BringToFront(holder->window);
    ShowWindow(holder->window);
    update_event({});
    // A drag from the button moves the thumb at once; a click leaves the slider open, also when it slips.
    constexpr int kLongestSlip = 3;
    Point pointer;
    GetGlobalMouse(&pointer);
    // Returning here leaves the window open, and mouse_down_event and key_down_event take over.
    if (!StillDown() || !Tessary::Umbrane::Framework::Mac::pressMovesOn(pointer, kLongestSlip)) return;
    const Fixed start = *record->value;
    // A range of 100.0, or 6553600, over a travel of 100 pixels gives 65536 a pixel, so moving by
    // 10 adds 10.0.
    const double perPixel = (static_cast<double>(record->maximum) - record->minimum) / record->travel();
    // Adding place.left makes the window's coordinate global, to be compared with the press. Each
    // move counts from start and not from the last value, so rounding does not pile up and the
    // thumb need not be under the pointer.
    follow_pointer(holder->window, [&](Point where) {
        *record->value = Stepped(start, std::llround((where.h + place.left - pointer.h) * perPixel), record->minimum,
                                 record->maximum);
        Changed();
        update_event({});
    });
    Finish();
}

// Shows the value after the change procedure has run, as that may have altered it. The function
// itself waits for Finish.
void CDropDownSliderControl::Changed() {
    if (const auto& change = control_tables().sldr_changeproc[field->command_name]) change();
    field->ShowValue(*record->value, true);
}

// Drags, clicks in the slider, Return and Escape all end here. Escape keeps the value too, since
// each change was already written to the record.
void CDropDownSliderControl::Finish() {
    HideWindow(record->window);
    field->ShowValue(*record->value, false);
    field->run(field->command_name, field->commit_modifiers);
}

// Also called directly with an empty event, to draw at once instead of waiting for the system to
// ask.
void CDropDownSliderControl::update_event(const EventRecord&) {
    const PortGuard port(GetWindowPort(record->window));
    ClipRect(&kPopUpSlider);
    Look::fill(kPopUpSlider, Look::colours().panel);
    draw_slider(record);
}

void CDropDownSliderControl::mouse_down_event(const EventRecord& event) {
    Track(*record, event.where, field->command_name, [this] { field->ShowValue(*record->value, true); });
    Finish();
}

bool CDropDownSliderControl::key_down_event(const EventRecord& event) {
    const uint32_t key = Character(event);
    if (key == kReturnCharacter || key == kEscapeCharacter) return Finish(), true;
    // Left and right step as well as up and down here, since there is no text to move through.
    const int steps = key == kRightArrow ? 1 : key == kLeftArrow ? -1 : Steps(event);
    if (!steps) return false;
    *record->value = Stepped(*record->value, int64_t{steps} * field->step, record->minimum, record->maximum);
    Changed();
    update_event({});
    return true;
}

// --- The slider with notches

narrow_slider_object::narrow_slider_object(const packed_palette_obj& header, const packed_narrow_slider_object& part)
    : packed_control(header, part) {
    AddRemoveUpdateTable(true);
}

// Pixels between two positions: a height of 108 less the thumb's 8, over the 10 gaps of 11
// positions, gives 10. positions must be at least 2. The result is at least 1, because hit divides
// by it.
int narrow_slider_object::notch() const {
    return std::max(1, (RectHeightOf(hit_rect) - kThumbHeight) / (positions - 1));
}

// While dragging, position still holds the old notch and drag_offset is added to it. The clamp
// keeps the thumb between the first and the last notch.
int narrow_slider_object::offset() const {
    return std::clamp(notch() * position + (dragging ? drag_offset : 0), 0, notch() * (positions - 1));
}

Rect narrow_slider_object::thumb() const {
    return make_rect(hit_rect.top + offset(), hit_rect.left, hit_rect.top + offset() + kThumbHeight, hit_rect.right);
}

bool narrow_slider_object::draw(Handle pic, const Rect& area, int16_t pass) {
    if (pass == DrawPass::Shadows && !dragging)
        render_outside_shadow(thumb(), shadow_x_offset, shadow_y_offset, shadow_softness, 0x8000, pic, area, false);
    // The height passed is measured from the bottom to the middle of the thumb: with a height of
    // 108 and an offset of 30 it is 74.
    if (pass == DrawPass::Window)
        Look::slider(hit_rect, RectHeightOf(hit_rect) - offset() - kThumbHeight / 2, {.pressed = dragging}, true);
    return pass != DrawPass::Offscreen;
}

bool narrow_slider_object::hit(const EventRecord& event) {
    deactivate_obj_with_focus();
    // The thumb can be caught up to 4 pixels outside its edges; a click elsewhere on the track
    // moves nothing.
    if (const Rect grip = inset_rect(thumb(), -4, -4); !PtInRect(event.where, &grip)) return false;
    const auto light = [this](bool on) {
        const auto middle = static_cast<int16_t>((hit_rect.left + hit_rect.right) / 2);
        update_hilite(state, hilite_item, -1, on, true);
        if (hilite_base != -1)
            update_hilite(state, static_cast<int16_t>(hilite_base + drag_position), middle, on, true);
    };
    dragging = true, drag_offset = 0, drag_position = position;
    light(true);
    follow_pointer(window(), [&](Point where) {
        // The old notch is put out before drag_position changes, since light works from that
        // field.
        light(false);
        drag_offset = static_cast<int16_t>(where.v - event.where.v);
        // Half a notch is added to round to the nearest: with notches of 10, position 3 and a drag
        // of 14, the offset is 44 and 49 / 10 gives 4.
        drag_position = static_cast<int16_t>((offset() + notch() / 2) / notch());
        light(true);
        Update(true);
    });
    light(false);
    // Cleared before the redraw, so that the thumb leaves the pointer and settles on its notch.
    dragging = false;
    // Stores the new position and compares the old one with it, so a drag that ends where it began
    // does not run the function.
    const bool moved = std::exchange(position, drag_position) != drag_position;
    Update(true);
    if (moved) run(command_name, event.modifiers);
    return true;
}

void narrow_slider_object::SetShort(int16_t value, bool redraw) {
    if (std::exchange(position, value) != value) Update(redraw);
}
