/*
 * Turns lines, rounded rectangles, polygons and sectors into regions by finding the covered span
 * of each pixel row. Lines and rounded rectangles fill a list of spans that fromRows hands to a
 * RegionBuilder from the top down, while frames and polygons feed a builder directly, one band per
 * row. A sector is a polygon cut by its rectangle.
 */
#include "Platform/Drawing/ShapeRegions.h"

#include "Platform/Drawing/RegionBuilder.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

struct Span {
    int left = 0, right = 0;
    bool empty() const { return left >= right; }
};

// Row i of the list becomes the band from top + i to top + i + 1, so the list must have an entry
// for each row, without gaps.
Region fromRows(int top, std::span<const Span> rows) {
    RegionBuilder builder;
    for (size_t i = 0; i < rows.size(); ++i) {
        int y = top + static_cast<int>(i);
        builder.beginBand(y, y + 1);
        builder.addSpan(rows[i].left, rows[i].right);
    }
    return builder.take();
}

std::vector<Span> roundRectRows(const Rect& rect, int ovalWidth, int ovalHeight) {
    int width = RectWidthOf(rect), height = RectHeightOf(rect);
    if (width <= 0 || height <= 0) return {};
    // An oval size of zero gives ry = 0, so the loop below does not run, nothing is divided by
    // zero and the corners stay square.
    double rx = std::clamp(ovalWidth, 0, width) / 2.0, ry = std::clamp(ovalHeight, 0, height) / 2.0;
    std::vector<Span> rows(height, Span{rect.left, rect.right});
    // With an odd oval height the last pass reaches the oval's middle row: ry = 2.5 runs i = 0, 1,
    // 2.
    for (int i = 0; i < ry; ++i) {
        double y = (ry - i - 0.5) / ry;
        double reach = rx * std::sqrt(std::max(0.0, 1 - y * y));
        // The first pixel whose centre lies within reach of the oval's axis. For a 4 by 4 oval,
        // row 0 has y = 0.75 and reach = 1.32, so the inset is ceil(0.18) = 1; row 1 gets 0, and
        // the rows are 2, 4, 4, 2 pixels wide. The 1e-9 keeps rounding noise from pushing out a
        // centre that lies on the edge.
        int inset = std::max(0, static_cast<int>(std::ceil(rx - reach - 0.5 - 1e-9)));
        Span row{rect.left + inset, rect.right - inset};
        rows[i] = rows[height - 1 - i] = row;
    }
    return rows;
}

} // namespace

Region LineRegion(Point from, Point to, Point penSize) {
    if (penSize.h <= 0 || penSize.v <= 0) return {};
    // Starting from the upper end, or the left one on a level line, makes halves round alike for
    // both directions; it also keeps dy from being negative.
    if (std::pair(from.v, from.h) > std::pair(to.v, to.h)) std::swap(from, to);
    int dx = to.h - from.h, dy = to.v - from.v;
    Rect box;
    SetRect(&box, std::min(from.h, to.h), from.v, std::max(from.h, to.h) + penSize.h, to.v + penSize.v);
    if (dx == 0 || dy == 0) return Region(box);

    // The points of each row, then the pen under them: neighbouring rows touch, so that their union is one span.
    std::vector<Span> points(dy + 1, Span{32767, -32768});
    auto add = [&](int x, int row) {
        points[row].left = std::min(points[row].left, x);
        points[row].right = std::max(points[row].right, x + penSize.h);
    };
    // Nearest whole number, with halves going up. The products need 64 bits because both factors
    // can pass 16 bits.
    auto rounded = [](int64_t a, int64_t b) { return static_cast<int>((2 * a + b) / (2 * b)); }; // both positive
    int step = dx < 0 ? -1 : 1, wide = std::abs(dx);
    // Steps along the longer axis, so that no column or row is skipped. From (0, 0) to h = 4, v =
    // 2 the columns 0 to 4 fall in rows 0, 1, 1, 2, 2.
    if (wide > dy)
        for (int i = 0; i <= wide; ++i)
            add(from.h + step * i, rounded(int64_t{i} * dy, wide));
    else
        for (int i = 0; i <= dy; ++i)
            add(from.h + step * rounded(int64_t{i} * wide, dy), i);
    if (penSize.v == 1) return fromRows(from.v, points);

    // A pen penSize.v tall carries each point row down over that many rows. With dy = 2 and a pen
    // 3 tall there are 5 rows, and row 3 is covered by point rows 1 and 2.
    std::vector<Span> rows(dy + penSize.v);
    for (int i = 0; i < static_cast<int>(rows.size()); ++i) {
        // The points move one way, so the first and last row that reach here bound the span.
        const Span &first = points[std::max(0, i - penSize.v + 1)], &last = points[std::min(i, dy)];
        rows[i] = {std::min(first.left, last.left), std::max(first.right, last.right)};
    }
    return fromRows(from.v, rows);
}

Region RoundRectRegion(const Rect& rect, int ovalWidth, int ovalHeight) {
    return fromRows(rect.top, roundRectRows(rect, ovalWidth, ovalHeight));
}

Region RoundRectFrame(const Rect& rect, int ovalWidth, int ovalHeight, Point penSize) {
    int w = std::max<int>(0, penSize.h), h = std::max<int>(0, penSize.v);
    std::vector<Span> outer = roundRectRows(rect, ovalWidth, ovalHeight);
    Rect inside = rect;
    InsetRect(&inside, w, h);
    std::vector<Span> inner = roundRectRows(inside, std::max(0, ovalWidth - 2 * w), std::max(0, ovalHeight - 2 * h));
    RegionBuilder builder;
    int height = static_cast<int>(outer.size());
    for (int i = 0; i < height; ++i) {
        builder.beginBand(rect.top + i, rect.top + i + 1);
        Span hole;
        // The inner shape starts h rows down and is 2 * h rows shorter, so this test also keeps i
        // + h within outer.
        if (i >= h && i - h < static_cast<int>(inner.size())) {
            hole = inner[i - h];
            // A pixel stays in the hole only if the pixels w to its left and right and h above and
            // below it are still in the outer shape. This keeps the border at least as thick as
            // the pen on the curves.
            hole.left = std::max({hole.left, outer[i].left + w, outer[i - h].left, outer[i + h].left});
            hole.right = std::min({hole.right, outer[i].right - w, outer[i - h].right, outer[i + h].right});
        }
        if (hole.empty()) {
            builder.addSpan(outer[i].left, outer[i].right);
        } else {
            builder.addSpan(outer[i].left, hole.left);
            builder.addSpan(hole.right, outer[i].right);
        }
    }
    return builder.take();
}

Region PolygonRegion(std::span<const std::vector<Point>> contours) {
    struct Edge {
        int top, bottom;
        Point from;
        double slope;
    };
    std::vector<Edge> edges;
    for (const auto& contour : contours)
        for (size_t i = 0; i < contour.size(); ++i) {
            Point a = contour[i], b = contour[(i + 1) % contour.size()];
            // Level edges cross no row centre. The others count from top up to but not including
            // bottom, so a vertex shared by two edges is not counted twice.
            if (a.v == b.v) continue;
            if (a.v > b.v) std::swap(a, b);
            edges.push_back({a.v, b.v, a, static_cast<double>(b.h - a.h) / (b.v - a.v)});
        }
    if (edges.empty()) return {};
    std::sort(edges.begin(), edges.end(), [](const Edge& a, const Edge& b) { return a.top < b.top; });

    RegionBuilder builder;
    std::vector<Edge> active;
    std::vector<double> crossings;
    size_t next = 0;
    for (int y = edges.front().top; next < edges.size() || !active.empty(); ++y) {
        // Jumps over empty rows between separate contours; the loop condition guarantees that an
        // edge is left when none is active.
        if (active.empty()) y = std::max(y, edges[next].top);
        while (next < edges.size() && edges[next].top <= y)
            active.push_back(edges[next++]);
        crossings.clear();
        for (const Edge& e : active)
            crossings.push_back(e.from.h + e.slope * (y + 0.5 - e.from.v));
        std::sort(crossings.begin(), crossings.end());
        builder.beginBand(y, y + 1);
        // A centre on either edge belongs to the shape, which keeps symmetric shapes symmetric.
        int end = -32768;
        for (size_t i = 0; i + 1 < crossings.size(); i += 2) {
            // Starting at the previous end keeps spans from overlapping when they share a
            // crossing. Crossings 1.5, 3.5, 3.5, 5.5 give 1 to 4 and then 4 to 6, although pixel 3
            // has its centre on both.
            int left = std::max(end, static_cast<int>(std::ceil(crossings[i] - 0.5)));
            end = std::max(left, static_cast<int>(std::floor(crossings[i + 1] - 0.5)) + 1);
            builder.addSpan(left, end);
        }
        // Edges that end at the next row must go before its crossings are taken, or the pairs
        // would no longer match.
        std::erase_if(active, [&](const Edge& e) { return e.bottom <= y + 1; });
    }
    return builder.take();
}

Region SectorRegion(const Rect& rect, int startAngle, int arcAngle) {
    if (arcAngle < 0) {
        startAngle += arcAngle;
        arcAngle = -arcAngle;
    }
    if (arcAngle == 0) return {};
    if (arcAngle >= 360) return Region(rect);
    // Angles follow the rectangle: 45 degrees point to its corner.
    double cx = (rect.left + rect.right) / 2.0, cy = (rect.top + rect.bottom) / 2.0;
    // The radii are the full width and height, twice what an inscribed oval has. The chords
    // between points 30 degrees apart therefore pass outside the rectangle's corners, and the
    // final intersection leaves just the two straight sides to cut it.
    double rx = std::max(1, RectWidthOf(rect)), ry = std::max(1, RectHeightOf(rect));
    std::vector<Point> wedge;
    auto add = [&](double x, double y) {
        Point p;
        SetPt(&p, static_cast<int>(std::lround(std::clamp(x, -32000.0, 32000.0))),
              static_cast<int>(std::lround(std::clamp(y, -32000.0, 32000.0))));
        wedge.push_back(p);
    };
    add(cx, cy);
    // The last step is shortened to end exactly on arcAngle: 70 degrees give 0, 30, 60, 70.
    for (int a = 0;; a = std::min(a + 30, arcAngle)) {
        double angle = (startAngle + a) * std::numbers::pi / 180;
        add(cx + rx * std::sin(angle), cy - ry * std::cos(angle));
        if (a == arcAngle) break;
    }
    return PolygonRegion(std::span(&wedge, 1)) & Region(rect);
}
