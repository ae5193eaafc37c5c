#include "RIPLib/Source/StrokeBrushes/LineRenderer.h"

#include "Platform/Basics/Rounding.h"
#include "RIPLib/Source/PicDB/PictureDatabase.h"
#include "RIPLib/Source/StrokeBrushes/Brush.h"
#include "RIPLib/Source/StrokeBrushes/BrushGeometry.h"

#include <cmath>

namespace {

constexpr int kFull = 256; // a pixel's coverage

// How much of a pixel the line's first or last column covers. Where lines join, the two parts make a whole.
int plain_cap(int share, int covered) { return share * covered >> 8; }
int joint_cap(int share, int covered) {
    const int rest = kFull - ((kFull - covered) * share >> 8);
    return rest == 0 ? share : (65536 / rest * covered >> 8) * share >> 8;
}

// A line as a run along its longer direction: columns for flat lines, rows for steep ones. Each column has a band of at
// most three pixels.
class Run {
public:
    Run(LineEnd from, LineEnd to) {
        const CVector2D way = to.at - from.at;
        steep_ = !(std::abs(way.x) > std::abs(way.y));
        if (steep_) std::swap(from.at.x, from.at.y), std::swap(to.at.x, to.at.y);
        from.at.y += 0.5f, to.at.y += 0.5f;
        forward_ = from.at.x <= to.at.x;
        if (!forward_) std::swap(from, to);
        from_ = from, to_ = to;
        length_ = to.at.x - from.at.x;
        constexpr float kFar = 1e6f;
        if (!(length_ > 0 && length_ < kFar && std::abs(from.at.x) + std::abs(from.at.y) + std::abs(to.at.y) < kFar))
            return;
        slope_ = (to.at.y - from.at.y) / length_;
        half_ = static_cast<Fixed>(std::sqrt(1 + slope_ * slope_) * (kFixedOne / 2));
        first_ = static_cast<int>(Floor(from.at.x)), last_ = static_cast<int>(-Floor(-to.at.x)) - 1;
    }

    CRect area() const {
        if (first_ > last_) return nothing();
        const int64_t begin = middle(first_), end = DoubleTo16(to_.at.y);
        const auto top = static_cast<int32_t>((std::min(begin, end) - half_) >> 16);
        const auto bottom = static_cast<int32_t>((std::max(begin, end) + half_ + 0xFFFF) >> 16);
        return steep_ ? CRect(first_, top, last_ + 1, bottom) : CRect(top, first_, bottom, last_ + 1);
    }

    // Calls put(x, y, coverage, color) for the covered pixels of a part of the picture. A sample takes in all of them,
    // whatever their opacity.
    template <typename Put>
    void walk(const CRect& part, bool sample, const LinePaint& paint, Put put) const {
        const int begin = std::max(first_, steep_ ? part.top : part.left);
        const int end = std::min(last_, (steep_ ? part.bottom : part.right) - 1);
        const int low = steep_ ? part.left : part.top, high = steep_ ? part.right : part.bottom;
        const Fixed first_opacity = sample ? kFixedOne : DoubleToFixed(from_.opacity);
        const bool even = sample || (!paint && from_.opacity == to_.opacity && from_.color == to_.color);
        for (int column = begin; column <= end; ++column) {
            Fixed opacity = first_opacity;
            uint32_t color = from_.color;
            if (!even) {
                const float along = (static_cast<float>(column) - from_.at.x) / length_;
                opacity = DoubleToFixed(from_.opacity + (to_.opacity - from_.opacity) * along);
                if (column != first_) color = color_at(along);
                if (paint) paint(std::clamp(forward_ ? along : 1 - along, 0.0f, 1.0f), color, opacity);
            }
            if (opacity <= 0) continue;

            int row, shares[3];
            const int rows = band(column, row, shares);
            const bool at_end = column == first_ || column == last_;
            for (int i = 0; i < rows; ++i, ++row) {
                if (row < low || row >= high) continue;
                int share = shares[i];
                if (opacity < kFixedOne) share = static_cast<int>(int64_t{share} * opacity >> 16);
                if (at_end) share = capped(share, column);
                if (share > 0) steep_ ? put(row, column, share, color) : put(column, row, share, color);
            }
        }
    }

private:
    static CRect nothing() {
        CRect none;
        none.Nullify();
        return none;
    }
    static int64_t Floor(double value) { // without a call into the library
        const auto whole = static_cast<int64_t>(value);
        return whole - (static_cast<double>(whole) > value);
    }
    static int64_t DoubleTo16(double value) { return Floor(value * kFixedOne); }
    int64_t middle(int column) const { return DoubleTo16(from_.at.y + slope_ * (column - double{from_.at.x})); }

    // The rows under the line in one column, and their coverage.
    int band(int column, int& first_row, int* shares) const {
        const int64_t centre = middle(column), top = centre - half_, bottom = centre + half_;
        first_row = static_cast<int>(top >> 16);
        const auto last_row = static_cast<int>((bottom - 1) >> 16);
        // In halves of a pixel.
        const auto upper = static_cast<int>(((int64_t{first_row} + 1) * kFixedOne - top) >> 9);
        const auto lower = static_cast<int>((bottom - int64_t{last_row} * kFixedOne) >> 9);
        if (last_row - first_row < 2) {
            shares[0] = 2 * upper, shares[1] = 2 * lower;
            return last_row - first_row + 1;
        }
        // The line crosses these corners aslant.
        shares[0] = upper, shares[1] = std::min(255, static_cast<int>((bottom - top) >> 8)), shares[2] = lower;
        return 3;
    }

    int capped(int share, int column) const {
        const auto covered = [](float part) { return static_cast<int>(part * kFull); };
        if (column == first_) {
            const int part = covered(static_cast<float>(first_) + 1 - from_.at.x);
            share = forward_ ? joint_cap(share, part) : plain_cap(share, part);
        }
        if (column == last_) {
            const int part = covered(to_.at.x - static_cast<float>(last_));
            share = forward_ ? plain_cap(share, part) : joint_cap(share, part);
        }
        return share;
    }

    uint32_t color_at(float along) const {
        if (from_.color == to_.color) return from_.color;
        const auto between = [along](uint32_t a, uint32_t b, float most) {
            const float value = static_cast<float>(a) + (static_cast<float>(b) - static_cast<float>(a)) * along;
            return static_cast<uint32_t>(std::clamp(value + 0.5f, 0.0f, most));
        };
        if (override_depth) return between(from_.color, to_.color, 65535);
        const auto channel = [&](int shift) {
            return between(from_.color >> shift & 255, to_.color >> shift & 255, 255) << shift;
        };
        return channel(16) | channel(8) | channel(0);
    }

    LineEnd from_, to_; // in the order of their columns; x along the run, y across it
    bool steep_ = false, forward_ = true;
    float length_ = 0;
    double slope_ = 0;
    Fixed half_ = 0; // of the band's height
    int first_ = 0, last_ = -1;
};

// Where a bristle turns from mostly sideways to mostly up or down, the bands of both lines would leave a hole.
CPoint2D close_joint(CPoint2D from, CPoint2D to, const CLineState& previous) {
    if (previous.to.x != from.x || previous.to.y != from.y) return from;
    const CVector2D before = previous.to - previous.from, now = to - from;
    const auto rises = [](CVector2D v) { return v.x > 0 && v.y < 0 ? 1 : v.x < 0 && v.y > 0 ? -1 : 0; };
    const bool was_flat = std::abs(before.x) > std::abs(before.y), is_flat = std::abs(now.x) > std::abs(now.y);
    if (was_flat == is_flat || rises(before) == 0 || rises(before) != rises(now)) return from;
    return was_flat ? CPoint2D{from.x + now.x / now.y, from.y + 1} : CPoint2D{from.x + 1, from.y + now.y / now.x};
}

// The line itself and, given a document that repeats, its copies there.
template <typename Draw>
void for_all_copies(LineEnd from, LineEnd to, canvas* document, Draw draw) {
    int16_t copy = 0;
    for (;;) {
        draw(Run(from, to));
        if (!document) return;
        int16_t same = copy;
        if (!CBrush::NextWrapAroundAlias(copy, from.at.x, from.at.y, document)) return;
        CBrush::NextWrapAroundAlias(same, to.at.x, to.at.y, document);
    }
}

} // namespace

CAntiAliasedLine::CAntiAliasedLine(picture* target, canvas* document)
    : target_(target), document_(document), repeats_(glbFunc.view_document(document).wrap_on) {}

PaintTarget& CAntiAliasedLine::Painted() {
    std::optional<PaintTarget>& painted = override_depth ? depths_ : colors_;
    return painted ? *painted : painted.emplace(target_, document_);
}

void CAntiAliasedLine::Paint(LineEnd from, LineEnd to, const CLineState* previous, CRect& changed,
                             const LinePaint& paint) {
    if (previous) from.at = close_joint(from.at, to.at, *previous);
    PaintTarget& painted = Painted();
    const SelectionBelow& selection = painted.selection;
    for_all_copies(from, to, repeats_ ? document_ : nullptr, [&](const Run& run) {
        const CRect area = run.area();
        if (area.Null()) return;
        painted.ForTiles(area, TileUse::Change, [&](const PaintedTile& tile) {
            changed.Add(tile.area);
            run.walk(tile.area, false, paint, [&](int x, int y, int share, uint32_t color) {
                Fixed amount = std::min(share * 257, kFixedOne);
                if (selection) selection.Weigh(x, y, {&amount, 1});
                tile.Mix(x, y, color, amount);
            });
        });
    });
}

std::optional<uint32_t> CAntiAliasedLine::Sample(CPoint2D from, CPoint2D to) {
    uint64_t sums[3] = {}, weight = 0;
    PaintTarget& painted = Painted();
    const PictureView& view = painted.view;
    for_all_copies({from}, {to}, repeats_ ? document_ : nullptr, [&](const Run& run) {
        const CRect area = run.area();
        if (area.Null()) return;
        painted.ForTiles(area, TileUse::Read, [&](const PaintedTile& tile) {
            run.walk(tile.area, true, {}, [&](int x, int y, int share, uint32_t) {
                const auto part = static_cast<uint64_t>(share);
                uint32_t pixel = tile.Get(x, y);
                weight += part;
                if (override_depth || tile.is_mask()) {
                    sums[0] += part * pixel;
                    return;
                }
                int16_t t, r, g, b;
                if (pBSR->pick_up_underlying && pixel >> 24) {
                    uint32_t below = glbFunc.load_pixel_composited_below_floater(
                        document_, target_, static_cast<int16_t>(x + view.offset_h),
                        static_cast<int16_t>(y + view.offset_v));
                    glbFunc.pixel_combine(target_, &below, &pixel);
                    pixel = below;
                } else if (pixel >> 24 && pBSR->alter_transparency && trans_mask_decode(pixel, t, r, g, b)) {
                    pixel = static_cast<uint32_t>(r << 16 | g << 8 | b);
                }
                for (int i = 0; i < 3; ++i)
                    sums[i] += part * (pixel >> (8 * i) & 255);
            });
        });
    });
    if (weight == 0) return {};
    const auto mean = [&](int i) { return static_cast<uint32_t>((sums[i] + weight / 2) / weight); };
    return override_depth ? mean(0) : mean(2) << 16 | mean(1) << 8 | mean(0);
}
