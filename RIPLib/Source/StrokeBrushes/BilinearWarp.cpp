/*
 * Draws a quadrilateral so that places inside it show the matching places of a source. OutputWarp
 * splits the shape into quarters until two flat triangles can stand in for it, RenderTriangle
 * paints such a triangle tile by tile and again for its wrapped copies, and `fill` walks the
 * pixels and interpolates the place in the source. The source is a callback that gives colour and
 * amount for a place; cover and selection have their say on the amount before it is mixed in.
 */
#include "RIPLib/Source/StrokeBrushes/BilinearWarp.h"

#include "Platform/Basics/Rounding.h"
#include "RIPLib/Source/BrushEngine/StrokeState.h"
#include "RIPLib/Source/StrokeBrushes/Brush.h"
#include "RIPLib/Source/StrokeBrushes/BrushGeometry.h"

#include <cmath>

namespace {

constexpr float kFlatness = 0.1f; // pixels

CPoint2D between(CPoint2D a, CPoint2D b, float t) { return {std::lerp(a.x, b.x, t), std::lerp(a.y, b.y, t)}; }
WarpPoint between(const WarpPoint& a, const WarpPoint& b, float t) {
    return {between(a.at, b.at, t), between(a.source, b.source, t)};
}
// The first whole place not before this one. Used for both ends of a range, it gives a place on a
// shared edge to one side: with an edge at 4.0 one triangle stops after 3 and the other starts at
// 4.
int32_t up(float place) { return Truncate(std::ceil(place)); }

// Far from a parallelogram a quadrilateral can't be filled as two triangles.
bool is_twisted(CPoint2D a, CPoint2D b, CPoint2D c, CPoint2D d) {
    // Zero for a parallelogram, where a - b equals d - c. A square of 10 whose corner c is pulled
    // 2 pixels out gives 2.
    return std::hypot(c.x - d.x + a.x - b.x, c.y - d.y + a.y - b.y) >= kFlatness;
}

// A pixel belongs to the triangle when its place does; those on a shared edge to one of both.
template <typename Paint>
void fill(std::array<WarpPoint, 3> corners, const CRect& area, Paint paint) {
    std::ranges::stable_sort(corners, {}, [](const WarpPoint& p) { return p.at.y; });
    const auto& [top, middle, bottom] = corners;
    const auto at_row = [](const WarpPoint& a, const WarpPoint& b, int row) {
        const float height = b.at.y - a.at.y;
        return between(a, b, height > 0 ? (static_cast<float>(row) - a.at.y) / height : 0);
    };
    const int last = std::min(up(bottom.at.y), area.bottom), turn = up(middle.at.y);
    for (int row = std::max(up(top.at.y), area.top); row < last; ++row) {
        // The edge from top to bottom spans all the rows; the other side changes edges at the
        // middle corner.
        WarpPoint left = at_row(top, bottom, row);
        WarpPoint right = row < turn ? at_row(top, middle, row) : at_row(middle, bottom, row);
        if (left.at.x > right.at.x) std::swap(left, right);
        const float width = right.at.x - left.at.x;
        const int end = std::min(up(right.at.x), area.right);
        // With a width of 0 both ends round to the same column, so the division isn't reached.
        for (int column = std::max(up(left.at.x), area.left); column < end; ++column)
            paint(column, row, between(left.source, right.source, (static_cast<float>(column) - left.at.x) / width));
    }
}

} // namespace

void CBilinearWarpRenderer::Render(const std::array<WarpPoint, 4>& corners, const WarpSource& source,
                                   CRect& changed) const {
    OutputWarp(corners, source, changed, 0);
}

void CBilinearWarpRenderer::OutputWarp(const std::array<WarpPoint, 4>& q, const WarpSource& source, CRect& changed,
                                       int depth) const {
    constexpr int kDeepest = 6;
    // The source is tested too, for a plain parallelogram can show a bent piece of it. A split
    // leaves a quarter of the twist: 12 pixels become 3, 0.75, 0.19 and 0.05, flat after four
    // levels. kDeepest bounds the work to 4096 quadrilaterals.
    const bool twisted = is_twisted(q[0].at, q[1].at, q[2].at, q[3].at) ||
                         is_twisted(q[0].source, q[1].source, q[2].source, q[3].source);
    if (!twisted || depth == kDeepest) {
        RenderTriangle({q[0], q[1], q[3]}, source, changed);
        RenderTriangle({q[3], q[1], q[2]}, source, changed);
        return;
    }
    const WarpPoint top = between(q[0], q[1], 0.5f), right = between(q[1], q[2], 0.5f);
    const WarpPoint bottom = between(q[3], q[2], 0.5f), left = between(q[0], q[3], 0.5f);
    const WarpPoint centre = between(top, bottom, 0.5f);
    OutputWarp({q[0], top, centre, left}, source, changed, depth + 1);
    OutputWarp({top, q[1], right, centre}, source, changed, depth + 1);
    OutputWarp({left, centre, bottom, q[3]}, source, changed, depth + 1);
    OutputWarp({centre, right, q[2], bottom}, source, changed, depth + 1);
}

void CBilinearWarpRenderer::RenderTriangle(std::array<WarpPoint, 3> corners, const WarpSource& source,
                                           CRect& changed) const {
    PaintTarget painted(target_, document_);
    int16_t copy = 0;
    for (bool more = true; more;) {
        const auto [low_x, high_x] = std::minmax({corners[0].at.x, corners[1].at.x, corners[2].at.x});
        const auto [low_y, high_y] = std::minmax({corners[0].at.y, corners[1].at.y, corners[2].at.y});
        painted.ForTiles({up(low_y), up(low_x), up(high_y), up(high_x)}, TileUse::Change, [&](const PaintedTile& tile) {
            changed.Add(tile.area);
            fill(corners, tile.area, [&](int x, int y, CPoint2D place) {
                WarpPaint paint = source(place);
                if (paint.amount <= 0) return;
                if (running.cover && !override_depth) paint.amount = running.cover.Left(x, y, paint.amount);
                if (painted.selection) painted.selection.Weigh(x, y, {&paint.amount, 1});
                if (paint.stencil)
                    tile.MixByMethod(x, y, paint.color, paint.amount, *paint.stencil, painted);
                else
                    tile.Mix(x, y, paint.color, paint.amount);
            });
        });
        // Each corner starts from the same copy number, so that all three move to the same alias
        // and the triangle keeps its shape.
        const int16_t now = copy;
        for (WarpPoint& corner : corners) {
            copy = now;
            more = CBrush::NextWrapAroundAlias(copy, corner.at.x, corner.at.y, document_);
        }
    }
}
