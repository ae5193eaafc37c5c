// What the oil brush and the mixer pad have in common: their points, the blending of paint with plain alpha (255
// covers), and the cutting of a stroke's quadrilaterals into rows.
#pragma once

#include "Platform/Basics/Rounding.h"
#include "RIPLib/Source/Raster/RasterTypes.h"

#include <algorithm>
#include <array>
#include <optional>

// A place or a direction.
struct gCRPoint {
    float x = 0;
    float y = 0;

    gCRPoint operator+(gCRPoint b) const { return {x + b.x, y + b.y}; }
    gCRPoint operator-(gCRPoint b) const { return {x - b.x, y - b.y}; }
    gCRPoint operator*(float k) const { return {x * k, y * k}; }
    gCRPoint operator/(float k) const { return {x / k, y / k}; }
    friend bool operator==(gCRPoint, gCRPoint) = default;
    float Length() const { return std::sqrt(x * x + y * y); }
    // Of length 1; what has no length has the other's direction.
    gCRPoint NormalizedOr(gCRPoint other) const { return Length() > 0 ? *this / Length() : other; }

    // A Catmull-Rom curve from c1 at t = 0 to c2 at t = 1.
    static gCRPoint Spline(gCRPoint c0, gCRPoint c1, gCRPoint c2, gCRPoint c3, float t);
};
inline gCRPoint Midpoint(gCRPoint a, gCRPoint b) { return (a + b) / 2; }

struct CColorMixTabletPoint {
    gCRPoint at;
    float pressure = 0;
    float tilt = 0;
    float bearing = 0;

    friend bool operator==(const CColorMixTabletPoint&, const CColorMixTabletPoint&) = default;
};

template <std::floating_point Real>
int32_t RoundReal(Real v) { // halves away from zero
    return Truncate(v >= 0 ? v + Real{0.5} : v - Real{0.5});
}
// A bell: 1 at 0, next to nothing at 1.
inline float Gauss(float x) { return std::exp(-(3.5f * x) * (3.5f * x) / 2); }

uint32_t gPixelBlend(uint32_t top, uint32_t bottom); // over a pixel that counts as opaque and keeps its top byte
uint32_t gPixelAlphaBlend(uint32_t top, uint32_t bottom);
// Between a layer's transparency and plain alpha.
inline uint32_t ToggleAlpha(uint32_t pixel) { return pixel ^ 0xFF000000; }
inline uint32_t WithAlpha(uint32_t pixel, int alpha) { return (pixel & 0xFFFFFF) | static_cast<uint32_t>(alpha) << 24; }

// The line across a flat brush, from its first side to its second.
struct BrushEdge {
    gCRPoint a, b;

    static BrushEdge Across(gCRPoint middle, gCRPoint direction, float half_width) {
        const gCRPoint side = gCRPoint{direction.y, -direction.x} * half_width;
        return {middle + side, middle - side};
    }
    BrushEdge operator+(gCRPoint by) const { return {a + by, b + by}; }
    BrushEdge operator-(gCRPoint by) const { return {a - by, b - by}; }
    float Length() const { return (b - a).Length(); }
};
std::optional<gCRPoint> DabSelfIntersect(const BrushEdge&, const BrushEdge&); // parallel edges never cross

// The last places of the pen, the newest first, and where the brush that follows them stands and heads.
struct BrushPath {
    std::array<gCRPoint, 4> history;
    bool primed = false;
    gCRPoint position, previous_position;
    gCRPoint direction, previous_direction; // of length 1, once the brush has moved

    void Aim(gCRPoint pen);    // follows the pen without painting
    void StepTo(gCRPoint dab); // to the next dab
    // Takes in a place of the pen. Answers in how many steps of about a pixel the piece of the curve that became known
    // is to be walked, with Along.
    int Extend(gCRPoint pen);
    gCRPoint Along(float t) const { return gCRPoint::Spline(history[3], history[2], history[1], history[0], t); }
    float Straightness() const { return (direction + previous_direction).Length(); } // 2 straight on, 0 straight back
    float LastStep() const { return (position - previous_position).Length(); }
};

// One row of a quadrilateral. Its ends fade where they are the stroke's outline, and are hard where the next
// quadrilateral joins.
struct QuadRow {
    struct End {
        float x = 0;
        gCRPoint uv;
        float anchor = 0; // where the ramp has no coverage
        float slope = 1;
    };
    End left, right;
    int begin = 0, full_begin = 0, full_end = 0, end = 0; // columns

    // x along the stroke from the old edge to the new one, y across it; both from 0 to 1.
    gCRPoint Texture(int x) const {
        const float width = right.x - left.x;
        const gCRPoint step = width < 0.0005f ? gCRPoint{} : (right.uv - left.uv) / width;
        const gCRPoint uv = left.uv + step * (static_cast<float>(x) - left.x);
        return {std::clamp(uv.x, 0.0f, 1.0f), std::clamp(uv.y, 0.0f, 1.0f)};
    }
    bool IsFull(int x) const { return x >= full_begin && x < full_end; }
    float Coverage(int x) const {
        if (IsFull(x)) return 1;
        const auto at = static_cast<float>(x);
        return std::clamp(x < full_begin ? (at - left.anchor) * left.slope : (right.anchor - at) * right.slope, 0.f,
                          1.f);
    }
};

// What a brush sweeps between two of its edges, within bounds.
class QuadScan {
public:
    QuadScan(const BrushEdge& from, const BrushEdge& to, const CRect& bounds);

    int first_row = 0, end_row = 0, first_column = 0, end_column = 0;
    bool Empty() const { return first_row >= end_row || first_column >= end_column; }
    QuadRow Row(int y) const;

private:
    struct Side {
        gCRPoint from, to;
        float run;   // columns for a row
        float slope; // coverage for a column
    };
    // The side whose line passes just outside a hard end; outward is -1 on the left, 1 on the right.
    const Side* SideBeside(QuadRow::End&, float y, float outward) const;

    BrushEdge edges_[2];
    Side sides_[2];
    int corner_rows_[2] = {};
};
