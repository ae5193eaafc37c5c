/*
 * Turns closed contours into rows of coverage from 0 to 255 within a clip, and hands each row to
 * the caller. FillContours finds the pixels touched and goes down them in bands of 32 rows,
 * sharing one Band. For each band the sums are cleared, the edges of all contours are added, and
 * only then are the rows summed up from left to right, since a pixel depends on everything to its
 * left.
 */
#include "Platform/Drawing/PathFiller.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr int kBandRows = 32;

// Adds up, for each pixel of a band of rows, how the area right of it changes at each edge; running sums along a row
// then give the winding number weighted by area.
class Band {
public:
    // Two spare columns: an edge standing at the right side writes to columns width and width + 1,
    // which are never read as pixels.
    explicit Band(int width) : width_(width), stride_(width + 2), sums_(static_cast<size_t>(stride_) * kBandRows) {}

    void clear() { std::fill(sums_.begin(), sums_.end(), 0.f); }
    float* row(int y) { return &sums_[static_cast<size_t>(y) * stride_]; }

    void addEdge(PathPoint a, PathPoint b) {
        if (a.y == b.y) return;
        float direction = 1;
        // From here a is the upper end; the direction remembers which way the edge ran, so
        // opposite edges cancel.
        if (a.y > b.y) std::swap(a, b), direction = -1;
        if (b.y <= 0 || a.y >= kBandRows) return;
        float slope = (b.x - a.x) / (b.y - a.y);
        auto xAt = [&](float y) { return a.x + (y - a.y) * slope; };
        // Only the part within the band's rows counts here; other bands take the rest.
        if (a.y < 0) a = {xAt(0), 0};
        if (b.y > kBandRows) b = {xAt(kBandRows), kBandRows};
        addClipped(a, b, direction);
    }

private:
    // What lies left or right of the band counts as if it stood at its side.
    void addClipped(PathPoint a, PathPoint b, float direction) {
        float right = static_cast<float>(width_);
        for (float side : {0.f, right})
            if ((a.x < side && b.x > side) || (a.x > side && b.x < side)) {
                // From (-4, 0) to (4, 8) the edge is split at (0, 4). The upper half then becomes
                // an upright edge at x 0, so it still counts for the pixels to its right.
                PathPoint middle{side, a.y + (side - a.x) * (b.y - a.y) / (b.x - a.x)};
                addClipped(a, middle, direction);
                addClipped(middle, b, direction);
                return;
            }
        a.x = std::clamp(a.x, 0.f, right);
        b.x = std::clamp(b.x, 0.f, right);
        addInside(a, b, direction);
    }

    void addInside(PathPoint a, PathPoint b, float direction) {
        // Cutting at a side can leave a piece without height, which would divide by zero below.
        if (b.y <= a.y) return;
        float slope = (b.x - a.x) / (b.y - a.y), x = a.x, right = static_cast<float>(width_);
        int last = std::min(kBandRows, static_cast<int>(std::ceil(b.y)));
        for (int y = static_cast<int>(a.y); y < last; ++y) {
            // The part of this row that the edge spans: from y 1.25 to 2.5 it is 0.75 in row 1 and
            // 0.5 in row 2.
            float height = std::min(y + 1.f, b.y) - std::max<float>(y, a.y);
            // Rounding could carry x just past a side and so outside the row's sums.
            float next = std::clamp(x + slope * height, 0.f, right);
            addRow(row(y), std::min(x, next), std::max(x, next), height * direction);
            x = next;
        }
    }

    static void addRow(float* row, float x0, float x1, float area) {
        float floor0 = std::floor(x0), ceil1 = std::ceil(x1);
        int i0 = static_cast<int>(floor0), i1 = static_cast<int>(ceil1);
        // Within one column the area is shared between it and the next: from 2.25 to 2.75, column
        // 2 gets half and column 3 the other half, so the running sum is 0.5 and then 1.
        if (i1 <= i0 + 1) {
            float middle = (x0 + x1) / 2 - floor0;
            row[i0] += area - area * middle;
            row[i0 + 1] += area * middle;
            return;
        }
        // Across several columns, s is the share of the height per column, and the shares add up
        // to the whole area. From 0.5 to 2.5 they are 0.0625, 0.4375, 0.4375 and 0.0625, giving
        // running sums of 0.0625, 0.5, 0.9375 and 1.
        float s = 1 / (x1 - x0), from = x0 - floor0, to = x1 - ceil1 + 1;
        float first = s * (1 - from) * (1 - from) / 2, last = s * to * to / 2;
        row[i0] += area * first;
        if (i1 == i0 + 2) {
            row[i0 + 1] += area * (1 - first - last);
        } else {
            float second = s * (1.5f - from);
            row[i0 + 1] += area * (second - first);
            for (int i = i0 + 2; i < i1 - 1; ++i)
                row[i] += area * s;
            row[i1 - 1] += area * (1 - (second + (i1 - i0 - 3) * s) - last);
        }
        row[i1] += area * last;
    }

    int width_, stride_;
    std::vector<float> sums_;
};

} // namespace

void FillContours(std::span<const Contour> contours, const Rect& clip, bool evenOdd, bool smooth,
                  const CoverageRow& row) {
    // Without points these stay crossed over, and the check below returns before a band is made.
    float top = 1e9f, bottom = -1e9f, left = 1e9f, right = -1e9f;
    for (const Contour& contour : contours)
        for (PathPoint p : contour.points) {
            top = std::min(top, p.y), bottom = std::max(bottom, p.y);
            left = std::min(left, p.x), right = std::max(right, p.x);
        }
    auto within = [](float value, int low, int high) {
        // Clamped while still a float, because converting one beyond the range of int is
        // undefined.
        return static_cast<int>(std::clamp(value, static_cast<float>(low), static_cast<float>(high)));
    };
    int y0 = within(std::floor(top), clip.top, clip.bottom), y1 = within(std::ceil(bottom), clip.top, clip.bottom);
    int x0 = within(std::floor(left), clip.left, clip.right), x1 = within(std::ceil(right), clip.left, clip.right);
    if (!(top < bottom) || y0 >= y1 || x0 >= x1) return;

    int width = x1 - x0;
    Band band(width);
    // Used again for each row, so the callback must take what it needs before it returns.
    std::vector<uint8_t> coverage(width);
    for (int y = y0; y < y1; y += kBandRows) {
        band.clear();
        for (const Contour& contour : contours) {
            const auto& points = contour.points;
            auto local = [&](PathPoint p) { return PathPoint{p.x - x0, p.y - y}; };
            // The last point is joined to the first, so contours needn't be closed by the caller.
            for (size_t i = 0; i < points.size(); ++i)
                band.addEdge(local(points[i]), local(points[i + 1 < points.size() ? i + 1 : 0]));
        }
        for (int v = 0; v < std::min(kBandRows, y1 - y); ++v) {
            const float* sums = band.row(v);
            float winding = 0;
            for (int i = 0; i < width; ++i) {
                winding += sums[i];
                float covered = std::fabs(winding);
                // The distance to the nearest even number: 1 stays 1, 2 gives 0 and 1.25 gives
                // 0.75.
                if (evenOdd) covered = std::fabs(covered - 2 * std::floor(covered / 2 + 0.5f));
                // Overlaps with a winding of 2 or more are simply full; half covered rounds to
                // 128, which counts as inside when not smooth.
                coverage[i] = static_cast<uint8_t>(std::min(covered, 1.f) * 255 + 0.5f);
            }
            if (!smooth)
                for (uint8_t& c : coverage)
                    c = c >= 128 ? 255 : 0;
            row(x0, y + v, width, coverage.data());
        }
    }
}
