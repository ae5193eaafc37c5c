/*
 * Adds to or cuts the sides of a picture without scaling what stays in it. Padding supplies the
 * mapping of places, the new bounds and the copying of planes, and ApplyToPicture, which it has
 * from Reshaping, is run with it for the document or for one layer. For the document the change is
 * committed here, and then layers, mosaic tiles and grids follow the shifted content. For a layer
 * nothing is committed here.
 */
#include "Source/CanvasOps/CanvasSizeEngine.h"

#include "Source/CanvasOps/CanvasSize.h"
#include "Source/CanvasOps/GeometryUndo.h"
#include "Source/CanvasOps/Layers/LayerPixels.h"
#include "Source/CanvasOps/Layers/LayerWalk.h"
#include "Source/CanvasOps/NewPlanes.h"
#include "Source/CanvasOps/Reshaping.h"
#include "Source/Distortion/Mosaic.h"
#include "Source/Document/Masks/LayerMasks.h"
#include "Source/Document/Outlines/PathPrimitives.h"
#include "Source/Document/Outlines/Shape.h"
#include "Source/Document/Picture.h"
#include "Source/Document/Undo/UndoItems.h"
#include "Source/Document/Undo/UndoPool.h"
#include "Source/Selections/FloatAndDrop.h"
#include "Source/Selections/FloaterPicking.h"
#include "Source/Selections/FloatingSelection.h"
#include "Source/Selections/Paths/SelectionPath.h"

namespace {

// A document's corner stays the origin, so that its content moves; a layer's content stays.
class Padding : public Reshaping {
public:
    Padding(const side_amounts& by, bool of_document)
        : by(by), dh(of_document ? by.left : 0), dv(of_document ? by.top : 0) {}
    Place Map(Place at) const override { return {at.x + dh, at.y + dv}; }

private:
    // With 10 added at the left and 20 at the right, 0 to 100 becomes 130 wide. A document's
    // centre comes to 0 - 10 + 10 + 65 = 65, giving 0 to 130; a layer's comes to 55, giving -10 to
    // 120.
    Rect NewBounds(const Rect& r, const cruiser&) const override {
        const double width = RectWidthOf(r) + by.left + by.right, height = RectHeightOf(r) + by.top + by.bottom;
        return rect_around({r.left - by.left + dh + width / 2, r.top - by.top + dv + height / 2}, width, height);
    }
    bool Fill(const picture*, const plane_work& work) override {
        Rect kept = work.from_place;
        OffsetRect(&kept, dh, dv);
        // Having nothing in common with the new place means nothing to copy, which is no failure.
        if (!SectRect(&kept, &work.to_place, &kept)) return true;
        const Point corner{static_cast<int16_t>(work.to_area.top + kept.top - work.to_place.top),
                           static_cast<int16_t>(work.to_area.left + kept.left - work.to_place.left)};
        // The corner is worked out before this, because kept now turns into source coordinates.
        // Cutting 10 from the left of 0 to 100 leaves 0 to 90 here, which is read from columns 10
        // to 100.
        OffsetRect(&kept, work.from_area.left - work.from_place.left - dh,
                   work.from_area.top - work.from_place.top - dv);
        copy_plane_area(work.from, kept, work.to, corner);
        return true;
    }

    side_amounts by;
    int dh, dv;
};

void remove_what_lies_outside(canvas& doc) {
    // The rectangle is taken by value, since SectRect writes its result into it.
    const auto is_outside = [&](Rect r) { return !SectRect(&r, &doc.bounds, &r); };
    for (queue *at = doc.children.next, *next; at != &doc.children; at = next) {
        // The next entry is fetched first, as the current one may leave the queue.
        next = at->next;
        auto* item = static_cast<cruiser*>(at);
        if (!EmptyRect(&item->bounds) && is_outside(bounds_with_members(item))) kill_floater(&doc, item, true);
    }
    for (queue *at = doc.friskets.next, *next; at != &doc.friskets; at = next) {
        next = at->next;
        auto* path = static_cast<frisket*>(at);
        if (!is_outside(pixels_of_bounds(path->bounds))) continue;
        remqueue(path);
        freefrisket(path);
    }
}

} // namespace

bool do_canvas_size_on_background(GeometryChange& change, canvas& doc, const side_amounts& by, int16_t command) {
    if (!Padding(by, true).ApplyToPicture(change, doc)) return change.Fail();
    if (!change.Commit(kUndoReshaped, command)) return false;
    // Reached only after the commit, so that a failure returns before any layer, tile or grid has
    // been shifted.
    for (cruiser* item : listed<cruiser>(doc.children)) {
        add_undo_trans(item, by.left, by.top);
        add_delta_group(item, by.left, by.top);
    }
    translate_mosaic_tiles(&doc, by.left, by.top);
    doc.PadGrids(by.top, by.left, by.bottom, by.right);
    if (by.only_cuts()) remove_what_lies_outside(doc);
    return true;
}

bool do_canvas_size_on_floater(GeometryChange& change, layer& item, const side_amounts& by) {
    if (by.leave_nothing_of(item.bounds)) return true;
    return Padding(by, false).ApplyToPicture(change, item) || change.Fail();
}
