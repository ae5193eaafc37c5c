/*
 * Measures, turns and converts closed contours of cubic curves. The area and the test for a point
 * inside walk the curves as short straight edges. The sign of the area tells the direction, by
 * which contours are reversed until holes run against their parent. For the document, a contour
 * and its holes are mapped, rounded to 16.16 and made into a shape with child shapes.
 */
#include "Source/Text/Geometry/FloatOutline.h"

#include "Platform/Basics/Rounding.h"
#include "Source/Document/Outlines/ShapeGeometry.h"

namespace {

// Visits the edges of the flattened contour.
void ForEachEdge(const DTShape& contour, const std::function<void(Vector2D from, Vector2D to)>& visit) {
    // Glyphs are measured at 36 units to the em, where hairlines are thinner than a unit.
    constexpr float kFlatness = 0.1f;
    // Each call has its own, since a line is good only until the next Evaluate and a visit might
    // walk another contour.
    DTBezierEvaluator evaluator;
    for (size_t i = 0; i < contour.points.size(); ++i) {
        const std::span<const Vector2D> line = evaluator.Evaluate(contour.Segment(i), kFlatness);
        for (size_t k = 1; k < line.size(); ++k)
            visit(line[k - 1], line[k]);
    }
}

} // namespace

std::array<DTCubic, 2> DTCubic::Halves() const {
    // Halving the sides of the control polygon three times over gives the middle of the curve: 0,
    // 0, 8, 8 splits into 0, 0, 2, 4 and 4, 6, 8, 8.
    const Vector2D l1 = Midpoint(start, control1), h = Midpoint(control1, control2), r2 = Midpoint(control2, end);
    const Vector2D l2 = Midpoint(l1, h), r1 = Midpoint(h, r2), middle = Midpoint(l2, r1);
    return {{{start, l1, l2, middle}, {middle, r1, r2, end}}};
}

std::span<const Vector2D> DTBezierEvaluator::Evaluate(const DTCubic& curve, float tolerance) {
    // The start goes in here, because Flatten adds only what follows it.
    fPoints.assign(1, curve.start);
    if (curve.start == curve.control1 && curve.control2 == curve.end)
        fPoints.push_back(curve.end);
    else
        Flatten(curve, tolerance, 1);
    return fPoints;
}

// The whole curve is always split: the middle of an S lies on its chord.
void DTBezierEvaluator::Flatten(const DTCubic& piece, float tolerance, int depth) {
    // This allows at most 256 pieces of two edges each, even where a curve never gets flat enough.
    constexpr int kDeepest = 9;
    const auto [first, second] = piece.Halves();
    const Vector2D chord = piece.end - piece.start, out = first.end - piece.start;
    const float length = chord.GetNorm();
    // The distance of the curve's middle from the chord. A piece that ends where it began has no
    // chord, so the distance from its start counts.
    const float deviation = length > 0 ? std::abs(Determinant(chord, out)) / length : out.GetNorm();
    if (depth == 1 || (deviation >= tolerance && depth < kDeepest)) {
        Flatten(first, tolerance, depth + 1);
        Flatten(second, tolerance, depth + 1);
    } else {
        fPoints.push_back(first.end);
        fPoints.push_back(piece.end);
    }
}

DTCubic DTShape::Segment(size_t i) const {
    // The last point leads back to the first; i must be below the number of points.
    return {points[i].position, points[i].control1, points[i].control2, points[(i + 1) % points.size()].position};
}

double DTShape::Area() const {
    double sum = 0;
    // Twice the area, as a sum of cross products. With y pointing down, the square (0, 0), (1, 0),
    // (1, 1), (0, 1) gives 2 and runs clockwise.
    ForEachEdge(*this, [&](Vector2D from, Vector2D to) { sum += Determinant(from, to); });
    return sum / 2;
}

void DTShape::ReverseBoundary() {
    std::vector<TShapePoint> reversed;
    // Each curve is taken from its end, with its controls exchanged. Points 0, 1, 2 become 0, 2,
    // 1, so the contour still begins at the same place.
    for (size_t i = points.size(); i-- > 0;) {
        const DTCubic curve = Segment(i);
        reversed.push_back({curve.end, curve.control2, curve.control1});
    }
    points = std::move(reversed);
}

void DTShape::Orient(Winding direction) {
    if (BoundaryOrientation() != direction) ReverseBoundary();
    for (DTShape& child : children)
        child.Orient(direction == Winding::clockwise ? Winding::anticlockwise : Winding::clockwise);
}

bool DTShape::PtInside(Vector2D p) const {
    int turns = 0;
    ForEachEdge(*this, [&](Vector2D from, Vector2D to) { turns += findcrossing(p, to, from); });
    // Turns the same way add up, so a contour that overlaps itself stays inside there. A hole
    // takes its area out, except where its own children fill it again.
    return turns != 0 && std::ranges::none_of(children, [p](const DTShape& hole) { return hole.PtInside(p); });
}

DTBounds DTShape::MappedBounds(const PointMapping& map) const {
    DTBounds bounds;
    for (const TShapePoint& point : points)
        for (const Vector2D p : {point.position, point.control1, point.control2})
            bounds.AddPoint(map(p));
    for (const DTShape& child : children)
        bounds.Add(child.MappedBounds(map));
    return bounds;
}

static bool is_third(fixed_pair from, fixed_pair control, fixed_pair to) {
    constexpr double kRounding = kFixedOne / 64.0;
    const auto near_third = [&](int axis) {
        // At a third, 3 * control equals 2 * from + to. Doubles are needed because three times a
        // Fixed can overflow; the tolerance comes to 1/192 of a pixel.
        return std::abs(3.0 * control[axis] - 2.0 * from[axis] - to[axis]) < kRounding;
    };
    return near_third(0) && near_third(1);
}

std::unique_ptr<shape> DTShape::ConvertToShape(const PointMapping& map, uint32_t colour, float opacity,
                                               int16_t method) const {
    const auto place = [&](Vector2D p) {
        p = map(p);
        return fixed_pair(Truncate(p.x * 65536.0 + 0.5), Truncate(p.y * 65536.0 + 0.5));
    };
    std::vector<control_point> records;
    for (const TShapePoint& point : points)
        records.push_back({kPointCurve, place(point.position), place(point.control1), place(point.control2)});
    // A letter's lines have controls, so that they bend along a curve. Where they stayed lines, they have none as a
    // shape: it keeps its straight edges when a corner is moved.
    for (size_t i = 0; i < records.size(); ++i) {
        control_point& from = records[i];
        const fixed_pair to = records[(i + 1) % records.size()].point;
        // The test is made on mapped points, so a line that the mapping has bent remains a curve.
        if (is_third(from.point, from.out_wing, to) && is_third(to, from.next_in_wing, from.point))
            from.out_wing = from.point, from.next_in_wing = to;
    }

    auto made = std::make_unique<shape>();
    if (!made->set_points(records)) return nullptr;
    made->kind = CruiserKind::Shape;
    made->shape_kind = kTextShape;
    made->flags = kCruiserFilled;
    made->set_method(false, method);
    made->keep_known_methods();
    made->fill_color = colour;
    made->fill_opacity = stored_opacity(opacity);
    made->stroke_opacity = stored_opacity(1);
    made->stroke_width = kFixedOne;
    made->miter_limit = 4 * kFixedOne; // who gives letters an outline wants their corners, but no thorns on an M
    // The list takes over each hole; one that could not be made is left out.
    for (const DTShape& child : children)
        if (auto hole = child.ConvertToShape(map, colour, opacity, method))
            insqueue(made->children.prev, hole.release());
    // The mapping may mirror a letter, so its direction is settled anew on the mapped points.
    orient_shape(made.get(), kPathClockwise);
    shape_bounds(made.get());
    return made;
}

int findcrossing(Vector2D test, Vector2D point, Vector2D last) {
    const bool upwards = last.y > point.y;
    const Vector2D low = upwards ? last : point, high = upwards ? point : last;
    // The upper end of an edge does not count and the lower one does. Where two edges continue
    // downwards through a corner, a ray at its height meets them once, and level edges are never
    // met.
    if (test.y <= high.y || test.y > low.y) return 0;
    return Determinant(test - low, high - low) > 0 ? (upwards ? 1 : -1) : 0;
}

// An opacity of 1 would be 65536, which does not fit 16 bits, and is kept as 65535; 0.5 gives
// 32768. It must not be negative.
uint16_t stored_opacity(float opacity) { return static_cast<uint16_t>(std::min(opacity * 65536 + 0.5f, 65535.f)); }
