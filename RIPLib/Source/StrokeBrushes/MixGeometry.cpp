/*
 * Holds the arithmetic of a painted stroke: pixels are blended, pen places become a smoothed path,
 * and the area between two brush edges is cut into rows. BrushPath keeps four pen places, and its
 * Extend makes known the piece of curve that Along then walks. QuadScan works out its sides,
 * middle corners and limits once, and Row reads them to give each row its texture coordinates and
 * fading ends. Row should be asked only of a scan that is not Empty, since its clamps need
 * first_column to be no greater than end_column.
 */
#include "RIPLib/Source/StrokeBrushes/MixGeometry.h"

gCRPoint gCRPoint::Spline(gCRPoint c0, gCRPoint c1, gCRPoint c2, gCRPoint c3, float t) {
    // The coefficients leave c1 at t = 0 and c2 at t = 1. The slope at c1 is half of c2 - c0, so
    // neighbouring pieces join without a kink.
    const gCRPoint cubic = c1 * 3 - c0 - c2 * 3 + c3, square = c0 * 2 - c1 * 5 + c2 * 4 - c3;
    return (((cubic * t + square) * t + (c2 - c0)) * t + c1 * 2) * 0.5f;
}

uint32_t gPixelBlend(uint32_t top, uint32_t bottom) {
    const auto alpha = static_cast<int>(top >> 24);
    if (alpha == 0) return bottom;
    if (alpha == 255) return top;
    const auto channel = [&](int shift) {
        const int over = top >> shift & 255, under = bottom >> shift & 255;
        // The + 1 makes up for dividing by 256 instead of 255, and equal channels stay unchanged.
        // For 200 over 100 at alpha 128 it is 101 * 128 >> 8 = 50, so 150.
        return static_cast<uint32_t>(under + ((over - under + 1) * alpha >> 8)) << shift;
    };
    return (bottom & 0xFF000000) | channel(16) | channel(8) | channel(0);
}

uint32_t gPixelAlphaBlend(uint32_t top, uint32_t bottom) {
    // Times 257 stretches 0 to 255 over the full 0 to 65535.
    const uint32_t over = (top >> 24) * 257, under = (bottom >> 24) * 257;
    if (over == 0) return bottom;
    if (over == 65535 || under == 0) return top;
    if (under == 65535) return gPixelBlend(top, bottom);
    const uint32_t alpha = under + ((65535 - under) * (over + 1) >> 16), showing = (65535 - over) * under >> 16;
    // Alpha cannot be 0 here, as a top without alpha has already returned. Two alphas of 128 give
    // 49279, thus 192 in the result, and an inverse of 341; channels 200 over 100 then come to
    // 167.
    const uint64_t inverse = 0x01010101 / alpha;
    const auto channel = [&](int shift) {
        const uint64_t sum = ((top >> shift & 255) * over + (bottom >> shift & 255) * showing) * inverse >> 24;
        return static_cast<uint32_t>(std::min<uint64_t>(sum, 255)) << shift;
    };
    return (alpha >> 8) << 24 | channel(16) | channel(8) | channel(0);
}

std::optional<gCRPoint> DabSelfIntersect(const BrushEdge& one, const BrushEdge& other) {
    const gCRPoint a = one.b - one.a, b = other.a - other.b, c = one.a - other.a;
    const float whole = a.y * b.x - a.x * b.y, on_one = b.y * c.x - b.x * c.y, on_other = a.x * c.y - a.y * c.x;
    // Compares with whole before any division, so either sign works: for whole = -4, a part of -1
    // lies inside, a quarter of the way along. Touching ends count as a crossing.
    const auto within = [whole](float part) { return part >= std::min(whole, 0.0f) && part <= std::max(whole, 0.0f); };
    if (whole == 0 || !within(on_one) || !within(on_other)) return {};
    return one.a + a * (on_one / whole);
}

void BrushPath::Aim(gCRPoint pen) {
    constexpr float kLeastMove = 0.901f, kDiagonal = 1.42f;
    if (!primed) history.fill(pen);
    primed = true;
    gCRPoint move = pen - position;
    // Measured from the brush and not from the last pen place, so that small moves add up until
    // they count.
    if (!(move.Length() > kLeastMove)) return;
    previous_position = position;
    previous_direction = direction;
    history = {pen, history[0], history[1], history[2]};
    // Two moves in a row of at most about a pixel's diagonal are taken for a stair. After (0, 0),
    // (1, 0) and (1, 1), the middle place becomes (0.5, 0.5) and the heading turns diagonal.
    if ((history[2] - history[1]).Length() < kDiagonal && (history[1] - history[0]).Length() < kDiagonal) {
        history[1] = Midpoint(history[2], history[0]); // a mouse goes in stairs
        move = history[0] - history[2];
    }
    // The brush stays one place behind the pen, because the newest place may still be smoothed by
    // the next.
    position = history[1];
    direction = move.NormalizedOr(direction);
}

void BrushPath::StepTo(gCRPoint dab) {
    previous_position = position;
    previous_direction = direction;
    direction = (dab - position).NormalizedOr(direction);
    position = dab;
}

int BrushPath::Extend(gCRPoint pen) {
    // The small addition keeps a length that rounding left just under a whole number from losing a
    // step.
    const int steps = Truncate((history[0] - history[1]).Length() + 0.0001f);
    if (steps < 2) {
        // Too short to walk: the newest place is replaced instead of pushed on, so the curve's
        // known end in history[1] stays put.
        history[0] = Midpoint(history[1], pen);
        return 0;
    }
    // The new piece runs from the old history[1], where the last one ended, to the midpoint. The
    // old history[0] is dropped.
    history = {pen, Midpoint(history[1], pen), history[1], history[2]};
    return steps;
}

namespace {

std::optional<float> RasterIntersectExtrapolate(gCRPoint a, gCRPoint b, float y) {
    if (a.y == b.y) return {};
    return (y - a.y) / (b.y - a.y) * (b.x - a.x) + a.x;
}

std::optional<float> RasterIntersect(gCRPoint a, gCRPoint b, float y) {
    if (y < std::min(a.y, b.y) || y > std::max(a.y, b.y)) return {};
    return RasterIntersectExtrapolate(a, b, y);
}

} // namespace

QuadScan::QuadScan(const BrushEdge& from, const BrushEdge& to, const CRect& bounds) : edges_{from, to} {
    const auto side = [](gCRPoint a, gCRPoint b) {
        // A side from (0, 0) to (6, 2) moves 3 columns a row, so its coverage rises by 1/3 a
        // column. Steep sides ramp over a single column.
        const float run = std::abs(b.y == a.y ? b.x - a.x : (b.x - a.x) / (b.y - a.y));
        return Side{a, b, run, run > 1 ? 1 / run : 1};
    };
    sides_[0] = side(from.a, to.a);
    sides_[1] = side(from.b, to.b);
    std::array ys{from.a.y, from.b.y, to.a.y, to.b.y};
    const auto [left, right] = std::minmax({from.a.x, from.b.x, to.a.x, to.b.x});
    // Leaves all limits at 0, so the scan is Empty and no NaN gets rounded to a row.
    if (!std::isfinite(ys[0] + ys[1] + ys[2] + ys[3] + left + right)) return;
    std::ranges::sort(ys);
    corner_rows_[0] = RoundReal(ys[1]);
    corner_rows_[1] = RoundReal(ys[2]);
    // Corners from y = 2 to y = 5 give rows 3, 4 and 5: the upper border is left to the neighbour
    // above, so a shared one is not painted twice.
    first_row = std::max(bounds.top, RoundReal(ys[0] + 0.5f));
    end_row = std::min(bounds.bottom, RoundReal(ys[3] + 0.5f));
    first_column = std::max(bounds.left, RoundReal(left - 0.5f));
    end_column = std::min(bounds.right, RoundReal(right + 0.5f));
}

const QuadScan::Side* QuadScan::SideBeside(QuadRow::End& end, float y, float outward) const {
    for (const Side& side : sides_) {
        const std::optional<float> x = RasterIntersectExtrapolate(side.from, side.to, y);
        const float beyond = x ? (*x - end.x) * outward : 0;
        // Only a line outside the end, and near enough for its ramp to reach this row, counts. The
        // end keeps its x and texture and takes just the ramp.
        if (beyond <= 0 || beyond > side.run + 0.5f) continue;
        end.anchor = *x;
        end.slope = side.slope;
        return &side;
    }
    return nullptr;
}

QuadRow QuadScan::Row(int row_number) const {
    const auto y = static_cast<float>(row_number);
    QuadRow row;
    const Side *left_side = nullptr, *right_side = nullptr;
    int crossings = 0;
    const auto cross = [&](gCRPoint a, gCRPoint b, float which, const Side* side) {
        const std::optional<float> x = RasterIntersect(a, b, y);
        if (!x || (crossings == 1 && *x == row.left.x)) return; // two lines through one corner count once
        const float along = (y - a.y) / (b.y - a.y);
        // On a side, the way along it is the texture's x; on an edge, it is the texture's y, and x
        // is 0 for the old edge or 1 for the new one.
        const QuadRow::End end{*x, side ? gCRPoint{along, which} : gCRPoint{which, along}, *x, side ? side->slope : 1};
        if (crossings == 0 || *x < row.left.x) row.left = end, left_side = side;
        if (crossings == 0 || *x > row.right.x) row.right = end, right_side = side;
        ++crossings;
    };
    for (const int i : {0, 1})
        cross(edges_[i].a, edges_[i].b, static_cast<float>(i), nullptr);
    // Edges go first, so sides are tried only while an end is still open.
    for (const int i : {0, 1})
        if (crossings < 2) cross(sides_[i].from, sides_[i].to, static_cast<float>(i), &sides_[i]);
    if (crossings < 2) return row;

    // Hard ends are rounded alike on the left and right, so two quadrilaterals that meet at x = 20
    // end and begin at column 20, with neither gap nor overlap.
    row.full_begin = row.begin = RoundReal(row.left.x - (left_side ? 0.5f : 0));
    row.full_end = row.end = RoundReal(row.right.x + (right_side ? 0.5f : 0));
    // The ramp of a side that ended in the last quadrilateral, or goes on in the next, reaches into this one.
    if (std::ranges::any_of(corner_rows_, [&](int64_t corner) { return std::abs(row_number - corner) <= 1; })) {
        if (!left_side) left_side = SideBeside(row.left, y, -1);
        if (!right_side) right_side = SideBeside(row.right, y, 1);
    }
    // Past the whole ramp: with the anchor at 10 and a run of 3, column 11 has a third of the
    // coverage and 13 has all of it, and full_begin is 15.
    if (left_side) row.full_begin = RoundReal(row.left.anchor + left_side->run + 1.5f);
    if (right_side) row.full_end = RoundReal(row.right.anchor - right_side->run - 1);
    // Each clamp relies on the one before, giving begin <= full_begin <= full_end <= end. Where
    // two ramps overlap in a narrow row, the full part becomes empty.
    row.begin = std::clamp(row.begin, first_column, end_column);
    row.end = std::clamp(row.end, row.begin, end_column);
    row.full_end = std::clamp(row.full_end, row.begin, row.end);
    row.full_begin = std::clamp(row.full_begin, row.begin, row.full_end);
    return row;
}
