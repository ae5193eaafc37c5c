/*
 * Keeps the selection as flag bits in the control points and derives from them which items of the
 * document are selected. Most functions here change or read only the bits, so after a change the
 * caller runs control_point_shape_selection_scan, which carries them over to the items and the
 * floating picture. The marquee sets the same bits for whatever its rectangle meets. The tests for
 * a place inside a shape stand apart and leave the selection alone.
 */
#include "Source/Shapes/PointSelection.h"

#include "Source/CanvasOps/SavedStateGuard.h"
#include "Source/Core/Utilities.h"
#include "Source/Document/LayerTree.h"
#include "Source/Document/Outlines/OutlineStroke.h"
#include "Source/Document/Outlines/ShapeGeometry.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/DocumentView/Redraw.h"
#include "Source/Scripting/TokenFields.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Shapes/ShapeEdit.h"

namespace {

void set_selection_bits(cruiser* item, uint32_t bits) {
    for_each_shape(item, [&](shape* drawn) {
        // Asked before the bits change, as a cleared shape would no longer show that it had any.
        // Clearing skips the redraw of shapes without selection.
        if (bits || any_selected_cpts_in(drawn)) inval_shape_with_wings(drawn);
        for_each_path(drawn, [&](shape* path) {
            for (control_point& cp : path->points())
                cp.flags = (cp.flags & ~kPointAndSegment) | bits;
            path->repeat_first();
        });
    });
}

// The sign of a cross product, worked out in doubles because products of Fixed values would
// overflow. With a at (0, 0) and b at (10, 0), the point (5, -1) gives -10 < 0 and is to the left.
// A point on the line is not.
bool to_left_of(fixed_pair p, fixed_pair a, fixed_pair b) {
    return (1.0 * b[0] - a[0]) * (1.0 * p[1] - a[1]) < (1.0 * b[1] - a[1]) * (1.0 * p[0] - a[0]);
}

bool curve_meets(const bezier& curve, const Fixed* rect) {
    Fixed box[4];
    bezier_bounds(curve, box);
    if (bounds_outside_bounds(box, rect)) return false;
    const std::span<const curve_point> points = bezeval(curve, kFixedOne / 4);
    for (size_t i = 1; i < points.size(); ++i) {
        const fixed_pair a = points[i - 1].at, b = points[i].at;
        bezier_bounds({a, a, b, b}, box);
        if (bounds_outside_bounds(box, rect)) continue;
        int on_the_left = 0;
        for (int corner = 0; corner < 4; ++corner)
            on_the_left += to_left_of({rect[corner & 2], rect[1 + 2 * (corner & 1)]}, a, b);
        // The line through a piece separates the corners if one to three of them lie on its left,
        // and as the boxes overlap too, the piece crosses the rectangle. With none or four it can
        // still touch, as a piece of no length does, so its first point is tested as well.
        if (on_the_left % 4 != 0 || point_within_bounds(a, rect)) return true;
    }
    return false;
}

void pick_within(shape* item, const Fixed* rect, bool whole, bool toggle) {
    if (!can_be_picked(item) || bounds_outside_bounds(item->bounds_fixed, rect)) return;
    bool met = false;
    for_each_path(item, [&](shape* path) {
        for (int i = 0; i < path->n_points; ++i) {
            control_point& cp = path->at(i);
            const bool point = point_within_bounds(cp.point, rect);
            // A segment is selected by a bit in the point where it begins; the last point of an
            // open path begins none.
            const bool segment = path->after(i) && curve_meets(segment_between(cp, *path->after(i)), rect);
            met = met || point || segment;
            if (point && !whole) selcpt(cp, toggle);
            if (segment && !whole) selcpt(cp, toggle, kSegmentSelected);
        }
        path->repeat_first();
    });
    // Done once after all paths, as toggling for each path would flip the shape back and forth. A
    // rectangle that lies inside a shape without touching its outline picks nothing.
    if (met && whole) selshape(item, toggle);
    if (met) inval_shape_with_wings(item);
}

// Returns whether anything changed; `front` becomes the frontmost selected shape.
bool follow_points(cruiser_group* group, cruiser*& front) {
    bool changed = false;
    for (cruiser* item : listed<cruiser>(group->children)) {
        // The flag is worked out anew, so an item without a selected point or segment is let go,
        // whatever had chosen it before.
        const bool selected = any_selected_cpts_in(item), before = std::exchange(item->selected, selected);
        if (before != selected) changed = true, inval_layer_choice(canvas::main_buffer, item);
        if (cruiser_group* container = as_container(item); container && follow_points(container, front)) {
            changed = true;
            if (before) for_each_shape(item, inval_shape_with_wings); // all were outlined, if it was chosen as a whole
        }
        if (selected) front = item;
    }
    return changed;
}

} // namespace

void select_all_control_points_in(cruiser* item) { set_selection_bits(item, kPointSelected); }
void deselect_all_control_points_in(cruiser* item) { set_selection_bits(item, 0); }
void deselect_all_control_points() { set_selection_bits(canvas::main_buffer, 0); }

void select_all_control_points() {
    set_selection_bits(canvas::main_buffer, kPointSelected);
    control_point_shape_selection_scan();
}

// Holes count too, while selected segments don't. An item without points gives true.
bool all_points_selected(shape* item) {
    bool all = true;
    for_each_path(item,
                  [&](shape* path) { all = all && std::ranges::all_of(path->points(), &control_point::is_selected); });
    return all;
}

bool any_selected_cpts_in(cruiser* item, uint32_t kinds) {
    uint32_t bits = 0;
    for_each_shape(item, [&](shape* drawn) {
        for_each_path(drawn, [&](shape* path) {
            for (const control_point& cp : path->points())
                bits |= cp.flags;
        });
    });
    return bits & kinds;
}

std::vector<point_hit> control_point_scan() {
    std::vector<point_hit> found;
    for_each_unlocked_path([&](shape* path) {
        for (int i = 0; i < path->n_points; ++i)
            if (path->at(i).is_selected()) found.push_back({path, i});
    });
    return found;
}

// Only a single selected point counts, and it must lack a neighbour on one side. A closed path
// therefore gives no hit, and the lone point of a path just begun does.
point_hit selected_path_end() {
    const std::vector<point_hit> found = control_point_scan();
    if (found.size() != 1) return {};
    const auto [path, index, part] = found[0];
    return path->before(index) && path->after(index) ? point_hit{} : found[0];
}

point_hit path_to_continue() {
    const point_hit end = selected_path_end();
    return end.path && owner_of(end.path)->is_hidden() ? point_hit{} : end;
}

// Without toggle a bit is only ever added, so whoever wants a sole selection has to clear the
// others first.
void selcpt(control_point& cp, bool toggle, uint32_t bit) { cp.flags = toggle ? cp.flags ^ bit : cp.flags | bit; }

// Toggling works point by point: a shape with 1 of 4 points selected ends up with the other 3.
void selshape(shape* item, bool toggle) {
    for_each_path(item, [&](shape* path) {
        for (control_point& cp : path->points())
            selcpt(cp, toggle);
        path->repeat_first();
    });
    inval_shape_with_wings(item);
}

void control_point_shape_selection_scan() {
    canvas* doc = canvas::main_buffer;
    if (cruiser* front = nullptr; follow_points(doc, front)) {
        const SavedStateGuard guard(doc);
        set_floating_picture(doc, front);
        layers_changed();
    }
    // Recorded even when no item changed, as other points may have been picked within the same
    // shape.
    rec_token(token_control_point_scan);
}

COMMAND_HANDLER(control_point_scan, control_point_shape_selection_scan)

void shapes_rt_select_down(const DocEvent& e, bool pick_shapes) {
    const fixed_pair anchor = picture_place(e);
    fixed_pair corner = anchor;
    const auto outline = [&] {
        const fixed_pair corners[] = {anchor, {corner[0], anchor[1]}, corner, {anchor[0], corner[1]}, anchor};
        for (int i = 0; i < 4; ++i)
            draw_a_curve(*e.area, {corners[i], corners[i], corners[i + 1], corners[i + 1]});
    };
    follow_pointer(
        e, {}, [&](fixed_pair place) { corner = place; }, outline);
    if (canvas::main_buffer != e.canvas) return; // it was closed meanwhile
    Fixed rect[4];
    bezier_bounds({anchor, anchor, corner, corner}, rect);
    // Measured in screen pixels, so the zoom makes no difference. The longer side decides: 2 by 2
    // is taken for a click, 40 by 1 is a marquee.
    if (std::max(rect[2] - rect[0], rect[3] - rect[1]) < 3 * e.area->one_pixel()) return;
    for_each_shape(e.canvas, [&](shape* item) { pick_within(item, rect, pick_shapes, e.modifiers & shiftKey); });
}

// The inside counts only if filled and the line only if stroked, so a shape with neither is not
// found here.
bool covers_place(shape* item, fixed_pair point) {
    return can_be_picked(item) && point_within_bounds(point, item->bounds_fixed) &&
           ((item->is_filled() && pt_in_shape_select(point, item)) ||
            (item->is_stroked() && pt_in_outline(point, item)));
}

shape* rt_pick_inside_shape(cruiser_group* group, fixed_pair point) {
    shape* frontmost = nullptr;
    for_each_shape(group, [&](shape* item) {
        // Later shapes replace earlier ones, so the last match in drawing order wins.
        if (covers_place(item, point)) frontmost = item;
    });
    return frontmost;
}
