/*
 * Turns the text of dialog items into numbers and back. The strict readers check characters and
 * range and write the caller's value only on success, while the Q readers settle for 0. Reading
 * turns commas into points first, because the scanner below knows no other sign; writing passes
 * the text through fix_decimal. EditControlHelper joins both ways for the arrow keys: it reads the
 * field in its unit, steps and clamps in pixels, and writes the result back.
 */
#include "Source/Dialogs/NumericFields.h"

#include "Platform/Basics/Text.h"
#include "Platform/Controls/Controls.h"
#include "Platform/Events/Keys.h"
#include "Source/Core/Utilities.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/DialogUtilities.h"
#include "Source/Dialogs/LengthUnits.h"

#include <algorithm>
#include <charconv>
#include <cmath>

namespace {

constexpr int16_t kNoWholeNumber = 12, kOutOfRange = 13, kWholeOutOfRange = 85, kNoNumber = 87;

// The number at the beginning of a text; "inf" and "nan" are words here.
double Scan(std::string_view text) {
    // Stays 0 when from_chars finds no number or one beyond a double. The text is cut at the first
    // foreign character, so "50%" gives 50 and "inf" leaves nothing to read. The plus has to go
    // because from_chars doesn't take one.
    double value = 0;
    text = text.substr(0, text.find_first_not_of("0123456789.eE+-"));
    if (text.starts_with('+')) text.remove_prefix(1);
    std::from_chars(text.data(), text.data() + text.size(), value);
    return value;
}

// Whatever stands in the field; 0 for what is no number.
double NumberIn(std::string number) {
    std::ranges::replace(number, ',', '.'); // both signs, whichever is the user's
    // A leading separator or plus makes the result 0 here, although Scan itself would read ".5" as
    // 0.5.
    return number.starts_with('.') || number.starts_with('+') ? 0 : Scan(number);
}

std::string TypedIn(Handle item) {
    Str255 text;
    GetDialogItemText(item, text);
    std::string typed(TextOf(text));
    // In a field of blanks nothing is found, and erasing up to npos leaves an empty string.
    typed.erase(0, typed.find_first_not_of(' '));
    return typed;
}

// "1,200" as "1200", and nothing else changed.
std::string WithoutThousands(std::string number) {
    // A sign goes only when exactly three digits follow it and something stands before it.
    // "1,200,000" loses the first sign, then the search goes on from the same place and finds the
    // second. "1,200.5" becomes "1200.5", as one digit after the point is no group.
    constexpr size_t kGroup = 4; // with its sign
    for (size_t sign = number.find_first_of(".,"); sign != std::string::npos; sign = number.find_first_of(".,", sign)) {
        const size_t end = std::min(number.find_first_not_of("0123456789", sign + 1), number.size());
        if (sign == 0 || end - sign != kGroup) break;
        number.erase(sign, 1);
    }
    return number;
}

void SetText(Handle item, const std::string& text) { SetDialogItemText(item, PStr(text)); }

std::string WithDecimals(double value, int decimals) {
    // The largest double has 309 digits before its point, so sign, point and the usual few
    // decimals fit too.
    char text[400];
    std::snprintf(text, sizeof text, "%.*f", decimals, value);
    fix_decimal(text);
    return text;
}

// Some of the messages tell the range.
void StopWith(int16_t message, double minimum, double maximum) {
    // The limits go into places 0 and 1 before the alert opens, because its text takes them from
    // there. Six significant digits keep a limit of 0.5 as "0.5" and one of 100 as "100".
    for (const auto& [place, limit] : {std::pair{0, minimum}, {1, maximum}}) {
        char text[40];
        std::snprintf(text, sizeof text, "%.6g", limit);
        fix_decimal(text);
        ParamTextUTF8(place, text);
    }
    stop_alert(message);
}

// Shared by the 16-bit and 32-bit readers; the type of the value also decides which numbers
// overflow. A refusal selects the text so that the user can type over it, except with an open
// range, where it only returns false.
template <class Number>
bool GetWholeNumber(Handle item, Number* value, Number minimum, Number maximum) {
    Str255 text;
    GetDialogItemText(item, text);
    const bool silent = minimum > maximum;
    const auto refuse = [&](int16_t message) {
        if (silent) return false;
        StopWith(message, minimum, maximum);
        SelectItemText(item);
        return false;
    };
    // A minus is accepted until the first digit, so "5-3" fails here. "--5" gets through the loop
    // and is refused by from_chars below. Blanks are dropped wherever they stand: "1 200" is 1200.
    bool digits = false;
    for (const char c : TextOf(text)) {
        if (c >= '0' && c <= '9')
            digits = true;
        else if (c != ' ' && (c != '-' || digits))
            return refuse(kNoWholeNumber);
    }
    if (!digits) return refuse(kNoWholeNumber);
    std::string written(TextOf(text));
    std::erase(written, ' ');
    Number number = 0;
    const std::errc error = std::from_chars(written.data(), written.data() + written.size(), number).ec;
    if (error == std::errc::invalid_argument) return refuse(kNoWholeNumber);
    // Overflow is refused even when the range is open, as there is no value to store: 40000 for an
    // int16_t returns false.
    if (error != std::errc() || (!silent && (number < minimum || number > maximum))) return refuse(kWholeOutOfRange);
    *value = number;
    return true;
}

} // namespace

// A unit with a positive per_inch covers resolution / per_inch pixels. With 2.54 to the inch and a
// resolution of 72, 144 pixels are 5.08 units. Other units leave the number as it is. For percent
// the reference must not be 0, as it is the divisor.
double pixels2units(double pixels, int16_t unit, double resolution, double reference) {
    if (unit == LengthUnit::Percent) return pixels * 100 / reference;
    const double per_inch = length_unit(unit).per_inch;
    return per_inch > 0 ? pixels / (resolution / per_inch) : pixels;
}

// The inverse of pixels2units for the same unit, resolution and reference: 5.08 units become 144
// pixels again.
double units2pixels(double value, int16_t unit, double resolution, double reference) {
    if (unit == LengthUnit::Percent) return value * reference / 100;
    const double per_inch = length_unit(unit).per_inch;
    return per_inch > 0 ? value * (resolution / per_inch) : value;
}

// The text is length-prefixed. After the commas have become points, a second point is refused, so
// "1,200.5" is no number here. An empty text passes the character test and reads as 0, which then
// has to lie in the range. A percent sign is allowed and ends the number.
bool GetDoubleFromString(const unsigned char* text, double* value, double minimum, double maximum, bool alert) {
    const bool anything = minimum > maximum;
    const auto refuse = [&](int16_t message) {
        if (alert && !anything) StopWith(message, minimum, maximum);
        return false;
    };
    std::string number(TextOf(text));
    number.erase(0, number.find_first_not_of(' '));
    std::ranges::replace(number, ',', '.'); // both signs, whichever is the user's
    if (number.find_first_not_of("0123456789.eE+-%") != std::string::npos || std::ranges::count(number, '.') > 1)
        return refuse(kNoNumber);
    const double read = Scan(number);
    if (!anything && !(read >= minimum && read <= maximum)) return refuse(kOutOfRange);
    *value = read;
    return true;
}

bool GetDoubleIText(Handle item, double* value, double minimum, double maximum, bool alert) {
    Str255 text;
    GetDialogItemText(item, text);
    if (GetDoubleFromString(text, value, minimum, maximum, alert)) return true;
    // The text is selected after any refusal when alert is set, even with an open range, where no
    // message came before.
    if (alert) SelectItemText(item);
    return false;
}

bool GetLongIText(Handle item, int32_t* value, int32_t minimum, int32_t maximum) {
    return GetWholeNumber(item, value, minimum, maximum);
}

bool GetShortIText(Handle item, int16_t* value, int16_t minimum, int16_t maximum) {
    return GetWholeNumber(item, value, minimum, maximum);
}

double QGetDoubleIText(Handle item) { return NumberIn(TypedIn(item)); }

// Only pixels lose their thousands signs. In other units "1,200" has a decimal comma and reads as
// 1.2.
double QGetLengthIText(Handle item, int16_t unit) {
    return NumberIn(unit == LengthUnit::Pixels ? WithoutThousands(TypedIn(item)) : TypedIn(item));
}

void PutDoubleIText(Handle item, double value) { SetText(item, WithDecimals(value, 1)); }
void PutDoubleITextPrec(Handle item, double value, int16_t decimals) { SetText(item, WithDecimals(value, decimals)); }
// The zeros are removed in the characters themselves, while the string keeps its old size. Passing
// c_str() takes the text just up to its new end.
void PutTrimmedIText(Handle item, double value, int16_t decimals) {
    std::string text = WithDecimals(value, decimals);
    remove_trailing_zeros(text.data());
    SetText(item, text.c_str());
}
void PutLongIText(Handle item, int32_t value) { SetText(item, std::to_string(value)); }

void PutDoubleUText(Handle item, double value, int16_t unit) {
    if (unit == LengthUnit::Pixels) return PutLongIText(item, static_cast<int32_t>(std::lround(value)));
    std::string text = WithDecimals(value, 3);
    // One decimal is always left: "2.500" becomes "2.5" and "2.000" becomes "2.0". The comparison
    // needs the same sign that fix_decimal has put into the text.
    while (text.back() == '0' && text[text.size() - 2] != GetDecimalPoint())
        text.pop_back();
    SetText(item, text);
}

Handle ItemText(DialogRef dialog, int16_t item) {
    Handle text = nullptr;
    GetDialogItem(dialog, item, nullptr, &text, nullptr);
    return text;
}

void RefuseLetters(DialogRef dialog, int16_t item) {
    const ControlKeyFilterUPP filter = [](ControlRef, int16_t*, int16_t* character, EventModifiers* modifiers) {
        // Keys with Command or Option and control characters, among them the arrows, Return and
        // Backspace, must pass, or the field could no longer be edited or left by key. An "e"
        // can't be typed, although the readers understand "1e3".
        const bool commands = *modifiers & (cmdKey | optionKey) || *character < ' ' || *character == kDeleteCharacter;
        const bool belongs =
            std::string_view("0123456789.,+-% ").find(static_cast<char>(*character)) != std::string::npos;
        return commands || belongs ? kControlKeyFilterPassKey : kControlKeyFilterBlockKey;
    };
    ControlRef field = nullptr;
    if (GetDialogItemAsControl(dialog, item, &field) == noErr)
        SetControlData(field, kControlEntireControl, kControlEditTextKeyFilterTag, sizeof filter, &filter);
}

void EditControlHelper::TrapUpDownArrow(int16_t item, int32_t minimum, int32_t maximum, int32_t step) {
    RefuseLetters(dialog, item);
    fields.push_back({item, true, double(minimum), double(maximum), double(step), nullptr, nullptr});
}

// The two pointers are kept, not their values, so that a change of unit in the dialog counts at
// the next key. What they point to must live as long as the helper is used.
void EditControlHelper::TrapUpDownArrow(int16_t item, double minimum, double maximum, double step, const int16_t* unit,
                                        const double* resolution) {
    RefuseLetters(dialog, item);
    fields.push_back({item, false, minimum, maximum, step, unit, resolution});
}

bool EditControlHelper::HandleEvent(int16_t item, const EventRecord& event) {
    constexpr int kUp = 0x7E, kDown = 0x7D;
    // The virtual key code lies in bits 8 to 15 of the message.
    const int key = static_cast<int>(event.message >> 8 & 0xFF);
    if ((event.what != keyDown && event.what != autoKey) || (key != kUp && key != kDown)) return false;
    const auto field = std::ranges::find(fields, item, &Field::item);
    if (field == fields.end()) return false;

    // Percent, or a field without unit and resolution, is stepped as the plain number it shows.
    // This also keeps Percent out of the conversions below, where the value stands in for a
    // reference that is then not used.
    const bool length = field->unit && field->resolution && *field->unit != LengthUnit::Percent;
    const int16_t unit = length ? *field->unit : int16_t{LengthUnit::Pixels};
    const double resolution = field->resolution ? *field->resolution : 1;
    const auto shown = [&](double pixels) { return pixels2units(pixels, unit, resolution, pixels); };
    const Handle text = ItemText(dialog, item);
    double value = 0;
    // Text that is no number or lies outside the range is left alone, and the key is reported as
    // not handled. A length is then read again, because this check takes "1,200" as 1.2, while in
    // pixels it means 1200.
    if (!GetDoubleIText(text, &value, shown(field->minimum), shown(field->maximum), false)) return false;
    if (length) value = QGetLengthIText(text, unit);
    // Stepping happens in pixels, whatever is shown. With 2.54 units to the inch, a resolution of
    // 72 and a step of 1, Up turns 5.08 into 144 pixels, then 145, and shows 5.115.
    value = units2pixels(value, unit, resolution, value) + (key == kUp ? field->step : -field->step);
    value = shown(std::clamp(value, field->minimum, field->maximum));
    if (field->whole)
        PutLongIText(text, static_cast<int32_t>(value));
    else
        PutDoubleUText(text, value, length ? unit : int16_t{0}); // keeps what decimals there are
    SelectDialogItemText(dialog, item, 0, 32767);
    return true;
}
