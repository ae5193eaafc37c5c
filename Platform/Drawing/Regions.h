// Points, rectangles and regions: sets of pixels kept as exact lists of rectangles.
#pragma once

#include "Platform/Basics/Types.h"

#include <span>
#include <vector>

// A set of pixels. The rectangles don't overlap and lie in bands: top to bottom, left to right within a band, with
// touching pieces joined, so that two equal sets have equal lists.
class Region {
public:
    Region() = default;
    explicit Region(const Rect& rect) { setRect(rect); }

    bool empty() const { return rects_.empty(); }
    bool isRect() const { return rects_.size() == 1; }
    const Rect& bounds() const { return bounds_; }
    std::span<const Rect> rects() const { return rects_; }
    bool contains(Point point) const;
    bool touches(const Rect& rect) const;
    bool contains(const Rect& rect) const;

    void clear();
    void setRect(const Rect& rect);
    // Takes any rectangles, also overlapping ones.
    void setRects(std::span<const Rect> rects);
    void offset(int dh, int dv);

    friend Region operator|(const Region& a, const Region& b);
    friend Region operator&(const Region& a, const Region& b);
    friend Region operator-(const Region& a, const Region& b);
    friend Region operator^(const Region& a, const Region& b);
    friend bool operator==(const Region& a, const Region& b) { return a.rects_ == b.rects_; }

private:
    friend class RegionBuilder;
    std::vector<Rect> rects_;
    Rect bounds_;
};

using RgnHandle = Region*;

RgnHandle NewRgn();
void DisposeRgn(RgnHandle region);
void CopyRgn(RgnHandle source, RgnHandle destination);
void SetRectRgn(RgnHandle region, int left, int top, int right, int bottom);
void RectRgn(RgnHandle region, const Rect* rect);
void OffsetRgn(RgnHandle region, int dh, int dv);
void InsetRgn(RgnHandle region, int dh, int dv);
// The result may be one of the sources.
void SectRgn(RgnHandle a, RgnHandle b, RgnHandle result);
void DiffRgn(RgnHandle a, RgnHandle b, RgnHandle result);
bool EmptyRgn(RgnHandle region);
bool PtInRgn(Point point, RgnHandle region);
Rect* GetRegionBounds(RgnHandle region, Rect* bounds);

void SetPt(Point* point, int h, int v);
bool EqualPt(Point a, Point b);

// Results that leave 16 bits stay at the nearest value.
void SetRect(Rect* rect, int left, int top, int right, int bottom);
void OffsetRect(Rect* rect, int dh, int dv);
// Grows with negative values; a rectangle that would turn inside out becomes all zero.
void InsetRect(Rect* rect, int dh, int dv);
// False and all zero when nothing is common; touching edges have nothing in common.
bool SectRect(const Rect* a, const Rect* b, Rect* result);
// An empty rectangle does not count.
void UnionRect(const Rect* a, const Rect* b, Rect* result);
bool EmptyRect(const Rect* rect);
bool EqualRect(const Rect* a, const Rect* b);
bool PtInRect(Point point, const Rect* rect);
// The smallest rectangle with both points as corners.
void Pt2Rect(Point a, Point b, Rect* result);

inline int RectWidthOf(const Rect& rect) { return rect.right - rect.left; }
inline int RectHeightOf(const Rect& rect) { return rect.bottom - rect.top; }
