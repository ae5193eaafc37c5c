// The clone type, its options and the control points in scripts.
#include "Source/ContentLibraries/CloneTokens.h"

#include "Platform/Basics/Rounding.h"
#include "Platform/Basics/Text.h"
#include "Source/BrushLibrary/BrushDefinition.h"
#include "Source/ContentLibraries/CloneSettings.h"
#include "Source/Document/EngineViews.h"
#include "Source/Document/Picture.h"
#include "Source/DocumentView/Tools/BrushSubstitution.h"
#include "Source/DocumentView/ViewTokens.h"
#include "Source/DocumentView/WindowLifeCycle.h"
#include "Source/Scripting/Playback.h"
#include "Source/Scripting/Recording.h"
#include "Source/Scripting/TokenFields.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Shell/DocumentMenus.h"

#include <cstring>
#include <tuple>

namespace {

constexpr token_field kPoint[] = {
    {"X", kShortField, offsetof(Point, h), 1, 0, {152}},
    {"Y", kShortField, offsetof(Point, v), 1, 0, {153}},
};

// kMove reaches these members by offset, so the table and the struct must change together.
struct point_move {
    int16_t source = 0, index = 0;
    double dx = 0, dy = 0;
};
constexpr double kFarthest = 64000;
constexpr token_field kMove[] = {
    {"is_source", kShortField, offsetof(point_move, source), 0, 1, {421}},
    {"index", kShortField, offsetof(point_move, index), 0, 3, {422}},
    {"dx", kDoubleField, offsetof(point_move, dx), -kFarthest, kFarthest, {423}, false, "%f"},
    {"dy", kDoubleField, offsetof(point_move, dy), -kFarthest, kFarthest, {424}, false, "%f"},
};

// Shifts the exact and the whole-pixel place of one point, of the source or of the destination.
// The whole one takes the move with its fraction cut off: a dx of 2.7 adds 2.7 to exact[0] and 2
// to h. The index must already be known to lie within 0 to 3, since it is not checked here.
void move_point(const point_move& move) {
    double* exact = move.source ? clone_src[move.index] : clone_dest[move.index];
    int16_t& h = move.source ? clone_org_h[move.index] : clone_dest_h[move.index];
    int16_t& v = move.source ? clone_org_v[move.index] : clone_dest_v[move.index];
    exact[0] += move.dx;
    exact[1] += move.dy;
    h = static_cast<int16_t>(h + static_cast<int>(move.dx));
    v = static_cast<int16_t>(v + static_cast<int>(move.dy));
}

void hide_tracing_paper() {
    clone_tracing = false;
    redo_windows_menu();
}

// The points are those of the brush in hand.
template <typename Change>
void change_points(Change change) {
    BrushSubstitution::instance().switchToSubstitution();
    change();
    BrushSubstitution::instance().switchToMain();
}

// Copies a value now and gives a function that writes the copy back to the same address. Arrays
// such as clone_src cannot be assigned, hence memcpy, which needs trivially copyable types. Only
// the address is kept, so the value must outlive the function.
template <typename T>
auto keep_value(T& value) {
    return [place = &value, value] { std::memcpy(place, &value, sizeof value); };
}

// Compare it with other addresses, but do not read through it.
const canvas* marked_page = nullptr; // where the source was placed last; it may be closed

void rec_clone_src_add(Point p) { rec_fields(token_clone_src_add, kPoint, &p); }

std::vector<Point> source_points() {
    std::vector<Point> points;
    for (int i = 0; i < clone_cnt; ++i)
        points.push_back({.v = clone_org_v[i], .h = clone_org_h[i]});
    return points;
}

// Unlike handle_check_box: the texts of scripts have 0 and 1 here, not "unchecked" and "checked".
bool handle_option(int16_t parameter, int16_t label, void (*toggle)(bool), int16_t mode, session_channel* channel,
                   char** cursor) {
    int32_t on = 0;
    if (!handle_parameter({parameter, kNumber, {label, list_row::kCheckBox}}, &on, mode, channel, cursor)) return false;
    if (mode == kPlayMode) toggle(on != 0);
    return true;
}

} // namespace

bool stamp_in_hand() { return Tessary::Umbrane::Tools::CToolSelector::CurrentTool() == ToolNumber::RubberStamp; }

void place_clone_source_point(canvas* doc, Point p) {
    // Remembered for move_clone_points, which moves the rubber stamp's points only with this
    // picture.
    marked_page = doc;
    std::vector<Point> last; // of four, with which the brush goes on cloning until all are placed anew
    change_points([doc, p, &last] {
        const bool several = clone_max > 1 && !stamp_in_hand();
        // Nobody has said yet where several points lead: to the picture's corners, from where they can be dragged.
        if (several && (clone_awaiting || (clone_cnt == clone_max && points_lie_in_place()))) {
            // Counts the destination points still to be given, as rec_clone_points reads it;
            // clone_max means that none has been placed by hand.
            clone_awaiting = clone_max;
            use_as_clone_source(doc);
        } else if (several && clone_cnt == 4 && as_document(clone_source)) {
            // Copied before p is added below, so the script gets the four old points in their
            // order and p after them.
            last = source_points();
        }
        add_clone_src_cp(p);
        if (!stamp_in_hand()) change_clone_source(doc);
    });
    hide_tracing_paper();
    std::ranges::for_each(last, rec_clone_src_add); // a script loses them as it takes the source anew
    rec_clone_src_add(p);
}

// Writes the present points as tokens: the source points, between a change to the source's file
// and one back if that is another picture, and then the destination points. If no point is set, or
// all lie in place, at most the clone type is written.
void rec_clone_points() {
    if (!canvas::main_buffer) return;
    if (clone_cnt == 0 || points_lie_in_place()) { // a pattern that is played may have moved them
        if (clone_max > 1) rec_short_parameter_change(parameter_clone_type, bdef.clone_type);
        return;
    }
    const canvas* source = stamp_in_hand() ? canvas::main_buffer : as_document(clone_source);
    const auto name = [](const canvas& doc) { return doc.getFileName().StrGet(); };
    if (source && *name(*source)) { // a picture's own source has no name, and its points are the corners
        const bool elsewhere = source != canvas::main_buffer;
        // proc_clone_src_add places its point on canvas::main_buffer, so the script must go to the
        // source before these points and come back before the destination points.
        if (elsewhere) rec_pascal_string(token_change_file, PStr(name(*source)));
        std::ranges::for_each(source_points(), rec_clone_src_add);
        if (elsewhere) rec_pascal_string(token_change_file, PStr(name(*canvas::main_buffer)));
    }
    // With clone_max 4 and clone_awaiting 1, the first three destinations are written.
    for (int i = 0; i < clone_max - clone_awaiting; ++i) {
        const Point p{.v = clone_dest_v[i], .h = clone_dest_h[i]};
        rec_fields(token_clone_dest_add, kPoint, &p);
    }
}

// Takes copies now, and the function that it gives writes them back when called. The picture and
// the source are kept only to be compared, so it does no harm to the comparison if one has been
// closed meanwhile.
std::function<void()> keep_clone_points() {
    const std::tuple points(keep_value(clone_src), keep_value(clone_dest), keep_value(clone_org_h),
                            keep_value(clone_org_v), keep_value(clone_dest_h), keep_value(clone_dest_v),
                            keep_value(clone_cnt), keep_value(clone_max), keep_value(clone_awaiting),
                            keep_value(clone_delta_h), keep_value(clone_delta_v), keep_value(master_clone_delta_h),
                            keep_value(master_clone_delta_v));
    return [points, page = canvas::main_buffer, source = as_document(clone_source), type = bdef.clone_type] {
        // They mean nothing in other pictures, nor to a brush that clones in another way.
        if (page != canvas::main_buffer || source != as_document(clone_source) || type != bdef.clone_type) return;
        // All values are back before clone_points_changed runs, so it does not meet a mixture of
        // old and new points.
        std::apply([](const auto&... put_back) { (put_back(), ...); }, points);
        change_points(clone_points_changed);
    };
}

// For the rubber stamp the picture must be the one marked last; for other brushes it must be the
// clone source while a destination is still awaited. Otherwise nothing moves.
void move_clone_points(const canvas& doc, const place_map& map) {
    // Nobody knows in which picture a cloner has begun to paint.
    if (stamp_in_hand() ? &doc != marked_page : &doc != clone_source || !clone_awaiting) return;
    // A point names a pixel, so the pixel's middle is mapped. If the map mirrors a width of 100, x
    // 10 goes as 10.5 to 89.5 and comes back as 89; without the halves it would land on 90. The
    // whole coordinates are rounded anew from the exact ones, so that the two agree.
    const auto move = [&map](double(&exact)[2], int16_t& h, int16_t& v) {
        const Place to = map({exact[0] + 0.5, exact[1] + 0.5});
        exact[0] = to.x - 0.5, exact[1] = to.y - 0.5;
        h = RoundHalfUp<int16_t>(exact[0]), v = RoundHalfUp<int16_t>(exact[1]);
    };
    for (int i = 0; i < 4; ++i) {
        move(clone_src[i], clone_org_h[i], clone_org_v[i]);
        move(clone_dest[i], clone_dest_h[i], clone_dest_v[i]);
    }
    change_points(clone_points_changed);
}

// The index has to be 0 to 3, or proc_clone_move will not act on the token when it is played.
void rec_clone_move(bool source, int index, double dx, double dy) {
    const point_move move{source, static_cast<int16_t>(index), dx, dy};
    rec_fields(token_clone_move, kMove, &move);
}

bool proc_clone_type(int16_t mode, session_channel* channel, token_header*, char** cursor, bool) {
    int32_t type = 0;
    if (!handle_parameter({parameter_clone_type, kNumber, {526, list_row::kPopup, 1}}, &type, mode, channel, cursor))
        return false;
    if (mode == kPlayMode) set_clone_type(static_cast<int16_t>(type), false, true);
    return true;
}
bool proc_obey_source_selection(int16_t mode, session_channel* channel, token_header*, char** cursor, bool) {
    return handle_option(parameter_obey_source_selection, 411, toggle_obey_source_selection, mode, channel, cursor);
}
bool proc_copy_source_selection(int16_t mode, session_channel* channel, token_header*, char** cursor, bool) {
    return handle_option(parameter_copy_source_selection, 412, toggle_copy_source_selection, mode, channel, cursor);
}
bool proc_4_pt_tiling(int16_t mode, session_channel* channel, token_header*, char** cursor, bool) {
    return handle_option(parameter_4_pt_tiling, 413, toggle_4_pt_tiling, mode, channel, cursor);
}

// Plays a click as a source point. It is place_clone_source_point that records, so a script
// recorded meanwhile gets token_clone_src_add and not the click.
bool proc_clone_click(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool alternate) {
    Point p;
    if (!handle_fields(token_clone_click, kPoint, &p, mode, channel, header, cursor, alternate)) return false;
    if (mode != kPlayMode) return true;
    if (bdef.clone_type > 1) set_clone_type(0, false, true); // the point makes it a plain offset
    place_clone_source_point(canvas::main_buffer, played_place(p, played_state(cursor)));
    return true;
}

bool proc_clone_src_add(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool alternate) {
    Point p;
    if (!handle_fields(token_clone_src_add, kPoint, &p, mode, channel, header, cursor, alternate)) return false;
    if (mode == kPlayMode) place_clone_source_point(canvas::main_buffer, played_place(p, played_state(cursor)));
    return true;
}

bool proc_clone_dest_add(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool alternate) {
    Point p;
    if (!handle_fields(token_clone_dest_add, kPoint, &p, mode, channel, header, cursor, alternate)) return false;
    if (mode != kPlayMode) return true;
    // Mapped first, so that the point recorded below is the one used in the current picture.
    p = played_place(p, played_state(cursor));
    change_points([p] { add_clone_dest_cp(p); });
    hide_tracing_paper();
    rec_fields(token_clone_dest_add, kPoint, &p);
    return true;
}

bool proc_clone_move(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool alternate) {
    point_move move;
    if (!handle_fields(token_clone_move, kMove, &move, mode, channel, header, cursor, alternate)) return false;
    if (mode != kPlayMode) return true;
    // Needed before move_point, which indexes arrays of four unchecked.
    if (move.index < 0 || move.index > 3) return true; // a damaged script
    // A move is a difference, so it takes the scale alone. The scales are Fixed: a scale_x of
    // 131072 over kFixedOne, 65536, turns a dx of 10 into 20.
    if (const playback_state& state = played_state(cursor); state.mapping) {
        move.dx *= state.scale_x / double{kFixedOne};
        move.dy *= state.scale_y / double{kFixedOne};
    }
    move_point(move);
    change_points(clone_points_changed);
    inval_all_buffers();
    rec_clone_move(move.source != 0, move.index, move.dx, move.dy);
    return true;
}
