/*
 * Handles tokens that are described by tables of fields, so that one set of loops can parse,
 * record, read, print and list them. A field names its type, its place in a struct of values and
 * its keyword. In parse mode text fills the struct, which is then recorded behind a header; in the
 * other modes the struct is filled from the session, then printed, listed or left to the caller to
 * act on. Text order and stored order may differ, while the stored form is the same in writing,
 * measuring and reading. Parameters are handled singly, without a struct.
 */
#include "Source/Scripting/TokenFields.h"

#include "Platform/Basics/Rounding.h"
#include "Platform/Basics/Text.h"
#include "Source/Scripting/ScriptList.h"
#include "Source/Scripting/SessionChannel.h"
#include "Source/Scripting/TextWriter.h"
#include "Source/Scripting/Vocabulary.h"

#include <cstdio>
#include <cstring>

namespace {

// Nothing checks T against the field: the table's type and offset must match the struct. For a
// string it gives the length byte, with the characters behind it.
template <typename T>
T& value_of(const token_field& field, void* values) {
    return *reinterpret_cast<T*>(static_cast<char*>(values) + field.offset);
}
template <typename T>
const T& value_of(const token_field& field, const void* values) {
    return *reinterpret_cast<const T*>(static_cast<const char*>(values) + field.offset);
}

struct stored_form {
    int32_t size;
    int16_t type;
};
stored_form form_of(const token_field& field) {
    switch (field.type) {
    case kShortField:
        return {2, kItemShorts};
    case kDoubleField:
        return {kStoredDoubleSize, kItemDouble};
    case kStringField:
        // A string has no fixed size; size_of takes it from the string itself.
        return {0, kItemBytes};
    default:
        // Long, fixed, fract, float and colour fields all take 4 bytes.
        return {4, kItemLongs};
    }
}

// For a string the value must already be in the struct, so when reading this may be asked only
// after read_field.
int32_t size_of(const token_field& field, const void* values) {
    return field.type == kStringField ? padded_string_size(&value_of<unsigned char>(field, values))
                                      : form_of(field).size;
}

// --- Text

// Until one answers false.
template <typename Work>
bool for_each_in_text(std::span<const token_field> fields, Work work) {
    // Leading fields come first in text, then the others, each group in table order. Parsing and
    // printing both go through here, so they agree; the stored order is the table's alone.
    for (const bool leads : {true, false})
        for (const token_field& field : fields)
            if (field.leads == leads && !work(field)) return false;
    return true;
}

// A Fract has 30 bits behind the point, so 1.0 is 1073741824.
constexpr double kFractUnit = 1 << 30;

bool parse_colour(char** cursor, uint32_t& colour, const char* suffix) {
    const auto channel = [&](std::string name, int16_t& value) {
        // The suffix tells several colours on one line apart: with "2" the words are red2, green2
        // and blue2.
        return kw_short(cursor, name.append(suffix ? suffix : "").c_str(), &value, 0, 255);
    };
    int16_t red = 0, green = 0, blue = 0;
    if (!channel("red", red) || !channel("green", green) || !channel("blue", blue)) return false;
    // The parts were limited to 0 to 255, so they can't run into each other. Red 255, green 128
    // and blue 0 give 0xFF8000.
    colour = static_cast<uint32_t>(red << 16 | green << 8 | blue);
    return true;
}

std::string printed_colour(uint32_t colour, const char* suffix) {
    if (!suffix) suffix = "";
    // Without a suffix the longest text has 26 characters, which leaves room for a suffix of up to
    // 12, as it is used three times.
    char text[64];
    std::snprintf(text, sizeof text, "red%s %u green%s %u blue%s %u", suffix, colour >> 16 & 0xFF, suffix,
                  colour >> 8 & 0xFF, suffix, colour & 0xFF);
    return text;
}

bool parse_field(const token_field& field, void* values, char** cursor) {
    const char* keyword = field.keyword;
    // Words are read one at a time and hold no blanks, so a keyword of two is split: the first
    // must come now, the second is treated as the keyword below. More than two words would never
    // match.
    if (const char* blank = keyword ? std::strchr(keyword, ' ') : nullptr) {
        if (!kw_next(cursor, std::string(keyword, blank).c_str())) return false;
        keyword = blank + 1;
    }
    if (field.optional) {
        skwhit(cursor);
        // An optional field that isn't there keeps the value the caller put into the struct, which
        // serves as its default.
        if (**cursor == '\r') return true;
        // Another word means that the field is absent, which is fine; only an error set by
        // kw_optional ends the parsing.
        if (keyword && !kw_optional(cursor, keyword)) return !err_abort;
        // The keyword has been read by now, so the calls below must take the value alone.
        keyword = nullptr;
    }
    const double min = field.min, max = field.max;
    switch (field.type) {
    case kShortField:
        return kw_short(cursor, keyword, &value_of<int16_t>(field, values), static_cast<int16_t>(min),
                        static_cast<int16_t>(max));
    case kLongField:
        return kw_long(cursor, keyword, &value_of<int32_t>(field, values), static_cast<int32_t>(min),
                       static_cast<int32_t>(max));
    case kFixedField:
        return kw_fixed(cursor, keyword, &value_of<Fixed>(field, values), min, max);
    // Read as a double and limited there, then scaled: 0.5 becomes 536870912.
    case kFractField: {
        double value = 0;
        if (!kw_double(cursor, keyword, &value, min, max)) return false;
        value_of<Fract>(field, values) = Truncate(value * kFractUnit);
        return true;
    }
    case kFloatField:
        return kw_float(cursor, keyword, &value_of<float>(field, values), static_cast<float>(min),
                        static_cast<float>(max));
    case kDoubleField:
        return kw_double(cursor, keyword, &value_of<double>(field, values), min, max);
    case kColourField:
        return (!keyword || kw_next(cursor, keyword)) &&
               parse_colour(cursor, value_of<uint32_t>(field, values), field.format);
    case kStringField:
        return (!keyword || kw_next(cursor, keyword)) && input_qstring(cursor, &value_of<unsigned char>(field, values));
    }
    return false;
}

std::string printed(const token_field& field, const void* values) {
    char text[64];
    // A field's own format replaces the usual one and must suit what is passed: an int for short
    // and long fields, a double for the others. The text is cut at 63 characters. Blanks from a
    // padded width do no harm, since the reader skips them.
    const auto print = [&](const char* usual, auto value) {
        std::snprintf(text, sizeof text, field.format ? field.format : usual, value);
        return std::string(text);
    };
    switch (field.type) {
    case kShortField:
        return print("%d", value_of<int16_t>(field, values));
    case kLongField:
        return print("%d", value_of<int32_t>(field, values));
    case kFixedField:
        return print("%10.5f", value_of<Fixed>(field, values) / double{kFixedOne});
    case kFractField:
        return print("%7.5f", value_of<Fract>(field, values) / kFractUnit);
    case kFloatField:
        return print("%10.5f", double{value_of<float>(field, values)});
    case kDoubleField:
        return print("%10.5f", value_of<double>(field, values));
    case kColourField:
        // For colours the format is no printf format but the suffix of the three words.
        return printed_colour(value_of<uint32_t>(field, values), field.format);
    case kStringField:
        return quoted(std::string(TextOf(&value_of<unsigned char>(field, values))));
    }
    return {};
}

// --- Stored tokens

bool read_field(const token_field& field, void* values, session_channel* channel) {
    void* value = &value_of<char>(field, values);
    // Needs 256 bytes at the field's place in the struct, whatever the length of the string.
    if (field.type == kStringField)
        return session_get_pstring2(channel, static_cast<unsigned char*>(value)) == kSessionRead;
    const stored_form form = form_of(field);
    return session_get_bytes(channel, value, form.size, form.type) == kSessionRead;
}

void list_field(const token_field& field, const void* values, int32_t offset) {
    const auto& [label, kind, detail] = field.row;
    const auto to_short = [](double value) { return static_cast<int16_t>(value); };
    const auto to_long = [](double value) { return static_cast<int32_t>(value); };
    const auto to_fixed = [](double value) { return static_cast<Fixed>(value * kFixedOne); };
    const double min = field.min, max = field.max;
    // Set before a row is added, and cleared for fields without a row so that no earlier keyword
    // is left.
    sl_keyword = kind == list_row::kNone ? nullptr : field.keyword;
    switch (kind) {
    case list_row::kNone:
        return;
    case list_row::kCheckBox:
        return add_sl_check_box(label, offset);
    case list_row::kRadioButtons:
        return add_sl_radio_buttons(label, offset, detail);
    case list_row::kPopup:
        return add_sl_popup(label, offset, detail);
    case list_row::kPlain:
    case list_row::kSlider:
        break;
    }
    // Only short, fixed, float and double fields have sliders. The other types get their plain row
    // even when a slider is asked for.
    const bool slider = kind == list_row::kSlider;
    switch (field.type) {
    case kShortField:
        if (slider) return add_sl_slider_short(label, offset, to_short(min), to_short(max), detail);
        return add_sl_short(label, offset, to_short(min), to_short(max));
    case kLongField:
        return add_sl_long(label, offset, to_long(min), to_long(max));
    case kFixedField:
        if (slider) return add_sl_slider_fixed(label, offset, to_fixed(min), to_fixed(max), detail);
        return add_sl_Fixed(label, offset, to_fixed(min), to_fixed(max));
    case kFractField:
        return add_sl_Fract(label, offset, Truncate(min * kFractUnit), Truncate(max * kFractUnit));
    case kFloatField:
        if (slider) return add_sl_slider_float(label, offset, static_cast<float>(min), static_cast<float>(max), detail);
        return add_sl_float(label, offset, static_cast<float>(min), static_cast<float>(max));
    case kDoubleField:
        if (slider) return add_sl_slider_double(label, offset, min, max, detail);
        return add_sl_double(label, offset, min, max);
    case kColourField:
        return add_sl_Pixel(label, offset);
    case kStringField:
        // The row gets the size of the stored string with its padding, not the length of its text.
        return add_sl_pascal_string(label, offset, size_of(field, values));
    }
}

} // namespace

// Stops at the first field that fails; the fields before it have then already been changed in the
// struct. A caller that parses more of the line itself passes false for whole_line.
bool parse_fields(std::span<const token_field> fields, void* values, char** cursor, bool whole_line) {
    return for_each_in_text(fields, [&](const token_field& field) { return parse_field(field, values, cursor); }) &&
           (!whole_line || assure_eol(cursor));
}

void print_line(const char* keyword, std::span<const token_field> fields, const void* values, const char* end) {
    std::string line = keyword;
    for_each_in_text(fields, [&](const token_field& field) {
        // A keyword of two words is printed as it stands, which is what parse_field splits again.
        if (field.keyword) line.append(" ").append(field.keyword);
        line.append(" ").append(printed(field, values));
        return true;
    });
    script_output((line + end + '\n').c_str());
}

bool read_fields(std::span<const token_field> fields, void* values, session_channel* channel, bool list) {
    for (const token_field& field : fields) {
        // Taken before the read, which moves the position on: a row needs the place where its
        // value begins.
        const int32_t offset = get_session_offset(channel);
        if (!read_field(field, values, channel)) return false;
        if (list) list_field(field, values, offset);
    }
    return true;
}

// Must count just what put_fields writes, as it goes into the token's header before the fields
// follow.
int32_t stored_size(std::span<const token_field> fields, const void* values) {
    int32_t size = 0;
    for (const token_field& field : fields)
        size += size_of(field, values);
    return size;
}

void put_item(session_channel* channel, const void* data, int32_t size, int16_t type) {
    channel ? token_put_inner(channel, data, size, type) : token_put(data, size, type);
}

void put_fields(std::span<const token_field> fields, const void* values, session_channel* channel) {
    for (const token_field& field : fields) {
        const auto* value = &value_of<unsigned char>(field, values);
        if (field.type == kStringField) {
            // Cleared first, so that the padding is zero. Copying only the length byte and the
            // characters keeps leftovers behind a short string out of the session.
            unsigned char padded[257] = {};
            std::memcpy(padded, value, size_t{value[0]} + 1);
            put_item(channel, padded, padded_string_size(value), kItemBytes);
        } else {
            put_item(channel, value, form_of(field).size, form_of(field).type);
        }
    }
}

void rec_fields(int16_t token, std::span<const token_field> fields, const void* values, bool alternate,
                session_channel* channel) {
    // The length counts the header itself as well. handle_fields takes the header's size off again
    // to find where the token ends.
    const token_header header{token, alternate ? kAlternateToken : uint16_t{0},
                              kTokenHeaderSize + stored_size(fields, values)};
    put_item(channel, &header, kTokenHeaderSize, kItemHeader);
    put_fields(fields, values, channel);
}

bool handle_fields(int16_t token, std::span<const token_field> fields, void* values, int16_t mode,
                   session_channel* channel, token_header* header, char** cursor, bool alternate) {
    // The line is parsed completely before anything is recorded, so a bad line leaves no half
    // token. There is no header in this mode and it mustn't be touched.
    if (mode == kParseMode) {
        if (!parse_fields(fields, values, cursor)) return false;
        rec_fields(token, fields, values, alternate, channel);
        return true;
    }
    // Bytes of the token that are still unread; this decides which optional fields are there and
    // how much to skip at the end.
    int32_t left = header->length - kTokenHeaderSize;
    auto present = fields;
    for (const token_field& field : fields) {
        // An older or shorter token ends before its optional fields, so these must stand last in
        // the table. With a long, a short and an optional short, 6 bytes of values leave 0 after
        // two fields, and only those two are printed.
        if (field.optional && left < 2) {
            present = fields.first(static_cast<size_t>(&field - fields.data()));
            break;
        }
        const int32_t offset = get_session_offset(channel);
        if (!read_field(field, values, channel)) return false;
        left -= size_of(field, values);
        if (mode == kListMode) list_field(field, values, offset);
    }
    // A newer token may hold more than is known here.
    if (left < 0 || session_get_bytes(channel, nullptr, left, kItemBytes) != kSessionRead) return false;
    // Printed only after all was read, because leading fields come first in text wherever they are
    // stored.
    if (mode == kPrintMode) print_line(keyword_of_token(token, header->flags & kAlternateToken), present, values);
    return true;
}

bool handle_bare_token(int16_t token, int16_t mode, session_channel* channel, token_header* header, char** cursor,
                       bool alternate) {
    // With no fields the struct is never touched, so null will do for it. Any values a stored
    // token still has are skipped.
    return handle_fields(token, {}, nullptr, mode, channel, header, cursor, alternate);
}

bool handle_command(int16_t token, int16_t mode, session_channel* channel, token_header* header, char** cursor,
                    bool alternate, void (*run)()) {
    if (!handle_bare_token(token, mode, channel, header, cursor, alternate)) return false;
    // Only after the token was read to its end, so the session already stands at the next one when
    // the command runs.
    if (mode == kPlayMode) run();
    return true;
}

bool handle_parameter(const parameter_field& field, int32_t* value, int16_t mode, session_channel* channel,
                      char** cursor) {
    // Relies on the order of SliderParameterType, where the types up to kInteger are the long
    // ones.
    const bool is_long = field.text <= kInteger;
    if (mode == kParseMode) {
        if (is_long)
            input_long_parameter(channel, *cursor, field.number, field.text);
        else if (field.text == kChecked)
            input_checkbox(channel, *cursor, field.number);
        else
            input_short_parameter(channel, *cursor, field.number);
        // The input functions give no result; err_abort is the only sign that the line was bad.
        return !err_abort;
    }
    const int32_t offset = get_session_offset(channel);
    int16_t small = 0;
    // A short is read into a variable of its own, since two bytes put into the 32-bit value would
    // fill only half of it. It is widened afterwards, sign included.
    if (session_get_bytes(channel, is_long ? static_cast<void*>(value) : &small, is_long ? 4 : 2,
                          is_long ? kItemLongs : kItemShorts) != kSessionRead)
        return false;
    if (!is_long) *value = small;
    if (mode == kPrintMode) {
        const char* keyword = keyword_of_parameter(field.number);
        if (is_long)
            output_slider_change(keyword, *value, field.text);
        else if (field.text == kChecked)
            output_check_box(keyword, small);
        else
            output_popup(keyword, small);
    } else if (mode == kListMode) {
        // A field made up for this one row. Its offset is 0 because value points at the number
        // itself, and without a keyword the row has none either.
        const token_field shown{nullptr, is_long ? kFixedField : kShortField, 0, field.min, field.max, field.row};
        list_field(shown, value, offset);
    }
    return true;
}

bool handle_check_box(int16_t parameter, int16_t label, const std::function<void(bool)>& change, int16_t mode,
                      session_channel* channel, char** cursor) {
    int32_t on = 0;
    // In parse mode this records the line and leaves `on` as it is, so the value counts only in
    // the modes that read a session.
    if (!handle_parameter({parameter, kChecked, {label, list_row::kCheckBox}}, &on, mode, channel, cursor))
        return false;
    if (mode == kPlayMode) change(on != 0);
    return true;
}
