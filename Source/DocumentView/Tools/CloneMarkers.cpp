/*
 * Draws the numbered marks of the cloning points and lets the pointer set and drag them. Source
 * and target share the code through two PointSets, which refer to the global clone arrays, so a
 * drag writes straight into those. A press picks a point and hides the lasting marks of its set,
 * each move shows quick ones in exclusive or, and the release shows the lasting marks again and
 * records how far the point went. Between those calls the state is the one drag in hand and the
 * two flags for what is shown.
 */
#include "Source/DocumentView/Tools/CloneMarkers.h"

#include "Platform/Drawing/QuickDraw.h"
#include "Platform/Events/EventQueue.h"
#include "Platform/Windows/Windows.h"
#include "Source/ContentLibraries/CloneSettings.h"
#include "Source/ContentLibraries/CloneTokens.h"
#include "Source/Dialogs/Cursors.h"
#include "Source/Document/EngineViews.h"
#include "Source/Document/Picture.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/DocumentView/Redraw.h"
#include "Source/DocumentView/Tools/BrushSubstitution.h"
#include "Source/DocumentView/Tracking.h"
#include "Source/DocumentView/WindowLifeCycle.h"

namespace {

bool source_shown = false, target_shown = false;

// One side of the cloning.
struct PointSet {
    int16_t (&h)[4];
    int16_t (&v)[4];
    double (&exact)[4][2];
    bool is_source;

    // The target has no count of its own: with clone_max at 4 and one point still awaited, 3 are
    // placed.
    int Placed() const { return is_source ? clone_cnt : clone_max - clone_awaiting; }
    Point At(int i) const { return {.v = v[i], .h = h[i]}; }
};
const PointSet source_points{clone_org_h, clone_org_v, clone_src, true};
const PointSet target_points{clone_dest_h, clone_dest_v, clone_dest, false};

// The point that follows the pointer, and where it was.
struct Drag {
    const PointSet* set = nullptr; // null while none does
    int point = 0;
    double began[2] = {};
} drag;

bool HasSourcePoints(const canvas* doc) { return stamp_in_hand() || doc == clone_source; }

int Nearest(const PointSet& set, const DocEvent& e) {
    if (set.is_source && !HasSourcePoints(e.canvas)) return -1;
    // Distances lose their fraction, so 10.9 still lies within the reach of 10. Each hit narrows
    // the reach to its own distance, and as an equal one passes too, the later of two equally near
    // points wins.
    int best = -1, reach = 10;
    for (int i = 0; i < set.Placed(); ++i) {
        Point there;
        e.area->picture_point_to_window_point(set.At(i), &there);
        const int distance = static_cast<int>(std::hypot(there.h - e.localPoint.h, there.v - e.localPoint.v));
        if (distance <= reach) best = i, reach = distance;
    }
    return best;
}

// --- Drawing: no pixel twice, so that a second time in exclusive or takes it away

void DrawRing(Point p) {
    // Line draws both of its ends, so each side starts one pixel past the end of the one before: 5
    // pixels, then 4, 4 and 3 make the 16 of the ring.
    constexpr int r = 2;
    MoveTo(p.h - r, p.v - r);
    Line(2 * r, 0);
    Move(0, 1);
    Line(0, 2 * r - 1);
    Move(-1, 0);
    Line(1 - 2 * r, 0);
    Move(0, -1);
    Line(0, 2 - 2 * r);
}

void DrawCross(Point p) {
    constexpr int r = 2;
    MoveTo(p.h - r, p.v);
    Line(2 * r, 0);
    // The upright comes in two halves that leave out the middle, which the level line has already
    // inverted.
    Move(-r, -r);
    Line(0, r - 1);
    Move(0, 2);
    Line(0, r - 1);
}

// Moves and lines in turn, from the digit's top left.
struct Step {
    int8_t move_h, move_v, line_h, line_v;
};
// Each digit fills 5 by 9 pixels, and a move leads to a pixel not yet drawn. The 4 goes down the
// left side, along 3 pixels of the bar, then down the whole right side.
constexpr Step kOne[] = {{0, 0, 2, 0}, {0, 1, 0, 7}, {-1, 0, -1, 0}, {3, 0, 1, 0}};
constexpr Step kTwo[] = {{0, 0, 4, 0}, {0, 1, 0, 3}, {-1, 0, -3, 0}, {0, 1, 0, 3}, {1, 0, 3, 0}};
constexpr Step kThree[] = {{0, 0, 4, 0}, {0, 1, 0, 7}, {-1, 0, -3, 0}, {0, -4, 3, 0}};
constexpr Step kFour[] = {{0, 0, 0, 4}, {1, 0, 2, 0}, {1, -4, 0, 8}};
constexpr std::span<const Step> kDigits[] = {kOne, kTwo, kThree, kFour};

void DrawDigit(int i, int h, int v) {
    MoveTo(h - 2, v - 4);
    for (const Step& step : kDigits[i]) {
        Move(step.move_h, step.move_v);
        Line(step.line_h, step.line_v);
    }
}

// Where the number of a point stands: on the side away from its neighbours.
Point NumberPlace(std::span<const Point> points, size_t i) {
    // An end point looks at its one neighbour, a point between two at the middle of both. A lone
    // point has none and is measured against the window's origin.
    Point beside{};
    if (i + 1 == points.size() && i > 0)
        beside = points[i - 1];
    else if (i > 0)
        beside = {.v = static_cast<int16_t>((points[i - 1].v + points[i + 1].v) / 2),
                  .h = static_cast<int16_t>((points[i - 1].h + points[i + 1].h) / 2)};
    else if (points.size() > 1)
        beside = points[1];
    const Point p = points[i];
    const int dh = beside.h - p.h, dv = beside.v - p.v;
    const auto at = [p](int h, int v) {
        return Point{.v = static_cast<int16_t>(p.v + v), .h = static_cast<int16_t>(p.h + h)};
    };
    // With two points on one level at h 100 and 160, the first has dh 60 and its number goes 9 to
    // the left, the second's 9 to the right. When dh and dv are equally large, the number goes
    // above or below.
    if (std::abs(dh) > std::abs(dv)) return dh > 0 ? at(-9, -1) : at(9, -1);
    return dv > 0 ? at(0, -12) : at(0, 10);
}

std::vector<Point> InWindow(const PointSet& set, const UmbrEditArea& area) {
    // A negative count has to become 0 here, as the cast to size_t would make it huge.
    std::vector<Point> points(static_cast<size_t>(std::max(0, set.Placed())));
    for (size_t i = 0; i < points.size(); ++i)
        area.picture_point_to_window_point(set.At(static_cast<int>(i)), &points[i]);
    return points;
}

void DrawPolygon(std::span<const Point> points, int offset) {
    // Beginning at the last point closes the outline. The span must not be empty.
    MoveTo(points.back().h + offset, points.back().v + offset);
    for (const Point& p : points)
        LineTo(p.h + offset, p.v + offset);
}

void DrawDot(Point p, RGBColor colour) {
    Rect dot{static_cast<int16_t>(p.v - 3), static_cast<int16_t>(p.h - 3), static_cast<int16_t>(p.v + 4),
             static_cast<int16_t>(p.h + 4)};
    ForeColor(blackColor);
    FrameOval(&dot);
    InsetRect(&dot, 1, 1);
    RGBForeColor(&colour);
    PaintOval(&dot);
}

// Quick marks in exclusive or, while points are placed and dragged.
void XorPoints(const PointSet& set) {
    // Source marks go into the source document while that has a view, otherwise into the current
    // one.
    const canvas* doc = set.is_source ? as_document(clone_source) : nullptr;
    if (!doc || !doc->GetEditArea()) doc = canvas::main_buffer;
    const UmbrEditArea* area = doc ? doc->GetEditArea() : nullptr;
    if (!area || set.Placed() <= 0) return;
    const std::vector<Point> points = InWindow(set, *area);
    const DrawingOverPicture drawing(*area);
    PenMode(patXor);
    for (size_t i = 0; i < points.size(); ++i) {
        set.is_source ? DrawRing(points[i]) : DrawCross(points[i]);
        const Point number = NumberPlace(points, i);
        DrawDigit(static_cast<int>(i), number.h, number.v);
        const Point next = points[(i + 1) % points.size()];
        MoveTo(points[i].h, points[i].v);
        LineTo(next.h, next.v);
    }
}

void FlashPoints(const PointSet& set) {
    constexpr uint32_t kTicks = 3;
    XorPoints(set);
    Delay(kTicks, nullptr);
    XorPoints(set);
}

// The lasting marks, a part of the view.
void DrawPoints(const PointSet& set, const UmbrEditArea& area) {
    constexpr RGBColor kYellow{0xFFFF, 0xFFFF, 0}, kGreen{0, 0xFFFF, 0}, kRed{0xFFFF, 0, 0};
    const std::vector<Point> points = InWindow(set, area);
    if (points.empty()) return;
    const DrawingOverPicture drawing(area);
    // The pen hangs down and to the right of its place, so one of 5 pixels starts 2 before the
    // line and one of 2 starts 1 before it. Black goes first and remains as an edge around the
    // yellow.
    PenSize(5, 5);
    ForeColor(blackColor);
    DrawPolygon(points, -2);
    PenSize(2, 2);
    RGBForeColor(&kYellow);
    DrawPolygon(points, -1);
    for (size_t i = 0; i < points.size(); ++i) {
        const Point number = NumberPlace(points, i);
        PenSize(5, 5);
        ForeColor(blackColor);
        DrawDigit(static_cast<int>(i), number.h - 1, number.v - 1);
        PenSize(2, 2);
        ForeColor(whiteColor);
        DrawDigit(static_cast<int>(i), number.h, number.v);
        PenNormal();
        DrawDot(points[i], set.is_source ? kGreen : kRed);
    }
}

// The lasting marks make room for the quick ones meanwhile. False when no point is within reach.
bool DragNearest(const PointSet& set, const DocEvent& e) {
    const int i = Nearest(set, e);
    if (i < 0) return false;
    (set.is_source ? source_shown : target_shown) = false;
    drag = {&set, i, {set.exact[i][0], set.exact[i][1]}};
    set_arrow_cursor();
    return true;
}

void PlaceSourcePoint(const DocEvent& e) {
    Tessary::Umbrane::CCursor::set_cursor(kPlainCursor);
    clone_movie = false;
    place_clone_source_point(e.canvas, e.docPoint);
}

} // namespace

void draw_clone_control_points(canvas* doc) {
    if (source_shown && HasSourcePoints(doc)) {
        // With the stamp in hand the source marks go onto canvas::main_buffer, whichever document
        // was passed.
        const canvas* shown = stamp_in_hand() ? canvas::main_buffer : doc;
        if (shown && shown->GetEditArea()) DrawPoints(source_points, *shown->GetEditArea());
    }
    if (target_shown && doc == canvas::main_buffer && doc->GetEditArea())
        DrawPoints(target_points, *doc->GetEditArea());
}

void show_clone_points(bool source, bool target) {
    if (source == source_shown && target == target_shown) return;
    source_shown = source;
    target_shown = target;
    inval_all_buffers();
}

int cursor_near_clone_source(const DocEvent& e) { return Nearest(source_points, e); }
int cursor_near_clone_dest(const DocEvent& e) { return Nearest(target_points, e); }

void clone_source_down(const DocEvent& e) {
    FlashPoints(source_points);
    // A click begins anew, also close to the last source: only the next stroke says where that leads.
    const bool drags = cursor_near_clone_source(e) >= 0 && (clone_max > 1 || becomes_drag(e));
    // becomes_drag is asked only when a point is within reach and clone_max is at most 1. With
    // more points, a press near one drags it at once.
    if (!drags || !DragNearest(source_points, e)) PlaceSourcePoint(e);
    inval_all_buffers();
}

void clone_target_down(const DocEvent& e) {
    if (DragNearest(target_points, e)) inval_all_buffers();
}

bool clone_point_move(const DocEvent& e) {
    if (!drag.set) return false;
    const Point p = e.docPoint;
    drag.set->h[drag.point] = p.h;
    drag.set->v[drag.point] = p.v;
    drag.set->exact[drag.point][0] = p.h;
    drag.set->exact[drag.point][1] = p.v;
    // The dragged set stays up for the 3 ticks in which the other one flashes, and the second call
    // takes it away. No point may change in between, or the two drawings wouldn't cancel.
    XorPoints(*drag.set);
    FlashPoints(drag.set->is_source ? target_points : source_points);
    XorPoints(*drag.set);
    return true;
}

bool clone_point_up() {
    // Emptied first, so a second release finds no drag; point and began stay readable for the
    // record below.
    const PointSet* set = std::exchange(drag.set, nullptr);
    if (!set) return false;
    BrushSubstitution::instance().switchToSubstitution(); // the points are those of the brush in hand
    clone_points_changed();
    BrushSubstitution::instance().switchToMain();
    (set->is_source ? source_shown : target_shown) = true;
    inval_all_buffers();
    const double(&now)[2] = set->exact[drag.point];
    rec_clone_move(set->is_source, drag.point, now[0] - drag.began[0], now[1] - drag.began[1]);
    return true;
}
