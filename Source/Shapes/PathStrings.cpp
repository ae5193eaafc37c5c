/*
 * Writes selections in the layer tree as short texts of list positions, and applies such texts
 * again when a script plays. The writers walk the tree recursively and leave out branches with
 * nothing to say; the readers share a small parser that walks the same brackets and remembers the
 * first problem. Around them are the helpers that store such a text as a token, read it back, and
 * parse or print it in a script's source. Playing a selection records it anew from the resulting
 * state.
 */
#include "Source/Shapes/PathStrings.h"

#include "Source/Dialogs/Alerts.h"
#include "Source/Document/LayerTree.h"
#include "Source/Document/Picture.h"
#include "Source/Scripting/Ownership.h"
#include "Source/Scripting/Playback.h"
#include "Source/Scripting/ScriptList.h"
#include "Source/Scripting/SessionChannel.h"
#include "Source/Scripting/TextReader.h"
#include "Source/Scripting/TextWriter.h"
#include "Source/Scripting/TokenFields.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Selections/FloatAndDrop.h"
#include "Source/Selections/FloaterPicking.h"
#include "Source/Shapes/PenTool.h"
#include "Source/Shapes/PointSelection.h"
#include "Source/Shapes/ShapeEdit.h"

#include <charconv>

namespace {

constexpr int16_t kUnreadable = 551, kDoesNotFit = 552;

queue* members_of(cruiser* item) {
    cruiser_group* container = as_container(item);
    return container ? &container->children : nullptr;
}

// Pads to an even length with at least one end mark: \"(2*(0))\" has 7 characters and gets one,
// \"(1#)\" has 4 and gets two.
std::string ended(std::string text) { return text + (text.size() % 2 ? "~" : "~~"); }

// The entries of a list that are chosen themselves or have something to say, in brackets; empty without any.
template <typename Chosen, typename Detail>
std::string write_list(queue* list, const char* brackets, const Chosen& chosen, const Detail& detail) {
    // The index also counts entries that are left out, and a star marks one that is written just
    // for what is inside it. If entry 0 is chosen, and entry 2 isn't but has its member 1 chosen,
    // the text is \"(0,2*(1))\". While the text is empty, the opening bracket takes the place of
    // the comma.
    std::string text;
    if (!list) return text;
    int index = 0;
    for (cruiser* item : listed<cruiser>(*list)) {
        if (const std::string more = detail(item); chosen(item) || !more.empty())
            text += (text.empty() ? brackets[0] : ',') + std::to_string(index) + (chosen(item) ? "" : "*") + more;
        ++index;
    }
    return text.empty() ? text : text + brackets[1];
}

bool is_selected(const cruiser* item) { return item->selected; }

std::string full_detail(cruiser* item) {
    shape* path = as_shape(item);
    if (!path) return write_list(members_of(item), "()", is_selected, full_detail);
    // One digit for each point: 1 for the point, 2 for its segment, 3 for both. Three points of
    // which the first has both give \"{300}\". Nothing is written if the digits are all 0, which
    // also covers a path without points.
    std::string codes;
    for (const control_point& cp : path->points())
        codes += static_cast<char>('0' + cp.is_selected() + (cp.flags & kSegmentSelected ? 2 : 0));
    const auto only = [&](char code) { return codes.find_first_not_of(code) == codes.npos; };
    return (only('0')   ? ""
            : only('3') ? "{all+}"
                        : '{' + codes + '}') +
           write_list(&path->children, "[]", is_selected, full_detail);
}

std::string item_list(cruiser* item);
std::string item_detail(cruiser* item) {
    // The current layer gets its mark even if it isn't selected, which then reads \"1*#\". Groups
    // that are closed keep their contents to themselves, but layers don't.
    return (item == canvas::main_buffer->current_layer ? "#" : "") +
           (item->open || item->kind == CruiserKind::Layer ? item_list(item) : "");
}
std::string item_list(cruiser* item) { return write_list(members_of(item), "()", is_selected, item_detail); }

// Just the target counts as chosen, so the containers around it appear with a star. The result is
// empty if the target isn't below `from`.
std::string way_to(cruiser* from, const queue* target) {
    return write_list(
        members_of(from), "()", [&](const cruiser* item) { return item == target; },
        [&](cruiser* item) { return way_to(item, target); });
}

// Builds the text from the inside out: the target adds nothing, and each level puts its sign and
// index in front on the way back. The sign tells what is being entered, a colon for a shape and a
// slash for other containers, so \"/2:0\" is child 0 of the shape at place 2. The text stays
// untouched when nothing is found.
bool levels_to(cruiser* from, const shape* target, std::string& text) {
    if (from == target) return true;
    queue* list = as_shape(from) ? &as_shape(from)->children : members_of(from);
    if (!list) return false;
    int index = 0;
    for (cruiser* item : listed<cruiser>(*list)) {
        if (levels_to(item, target, text))
            return text.insert(0, (as_shape(from) ? ':' : '/') + std::to_string(index)), true;
        ++index;
    }
    return false;
}

// Below all items that count; the head of the list when there are no others.
queue* lowest_place(canvas& doc) {
    const std::vector<cruiser*> items = items_in_script(doc.children);
    return items.empty() ? &doc.children : real_find_enclosing_group(&doc, items.front())->prev;
}

// Keeps the first thing that went wrong, and takes nothing from then on.
struct path_reader {
    std::string_view rest;
    int16_t problem = 0;

    // Emptying the text makes later calls of take fail, so callers can read on without testing for
    // a problem after each step.
    void fail(int16_t message) { problem = problem ? problem : message, rest = {}; }
    bool take(std::string_view sign) { return rest.starts_with(sign) && (rest.remove_prefix(sign.size()), true); }
    void expect(std::string_view sign) {
        if (!take(sign)) fail(kUnreadable);
    }
    size_t number() {
        size_t value = 0;
        // No digits, or a number too large for size_t, both count as unreadable.
        const auto [end, error] = std::from_chars(rest.begin(), rest.end(), value);
        rest = {end, rest.end()};
        if (error != std::errc()) fail(kUnreadable);
        return value;
    }
    cruiser* member(queue* list) {
        const size_t index = number();
        // The number is a place among what items_in_script returns, not in the raw list. A null
        // list has no members, so a number there doesn't fit.
        const std::vector<cruiser*> items = list && !problem ? items_in_script(*list) : std::vector<cruiser*>();
        return index < items.size() ? items[index] : (fail(kDoesNotFit), nullptr);
    }
    // After the opening bracket. `entry` gets each item, and whether it is chosen itself.
    void entries(queue* list, std::string_view closing, const std::function<void(cruiser*, bool)>& entry) {
        while (!problem && !take(closing)) {
            // The star is taken before `entry` runs, which therefore finds the text at the item's
            // own details and must consume them.
            if (cruiser* item = member(list)) entry(item, !take("*"));
            if (take(",")) take(" ");
        }
    }
    void group(cruiser* item, const std::function<void(cruiser*, bool)>& entry) {
        if (take("(")) entries(members_of(item), ")", entry);
    }
    bool finish() {
        // One end mark is enough; a second one is mere padding and isn't looked at. This has to be
        // the last call, as it shows the message.
        expect("~");
        if (problem) stop_alert(problem);
        return !problem;
    }

    void point_codes(shape* path) {
        // \"all+\" must be tried first because \"all\" is its beginning.
        const uint32_t all = take("all+") ? kPointAndSegment : take("all") ? kPointSelected : 0;
        for (control_point& cp : path->points()) {
            // Flags are added and not cleared, so the points have to be deselected beforehand.
            // Points beyond the last digit get nothing more.
            cp.flags |= all | (take("1")   ? kPointSelected
                               : take("2") ? kSegmentSelected
                               : take("3") ? kPointAndSegment
                                           : (take("0"), 0u));
        }
        path->repeat_first();
        // A digit left over means more codes than points: \"{011}\" on a path of 2 points doesn't
        // fit. Other leftovers are unreadable.
        if (!take("}")) fail(!rest.empty() && rest[0] >= '0' && rest[0] <= '3' ? kDoesNotFit : kUnreadable);
    }
    void full_entry(cruiser* item, bool chosen) {
        const auto inner = [this](cruiser* member, bool on) { full_entry(member, on); };
        item->selected = chosen;
        shape* path = as_shape(item);
        if (!path) return group(item, inner);
        if (take("{")) point_codes(path);
        if (take("[")) entries(&path->children, "]", inner);
        inval_shape_with_wings(path);
    }
};

bool handle_selection_path(int16_t token, int16_t mode, session_channel* channel, token_header* header, char** cursor) {
    constexpr int16_t kSizeLabel = 349, kTextLabel = 350;
    constexpr int32_t kBlock = 20;
    const bool of_items = token == token_item_selection_path;
    std::string text;
    if (mode == kParseMode) {
        const bool all = of_items && kw_optional(cursor, "all_cpts");
        return parse_token_body(cursor, text) && (rec_body_token(channel, token, all, text), true);
    }
    // Taken before the body is read, since the list refers to positions in the session: the size
    // is at this offset and the text 4 bytes behind it.
    const int32_t offset = get_session_offset(channel);
    if (!get_token_body(channel, header, 0, text)) return false;
    const bool all = of_items && header->flags & kAlternateToken;
    const auto size = static_cast<int32_t>(text.size());
    if (mode == kPrintMode)
        print_token_body(keyword_of_token(token, false) + std::string(all ? " all_cpts" : ""), text);
    // A full path is listed if it is shorter than one block, an item path at any length: 45 bytes
    // become blocks of 20, 20 and 5.
    if (mode == kListMode && (of_items || size < kBlock)) {
        add_sl_long(kSizeLabel, offset, 1, 100000000);
        for (int32_t done = 0; done < size; done += kBlock)
            add_sl_string_block(kTextLabel, offset + 4 + done, std::min(kBlock, size - done));
    }
    if (mode != kPlayMode) return true;
    if (!(of_items ? interpret_item_selection_path(text, all) : interpret_full_selection_path(text))) return false;
    // Not the same text: a recording may count items that this script doesn't.
    of_items ? rec_item_selection_path(all) : rec_full_selection_path();
    return true;
}

} // namespace

std::string create_full_selection_path() { return ended(full_detail(canvas::main_buffer)); }
std::string create_item_selection_path() { return ended(item_list(canvas::main_buffer)); }

void rec_full_selection_path() {
    if (is_recording()) rec_body_token(nullptr, token_full_selection_path, 0, create_full_selection_path());
}

void rec_points_to_edit() {
    if (!global_pbs) rec_full_selection_path();
}

void rec_item_selection_path(bool all_cpts) {
    if (is_recording() && canvas::main_buffer)
        rec_body_token(nullptr, token_item_selection_path, all_cpts, create_item_selection_path());
}

bool interpret_full_selection_path(std::string_view text) {
    // The text names what is selected and not what isn't, so everything is cleared first.
    deselect_all_control_points();
    deselect_all_floaters(canvas::main_buffer);
    path_reader in{text};
    in.group(canvas::main_buffer, [&](cruiser* item, bool chosen) { in.full_entry(item, chosen); });
    redo_floating_picture_after_delete();
    return in.finish();
}

bool interpret_item_selection_path(std::string_view text, bool all_cpts) {
    canvas* doc = canvas::main_buffer;
    deselect_all_floaters(doc);
    if (all_cpts) deselect_all_control_points();
    path_reader in{text};
    cruiser* current = nullptr;
    const std::function<void(cruiser*, bool)> entry = [&](cruiser* item, bool chosen) {
        inval_floating_selection(doc, item);
        item->selected = chosen;
        if (chosen && all_cpts) select_all_control_points_in(item);
        // The mark is tested first so that it is consumed in either case. A marked item replaces
        // an earlier choice, while a chosen one counts just until there is a current item:
        // \"(0,1#)\" makes 1 current, and so does \"(1*#,2)\".
        if (in.take("#") || (chosen && !current)) current = item;
        in.group(item, entry);
    };
    in.group(doc, entry);
    set_floating_picture(doc, current);
    take_mask_flags(doc, current);
    layers_changed();
    return in.finish();
}

std::string create_specific_selection_path(const queue* item) {
    canvas* doc = canvas::main_buffer;
    return ended(item == doc ? "^" : item == &doc->children ? "@" : way_to(doc, item));
}

queue* interpret_single_selection_path(std::string_view text) {
    canvas* doc = canvas::main_buffer;
    path_reader in{text};
    queue* found = in.take("^") ? static_cast<queue*>(doc) : in.take("@") ? lowest_place(*doc) : nullptr;
    const std::function<void(cruiser*, bool)> entry = [&](cruiser* item, bool chosen) {
        // A second chosen item is refused, and so is one that follows the sign for the document or
        // for its list.
        if (chosen && std::exchange(found, item)) in.fail(kUnreadable);
        in.group(item, entry);
    };
    in.group(doc, entry);
    if (!found) in.fail(kDoesNotFit);
    return in.finish() ? found : nullptr;
}

std::string control_point_path(const point_hit& wing) {
    std::string text;
    if (!levels_to(canvas::main_buffer, wing.path, text)) return {};
    return ended(text + ';' + std::to_string(wing.index) + '.' + std::to_string(wing.part));
}

point_hit interpret_control_point_path(std::string_view text) {
    path_reader in{text};
    cruiser* item = canvas::main_buffer;
    // The sign expected next depends on the item reached so far, as in levels_to.
    while (item && in.take(as_shape(item) ? ":" : "/"))
        item = in.member(as_shape(item) ? &as_shape(item)->children : members_of(item));
    in.expect(";");
    const size_t index = in.number();
    in.expect(".");
    const size_t part = in.number();
    shape* path = as_shape(item);
    // The anchor is no wing and is refused. The arriving wing is stored with the point before the
    // one it belongs to, so it needs a point after this index.
    if (!path || index >= path->points().size() ||
        !(part == kOutWing || (part == kNextInWing && path->after(static_cast<int>(index)))))
        in.fail(kDoesNotFit);
    return in.finish() ? point_hit{path, static_cast<int>(index), static_cast<PointPart>(part)} : point_hit{};
}

void put_token_body(session_channel* channel, std::string_view body) {
    const auto size = static_cast<int32_t>(body.size());
    put_item(channel, &size, sizeof size, kItemLongs);
    put_item(channel, body.data(), size, kItemBytes);
}

void rec_body_token(session_channel* channel, int16_t token, uint16_t flags, std::string_view body) {
    const token_header header{token, flags, static_cast<int32_t>(kTokenHeaderSize + 4 + body.size())};
    put_item(channel, &header, kTokenHeaderSize, kItemHeader);
    put_token_body(channel, body);
}

bool get_token_body(session_channel* channel, const token_header* header, int32_t before, std::string& body) {
    int32_t size = 0;
    if (session_get_bytes(channel, &size, sizeof size, kItemLongs) != kSessionRead) return false;
    // `before` is how many bytes the caller has read between header and body. The size must fill
    // the rest of the token exactly, and this is tested before memory is set aside for it.
    if (size < 0 || size != header->length - kTokenHeaderSize - before - 4) return false;
    body.resize(static_cast<size_t>(size));
    return size == 0 || session_get_bytes(channel, body.data(), size, kItemBytes) == kSessionRead;
}

bool parse_token_body(char** cursor, std::string& body, const char* size_word) {
    int32_t size = 0;
    if (!kw_long(cursor, size_word, &size, 0, 100000000) || !assure_eol(cursor)) return false;
    char* at = *cursor;
    // Counts the characters kept: blanks between them are skipped, and a line may end anywhere if
    // a string_data line follows. The body must be empty on entry, because it is appended to.
    while (std::ssize(body) < size) {
        if (*at == '\r' && !continuation_line(&at, "string_data")) return false;
        if (const auto byte = static_cast<uint8_t>(*at); byte < ' ' || byte > 127)
            return text_error(kTextBadHex), false;
        body += *at++;
        skwhit(&at);
    }
    if (size % 2) body += '~'; // tokens have an even length
    return assure_eol(&at);
}

void print_token_body(std::string_view start_of_line, std::string_view body, const char* size_word) {
    constexpr size_t kPerLine = 64;
    // The size stands on the first line and the text in pieces of 64 on the next ones, as
    // parse_token_body wants it; 150 characters give 64, 64 and 22.
    script_output((std::string(start_of_line) + ' ' + size_word + ' ' + std::to_string(body.size()) + '\n').c_str());
    for (size_t done = 0; done < body.size(); done += kPerLine)
        script_output(("  string_data  " + std::string(body.substr(done, kPerLine)) + '\n').c_str());
}

bool proc_full_selection_path(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool) {
    return handle_selection_path(token_full_selection_path, mode, channel, header, cursor);
}

bool proc_item_selection_path(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool) {
    return handle_selection_path(token_item_selection_path, mode, channel, header, cursor);
}
