/*
 * Lights a band of pixels by the relief in a picture's depth planes. light_band cuts the band's
 * part of the picture into overlapping pieces, has canvas::ImageDepth composite the depth of a
 * piece at the picture's own size, and hands it to the tile rasteriser, which maps it into the
 * band through the real view. Pieces that the tile controls show to be level can be skipped before
 * any compositing. One depth buffer serves all pieces, so a piece must be rasterised before the
 * next is composited. A true result means that the work was interrupted.
 */
#include "Source/Document/Display/DepthDisplay.h"

#include "Frameworks/Renderer/Emap.h"
#include "Frameworks/Renderer/Renderer.h"
#include "Source/Core/Rectangles.h"
#include "Source/Document/Compositing/DepthStack.h"
#include "Source/Document/Display/BandPainter.h"
#include "Source/Document/Display/TileRasteriser.h"
#include "Source/Document/Display/TileWalk.h"
#include "Source/Document/LayerTree.h"
#include "Source/Document/Picture.h"
#include "Source/Document/Selection.h"

#include <algorithm>
#include <cmath>

namespace {

// Reads only the tile's control, so it is cheap. A tile that isn't constant counts as relief even
// if its pixels happen to be flat, which costs time but loses no lighting.
bool is_level(const IPictureDatabase& depth, int column, int row) {
    const ITileControl* control = depth.GetTileControl(row * depth.GetXTiles() + column);
    return control->IsConstant() && (control->GetConstValue() & 0xFFFF) == Renderer::kFlatDepth;
}

// Whether a picture has no relief in a rectangle of its own.
bool is_level(const picture& p, Rect r) {
    // Clipping comes first so that the tile indexes below stay within the plane.
    r = common_part(r, p.whole());
    if (!p.depth_plane.valid() || EmptyRect(&r)) return true;
    // Bottom and right are exclusive, hence the -1: a rectangle ending at kTileSide touches row 0
    // only.
    for (int row = r.top / kTileSide; row <= (r.bottom - 1) / kTileSide; ++row)
        for (int column = r.left / kTileSide; column <= (r.right - 1) / kTileSide; ++column)
            if (!is_level(*p.depth_plane, column, row)) return false;
    return true;
}

// The same for all that a document shows.
bool shows_no_relief(canvas& doc, const Rect& r) {
    if (!is_level(doc, r)) return false;
    CruiserIterator items(&doc.children, false, true);
    while (cruiser* item = items.next_item()) {
        if (item->is_hidden()) continue;
        // Selected items show displaced by the drag, so the rectangle is moved back instead: with
        // a drag of 10 to the right, column 50 shows the item's column 40.
        const Rect own = item->selected ? offset_rect(r, -drag_delta_x, -drag_delta_y) : r;
        if (Rect met; !SectRect(&own, &item->bounds, &met)) continue;
        const auto* pixels = dynamic_cast<const layer*>(item);
        if (pixels && !is_level(*pixels, offset_rect(own, -item->offset_h, -item->offset_v))) return false;
    }
    return true;
}

} // namespace

// Fills the buffer with rows packed at the band's width. Waiting input is tested only here at the
// start, so a piece once begun is finished.
bool canvas::ImageDepth(uint32_t* buffer, const Rect& band, const CanvasTransforms& view, bool may_stop,
                        picture* source) {
    if (may_stop && test_view_abort()) return true;
    const int columns = RectWidthOf(band), rows = RectHeightOf(band);
    Fixed corner[2]; // the view shows the picture at its own size
    view.window_point_to_picture_fixed({band.top, band.left}, corner);
    const Rect area = offset_rect({0, 0, static_cast<int16_t>(rows), static_cast<int16_t>(columns)}, corner[0] >> 16,
                                  corner[1] >> 16);
    composite_depth(source, area, {.v = drag_delta_y, .h = drag_delta_x}, buffer);
    // Paint that runs off the page has no edge there.
    if (area.top < 0) std::copy_n(buffer + columns, columns, buffer);
    // This follows the row copy so that the corner pixel, too, gets its value from the first pixel
    // on the page.
    for (int i = 0; i < rows && area.left < 0; ++i)
        buffer[i * columns] = buffer[i * columns + 1];
    return false;
}

bool light_band(canvas* doc, uint32_t* band_pixels, const Rect& band, const CanvasTransforms& view,
                uint32_t* depth_buffer, int32_t depth_pixels, bool may_stop) {
    const Rect lit = part_in_band(doc->whole(), band, view);
    if (EmptyRect(&lit)) return false;

    constexpr Fixed kNowhere[2] = {}, kUnturned[4] = {kFixedOne, 0, 0, kFixedOne};
    CanvasTransforms plain;
    plain.Init(kNowhere, kNowhere, kFixedOne, kUnturned);

    // Every pixel needs its left and upper neighbour, so pieces of the depth share a row and a column. They are narrow,
    // for most of a picture has no thick paint. A reduced view shows the mean slope of several pixels, so it also needs
    // what follows a piece.
    constexpr int kWidest = kTileSide / 2;
    const auto line_after = [](int place, int apart) { return (place / apart + 1) * apart; };
    Fixed a, b;
    view.window_to_picture.Fetch(&a, &b, nullptr, nullptr);
    // Picture pixels per window pixel, rounded up: 2 at half size, 1 at full size or larger,
    // whatever the rotation.
    const int beyond = static_cast<int>(std::ceil(std::hypot(a, b) / kFixedOne));
    const ReliefLight light(*doc->impasto);
    for (int left = lit.left - 1, right = 0; left < lit.right - 1; left = right - 1) {
        right = std::min<int>(line_after(left + 1, kWidest), lit.right);
        // The rows set aside here for what follows a piece keep width times height within
        // depth_pixels.
        const int width = std::min<int>(right + beyond, doc->width) - left, rows = depth_pixels / width - beyond;
        // A piece needs its shared row and at least one new one. With a single row, bottom - 1
        // would equal top and the loop below would never advance.
        if (rows < 2) return false;
        for (int top = lit.top - 1, bottom = 0; top < lit.bottom - 1; top = bottom - 1) {
            bottom = std::min<int>({line_after(top + 1, kTileSide), lit.bottom, top + rows});
            const Rect piece{static_cast<int16_t>(top), static_cast<int16_t>(left), static_cast<int16_t>(bottom),
                             static_cast<int16_t>(right)};
            if (light.keeps_level_colors && shows_no_relief(*doc, piece)) continue;
            const int end = std::min<int>(bottom + beyond, doc->height);
            const Rect known{piece.top, piece.left, static_cast<int16_t>(end), static_cast<int16_t>(left + width)};
            if (doc->ImageDepth(depth_buffer, known, plain, may_stop, doc)) return true;

            // Without the shared row and column, the inner rectangles meet exactly and no pixel is
            // lit twice.
            const Rect inner{static_cast<int16_t>(piece.top + 1), static_cast<int16_t>(piece.left + 1), piece.bottom,
                             piece.right};
            Rect part;
            view.picture_rect_to_window_rect(&inner, &part);
            part = common_part(part, band);
            Fixed position[2];
            view.window_point_to_picture_fixed({part.top, part.left}, position);
            // The pixels start one row and one column into the buffer, so the neighbours lie at
            // -width and -1. At the page's far edges fewer pixels follow than asked for, so the
            // real number is passed.
            const TileSource from{.pixels = depth_buffer + width + 1,
                                  .rect = inner,
                                  .stride = static_cast<int16_t>(width),
                                  .local = offset_rect(inner, -inner.left, -inner.top),
                                  .beyond = {.v = static_cast<int16_t>(known.bottom - piece.bottom),
                                             .h = static_cast<int16_t>(known.right - piece.right)},
                                  .lighting = &light};
            RasterizeTile(TileMode::Lighting, view.window_to_picture, part, position, from, {band_pixels, band},
                          nullptr, kFixedOne);
        }
    }
    return false;
}
