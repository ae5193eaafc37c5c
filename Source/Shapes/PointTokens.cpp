/*
 * Records, parses, prints and plays the script tokens for edits of control points. Tokens made of
 * one or two places share one road: fields_of gives their layout, handle_places reads them and
 * maps them by the playback state, and play_places calls the edit. A wing change also names its
 * point by a text, so it has its own writer and reader, which must agree on the order and size of
 * the items.
 */
#include "Source/Shapes/PointTokens.h"

#include "Platform/Basics/FixMath.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/Scripting/Playback.h"
#include "Source/Scripting/SessionChannel.h"
#include "Source/Scripting/TokenFields.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Shapes/CurveDrag.h"
#include "Source/Shapes/PathStrings.h"
#include "Source/Shapes/PointEditing.h"

namespace {

// The number counts Fixed values from the start of an array of two pairs, x before y, so the
// second pair begins at 2: p2y has number 3 and lies 12 bytes in.
constexpr token_field place_field(const char* keyword, size_t number, int16_t label) {
    return {keyword, kFixedField, number * sizeof(Fixed), 1, 0, {label}, false, "%8.5f"};
}
constexpr token_field kPenFields[] = {place_field("p1x", 0, 345), place_field("p1y", 1, 346),
                                      place_field("p2x", 2, 347), place_field("p2y", 3, 348)};
constexpr token_field kCurveFields[] = {place_field("fromx", 0, 345), place_field("fromy", 1, 345),
                                        place_field("tox", 2, 345), place_field("toy", 3, 345)};
constexpr token_field kCornerFields[] = {place_field("start_x", 0, 347), place_field("start_y", 1, 348),
                                         place_field("end_x", 2, 347), place_field("end_y", 3, 348)};
constexpr token_field kMoveFields[] = {place_field("delta_x", 0, 106), place_field("delta_y", 1, 107)};
constexpr token_field kClickFields[] = {place_field("x", 0, 347), place_field("y", 1, 348)};
constexpr token_field kDeleteFields[] = {{"sever", kShortField, 0, 0, 1, {106}}};

// The default serves the tokens of a single click, whose second place is not listed. A new token
// with two places needs a case here and in play_places, where the default goes to scissors_click.
std::span<const token_field> fields_of(int16_t token) {
    switch (token) {
    case token_shape_dig:
        return kPenFields;
    case token_curve_move:
        return kCurveFields;
    case token_corner_click:
        return kCornerFields;
    case token_control_point_move:
        return kMoveFields;
    default:
        return kClickFields;
    }
}

void play_places(int16_t token, UmbrEditArea& area, fixed_pair first, fixed_pair second) {
    switch (token) {
    case token_shape_dig:
        return do_pen_down(nullptr, first, second);
    case token_curve_move:
        return static_cast<void>(do_curve_move(nullptr, first, second));
    case token_corner_click:
        return corner_click(first, second);
    case token_control_point_move:
        return move_control_points(area, first);
    case token_control_point_add:
        return control_point_add(area, first);
    case token_control_point_sub:
        return control_point_sub(area, first);
    default:
        return scissors_click(area, first);
    }
}

// A distance is scaled but not shifted, since it has no position of its own: with a horizontal
// scale of one half, a move by 10 becomes one by 5.
fixed_pair played_distance(fixed_pair d, const playback_state& state) {
    return state.mapping ? fixed_pair(FixedProduct(d[0], state.scale_x), FixedProduct(d[1], state.scale_y)) : d;
}

bool handle_places(int16_t token, int16_t mode, session_channel* channel, token_header* header, char** cursor) {
    fixed_pair places[2];
    if (!handle_fields(token, fields_of(token), places, mode, channel, header, cursor, false)) return false;
    UmbrEditArea* area = UmbrEditArea::GetCurrent();
    // Playing without a current edit area counts as success and edits nothing.
    if (mode != kPlayMode || !area) return true;
    const playback_state& state = played_state(cursor);
    // Both places are mapped even for a click, where play_places ignores the second.
    for (fixed_pair& place : places) {
        if (token == token_control_point_move)
            place = played_distance(place, state);
        else if (state.mapping)
            xform_fixed_pnt(&state, place);
    }
    play_places(token, *area, places[0], places[1]);
    return true;
}

// Two Fixed of 4 bytes for the distance, and one byte for each of the two switches.
constexpr int32_t kWingFieldsSize = 10;

void handle_rec_wing_change(session_channel* channel, std::string_view text, const wing_change& change) {
    // The length includes the header itself. A text of 20 characters adds 10 + 4 + 20 = 34 bytes
    // to it.
    const token_header header{token_wing_change, 0,
                              static_cast<int32_t>(kTokenHeaderSize + kWingFieldsSize + 4 + text.size())};
    const uint8_t switches[] = {change.corner, change.preserve};
    // The items go out in the order, and with the item kinds, in which proc_wing_change reads them
    // back.
    put_item(channel, &header, kTokenHeaderSize, kItemHeader);
    put_item(channel, &change.delta, sizeof change.delta, kItemLongs);
    put_item(channel, switches, sizeof switches, kItemBytes);
    put_token_body(channel, text);
}

// The fields must stand in the script in just this order, as the first one that fails ends the
// parsing. The token is written only after the last part was read, so a faulty line leaves no half
// token in the channel.
bool parse_wing_change(session_channel* channel, char** cursor) {
    fixed_pair delta;
    int16_t corner = 0, preserve = 0;
    std::string text;
    if (!kw_fixed(cursor, "delta_x", &delta[0], 1, 0) || !kw_fixed(cursor, "delta_y", &delta[1], 1, 0) ||
        !kw_short(cursor, "corner", &corner, 0, 1) || !kw_short(cursor, "preserve", &preserve, 0, 1) ||
        !parse_token_body(cursor, text))
        return false;
    handle_rec_wing_change(channel, text, {delta, corner != 0, preserve != 0});
    return true;
}

} // namespace

void rec_place(int16_t token, fixed_pair place) { rec_drag(token, place, {}); }

void rec_drag(int16_t token, fixed_pair from, fixed_pair to) {
    const fixed_pair places[] = {from, to};
    rec_fields(token, fields_of(token), places);
}

void rec_delete_control_points(bool sever) {
    // The table declares a short and rec_fields gets only an address, so the bool has to be
    // widened first.
    const int16_t value = sever;
    rec_fields(token_delete_control_points, kDeleteFields, &value);
}

// The point is written as a path text, because a pointer to its shape would mean nothing at
// playback. A point for which control_point_path gives no text leaves no record.
void rec_wing_change(const point_hit& wing, const wing_change& change) {
    if (const std::string text = control_point_path(wing); !text.empty()) handle_rec_wing_change(nullptr, text, change);
}

#define PLACES_HANDLER(name)                                                                                           \
    bool proc_##name(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool) {              \
        return handle_places(token_##name, mode, channel, header, cursor);                                             \
    }
PLACES_HANDLER(shape_dig)
PLACES_HANDLER(curve_move)
PLACES_HANDLER(corner_click)
PLACES_HANDLER(control_point_move)
PLACES_HANDLER(control_point_add)
PLACES_HANDLER(control_point_sub)
PLACES_HANDLER(scissors_click)

COMMAND_HANDLER(delete_back, [] { delete_last_shapes_point(); })

bool proc_delete_control_points(int16_t mode, session_channel* channel, token_header* header, char** cursor,
                                bool alternate) {
    int16_t sever = 0;
    if (!handle_fields(token_delete_control_points, kDeleteFields, &sever, mode, channel, header, cursor, alternate))
        return false;
    if (mode == kPlayMode) kill_control_points(sever);
    return true;
}

bool proc_wing_change(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool) {
    // Parsing goes from text to channel, so it has to branch off before the reads below, which go
    // the other way.
    if (mode == kParseMode) return parse_wing_change(channel, cursor);
    fixed_pair delta;
    uint8_t switches[2];
    std::string text;
    if (session_get_bytes(channel, &delta, sizeof delta, kItemLongs) != kSessionRead ||
        session_get_bytes(channel, switches, sizeof switches, kItemBytes) != kSessionRead ||
        !get_token_body(channel, header, kWingFieldsSize, text))
        return false;
    // Scaled before the change is built, so that both the edit and its new record get the distance
    // as it applies to this document.
    if (mode == kPlayMode) delta = played_distance(delta, played_state(cursor));
    const wing_change change{delta, switches[0] != 0, switches[1] != 0};
    if (mode == kPrintMode) {
        char line[128];
        // Dividing by 65536 turns 16.16 into a decimal number: 0x18000 prints as 1.50000.
        std::snprintf(line, sizeof line, "control_point_wing_change delta_x %8.5f delta_y %8.5f corner %d preserve %d",
                      delta[0] / 65536.0, delta[1] / 65536.0, change.corner, change.preserve);
        print_token_body(line, text);
    }
    if (mode != kPlayMode) return true;
    const point_hit wing = interpret_control_point_path(text);
    // The text can name a point that this document does not have; then the token fails before
    // anything is recorded or edited.
    if (!wing.path) return false;
    rec_wing_change(wing, change);
    change_wing(nullptr, wing, change, token_wing_change);
    return true;
}
