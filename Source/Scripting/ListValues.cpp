/*
 * Turns the value behind a script row into readable text and, once it has been changed in a
 * dialog, into the bytes to be stored. Both public functions read through read_value, which puts
 * the channel back where it stood. with_number ties the kind of a row to its stored type and
 * scale, so that reading and storing a number agree. Between the two a number travels as a double
 * in natural units and a string as plain text. edit_row_value only answers the new bytes; writing
 * them into the script is left to the caller.
 */
#include "Source/Scripting/ListValues.h"

#include "Platform/Basics/Rounding.h"
#include "Platform/Basics/Text.h"
#include "Source/Core/FilledText.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Dialogs/DialogHandler.h"
#include "Source/Scripting/ItemFormat.h"
#include "Source/Scripting/SessionChannel.h"

#include <cctype>
#include <cmath>
#include <cstdio>

namespace {

using enum RowKind;
using Bytes = std::vector<uint8_t>;

constexpr int16_t kOff = 107, kOn = 108, kColourFormat = 109;
constexpr int16_t kValueNames = 24;
constexpr int16_t kValue = 3, kLabel = 4; // items of the dialogs

// Calls `use` with a number of the type in which the row's value is stored, its item type, and what 1 is in it.
template <class Use>
auto with_number(RowKind kind, Use use) {
    // The function has one deduced return type, so `use` must answer the same type for each kind
    // of number.
    switch (kind) {
    case ByteCheckBox:
        return use(uint8_t{}, kItemBytes, 1.0);
    case FixedSlider:
    case RowKind::Fixed:
        return use(int32_t{}, kItemLongs, 0x1p16);
    case RowKind::Fract:
        return use(int32_t{}, kItemLongs, 0x1p30);
    case Long:
    case Colour:
        return use(int32_t{}, kItemLongs, 1.0);
    case Float:
    case FloatSlider:
        return use(float{}, kItemLongs, 1.0);
    case Double:
    case DoubleSlider:
        return use(double{}, kItemDouble, 1.0);
    // CheckBox, RadioButtons and Popup come here and take 16 bits. A new kind of another size
    // needs its own case, or too few or too many bytes would be read.
    default:
        return use(int16_t{}, kItemShorts, 1.0);
    }
}

// Fixed and Fract lie in an integer as well, but 1 is 65536 or 2^30 there, so they can hold
// fractions and must not be shown with "%.0f".
bool is_whole(RowKind kind) {
    return with_number(kind, [](auto n, int16_t, double one) { return std::is_integral_v<decltype(n)> && one == 1; });
}
bool has_value(RowKind kind) {
    return kind != Command && kind != Parameter && kind != WordString && kind != StringBlock;
}

Bytes stored_number(RowKind kind, double value) {
    return with_number(kind, [value](auto n, int16_t type, double one) {
        using T = decltype(n);
        // Rounds to the nearest stored step, halves upwards: 1.5 in a Fixed row is 98304.5 before
        // floor and 98304 after it, and -2.5 in a Long row becomes -2.
        if constexpr (std::is_integral_v<T>)
            n = static_cast<T>(Truncate<int32_t>(std::floor(value * one + 0.5)));
        else
            n = static_cast<T>(value);
        Bytes stored;
        store_item(stored, &n, sizeof n, type);
        return stored;
    });
}

// Just one of the two is filled: the text for a PascalString, the number for other kinds.
struct Value {
    double number = 0;
    std::string text;
};

Value read_value(const script_list_element& row, session_channel* channel) {
    const int32_t place = get_session_offset(channel);
    Value value;
    session_address(channel, row.offset);
    if (row.kind == PascalString) {
        Str255 text;
        session_get_pstring2(channel, text);
        value.text = TextOf(text);
    } else {
        // Undoes the scale of stored_number: 98304 in a Fixed row reads as 1.5.
        value.number = with_number(row.kind, [channel](auto n, int16_t type, double one) {
            session_get_bytes(channel, &n, sizeof n, type);
            return static_cast<double>(n) / one;
        });
    }
    // Seeking to the row's offset and reading there move the channel, so the caller's place has to
    // be restored.
    session_address(channel, place);
    return value;
}

std::string number_text(RowKind kind, double number) {
    char text[32];
    // Seven digits suit a float: a third reads 0.3333333. A double can hold more, so the text
    // can't replace the number it came from.
    std::snprintf(text, sizeof text, is_whole(kind) ? "%.0f" : "%.7g", number);
    return text;
}

// Index 0 is the highest of the three bytes: 0xFF8000 gives 255, 128 and 0.
int channel_of(double colour, int index) { return static_cast<int32_t>(colour) >> (16 - 8 * index) & 0xFF; }

std::string value_text(const script_list_element& row, const Value& value) {
    const auto whole = static_cast<int16_t>(Truncate<int32_t>(value.number));
    std::string named;
    // An empty string gives an empty text, which makes row_text show the label alone.
    if (row.kind == PascalString) return value.text.empty() ? named : '"' + value.text + '"';
    if (row.kind == ByteCheckBox || row.kind == CheckBox) return IndexedString(kTextList, whole ? kOn : kOff);
    if (row.kind == Colour) {
        const auto channel = [&](int i) { return std::to_string(channel_of(value.number, i)); };
        named = filled_text(IndexedString(kTextList, kColourFormat), {channel(0), channel(1), channel(2)});
    } else if (row.kind == RadioButtons) {
        // row.label is the place of the first choice's name in the string list: with 5 there, the
        // value 2 takes string 7.
        named = IndexedString(kValueNames, static_cast<int16_t>(row.label + whole));
    } else if (row.kind == RowKind::Popup) {
        // The stored value is the item number less first_item: with first_item 1, the value 0 is
        // the first item.
        named = menu_item_texts(row.label, whole + row.first_item).second;
    }
    // A choice without a name falls back to its number instead of showing nothing.
    return named.empty() ? number_text(row.kind, value.number) : named;
}

// --- Dialogs

class ValueDialog : public CDialogHandler {
protected:
    explicit ValueDialog(int16_t id) : CDialogHandler(id, nullptr) {}

    void Propose(const std::string& label, const std::string& text) {
        SetText(kLabel, PStr(label));
        SetText(kValue, PStr(text));
        // Selects the whole text, so that typing replaces it.
        SelectDialogItemText(Dialog(), kValue, 0, INT16_MAX);
    }
    // Beeps unless there is a number, within the range if that is one.
    bool TakeNumber(int16_t item, double min, double max, double& number) const {
        // sscanf takes the number at the start and ignores the rest, so "12 px" is 12. It also
        // accepts inf and nan, which isfinite turns away.
        const bool good = std::sscanf(TextIn(item).c_str(), "%lf", &number) == 1 && std::isfinite(number) &&
                          (min >= max || (number >= min && number <= max));
        if (!good) SysBeep(1);
        return good;
    }
};

struct CheckDialog : ValueDialog {
    bool on;
    CheckDialog(const unsigned char* label, bool value) : ValueDialog(310), on(value) {
        if (!Dialog()) return;
        SetControlTitle(reinterpret_cast<ControlRef>(GetHandle(kValue)), label);
        SetControlValue(kValue, on);
    }
    DialogChoice OnEvent(int16_t item, const EventRecord&) override {
        // The Dialog Manager reports a click on a check box but doesn't flip it. The state is kept
        // in `on`, which ask_number reads afterwards.
        if (item == kValue) SetControlValue(item, on = !on);
        return DialogChoice::None;
    }
};

struct NumberDialog : ValueDialog {
    double min, max, number;
    std::string before;
    NumberDialog(const script_list_element& row, double value, double lowest, double highest)
        : ValueDialog(lowest < highest ? 312 : 311), min(lowest), max(highest), number(value),
          before(number_text(row.kind, value)) {
        if (!Dialog()) return;
        ParamText(PStr(number_text(row.kind, min)), PStr(number_text(row.kind, max)), nullptr, nullptr);
        Propose(std::string(TextOf(row.name)), before);
    }
    // What was recorded may lie beyond the range, and has more digits than are shown.
    bool OnOk() override { return TextIn(kValue) == before || TakeNumber(kValue, min, max, number); }
};

struct ColourDialog : ValueDialog {
    int32_t colour = 0;
    explicit ColourDialog(double value) : ValueDialog(313) {
        if (!Dialog()) return;
        // The parts are items 3, 4 and 5. kLabel is thus the second part here, which is why
        // Propose isn't used.
        for (int16_t i = 0; i < 3; ++i)
            PutLong(static_cast<int16_t>(kValue + i), channel_of(value, i));
        SelectDialogItemText(Dialog(), kValue, 0, INT16_MAX);
    }
    bool OnOk() override {
        // Starts afresh, since an OK that was refused leaves the parts before the bad one in
        // colour.
        colour = 0;
        for (int16_t item = kValue; item < kValue + 3; ++item) {
            double part = 0;
            if (!TakeNumber(item, 0, 255, part)) return false;
            // Puts the highest byte first: 255, 128, 0 give 0xFF8000. A fraction is cut off, so
            // 12.7 counts as 12.
            colour = colour << 8 | static_cast<int32_t>(part);
        }
        return true;
    }
};

struct StringDialog : ValueDialog {
    Bytes stored;
    StringDialog(const unsigned char* label, const std::string& text) : ValueDialog(314) {
        if (Dialog()) Propose(std::string(TextOf(label)), text);
    }
    bool OnOk() override {
        const std::string text = TextIn(kValue);
        // The length byte comes first, and a zero it doesn't count makes the total even: "ab"
        // becomes 2, a, b, 0, but "abc" just 3, a, b, c.
        stored.assign(1, static_cast<uint8_t>(text.size()));
        stored.insert(stored.end(), text.begin(), text.end());
        if (stored.size() % 2) stored.push_back(0);
        return true;
    }
};

std::pair<double, double> range_of(const script_list_element& row) {
    if (row.kind == RadioButtons) return {0, row.detail - 1};
    // Items 1 to detail, less first_item: five items with first_item 1 allow 0 to 4.
    if (row.kind == RowKind::Popup) return {1 - row.first_item, row.detail - row.first_item};
    return {row.min, row.max};
}

// Cancelling answers nothing rather than 0, as 0 is a valid value and also stands for a box that
// is off.
std::optional<double> ask_number(const script_list_element& row, double value) {
    if (row.kind == ByteCheckBox || row.kind == CheckBox) {
        CheckDialog dialog(row.name, value != 0);
        return dialog.DoModal() ? std::optional<double>(dialog.on) : std::nullopt;
    }
    if (row.kind == Colour) {
        ColourDialog dialog(value);
        return dialog.DoModal() ? std::optional<double>(dialog.colour) : std::nullopt;
    }
    const auto [min, max] = range_of(row);
    NumberDialog dialog(row, value, min, max);
    return dialog.DoModal() ? std::optional(dialog.number) : std::nullopt;
}

} // namespace

std::string row_text(const script_list_element& row, session_channel* channel) {
    const std::string label(TextOf(row.name));
    if (!has_value(row.kind)) return label;
    const std::string value = value_text(row, read_value(row, channel));
    if (value.empty()) return label;
    // A radio button's name says enough without the label, a bare number doesn't, and a digit at
    // the end is the sign of one. back() needs the return for an empty value above.
    const bool named = row.kind == RadioButtons && !std::isdigit(static_cast<unsigned char>(value.back()));
    return named || (row.kind == Colour && (label == "Value" || label == "Colour")) ? value : label + ' ' + value;
}

std::optional<Bytes> edit_row_value(const script_list_element& row, session_channel* channel) {
    if (!has_value(row.kind)) return std::nullopt;
    const Value value = read_value(row, channel);
    if (row.kind == PascalString) {
        StringDialog dialog(row.name, value.text);
        return dialog.DoModal() ? std::optional(dialog.stored) : std::nullopt;
    }
    const std::optional<double> number = ask_number(row, value.number);
    return number ? std::optional(stored_number(row.kind, *number)) : std::nullopt;
}
