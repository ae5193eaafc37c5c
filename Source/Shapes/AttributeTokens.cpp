/*
 * Carries the attributes of shapes to and from scripts, with one token for the selected shapes and
 * one for the defaults of new ones. In both, the table kFields fixes the order of the values, in
 * the binary form as in the text. record writes the binary form and read_values reads it back; the
 * print functions write the text and the parse functions turn it into binary again through record.
 * The members of each pair have to change together, or scripts can no longer be read. The two proc
 * functions choose the direction by mode.
 */
#include "Platform/Basics/Endian.h"
#include "Platform/Basics/FixMath.h"
#include "Platform/Basics/Text.h"
#include "Source/Scripting/Playback.h"
#include "Source/Scripting/ScriptList.h"
#include "Source/Scripting/SessionChannel.h"
#include "Source/Scripting/TextReader.h"
#include "Source/Scripting/TextWriter.h"
#include "Source/Scripting/TokenFields.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Shapes/PathStrings.h"
#include "Source/Shapes/ShapeAttributes.h"

namespace {

// Flags and choices are stored in 16 bits, the others in 32. Colours have red in bits 16 to 23,
// then green and blue; sizes and opacities are 16.16 fixed point.
enum class Form { flag, choice, colour, size, opacity };
// One attribute. `max` is in the units of the text, whole ones for sizes, and for a colour it
// holds for each of the three parts.
struct attribute_field {
    const char *keyword, *brief; // in the token for selected shapes, and in that for new ones
    Form form;
    int max = 1;
    int line = 2; // in the text for new shapes

    bool is_short() const { return form == Form::flag || form == Form::choice; }
};
// An entry's place is also its index in shape_values::number and in attribute_set, and constants
// such as kStrokeWidth and kFlatness rely on it. Entries with the same line number have to stay
// together, as a change of number starts a new line of text.
constexpr attribute_field kFields[] = {
    {"stroke", "stroke", Form::flag, 1, 1},
    {"stroke_color", "s_color", Form::colour, 255, 1},
    {"stroke_width", "s_width", Form::size, 50},
    {"stroke_opacity", "s_opacity", Form::opacity},
    {"cap", "cap", Form::choice, 2},
    {"join", "join", Form::choice, 2},
    {"miter_limit", "m_limit", Form::size, 50},
    {"fill", "fill", Form::flag},
    {"fill_color", "f_color", Form::colour, 255, 3},
    {"fill_opacity", "f_opacity", Form::opacity, 1, 4},
    {"even_odd_fill", "eo_fill", Form::flag, 1, 4},
    {"flatness", "flatness", Form::size, 100, 4},
};
// The labels follow one another in the order of kFields, and that of the name comes at kShapeName.
constexpr int16_t kFirstLabel = 358;
constexpr size_t kLongestName = 31;

void record(session_channel* channel, int16_t token, const shape_values& values, attribute_set which) {
    BigWriter body;
    // Only the token for selected shapes begins with a flag for each attribute. That for defaults
    // needs none, as its reader knows that all but the name are there.
    for (size_t i = 0; token == token_set_shape_attributes && i < which.size(); ++i)
        body.Short(which[i]);
    for (size_t i = 0; i < std::size(kFields); ++i)
        if (which[i])
            kFields[i].is_short() ? body.Short(values.number[i]) : body.Int(static_cast<uint32_t>(values.number[i]));
    if (which[kShapeName]) body.Pascal(values.name.substr(0, kLongestName));
    // Keeps the item at an even length: a name of four letters takes five bytes with its length
    // byte, and a sixth is added.
    body.Zeros(body.Size() % 2);
    const auto size = static_cast<int32_t>(body.Size());
    // The size in the header includes the header itself.
    const token_header header{token, 0, kTokenHeaderSize + size};
    put_item(channel, &header, kTokenHeaderSize, kItemHeader);
    put_item(channel, body.Data().data(), size, kItemBytes);
}

void list_value(int index, int32_t offset) {
    const attribute_field& field = kFields[index];
    const auto label = static_cast<int16_t>(kFirstLabel + index);
    if (field.form == Form::flag) return add_sl_check_box(label, offset);
    if (field.form == Form::choice) return add_sl_short(label, offset, 0, 2);
    if (field.form == Form::colour) return add_sl_Pixel(label, offset);
    if (field.form == Form::opacity) return add_sl_slider_fixed(label, offset, 0, kFixedOne, 0);
    // Flatness starts at 1 here, where the other sizes start at 0.
    if (index == kFlatness) return add_sl_slider_fixed(label, offset, kFixedOne, field.max * kFixedOne, 1);
    add_sl_slider_fixed(label, offset, 0, field.max * kFixedOne, 2);
}

bool read_short(session_channel* channel, int32_t& value) {
    int16_t stored = 0;
    // Read into 16 bits and then widened with its sign. When the read fails, `value` keeps what it
    // had.
    return session_get_bytes(channel, &stored, sizeof stored, kItemShorts) == kSessionRead && (value = stored, true);
}

bool read_values(session_channel* channel, int16_t mode, shape_values& values, attribute_set which) {
    // Has to take the items in the order and widths in which record put them. Attributes that
    // aren't in `which` take no room in the token and keep their defaults.
    for (int i = 0; i < kShapeName; ++i) {
        if (!which[i]) continue;
        // The offset is asked for before the value is read, as reading moves it on.
        if (mode == kListMode) list_value(i, get_session_offset(channel));
        int32_t& value = values.number[i];
        if (kFields[i].is_short() ? !read_short(channel, value)
                                  : session_get_bytes(channel, &value, sizeof value, kItemLongs) != kSessionRead)
            return false;
    }
    if (!which[kShapeName]) return true;
    const int32_t offset = get_session_offset(channel);
    Str255 name;
    if (session_get_pstring2(channel, name) != kSessionRead) return false;
    // The name's length byte and letters, rounded up to even as record pads them: four letters and
    // five both give 6.
    if (mode == kListMode) add_sl_pascal_string(kFirstLabel + int{kShapeName}, offset, (name[0] + 2) & ~1);
    values.name = TextOf(name);
    return true;
}

// The leading space separates the value from its keyword. 0xFF8000 gives " red 255 green 128 blue
// 0", an opacity of 0x8000 gives " 0.500" and a width of two and a half gives " 2.50".
std::string printed(const attribute_field& field, int32_t v) {
    char text[48];
    if (field.is_short())
        std::snprintf(text, sizeof text, " %d", v);
    else if (field.form == Form::colour)
        std::snprintf(text, sizeof text, " red %d green %d blue %d", v >> 16 & 0xFF, v >> 8 & 0xFF, v & 0xFF);
    else
        std::snprintf(text, sizeof text, field.form == Form::opacity ? " %5.3f" : " %4.2f", v / 65536.0);
    return text;
}

bool parse_value(char** cursor, const attribute_field& field, int32_t& value) {
    if (field.is_short()) return kw_long(cursor, nullptr, &value, 0, field.max);
    if (field.form != Form::colour) return kw_fixed(cursor, nullptr, &value, 0, field.max);
    value = 0;
    for (const char* channel : {"red", "green", "blue"}) {
        int32_t part = 0;
        if (!kw_long(cursor, channel, &part, 0, field.max)) return false;
        // Red is read first and ends up highest: 255, 128 and 0 give 0xFF, 0xFF80 and then
        // 0xFF8000, the reverse of printed.
        value = value << 8 | part;
    }
    return true;
}

// The end of one line, and the keyword of the next.
struct line_reader {
    char* at;
    bool next(const std::string& keyword) { return assure_eol(&at) && continuation_line(&at, keyword.c_str()); }
};

bool parse_attributes(session_channel* channel, char* cursor) {
    line_reader in{cursor};
    shape_values values;
    attribute_set which;
    // Nothing is recorded until the last line has been read, so a mistake anywhere in the text
    // leaves no half-made token.
    if (!kw_next(&in.at, "recordlist")) return false;
    for (size_t i = 0; i < which.size(); ++i) {
        int16_t flag = 0;
        if (!kw_short(&in.at, nullptr, &flag, 0, 1)) return false;
        which[i] = flag;
    }
    // Only flagged attributes have a line, and the lines have to come in the order of the table.
    for (size_t i = 0; i < std::size(kFields); ++i)
        if (which[i] && !(in.next(kFields[i].keyword) && parse_value(&in.at, kFields[i], values.number[i])))
            return false;
    Str255 name = {};
    if (which[kShapeName] && !(in.next("shape_name") && input_qstring(&in.at, name))) return false;
    values.name = TextOf(name);
    if (!in.next("end_shape_attributes") || !assure_eol(&in.at)) return false;
    record(channel, token_set_shape_attributes, values, which);
    return true;
}

// Writes what parse_attributes reads: the flags in one line, a line for each flagged attribute and
// a closing line.
void print_attributes(shape_values values, attribute_set which) {
    std::string flags = "set_shape_attr recordlist";
    for (size_t i = 0; i < which.size(); ++i)
        flags += which[i] ? " 1" : " 0";
    script_output((flags + '\n').c_str());
    for (size_t i = 0; i < std::size(kFields); ++i)
        if (which[i]) script_output((kFields[i].keyword + printed(kFields[i], values.number[i]) + '\n').c_str());
    if (which[kShapeName]) script_output(("shape_name " + quoted(values.name) + '\n').c_str());
    script_output("end_shape_attributes\n");
}

// True at stroke_width, fill_color and fill_opacity, where the number goes from 1 to 2, to 3 and
// to 4.
bool begins_line(size_t i) { return i > 0 && kFields[i].line != kFields[i - 1].line; }
// The first line has the bare keyword, the later ones have their number after it, as in
// set_def_shape_attr2.
std::string line_keyword(size_t i) { return "set_def_shape_attr" + (i ? std::to_string(kFields[i].line) : ""); }

bool parse_defaults(session_channel* channel, char* cursor) {
    line_reader in{cursor};
    shape_values values;
    // All attributes have to be there, in order. The keyword of the first line isn't looked for
    // here, as begins_line is false at 0.
    for (size_t i = 0; i < std::size(kFields); ++i)
        if ((begins_line(i) && !in.next(line_keyword(i))) || !kw_next(&in.at, kFields[i].brief) ||
            !parse_value(&in.at, kFields[i], values.number[i]))
            return false;
    if (!in.next("end_def_shape_attr") || !assure_eol(&in.at)) return false;
    record(channel, token_set_default_shape_attributes, values, kAllButName);
    return true;
}

void print_defaults(const shape_values& values) {
    std::string line = line_keyword(0);
    for (size_t i = 0; i < std::size(kFields); ++i) {
        // Puts out the finished line and begins the next one with its keyword in the same step.
        // The last line is put out after the loop.
        if (begins_line(i)) script_output((std::exchange(line, line_keyword(i)) + '\n').c_str());
        line += std::string(" ") + kFields[i].brief + printed(kFields[i], values.number[i]);
    }
    script_output((line + '\n').c_str());
    script_output("end_def_shape_attr\n");
}

// A script that is played larger draws broader outlines.
void widen(shape_values& values, const playback_state& state) {
    int32_t& width = values.number[kStrokeWidth];
    // Uses the horizontal scale alone and keeps to the table's limit: a width of 30 played at
    // double size becomes 50, not 60.
    if (state.mapping) width = std::min(FixedProduct(width, state.scale_x), kFields[kStrokeWidth].max * kFixedOne);
}

} // namespace

void rec_set_shape_attributes(const shape_values& values, attribute_set which) {
    record(nullptr, token_set_shape_attributes, values, which);
}

void rec_set_default_shape_attributes(const shape_values& values) {
    record(nullptr, token_set_default_shape_attributes, values, kAllButName);
}

bool proc_set_shape_attributes(int16_t mode, session_channel* channel, token_header*, char** cursor, bool) {
    // In this mode the cursor leads to text, which ends up as a token in the channel. In the other
    // modes the token is read from the channel.
    if (mode == kParseMode) return parse_attributes(channel, *cursor);
    shape_values values;
    attribute_set which;
    // The flags come first in the token, and they tell which values follow.
    for (size_t i = 0; i < which.size(); ++i) {
        int32_t flag = 0;
        if (!read_short(channel, flag)) return false;
        which[i] = flag;
    }
    if (!read_values(channel, mode, values, which)) return false;
    if (mode == kPrintMode) print_attributes(values, which);
    // Listing and printing end here, before anything is applied to a shape.
    if (mode != kPlayMode) return true;
    // In play mode the same argument gives the state of the playback, with its scale.
    widen(values, played_state(cursor));
    set_shape_attributes(values, which);
    return true;
}

bool proc_set_default_shape_attributes(int16_t mode, session_channel* channel, token_header*, char** cursor, bool) {
    if (mode == kParseMode) return parse_defaults(channel, *cursor);
    shape_values values;
    // No flags are read first, as the token holds all attributes but the name.
    if (!read_values(channel, mode, values, kAllButName)) return false;
    if (mode == kPrintMode) print_defaults(values);
    if (mode != kPlayMode) return true;
    widen(values, played_state(cursor));
    set_shape_defaults(values);
    // Recorded after widening, so a script recorded during the playback gets the width that was
    // really set.
    rec_set_default_shape_attributes(values);
    return true;
}
