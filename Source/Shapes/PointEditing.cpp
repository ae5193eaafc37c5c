/*
 * Turns presses and commands into edits of the control points of paths, from picking and dragging
 * to deleting and cutting. A press first settles which points carry selection bits, and the drag
 * or deletion that follows gathers its paths anew from those bits, so they are the state the steps
 * share. An edit opens an undo step, saves the path's data before touching it, reports the path as
 * changed and then records the command. The two functions at the end only change the path and
 * leave undo and recording to their callers.
 */
#include "Source/Shapes/PointEditing.h"

#include "Platform/Events/EventQueue.h"
#include "Source/CanvasOps/Layers/LayerHints.h"
#include "Source/Dialogs/Cursors.h"
#include "Source/Dialogs/Hints.h"
#include "Source/Document/LayerTree.h"
#include "Source/Document/Masks/LayerMasks.h"
#include "Source/Document/Outlines/ShapeGeometry.h"
#include "Source/Document/Undo/UndoItems.h"
#include "Source/Document/Undo/UndoStep.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/DocumentView/Tools/Directions.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Shapes/CurveDrag.h"
#include "Source/Shapes/PathStrings.h"
#include "Source/Shapes/PointSelection.h"
#include "Source/Shapes/PointTokens.h"
#include "Source/Shapes/ShapeEdit.h"
#include "Source/Text/TextLayer.h"

using Tessary::Umbrane::Tools::nearest_octant;
using Tessary::Umbrane::Tools::snap_fixed_to_angle;

namespace {

using point_list = std::vector<control_point>;

// A path is listed once, however many of its points are selected, and a shape comes before its
// inner paths, which the deletion relies on.
std::vector<shape*> paths_with_selected_points() {
    std::vector<shape*> paths;
    for_each_unlocked_path([&](shape* path) {
        if (std::ranges::any_of(path->points(), &control_point::is_selected)) paths.push_back(path);
    });
    return paths;
}

// Has to run before the first offset is applied: the swap keeps the points as they are now, and
// the place the shape is about to leave must be redrawn too.
void begin_moving(const std::vector<shape*>& paths) {
    begin_item_edit(token_control_point_move);
    for (shape* path : paths) {
        add_shape_data_swap(path);
        inval_shape_with_wings(owner_of(path));
    }
}

// The wing that leads into a point is kept in the point before it, as next_in_wing, so moving
// point i also writes to its neighbour. With points 2 and 3 selected, the loop shifts both points,
// their out wings, and the in wings kept in 1 and 2, each of them once. The first point of an open
// path has nothing before it.
void move_selected_control_points(const std::vector<shape*>& paths, fixed_pair offset) {
    for (shape* path : paths) {
        for (int i = 0; i < path->n_points; ++i) {
            control_point& cp = path->at(i);
            if (!cp.is_selected()) continue;
            cp.point += offset;
            cp.out_wing += offset;
            if (control_point* before = path->before(i)) before->next_in_wing += offset;
        }
    }
}

void end_moving(const std::vector<shape*>& paths, fixed_pair total) {
    std::ranges::for_each(paths, path_changed);
    rec_place(token_control_point_move, total);
}

// Returns whether it was dragged.
bool end_pick(const DocEvent& e, bool drag) {
    // The scan brings the items in line with the points just picked. It comes before the drag, so
    // that the choice is recorded ahead of the move.
    control_point_shape_selection_scan();
    rec_full_selection_path();
    return drag && control_point_trans_down(e);
}

// Who hits nothing lets go of shapes, but keeps the text he writes or the layer he paints on.
bool keeps_choice(canvas& doc) {
    bool shapes = any_selected_cpts_in(&doc);
    for (cruiser* item : selected_items())
        for_each_shape(item, [&](shape*) { shapes = true; });
    return !shapes;
}

// New shapes are chosen without their points, and so are those of which the outline was clicked. With Shift they stay
// chosen, as a whole, while others join them.
std::vector<shape*> chosen_without_points(const DocEvent& e, const shape* pressed) {
    std::vector<shape*> shapes;
    if (!(e.modifiers & shiftKey)) return shapes;
    for (cruiser* item : selected_items()) {
        const bool whole = !any_selected_cpts_in(item);
        for_each_shape(item, [&](shape* drawn) {
            // A shape gets in when its item is selected without a selected point or segment in it,
            // or when the shape has segments selected but no points. The pressed one is left out,
            // as the press itself decides about it.
            if (drawn != pressed && (whole || any_selected_cpts_in(drawn)) &&
                !any_selected_cpts_in(drawn, kPointSelected))
                shapes.push_back(drawn);
        });
    }
    return shapes;
}

// The scan derives an item's selected flag from its points and would let go of a shape that has
// none selected. Giving such shapes all their points before it runs keeps them chosen.
void keep_chosen(const std::vector<shape*>& shapes) {
    for (shape* item : shapes)
        if (!any_selected_cpts_in(item, kPointSelected)) select_all_control_points_in(item);
}

// Inside a shape, a corner that doesn't show yet counts only at its very outline: of the shape, or of a neighbour.
bool is_beside_unseen_point(const UmbrEditArea& area, fixed_pair place) {
    shape* path = find_control_point(area, place, true).path;
    shape* item = path ? owner_of(path) : nullptr;
    // The outline is tested for this one shape, but the inside for all shapes of the canvas. So an
    // unseen corner still counts where no shape lies under the pointer.
    return item && item->is_visible() && !item->selected && !rt_pick_p_shape(area, item, place).path &&
           rt_pick_inside_shape(area.GetCanvas(), place);
}

// Without a shape the press begins a marquee.
void pick_shape(const DocEvent& e, shape* item, bool keep_others, bool whole_shapes) {
    const bool extend = e.modifiers & shiftKey;
    const bool lets_go = extend && item && any_selected_cpts_in(item); // by a click; a drag moves it
    // Pressing a fully selected shape without Shift leaves the others selected for now, since the
    // press may turn into a drag of them all.
    const bool takes_along = !extend && item && keep_others && all_points_selected(item);
    const std::vector<shape*> whole = chosen_without_points(e, item);
    if (!extend && !takes_along) deselect_all_control_points();
    item ? selshape(item, false) : shapes_rt_select_down(e, whole_shapes);
    // The marquee follows the pointer, and the document may be closed meanwhile. The shape
    // pointers gathered above must not be used after that.
    if (canvas::main_buffer != e.canvas) return;
    keep_chosen(whole);
    // An empty marquee ends before the scan, which would take the selection from the text or layer
    // in use.
    if (!item && keeps_choice(*e.canvas)) return;
    // A drag is complete here. What follows only concerns a click, which may have to narrow the
    // selection that was kept for dragging.
    if (end_pick(e, item) || canvas::main_buffer != e.canvas) return;
    // The others were kept to be dragged along: a click takes the shape alone.
    const auto is_other = [&](shape* path) { return path != item && owner_of(path) != item; };
    if (lets_go) {
        deselect_all_control_points_in(item);
    } else if (takes_along && std::ranges::any_of(paths_with_selected_points(), is_other)) {
        deselect_all_control_points();
        selshape(item, false);
    } else {
        return;
    }
    // The bits were changed again, so the items' flags and the recorded selection have to follow a
    // second time.
    end_pick(e, false);
}

// Needs at least one point. No segment leaves the last point of an open path, so its type bits are
// cleared.
void set_open_path(shape* path, point_list points) {
    points.back().flags &= ~kPointType;
    if (path->set_points(points)) path->set_flag(kPathOpen, true);
}

// An open path with the attributes and the mask of another, linked after an item.
queue* insert_piece(shape* model, const point_list& points, queue* after) {
    auto piece = std::make_unique<shape>(*model);
    piece->CleanLMAttr();
    // The copy must not go on using the model's points: it starts with none and gets its own from
    // set_points.
    piece->point_handle = nullptr;
    piece->n_points = 0;
    set_open_path(piece.get(), points);
    // Without points the piece is dropped, and the caller gets `after` back, by which it can tell
    // that nothing was inserted.
    if (piece->n_points == 0) return after;
    copy_layer_mask(model, piece.get());
    insqueue(after, piece.get());
    add_undo_insert(piece.get(), nullptr);
    path_changed(piece.get());
    // From here the document's list holds the piece, so the pointer gives up ownership.
    return piece.release();
}

// The runs of points that are not selected. With `sever` off there is one, whose wings bridge the gaps.
std::vector<point_list> kept_runs(const shape* path, bool sever) {
    const int n = path->n_points;
    // On a closed path a run may pass over index 0, so the walk starts at a kept point that
    // follows a selected one. With 5 points and point 1 selected, start becomes 2 and the single
    // run is 2, 3, 4, 0. An open path has nothing before point 0 and starts there.
    int start = 0;
    while (sever && start < n && path->before(start) &&
           (path->at(start).is_selected() || !path->before(start)->is_selected()))
        ++start;
    std::vector<point_list> runs;
    bool in_gap = true;
    for (int k = 0; k < n; ++k) {
        const control_point& cp = path->at((start + k) % n);
        if (!cp.is_selected()) {
            if (runs.empty() || (sever && in_gap)) runs.emplace_back();
            runs.back().push_back(cp);
        } else if (!sever && !runs.empty()) {
            // The last kept point takes over the in wing of the next one. If point 1 of 0, 1, 2
            // goes, point 0 keeps its own out wing and gets the wing that led from 1 into 2.
            runs.back().back().next_in_wing = cp.next_in_wing;
        }
        in_gap = cp.is_selected();
    }
    // On a closed path the last kept point leads on to the selected points at the beginning, which
    // the loop above passed before any run existed. If point 0 of 4 goes, point 3 gets the wing
    // that led from 0 into 1. The loop ends, as a run means that some point is not selected.
    for (int i = 0; !sever && !runs.empty() && !path->is_open() && path->at(i).is_selected(); ++i)
        runs.back().back().next_in_wing = path->at(i).next_in_wing;
    return runs;
}

void delete_emptied(cruiser* item) {
    canvas* doc = canvas::main_buffer;
    cruiser_group* group = find_tightest_enclosing_group(doc, item);
    add_undo_delete(item, nullptr);
    // The group is looked up before the deletion, while the item still lies in it. Emptied groups
    // go one after another up the tree, but other kinds of container stay.
    if (group && group->kind == CruiserKind::Group && emptyqueue(&group->children)) delete_emptied(group);
}

// Expects an undo step opened by the caller, who also records the command.
void delete_selected_points(bool sever) {
    const std::vector<shape*> paths = paths_with_selected_points();
    // Inner paths first, while their shape is still in the document.
    for (auto next = paths.rbegin(); next != paths.rend(); ++next) {
        shape *path = *next, *owner = owner_of(path);
        inval_shape_with_wings(owner);
        add_shape_data_swap(path);
        if (owner != path) add_shape_data_swap(owner);
        const std::vector<point_list> runs = kept_runs(path, sever);
        if (runs.empty()) {
            delete_emptied(path);
            continue;
        }
        queue* last = path;
        // The path itself keeps the last run, and the earlier ones become new shapes linked behind
        // it. An open path 0 to 5 that loses point 2 gives a new piece 0, 1 and keeps 3, 4, 5.
        for (size_t i = 0; i + 1 < runs.size(); ++i)
            last = insert_piece(path, runs[i], last);
        // A closed path stays closed only when its gaps are bridged. An open one may have lost its
        // last point, so its new end needs its type bits cleared.
        if (sever || path->is_open())
            set_open_path(path, runs.back());
        else
            path->set_points(runs.back());
        path_changed(path);
    }
    redo_floating_picture_after_delete();
}

// Holes stay in their shape, and fill and outline as they are, so that the cut itself changes nothing to be seen.
void open_at(shape* path, int index) {
    // Points A B C D opened at index 2 become C D A B C. The doubled point lets the open path run
    // along the whole former outline, with both ends in one place.
    point_list points(path->points().begin(), path->points().end());
    std::ranges::rotate(points, points.begin() + index);
    points.push_back(points.front());
    set_open_path(path, points);
}

} // namespace

void shapes_pointer_down(const DocEvent& e) {
    const auto* item = dynamic_cast<text_cruiser*>(e.canvas->current_layer);
    if (item && item->text->MoveCPDown(e)) return;
    const fixed_pair place = picture_place(e);
    const bool extend = e.modifiers & shiftKey;
    const bool at_a_point = !is_beside_unseen_point(*e.area, place);
    // Without force, a press on a selected point or with Shift is declined here and falls to the
    // branch below.
    if (at_a_point && shapes_vertex_down(e, false)) return control_point_shape_selection_scan();
    if (const point_hit hit = find_control_point(*e.area, place, false); at_a_point && hit.path) {
        constexpr int16_t kMovesWhole = 336;
        control_point& cp = hit.path->at(hit.index);
        if (extend && cp.is_selected() && end_pick(e, true)) return; // only a click lets go of it
        // Asked before the bit changes. Without Shift selcpt only adds, so pressing a point of a
        // fully selected shape drags all of it.
        const bool whole = !extend && all_points_selected(owner_of(hit.path));
        const std::vector<shape*> others = chosen_without_points(e, owner_of(hit.path));
        selcpt(cp, extend);
        keep_chosen(others);
        path_changed(hit.path);
        // Shift may just have taken the point out of the selection, and then there is nothing to
        // drag by it.
        end_pick(e, cp.is_selected());
        if (whole) show_hint_once(kMovesWhole);
        return;
    }
    // With Shift a shape is added whole, also where it is so thin that every click meets its outline.
    if (!extend && do_curve_move(&e, place, place)) {
        control_point_shape_selection_scan();
        return rec_full_selection_path();
    }
    shape* outlined = rt_pick_path(*e.area, place).path;
    // Without Shift the outline of a hole picks the hole alone; with Shift it stands for its whole
    // shape. A press on an outline also lets go of the other shapes, while one inside a selected
    // shape keeps them for a drag.
    if (extend && outlined) outlined = owner_of(outlined);
    pick_shape(e, outlined ? outlined : rt_pick_inside_shape(e.canvas, place), !outlined, false);
}

void shapes_object_down(const DocEvent& e) {
    const fixed_pair place = picture_place(e);
    shape* item = is_beside_unseen_point(*e.area, place) ? nullptr : find_control_point(*e.area, place, false).path;
    if (!item) item = rt_pick_path(*e.area, place).path;
    pick_shape(e, item ? item : rt_pick_inside_shape(e.canvas, place), true, true);
}

bool control_point_trans_down(const DocEvent& e, const fixed_pair* grabbed) {
    const std::vector<shape*> paths = paths_with_selected_points();
    const fixed_pair start = grabbed ? *grabbed : picture_place(e);
    fixed_pair last = start;
    bool begun = false;
    const auto move = [&](fixed_pair place) {
        if (e.modifiers & shiftKey) snap_fixed_to_angle(start, place, nearest_octant(start, place));
        // The undo step opens with the first movement, so a plain click leaves none behind.
        if (!std::exchange(begun, true)) begin_moving(paths);
        // Points move in place, so only the way since the last call is added: a pointer going from
        // 10 to 13 to 15 adds 3 and then 2. Snapping is measured from the start and so doesn't
        // build up.
        move_selected_control_points(paths, place - last);
        last = place;
    };
    follow_pointer(e, {.snap = grabbed != nullptr, .steady = true}, move, [&] {
        for (const shape* path : paths)
            for (int i = 0; i < path->n_points && path->after(i); ++i)
                if (path->at(i).is_selected() || path->after(i)->is_selected())
                    draw_a_curve(*e.area, segment_between(path->at(i), *path->after(i)));
    });
    // Back at the start the offsets cancel out and the step is dropped. The result is still true,
    // so the caller doesn't take the press for a click.
    if (last != start)
        end_moving(paths, last - start);
    else if (begun)
        discard_open_step();
    return begun;
}

void move_control_points(UmbrEditArea&, const Fixed* offset) {
    // A shape that was just made is chosen, and none of its points: it moves whole.
    if (paths_with_selected_points().empty()) for_all_selected_shapes(select_all_control_points_in);
    const std::vector<shape*> paths = paths_with_selected_points();
    if (paths.empty()) return tell_why_no_shape();
    rec_points_to_edit();
    begin_moving(paths);
    move_selected_control_points(paths, {offset[0], offset[1]});
    end_moving(paths, {offset[0], offset[1]});
}

bool pt_hit_shape(fixed_pair point, shape* item, const UmbrEditArea& area) {
    bool at_a_point = false;
    for_each_path(item, [&](shape* path) {
        // Points count even on a shape that can't be picked; only the outline depends on that.
        for (const control_point& cp : path->points())
            at_a_point = at_a_point || shape_pt_in_hotspot(area, point, cp.point);
    });
    return at_a_point || (can_be_picked(item) && rt_pick_p_shape(area, item, point).path);
}

void kill_control_points(bool sever) {
    if (paths_with_selected_points().empty()) return;
    // Recorded while the points still exist, as the deletion takes them away.
    rec_points_to_edit();
    begin_item_edit(token_delete_control_points);
    delete_selected_points(sever);
    rec_delete_control_points(sever);
}

void choose_shape_at(const UmbrEditArea& area, fixed_pair place) {
    shape* point_of = find_control_point(area, place, false).path;
    shape* path = point_of ? point_of : rt_pick_path(area, place).path;
    // A shape that is already chosen keeps the points selected in it.
    if (!path || owner_of(path)->selected) return;
    deselect_all_control_points();
    select_all_control_points_in(owner_of(path));
    control_point_shape_selection_scan();
    rec_full_selection_path();
}

void control_point_add(const UmbrEditArea& area, fixed_pair place) {
    const auto [path, index, t] = rt_pick_path(area, place);
    if (!path || find_control_point(area, place, false).path) return SysBeep(1);
    begin_item_edit(token_control_point_add);
    add_shape_data_swap(path);
    deselect_all_control_points();
    if (!add_point(path, index, t)) return SysBeep(1);
    // Splitting segment 2 puts the new point at 3. The segment bit sits in the point where a
    // segment begins, so points 2 and 3 both get it, and 3 is selected as a point too.
    path->at(index).flags |= kSegmentSelected;
    path->at(index + 1).flags |= kPointAndSegment;
    path_changed(path);
    rec_place(token_control_point_add, place);
}

void control_point_sub(const UmbrEditArea& area, fixed_pair place) {
    const point_hit hit = find_control_point(area, place, false);
    if (!hit.path) return SysBeep(1);
    begin_item_edit(token_control_point_sub);
    add_shape_data_swap(hit.path);
    // The deletion takes every selected point, so this one has to be the only one.
    deselect_all_control_points();
    hit.path->at(hit.index).flags |= kPointSelected;
    delete_selected_points(false);
    rec_place(token_control_point_sub, place);
}

void scissors_down(const DocEvent& e) {
    using Tessary::Umbrane::CCursor;
    CCursor::set_cursor(kScissorsClosedCursor);
    follow_pointer(
        e, {}, [](fixed_pair) {}, nullptr);
    CCursor::set_cursor(kScissorsOpenCursor);
    // The cut waits for the release but is made where the press was, as `e` is still that event.
    choose_shape_at(*e.area, picture_place(e));
    scissors_click(*e.area, picture_place(e));
}

void scissors_click(const UmbrEditArea& area, fixed_pair place) {
    const point_hit point = find_control_point(area, place, false);
    const auto [path, segment, t] = point.path ? outline_hit{point.path, point.index, 0} : rt_pick_path(area, place);
    if (!path) return;
    const bool between = t > 0 && t < kFixedOne;
    // A hit at the end of a segment means its next point: segment 3 of a closed path of 4 points
    // with t at 1 gives index 0. A hit in between gets a new point right after the segment's
    // first.
    const int index = between ? segment + 1 : (segment + (t > 0)) % path->n_points;
    // The ends of an open path lack a neighbour, and there is nothing to cut.
    if (!between && !(path->before(index) && path->after(index))) return;

    begin_item_edit(token_scissors_click);
    shape* owner = owner_of(path);
    add_shape_data_swap(path);
    if (owner != path) add_shape_data_swap(owner);
    inval_shape_with_wings(owner);
    if (between && !add_point(path, segment, t)) return SysBeep(1);
    deselect_all_control_points();
    if (const std::span<control_point> points = path->points(); !path->is_open())
        open_at(path, index);
    else if (insert_piece(path, {points.begin() + index, points.end()}, path) != path)
        set_open_path(path, {points.begin(), points.begin() + index + 1});
    path_changed(path);
    if (owner != path) path_changed(owner);
    rec_place(token_scissors_click, place);
    layers_changed();
}

bool add_point(shape* path, int index, Fixed t) {
    const bezier b = segment_between(path->at(index), path->at((index + 1) % path->n_points));
    const auto between = [t](fixed_pair from, fixed_pair to) {
        return from + fixed_pair(ZFixMul((to - from)[0], t), ZFixMul((to - from)[1], t));
    };
    const fixed_pair on_line = between(b[0], b[3]);
    // For a straight segment the new wings lie halfway along each part. At a quarter of the way
    // from 0 to 100 the point lands on 25, its in wing on 12.5 and its out wing on 62.5.
    bezier first{b[0], b[1], halfway(b[0], on_line), on_line}, second{on_line, halfway(on_line, b[3]), b[3], b[3]};
    if (!is_straight(b)) {
        // De Casteljau's construction, which leaves the curve's form as it was. In one dimension,
        // 0, 0, 100, 100 split at one half gives 0, 0, 25, 50 and 50, 75, 100, 100.
        const fixed_pair centre = between(b[1], b[2]);
        first[1] = between(b[0], b[1]), first[2] = between(first[1], centre);
        second[2] = between(b[2], b[3]), second[1] = between(centre, second[2]);
        second[0] = between(first[2], second[1]);
    }
    // The insertion comes first, so that a failure leaves the wings of the old point alone.
    if (!path->insert_point(index + 1, {kPointCurve, second[0], second[1], second[2]})) return false;
    path->at(index).out_wing = first[1];
    path->at(index).next_in_wing = first[2];
    path->repeat_first();
    return true;
}

void reverse_edges(shape* path) {
    if (path->n_points < 2) return;
    reverse_boundary(path);
    // The former end now begins a segment and the former beginning no longer does, so their type
    // bits change over. The new end gets an out wing opposite its in wing: with the point at 10
    // and the in wing at 8 it goes to 12.
    control_point& last = path->points().back();
    path->at(0).flags |= kPointCurve;
    last.flags &= ~kPointType;
    last.out_wing = mirrored(path->at(path->n_points - 2).next_in_wing, last.point);
    path->repeat_first();
}
