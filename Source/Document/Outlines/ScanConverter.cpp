// A pixel's coverage has two parts: the spans between the crossings on its row's top line, taken for the full height of
// the row, and for each edge in the row the signed area between it and the row's bottom line. Together they are the
// mean winding number of the pixel, to which the fill rule is applied.
#include "Source/Document/Outlines/ScanConverter.h"

#include "Platform/Basics/Rounding.h"

#include <algorithm>

namespace {

// Edges are kept in units of 1/32768 pixel. With sides of at most 32767 pixels the far border
// stays below 2^30 and fits 32 bits.
constexpr int kShift = 15;
constexpr int32_t kPixel = 1 << kShift;
constexpr int32_t kNoEdge = -1;
constexpr int32_t kLargestSide = 32767;
constexpr int64_t kFarthest = int64_t{1} << 50;

// value * numerator / denominator; the product may not fit 64 bits.
int64_t scaled(int64_t value, int64_t numerator, int64_t denominator) {
    return static_cast<int64_t>(static_cast<double>(value) * static_cast<double>(numerator) /
                                static_cast<double>(denominator));
}

CScanConverter shared_converter;

} // namespace

// One converter is shared and holds the edges of one shape at a time, so a shape must be rendered
// before the next StartRender.
CScanConverterBase* const the_scan_converter = &shared_converter;

bool CScanConverterBase::AddEdge(float x1, float y1, float x2, float y2) {
    const auto wide = [](float value) { return RoundHalfEven<int64_t>(value * 65536.0); };
    return AddEdge(wide(x1), wide(y1), wide(x2), wide(y2));
}

// The ends are returned exactly, so edges that share a corner meet there, and a level edge never
// divides by zero.
int64_t CScanConverter::_ssegment::XAt(int64_t y) const {
    if (y <= fYMin) return fXTop;
    return y >= fYMax ? fXBottom : fXTop + scaled(fXBottom - fXTop, y - fYMin, fYMax - fYMin);
}

// Must come before the edges of each shape. An unusable size becomes 0 by 0, for which AddEdge
// refuses everything. The coverage row is not cleared here, because Render leaves it zeroed.
bool CScanConverter::StartRender(bool nonzero, int32_t width, int32_t height) {
    const bool usable = width > 0 && height > 0 && width <= kLargestSide && height <= kLargestSide;
    fNonZero = nonzero;
    fWidth = usable ? width : 0;
    fHeight = usable ? height : 0;
    fEdges.clear();
    fBuckets.assign(static_cast<size_t>(fHeight), kNoEdge);
    if (std::ssize(fCoverage) < fWidth) fCoverage.resize(static_cast<size_t>(fWidth));
    fFirstRow = fHeight;
    fEndRow = 0;
    return usable;
}

bool CScanConverter::AddEdge(int64_t x1, int64_t y1, int64_t x2, int64_t y2) {
    for (int64_t* value : {&x1, &y1, &x2, &y2})
        *value = std::clamp(*value, -kFarthest, kFarthest) >> 1;
    const bool down = y1 <= y2;
    if (!down) std::swap(x1, x2), std::swap(y1, y2);
    // Edges beyond the left or right border are kept, since their crossings still begin and end
    // spans in view.
    if (fHeight == 0 || y2 < 0 || y1 >> kShift >= fHeight) return false;

    const auto first_row = static_cast<int32_t>(std::max<int64_t>(y1 >> kShift, 0));
    fFirstRow = std::min(fFirstRow, first_row);
    fEndRow = std::max(fEndRow, static_cast<int32_t>(std::min<int64_t>((y2 >> kShift) + 1, fHeight)));
    // Edges that begin in the same row are chained by index, as pointers would not survive the
    // growth of the vector. An edge from 1.25 to 3.5 starts in row 1 and has the end row 4.
    fEdges.push_back({fBuckets[first_row], down, x1, y1, x2, y2});
    fBuckets[first_row] = static_cast<int32_t>(fEdges.size() - 1);
    return true;
}

bool CScanConverter::Render(void* context, SpanProcedure span) {
    if (fEdges.size() < 2) return false;
    fActive.clear();
    // Rows must go in order, because GetScan carries the active edges from one to the next. The
    // coverage is zeroed after each span, so the callback has to use it during the call.
    for (int32_t row = fFirstRow; row < fEndRow; ++row) {
        GetScan(row);
        if (fMinX >= fMaxX) continue;
        span(context, row, fMinX, fMaxX - fMinX, &fCoverage[fMinX]);
        std::fill(fCoverage.begin() + fMinX, fCoverage.begin() + fMaxX, 0);
    }
    return true;
}

void CScanConverter::GetScan(int32_t row) {
    const int64_t top = int64_t{row} << kShift;
    for (int32_t edge = fBuckets[row]; edge != kNoEdge; edge = fEdges[edge].fNext)
        fActive.push_back(edge);
    fMinX = fWidth;
    fMaxX = 0;
    fCrossings.clear();
    for (const int32_t index : fActive) {
        const _ssegment& edge = fEdges[index];
        // A corner on the top line counts once: for the edge that ends there.
        if (edge.fYMin < top) fCrossings.push_back({edge.XAt(top), edge.fDown ? -1 : 1});
        AccountSlice(edge, top);
    }
    FindSpans();
    ApplyFillRule();
    // An edge that ends exactly on the next row's top line stays for one more row, to give its
    // crossing there.
    std::erase_if(fActive, [&](int32_t index) { return fEdges[index].fYMax < top + kPixel; });
}

// Adds a trapezoid to each column that the edge passes within the row.
void CScanConverter::AccountSlice(const _ssegment& edge, int64_t row_top) {
    int64_t ya = std::max(edge.fYMin, row_top), yb = std::min(edge.fYMax, row_top + kPixel);
    const bool level = edge.fYMin == edge.fYMax;
    int64_t xa = edge.XAt(ya), xb = level ? edge.fXBottom : edge.XAt(yb);
    // Positive for an edge that runs to the right. For a clockwise square from 0.5 to 1.5
    // downwards, the top edge gives row 0 half a pixel; in row 1 the bottom edge takes back half
    // of the full height that the spans gave.
    const int sign = (xa < xb) == edge.fDown ? 1 : -1;
    if (xa > xb) std::swap(xa, xb), std::swap(ya, yb);
    const int64_t from = std::max<int64_t>(xa, 0), to = std::min(xb, int64_t{fWidth} << kShift);
    if (from >= to) return;

    const auto height_at = [&](int64_t x) {
        return (x == xa ? ya : x == xb ? yb : ya + scaled(yb - ya, x - xa, xb - xa)) - row_top;
    };
    int64_t y = height_at(from);
    for (int64_t x = from; x < to;) {
        const int64_t next_x = std::min((x | (kPixel - 1)) + 1, to), next_y = height_at(next_x);
        // Width times the mean height above the bottom line: a whole column crossed at mid-height
        // gets 32768 * 16384 >> 15 = 16384, half a pixel.
        fCoverage[x >> kShift] += sign * static_cast<Fixed>((next_x - x) * (kPixel - ((y + next_y) >> 1)) >> kShift);
        x = next_x, y = next_y;
    }
    AddExtents(static_cast<int32_t>(from >> kShift), static_cast<int32_t>((to + kPixel - 1) >> kShift));
}

void CScanConverter::FindSpans() {
    std::ranges::sort(fCrossings, {}, &Crossing::x);
    int32_t winding = 0;
    for (size_t i = 0; i + 1 < fCrossings.size(); ++i) {
        winding += fCrossings[i].turns;
        // The clamp keeps winding * kPixel within 2^29, and so in 32 bits.
        if (winding) RenderInside(fCrossings[i].x, fCrossings[i + 1].x, std::clamp(winding, -kPixel / 2, kPixel / 2));
    }
}

void CScanConverter::RenderInside(int64_t left, int64_t right, int32_t winding) {
    const int64_t end = int64_t{fWidth} << kShift;
    const auto from = static_cast<int32_t>(std::clamp<int64_t>(left, 0, end));
    const auto to = static_cast<int32_t>(std::clamp<int64_t>(right, 0, end));
    if (from >= to) return;
    const int32_t first = from >> kShift, last = (to - 1) >> kShift;
    Fixed* coverage = fCoverage.data();
    // The end columns first lose what the span leaves uncovered, then the loop gives every column
    // the whole. From 1.25 to 3.5, columns 1, 2 and 3 get 0.75, 1 and 0.5. It also holds when both
    // ends fall in one column.
    coverage[first] -= winding * (from - (first << kShift));
    coverage[last] -= winding * (((last + 1) << kShift) - to);
    for (int32_t column = first; column <= last; ++column)
        coverage[column] += winding * kPixel;
    AddExtents(first, last + 1);
}

// GetScan starts each row with an inverted range, so a row that nothing touches is skipped by
// Render.
void CScanConverter::AddExtents(int32_t first, int32_t end) {
    fMinX = std::min(fMinX, first);
    fMaxX = std::max(fMaxX, end);
}

void CScanConverter::ApplyFillRule() {
    Fixed* coverage = fCoverage.data();
    for (int32_t column = fMinX; column < fMaxX; ++column) {
        Fixed area = coverage[column] < 0 ? -coverage[column] : coverage[column];
        // Even-odd coverage repeats every two pixels' worth and folds back above one: 1.25 becomes
        // 0.75 and 2 becomes 0. Nonzero coverage stops at one. The final doubling turns it into
        // 16.16.
        if (!fNonZero) area &= 2 * kPixel - 1;
        if (area > kPixel) area = fNonZero ? kPixel : 2 * kPixel - area;
        coverage[column] = 2 * area;
    }
}
