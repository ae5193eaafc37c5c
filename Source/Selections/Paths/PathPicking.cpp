/*
 * Keeps track of which selection paths of a document are selected, finds the one under a press,
 * and draws handles and outlines over the picture. A pick starts with pickstart, which notes the
 * shift key and takes the handles away. The nearest edge or a rubber band then finds paths, and
 * selfrisket sets their flags by that noted key. Handles and outlines are drawn by inversion, so
 * whatever changes the selected paths first hides the handles and shows them again afterwards.
 * Paths become selected pixels in change_friskets, which clears what the old selection covered and
 * renders the queue anew.
 */
#include "Source/Selections/Paths/PathPicking.h"

#include "Platform/Basics/Text.h"
#include "Platform/Drawing/QuickDraw.h"
#include "Platform/Drawing/Regions.h"
#include "Platform/Events/CarbonEvents.h"
#include "Platform/Windows/Windows.h"
#include "RIPLib/Source/PicDB/TopBytes.h"
#include "RIPLib/Source/Raster/RasterTypes.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Core/Utilities.h"
#include "Source/Document/Outlines/BezierPaths.h"
#include "Source/Document/Outlines/PathPrimitives.h"
#include "Source/Document/Picture.h"
#include "Source/DocumentView/DocEvent.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/DocumentView/Overlays/Guides.h"
#include "Source/DocumentView/Redraw.h"
#include "Source/DocumentView/Tools/Tool.h"
#include "Source/Palettes/PaletteDrawing.h"
#include "Source/Selections/Marquee.h"
#include "Source/Selections/Paths/DrawingMode.h"
#include "Source/Selections/Paths/PathRendering.h"
#include "Source/Selections/Paths/PathTokens.h"
#include "Source/Selections/Paths/SelectionPath.h"
#include "Source/Selections/SelectionState.h"
#include "Source/brushcontrols/BrushSettings.h"

#include <numeric>

using Tessary::Umbrane::Tools::CToolSelector;

frisket entry_frisket;
// Has to agree with what the window shows: handles are inverted in and out, so a wrong value here
// would make the next hide draw them instead.
bool frisket_hotspots_shown = false;

namespace {

constexpr size_t kMostFreehandPoints = 32000;
constexpr int kHandles = 8;

// Set by pickstart and read by selfrisket, so a pick has to begin with pickstart or it goes by the
// shift key of the one before.
bool pick_shift = false;

CFixedPoint2 fixed_point(const DocPoint& where) {
    const Point p = where;
    return {p.h * kFixedOne, p.v * kFixedOne};
}

Point in_window(const UmbrEditArea& area, CFixedPoint2 point) {
    const Fixed place[] = {point.x, point.y};
    Point p;
    area.picture_fixed_to_window_point(place, &p);
    return p;
}

// The point is stored in picture coordinates, so that it doesn't depend on the view, but the dot
// is drawn from the window coordinates. Adding a half before the shift rounds to the nearest
// pixel: 10.5 gives 11, 10.25 gives 10.
void add_freehand_point(UmbrEditArea& area, const Fixed* window_point) {
    Fixed place[2];
    area.window_fixed_to_picture_fixed(window_point, place);
    entry_frisket.points.emplace_back(place[0], place[1]);
    add_point_to_bounds(place, entry_frisket.bounds);
    const DrawingOverPicture drawing(area);
    PenMode(patXor);
    MoveTo((window_point[0] + kFixedOne / 2) >> 16, (window_point[1] + kFixedOne / 2) >> 16);
    Line(0, 0);
}

// Finds the path whose edge comes nearest to a point; a later one must come nearer.
struct NearestEdge {
    CFixedPoint2 point;
    // In 16.16 picture units. It starts out as the farthest distance that still counts and shrinks
    // with each hit.
    double distance;
    frisket* found = nullptr;

    // Projects the point on the segment and clamps it to the ends. For a segment from (0,0) to
    // (10,0), point (4,3) has along 0.4 and distance 3; point (14,3) has 1.4, cut to 1, and
    // distance 5. A segment of no length has dot 0 and so never reaches the division. The 1.0
    // factors make the differences doubles, as those of two Fixed values could overflow.
    void Try(CFixedPoint2 a, CFixedPoint2 b, frisket* top) {
        const double dx = 1.0 * b.x - a.x, dy = 1.0 * b.y - a.y, x = 1.0 * point.x - a.x, y = 1.0 * point.y - a.y;
        const double dot = dx * x + dy * y, along = dot <= 0 ? 0 : std::min(dot / (dx * dx + dy * dy), 1.0);
        if (const double d = std::hypot(x - along * dx, y - along * dy); d < distance) distance = d, found = top;
    }

    // What is reported is top, not the path whose edge was hit: a hole's edge picks the path
    // around it, and a member's edge picks its closed group. Members of an open group stand for
    // themselves. Straight paths get no edge from the last point back to the first unless the
    // first is repeated at the end.
    void pick_a_frisket(frisket* path, frisket* top) {
        if (path->has(frisket::kControlPoints))
            bezier_segments(path, [&](CFixedPoint2 a, CFixedPoint2 b) { Try(a, b, top); });
        else
            for (size_t i = 1; i < path->points.size(); ++i)
                Try(path->points[i - 1], path->points[i], top);
        for (frisket* child : listed<frisket>(path->holes))
            pick_a_frisket(child, path->is_open_group() ? child : top);
    }
};

// Reaches holes and members at any depth. Groups themselves are passed over, so their own flags
// stay as they are.
void for_all_paths(queue& paths, void (*change)(frisket&)) {
    for (frisket* path : listed<frisket>(paths)) {
        if (!path->group) change(*path);
        for_all_paths(path->holes, change);
    }
}

} // namespace

// --- Freehand

void name_freehand_path(frisket* path) {
    constexpr int16_t kStem = 289;
    // Counts on for as long as the program runs, whatever the document. The size limit below
    // leaves a byte for the length that begins a Pascal string.
    static int frisket_ord = 0;
    SetPascal(path->name, IndexedString(kStem, 1) + std::to_string(++frisket_ord), sizeof path->name - 1);
}

void entry_frisket_init() {
    entry_frisket.points.clear();
    null_bounds(entry_frisket.bounds);
    name_freehand_path(&entry_frisket);
}

void frisket_first_point(UmbrEditArea& area, const Fixed* window_point) {
    entry_frisket.points.clear();
    null_bounds(entry_frisket.bounds);
    add_freehand_point(area, window_point);
}

void frisket_next_point(UmbrEditArea& area, const Fixed* window_point) {
    // Points that come before frisket_first_point are ignored, and so are those after the 32000th;
    // the path then just stops growing.
    const size_t count = entry_frisket.points.size();
    if (count > 0 && count < kMostFreehandPoints) add_freehand_point(area, window_point);
}

void inval_bounds(UmbrEditArea& area, const Fixed* bounds) {
    const Rect r = pixels_of_bounds(bounds);
    Rect shown;
    area.screen_bounding_rect(&r, &shown);
    // Negative insets enlarge the rectangle, here by two window pixels on each side.
    InsetRect(&shown, -2, -2);
    area.InvalidateWindow(shown);
    inval_picture_rect(area.GetCanvas(), &r);
}

// --- The selected ones

void trav_q(queue* paths, const std::function<void(frisket*)>& function, bool all, bool whole_groups) {
    // The previous entry is read before the function runs, because the function may unlink and
    // free the path, or insert a copy in front of it.
    for (queue *at = paths->prev, *before = nullptr; at != paths; at = before) {
        before = at->prev;
        auto* path = static_cast<frisket*>(at);
        // An open group is entered whatever its own flag says. A closed one counts as a unit: when
        // it is selected and members are wanted, they are all visited, since its flag stands for
        // theirs; when it isn't, they are skipped.
        if (path->is_open_group())
            trav_q(&path->holes, function, all, whole_groups);
        else if (all || path->has(frisket::kSelected))
            path->group && !whole_groups ? trav_q(&path->holes, function, true, false) : function(path);
    }
}

void trav_ss(const std::function<void(frisket*)>& function, bool whole_groups) {
    if (canvas::main_buffer) trav_q(&canvas::main_buffer->friskets, function, false, whole_groups);
}

void deselect_all_friskets() { fri_deselect_all_friskets(); }

void select_all_friskets(UmbrEditArea& area, picture* p) {
    if (!p) p = area.GetCanvas();
    const bool current = p == canvas::main_buffer;
    // The handles have to go while the old selection still holds, as hiding inverts the squares of
    // the paths selected at that moment.
    if (current) set_frisket_hotspot_display(area, false);
    for (frisket* path : listed<frisket>(p->friskets))
        path->set(frisket::kSelected, true);
    if (!current) return;
    show_hotspots_of_path_adjuster(area);
    fri_reset(true);
}

void copy_selected_friskets(queue* paths) {
    const auto clone_frisket = [](frisket* path) {
        // The copy goes between the path and its old predecessor, which trav_q has already noted
        // as its next stop, so the walk doesn't come upon the copies.
        insqueue(path->prev, copyfrisket(path));
        path->set(frisket::kSelected, false);
    };
    trav_q(paths, clone_frisket, false, true);
}

bool are_selected_friskets_rendered() {
    bool found = false;
    trav_ss([&](frisket* path) { found = found || path->has(frisket::kRendered); }, false);
    return found;
}

void delete_null_groups(queue* paths) {
    for (queue* at = paths->next; at != paths;) {
        // Steps on before the group may be freed. Members are cleaned first, so a group that held
        // nothing but empty groups goes as well.
        auto* path = static_cast<frisket*>(std::exchange(at, at->next));
        if (!path->group) continue;
        delete_null_groups(&path->holes);
        if (emptyqueue(&path->holes)) remqueue(path), freefrisket(path);
    }
}

// The document has to be canvas::main_buffer, because trav_ss takes the paths from that one.
// Hiding handles, invalidating and asking for rendered paths all need the selected paths and so
// come before these are freed. The pixels of the selection are made again only if one of them was
// rendered.
void kill_set(canvas* doc) {
    if (UmbrEditArea* area = doc->GetEditArea()) set_frisket_hotspot_display(*area, false);
    invalidate_friskets();
    const bool rendered = are_selected_friskets_rendered();
    trav_ss([](frisket* path) { remqueue(path), freefrisket(path); }, false);
    delete_null_groups(&doc->friskets);
    fri_deselect_all_friskets();
    rec_frisket_selection(true);
    if (rendered) {
        doc->rect_selection = false;
        change_friskets(doc);
    }
    fri_reset(true);
}

void delete_all_friskets(picture* p) {
    // Handles that are left in the window could not be taken away any more.
    if (UmbrEditArea* area = UmbrEditArea::GetCurrent(); area && area->GetCanvas() == p)
        set_frisket_hotspot_display(*area, false);
    free_frisket_queue(&p->friskets);
}

// --- Picking

frisket* rt_pick_frisket(canvas* doc, const DocPoint& where) {
    // The callback returns true to go on; the path for which it returns false is the result.
    return fri_list_traverse(doc->friskets, [&](frisket& path) {
        return path.is_open_group() || !pt_in_frisket(fixed_point(where), &path);
    });
}

frisket* frisket_at(UmbrEditArea& area, const DocPoint& near, const DocPoint& inside) {
    // Edges are tried before insides, so a press just outside a path still picks it rather than a
    // larger one around both.
    NearestEdge nearest{fixed_point(near), 2.0 * area.one_pixel()};
    for (frisket* path : listed<frisket>(area.GetCanvas()->friskets))
        nearest.pick_a_frisket(path, path);
    return nearest.found ? nearest.found : rt_pick_frisket(area.GetCanvas(), inside);
}

void pickstart(UmbrEditArea& area, bool shift) {
    pick_shift = shift;
    // Hidden before the selection changes. With shift they stay hidden too, until the caller shows
    // them for the new selection.
    set_frisket_hotspot_display(area, false);
    if (shift) return;
    deselect_all_friskets();
    fri_reset(true);
}

// Without shift the path ends up selected in any case. With shift a selected one is dropped and an
// unselected one added.
void selfrisket(frisket* path) { path->set(frisket::kSelected, !(pick_shift && path->has(frisket::kSelected))); }

void pick_friskets_within(queue* paths, const Fixed* bounds) {
    for (frisket* path : listed<frisket>(*paths)) {
        if (path->is_open_group())
            pick_friskets_within(&path->holes, bounds);
        else if (!bounds_outside_bounds(path->bounds, bounds))
            selfrisket(path);
    }
}

void follow_pointer(const DocEvent& e, bool snap, const std::function<void(Point)>& moved) {
    // This is the place of the press before snapping, so a snapped first place may be reported
    // though the mouse hasn't moved. Later, mouse moves that snap to the same place give no call.
    // The place at which the button comes up is still reported if it is new.
    Point last = e.localPoint;
    for (MouseTrackingResult result = 0; result != kMouseTrackingMouseUp;) {
        Point now;
        if (TrackMouseLocation(GetWindowPort(e.window), &now, &result) != noErr) break;
        if (snap) now = snapped_to_guides(e.canvas, now);
        if (std::exchange(last, now) != now) moved(now);
    }
}

Point snapped_to_guides(canvas* doc, Point local) {
    snap_to_guides(doc, &local);
    return local;
}

void frisket_rt_select_down(const DocEvent& e) {
    UmbrEditArea& area = *e.area;
    Rect band;
    // Drawing the same band twice restores the picture: each move takes the old band away before
    // it draws the new one, and the call after the drag removes the last.
    const auto flip = [&] {
        if (band != Rect{}) xor_frisket_rect(area, &band);
    };
    follow_pointer(e, true, [&](Point local) {
        Point now;
        area.window_point_to_picture_point(local, &now);
        flip();
        Pt2Rect(e.docPoint, now, &band);
        flip();
    });
    flip();
    // A band of at most 2 by 2 pixels counts as a click and picks nothing.
    if (RectWidthOf(band) > 2 || RectHeightOf(band) > 2) {
        const Fixed bounds[] = {band.left * kFixedOne, band.top * kFixedOne, band.right * kFixedOne,
                                band.bottom * kFixedOne};
        pick_friskets_within(&e.canvas->friskets, bounds);
        fri_reset(true);
    }
    show_hotspots_of_path_adjuster(area);
}

// --- Handles

CFixedPoint2 hotspot_of(const Fixed* bounds, int handle) {
    // Steps in halves of the width and height. With bounds 10, 20, 30, 60, handle 3 has 1 across
    // and 2 down, which gives (20, 60), the middle of the bottom edge. The sums are made in 64
    // bits because two large 16.16 values could overflow 32.
    constexpr int kAcross[kHandles] = {0, 0, 0, 1, 2, 2, 2, 1}, kDown[kHandles] = {0, 1, 2, 2, 2, 1, 0, 0};
    const auto between = [](int64_t a, int64_t b, int halves) {
        return static_cast<Fixed>((a * (2 - halves) + b * halves) / 2);
    };
    return {between(bounds[0], bounds[2], kAcross[handle]), between(bounds[1], bounds[3], kDown[handle])};
}

namespace {

// What is seen of a handle takes a press.
Rect handle_square(const UmbrEditArea& area, const frisket& path, int handle) {
    const Point p = in_window(area, hotspot_of(path.bounds, handle));
    Rect square;
    // Five pixels each way with the spot in the centre, as a Rect's right and bottom edges lie
    // outside it.
    SetRect(&square, p.h - 2, p.v - 2, p.h + 3, p.v + 3);
    return square;
}

} // namespace

// The handle number means something only when the result is true; after a miss it may be 8 or
// untouched.
bool rt_frisket_hotspots(const UmbrEditArea& area, Point local, int16_t* handle) {
    return fri_list_traverse(area.GetCanvas()->friskets, [&](frisket& path) {
        if (path.is_open_group() || !path.has(frisket::kSelected)) return true;
        const auto distance = [&](const CFixedPoint2& spot) {
            const Point p = in_window(area, spot);
            return std::hypot(local.h - p.h, local.v - p.v);
        };
        const double to_middle =
            distance({std::midpoint(path.bounds[0], path.bounds[2]), std::midpoint(path.bounds[1], path.bounds[3])});
        for (*handle = 0; *handle < kHandles; ++*handle) {
            const Rect square = handle_square(area, path, *handle);
            // On a small path the squares cover the middle. If it is 4 pixels wide and high, a
            // press at its centre lies in the corner squares too, but is nearer to the middle and
            // so takes no handle.
            const bool is_nearest = distance(hotspot_of(path.bounds, *handle)) < to_middle; // or it is moved
            if (is_nearest && PtInRect(local, &square)) return false;
        }
        return true;
    });
}

// A second call removes the handles only if the selection, the bounds and the view are what they
// were at the first. A closed group gets one set of handles around the whole.
void toggle_frisket_hotspot_display(UmbrEditArea& area) {
    const DrawingOverPicture drawing(area);
    const auto hilite_frisket = [&](frisket* path) {
        for (int handle = 0; handle < kHandles; ++handle) {
            const Rect square = handle_square(area, *path, handle);
            InvertRect(&square);
        }
    };
    trav_q(&area.GetCanvas()->friskets, hilite_frisket, false, true);
}

void set_frisket_hotspot_display(UmbrEditArea& area, bool show) {
    // Toggles only on a real change, so asking twice for the same state does no harm.
    if (std::exchange(frisket_hotspots_shown, show) != show) toggle_frisket_hotspot_display(area);
}

void show_hotspots_of_path_adjuster(UmbrEditArea& area) {
    if (CToolSelector::CurrentTool() == ToolNumber::PathAdjuster) set_frisket_hotspot_display(area, true);
}

// --- Rendering

void derender_all_friskets(picture* p) {
    // Outside a document the selected flag remembers which paths were rendered, for
    // rerender_all_friskets to turn back. It has to be set before the next pass clears the
    // rendered flags.
    if (!p->is_document)
        for_all_paths(p->friskets, [](frisket& path) {
            if (path.has(frisket::kRendered)) path.set(frisket::kSelected, true);
        });
    for_all_paths(p->friskets, [](frisket& path) { path.set(frisket::kRendered, false); });
    if (p->is_document) fri_derender_all_friskets(p);
}

void rerender_all_friskets(picture* p) {
    for_all_paths(p->friskets, [](frisket& path) {
        if (path.has(frisket::kSelected)) path.set(frisket::kRendered, true);
        path.set(frisket::kSelected, false);
    });
}

void change_friskets(canvas* doc) {
    if (!doc) return;
    // The old bounds are cleared before rendering replaces them; otherwise pixels outside the new
    // paths would stay selected.
    if (doc->selection_from_paths || doc->selection_pixels) clear_friskets(doc, &doc->selection_bounds);
    render_frisket_queue(doc, &doc->friskets, &doc->selection_bounds);
    if (EmptyRect(&doc->selection_bounds)) doc->rect_selection = false;
    if (doc->rect_selection) doc->effect_rect = doc->selection_bounds;
    doc->selection_from_paths = !emptyqueue(&doc->friskets);
    doc->selection_pixels = false;
    note_selection_change(doc);
    frisket_new_file();
    update_rt_corner_info(false);
}

void clear_friskets(picture* p, Rect* r) {
    const Rect whole = p->whole();
    // SectRect cuts the caller's rectangle in place and returns false when nothing of it lies in
    // the picture; then nothing is filled.
    if (SectRect(r, &whole, r)) FillTopBytes(*p->color_plane, *r, kUnselected);
}

bool frisket_screen_rect(UmbrEditArea& area, frisket* path, Rect* out) {
    if (frisket_bounds(path)) return false;
    // Window pixels. Handles reach 2 beyond the bounds, so this covers them with some to spare.
    constexpr int kHandleRoom = 6;
    const Rect r = pixels_of_bounds(path->bounds);
    area.screen_bounding_rect(&r, out);
    InsetRect(out, -kHandleRoom, -kHandleRoom);
    return true;
}

void inval_frisket(frisket* path) {
    UmbrEditArea* area = UmbrEditArea::GetCurrent();
    if (Rect r; area && frisket_screen_rect(*area, path, &r)) area->InvalidateWindow(r);
}

void invalidate_friskets() { trav_ss(inval_frisket, true); }

void inval_unrendered_friskets(picture* p) {
    for (frisket* path : listed<frisket>(p->friskets))
        if (!path->has(frisket::kRendered)) inval_frisket(path);
}

// --- Outlines

void xor_frisket(UmbrEditArea& area, const frisket* path, Fixed dx, Fixed dy) {
    // Only rendered paths are outlined, but holes and members are visited in any case and judged
    // by their own flags.
    if (!path->group && path->has(frisket::kRendered)) {
        constexpr int kShortest = 5; // window pixels; dense outlines draw quickly so
        const DrawingOverPicture drawing(area);
        PenMode(patXor);
        Point drawn;
        // Points are told apart by address: the first only moves the pen, and the last is drawn
        // however near it is, so that the outline reaches its end. Distance is taken from the last
        // point drawn, not the last one seen: with points at 0, 3, 6 and 7 along a line, 3 is
        // skipped, 6 is drawn, and 7 is drawn as the last.
        for (const CFixedPoint2& point : path->points) {
            const Point p = in_window(area, point + CFixedVector2(dx, dy));
            if (&point == path->points.data())
                MoveTo(p.h, p.v);
            else if (&point == &path->points.back() || std::hypot(p.h - drawn.h, p.v - drawn.v) >= kShortest)
                LineTo(p.h, p.v);
            GetPen(&drawn);
        }
    }
    xor_frisket_queue(area, &path->holes, dx, dy);
}

void xor_frisket_queue(UmbrEditArea& area, const queue* paths, Fixed dx, Fixed dy) {
    for (const frisket* path : listed<const frisket>(*paths))
        xor_frisket(area, path, dx, dy);
}

void xor_frisket_rect(UmbrEditArea& area, const Rect* r) {
    const DrawingOverPicture drawing(area);
    PenMode(patXor);
    // The temporary rectangle path lives until the statement ends, so its points remain valid
    // while they are drawn.
    draw_picture_polyline(area, std::unique_ptr<frisket>(make_rectangle_frisket(*r))->points);
}
