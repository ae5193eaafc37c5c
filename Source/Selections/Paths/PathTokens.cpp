/*
 * Carries selection paths through scripts, as binary tokens with a packed block and as lines of
 * text, and plays them back. path_token stands in the middle: Parse makes a block of text and
 * records it, Read takes a token from a session, and Print writes it as text. The proc functions
 * choose among these by mode, and the rec functions record from a document or a single path.
 * Printing and parsing depend on the same order of words, so a change to one needs the same change
 * to the other. Moves of the selection go through a table of fields instead.
 */
#include "Source/Selections/Paths/PathTokens.h"

#include "Platform/Basics/Text.h"
#include "Platform/Basics/Types.h"
#include "RIPLib/Source/Raster/RasterTypes.h"
#include "Source/Core/Queue.h"
#include "Source/Dialogs/Progress.h"
#include "Source/Document/Outlines/PathPrimitives.h"
#include "Source/Document/Outlines/Shape.h"
#include "Source/Document/Picture.h"
#include "Source/Document/Undo/StepCommands.h"
#include "Source/Document/Undo/UndoStep.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/Scripting/Playback.h"
#include "Source/Scripting/Recording.h"
#include "Source/Scripting/ScriptList.h"
#include "Source/Scripting/SessionChannel.h"
#include "Source/Scripting/TextReader.h"
#include "Source/Scripting/TextWriter.h"
#include "Source/Scripting/TokenFields.h"
#include "Source/Scripting/TokenRegistry.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Selections/Paths/DrawingMode.h"
#include "Source/Selections/Paths/PackedPaths.h"
#include "Source/Selections/Paths/PathPicking.h"
#include "Source/Selections/Paths/PathTransform.h"
#include "Source/Selections/Paths/SelectionPath.h"
#include "Source/Selections/SelectionCommands.h"
#include "Source/Selections/SelectionState.h"

#include <cstddef>

namespace {

constexpr uint16_t kCreateUndo = 0x100;                     // in a token's flags
// Record writes a rectangle of 8 bytes and a feather of 4, or an op of 2; both numbers count 8
// bytes more than that.
constexpr int32_t kSelectionHead = 20, kIncrementHead = 10; // bytes before the block
// Limits the recursion of parse_a_frisket, and with it the use of the stack.
constexpr int kDeepestHole = 100;
constexpr int16_t kLargestOp = 7;

// --- The text form

double pixels(Fixed value) { return value / double{kFixedOne}; }

// In the order in which they stand in a line, behind those of groups.
constexpr std::pair<const char*, uint16_t> kFlagWords[] = {{"bezier_closed", frisket::kBezierClosed},
                                                           {"control_points", frisket::kControlPoints},
                                                           {"winding", frisket::kWinding}};

// Leaves out a value that Attributes assumes when its word is missing: level 0, full opacity, no
// feather, no name. The word before the count tells the reader which kind of point lines will
// follow.
void print_head(const frisket& path) {
    const bool curves = !path.control_points.empty();
    std::string line = std::string("frisket ") + (curves ? "cpoints " : "points ") +
                       std::to_string(curves ? path.control_points.size() : path.points.size()) + " holes " +
                       std::to_string(countqueue(&path.holes));
    if (path.grouplevel) line += " grouplevel " + std::to_string(path.grouplevel);
    if (path.opacity != UINT16_MAX) line += " opacity " + std::to_string(path.opacity);
    // The stored number and not pixels: a radius of 2 pixels stands here as 131072. The feather of
    // a whole selection, by contrast, is printed in pixels.
    if (path.feather_radius) line += " feather_radius " + std::to_string(path.feather_radius);
    if (path.name[0]) line += " name " + quoted(std::string(TextOf(path.name)));
    if (path.has(frisket::kInverted)) line += " inverted";
    if (path.open) line += " open";
    if (path.group) line += " group";
    for (const auto& [word, flag] : kFlagWords)
        if (path.has(flag)) line.append(" ").append(word);
    script_output((line + '\n').c_str());
}

// A path with control points is written without its plain points. The text rounds: 1/64 of a pixel
// becomes 0.016 in a control point and 0.02 in a plain one, so a path read back can differ a
// little from the one printed.
void unpack_frisket_to_text(const frisket& path) {
    print_head(path);
    script_output("frisket_start_points\n");
    for (const auto& [fl, anchor, c1, c2] : path.control_points)
        script_printf("cpt fl %d x %8.3f y %8.3f c1x %8.3f c1y %8.3f c2x %8.3f c2y %8.3f\n", static_cast<int32_t>(fl),
                      pixels(anchor.x), pixels(anchor.y), pixels(c1.x), pixels(c1.y), pixels(c2.x), pixels(c2.y));
    if (path.control_points.empty())
        for (const CFixedPoint2 point : path.points)
            script_printf("  fpnt x %7.2f y %7.2f\n", pixels(point.x), pixels(point.y));
    script_output("frisket_end_points\n");
    // Counts from 0 again within each path. HoleLine reads the number but compares it with
    // nothing.
    int number = 0;
    for (const frisket* hole : listed<const frisket>(path.holes)) {
        script_printf("frisket_hole %d\n", number);
        unpack_frisket_to_text(*hole);
        script_printf("frisket_end_hole %d\n", number++);
    }
    script_output("end_frisket\n");
}

// Reads the lines that follow a token's own.
class PathParser {
public:
    // The cursor is shared with path_token::Parse, which has read the token's own line by then.
    explicit PathParser(char** cursor) : cursor(cursor) {}

    // After a failure the paths read so far, the unfinished one included, stay in `paths` for its
    // owner to dispose of.
    bool Paths(queue& paths, int count) {
        for (int i = 0; i < count; ++i)
            if (!parse_a_frisket(paths, 0)) return false;
        return BareLine("frisket_selection_end");
    }

private:
    bool Line(const char* keyword) { return continuation_line(cursor, keyword); }
    bool BareLine(const char* keyword) { return Line(keyword) && assure_eol(cursor); }
    bool HoleLine(const char* keyword) {
        int32_t number = 0;
        return Line(keyword) && kw_long(cursor, nullptr, &number, 1, 0) && assure_eol(cursor);
    }
    bool Place(const char* x, const char* y, CFixedPoint2& point) {
        return kw_fixed(cursor, x, &point.x, 1, 0) && kw_fixed(cursor, y, &point.y, 1, 0);
    }
    // A missing keyword is no failure and leaves the value as the caller set it; a keyword with a
    // bad number is one.
    bool Optional(const char* keyword, int32_t& value, int32_t most) {
        return !kw_optional(cursor, keyword) || kw_long(cursor, nullptr, &value, 0, most);
    }

    bool Attributes(frisket& path) {
        // Wider than the fields they are meant for, so that the limits are tested before the
        // values are narrowed.
        int32_t level = 0, opacity = UINT16_MAX;
        Str255 name = {};
        if (!Optional("grouplevel", level, 100) || !Optional("opacity", opacity, UINT16_MAX) ||
            !Optional("feather_radius", path.feather_radius, INT32_MAX) ||
            (kw_optional(cursor, "name") && !input_qstring(cursor, name)))
            return false;
        path.grouplevel = static_cast<int16_t>(level);
        path.opacity = static_cast<uint16_t>(opacity);
        SetPascal(path.name, TextOf(name), sizeof path.name - 1);
        // These words are tried once, in the order of print_head. One that stands out of turn is
        // not taken up and is still there when the end of the line is wanted.
        path.set(frisket::kInverted, kw_optional(cursor, "inverted"));
        path.open = kw_optional(cursor, "open");
        path.group = kw_optional(cursor, "group");
        for (const auto& [word, flag] : kFlagWords)
            path.set(flag, kw_optional(cursor, word));
        return assure_eol(cursor);
    }

    // The point joins the path before its numbers are read, so a bad line leaves an unfinished
    // point; the caller then gives up the whole text.
    bool PointLine(frisket& path, bool curves) {
        if (!curves) return Line("fpnt") && Place("x", "y", path.points.emplace_back()) && assure_eol(cursor);
        frisket_control_point& control = path.control_points.emplace_back();
        int32_t fl = 0;
        if (!Line("cpt") || !kw_long(cursor, "fl", &fl, 1, 0)) return false;
        control.fl = static_cast<uint32_t>(fl);
        return Place("x", "y", control.anchor) && Place("c1x", "c1y", control.c1) && Place("c2x", "c2y", control.c2) &&
               assure_eol(cursor);
    }

    bool parse_a_frisket(queue& paths, int depth) {
        if (depth > kDeepestHole) return text_error(kTextNoMemory), false;
        if (!Line("frisket")) return false;
        auto* path = new frisket;
        // Joined to the queue at once, so that none of the early returns below leaks it.
        append_frisket(paths, path);
        const bool curves = kw_optional(cursor, "cpoints");
        int32_t count = 0, holes = 0;
        if ((!curves && !kw_next(cursor, "points")) || !kw_long(cursor, nullptr, &count, 0, 10000000) ||
            !kw_long(cursor, "holes", &holes, 0, INT16_MAX) || !Attributes(*path) || !BareLine("frisket_start_points"))
            return false;
        // Memory grows with the lines that are really there. Nothing is reserved from count, so a
        // false one ends at the first missing line.
        for (int i = 0; i < count; ++i)
            if (!PointLine(*path, curves)) return false;
        if (!BareLine("frisket_end_points")) return false;
        for (int i = 0; i < holes; ++i)
            if (!HoleLine("frisket_hole") || !parse_a_frisket(path->holes, depth + 1) || !HoleLine("frisket_end_hole"))
                return false;
        return BareLine("end_frisket");
    }

    char** cursor;
};

// --- Tokens

// What stands before the block: the rectangle and the feather of a whole selection, or what to do with one more path.
struct path_token {
    int16_t token;
    bool create_undo = false;
    Rect rect;
    Fixed feather = 0;
    int16_t op = 0;
    path_block block;

    bool whole() const { return token == token_frisket_selection; }
    int32_t head() const { return whole() ? kSelectionHead : kIncrementHead; }

    // Read takes the items in this same order. The header's length covers head() and the block:
    // 100 bytes of block make 120 for a whole selection and 110 for an increment.
    void Record(session_channel* channel = nullptr) const {
        const token_header header{token, create_undo ? kCreateUndo : uint16_t{0},
                                  head() + static_cast<int32_t>(block.size())};
        put_item(channel, &header, kTokenHeaderSize, kItemHeader);
        whole() ? put_item(channel, &rect, sizeof rect, kItemShorts) : put_item(channel, &op, sizeof op, kItemShorts);
        if (whole()) put_item(channel, &feather, sizeof feather, kItemLongs);
        put_token_body(channel, block);
    }

    // Overwrites the token in place, also when it fails halfway. A length smaller than head()
    // gives a negative size, which read_token_body refuses, and is_path_block looks at the block
    // before anything unpacks it.
    bool Read(session_channel* channel, const token_header& header) {
        create_undo = header.flags & kCreateUndo;
        const auto get = [channel](auto& value, int16_t type) {
            return session_get_bytes(channel, &value, sizeof value, type) == kSessionRead;
        };
        return (whole() ? get(rect, kItemShorts) && get(feather, kItemLongs) : get(op, kItemShorts)) &&
               read_token_body(channel, header.length - head(), block) && is_path_block(block);
    }

    // Nothing is recorded until the closing line has been read, so bad text leaves no half token
    // in the channel.
    bool Parse(session_channel* channel, char** cursor) {
        int16_t count = 1;
        if (!whole() && !kw_short(cursor, "op", &op, 0, kLargestOp)) return false;
        create_undo = kw_optional(cursor, "create_undo");
        const auto side = [&](const char* keyword, int16_t& value) {
            return kw_short(cursor, keyword, &value, -32767, 32767);
        };
        if (whole() && !(side("top", rect.top) && side("left", rect.left) && side("bottom", rect.bottom) &&
                         side("right", rect.right) && kw_short(cursor, "count", &count, 0, INT16_MAX) &&
                         kw_fixed(cursor, "feather", &feather, 0, 50)))
            return false;
        owned_paths paths;
        if (!assure_eol(cursor) || !PathParser(cursor).Paths(paths, count)) return false;
        block = write_path_block(paths);
        Record(channel);
        return true;
    }

    // The text of an increment has no count, and Parse then expects one path; a block with more or
    // fewer is therefore refused.
    bool Print() const {
        owned_paths paths;
        if (!read_path_block(paths, block) || (!whole() && countqueue(&paths) != 1)) return false;
        if (whole())
            script_printf("frisket_selection%s top %d left %d bottom %d right %d count %d feather %7.2f\n",
                          create_undo ? " create_undo" : "", rect.top, rect.left, rect.bottom, rect.right,
                          countqueue(&paths), pixels(feather));
        else
            script_printf("incremental_frisket_selection op %d %s\n", op, create_undo ? "create_undo" : "");
        for (const frisket* path : listed<const frisket>(paths))
            unpack_frisket_to_text(*path);
        script_output("frisket_selection_end\n");
        return true;
    }
};

// Of a run of whole selections only the last one counts.
bool read_to_end_of_run(path_token& token, session_channel* channel) {
    for (;;) {
        // Kept so that the header of another kind of token can be given back. After three whole
        // selections and a fill, `token` holds the third, and the session stands at the fill's
        // header again.
        const int32_t offset = get_session_offset(channel);
        token_header next;
        if (!read_header(channel, &next) || next.token != token_frisket_selection) {
            session_address(channel, offset);
            return true;
        }
        if (test_abort() || !token.Read(channel, next)) return false;
    }
}

// Paths are rendered in queue order and an inverted one takes away from what is there already, so
// it has an effect only on those before it.
void move_inverted_to_end(queue& paths) {
    owned_paths inverted;
    // Goes from last to first, and steps on before the record is unlinked, since remqueue takes it
    // out of this queue.
    for (queue* at = paths.prev; at != &paths;) {
        auto* path = static_cast<frisket*>(std::exchange(at, at->prev));
        if (path->has(frisket::kInverted)) remqueue(path), append_frisket(inverted, path);
    }
    move_records(inverted, paths);
}

// Also one that lies partly beyond the page.
bool is_plain_rectangle(const queue& paths) {
    constexpr size_t kCornersAndBack = 5;
    if (countqueue(&paths) != 1) return false;
    const auto* path = static_cast<const frisket*>(paths.next);
    if (path->points.size() != kCornersAndBack) return false;
    const auto whole = [](Fixed place) { return static_cast<int16_t>(place >> 16); };
    // Builds the rectangle again from two opposite corners cut to whole pixels, and compares. A
    // corner at 1.5 comes back as 1 and so fails.
    const auto &first = path->points[0], &opposite = path->points[2];
    const std::unique_ptr<frisket> plain(
        make_rectangle_frisket({whole(first.y), whole(first.x), whole(opposite.y), whole(opposite.x)}));
    return emptyqueue(&path->holes) && path->feather_radius == 0 && path->points == plain->points;
}

// The token is a copy, because a mapping rewrites its feather and block. The paths are unpacked
// first, so that a bad block leaves the selection alone, and the undo step is saved before the
// document changes.
bool play_selection(path_token token, const playback_state& state) {
    canvas* doc = canvas::main_buffer;
    owned_paths paths;
    if (!doc || !unpack_frisket_queue(&paths, token.block, true, nullptr)) return false;
    if (token.create_undo) save_frisket_only_undo(doc, kMovePathsCommand);
    doc->feather = played_length(token.feather, state);
    doc->feather_state = token.feather > 0;
    if (token.feather != feather_radius) frisket_new_file();
    // What is recorded has to match what is played, so the transformed paths are packed again.
    if (state.mapping) {
        xform_frisket_queue(&state, &paths);
        token.feather = doc->feather;
        token.block = pack_frisket_queue(&paths, 0, true);
    }
    // One of two ways to record: the token as played or, when no version was seen, what the
    // document holds once the change is made.
    if (state.version_seen) token.Record();
    if (!state.version_seen) move_inverted_to_end(paths);
    clear_selection(doc);
    move_records(paths, doc->friskets);
    change_friskets(doc);
    // Copied once the new paths are in place; the screen rectangle is then derived from it.
    doc->effect_rect = doc->selection_bounds;
    doc->rect_selection = is_plain_rectangle(doc->friskets);
    doc->_screen_bounding_rect(&doc->effect_rect, &doc->effect_screen_rect);
    if (token.create_undo) done_with_undo();
    if (!state.version_seen) rec_frisket_selection(false);
    return true;
}

// Increments are played one by one and not skipped like whole selections, since each builds on
// what the one before has left.
bool play_increment(path_token token, const playback_state& state) {
    canvas* doc = canvas::main_buffer;
    std::unique_ptr<frisket> path = unpack_a_frisket(token.block);
    if (!doc || !path) return false;
    if (token.create_undo) save_frisket_only_undo(doc, token.token);
    if (state.mapping) {
        xform_frisket(&state, path.get());
        token.block = pack_a_frisket(path.get(), true);
    }
    // Recorded before the path is given away to combine_with_selection.
    token.Record();
    const auto style = static_cast<SelectionStyle>(token.op);
    combine_with_selection(doc, std::move(path), style, false);
    if (token.create_undo) done_with_undo();
    return true;
}

// Recording and handling share this table. The offsets lead into a Point, so dx belongs to h and
// dy to v.
constexpr token_field kMoveFields[] = {{"dx", kShortField, offsetof(Point, h), 1, 0, {154}},
                                       {"dy", kShortField, offsetof(Point, v), 1, 0, {155}}};

} // namespace

// A body of 70000 bytes goes out as 32000, 32000 and 6000; an empty one writes nothing.
void put_token_body(session_channel* channel, std::span<const uint8_t> body) {
    for (size_t at = 0; at < body.size(); at += kLargestTokenPiece) {
        const auto size = static_cast<int32_t>(std::min(kLargestTokenPiece, body.size() - at));
        channel ? token_put_inner(channel, &body[at], size, kItemBytes) : token_put(&body[at], size, kItemBytes);
    }
}

// A size of 0 gives an empty body and succeeds; a negative one skips the loop and fails at the
// end. After a failed read the body holds the pieces so far and an unfilled one.
bool read_token_body(session_channel* channel, int32_t size, std::vector<uint8_t>& body) {
    body.clear();
    // Piece by piece, so that a false length ends with the session and not with the memory.
    for (int32_t left = size; left > 0;) {
        const int32_t piece = std::min<int32_t>(left, kLargestTokenPiece);
        body.resize(body.size() + piece);
        if (session_get_bytes(channel, &body[size - left], piece, kItemBytes) != kSessionRead) return false;
        left -= piece;
    }
    return size >= 0;
}

void rec_frisket_selection(bool create_undo) {
    canvas* doc = canvas::main_buffer;
    if (!doc || !is_recording()) return;
    // A feather that is switched off is recorded as 0, which play_selection turns back into the
    // switched-off state.
    const path_block block = pack_frisket_queue(&doc->friskets, frisket::kRendered | frisket::kSelected, true);
    path_token{
        token_frisket_selection, create_undo, doc->selection_bounds, doc->feather_state ? doc->feather : 0, 0, block}
        .Record();
}

void rec_incremental_frisket_selection(frisket* path, int16_t op, bool create_undo) {
    if (is_recording())
        path_token{token_incremental_frisket_selection, create_undo, {}, 0, op, pack_a_frisket(path, true)}.Record();
}

void rec_translate_sel(int16_t dx, int16_t dy) {
    // A Point takes its vertical part first.
    const Point by{dy, dx};
    rec_fields(token_translate_sel, kMoveFields, &by);
}

bool proc_frisket_selection(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool) {
    path_token token{token_frisket_selection};
    // Parsing has no token to read yet, so it comes before Read. The other modes read the whole
    // token, which also moves the session past it.
    if (mode == kParseMode) return token.Parse(channel, cursor);
    constexpr int16_t kFeatherLabel = 120;
    // The offset is taken before Read moves the session on; the feather stands right behind the
    // rectangle.
    if (mode == kListMode)
        add_sl_slider_fixed(kFeatherLabel, get_session_offset(channel) + sizeof(Rect), 0, 1000 * kFixedOne, 2);
    if (!token.Read(channel, *header)) return false;
    if (mode == kPrintMode) return token.Print();
    return mode != kPlayMode || (read_to_end_of_run(token, channel) && play_selection(token, played_state(cursor)));
}

bool proc_incremental_frisket_selection(int16_t mode, session_channel* channel, token_header* header, char** cursor,
                                        bool) {
    path_token token{token_incremental_frisket_selection};
    if (mode == kParseMode) return token.Parse(channel, cursor);
    if (!token.Read(channel, *header)) return false;
    if (mode == kPrintMode) return token.Print();
    return mode != kPlayMode || play_increment(token, played_state(cursor));
}

bool proc_translate_sel(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool alternate) {
    Point by;
    if (!handle_fields(token_translate_sel, kMoveFields, &by, mode, channel, header, cursor, alternate)) return false;
    UmbrEditArea* area = UmbrEditArea::GetCurrent();
    // Without an edit area there is nothing to move, and playing goes on as if it had succeeded.
    if (mode != kPlayMode || !area) return true;
    by = played_distance(by, played_state(cursor));
    sel_trans(*area, by.h, by.v);
    return true;
}
