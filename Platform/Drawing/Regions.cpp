/*
 * Computes with sets of pixels held as sorted rectangles: bands from top to bottom, and in each
 * band spans from left to right that share top and bottom. The set operators send two such lists
 * through combine, whose RegionBuilder merges equal neighbours, and adopt then adds the bounds.
 * The walk relies on that order, so rectangles in any other order have to enter through setRects.
 * Coordinates are clamped to 16 bits instead of wrapping.
 */
#include "Platform/Drawing/Regions.h"

#include "Platform/Drawing/RegionBuilder.h"

#include <algorithm>
#include <limits>

namespace {

int16_t saturated(int value) { return static_cast<int16_t>(std::clamp(value, -32768, 32767)); }

// Without overlap the answer is exactly Rect{}, so callers test for emptiness by comparing with
// it. Rectangles that merely touch do not overlap.
Rect intersection(const Rect& a, const Rect& b) {
    Rect r{std::max(a.top, b.top), std::max(a.left, b.left), std::min(a.bottom, b.bottom), std::min(a.right, b.right)};
    return r.top < r.bottom && r.left < r.right ? r : Rect{};
}

// Walks the bands of a region from top to bottom.
class Bands {
public:
    explicit Bands(std::span<const Rect> rects) : rects_(rects) { findEnd(); }

    bool done() const { return rects_.empty(); }
    // A finished walk reports kNever, so std::min picks the other region's rows.
    int top() const { return done() ? kNever : rects_.front().top; }
    int bottom() const { return done() ? kNever : rects_.front().bottom; }
    // Rows in the gap above the current band have no spans. The caller must have passed all bands
    // that end at or above y.
    std::span<const Rect> spansAt(int y) const { return y >= top() ? rects_.first(count_) : std::span<const Rect>{}; }
    // The first row below y where the spans change.
    int nextChange(int y) const { return y < top() ? top() : bottom(); }
    void passTo(int y) {
        while (!done() && bottom() <= y) {
            rects_ = rects_.subspan(count_);
            findEnd();
        }
    }

    static constexpr int kNever = std::numeric_limits<int>::max();

private:
    // A band is the run of rectangles with the same top, which is why the list must be sorted.
    void findEnd() {
        count_ = 0;
        while (count_ < rects_.size() && rects_[count_].top == rects_.front().top)
            ++count_;
    }

    std::span<const Rect> rects_;
    size_t count_ = 0;
};

// Gives `builder` the spans where `in(inside a, inside b)` holds.
template <typename In>
void combineSpans(std::span<const Rect> a, std::span<const Rect> b, In in, RegionBuilder& builder) {
    // Edge n belongs to span n / 2: even is its left, odd its right. For spans 0 to 10 and 5 to 15
    // under "and", the answer turns true at 5 and false at 10, giving the span 5 to 10.
    size_t i = 0, j = 0; // edges passed: odd means inside
    auto edge = [](std::span<const Rect> spans, size_t n) {
        return n / 2 < spans.size() ? (n % 2 ? spans[n / 2].right : spans[n / 2].left) : Bands::kNever;
    };
    bool inside = false;
    int start = 0;
    while (i < 2 * a.size() || j < 2 * b.size()) {
        int x = std::min(edge(a, i), edge(b, j));
        // All edges at x are passed before asking, so spans 0 to 5 and 5 to 9 leave no break at 5:
        // the count goes from 1 to 3 and stays odd.
        while (i < 2 * a.size() && edge(a, i) == x)
            ++i;
        while (j < 2 * b.size() && edge(b, j) == x)
            ++j;
        // `in(false, false)` has to be false, or the last span would never be closed.
        bool now = in(i % 2 == 1, j % 2 == 1);
        if (now == inside) continue;
        if (now)
            start = x;
        else
            builder.addSpan(start, x);
        inside = now;
    }
}

template <typename In>
std::vector<Rect> combine(std::span<const Rect> a, std::span<const Rect> b, In in) {
    Bands first(a), second(b);
    RegionBuilder builder;
    // Between two changes the spans of both regions are constant, so each such stretch becomes one
    // band. Rows 0 to 10 and 5 to 15 give the bands 0 to 5, 5 to 10 and 10 to 15.
    int y = std::min(first.top(), second.top());
    while (!first.done() || !second.done()) {
        int end = std::min(first.nextChange(y), second.nextChange(y));
        builder.beginBand(y, end);
        combineSpans(first.spansAt(y), second.spansAt(y), in, builder);
        first.passTo(end);
        second.passTo(end);
        y = end;
    }
    return builder.takeRects();
}

std::vector<Rect> unite(std::span<const Rect> a, std::span<const Rect> b) {
    return combine(a, b, [](bool x, bool y) { return x || y; });
}

// Merging halves sends each rectangle through about log2(n) unions, where adding them one by one
// could take n. Empty rectangles drop out at the single-element step.
std::vector<Rect> uniteAll(std::span<const Rect> rects) {
    if (rects.empty()) return {};
    if (rects.size() == 1) return EmptyRect(&rects[0]) ? std::vector<Rect>{} : std::vector<Rect>{rects[0]};
    size_t half = rects.size() / 2;
    return unite(uniteAll(rects.first(half)), uniteAll(rects.subspan(half)));
}

Region fromRects(std::vector<Rect> rects) {
    RegionBuilder builder;
    return builder.adopt(std::move(rects));
}

// Every pixel within the distance of one of the region's.
Region grown(const Region& region, int dh, int dv) {
    // The grown pieces may overlap and lose their order, so setRects has to unite them again.
    std::vector<Rect> rects(region.rects().begin(), region.rects().end());
    for (Rect& r : rects)
        InsetRect(&r, -dh, -dv);
    Region result;
    result.setRects(rects);
    return result;
}

} // namespace

void RegionBuilder::beginBand(int top, int bottom) {
    closeBand();
    top_ = top;
    bottom_ = bottom;
}

void RegionBuilder::addSpan(int left, int right) {
    if (left >= right) return;
    // The size check makes sure that the last rectangle belongs to the open band; without it a
    // span could extend one from the band above.
    if (rects_.size() > band_ && rects_.back().right == left) {
        rects_.back().right = saturated(right);
        return;
    }
    rects_.push_back({saturated(top_), saturated(left), saturated(bottom_), saturated(right)});
}

// Joins the open band to the finished one when they touch and have the same spans: rows 0 to 5 and
// 5 to 10, both with columns 2 to 8, become one rectangle of rows 0 to 10. `previous_` then stays,
// so a third band can join too. A band without spans changes nothing.
void RegionBuilder::closeBand() {
    size_t count = rects_.size() - band_, before = band_ - previous_;
    bool joins = count > 0 && count == before && rects_[previous_].bottom == rects_[band_].top;
    for (size_t i = 0; joins && i < count; ++i)
        joins = rects_[previous_ + i].left == rects_[band_ + i].left &&
                rects_[previous_ + i].right == rects_[band_ + i].right;
    if (joins) {
        for (size_t i = 0; i < count; ++i)
            rects_[previous_ + i].bottom = rects_[band_ + i].bottom;
        rects_.resize(band_);
    } else if (count > 0) {
        previous_ = band_;
        band_ = rects_.size();
    }
}

std::vector<Rect> RegionBuilder::takeRects() {
    closeBand();
    previous_ = band_ = 0;
    return std::exchange(rects_, {});
}

Region RegionBuilder::take() { return adopt(takeRects()); }

Region RegionBuilder::adopt(std::vector<Rect> rects) {
    Region region;
    region.rects_ = std::move(rects);
    if (region.rects_.empty()) return region;
    // The order gives top and bottom from the first and last rectangle; left and right need a look
    // at each one.
    Rect b = region.rects_.front();
    b.bottom = region.rects_.back().bottom;
    for (const Rect& r : region.rects_) {
        b.left = std::min(b.left, r.left);
        b.right = std::max(b.right, r.right);
    }
    region.bounds_ = b;
    return region;
}

bool Region::contains(Point point) const {
    return PtInRect(point, &bounds_) &&
           std::any_of(rects_.begin(), rects_.end(), [&](const Rect& r) { return PtInRect(point, &r); });
}

bool Region::touches(const Rect& rect) const {
    return std::any_of(rects_.begin(), rects_.end(), [&](const Rect& r) { return intersection(r, rect) != Rect{}; });
}

// Several pieces may cover the rectangle together, so it is not enough to look for one that
// contains it.
bool Region::contains(const Rect& rect) const { return (Region(rect) - *this).empty(); }

void Region::clear() {
    rects_.clear();
    bounds_ = {};
}

void Region::setRect(const Rect& rect) {
    clear();
    if (EmptyRect(&rect)) return;
    rects_.assign(1, rect);
    bounds_ = rect;
}

void Region::setRects(std::span<const Rect> rects) { *this = fromRects(uniteAll(rects)); }

void Region::offset(int dh, int dv) {
    if (empty()) return;
    // A plain shift keeps the order, and when the bounds fit, so does everything inside them.
    // Otherwise clamping can flatten or stack pieces, and the region is rebuilt.
    auto moves = [](int edge, int d) { return edge + d >= -32768 && edge + d <= 32767; };
    for (Rect& r : rects_)
        OffsetRect(&r, dh, dv);
    bool whole =
        moves(bounds_.left, dh) && moves(bounds_.right, dh) && moves(bounds_.top, dv) && moves(bounds_.bottom, dv);
    if (whole)
        OffsetRect(&bounds_, dh, dv);
    else
        setRects(std::vector<Rect>(rects_)); // parts were pushed against the edge of the plane
}

Region operator|(const Region& a, const Region& b) {
    if (a.empty()) return b;
    if (b.empty()) return a;
    return fromRects(unite(a.rects_, b.rects_));
}

Region operator&(const Region& a, const Region& b) {
    // Two rectangles, or bounds that do not overlap, need no walk through the bands.
    if (a.isRect() && b.isRect()) return Region(intersection(a.bounds_, b.bounds_));
    if (intersection(a.bounds_, b.bounds_) == Rect{}) return {};
    return fromRects(combine(a.rects_, b.rects_, [](bool x, bool y) { return x && y; }));
}

Region operator-(const Region& a, const Region& b) {
    if (intersection(a.bounds_, b.bounds_) == Rect{}) return a;
    return fromRects(combine(a.rects_, b.rects_, [](bool x, bool y) { return x && !y; }));
}

Region operator^(const Region& a, const Region& b) {
    return fromRects(combine(a.rects_, b.rects_, [](bool x, bool y) { return x != y; }));
}

RgnHandle NewRgn() { return new Region; }
void DisposeRgn(RgnHandle region) { delete region; }
void CopyRgn(RgnHandle source, RgnHandle destination) { *destination = *source; }

void SetRectRgn(RgnHandle region, int left, int top, int right, int bottom) {
    Rect r;
    SetRect(&r, left, top, right, bottom);
    region->setRect(r);
}

void RectRgn(RgnHandle region, const Rect* rect) { region->setRect(*rect); }
void OffsetRgn(RgnHandle region, int dh, int dv) { region->offset(dh, dv); }

// Positive distances shrink, negative ones grow. With mixed signs the growing comes first and the
// shrinking works on its result.
void InsetRgn(RgnHandle region, int dh, int dv) {
    if (region->empty()) return;
    if (dh < 0 || dv < 0) *region = grown(*region, std::max(0, -dh), std::max(0, -dv));
    if (dh <= 0 && dv <= 0) return;
    // Shrinking the inside is growing the outside.
    Rect around = region->bounds();
    // The extra pixel leaves some outside on each side to grow inwards. For columns 0 to 10 and dh
    // 2 the surroundings are -3 to 13; grown by 2, the outside reaches in to 2 and 8, which leaves
    // 2 to 8.
    InsetRect(&around, -std::max(0, dh) - 1, -std::max(0, dv) - 1);
    *region = *region - grown(Region(around) - *region, std::max(0, dh), std::max(0, dv));
}

void SectRgn(RgnHandle a, RgnHandle b, RgnHandle result) { *result = *a & *b; }
void DiffRgn(RgnHandle a, RgnHandle b, RgnHandle result) { *result = *a - *b; }
bool EmptyRgn(RgnHandle region) { return region->empty(); }
bool PtInRgn(Point point, RgnHandle region) { return region->contains(point); }

Rect* GetRegionBounds(RgnHandle region, Rect* bounds) {
    *bounds = region->bounds();
    return bounds;
}

// Points store v before h, the reverse of the arguments; rectangles likewise store top before
// left.
void SetPt(Point* point, int h, int v) { *point = {saturated(v), saturated(h)}; }
bool EqualPt(Point a, Point b) { return a == b; }

void SetRect(Rect* rect, int left, int top, int right, int bottom) {
    *rect = {saturated(top), saturated(left), saturated(bottom), saturated(right)};
}

// Each edge is clamped by itself, so a rectangle pushed against the limit gets narrower: 32750 to
// 32760 moved by 10 becomes 32760 to 32767.
void OffsetRect(Rect* rect, int dh, int dv) {
    SetRect(rect, rect->left + dh, rect->top + dv, rect->right + dh, rect->bottom + dv);
}

void InsetRect(Rect* rect, int dh, int dv) {
    SetRect(rect, rect->left + dh, rect->top + dv, rect->right - dh, rect->bottom - dv);
    // Insetting by more than half the size gives Rect{} instead of crossed edges.
    if (rect->left > rect->right || rect->top > rect->bottom) *rect = {};
}

// The result may be one of the inputs, since the intersection is complete before it is stored.
bool SectRect(const Rect* a, const Rect* b, Rect* result) {
    *result = intersection(*a, *b);
    return *result != Rect{};
}

void UnionRect(const Rect* a, const Rect* b, Rect* result) {
    // An empty rectangle adds nothing; otherwise one at the origin would stretch the union to
    // there.
    if (EmptyRect(a) || EmptyRect(b)) {
        *result = EmptyRect(a) ? *b : *a;
        return;
    }
    *result = {std::min(a->top, b->top), std::min(a->left, b->left), std::max(a->bottom, b->bottom),
               std::max(a->right, b->right)};
}

bool EmptyRect(const Rect* rect) { return rect->bottom <= rect->top || rect->right <= rect->left; }
bool EqualRect(const Rect* a, const Rect* b) { return *a == *b; }

// Right and bottom are outside: columns 0 to 10 contain 9 but not 10.
bool PtInRect(Point point, const Rect* rect) {
    return point.h >= rect->left && point.h < rect->right && point.v >= rect->top && point.v < rect->bottom;
}

// The points may come in any order. Equal coordinates give an empty rectangle.
void Pt2Rect(Point a, Point b, Rect* result) {
    *result = {std::min(a.v, b.v), std::min(a.h, b.h), std::max(a.v, b.v), std::max(a.h, b.h)};
}
