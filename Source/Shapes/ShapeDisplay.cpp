/*
 * Draws the outlines, points and wings of shapes over the picture, and finds which of them lies
 * under a place. Drawing goes from picture places through window_point to whole window pixels, and
 * draw_line cuts the pieces to the view. Finding stays in picture coordinates and widens its reach
 * with the size of a screen pixel, so marks are equally easy to hit at any zoom. Both sides use
 * kSegmentSelected to decide which wings count.
 */
#include "Source/Shapes/ShapeDisplay.h"

#include "Source/DocumentView/EditArea.h"
#include "Source/DocumentView/Redraw.h"
#include "Source/Fonts/TextDrawing.h"
#include "Source/Program/Preferences.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Shapes/PointSelection.h"
#include "Source/Shapes/ShapeEdit.h"

namespace {

Point window_point(const UmbrEditArea& area, fixed_pair place) {
    fixed_pair at;
    area.picture_fixed_to_window_fixed(place, at);
    // Rounds to the nearest pixel, so 1.5 becomes 2, and holds the result within what int16_t can
    // take: at high zoom a far place would otherwise wrap round to the opposite side.
    const auto whole = [](int64_t v) {
        return static_cast<int16_t>(std::clamp<int64_t>((v + 0x8000) >> 16, -32000, 32000));
    };
    return {whole(at[1]), whole(at[0])};
}

// Cut to the view, so that far ends cost nothing.
void draw_line(const UmbrEditArea& area, Point from, Point to) {
    const Rect view = area.GetCanvas()->view_rect;
    const double dx = to.h - from.h, dy = to.v - from.v;
    double enter = 0, leave = 1;
    // Each edge narrows the part of the line from enter to leave. In a view from 0 to 100, a line
    // from -50 to 150 has dx = 200: the left edge gives enter = -50 / -200 = 0.25, the right one
    // leave = 150 / 200 = 0.75, and 0 to 100 is drawn. A step of 0 means the line runs along that
    // edge and is either wholly outside it or not limited by it.
    for (const auto& [step, room] : {std::pair{-dx, from.h - view.left},
                                     {dx, view.right - from.h},
                                     {-dy, from.v - view.top},
                                     {dy, view.bottom - from.v}}) {
        if (step == 0 && room < 0) return;
        if (step < 0) enter = std::max(enter, room / step);
        if (step > 0) leave = std::min(leave, room / step);
    }
    if (enter > leave) return;
    const auto along = [](int16_t start, double way) { return static_cast<int16_t>(std::lround(start + way)); };
    MoveTo(along(from.h, enter * dx), along(from.v, enter * dy));
    LineTo(along(from.h, leave * dx), along(from.v, leave * dy));
}

Rect handle_rect(Point at, bool of_wing) {
    // Gives squares of 4 pixels, or with large handles 7 for points and 5 for wings. The odd sides
    // have a middle pixel, which falls on the place itself.
    const bool large = shapes_preferences.tool_flags & shapes_prefs::kLargeHandles;
    const int before = large && !of_wing ? 3 : 2, side = 2 * before + large;
    Rect r;
    SetRect(&r, 0, 0, static_cast<int16_t>(side), static_cast<int16_t>(side));
    OffsetRect(&r, at.h - before, at.v - before);
    return r;
}

void draw_marks(const UmbrEditArea& area, const shape* path, bool with_handles) {
    set_draw_color(shapes_preferences.path_color);
    for (int i = 0; i < path->n_points && path->after(i); ++i)
        draw_a_curve(area, segment_between(path->at(i), *path->after(i)));
    for (int i = 0; with_handles && i < path->n_points; ++i)
        draw_slope(area, path->at(i), path->before(i), false);
}

point_hit find_in_path(const UmbrEditArea& area, shape* path, fixed_pair place, bool with_wings) {
    for (int i = 0; i < path->n_points; ++i)
        if (shape_pt_in_hotspot(area, place, path->at(i).point)) return {path, i, kAnchor};
    for (int i = 0; with_wings && i < path->n_points && path->after(i); ++i) {
        const control_point& cp = path->at(i);
        // A control point holds both wings of the segment that follows it, so one flag decides for
        // the pair.
        if (!(cp.flags & kSegmentSelected)) continue;
        if (shape_pt_in_hotspot(area, place, cp.out_wing)) return {path, i, kOutWing};
        if (shape_pt_in_hotspot(area, place, cp.next_in_wing)) return {path, i, kNextInWing};
    }
    for (shape* child : listed<shape>(path->children))
        if (const point_hit hit = find_in_path(area, child, place, with_wings); hit.path) return hit;
    return {};
}

} // namespace

void draw_a_curve(const UmbrEditArea& area, const bezier& curve) {
    Point last = window_point(area, curve[0]);
    for (const curve_point& p : bezeval(curve, area.one_pixel()).subspan(1)) {
        const Point next = window_point(area, p.at);
        draw_line(area, std::exchange(last, next), next);
    }
}

void draw_slope(const UmbrEditArea& area, const control_point& cp, const control_point* before, bool in_xor) {
    const auto colour = [&](uint32_t rgb) { set_draw_color(in_xor ? 0 : rgb); };
    const Point anchor = window_point(area, cp.point);
    const auto draw_wing = [&](fixed_pair wing) {
        const Point end = window_point(area, wing);
        draw_line(area, anchor, end);
        const Rect knob = handle_rect(end, true);
        if (end != anchor) PaintOval(&knob);
    };
    colour(shapes_preferences.wing_color);
    // The wing that comes into this point is stored with the point before it, which is why callers
    // pass that one along.
    if (before && before->flags & kSegmentSelected) draw_wing(before->next_in_wing);
    if (cp.flags & kSegmentSelected) draw_wing(cp.out_wing);

    const Rect square = handle_rect(anchor, false);
    colour(cp.is_selected() ? shapes_preferences.selected_point_color : 0xFFFFFF);
    if (cp.is_selected() || !in_xor) PaintRect(&square);
    colour(shapes_preferences.path_color);
    if (!cp.is_selected()) FrameRect(&square);
    set_draw_color(0);
}

void xor_around_point(const UmbrEditArea& area, const shape* path, int index) {
    const control_point &cp = path->at(index), *before = path->before(index), *after = path->after(index);
    if (before) draw_a_curve(area, segment_between(*before, cp));
    // In a closed path of one point the neighbour on either side is the point itself. Its segment
    // must be drawn once, since a second time in exclusive or would wipe it out again.
    if (after && after != &cp) draw_a_curve(area, segment_between(cp, *after));
    draw_slope(area, cp, before, true);
}

void shapes_update(UmbrEditArea& area) {
    const DrawingOverPicture drawing(area);
    for_each_shape(area.GetCanvas(), [&](shape* item) {
        if (item->selected || !(item->is_visible() || item->is_hidden()))
            for_each_path(item, [&](shape* path) { draw_marks(area, path, item->selected); });
    });
    // Those of a group that is chosen as a whole take colours and commands, too.
    for_each_marked_shape([&](shape* item) {
        if (!item->selected) for_each_path(item, [&](shape* path) { draw_marks(area, path, false); });
    });
    set_draw_color(0);
}

void inval_shapes(cruiser_group* group) { for_each_shape(group, inval_shape_with_wings); }

bool shape_pt_in_hotspot(const UmbrEditArea& area, fixed_pair point, fixed_pair hotspot) {
    // Five screen pixels in each direction, measured in the picture: where a screen pixel covers
    // half a picture pixel, the reach is 2.5. The sums are in 64 bits because the difference of
    // two far places can overflow a Fixed.
    const int64_t reach = int64_t{5} * area.one_pixel();
    return std::abs(int64_t{point[0]} - hotspot[0]) < reach && std::abs(int64_t{point[1]} - hotspot[1]) < reach;
}

point_hit find_control_point(const UmbrEditArea& area, fixed_pair place, bool with_wings) {
    const auto find = [&](bool of_chosen) {
        return frontmost_hit(area.GetCanvas(), place, [&](shape* item) {
            return of_chosen && !item->selected ? point_hit{} : find_in_path(area, item, place, with_wings);
        });
    };
    // A chosen shape wins even over one that lies in front of it; the second search takes in the
    // others.
    const point_hit shown = find(true);
    return shown.path ? shown : find(false);
}
