// The values of brush fields as texts.
#include "Platform/Basics/Text.h"
#include "Source/BrushLibrary/BrushFields.h"
#include "Source/Core/XmlText.h"

#include <algorithm>
#include <charconv>

namespace {

// Angles are held in radians and written in degrees.
constexpr float degrees_to_radians = 0.017453292f;

// What is wrong with a text, by the number of its message.
enum Message : int16_t {
    // No message has the number 0, since the readers answer 0 for success.
    kBoolean = 5,
    kHexDigit = 41,
    kHexTooLong = 42,
    kCodeTooShort = 43,
    kCodeTooLong = 44,
    kColor = 49,
    kExponent = 50,
    kFloat = 51,
    kIntegerRange = 52,
    kInteger = 53,
};

// Joins lambdas into one visitor. A lambda for an exact member type wins over the one that takes
// `auto`, so floats, bools and PrivateData have their own case and the generic one gets the rest.
template <typename... F>
struct Cases : F... {
    using F::operator()...;
};

std::string decimals(float value, int places) {
    char text[80];
    const auto end =
        std::to_chars(text, text + sizeof text, static_cast<double>(value), std::chars_format::fixed, places);
    std::string out(text, end.ptr);
    const size_t last = out.find_last_not_of('0');
    // When the last character that isn't a zero is the point, one zero after it is kept; for
    // "2.000" that is index 1, so the length becomes 3.
    out.resize(out[last] == '.' ? last + 2 : last + 1);
    return out;
}

std::string code_text(uint32_t code) {
    char text[4];
    // The highest byte comes first: 0x41424344 gives "ABCD".
    for (int i = 0; i < 4; ++i)
        text[i] = static_cast<char>(code >> (24 - 8 * i));
    // Bytes outside printable ASCII become spaces, so such a code doesn't read back as the same
    // number.
    for (char& c : text)
        if (c < 32 || c > 126) c = ' ';
    return TextForXml({text, 4});
}

// Red is in bits 16 to 23 and blue lowest; the top byte is dropped. 0xFF8000 gives "(255,128,0)".
std::string rgb_text(uint32_t c) {
    return '(' + std::to_string(c >> 16 & 255) + ',' + std::to_string(c >> 8 & 255) + ',' + std::to_string(c & 255) +
           ')';
}

// Reading: each answers what is wrong, or 0.

// Digit by digit in single precision, which decides about the last bit of stored brushes.
int16_t read_float(std::string_view text, float& out) {
    // The caller passes the brush's own member, so a refused text leaves 0 in it and not the
    // former value.
    out = 0;
    float sign = 1;
    if (text.starts_with('-')) sign = -1, text.remove_prefix(1);
    const auto digit = [&] { return !text.empty() && text[0] >= '0' && text[0] <= '9'; };

    float value = 0, scale = 1;
    // At least one digit is needed on either side of the point: "5." and ".5" pass, "-" and "."
    // don't.
    bool any = false;
    for (; digit(); text.remove_prefix(1), any = true)
        value = value * 10 + static_cast<float>(text[0] - '0');
    if (text.starts_with('.'))
        for (text.remove_prefix(1); digit(); text.remove_prefix(1), any = true) {
            scale *= 0.1f;
            value += static_cast<float>(text[0] - '0') * scale;
        }
    if (!any) return kFloat;
    value *= sign;

    // The exponent may have a minus but no plus, so "1e+5" is refused.
    if (text.starts_with('e') || text.starts_with('E')) {
        text.remove_prefix(1);
        float factor = 10;
        if (text.starts_with('-')) factor = 0.1f, text.remove_prefix(1);
        if (!digit()) return kFloat;
        int exponent = 0;
        // Held at 1000 so that a long row of digits can't overflow the int; anything that large is
        // refused below anyway.
        for (; digit(); text.remove_prefix(1))
            exponent = std::min(exponent * 10 + text[0] - '0', 1000);
        // The limit holds in both directions: 1e36 and 1e-36 are both refused.
        if (exponent > 35) return kExponent;
        while (exponent-- > 0)
            value *= factor;
    }
    // Anything left over, even a space, spoils the number.
    if (!text.empty()) return kFloat;
    out = value;
    return 0;
}

int16_t read_integer(std::string_view text, int32_t& out) {
    int32_t value = 0;
    const auto [end, problem] = std::from_chars(text.data(), text.data() + text.size(), value);
    // Text after the digits is an error of form, so it is tested before the range. A number too
    // long for 32 bits is still consumed to its end and comes out as a range error, just as 40000
    // does.
    if (end != text.data() + text.size() || problem == std::errc::invalid_argument) return kInteger;
    if (problem == std::errc::result_out_of_range || value < INT16_MIN || value > INT16_MAX) return kIntegerRange;
    out = value;
    return 0;
}

int16_t read_rgb(std::string_view text, uint32_t& out) {
    if (!text.starts_with('(')) return kColor;
    uint32_t color = 0;
    // Each round first drops the bracket or comma that the one before left standing, then reads a
    // part. As the part is a uint8_t, 256 fails by itself.
    for (const char end : {',', ',', ')'}) {
        text.remove_prefix(1);
        uint8_t part = 0;
        const auto [rest, problem] = std::from_chars(text.data(), text.data() + text.size(), part);
        text.remove_prefix(rest - text.data());
        if (problem != std::errc() || !text.starts_with(end)) return kColor;
        color = color << 8 | part;
    }
    // The closing bracket is still there and must be the last character.
    if (text.size() != 1) return kColor;
    out = color;
    return 0;
}

int16_t read_code(std::string_view text, uint32_t& out) {
    uint32_t code = 0;
    for (int i = 0; i < 4; ++i) {
        // An unprintable character within the first four gives the same message as a missing one.
        if (i >= std::ssize(text) || text[i] < 32 || text[i] > 126) return kCodeTooShort;
        code = code << 8 | static_cast<uint8_t>(text[i]);
    }
    if (text.size() > 4) return kCodeTooLong;
    out = code;
    return 0;
}

int16_t read_hex(std::string_view text, PrivateData& out) {
    // Two digits a byte, capitals only. Bytes are written as they are read, so a bad digit leaves
    // the earlier ones changed, and a text that is too long has still filled the whole array.
    for (size_t i = 0; i < 2 * sizeof out; ++i) {
        const size_t digit = i < text.size() ? std::string_view("0123456789ABCDEF").find(text[i]) : text.npos;
        if (digit == text.npos) return kHexDigit;
        uint8_t& byte = out[i / 2];
        // No clearing is needed, since two shifts push the old value out: with "A5", 0xFF becomes
        // 0xFA and then 0xA5.
        byte = static_cast<uint8_t>(byte << 4 | digit);
    }
    return text.size() > 2 * sizeof out ? kHexTooLong : 0;
}

} // namespace

std::string field_text(const BrushDefinitionRecord& brush, const BrushField& field) {
    const auto form = field.form;
    return std::visit(
        Cases{
            [](std::monostate) { return std::string(); },
            [&](float BrushDefinitionRecord::*member) {
                // Angles are rounded to a tenth of a degree; other floats take their number of
                // places from the field.
                const float value = brush.*member;
                return form.form == FieldForm::Degrees ? decimals(value * 180.0f / 3.1415927f, 1)
                                                       : decimals(value, form.decimals);
            },
            [&](bool BrushDefinitionRecord::*member) { return std::string(brush.*member ? "True" : "False"); },
            [&](PrivateData BrushDefinitionRecord::*member) {
                std::string out;
                for (const uint8_t byte : brush.*member) {
                    out += "0123456789ABCDEF"[byte >> 4];
                    out += "0123456789ABCDEF"[byte & 15];
                }
                return out;
            },
            [&](auto BrushDefinitionRecord::*member) {
                // Arrays other than PrivateData are texts, escaped for XML like the codes.
                if constexpr (std::is_array_v<std::remove_reference_t<decltype(brush.*member)>>) {
                    return TextForXml(std::string(TextOf(brush.*member)));
                } else {
                    switch (form.form) {
                    case FieldForm::Words:
                        return form.words->format(static_cast<int32_t>(brush.*member));
                    case FieldForm::Rgb:
                        return rgb_text(static_cast<uint32_t>(brush.*member));
                    case FieldForm::Code:
                        return code_text(static_cast<uint32_t>(brush.*member));
                    case FieldForm::Version:
                        // The version written is the program's current one, whatever the brush
                        // holds.
                        return std::to_string(written_brush_version);
                    default:
                        return std::to_string(brush.*member);
                    }
                }
            },
        },
        field.member);
}

static int16_t read_number(std::string_view text, const BrushField::Form& form, int32_t& number,
                           const VocabularyErrors& report) {
    uint32_t bits = 0;
    int16_t result = 0;
    switch (form.form) {
    case FieldForm::Words:
        // The vocabulary gets `report` itself, so `result` stays 0 here and the number is stored
        // as parse left it.
        form.words->parse(text, number, report);
        break;
    case FieldForm::Rgb:
        // Passes through uint32_t because a value with its top bit set would be negative as an
        // int32_t; the cast to the member's type in read_field keeps the bits.
        result = read_rgb(text, bits), number = static_cast<int32_t>(bits);
        break;
    case FieldForm::Code:
        result = read_code(text, bits), number = static_cast<int32_t>(bits);
        break;
    default:
        result = read_integer(text, number);
        break;
    }
    return result;
}

void read_field(BrushDefinitionRecord& brush, const BrushField& field, std::string_view text,
                const VocabularyErrors& report) {
    const int16_t code =
        std::visit(Cases{
                       [](std::monostate) -> int16_t { return 0; },
                       [&](float BrushDefinitionRecord::*member) -> int16_t {
                           const int16_t result = read_float(text, brush.*member);
                           // Done even after a failure, where the member is 0 and stays so.
                           if (field.form.form == FieldForm::Degrees) brush.*member *= degrees_to_radians;
                           return result;
                       },
                       [&](bool BrushDefinitionRecord::*member) -> int16_t {
                           // Case matters, and a refused text leaves the member as it was.
                           if (text != "True" && text != "False") return kBoolean;
                           brush.*member = text == "True";
                           return 0;
                       },
                       [&](PrivateData BrushDefinitionRecord::*member) { return read_hex(text, brush.*member); },
                       [&](auto BrushDefinitionRecord::*member) -> int16_t {
                           using Value = std::remove_reference_t<decltype(brush.*member)>;
                           if constexpr (std::is_array_v<Value>) {
                               // One byte of the array is kept for the length that a Pascal string
                               // starts with.
                               PascalFromUTF8(brush.*member, text, sizeof(Value) - 1);
                               return 0;
                           } else {
                               int32_t number = 0;
                               const int16_t result = read_number(text, field.form, number, report);
                               // Unlike a float, a number that is refused leaves the former value
                               // in place.
                               if (result == 0) brush.*member = static_cast<Value>(number);
                               return result;
                           }
                       },
                   },
                   field.member);
    // The message is sent once the field has been dealt with; the caller isn't told in any other
    // way.
    if (code != 0) report(code);
}

void set_missing_field(BrushDefinitionRecord& brush, const BrushField& field) {
    std::visit(Cases{[](std::monostate) {},
                     [&](auto BrushDefinitionRecord::*member) {
                         using Value = std::remove_reference_t<decltype(brush.*member)>;
                         // Arrays, PrivateData among them, keep what they hold, as a single number
                         // can't stand for them. For angles the default is given in degrees and is
                         // converted just below, as in read_field.
                         if constexpr (!std::is_array_v<Value>) brush.*member = static_cast<Value>(field.missing);
                         if constexpr (std::is_same_v<Value, float>)
                             if (field.form.form == FieldForm::Degrees) brush.*member *= degrees_to_radians;
                     }},
               field.member);
}
