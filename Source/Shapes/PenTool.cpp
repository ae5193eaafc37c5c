/*
 * Draws and edits paths with the pen, and makes rectangles and ovals by dragging. Each gesture has
 * a part that takes pointer events and a part that works from plain coordinates, so a script can
 * replay what was recorded. A pen press closes the path at hand, resets the wing of its last
 * point, or appends a point; the drag that follows shapes the wings. Undo data is put aside before
 * points change, and the steps within a gesture run with recording paused so that the gesture is
 * recorded once as a whole.
 */
#include "Source/Shapes/PenTool.h"

#include "Platform/Basics/FixMath.h"
#include "Source/CanvasOps/UndoCommands.h"
#include "Source/CanvasOps/UndoRestore.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/Cursors.h"
#include "Source/Dialogs/Hints.h"
#include "Source/Document/Outlines/ShapeGeometry.h"
#include "Source/Document/Undo/StepCommands.h"
#include "Source/Document/Undo/UndoItems.h"
#include "Source/Document/Undo/UndoPool.h"
#include "Source/Document/Undo/UndoStep.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/DocumentView/Redraw.h"
#include "Source/DocumentView/Tools/Directions.h"
#include "Source/DocumentView/Tools/ToolCommands.h"
#include "Source/Palettes/UpdateCategories.h"
#include "Source/Program/Preferences.h"
#include "Source/Scripting/Playback.h"
#include "Source/Scripting/TokenFields.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Selections/FloatAndDrop.h"
#include "Source/Selections/SelectionState.h"
#include "Source/Shapes/PathStrings.h"
#include "Source/Shapes/PointEditing.h"
#include "Source/Shapes/PointSelection.h"
#include "Source/Shapes/PointTokens.h"
#include "Source/Shapes/ShapeAttributes.h"
#include "Source/Shapes/ShapeEdit.h"

namespace {

using move_function = std::function<void(fixed_pair)>;
using drag_function = std::function<void(int index, const move_function&)>;

// The wing of that length from the anchor towards a place; `otherwise` when the place is the anchor.
fixed_pair pointing(fixed_pair anchor, fixed_pair towards, Fixed length, fixed_pair otherwise) {
    const fixed_pair way = towards - anchor;
    // Without this the quotient below would divide by a distance of 0.
    if (towards == anchor) return otherwise;
    // For a length of 5 and a way of (6, 8), the distance is 10 and the ratio 0.5, so the wing
    // ends (3, 4) from the anchor.
    const Fixed ratio = FixedQuotient(length, FixedVectorLength(way[0], way[1]));
    return anchor + fixed_pair(FixedProduct(way[0], ratio), FixedProduct(way[1], ratio));
}

void drag_point(const DocEvent& e, shape* path, int index, bool steady, const move_function& move) {
    Tessary::Umbrane::CCursor::set_cursor(kDragPointCursor);
    follow_pointer(e, {.snap = true, .steady = steady}, move, [&] { xor_around_point(*e.area, path, index); });
}

// Call this before touching the points: it stores them for undo. It also ends the selection of
// points, so the caller has to select again what should show.
void begin_point_edit(shape* path, int16_t command) {
    begin_item_edit(command);
    add_shape_data_swap(path);
    inval_shape_with_wings(owner_of(path));
    deselect_all_control_points();
}

// A segment's flag sits on the point where it starts, so the segment that arrives is marked
// through the point before.
void select_with_wings(shape* path, int index) {
    path->at(index).flags |= kPointAndSegment;
    if (control_point* before = path->before(index)) before->flags |= kSegmentSelected;
    path->repeat_first();
}

void close_with_pen(shape* path, const drag_function& drag) {
    control_point &first = path->at(0), &last = path->points().back();
    // Closed first, so that the last point counts as the one before point 0 in the next line.
    path->set_flag(kPathOpen, false);
    select_with_wings(path, 0);
    last.flags |= kPointCurve;
    // The wing that arrives at the first point is stored in the last one. It starts out opposite
    // the leaving wing.
    last.next_in_wing = mirrored(first.out_wing, first.point);
    // Measured before the drag: the leaving wing turns towards the pointer but keeps this length,
    // while the arriving one mirrors the pointer in full. At a corner the arriving one stays as it
    // is.
    const Fixed length = GetDistance(first.point, first.out_wing);
    drag(0, [&](fixed_pair to) {
        if (!(first.flags & kPointCorner)) last.next_in_wing = mirrored(to, first.point);
        first.out_wing = pointing(first.point, to, length, first.out_wing);
    });
    path->repeat_first();
    paint_closed_path(path);
    orient_shape(path, kPathClockwise);
}

void set_last_wing(shape* path, const drag_function& drag) {
    control_point& last = path->points().back();
    // The leaving wing is drawn back into the point, so without a drag none is left. The arriving
    // wing isn't touched, which is why the point becomes a corner.
    last.flags = kPointAndSegment | kPointCorner;
    last.out_wing = last.point;
    drag(path->n_points - 1, [&](fixed_pair to) { last.out_wing = to; });
    // The flag was needed for the drag; an open path has no segment behind its last point.
    last.flags &= ~kSegmentSelected;
}

void append_point(shape* path, fixed_pair place, const drag_function& drag) {
    const int index = path->n_points;
    // With both wings on the point itself it begins without a bend, and a drag pulls them out. The
    // references below are taken after the insertion, which may move the points in memory.
    if (!path->insert_point(index, {kPointAndSegment, place, place, place})) return SysBeep(1);
    control_point &added = path->at(index), *before = path->before(index);
    if (before) before->flags |= kPointCurve | kSegmentSelected, before->next_in_wing = place;
    drag(index, [&](fixed_pair to) {
        // The new point's arriving wing belongs to the point before. A first point has none, so
        // just the leaving wing is set.
        if (before) before->next_in_wing = mirrored(to, place);
        added.out_wing = added.next_in_wing = to;
    });
}

bool begins_at_end_of_path(const UmbrEditArea& area, fixed_pair press) {
    // An end is a point that lacks a neighbour on one side; on a closed path no point does.
    if (path_to_continue().path) return false;
    const point_hit hit = find_control_point(area, press, false);
    return hit.path && !(hit.path->before(hit.index) && hit.path->after(hit.index));
}

void pen_action(const UmbrEditArea& area, fixed_pair press, const std::function<drag_function(shape*)>& dragging) {
    canvas* doc = area.GetCanvas();
    const RecordingPause pause;
    const point_hit end = path_to_continue();
    shape* path = end.path;
    // Pressing again on the one point of a path just begun changes nothing, and no undo step is
    // begun.
    if (path && path->n_points == 1 && shape_pt_in_hotspot(area, press, path->at(0).point)) return;
    if (path) {
        begin_point_edit(path, kPenStepCommand);
        deselect_pixels_in_edit(doc);
        // Points are added behind the last one, so a path that goes on at its start is turned
        // around.
        if (end.index == 0) reverse_edges(path);
    } else {
        if (!(path = make_shape(doc, nullptr, kPathShape, 0, -1))) return;
        // Set before painting, since open and closed paths have separate preferences for fill and
        // stroke.
        path->set_flag(kPathOpen, true);
        paint_new_path(path);
        insert_new_shape(doc, path, token_shape_dig);
    }
    take_in_hand(path);
    const auto is_at = [&](int index) {
        return path->n_points > 1 && shape_pt_in_hotspot(area, press, path->at(index).point);
    };
    // The order matters for closing: the first point is tested before the last. Neither counts
    // while the path has a single point.
    if (is_at(0))
        close_with_pen(path, dragging(path));
    else if (is_at(path->n_points - 1))
        set_last_wing(path, dragging(path));
    else
        append_point(path, press, dragging(path));
    path_changed(path);
    control_point_shape_selection_scan();
}

// Once is enough for who draws one path after another to select with them.
void tell_if_unpainted(const shape& path) {
    constexpr int16_t kOnlyPathShows = 325;
    static int16_t told = -1; // with this tool
    if (global_pbs) return;
    // Keeps the tool for which the hint was last shown. The same tool shows it again after a
    // painted path has reset this, and another tool shows it at once.
    if (path.is_filled() || path.is_stroked())
        told = -1;
    else if (std::exchange(told, get_tool()) != get_tool())
        show_hint(kOnlyPathShows);
}

struct make_shape_values {
    int16_t type = kRectangleShape, top = 0, left = 0, bottom = 0, right = 0, flags = 0;
};
// Recording and playing both use this table, so a new member of make_shape_values needs a line
// here.
constexpr token_field kMakeShapeFields[] = {
    {"type", kShortField, offsetof(make_shape_values, type), kRectangleShape, kOvalShape, {351}},
    {"top", kShortField, offsetof(make_shape_values, top), 1, 0, {82}},
    {"left", kShortField, offsetof(make_shape_values, left), 1, 0, {83}},
    {"bottom", kShortField, offsetof(make_shape_values, bottom), 1, 0, {84}},
    {"right", kShortField, offsetof(make_shape_values, right), 1, 0, {85}},
    {"flags", kShortField, offsetof(make_shape_values, flags), 1, 0, {95}},
};

} // namespace

// Compared with other pointers but not followed, so it may outlive the shape.
static const shape* path_in_hand = nullptr; // may have left the document

void take_in_hand(const shape* path) { path_in_hand = path; }

// True while the newest undo step is one of those that draw a path; another kind of step on top of
// it ends this.
bool last_step_drew_path() {
    constexpr int16_t kDrawing[] = {token_shape_dig, kPenStepCommand, token_quick_curve_data, kContinuePathCommand};
    return std::ranges::any_of(kDrawing, [](int16_t command) { return check_last_undo(kUndoOperations, command); });
}

bool is_in_hand(const shape* path) { return path == path_in_hand && last_step_drew_path(); }

bool drop_single_point(const cruiser* picked) {
    const shape* path = selected_path_end().path;
    if (!path || path->n_points > 1 || path == picked || global_pbs) return false; // scripts delete it themselves
    // If drawing the point is no longer the newest step, undo would take back something else, so
    // the point is deleted as a step of its own.
    if (!check_last_undo(kUndoOperations, token_shape_dig)) return delete_last_shapes_point();
    undo(false); // so the layer from before is chosen again
    return true;
}

bool end_drawn_path() {
    if (drop_single_point(nullptr)) return true;
    shape* path = selected_path_end().path;
    if (!path) return false;
    deselect_all_control_points();
    selshape(path, false);
    control_point_shape_selection_scan();
    rec_full_selection_path();
    return true;
}

// Changing to a tool that just looks leaves the path alone and remembers the tool before it. Pen,
// look, pen therefore compares pen with pen and goes on, whereas choosing the pen while it is
// already the tool ends the path.
void end_path_with_its_tool(int16_t from, int16_t to) {
    static int16_t before_look = 0; // a path outlasts a look elsewhere
    if (only_looks(to)) {
        if (!only_looks(from)) before_look = from;
        return;
    }
    // Taken before `from` is replaced, otherwise coming back from a look would pass for choosing
    // the same tool again.
    const bool anew = from == to;
    if (only_looks(from)) from = before_look;
    // It also goes on at an end that was picked for it.
    const bool goes_on = draws_paths(from) == draws_paths(to) || (draws_paths(to) && shows_control_points(from));
    if (!goes_on || (anew && draws_paths(to))) end_drawn_path();
}

void paint_new_path(shape* path) {
    const uint32_t wanted = shapes_preferences.tool_flags;
    // The old state is read before the flags change: a colour comes from the defaults just where
    // its fill or stroke was newly switched on.
    const bool open = path->is_open(), was_filled = path->is_filled(), was_stroked = path->is_stroked();
    path->set_flag(kCruiserFilled, wanted & (open ? shapes_prefs::kOpenFilled : shapes_prefs::kClosedFilled));
    path->set_flag(kCruiserStroked, wanted & (open ? shapes_prefs::kOpenStroked : shapes_prefs::kClosedStroked));
    // An older line that is closed keeps its colours.
    if (path->is_filled() && !was_filled) path->fill_color = shape_defaults->fill_color;
    if (path->is_stroked() && !was_stroked) path->stroke_color = shape_defaults->stroke_color;
}

void paint_closed_path(shape* path) {
    // The old attributes go into the undo step before paint_new_path changes them.
    add_undo_shape_values(path, attribute_set().set(kHasFill).set(kHasStroke).set(kFillColor).set(kStrokeColor));
    paint_new_path(path);
    tell_if_unpainted(*path);
}

void rec_new_shape_attributes() {
    shape_values values;
    // Records nothing unless the selected shapes agree in every attribute but the name.
    if (attribute_set shared; scan_selected_shapes(values, shared) && (shared & kAllButName) == kAllButName)
        rec_set_shape_attributes(values, kAllButName);
}

// With Shift the next piece of the path is level, upright or halfway between, unless the press is on a point.
static fixed_pair pen_place(const DocEvent& e) {
    fixed_pair place = picture_place(*e.area, e.localPoint, true);
    const point_hit end = path_to_continue();
    if (!(e.modifiers & shiftKey) || !end.path || find_control_point(*e.area, place, false).path) return place;
    const fixed_pair from = end.path->at(end.index).point;
    Tessary::Umbrane::Tools::snap_fixed_to_angle(from, place, Tessary::Umbrane::Tools::nearest_octant(from, place));
    return place;
}

void shapes_pen_down(const DocEvent& e) {
    if (e.modifiers & cmdKey) return shapes_pointer_down(e);
    const fixed_pair press = pen_place(e);
    // Asked before the press is carried out, because afterwards there is a path to continue.
    const bool begins_at_end = begins_at_end_of_path(*e.area, press);
    // The selected end decides where the new point goes, so a script must have it before the drag.
    rec_points_to_edit();
    do_pen_down(&e, press, press);
    constexpr int16_t kHowToGoOn = 265;
    if (begins_at_end) show_hint_once(kHowToGoOn);
    const point_hit end = selected_path_end();
    if (!end.path || end.path->n_points == 1) rec_new_shape_attributes(); // closed, or begun
}

void do_pen_down(const DocEvent* e, fixed_pair press, fixed_pair release) {
    const UmbrEditArea* area = e ? e->area : UmbrEditArea::GetCurrent();
    if (!area) return;
    // With Shift the press may lie away from the pointer. The distance is taken off each drag
    // position: if the pointer is at (10, 3) and the press at (10, 0), moving to (14, 5) counts as
    // (14, 2).
    const fixed_pair aside = e ? picture_place(*area, e->localPoint, true) - press : fixed_pair(0, 0); // with Shift
    pen_action(*area, press, [&](shape* path) -> drag_function {
        return [&, path](int index, const move_function& move) {
            // The release is kept up to date during the drag, since it is recorded at the end.
            // Without an event the given release is applied once, and a press released in place
            // pulls no wings.
            if (e)
                drag_point(*e, path, index, false, [&](fixed_pair to) { move(release = to - aside); });
            else if (release != press)
                move(release);
        };
    });
    rec_drag(token_shape_dig, press, release);
}

void redo_floating_picture_after_delete() {
    const std::vector<cruiser*> items = selected_items();
    set_floating_picture(canvas::main_buffer, items.empty() ? nullptr : items.back());
    inval_layer_choices(); // what is left of a group is outlined as a whole
    layers_changed();
}

bool delete_last_shapes_point() {
    const auto [path, index, part] = selected_path_end();
    if (!path) return false;
    rec_points_to_edit();
    begin_point_edit(path, token_delete_back);
    const undo_stack_entry* begun = nullptr;
    std::vector<control_point> rest(path->points().begin(), path->points().end());
    rest.erase(rest.begin() + index);
    if (rest.empty()) {
        // Looked up while the path is still there; afterwards it serves to choose the layers from
        // before that step.
        begun = step_that_brought(path);
        add_undo_delete(path, nullptr);
        redo_floating_picture_after_delete();
        if (begun) choose_layers_from_before(*begun);
    } else {
        // The new last point has no segment behind it, so it loses its segment type. The neighbour
        // of the deleted end becomes the selected end, which lets repeated deletions run along the
        // path.
        rest.back().flags &= ~kPointType;
        (index == 0 ? rest.front() : rest.back()).flags |= kPointSelected;
        path->set_points(rest);
        path_changed(path);
    }
    rec_token(token_delete_back);
    if (begun) rec_item_selection_path(false); // a script that begins here doesn't know that step
    return true;
}

bool shapes_vertex_down(const DocEvent& e, bool force) {
    const point_hit hit = find_control_point(*e.area, picture_place(e), true);
    if (!hit.path) return false;
    if (hit.part != kAnchor) {
        wing_change change{{}, (e.modifiers & controlKey) != 0, !(e.modifiers & shiftKey)};
        change.delta = change_wing(&e, hit, change, token_wing_change);
        // A click that moved nothing is recorded as a selection, not as a change.
        if (change.corner || change.delta != fixed_pair()) return rec_wing_change(hit, change), true;
        rec_full_selection_path();
        return true;
    }
    // False leaves the press to the caller: the point is already selected, or Shift is held.
    if (!force && (hit.path->at(hit.index).is_selected() || e.modifiers & shiftKey)) return false;
    deselect_all_control_points();
    select_with_wings(hit.path, hit.index);
    inval_shape_with_wings(owner_of(hit.path));
    control_point_shape_selection_scan();
    rec_full_selection_path();
    control_point_trans_down(e, &hit.path->at(hit.index).point);
    return true;
}

fixed_pair change_wing(const DocEvent* e, const point_hit& hit, wing_change change, int16_t command) {
    shape* path = hit.path;
    const bool leaving = hit.part == kOutWing;
    // An arriving wing is stored in the point before its owner. On a closed path of 4 points, such
    // a wing stored in point 3 belongs to point 0.
    const int index = leaving ? hit.index : (hit.index + 1) % path->n_points;
    bool begun = false; // not by a mere click, which only selects and leaves Redo alone
    const auto begin = [&] {
        if (!std::exchange(begun, true)) begin_item_edit(command), add_shape_data_swap(path);
    };
    inval_shape_with_wings(owner_of(path));
    deselect_all_control_points();
    select_with_wings(path, index);
    control_point &owner = path->at(index), *before = path->before(index);
    if (change.corner) begin(), owner.flags ^= kPointCorner;
    fixed_pair& wing = leaving ? owner.out_wing : before->next_in_wing;
    fixed_pair* opposite = !leaving ? &owner.out_wing : before ? &before->next_in_wing : nullptr;
    const fixed_pair start = wing, opposite_start = opposite ? *opposite : owner.point;
    // At the last point of an open path the leaving wing has no segment yet, so it mirrors the
    // arriving one exactly, even if the point is a corner or lengths are to be kept.
    const bool free_end = !leaving && !path->after(index);

    const auto move = [&](fixed_pair to) {
        begin();
        wing = to;
        // At a corner the other wing stays where it is.
        if (!opposite || (owner.flags & kPointCorner && !free_end)) return;
        const fixed_pair mirror = mirrored(to, owner.point);
        // Measured from where the wing was at the start, so rounding doesn't add up while the
        // pointer moves.
        const Fixed length = GetDistance(owner.point, opposite_start);
        *opposite = change.preserve && !free_end ? pointing(owner.point, mirror, length, opposite_start) : mirror;
    };
    e ? drag_point(*e, path, index, true, move) : move(start + change.delta);
    path_changed(path);
    // Dragged away and back to the start, the step would undo nothing. A changed corner is kept.
    if (e && begun && !change.corner && wing == start) discard_open_step();
    return wing - start;
}

void corner_click(fixed_pair start, fixed_pair end) {
    const UmbrEditArea* area = UmbrEditArea::GetCurrent();
    const point_hit hit = area ? find_control_point(*area, start, true) : point_hit{};
    if (!hit.path) return;
    control_point& cp = hit.path->at(hit.index);
    if (hit.part == kAnchor) {
        begin_point_edit(hit.path, token_corner_click);
        select_with_wings(hit.path, hit.index);
        const fixed_pair pull = end - cp.point;
        // A pull below 3 * one_pixel() in both directions is a click and removes the wings. With
        // one_pixel() at 0.5 the limit is 1.5: (1, 1.25) is a click, (1, 2) pulls wings out.
        cp.out_wing = std::max(std::abs(pull[0]), std::abs(pull[1])) < 3 * area->one_pixel() ? cp.point : end;
        if (control_point* before = hit.path->before(hit.index)) before->next_in_wing = mirrored(cp.out_wing, cp.point);
        path_changed(hit.path);
    } else {
        // Passes the distance from where the wing is now, so that it lands on `end`. The corner is
        // switched as well, and lengths aren't kept.
        change_wing(nullptr, hit, {end - (hit.part == kOutWing ? cp.out_wing : cp.next_in_wing), true, false},
                    token_corner_click);
    }
    rec_drag(token_corner_click, start, end);
}

bool add_shape(int16_t kind, const Rect& rect) {
    constexpr int16_t kCannotMake = 249;
    canvas* doc = canvas::main_buffer;
    shape* item = kind == kRectangleShape || kind == kOvalShape ? make_shape(doc, &rect, kind, 4, -1) : nullptr;
    if (!item) return stop_alert(kCannotMake), false;
    const make_shape_values values{kind,        rect.top,   rect.left,
                                   rect.bottom, rect.right, static_cast<int16_t>(item->flags)};
    // Recorded before the pause begins, which covers the steps below.
    rec_fields(token_make_shape, kMakeShapeFields, &values);

    const RecordingPause pause;
    insert_new_shape(doc, item, token_make_shape);
    path_changed(item);
    select_floater(doc, item);
    layers_changed();
    tell_if_unpainted(*item);
    return true;
}

void shape_tool_down(const DocEvent& e, int16_t kind) {
    const fixed_pair anchor = picture_place(*e.area, e.localPoint, true);
    Fixed bounds[4] = {};
    shape preview;
    if (allocate_shape_points(&preview, 4) != 0) return;
    const auto move = [&](fixed_pair to) {
        fixed_pair size = to - anchor;
        // With Shift the longer side counts for both and the signs stay: (-3, 5) becomes (-5, 5).
        if (const Fixed side = std::max(std::abs(size[0]), std::abs(size[1])); e.modifiers & shiftKey)
            size = {size[0] < 0 ? -side : side, size[1] < 0 ? -side : side};
        // A curve with three points on the anchor and one on the opposite corner has the dragged
        // rectangle as its bounds, in the right order whichever way the drag went.
        bezier_bounds({anchor, anchor, anchor, anchor + size}, bounds);
        // Rounds to whole pixels by adding half and cutting off the fraction: 2.5 becomes 3 and
        // 2.25 becomes 2.
        for (Fixed& side : bounds)
            side = (side + kFixedOne / 2) & -kFixedOne;
        update_floater_rect_info(pixel_rect(bounds), true);
        (kind == kOvalShape ? bounds_to_oval_shape : bounds_to_rect_shape)(bounds, &preview);
    };
    follow_pointer(e, {.snap = true}, move, [&] {
        // The fourth side ends at index 4, the repeated first point.
        for (int i = 0; i < 4; ++i)
            draw_a_curve(*e.area, segment_between(preview.at(i), preview.at(i + 1)));
    });
    update_layer_corner_info(true); // what was chosen still is, should nothing come of it
    // A drag without width or height makes no shape.
    if (bounds[0] < bounds[2] && bounds[1] < bounds[3] && add_shape(kind, pixel_rect(bounds)))
        rec_new_shape_attributes();
}

bool proc_make_shape(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool alternate) {
    make_shape_values v;
    if (!handle_fields(token_make_shape, kMakeShapeFields, &v, mode, channel, header, cursor, alternate)) return false;
    if (mode != kPlayMode) return true;
    Rect place{v.top, v.left, v.bottom, v.right};
    // With a mapping in force the recorded rectangle is carried over to its place in the present
    // document before the shape is made.
    if (const playback_state& state = played_state(cursor); state.mapping) xform_Rect(&state, &place);
    return add_shape(v.type, place);
}
