/*
 * Finds, draws and follows the eight handles around selected reference layers, shapes and texts. A
 * press goes to item_with_handle, which picks item and handle, and then by the kind of item to the
 * text tool, the shapes or drag_reference. For a reference layer HandleDrag computes each
 * transform anew from the one at the press, and the handles alone are moved in exclusive or until
 * the release, when the transform is set and recorded. The handle number is an index into kSides
 * and the cursors, and its being odd or even tells sides from corners, so the order of these
 * tables must agree.
 */
#include "Source/CanvasOps/TransformHandles.h"

#include "Platform/Basics/FixMath.h"
#include "Platform/Basics/Rounding.h"
#include "Platform/Drawing/QuickDraw.h"
#include "Source/CanvasOps/Layers/LayerPixels.h"
#include "Source/CanvasOps/Layers/LayerWalk.h"
#include "Source/CanvasOps/ReferenceLayer.h"
#include "Source/CanvasOps/SavedStateGuard.h"
#include "Source/Dialogs/Cursors.h"
#include "Source/Document/Outlines/FloatGeometry.h"
#include "Source/Document/Outlines/Shape.h"
#include "Source/Document/Picture.h"
#include "Source/Document/Undo/StepCommands.h"
#include "Source/DocumentView/DocEvent.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/DocumentView/Overlays/Guides.h"
#include "Source/DocumentView/Redraw.h"
#include "Source/DocumentView/Tracking.h"
#include "Source/Palettes/PaletteDrawing.h"
#include "Source/Selections/FloatAndDrop.h"
#include "Source/Shapes/ShapeTransforms.h"
#include "Source/Text/TextLayer.h"
#include "Source/Text/TextTool.h"

#include <cmath>
#include <numeric>

namespace {

using FixedPlace = std::array<Fixed, 2>;
using Handles = std::array<FixedPlace, 8>;

// On which side of the middle each handle lies, across and down.
constexpr int kSides[8][2] = {{-1, 1}, {-1, 0}, {-1, -1}, {0, -1}, {1, -1}, {1, 0}, {1, 1}, {0, 1}};

// Bounds are left, top, right, bottom; -1 picks the first edge, 1 the last and 0 the middle
// between them: of 10 and 20 it makes (10 + 20) / 2 = 15. The sums are taken in 64 bits, because
// twice a large Fixed wouldn't fit into 32.
FixedPlace side_of(const Fixed* bounds, int across, int down) {
    const auto pick = [](int64_t first, int64_t last, int side) {
        return Fixed(((1 - side) * first + (1 + side) * last) / 2);
    };
    return {pick(bounds[0], bounds[2], across), pick(bounds[1], bounds[3], down)};
}

Handles handles_around(const Fixed* bounds) {
    Handles handles;
    for (int i = 0; i < 8; ++i)
        handles[i] = side_of(bounds, kSides[i][0], kSides[i][1]);
    return handles;
}

// On its outermost pixels.
Handles handles_around(const Rect& r) {
    // A rectangle from 10 to 20 has its handles at 10 and 19, as its right and bottom edges lie
    // just outside.
    const Fixed bounds[] = {r.left * kFixedOne, r.top * kFixedOne, (r.right - 1) * kFixedOne,
                            (r.bottom - 1) * kFixedOne};
    return handles_around(bounds);
}

// The transform is given apart from the layer, so that a drag can show handles for one that the
// layer hasn't got yet. They are placed around the source and then carried over, and so turn and
// slant with it.
Handles handles_of(const layer& reference, const ref_trans& t) {
    Handles handles = handles_around(reference_source(&reference)->bounds);
    for (FixedPlace& place : handles)
        reference_to_instance(&t, place.data());
    return handles;
}

Handles handles_of(const text_cruiser& text) { return handles_around(text.bounds); }

// Nothing for what is hidden or of another kind. A group that is all shapes is asked about before
// single shapes and uses its whole bounds, while a shape has finer ones in Fixed.
std::optional<Handles> handles_of(cruiser* item) {
    if (item->is_hidden()) return {};
    if (is_group_of_all_shapes(item)) return handles_around(item->bounds);
    if (const auto* path = dynamic_cast<shape*>(item)) return handles_around(path->bounds_fixed);
    if (const auto* text = dynamic_cast<text_cruiser*>(item)) return handles_of(*text);
    if (!is_reference_layer(item)) return {};
    return handles_of(*static_cast<layer*>(item), static_cast<layer*>(item)->ref_transform);
}

Rect square_at(const UmbrEditArea& area, const FixedPlace& place) {
    Point p;
    area.picture_fixed_to_window_point(place.data(), &p);
    // One pixel grown by three on each side makes a square of seven, measured in the window and so
    // equally large at any zoom: 100 gives 97 to 104.
    Rect square{p.v, p.h, static_cast<int16_t>(p.v + 1), static_cast<int16_t>(p.h + 1)};
    InsetRect(&square, -3, -3);
    return square;
}

// Painting the same handles again takes them away, so whoever draws them must erase with the very
// same places.
void xor_handles(const UmbrEditArea& area, const Handles& handles) {
    const DrawingOverPicture drawing(area);
    PenMode(patXor);
    for (const FixedPlace& place : handles) {
        const Rect square = square_at(area, place);
        PaintRect(&square);
    }
}

// What a drag from one place of the document to another makes of a transform; nothing for a place that is passed over.
struct HandleDrag {
    ref_trans before;
    // The first is in the source's own pixels and serves for scaling and slanting, the second lies
    // in the document and gives the centre for turning.
    Rect source, bounds;
    int handle;
    bool proportional;
    // Where the button went down, in the document; drag_reference fills it in after the rest.
    FixedPlace start;

    // Against the opposite side.
    std::optional<ref_trans> Scaled(FixedPlace now) const {
        // These are the true edges, without the pixel taken off for the handles, so that the
        // opposite edge itself stays in place.
        const Fixed edges[] = {source.left * kFixedOne, source.top * kFixedOne, source.right * kFixedOne,
                               source.bottom * kFixedOne};
        const auto& side = kSides[handle];
        const FixedPlace anchor = side_of(edges, -side[0], -side[1]);
        FixedPlace from = start, factor{kFixedOne, kFixedOne};
        // Both places go back into the source, so the layer is scaled along its own axes even when
        // it is turned. With the anchor at 0, a press at 100 and the pointer at 150 the factor is
        // 1.5; beyond the anchor it becomes negative and mirrors.
        instance_to_reference(&before, from.data());
        instance_to_reference(&before, now.data());
        // A handle in the middle of a side leaves the other axis at one. So does a press that
        // falls on the anchor, which would otherwise divide by zero.
        for (const int axis : {0, 1})
            if (side[axis] && from[axis] != anchor[axis])
                factor[axis] = FixedQuotient(now[axis] - anchor[axis], from[axis] - anchor[axis]);
        if (proportional && side[0] && side[1]) {
            // The longer side leads, as 0 for across and 1 for down; the other axis takes over its
            // size but keeps its own sign, so each can still be mirrored. For a source of 200 by
            // 100, factors of 1.5 and -1.2 become 1.5 and -1.5.
            const int leading = RectWidthOf(source) <= RectHeightOf(source);
            factor[!leading] = factor[!leading] < 0 ? -std::abs(factor[leading]) : std::abs(factor[leading]);
        }
        ref_trans t = before;
        // The scaling is about the anchor and not about the source point, so that point is moved
        // towards or away from the anchor first and then sent through the old transform to find
        // its new destination.
        FixedPlace corner{anchor[0] + FixedProduct(t.source_x - anchor[0], factor[0]),
                          anchor[1] + FixedProduct(t.source_y - anchor[1], factor[1])};
        reference_to_instance(&before, corner.data());
        t.dest_x = corner[0];
        t.dest_y = corner[1];
        // The factors act before the transform, so each belongs to a column: what x contributes to
        // both coordinates takes the first factor, what y contributes the second.
        for (Fixed* entry : {&t.forwards_xx, &t.forwards_yx})
            *entry = FixedProduct(*entry, factor[0]);
        for (Fixed* entry : {&t.forwards_xy, &t.forwards_yy})
            *entry = FixedProduct(*entry, factor[1]);
        return t;
    }

    // The dragged side follows the pointer, the opposite one stays.
    std::optional<ref_trans> Slanted(FixedPlace now) const {
        const auto& side = kSides[handle];
        // Negative for the left and top sides. With a width of 100, pulling the right side by 20
        // adds 0.2 per pixel, which is nothing at the left edge and 20 at the right.
        const int length = side[0] ? side[0] * RectWidthOf(source) : side[1] * RectHeightOf(source);
        if (length == 0) return {};
        const Fixed dx = now[0] - start[0], dy = now[1] - start[1];
        ref_trans t = before;
        (side[0] ? t.forwards_xx : t.forwards_xy) += dx / length;
        (side[0] ? t.forwards_yx : t.forwards_yy) += dy / length;
        // For the left or top side the whole layer moves along with the pointer, and the negative
        // length takes the same amount off again at the far side, which thus stays.
        if (length < 0) t.dest_x += dx, t.dest_y += dy;
        return t;
    }

    std::optional<ref_trans> Turned(FixedPlace now) const {
        const FixedPlace centre{(bounds.left + bounds.right) * (kFixedOne / 2),
                                (bounds.top + bounds.bottom) * (kFixedOne / 2)};
        // At the centre itself there is no direction to turn to.
        if (now == centre) return {};
        const Fixed angle =
            FixATan2(now[0] - centre[0], now[1] - centre[1]) - FixATan2(start[0] - centre[0], start[1] - centre[1]);
        // Turns one pair about the origin; both results are formed before either is stored, since
        // each needs both old values. Each column of the matrix is such a pair, and so is the
        // destination once the centre has been taken off.
        const auto turn = [cosine = FracCos(angle), sine = FracSin(angle)](Fixed& x, Fixed& y) {
            const auto times = [](Fixed value, Fract factor) { return Truncate(double(value) * factor / kFractOne); };
            std::tie(x, y) = std::pair(times(x, cosine) - times(y, sine), times(x, sine) + times(y, cosine));
        };
        ref_trans t = before;
        turn(t.forwards_xx, t.forwards_yx);
        turn(t.forwards_xy, t.forwards_yy);
        turn(t.dest_x -= centre[0], t.dest_y -= centre[1]);
        t.dest_x += centre[0];
        t.dest_y += centre[1];
        return t;
    }
};

// Only the handles follow; the layer is rendered at the release.
void drag_reference(const DocEvent& e, layer* item, int handle) {
    constexpr int kCursors[] = {kScaleLeftBottomCursor, kScaleWidthCursor, kScaleLeftTopCursor,     kScaleHeightCursor,
                                kScaleRightTopCursor,   kScaleWidthCursor, kScaleRightBottomCursor, kScaleHeightCursor};
    // Without the command key each handle scales; with it the corners turn and the sides slant.
    // The choice holds for the whole drag, as does the shift key.
    const int16_t command = !(e.modifiers & cmdKey) ? kScaleLayerCommand
                            : handle % 2            ? kSlantLayerCommand
                                                    : kTurnLayerCommand;
    Tessary::Umbrane::CCursor::set_cursor(command == kScaleLayerCommand ? kCursors[handle] : kRotateCursor);
    HandleDrag drag{
        item->ref_transform, reference_source(item)->bounds, item->bounds, handle, bool(e.modifiers & shiftKey), {}};
    e.area->window_point_to_picture_fixed(e.localPoint, drag.start.data());

    // The transform whose handles are on the screen now; empty until the pointer has left the
    // place of the press, so that a mere click changes nothing.
    std::optional<ref_trans> shown;
    const bool followed = track_in_area(*e.area, [&](Point local) {
        if (!shown && WinPoint(local) == e.localPoint) return;
        if (command != kTurnLayerCommand) snap_to_guides(e.canvas, &local);
        FixedPlace now;
        e.area->window_point_to_picture_fixed(local, now.data());
        std::optional<ref_trans> t = command == kScaleLayerCommand   ? drag.Scaled(now)
                                     : command == kSlantLayerCommand ? drag.Slanted(now)
                                                                     : drag.Turned(now);
        // The drag functions change the forward half alone, and its inverse is computed here. A
        // transform that has none or doesn't fit is passed over, and the last good one stays
        // shown.
        if (!t || !invert_transform(&*t) || !transform_fits(*t, drag.source)) return;
        if (shown) xor_handles(*e.area, handles_of(*item, *shown));
        xor_handles(*e.area, handles_of(*item, *(shown = t)));
    });
    if (!followed || !shown) return;
    // Erases the last handles before the layer is rendered.
    xor_handles(*e.area, handles_of(*item, *shown));
    if (set_reference_transform(item, *shown, item->ref_retain_mask, item->ref_interpolation, command))
        rec_set_transform(*item);
}

cruiser* item_with_handle(const UmbrEditArea& area, Point where, int16_t* handle) {
    for (cruiser* item : selected_floaters()) {
        const std::optional<Handles> handles = is_locked(item) ? std::nullopt : handles_of(item);
        if (!handles) continue;
        const auto distance = [&](const FixedPlace& place) {
            Point p;
            area.picture_fixed_to_window_point(place.data(), &p);
            return std::hypot(p.h - where.h, p.v - where.v);
        };
        // The top left and bottom right corners, whose midpoint is the middle of a turned layer
        // too.
        const FixedPlace &first = (*handles)[2], &last = (*handles)[6];
        // What is thin or small is moved where its middle is nearer.
        const double from_middle = distance({std::midpoint(first[0], last[0]), std::midpoint(first[1], last[1])});
        // Where squares overlap on a small item, a corner is preferred to a side, and of the
        // corners the earlier in this list.
        for (const int16_t code : {2, 4, 0, 6, 3, 1, 5, 7}) { // corners first
            const Rect square = square_at(area, (*handles)[code]);
            if (PtInRect(where, &square) && distance((*handles)[code]) < from_middle) return *handle = code, item;
        }
    }
    return nullptr;
}

} // namespace

// Only asks, for instance for a cursor, and starts no drag. The handle is left untouched when the
// answer is false.
bool rt_floater_hotspots(UmbrEditArea& area, const WinPoint& where, int16_t* handle) {
    return item_with_handle(area, where, handle);
}

bool draw_floater_handles(const UmbrEditArea& area, cruiser* item) {
    const std::optional<Handles> handles = handles_of(item);
    if (handles) xor_handles(area, *handles);
    return handles.has_value();
}

bool floater_handles_proc(const DocEvent& e) {
    int16_t handle = 0;
    cruiser* item = item_with_handle(*e.area, e.localPoint, &handle);
    if (!item) return false;
    if (item != e.canvas->current_layer && !consists_of_shapes(item)) { // scripts change the current one
        const SavedStateGuard guard(e.canvas);
        select_floater(e.canvas, item, {.record = true});
    }
    // Kept because the drag changes the bounds, and the place that the item has left must be
    // redrawn as well.
    const Rect before = item->bounds;
    if (auto* text = dynamic_cast<text_cruiser*>(item))
        text_handle_down(text, e, handle);
    else if (is_reference_layer(item))
        drag_reference(e, static_cast<layer*>(item), handle);
    else if (!(e.modifiers & cmdKey))
        shapes_adjust_down(e, handle);
    else
        handle % 2 ? shapes_skew_down(e, handle) : shapes_rot_down(e);
    // If the window no longer shows this area after the drag, nothing more of the event is
    // touched.
    if (UmbrEditArea::GetFromWindow(e.window) != e.area) return true;
    inval_picture_rect(e.canvas, &before);
    inval_floating_selection(e.canvas, e.canvas->current_layer);
    return true;
}
