/*
 * Draws horizontal sliders with title and number and ties each to a value of the caller's. The
 * value and the thumb's position are computed from each other by position_of and value_at. A
 * slider moves by the mouse in track_slider, by arrows in key_dialog_slider or by typed figures in
 * type_into_dialog_slider; each stores through keep_value and then calls changed. Sliders of
 * dialogs are listed in in_dialogs, and one record, typing, holds the figures being typed. The key
 * functions set moved_by_key, which the next track_slider clears instead of following the pointer.
 */
#include "Source/Dialogs/DialogSliders.h"

#include <algorithm>
#include <charconv>
#include <climits>
#include <cmath>
#include <cstdio>
#include <new>
#include <numeric>
#include <ranges>
#include <utility>
#include <vector>

#include "Platform/Basics/FixMath.h"
#include "Platform/Basics/Resources.h"
#include "Platform/Basics/Text.h"
#include "Platform/Events/CarbonEvents.h"
#include "Platform/Events/Keys.h"
#include "Platform/Look/Look.h"
#include "Platform/Windows/Help.h"
#include "Source/Core/FilledText.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Core/Utilities.h"
#include "Source/Dialogs/Cursors.h"
#include "Source/Fonts/InterfaceFonts.h"
#include "Source/Fonts/TextDrawing.h"

int16_t slider_space = 0;

namespace {

std::vector<slider*> in_dialogs;

// The innermost item that the program draws there; 0 for none.
int16_t drawn_item_at(DialogRef dialog, Point place) {
    // Of nested user items the smallest wins: an item of 150 by 20 beats a box of 200 by 100
    // around it. Of equal ones the first stays. The kind must match exactly, so an item whose hits
    // are off is passed over.
    int16_t found = 0;
    int smallest = INT_MAX;
    for (int16_t item = 1; item <= CountDITL(dialog); ++item) {
        int16_t kind = 0;
        Rect area;
        GetDialogItem(dialog, item, &kind, nullptr, &area);
        const int size = RectWidthOf(area) * RectHeightOf(area);
        if (kind != kUserDialogItem || !PtInRect(place, &area) || size >= smallest) continue;
        smallest = size;
        found = item;
    }
    return found;
}

constexpr int kGap = 8;         // between the track and its texts
constexpr int kFieldMargin = 4; // at both ends of a number

// The thumb's rectangle follows from the position, so this is called after each change of it.
void place_thumb(slider& s) { s.thumb = Look::sliderThumb(s.frame, s.track.left - s.frame.left + s.position, false); }

// The share of the range is taken in 16.16 and the product rounded. With 0 to 100 and a travel of
// 150, a value of 25 gives 16384, then 37.5 pixels, so 38. The span is a double because the
// difference of two limits may not fit 32 bits. An empty range gives 0.
int16_t position_of(const slider& s, int32_t value) {
    const double span = static_cast<double>(s.maximum) - s.minimum;
    if (span <= 0) return 0;
    const auto share = static_cast<Fixed>((static_cast<double>(value) - s.minimum) / span * kFixedOne);
    const int64_t position = (int64_t{share} * s.travel() + 32768) >> 16;
    return static_cast<int16_t>(std::clamp<int64_t>(position, 0, s.travel()));
}

// The way back, cut off instead of rounded: position 38 of 150 in 0 to 100 is 25.33 and gives 25.
int32_t value_at(const slider& s, int16_t position) {
    const int64_t span = int64_t{s.maximum} - s.minimum;
    const int64_t value = s.minimum + span * FixRatio(position, s.travel()) / kFixedOne;
    return static_cast<int32_t>(std::clamp<int64_t>(value, s.minimum, s.maximum));
}

// A filter gets the old value and the wanted one and decides what is stored, so the stored value
// may differ from the thumb's place.
void keep_value(slider& s, int32_t value) { *s.value = s.filter ? s.filter(*s.value, value) : value; }

// Read once and kept. Without the string, or with no positive number in it, the dialog font's size
// serves.
int16_t text_size() {
    static const int16_t size = [] {
        Str255 text = {};
        int32_t number = 0;
        GetIndString(text, 16031, 17);
        if (text[0]) StringToNum(text, &number);
        return number > 0 ? static_cast<int16_t>(number) : Look::dialogFont().size;
    }();
    return size;
}

Typeface text_font() { return {0, text_size()}; }

// The background procedure measures when told not to draw, and its result is the width.
int text_width(const slider& s, const unsigned char* text) {
    return s.background ? s.background(nullptr, nullptr, false, 0, 0, text, 0)
                        : MeasureText(text_font(), UTF8FromPascal(text));
}

// In dialogs a number can be typed.
bool has_field(const slider& s) { return s.item && !s.background; }

// Text beside the slider, at the right end of the area and level with the track.
void draw_text(const slider& s, Rect area, const unsigned char* text, uint32_t color, bool in_field) {
    // A background procedure does all the drawing itself. For the others the field or the panel
    // colour covers the former number first, since the text alone would be drawn over it.
    if (s.disabled) color = Look::mix(Look::colours().panel, color, 102);
    if (s.background) {
        const int x = area.right - text_width(s, text), baseline = Look::baselineIn(area, text_font());
        s.background(s.owner, &area, true, static_cast<int16_t>(x), static_cast<int16_t>(baseline), text, color);
        return;
    }
    if (in_field) {
        Look::field(area, {.active = !s.disabled});
        InsetRect(&area, kFieldMargin, 0);
    } else {
        Look::fill(area, Look::colours().panel);
    }
    Look::text(area, UTF8FromPascal(text), text_font(), color, Look::Align::right);
}

// Three pixels higher and lower than the frame, so that the text has room.
Rect beside(const slider& s, int left, int right) {
    return {static_cast<int16_t>(s.frame.top - 3), static_cast<int16_t>(left), static_cast<int16_t>(s.frame.bottom + 3),
            static_cast<int16_t>(right)};
}

constexpr std::string_view kFigures = "0123456789-.,";

// At the beginning of a text, whatever comes before and behind it.
double number_in(std::string text) {
    // from_chars knows only the point, so commas become points: "12,5 px" gives 12.5. A text
    // without figures, or a lone minus, gives 0.
    std::ranges::replace(text, ',', '.');
    const size_t first = std::min(text.find_first_of(kFigures), text.size());
    double number = 0;
    std::from_chars(text.data() + first, text.data() + text.size(), number);
    return number;
}

// What is being typed in place of a slider's number. It counts until the keyboard goes elsewhere.
struct {
    // Null while nothing is being typed. It points at a live slider, so dispose_slider has to
    // clear it.
    slider* into = nullptr;
    std::string text;
    int32_t before = 0; // its value, which stays without a figure
} typing;

bool has_keys(const slider& s) { return s.item && HasUserItemFocus(s.dialog, s.item); }

// What the report would show for a value that needn't be the current one.
std::string reading(const slider& s, int32_t value) {
    Str255 text = {};
    s.report(value, text, true);
    return std::string(TextOf(text));
}

double shown_number(const slider& s, int32_t value) { return number_in(reading(s, value)); }

void tell_range(const slider& s) {
    constexpr int16_t kFromTo = 398;
    const std::string text = IndexedString(kTextList, kFromTo);
    ShowPassingHelp(UTF8FromMacRoman(filled_text(text, {reading(s, s.minimum), reading(s, s.maximum)})));
}

// The middle of the values that read so, or the nearest end of the track.
int32_t value_that_reads(const slider& s, double number) {
    // A binary search, so the report must never fall as the value rises. For percents from 0 to
    // 65536, a typed 50 fits 32441 to 33095, and the middle is 32768. A number between two
    // readings gives the first value that reads higher; one beyond them all gives the maximum.
    const auto values = std::views::iota(s.minimum, s.maximum);
    const auto same =
        std::ranges::equal_range(values, number, {}, [&](int32_t value) { return shown_number(s, value); });
    if (same.begin() == values.begin()) return s.minimum;
    return same.end() == values.end() ? s.maximum : std::midpoint(*same.begin(), *same.end());
}

void draw_readout(slider& s) {
    if (!s.show_readout || !s.report) return;
    // Losing the keyboard isn't reported here; it is noticed when the number is next drawn.
    if (typing.into == &s && !has_keys(s)) typing = {};
    Str255 text = {};
    s.report(*s.value, text, true);
    const bool typed = typing.into == &s;
    if (typed && !typing.text.empty()) SetPascal(text, typing.text + "|");
    s.last_readout = *s.value;
    const int left = s.frame.right + kGap;
    const int width = text_width(s, text) + (has_field(s) ? 2 * kFieldMargin : 0);
    // The width only grows, so a short number such as 5% still covers the 100% drawn before it.
    if (!s.fixed_readout) s.readout_width = std::max(s.readout_width, static_cast<int16_t>(width));
    draw_text(s, beside(s, left, left + s.readout_width), text, typed ? Look::colours().accent : Look::colours().text,
              has_field(s));
}

void draw_track(const slider& s) {
    Rect area = s.frame;
    // The thumb may stand out above and below the frame, so its height is wiped as well.
    area.top = std::min(area.top, s.thumb.top);
    area.bottom = std::max(area.bottom, s.thumb.bottom);
    Look::fill(area, Look::colours().panel);
    Look::slider(s.frame, s.track.left - s.frame.left + s.position,
                 {.active = !s.disabled, .focus = !s.disabled && has_keys(s)}, false);
}

// Drawing in the slider's window with the slider's font.
class InWindow {
public:
    explicit InWindow(const slider& s) : port(GetWindowPort(s.window)) { setSliderFont(); }

private:
    // The port is set first and put back last, so the pen guard begins and ends in the slider's
    // window.
    PortGuard port;
    PenGuard pen;
};

// A number is typed anew.
void begin_typing(slider& s) {
    // The text starts empty, so the old number stays in view until the first figure. The value is
    // kept for when the figures are deleted again.
    typing = {&s, {}, *s.value};
    const InWindow drawing(s);
    draw_readout(s);
}

void move_thumb(slider& s, int16_t position) {
    // Without this, changed would be called for each small move of the mouse that leaves the thumb
    // where it is.
    if (position == s.position) return;
    s.position = position;
    place_thumb(s);
    keep_value(s, value_at(s, position));
    {
        // The block puts port and pen back before changed runs, as that is the caller's code.
        const InWindow drawing(s);
        draw_track(s);
        if (*s.value != s.last_readout) draw_readout(s);
    }
    if (s.changed) s.changed();
}

// The value is 16.16: 163840 is 2.5. The format pads to four places, so the blanks in front are
// taken off again.
void report_decimals(int32_t value, unsigned char* text, const char* format) {
    char number[32];
    std::snprintf(number, sizeof number, format, value / 65536.0);
    fix_decimal(number);
    SetPascal(text, strip_leading_blanks(number));
}

// Measures with the fonts that sliders are drawn in.
int16_t width_of(const unsigned char* text, int16_t font, int16_t size) {
    // These are measured as draw_text draws them; the others by QuickDraw, whose font and size the
    // guard puts back.
    if (size == 9 && (font == 3 || font == 4))
        return static_cast<int16_t>(MeasureText(text_font(), UTF8FromPascal(text)));
    const PenGuard pen;
    TextFont(font);
    TextSize(size);
    return StringWidth(text);
}

} // namespace

void setSliderFont() {
    set_9pt_label_font();
    TextSize(text_size());
}

// The frame is the area less a border, the track four pixels shorter at both ends: an area from 0
// to 100 has its frame from 1 to 99 and its track from 5 to 95. The caller owns the result and
// frees it with dispose_slider, and value must live as long. Null when memory runs out.
slider* make_slider(const Rect* area, int32_t minimum, int32_t maximum, int32_t* value, WindowRef window,
                    void (*changed)(), const char* title, SliderReport report, void* owner, bool show_readout) {
    auto* s = new (std::nothrow) slider;
    if (!s) return nullptr;
    s->window = window;
    s->frame = *area;
    InsetRect(&s->frame, 1, 1);
    s->frame.bottom = static_cast<int16_t>(s->frame.bottom - 3);
    s->track = s->frame;
    s->track.left += 4;
    s->track.right -= 4;
    if (title) SetPascal(s->title, title, sizeof s->title - 1);
    s->minimum = minimum;
    s->maximum = maximum;
    s->value = value;
    s->changed = changed;
    s->report = report;
    s->owner = owner;
    s->show_readout = show_readout;
    s->position = position_of(*s, value ? *value : minimum);
    place_thumb(*s);
    draw_slider(s);
    return s;
}

slider* make_slider(const Rect* area, int32_t minimum, int32_t maximum, int32_t* value, DialogRef dialog,
                    void (*changed)(), const char* title, SliderReport report) {
    slider* s =
        make_slider(area, minimum, maximum, value, GetDialogWindow(dialog), changed, title, report, nullptr, true);
    if (!s) return nullptr;
    s->dialog = dialog;
    // Looks at the frame's left edge, halfway down. Without an item there the slider can't have
    // the keyboard and nothing can be typed.
    s->item = drawn_item_at(dialog, {static_cast<int16_t>((s->frame.top + s->frame.bottom) / 2), s->frame.left});
    if (s->item) TakeKeysInUserItem(dialog, s->item);
    in_dialogs.push_back(s);
    return s;
}

void dispose_slider(slider* s) {
    std::erase(in_dialogs, s);
    if (typing.into == s) typing = {};
    delete s;
}

void draw_slider(slider* s) {
    if (!s || !s->value) return;
    // Reads the value anew, so a caller that changed its variable only has to draw.
    s->position = position_of(*s, *s->value);
    place_thumb(*s);
    const InWindow drawing(*s);
    draw_track(*s);
    if (s->title[0]) {
        const int right = s->frame.left - kGap;
        draw_text(*s, beside(*s, right - text_width(*s, s->title), right), s->title, Look::colours().quiet, false);
    }
    draw_readout(*s);
}

// The room is estimated: the title's length and five figures, all as wide as an M.
void inval_slider(const slider* s) {
    const InWindow drawing(*s);
    const int em = CharWidth('M');
    Rect all = beside(*s, s->frame.left - kGap - s->title[0] * em, s->frame.right + kGap + 5 * em);
    InvalWindowRect(s->window, &all);
}

// Doesn't call changed; the key functions do that themselves. The slider must have a value here,
// unlike in draw_slider.
void set_slider(slider* s, int32_t value) {
    set_slider_value(s, value);
    const InWindow drawing(*s);
    draw_track(*s);
    if (*s->value != s->last_readout) draw_readout(*s);
}

void set_slider_value(slider* s, int32_t value) {
    // The filter sees a value already within the limits.
    value = std::clamp(value, s->minimum, s->maximum);
    keep_value(*s, value);
    s->position = position_of(*s, value);
    place_thumb(*s);
}

void set_slider_title(slider* s, const unsigned char* title) {
    // A slider made without a title gets none later.
    if (!s->title[0]) return;
    const unsigned char before = s->title[0];
    SetPascal(s->title, std::string(TextOf(title)), sizeof s->title - 1);
    const InWindow drawing(*s);
    // The longer of both titles counts, so that the rest of a longer old one is wiped.
    const int longest = std::max(before, s->title[0]) * CharWidth('M');
    const Rect area = beside(*s, s->frame.left - kGap - longest, s->frame.left - 2);
    InvalWindowRect(s->window, &area);
}

// After a key the pointer may be anywhere, so every place counts as a hit; the caller then reaches
// track_slider, which clears the flag.
bool pt_in_slider(Point where, const slider* s) {
    return s->moved_by_key || PtInRect(where, &s->frame) || PtInRect(where, &s->thumb);
}

void track_slider(slider* s, const Point* where) {
    // The exchange comes first, so the flag is cleared for a disabled slider too and can't swallow
    // a later press.
    if (std::exchange(s->moved_by_key, false) || !s->value || s->disabled) return;
    if (where->h > s->frame.right && has_keys(*s)) begin_typing(*s);
    if (where->h < s->frame.left - 1 || where->h > s->frame.right) return; // on the title or the number
    typing = {};
    set_arrow_cursor();
    const auto on_track = [&](int position) { return static_cast<int16_t>(std::clamp<int>(position, 0, s->travel())); };
    // Beside the thumb the slider jumps to the pointer first; on the thumb it stays until the
    // mouse moves.
    if (!PtInRect(*where, &s->thumb)) move_thumb(*s, on_track(where->h - s->track.left));
    // Keeps the thumb at the same distance from the pointer. A press at 65 with the thumb at 57
    // gives -8, so moving to 75 puts it at 67.
    const int grip = s->position - where->h;
    Point now = *where;
    for (MouseTrackingResult what = 0; what != kMouseTrackingMouseUp;) {
        if (TrackMouseLocation(GetWindowPort(s->window), &now, &what) != noErr) return;
        move_thumb(*s, on_track(grip + now.h));
    }
}

void key_dialog_slider(DialogRef dialog, int16_t item, const EventRecord& event) {
    const auto found =
        std::ranges::find_if(in_dialogs, [&](const slider* one) { return one->dialog == dialog && one->item == item; });
    if (found == in_dialogs.end() || (event.what != keyDown && event.what != autoKey)) return;
    slider* s = *found;
    // A key that comes this far is not a figure for the number, so the typing is over.
    typing = {};
    // Set even when nothing can move, because track_slider is called for this event next and must
    // not use the pointer's place.
    s->moved_by_key = true;
    if (!s->value || s->disabled) return;
    enum { kHome = 1, kEnd = 4, kLeft = 28, kRight, kUp, kDown };
    // A hundredth of the range, with Shift a tenth: 655.36 or 6553.6 for 0 to 65536.
    const double step = (static_cast<double>(s->maximum) - s->minimum) / (event.modifiers & shiftKey ? 10 : 100);
    const int character = static_cast<int>(event.message & charCodeMask);
    double value = *s->value;
    if (character == kHome) value = s->minimum;
    if (character == kEnd) value = s->maximum;
    if (character == kLeft || character == kDown) value -= step;
    if (character == kRight || character == kUp) value += step;
    // Held within the limits while still a double, so the conversion can't overflow.
    set_slider(s, static_cast<int32_t>(std::clamp<double>(value, s->minimum, s->maximum)));
    if (s->changed) s->changed();
}

bool is_typing_into_dialog_slider(DialogRef dialog) {
    // The focus is asked as well, since typing stays set until the next drawing after the keyboard
    // has gone.
    return typing.into && typing.into->dialog == dialog && has_keys(*typing.into);
}

void end_typing_into_dialog_slider() {
    // Cleared before drawing, so that draw_readout shows the value instead of the typed text.
    slider* s = std::exchange(typing, {}).into;
    if (!s) return;
    const InWindow drawing(*s);
    draw_readout(*s);
}

// False leaves the event to others: commands, characters that are neither figures nor Backspace,
// and keys for a slider without value or report.
bool type_into_dialog_slider(DialogRef dialog, const EventRecord& event, int16_t* item) {
    if ((event.what != keyDown && event.what != autoKey) || event.modifiers & (cmdKey | controlKey)) return false;
    const auto character = static_cast<char>(event.message & charCodeMask);
    if (character != kBackspaceCharacter && kFigures.find(character) == kFigures.npos) return false;
    const auto found =
        std::ranges::find_if(in_dialogs, [&](const slider* one) { return one->dialog == dialog && has_keys(*one); });
    if (found == in_dialogs.end() || !(*found)->value || !(*found)->report || (*found)->disabled) return false;
    slider& s = **found;
    // Going to another slider starts a new text and remembers that one's value.
    if (typing.into != &s) typing = {&s, {}, *s.value};
    if (character != kBackspaceCharacter)
        typing.text += character;
    else if (!typing.text.empty())
        typing.text.pop_back();
    // A minus or a point alone is no number yet, and neither is an emptied text; the value from
    // before the typing comes back then. Typing 7 and 5 goes through 7 to 75.
    const bool is_number = typing.text.find_first_of("0123456789") != typing.text.npos;
    const double number = number_in(typing.text);
    set_slider(&s, is_number ? value_that_reads(s, number) : typing.before);
    if (number > shown_number(s, s.maximum)) tell_range(s); // a small one may get more figures
    {
        // set_slider draws the number only when the value changed, but the text can change without
        // it, as from 7 to "7.".
        const InWindow drawing(s);
        draw_readout(s);
    }
    s.moved_by_key = true;
    *item = s.item;
    if (s.changed) s.changed();
    return true;
}

// The product is taken in 32 bits, which holds for values up to 327 times 65536.
void percent_report_proc(int32_t value, unsigned char* text, bool percent_sign) {
    percent_to_pstring(static_cast<int16_t>(std::lround(value * 100 / 65536.0)), text, percent_sign);
}
void trimmed_percent_report_proc(int32_t value, unsigned char* text, bool percent_sign) {
    percent_to_pstring_trimmed(static_cast<int16_t>(std::lround(value * 100 / 65536.0)), text, percent_sign);
}
void integer_pixels_report_proc(int32_t value, unsigned char* text, bool) {
    // Rounds to the nearest pixel: 98304 is 1.5 and reads 2 px. The sum is taken in 64 bits, so
    // the largest value doesn't overflow.
    SetPascal(text, std::to_string((int64_t{value} + 32768) >> 16) + " px");
}
void f41_report_proc(int32_t value, unsigned char* text, bool) { report_decimals(value, text, "%4.1f"); }
void f42_report_proc(int32_t value, unsigned char* text, bool) { report_decimals(value, text, "%4.2f"); }
void f43_report_proc(int32_t value, unsigned char* text, bool) { report_decimals(value, text, "%4.3f"); }

// Returns this text's width and raises slider_space to it if wider. After a run of calls
// slider_space holds the widest title, the room to leave beside the sliders.
int16_t slider_space_ind(int16_t list, int16_t index, int16_t font, int16_t size) {
    Str255 text = {};
    GetIndString(text, list, index);
    const int16_t width = width_of(text, font, size);
    slider_space = std::max(slider_space, width);
    return width;
}
