#include "RIPLib/Source/StrokeBrushes/LineRenderer.h"

#include "RIPLib/Source/BrushEngine/ResaturationWell.h"
#include "RIPLib/Source/BrushEngine/StrokeState.h"
#include "RIPLib/Source/PicDB/PictureDatabase.h"
#include "RIPLib/Source/Raster/RasterLibrary.h"
#include "RIPLib/Source/StrokeBrushes/Brush.h"

#include <cmath>
#include <vector>

namespace {

constexpr int kFull = 256; // a pixel's coverage

// How much of a pixel the line's first or last column covers. Where lines join, the two parts make a whole, however
// thin the paint is: fine lines would be dashed.
int plain_cap(int share, int covered) { return (share * covered + kFull / 2) >> 8; }
int joint_cap(int share, int covered) {
    const int before = plain_cap(share, kFull - covered);
    return before == kFull ? share : (share - before) * kFull / (kFull - before);
}

int64_t Floor(double value) { // without a call into the library
    const auto whole = static_cast<int64_t>(value);
    return whole - (static_cast<double>(whole) > value);
}
int64_t DoubleTo16(double value) { return Floor(value * kFixedOne); }

uint32_t value_between(uint32_t a, uint32_t b, float along, float most) {
    const float value = static_cast<float>(a) + (static_cast<float>(b) - static_cast<float>(a)) * along;
    return static_cast<uint32_t>(static_cast<int32_t>(std::min(std::max(value + 0.5f, 0.0f), most)));
}

bool goes_on(const CLineState& previous, CPoint2D from) { return previous.to.x == from.x && previous.to.y == from.y; }

// Where a bristle turns from mostly sideways to mostly up or down, the bands of both lines would leave a hole.
CPoint2D close_joint(CPoint2D from, CPoint2D to, const CLineState& previous) {
    if (!goes_on(previous, from)) return from;
    const CVector2D before = previous.to - previous.from, now = to - from;
    const auto rises = [](CVector2D v) { return v.x > 0 && v.y < 0 ? 1 : v.x < 0 && v.y > 0 ? -1 : 0; };
    const bool was_flat = std::abs(before.x) > std::abs(before.y), is_flat = std::abs(now.x) > std::abs(now.y);
    if (was_flat == is_flat || rises(before) == 0 || rises(before) != rises(now)) return from;
    return was_flat ? CPoint2D{from.x + now.x / now.y, from.y + 1} : CPoint2D{from.x + 1, from.y + now.y / now.x};
}

// Across which way a thick line begins: as the one before it ended, or its bends would have gaps and overlaps.
CVector2D way_of_cut(CPoint2D from, CPoint2D to, const CLineState* previous) {
    CVector2D way = to - from;
    way.Unitize();
    if (!previous || !goes_on(*previous, from)) return way;
    CVector2D before = previous->to - previous->from;
    before.Unitize();
    constexpr float kBend = 0.8f; // a sharper one is a corner
    return before.Dot(way) > kBend ? before : way;
}

} // namespace

// The pixels under a line, as a run along its longer direction: columns for flat lines, rows for steep ones. Each
// column has a band of at most three pixels. A ridge of thick paint is broader and slopes to both sides: the light
// would sparkle on each step of a narrow one.
class LineCoverage {
public:
    using Hairs = CAntiAliasedLine::Hairs;

    void DrawHairs(bool streaked, Hairs hairs) {
        if (streaked != streaked_ || hairs != hairs_) ends_.from.x = NAN;
        streaked_ = streaked, hairs_ = hairs;
    }
    // Thick lines begin across the way of the cut.
    void Cover(CPoint2D from, CPoint2D to, bool ridge, float thickness, CVector2D cut) {
        if (from.x == ends_.from.x && from.y == ends_.from.y && to.x == ends_.to.x && to.y == ends_.to.y &&
            ridge == ridge_ && thickness == thickness_ && cut.x == cut_.x && cut.y == cut_.y)
            return;
        ends_ = {from, to}, ridge_ = ridge, thickness_ = thickness, cut_ = cut;
        count_ = 0;
        area_.Nullify();
        if (!Orient(from, to)) return;
        if (thickness_ > 1) return ListThickLine();
        const int64_t begin = middle(first_), end = DoubleTo16(to_.y);
        const auto top = static_cast<int32_t>((std::min(begin, end) - half_) >> 16);
        const auto bottom = static_cast<int32_t>((std::max(begin, end) + half_ + 0xFFFF) >> 16);
        area_ = steep_ ? CRect(first_, top, last_ + 1, bottom) : CRect(top, first_, bottom, last_ + 1);
        ListPixels();
    }
    const CRect& area() const { return area_; }

    // Works out the colour and opacity of each column.
    void Shade(LineEnd from, LineEnd to, const LinePaint& paint) {
        if (!forward_) std::swap(from, to);
        const auto columns = static_cast<size_t>(end_ - begin_);
        opacities_.resize(columns), colors_.assign(columns, from.color), alongs_.resize(columns);
        for (size_t i = 0; i < columns; ++i)
            alongs_[i] = (static_cast<float>(begin_ + static_cast<int>(i)) - from_.x) / length_;
        if (thickness_ > 1) // whose ends reach beyond
            for (float& along : alongs_)
                along = std::clamp(along, 0.0f, 1.0f);
        for (size_t i = 0; i < columns; ++i)
            opacities_[i] = DoubleToFixed(from.opacity + (to.opacity - from.opacity) * alongs_[i]);
        if (from.color != to.color) BlendColors(from.color, to.color);
        if (!paint) return;
        for (size_t i = 0; i < columns; ++i)
            paint(std::clamp(forward_ ? alongs_[i] : 1 - alongs_[i], 0.0f, 1.0f), colors_[i], opacities_[i]);
    }

    // Calls put(x, y, coverage, color) for the shaded pixels in a part of the page.
    template <typename Put>
    void ForShaded(const CRect& part, Put put) const {
        const Fixed* opacities = opacities_.data();
        const uint32_t* colors = colors_.data();
        ForPixels(part, [&](const Pixel& pixel) {
            const int share = (pixel.share * std::clamp(opacities[pixel.column], 0, kFixedOne) + kFixedOne / 2) >> 16;
            if (const int left = capped(share, pixel); left > 0) put(pixel.x, pixel.y, left, colors[pixel.column]);
        });
    }
    // Calls take(x, y, coverage) for all of them, whatever their opacity.
    template <typename Take>
    void ForCovered(const CRect& part, Take take) const {
        ForPixels(part, [&](const Pixel& pixel) {
            if (const int share = capped(pixel.share, pixel); share > 0) take(pixel.x, pixel.y, share);
        });
    }

private:
    struct Pixel {
        int32_t x, y;
        uint16_t column; // from the first that a picture can have
        int16_t share;
        bool at_end;
        uint8_t begun = 255, left = 255; // of a thick line: how much of the pixel its cuts leave
    };

    // False when the line has no column.
    bool Orient(CPoint2D from, CPoint2D to) {
        steep_ = !(std::abs(to.x - from.x) > std::abs(to.y - from.y));
        if (steep_) std::swap(from.x, from.y), std::swap(to.x, to.y);
        from.y += 0.5f, to.y += 0.5f;
        forward_ = from.x <= to.x;
        if (!forward_) std::swap(from, to);
        from_ = from, to_ = to;
        length_ = to.x - from.x;
        constexpr float kFar = 1e6f;
        if (!(length_ > 0 && length_ < kFar && std::abs(from.x) + std::abs(from.y) + std::abs(to.y) < kFar))
            return false;
        slope_ = (to.y - from.y) / length_;
        constexpr double kRidge = 1.5, kLine = 0.5; // pixels to each side; the relief of a thick line stays steep
        const double half = ridge_ ? kRidge * std::sqrt(thickness_) : kLine * thickness_;
        half_ = static_cast<Fixed>(std::sqrt(1 + slope_ * slope_) * half * kFixedOne);
        first_ = static_cast<int>(Floor(from.x)), last_ = static_cast<int>(-Floor(-to.x)) - 1;
        begin_ = std::max(first_, INT16_MIN), end_ = std::min(last_, INT16_MAX) + 1;
        return begin_ < end_;
    }

    void ListPixels() {
        const int highest = ridge_ ? kMostRows : 3;
        if (const auto most = static_cast<size_t>(highest * (end_ - begin_)); pixels_.size() < most)
            pixels_.resize(most);
        Pixel* next = pixels_.data();
        for (int column = begin_; column < end_; ++column) {
            int row, shares[kMostRows] = {};
            const int rows = ridge_ ? ridge(column, row, shares) : band(column, row, shares);
            for (int i = 0; i < highest; ++i)
                next[i] = {steep_ ? row + i : column, steep_ ? column : row + i, static_cast<uint16_t>(column - begin_),
                           static_cast<int16_t>(shares[i]), column == first_ || column == last_};
            next += rows;
        }
        count_ = static_cast<size_t>(next - pixels_.data());
    }

    // Of a pixel whose middle lies so far inside of a cut.
    static uint8_t cut_part(float inside) { return static_cast<uint8_t>(std::clamp(inside + 0.5f, 0.0f, 1.0f) * 255); }

    // How far the middle of a pixel of a thick line lies behind its first cut, and beyond its last.
    std::pair<float, float> FromCuts(int column, int row) const {
        const CPoint2D place{static_cast<float>(steep_ ? row : column) + 0.5f,
                             static_cast<float>(steep_ ? column : row) + 0.5f};
        return {(place - ends_.from).Dot(cut_), (place - ends_.to).Dot(way_)};
    }
    bool IsWhole(int column, int row) const {
        const auto [from_begin, from_end] = FromCuts(column, row);
        return from_begin >= 0.5f && from_end <= -0.5f;
    }

    // Cut by columns, it would have notches where lines turn from flat to steep. So it is cut across itself.
    void ListThickLine() {
        const Fixed reach = ridge_ ? half_ : half_ + kFixedOne / 2;
        const float rise = static_cast<float>(kFull) / static_cast<float>(ridge_ ? half_ : kFixedOne); // at the rim
        const int beyond = (reach >> 16) + 2; // the ends' corners
        begin_ = std::max(first_ - beyond, INT16_MIN), end_ = std::min(last_ + beyond, INT16_MAX) + 1;
        const size_t most = static_cast<size_t>(2 * (reach >> 16) + 3) * static_cast<size_t>(end_ - begin_);
        if (pixels_.size() < most) pixels_.resize(most);
        way_ = ends_.to - ends_.from;
        const float length = way_.Unitize();
        const bool streaked = streaked_ && !ridge_;
        Pixel* next = pixels_.data();
        CRect area = area_; // nothing yet; each pixel would store the member anew
        for (int column = begin_; column < end_; ++column) {
            const int64_t centre = middle(column) - kFixedOne / 2; // from the middle of a pixel
            const auto first_row = static_cast<int>((centre - reach + 0xFFFF) >> 16);
            const auto last_row = static_cast<int>((centre + reach) >> 16);
            // Most columns lie between the cuts, which need not be asked for each of their pixels.
            const bool whole = hairs_ == Hairs::AllDown && IsWhole(column, first_row) && IsWhole(column, last_row);
            for (int row = first_row; row <= last_row; ++row) {
                const auto [from_begin, from_end] = whole ? std::pair(1.0f, -1.0f) : FromCuts(column, row);
                if (from_begin <= -0.5f || from_end >= 0.5f) continue;
                const auto inside = static_cast<Fixed>(reach - std::abs(int64_t{row} * kFixedOne - centre));
                if (streaked && !IsDown(from_begin, length, inside)) continue;
                const float share = std::min<float>(static_cast<float>(inside) * rise, kFull);
                const int x = steep_ ? row : column, y = steep_ ? column : row;
                *next = {x, y, static_cast<uint16_t>(column - begin_),
                         static_cast<int16_t>(streaked ? share * StreakAt(inside) : share),
                         from_begin < 0.5f || from_end > -0.5f};
                if (next->at_end) next->begun = cut_part(from_begin), next->left = cut_part(-from_end);
                ++next;
                area.Add({y, x, y + 1, x + 1});
            }
        }
        area_ = area;
        count_ = static_cast<size_t>(next - pixels_.data());
    }

    // What single hairs leave of a bundle's line, so far inside of it. Both halves are alike, whichever way it runs.
    static float StreakAt(Fixed inside) {
        constexpr size_t kCount = 16;
        constexpr float kHairs[kCount + 1] = {0.6f, 1,    0.4f, 1, 0.8f, 0.3f, 0.9f, 1,   0.4f,
                                              1,    0.3f, 0.7f, 1, 0.4f, 1,    0.3f, 0.6f};
        const float* hair = &kHairs[static_cast<size_t>(inside >> 16) % kCount];
        return hair[0] + (hair[1] - hair[0]) * (static_cast<float>(inside & 0xFFFF) / kFixedOne);
    }

    bool IsDown(float way, float length, Fixed inside) const {
        if (hairs_ == Hairs::AllDown) return true;
        constexpr float kHairs[] = {0.9f, 0.2f, 0.6f, 0, 0.75f, 0.3f, 0.95f, 0.45f, 0.1f, 0.65f};
        const auto hair = static_cast<size_t>(8 * static_cast<float>(inside) / static_cast<float>(half_));
        const float longest = std::min(thickness_, length);
        return (way < kHairs[std::min(hair, std::size(kHairs) - 1)] * longest) == (hairs_ == Hairs::Lifting);
    }

    template <typename Visit>
    [[gnu::flatten]] void ForPixels(const CRect part, Visit visit) const {
        for (const Pixel pixel : std::span(pixels_.data(), count_))
            if (pixel.x >= part.left && pixel.x < part.right && pixel.y >= part.top && pixel.y < part.bottom)
                visit(pixel);
    }

    int64_t middle(int column) const { return DoubleTo16(from_.y + slope_ * (column - double{from_.x})); }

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

    int ridge(int column, int& first_row, int* shares) const {
        const int64_t centre = middle(column) - kFixedOne / 2; // from the middle of a pixel
        first_row = static_cast<int>((centre - half_ + 0xFFFF) >> 16);
        const auto last_row = static_cast<int>((centre + half_) >> 16);
        for (int row = first_row; row <= last_row; ++row)
            shares[row - first_row] =
                static_cast<int>(kFull - std::abs(int64_t{row} * kFixedOne - centre) * kFull / half_);
        return last_row - first_row + 1;
    }

    int capped(int share, const Pixel& pixel) const {
        if (!pixel.at_end) [[likely]]
            return share;
        if (thickness_ > 1) {
            const auto whole = [](uint8_t part) { return part + (part >> 7); };
            return plain_cap(joint_cap(share, whole(pixel.begun)), whole(pixel.left));
        }
        const auto covered = [](float part) { return static_cast<int>(part * kFull); };
        if (begin_ + pixel.column == first_) {
            const int part = covered(static_cast<float>(first_) + 1 - from_.x);
            share = forward_ ? joint_cap(share, part) : plain_cap(share, part);
        }
        if (begin_ + pixel.column == last_) {
            const int part = covered(to_.x - static_cast<float>(last_));
            share = forward_ ? plain_cap(share, part) : joint_cap(share, part);
        }
        return share;
    }

    // The line's first column keeps its colour.
    void BlendColors(uint32_t from, uint32_t to) {
        const size_t first = begin_ == first_;
        if (override_depth) {
            for (size_t i = first; i < colors_.size(); ++i)
                colors_[i] = value_between(from, to, alongs_[i], 65535);
            return;
        }
        for (size_t i = first; i < colors_.size(); ++i) {
            const auto channel = [&](int shift) {
                return value_between(from >> shift & 255, to >> shift & 255, alongs_[i], 255) << shift;
            };
            colors_[i] = channel(16) | channel(8) | channel(0);
        }
    }

    static constexpr int kMostRows = 5;

    CLineState ends_{{NAN, NAN}, {}};
    CVector2D cut_, way_; // of a thick line: across which it begins and ends
    bool streaked_ = false;
    Hairs hairs_ = Hairs::AllDown;
    bool ridge_ = false;
    float thickness_ = 1;
    CPoint2D from_, to_; // in the order of their columns; x along the run, y across it
    bool steep_ = false, forward_ = true;
    float length_ = 0;
    double slope_ = 0;
    Fixed half_ = 0;           // of the band's height
    int first_ = 0, last_ = 0; // columns of the line
    int begin_ = 0, end_ = 0;  // those of them that a picture can have
    CRect area_;
    std::vector<Pixel> pixels_;
    size_t count_ = 0;
    std::vector<float> alongs_;
    std::vector<Fixed> opacities_;
    std::vector<uint32_t> colors_;
};

uint32_t ColorsBelow::At(canvas* document, picture* layer, int x, int y) {
    constexpr size_t kMostBlocks = 1024;
    constexpr uint32_t kKnown = 0xFF000000;
    if (colors_.blocks() > kMostBlocks) Forget();
    uint32_t& color = colors_.At(x, y);
    if (!color)
        color = kKnown | glbFunc.load_pixel_composited_below_floater(document, layer, static_cast<int16_t>(x),
                                                                     static_cast<int16_t>(y));
    return color & ~kKnown;
}

CAntiAliasedLine::CAntiAliasedLine(picture* target, canvas* document, ColorsBelow* below, float thickness)
    : target_(target), document_(document), below_(below), thickness_(thickness),
      repeats_(glbFunc.view_document(document).wrap_on), coverage_(std::make_unique<LineCoverage>()) {}

CAntiAliasedLine::~CAntiAliasedLine() = default;

PaintTarget& CAntiAliasedLine::Painted() {
    std::optional<PaintTarget>& painted = override_depth ? depths_ : colors_;
    if (!painted) painted.emplace(target_, document_);
    painted->water_share = water_share;
    return *painted;
}

// The tiles under the line itself and, in a document that repeats, under its copies; the coverage is theirs meanwhile.
template <typename Visit>
void CAntiAliasedLine::ForTiles(CPoint2D from, CPoint2D to, CVector2D cut, TileUse use, Visit visit) {
    PaintTarget& painted = Painted();
    for (int16_t copy = 0;;) {
        coverage_->DrawHairs(streaked, hairs);
        coverage_->Cover(from, to, override_depth, use == TileUse::Change ? thickness_ : 1, cut);
        if (!coverage_->area().Null()) painted.ForTiles(coverage_->area(), use, visit);
        int16_t same = copy;
        if (!repeats_ || !document_ || !CBrush::NextWrapAroundAlias(copy, from.x, from.y, document_)) return;
        CBrush::NextWrapAroundAlias(same, to.x, to.y, document_);
    }
}

void CAntiAliasedLine::Paint(LineEnd from, LineEnd to, const CLineState* previous, CRect& changed,
                             const LinePaint& paint) {
    const CVector2D cut = thickness_ > 1 ? way_of_cut(from.at, to.at, previous) : CVector2D{};
    if (previous && thickness_ <= 1) from.at = close_joint(from.at, to.at, *previous);
    const SelectionBelow selection = Painted().selection;
    const bool limited = running.cover && !override_depth;
    const auto left = [&](int x, int y, Fixed amount) {
        if (limited) amount = running.cover.Left(x, y, amount);
        if (selection) selection.Weigh(x, y, {&amount, 1});
        return amount;
    };
    const auto all = [](int, int, Fixed amount) { return amount; };
    ForTiles(from.at, to.at, cut, TileUse::Change, [&](const PaintedTile& tile) {
        changed.Add(tile.area);
        coverage_->Shade(from, to, paint);
        tile.WithMix([&](auto mix) {
            const auto lay = [&](auto weigh) {
                coverage_->ForShaded(tile.area, [=](int x, int y, int share, uint32_t color) {
                    mix(x, y, color, weigh(x, y, std::min(share * 257, kFixedOne)));
                });
            };
            limited || selection ? lay(left) : lay(all);
        });
    });
}

// Turns the pixels that do not cover into the colours that a bristle finds there.
void CAntiAliasedLine::SeeThrough() {
    if (!pBSR->pick_up_underlying) {
        for (uint32_t& pixel : sheer_.pixels)
            if (int16_t t, r, g, b; pBSR->alter_transparency && trans_mask_decode(pixel, t, r, g, b))
                pixel = static_cast<uint32_t>(r << 16 | g << 8 | b);
        return;
    }
    ColorsBelow own;
    std::vector<uint32_t>& seen = sheer_.below;
    seen.clear();
    for (const Point place : sheer_.places)
        seen.push_back((below_ ? *below_ : own).At(document_, target_, place.h, place.v));
    // The first pixel sets up the layer's method for the others.
    glbFunc.pixel_combine(target_, &seen[0], &sheer_.pixels[0]);
    RIP_instance()->GetFloatCombineProc()(seen.data() + 1, sheer_.pixels.data() + 1,
                                          static_cast<int16_t>(seen.size() - 1));
    std::swap(seen, sheer_.pixels);
}

std::optional<uint32_t> CAntiAliasedLine::Sample(CPoint2D from, CPoint2D to) {
    uint64_t sums[3] = {}, weight = 0, covered = 0;
    const bool own_paint = !override_depth && keeps_clear();
    const auto add_color = [&](uint32_t pixel, uint64_t share) {
        for (int i = 0; i < 3; ++i)
            sums[i] += share * (pixel >> (8 * i) & 255);
    };
    ForTiles(from, to, {}, TileUse::Read, [&](const PaintedTile tile) {
        if (override_depth || tile.is_mask())
            return coverage_->ForCovered(tile.area, [&](int x, int y, uint64_t share) {
                weight += share;
                sums[0] += share * tile.Get(x, y);
            });
        sheer_.pixels.clear(), sheer_.places.clear(), sheer_.shares.clear();
        coverage_->ForCovered(tile.area, [&](int x, int y, uint64_t share) {
            const uint32_t pixel = tile.Get(x, y);
            covered += share;
            if (own_paint) {
                const uint64_t solid = share * (255 - (pixel >> 24));
                weight += solid;
                return add_color(pixel, solid);
            }
            weight += share;
            if (pixel >> 24 == 0) return add_color(pixel, share);
            sheer_.pixels.push_back(pixel);
            sheer_.places.push_back({static_cast<int16_t>(y), static_cast<int16_t>(x)});
            sheer_.shares.push_back(share);
        });
        if (!sheer_.pixels.empty()) SeeThrough();
        for (size_t i = 0; i < sheer_.pixels.size(); ++i)
            add_color(sheer_.pixels[i], sheer_.shares[i]);
    });
    if (weight == 0) return covered == 0 ? std::nullopt : std::optional(kNoPaint);
    const auto mean = [&](int i) { return static_cast<uint32_t>((sums[i] + weight / 2) / weight); };
    if (override_depth) return mean(0);
    const auto clearness = own_paint && covered > 0 ? static_cast<uint32_t>(255 - weight / covered) : 0;
    return clearness << 24 | mean(2) << 16 | mean(1) << 8 | mean(0);
}
