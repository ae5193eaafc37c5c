/*
 * Turns contours and ovals into edges for a scan converter and blends the coverage it returns into
 * a picture or a mask. Each render goes through the same steps: StartArea cuts the target down to
 * what the shape touches and starts the converter, the segment functions add edges counted from
 * that area's corner, and Render calls a span procedure with a context that names target and
 * paint. The edges have to come between start and render, and must use the same area as the
 * target's view.
 */
#include "Source/Text/Outline/OutlineRender.h"

#include "Platform/Basics/Rounding.h"
#include "RIPLib/Source/Combine/ScanLineCombine.h"

#include <numbers>

namespace {

// A quarter of a pixel, because curves are evaluated after their transformation to the target.
constexpr Fixed kFlatness = kFixedOne / 4;

// Makes `part` a view of what the bounds touch of the target, and starts a render of that area.
template <typename Bucket>
bool StartArea(CScanConverterBase* sc, bool nonzero, CBounds bounds, const CAffine2D* xf, const Bucket& target,
               const CRect* clip, CRect& area, Bucket& part) {
    // On false nothing was started and `part` isn't set, so callers have to leave without
    // rendering.
    if (bounds.Null()) return false;
    xf->TransformBounds(&bounds);
    bounds.ConvertToRect(area);
    const CRect whole(0, 0, target.Height(), target.Width());
    area.Intersect(*clip);
    area.Intersect(whole);
    if (!sc->StartRender(nonzero, area.Width(), area.Height())) return false;
    target.SubSlice(&whole, &area, &part);
    return true;
}

CFixedVector2 ToCorner(const CRect* area) { return {-area->left * kFixedOne, -area->top * kFixedOne}; }

} // namespace

void RenderShapeIntoPicture(CScanConverterBase* sc, const CShape* shape, int16_t method, const CAffine2D* xf,
                            CPicture* picture, const CRect* clip) {
    CRect area;
    CPicture part;
    if (!StartArea(sc, !(shape->fFlags & kShapeEvenOdd), shape->fBounds, xf, *picture, clip, area, part)) return;
    ShapeSegments(sc, the_bezier_evaluator, shape, xf, &area);
    PictureSpans spans{&part, shape->fFillColor, shape->fFillOpacity, method};
    sc->Render(&spans, scanproc);
}

void RenderShapeIntoMask8(CScanConverterBase* sc, const CShape* shape, const CAffine2D* xf, CMask8* mask,
                          const CRect* clip) {
    CRect area;
    CMask8 part;
    if (!StartArea(sc, !(shape->fFlags & kShapeEvenOdd), shape->fBounds, xf, *mask, clip, area, part)) return;
    ShapeSegments(sc, the_bezier_evaluator, shape, xf, &area);
    // Full opacity leads composite_mask8 into its direct branch, without a second multiplication.
    MaskSpans spans{&part, kFixedOne};
    sc->Render(&spans, scanprocmask8);
}

void RenderOvalIntoPicture(CScanConverterBase* sc, const CBounds* bounds, CPixel colour, Fixed opacity, int16_t method,
                           const CAffine2D* xf, CPicture* picture, const CRect* clip) {
    CRect area;
    CPicture part;
    if (!StartArea(sc, true, *bounds, xf, *picture, clip, area, part)) return;
    OvalSegments(sc, bounds, xf, &area);
    PictureSpans spans{&part, colour, opacity, method};
    sc->Render(&spans, scanproc);
}

void ShapeSegments(CScanConverterBase* sc, CBezierEvaluator* ev, const CShape* shape, const CAffine2D* xf,
                   const CRect* area) {
    CAffine2D to_area = *xf;
    to_area.Translate(ToCorner(area));
    // `p` is a copy, so the shape keeps its own points.
    const auto mapped = [&](CFixedPoint2 p) { return to_area.Transform(p), p; };
    const auto add = [&](const CFixedPoint2& a, const CFixedPoint2& b) { sc->AddEdge(a.x, a.y, b.x, b.y); };
    for (int32_t i = 0; i < shape->fCount; ++i) {
        const TControlPoint& from = (*shape)[i];
        // The remainder leads the last point back to the first; with 3 points, segment 2 runs from
        // point 2 to point 0.
        const CFixedPoint2 to = (*shape)[(i + 1) % shape->fCount].point;
        const auto at_an_end = [&](const CFixedPoint2& wing) { return wing == from.point || wing == to; };
        // An open contour is closed by a straight line, whatever its wings are, since a filled
        // area needs a closed edge.
        const bool closes = shape->fFlags & kShapeOpen && i == shape->fCount - 1;
        if (closes || (at_an_end(from.out_wing) && at_an_end(from.next_in_wing))) {
            add(mapped(from.point), mapped(to));
            continue;
        }
        const TControlPoint a{0, mapped(from.point), mapped(from.out_wing), mapped(from.next_in_wing)};
        const TControlPoint b{0, mapped(to), {}, {}};
        CBounds hull;
        BezierBounds(&a, &b, &hull);
        // A curve wholly above or below the area crosses none of its rows. One to the left has to
        // stay, as it decides whether the pixels to its right are inside.
        if (hull.min_y >> 16 >= area->Height() || hull.max_y < 0) continue;
        ev->Evaluate(a.point, a.out_wing, a.next_in_wing, b.point, kFlatness);
        const std::span<const CFixedPoint2> points = ev->GetBezier();
        for (size_t k = 1; k < points.size(); ++k)
            add(points[k - 1], points[k]);
    }
    // Holes go into the same render as their outline, for it is the fill rule over all edges
    // together that leaves them open.
    for (const CShape& child : shape->fChildren)
        ShapeSegments(sc, ev, &child, xf, area);
}

void OvalSegments(CScanConverterBase* sc, const CBounds* bounds, const CAffine2D* xf, const CRect* area) {
    CBounds box = *bounds;
    // Only the box is transformed, so a turning view changes the oval's size but doesn't tilt it.
    xf->TransformBounds(&box);
    box.Translate(ToCorner(area));
    if (box.Null() || box.min_y >> 16 >= area->Height() || box.max_y < 0) return;

    constexpr float kTurn = 2 * std::numbers::pi_v<float>;
    // The sum of two coordinates may exceed 32 bits, hence int64_t. Dividing by 2 * kFixedOne
    // halves it and turns it into pixels at once.
    const auto half = [](int64_t sum) { return static_cast<float>(sum) / (2 * kFixedOne); };
    const float cx = half(int64_t{box.min_x} + box.max_x), cy = half(int64_t{box.min_y} + box.max_y);
    const float rx = half(box.Width()), ry = half(box.Height());
    // The step of sqrt(0.5 / r) keeps each edge within about 1/16 pixel of the curve. A radius of
    // 50 gives a step of 0.1 and 62 edges; the limits are 8 and 300.
    const int count = std::clamp(Truncate(kTurn / std::sqrt(0.5f / std::max(rx, ry))), 8, 300);
    float x = cx + rx, y = cy, angle = 0;
    for (int k = 1; k <= count; ++k) {
        // The last edge ends at angle 0 exactly, so that the outline closes in spite of the
        // rounding in the summed angles.
        angle = k < count ? angle + kTurn / static_cast<float>(count) : 0;
        const float next_x = cx + rx * std::cos(angle), next_y = cy + ry * std::sin(angle);
        sc->AddEdge(x, y, next_x, next_y);
        x = next_x, y = next_y;
    }
}

void scanproc(void* picture_spans, int32_t y, int32_t x, int32_t count, Fixed* coverage) {
    // The context must be the type cast to here, so this procedure goes only with PictureSpans, as
    // scanprocmask8 does with MaskSpans.
    const auto& spans = *static_cast<PictureSpans*>(picture_spans);
    composite_flat_color(spans.method, spans.opacity, spans.target->RowPointer(y) + x, spans.colour, coverage,
                         static_cast<int16_t>(count));
}

void scanprocmask8(void* mask_spans, int32_t y, int32_t x, int32_t count, Fixed* coverage) {
    const auto& spans = *static_cast<MaskSpans*>(mask_spans);
    composite_mask8(spans.opacity, spans.target->RowPointer(y) + x, coverage, count);
}

void composite_mask8(Fixed opacity, uint8_t* row, const Fixed* coverage, int32_t count) {
    for (int32_t i = 0; i < count; ++i) {
        const Fixed covered = std::clamp(coverage[i], 0, kFixedOne);
        // Half coverage on 100 adds half of the remaining 155, rounded to 78, and gives 178; the
        // value can't pass 255. In the other branch both factors are halved first, because a
        // product of two full 16.16 values doesn't fit 32 bits.
        row[i] = opacity == kFixedOne ? static_cast<uint8_t>(row[i] + ((covered * (255 - row[i]) + 0x8000) >> 16))
                                      : mixmask8(row[i], (covered >> 1) * (opacity >> 1) >> 14);
    }
}

// Works with 15 bits of coverage: 55 at half coverage becomes 55 + 100 = 155. Coverage outside 0
// to 1 is clamped, so the value never falls.
uint8_t mixmask8(uint8_t value, Fixed coverage) {
    return static_cast<uint8_t>(value + (((255 - value) * (std::clamp(coverage, 0, kFixedOne) >> 1) + 0x4000) >> 15));
}
