/*
 * Turns a stored session into rows, reading it token by token through a channel. The walk opens
 * the channel and takes one header at a time; each token gets its own row, and an open one is then
 * given to its handler in list mode. The handler calls the add_sl functions, which build a row for
 * each value and send it through the same add_row to the caller's procedure. Level, index and
 * procedure are kept in variables of the file, so values can be added only while a walk is going
 * on.
 */
#include "Source/Scripting/ScriptList.h"

#include "Platform/Basics/Endian.h"
#include "Platform/Basics/Resources.h"
#include "Platform/Basics/Text.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/FileIO/DocumentKinds.h"
#include "Source/Scripting/SessionChannel.h"
#include "Source/Scripting/Vocabulary.h"

#include <algorithm>
#include <memory>
#include <utility>

int16_t current_script = -1;
session_channel* scr_chan = nullptr;
bool sl_abort = false;
// Taken and cleared by the next value or pop-up, even one that finds a better name, so that a
// keyword can't pass to a later row.
const char* sl_keyword = nullptr;

namespace {

constexpr int16_t kCommandNames = 22, kParameterNames = 23, kValueNames = 24, kAlternateNames = 26; // string lists

// Tokens stop one level above this, at 6, which leaves 7 for their values.
constexpr int16_t kDeepestLevel = 7;

// Errors, entries of string list 32.
constexpr int16_t kLongParameterUnknown = 17;
constexpr int16_t kShortParameterUnknown = 18;
constexpr int16_t kTokenUnknown = 19;
constexpr int16_t kHandlerFailed = 20;

// The state of the walk that is going on.
const row_procedure* row_proc = nullptr;
int32_t row_index = 0;
int16_t row_level = 1;
bool rows_hidden = false; // the values of a closed token

// Level and index are filled in here alone. An empty procedure still has its rows counted, so a
// walk can serve just to learn how many there are.
void add_row(script_list_element& row) {
    if (rows_hidden) return;
    row.level = row_level;
    if (*row_proc) (*row_proc)(row, row_index);
    ++row_index;
}

// What has no name of its own is called as in a script's text: "Flip vertical" for flip_vertical, "Paper colour" for
// paper_color.
std::string label_of(const char* keyword, const char* otherwise) {
    std::string label = keyword && *keyword ? keyword : otherwise;
    // Cut off before the underscores become spaces, as it is matched with its own:
    // "opacity_slider" becomes "opacity", then "Opacity".
    if (constexpr std::string_view kSlider = "_slider"; label.ends_with(kSlider))
        label.resize(label.size() - kSlider.size());
    std::ranges::replace(label, '_', ' ');
    if (const size_t color = label.find("color"); color != std::string::npos) label.replace(color, 5, "colour");
    if (label[0] >= 'a' && label[0] <= 'z') label[0] = static_cast<char>(label[0] - 'a' + 'A');
    return label;
}

script_list_element named_row(const std::string& name, int32_t offset, int32_t size, RowKind kind) {
    script_list_element row;
    SetPascal(row.name, name, 63);
    row.offset = offset;
    row.size = size;
    row.kind = kind;
    return row;
}

void add_value(int16_t label, int32_t offset, int32_t size, RowKind kind, double min = 0, double max = 0,
               int16_t detail = 0) {
    // The string list comes first, then the keyword, then plain "Value".
    const char* keyword = std::exchange(sl_keyword, nullptr);
    const std::string name = IndexedString(kValueNames, label);
    script_list_element row = named_row(name.empty() ? label_of(keyword, "value") : name, offset, size, kind);
    row.label = label;
    row.detail = detail;
    row.min = min;
    row.max = max;
    add_row(row);
}

void add_token_row(const token_header& header, int32_t offset, int32_t size) {
    const bool parameter = header.token == kLongParameterToken || header.token == kShortParameterToken;
    const char* keyword = parameter ? keyword_of_parameter(header.parameter())
                                    : keyword_of_token(header.token, header.flags & kAlternateToken);
    // An alternate token without a keyword of its own keeps the ordinary command name. The two
    // keywords are compared as pointers, not letter by letter, so the lookup must give the same
    // pointer for the same word.
    const bool alternate = header.flags & kAlternateToken && keyword != keyword_of_token(header.token, false);
    std::string name = parameter ? IndexedString(kParameterNames, header.parameter())
                                 : IndexedString(alternate ? kAlternateNames : kCommandNames, header.token);
    if (name.empty()) name = label_of(keyword, "step");
    script_list_element row = named_row(name, offset, size, parameter ? RowKind::Parameter : RowKind::Command);
    row.open = header.flags & kTokenOpen;
    row.selected = header.flags & kTokenSelected;
    add_row(row);
}

// --- The walk

bool stop_with(int16_t message) {
    // Gives false so that callers can return it directly and end the walk. As sl_abort isn't set
    // here, the rows made so far still count in the walk's result.
    error_scripting(message);
    return false;
}

// A closed stroke is one row that reaches to its end, or to the script's when that was lost.
bool list_closed_stroke(const token_header& start, int32_t offset) {
    token_header header = start;
    int16_t status = kSessionRead;
    // Each token is skipped before it is tested, so the stroke's end is passed too and belongs to
    // the row. A stroke that starts at 100 and whose end token stops at 480 gets a size of 380.
    while (skip_token(scr_chan, &header) && header.token != token_stroke_end && status == kSessionRead)
        status = session_get_bytes(scr_chan, &header, kTokenHeaderSize, kItemHeader);
    // Damage makes no row. The result is true all the same, since sl_abort is what ends the walk
    // then.
    sl_abort |= status == kSessionBad;
    if (!sl_abort) add_token_row(start, offset, get_session_offset(scr_chan) - offset);
    return true;
}

// The header is a copy, so whatever the handler does to it, the caller still tests the stored
// token for a stroke's end. A closed token's handler isn't called at all; its values are only
// passed over.
bool list_values(script_handler* handler, token_header header) {
    const int32_t payload = header.length - kTokenHeaderSize;
    const int32_t offset = get_session_offset(scr_chan);
    ++row_level;
    rows_hidden = !(header.flags & kTokenOpen);
    const bool listed = rows_hidden || handler(kListMode, scr_chan, &header, nullptr, false);
    rows_hidden = false;
    --row_level;
    // On behind the token, whatever the handler read.
    if (!session_address(scr_chan, offset) || session_get_bytes(scr_chan, nullptr, payload, kItemBytes)) return false;
    // The channel is behind the token by now, and rows that the handler made before it failed have
    // been shown already.
    return listed || stop_with(kHandlerFailed);
}

// What nothing handles ends the list with a message, a parameter of the wrong width without one.
bool refuse_token(const token_header& header) {
    const bool is_long = header.token == kLongParameterToken;
    if (!is_long && header.token != kShortParameterToken) return stop_with(kTokenUnknown);
    const parameter_entry* entry = find_parameter(header.parameter());
    if (entry && entry->taken && entry->is_long != is_long) return false;
    return stop_with(is_long ? kLongParameterUnknown : kShortParameterUnknown);
}

bool list_next_token() {
    // Taken before the header is read, because a row's offset is that of the header.
    const int32_t offset = get_session_offset(scr_chan);
    token_header header;
    if (const int16_t status = session_get_bytes(scr_chan, &header, kTokenHeaderSize, kItemHeader)) {
        // Reaching the end of the session is no error: only damage sets sl_abort, and with it the
        // result of -1.
        sl_abort |= status == kSessionBad;
        return false;
    }
    if (header.token == token_stroke_start) {
        // An open stroke's row covers just its start token; what is inside follows as rows of its
        // own.
        if (!(header.flags & kTokenOpen)) return list_closed_stroke(header, offset);
        add_token_row(header, offset, header.length);
        // From level 1 the contents go to 2. At 6 they stay at 6, however deep strokes are nested.
        row_level = std::min<int16_t>(row_level + 1, kDeepestLevel - 1); // values stand one deeper
        return true;
    }
    script_handler* handler = handler_of(header);
    if (!handler) return refuse_token(header);
    add_token_row(header, offset, header.length);
    if (!list_values(handler, header)) return false;
    // Lowered after the row is made, so a stroke's end stands level with its contents. An end
    // without a start can't bring the level below 1.
    if (header.token == token_stroke_end) row_level = std::max<int16_t>(1, row_level - 1);
    return true;
}

} // namespace

int32_t for_all_script_list_elements(int16_t script, const row_procedure& procedure, int16_t level) {
    // Cleared before the channel is opened, so that an earlier walk's abort doesn't stop this one.
    sl_abort = false;
    const std::unique_ptr<session_channel> channel(session_init(session_storage_type, script, kScriptSession, nullptr));
    if (!channel) return 0;
    // The channel that was set before comes back when the walk is over. Until then, handlers and
    // the procedure find the walk's own here.
    session_channel* previous = std::exchange(scr_chan, channel.get());
    row_proc = &procedure;
    row_index = 0;
    row_level = level;
    // The flag is looked at between tokens only. After a procedure sets it, the other values of
    // the same token may still arrive.
    while (!sl_abort && list_next_token()) {
    }
    row_proc = nullptr;
    session_term(channel.get());
    scr_chan = previous;
    return sl_abort ? -1 : row_index;
}

// --- Values

void add_sl_char_check_box(int16_t label, int32_t offset) { add_value(label, offset, 1, RowKind::ByteCheckBox); }
// The size passed on is the value's width in the session: two bytes here, one for the check box
// above.
void add_sl_check_box(int16_t label, int32_t offset) { add_value(label, offset, 2, RowKind::CheckBox); }
void add_sl_radio_buttons(int16_t label, int32_t offset, int16_t count) {
    add_value(label, offset, 2, RowKind::RadioButtons, 0, 0, count);
}

// An item of 0 matches no entry of a menu resource, and so asks for the count alone.
std::pair<int16_t, std::string> menu_item_texts(int16_t id, int item) {
    if (id == kKindMenu) {
        const document_kind* kind = find_document_kind(static_cast<int16_t>(item));
        return {static_cast<int16_t>(document_kinds().size()), kind ? kind->name : ""};
    }
    // A menu resource has a fixed header, its title, then the items, each a Pascal string with
    // four bytes behind it. An empty string ends them.
    constexpr size_t kHeader = 14, kBehindText = 4;
    BigReader menu(HandleBytes(GetResource('MENU', id)));
    menu.Skip(kHeader);
    menu.Pascal();
    // The count runs on after the match: item 2 of "Soft", "Hard" and "Wide" gives 3 and "Hard".
    // An item beyond the last gives the count and no text.
    std::pair<int16_t, std::string> found;
    for (std::string_view text; !(text = menu.Pascal()).empty(); menu.Skip(kBehindText))
        if (++found.first == item) found.second = text;
    return found;
}

// A pop-up is named after its menu resource, not from the string list; the keyword and then
// "Choice" stand in when that has no name.
void add_sl_popup(int16_t menu, int32_t offset, int16_t first) {
    script_list_element row;
    row.offset = offset;
    row.size = 2;
    row.kind = RowKind::Popup;
    row.label = menu;
    row.first_item = first;
    if (const Handle resource = GetResource('MENU', menu)) {
        Str255 name;
        GetResInfo(resource, nullptr, nullptr, name);
        SetPascal(row.name, TextOf(name), 63);
    }
    const char* keyword = std::exchange(sl_keyword, nullptr);
    if (!row.name[0]) SetPascal(row.name, label_of(keyword, "choice"), 63);
    row.detail = menu_item_texts(menu, 0).first;
    add_row(row);
}

void add_sl_short(int16_t label, int32_t offset, int16_t min, int16_t max) {
    add_value(label, offset, 2, RowKind::Short, min, max);
}
void add_sl_long(int16_t label, int32_t offset, int32_t min, int32_t max) {
    add_value(label, offset, 4, RowKind::Long, min, max);
}
void add_sl_Fixed(int16_t label, int32_t offset, Fixed min, Fixed max) {
    // Limits go from 16.16 to plain numbers, so 0x18000 becomes 1.5.
    add_value(label, offset, 4, RowKind::Fixed, min / double{kFixedOne}, max / double{kFixedOne});
}
void add_sl_Fract(int16_t label, int32_t offset, Fract min, Fract max) {
    // A Fract has 30 bits of fraction: 0x60000000 becomes 1.5.
    add_value(label, offset, 4, RowKind::Fract, min / 0x1p30, max / 0x1p30);
}
void add_sl_float(int16_t label, int32_t offset, float min, float max) {
    add_value(label, offset, 4, RowKind::Float, double{min}, double{max});
}
void add_sl_double(int16_t label, int32_t offset, double min, double max) {
    add_value(label, offset, kStoredDoubleSize, RowKind::Double, min, max);
}
void add_sl_slider_fixed(int16_t label, int32_t offset, Fixed min, Fixed max, int16_t mode) {
    // For sliders the detail carries the mode, where radio buttons have their count.
    add_value(label, offset, 4, RowKind::FixedSlider, min / double{kFixedOne}, max / double{kFixedOne}, mode);
}
void add_sl_slider_double(int16_t label, int32_t offset, double min, double max, int16_t mode) {
    add_value(label, offset, kStoredDoubleSize, RowKind::DoubleSlider, min, max, mode);
}
void add_sl_slider_short(int16_t label, int32_t offset, int16_t min, int16_t max, int16_t mode) {
    add_value(label, offset, 2, RowKind::ShortSlider, min, max, mode);
}
void add_sl_slider_ushort(int16_t label, int32_t offset, Fixed min, Fixed max, int16_t mode) {
    // The value is a short but its limits come as Fixed: 0x640000 is shown as 100. The row's kind
    // is that of the signed slider.
    add_value(label, offset, 2, RowKind::ShortSlider, min / double{kFixedOne}, max / double{kFixedOne}, mode);
}
void add_sl_slider_float(int16_t label, int32_t offset, float min, float max, int16_t mode) {
    add_value(label, offset, 4, RowKind::FloatSlider, double{min}, double{max}, mode);
}
void add_sl_Pixel(int16_t label, int32_t offset) { add_value(label, offset, 4, RowKind::Colour); }
// Strings have no fixed width, so the handler must give the size.
void add_sl_pascal_string(int16_t label, int32_t offset, int32_t size) {
    add_value(label, offset, size, RowKind::PascalString);
}
void add_sl_word_string(int16_t label, int32_t offset, int32_t size) {
    add_value(label, offset, size, RowKind::WordString);
}
void add_sl_string_block(int16_t label, int32_t offset, int32_t size) {
    add_value(label, offset, size, RowKind::StringBlock);
}
