// The closed contours of glyphs, as cubic curves.
#pragma once

#include "Source/Document/Outlines/FloatGeometry.h"

#include <functional>
#include <memory>
#include <span>
#include <vector>

struct shape;

using PointMapping = std::function<Vector2D(Vector2D)>;

struct DTCubic {
    Vector2D start, control1, control2, end;

    std::array<DTCubic, 2> Halves() const;
};

class DTBezierEvaluator {
public:
    // The curve as a polyline from its start to its end, good until the next call.
    std::span<const Vector2D> Evaluate(const DTCubic& curve, float tolerance);

private:
    void Flatten(const DTCubic& piece, float tolerance, int depth);

    std::vector<Vector2D> fPoints;
};

// A point, and the controls of the curve that leads to the next.
struct TShapePoint {
    Vector2D position, control1, control2;
};

// As seen on the screen.
enum class Winding : uint8_t { clockwise, anticlockwise };

struct DTShape {
    std::vector<TShapePoint> points;
    std::vector<DTShape> children; // holes

    DTCubic Segment(size_t i) const;
    double Area() const; // of the contour alone; positive when it runs clockwise
    Winding BoundaryOrientation() const { return Area() > 0 ? Winding::clockwise : Winding::anticlockwise; }
    void ReverseBoundary();
    void Orient(Winding direction); // children run against their parent
    bool PtInside(Vector2D p) const;
    // Of all points and controls, which hold the curves between them.
    DTBounds MappedBounds(const PointMapping& map) const;
    // A filled vector shape, linked nowhere; null when memory runs out. The method is one of layers.
    std::unique_ptr<shape> ConvertToShape(const PointMapping& map, uint32_t colour, float opacity,
                                          int16_t method) const;
};

// How the edge from `last` to `point` crosses the ray from `test` to the right: 1 upwards, -1 downwards, or 0.
int findcrossing(Vector2D test, Vector2D point, Vector2D last);

uint16_t stored_opacity(float opacity); // as shapes and layers keep it
