/*
 * Fills outlines and polygons and draws lines as pixels. Filling goes in passes over one shared
 * scan converter: Start sets the size of an area, AddEdge takes edges relative to its corner, and
 * Finish hands the coverage, run by run, to a painter that knows the target. A pass has to end
 * before the next begins, so a painter must not fill anything itself. Lines do without the
 * converter and mix straight into the picture.
 */
#include "Source/Text/Geometry/FloatRenderers.h"

#include "RIPLib/Source/Combine/ScanLineCombine.h"
#include "Source/Text/Geometry/SmoothLine.h"
#include "Source/Text/Outline/OutlineRender.h"

namespace {

constexpr float kTolerance = 0.25f;

bool Start(const CRect& area) { return the_scan_converter->StartRender(true, area.Width(), area.Height()); }

void AddEdge(Vector2D from, Vector2D to) { the_scan_converter->AddEdge(from.x, from.y, to.x, to.y); }

void Finish(const CRect& area, const SpanPainter& paint) {
    // The callback captures nothing, so the area and the painter reach it through this struct,
    // which lives only as long as the call.
    struct Context {
        const CRect& area;
        const SpanPainter& paint;
    } context{area, paint};
    the_scan_converter->Render(&context, [](void* own, int32_t y, int32_t x, int32_t count, Fixed* coverage) {
        const auto* to = static_cast<Context*>(own);
        // Leads from the area back to the target: where the area starts at 100, x 5 is pixel 105.
        to->paint(y + to->area.top, x + to->area.left, static_cast<int16_t>(count), coverage);
    });
}

void DTShapeSegments(const DTShape& contour, const PointMapping& map, const DTAffine2D& view, float height) {
    // One evaluator serves the holes too, since they are walked only after the lines of this
    // contour have been used.
    static DTBezierEvaluator evaluator;
    const auto place = [&](Vector2D p) { return view.Transform(map(p)); };
    Vector2D last = place(contour.points[0].position);
    for (size_t i = 0; i < contour.points.size(); ++i) {
        const DTCubic source = contour.Segment(i);
        // The start is the mapped end of the curve before, so the edges meet even where the
        // mapping jumps.
        const DTCubic curve{last, place(source.control1), place(source.control2), place(source.end)};
        last = curve.end;
        const auto [top, bottom] = std::minmax({curve.start.y, curve.control1.y, curve.control2.y, curve.end.y});
        // Controls enclose their curve, so none of it reaches the rows of the area. Curves to the
        // left or right are kept, as they still decide what lies inside the letter.
        if (top >= height || bottom < 0) continue;
        const std::span<const Vector2D> line = evaluator.Evaluate(curve, kTolerance);
        for (size_t k = 1; k < line.size(); ++k)
            AddEdge(line[k - 1], line[k]);
    }
    for (const DTShape& hole : contour.children)
        DTShapeSegments(hole, map, view, height);
}

// The mapping jumps where a curve begins, so that some pieces never get straight. The first cuts are made in any case:
// the middle of an S lies on its chord.
void AddTransformedLine(Vector2D from, Vector2D to, const PointMapping& map, float zoom, int depth,
                        std::vector<Vector2D>& out) {
    // Two rounds of cuts give at least 4 pieces a side, and twelve at most 4096.
    constexpr int kShallowest = 2, kDeepest = 12;
    const Vector2D middle = Midpoint(from, to), end = map(to);
    const bool bent = (Midpoint(map(from), end) - map(middle)).GetNorm() * zoom >= kTolerance;
    // Only the end is added, because the start is already there as the end of the piece before.
    if (depth >= kDeepest || (depth >= kShallowest && !bent)) return out.push_back(end);
    AddTransformedLine(from, middle, map, zoom, depth + 1, out);
    AddTransformedLine(middle, to, map, zoom, depth + 1, out);
}

} // namespace

SpanPainter FlatPainter(CPicture* target, CPixel colour, float opacity, int16_t method) {
    return [=](int32_t y, int32_t x, int16_t count, const Fixed* coverage) {
        composite_flat_color(method, FixedOpacity(opacity), target->RowPointer(y) + x, colour, coverage, count);
    };
}

// Letters may overlap, so each takes from what is still clear.
SpanPainter LayerPainter(CPicture* target) {
    return [target](int32_t y, int32_t x, int16_t count, const Fixed* coverage) {
        CPixel* row = target->RowPointer(y) + x;
        for (int i = 0; i < count; ++i) {
            // The top byte tells how much is still clear. Two letters that each cover half of a
            // clear pixel leave 127 and then 63 of 255.
            const uint32_t clear = row[i].Top() - ((row[i].Top() * coverage[i] + 0x8000) >> 16);
            row[i].Put(clear << 24 | (row[i].Get() & 0xFFFFFF));
        }
    };
}

SpanPainter MaskPainter(CMask8* target) {
    return [target](int32_t y, int32_t x, int16_t count, const Fixed* coverage) {
        composite_mask8(kFixedOne, target->RowPointer(y) + x, coverage, count);
    };
}

void DTRenderShapes(std::span<const DTShape> contours, const PointMapping& map, const DTAffine2D& view,
                    const CRect& area, const SpanPainter& paint) {
    if (!Start(area)) return;
    for (const DTShape& contour : contours)
        DTShapeSegments(contour, map, view.From(area), static_cast<float>(area.Height()));
    Finish(area, paint);
}

void DTRenderPolygon(std::span<const Vector2D> corners, const DTAffine2D& view, const CRect& clip,
                     const SpanPainter& paint) {
    DTBounds bounds;
    for (const Vector2D corner : corners)
        bounds.AddPoint(view.Transform(corner));
    // Only the part of the clip that the polygon can touch is scanned.
    CRect area = bounds.ConvertToRect();
    area.Intersect(clip);
    if (!Start(area)) return;
    const DTAffine2D local = view.From(area);
    for (size_t i = 0; i < corners.size(); ++i)
        AddEdge(local.Transform(corners[i]), local.Transform(corners[(i + 1) % corners.size()]));
    Finish(area, paint);
}

void DTRenderHollowRect(const DTBounds& box, Vector2D bars, const PointMapping& map, const DTAffine2D& view,
                        const CRect& clip, const SpanPainter& paint) {
    const float left = box.left + bars.x, right = box.right - bars.x;
    // The left and right bars include the corners, and the other two lie between them, since a
    // translucent painter would show a corner covered twice. In a box from 0 to 10 with bars of 2,
    // the top one goes from 2 to 8.
    const DTBounds sides[] = {{box.left, box.top, left, box.bottom},
                              {right, box.top, box.right, box.bottom},
                              {left, box.top, right, box.top + bars.y},
                              {left, box.bottom - bars.y, right, box.bottom}};
    for (const DTBounds& side : sides) {
        Quadrilateral corners = side.GetPoints();
        // Only the corners are mapped, so the sides of a bar stay straight however the mapping
        // bends.
        std::ranges::transform(corners, corners.begin(), map);
        DTRenderPolygon(corners, view, clip, paint);
    }
}

void DTRenderLines(std::span<const Vector2D> points, uint32_t colour, const DTAffine2D& view, CPicture* target,
                   const CRect& clip) {
    CAALine line;
    line.SetContext(target, &clip);
    // Nothing closes the line here: for a frame the first point has to come again at the end, as
    // TransformedOutline gives it.
    for (size_t i = 1; i < points.size(); ++i) {
        const Vector2D from = view.Transform(points[i - 1]), to = view.Transform(points[i]);
        line.LineTo(from.x, from.y, to.x, to.y, kFixedOne, colour);
    }
}

std::vector<Vector2D> TransformedOutline(const DTBounds& box, const PointMapping& map, float zoom) {
    const Quadrilateral corners = box.GetPoints();
    // The first corner is put in by hand and returns as the end of the last side, which makes at
    // least 17 points.
    std::vector<Vector2D> outline{map(corners[0])};
    for (size_t i = 0; i < corners.size(); ++i)
        AddTransformedLine(corners[i], corners[(i + 1) % corners.size()], map, zoom, 0, outline);
    return outline;
}
