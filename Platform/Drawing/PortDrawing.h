// What the drawing calls share: the part of a port that takes drawing, and filling it by pattern and mode.
#pragma once

#include "Platform/Drawing/QuickDraw.h"

#include <array>
#include <bit>

inline uint32_t InOrder(uint32_t word, PixelOrder order) {
    return order == PixelOrder::Native ? word : __builtin_bswap32(word);
}
inline uint32_t WordOf(const RGBColor& c) {
    return (uint32_t{c.red} >> 8) << 16 | (uint32_t{c.green} >> 8) << 8 | uint32_t{c.blue} >> 8;
}
inline RGBColor ColorOf(uint32_t word) {
    auto wide = [](uint32_t b) { return static_cast<uint16_t>((b & 0xFF) * 257); };
    return {wide(word >> 16), wide(word >> 8), wide(word)};
}

GrafPort& CurrentPort();

// The pixels of a port that take drawing: an exact list of rectangles with its bounds at hand.
class DrawingArea {
public:
    explicit DrawingArea(const GrafPort& port);
    explicit DrawingArea(const Rect& bounds) : bounds_(bounds) {}
    const Rect& bounds() const { return bounds_; }
    bool empty() const { return EmptyRect(&bounds_); }
    void limitTo(const Region& region);

    // Calls `draw(Rect)` for each piece of the rectangle.
    template <typename Draw>
    void forEachPiece(const Rect& rect, Draw draw) const {
        Rect piece;
        if (!SectRect(&rect, &bounds_, &piece)) return;
        if (!region_) return draw(piece);
        for (const Rect& r : region_->rects()) {
            if (r.top >= piece.bottom) break;
            Rect part;
            if (SectRect(&r, &piece, &part)) draw(part);
        }
    }

private:
    Rect bounds_;
    std::unique_ptr<Region> region_; // null: all of the bounds
};

// What one drawing mode does to a pixel: pixel = (pixel & keep) ^ put. Pattern modes are two of these, one for the set
// bits and one for the clear ones.
struct PixelRule {
    uint32_t keep = 0;
    uint32_t put = 0;
};
struct BitRules {
    PixelRule set;
    PixelRule clear;
};
// For pattern modes and one-bit copies alike.
BitRules RulesOf(int mode, uint32_t foreground, uint32_t background);

// A pattern in a mode, ready for rows of pixels.
class Ink {
public:
    static Ink OfPen(const GrafPort& port);
    static Ink OfPattern(const GrafPort& port, const Pattern& pattern, int mode = patCopy);
    static Ink OfBackground(const GrafPort& port);
    static Ink Inverting();

    // `h` and `v` are local coordinates, to which patterns are anchored.
    void drawRow(uint32_t* pixels, int count, int h, int v) const;

private:
    void toOrder(PixelOrder order);

    bool uniform_ = true;
    PixelRule rule_;
    std::array<std::array<uint32_t, 8>, 8> keep_;
    std::array<std::array<uint32_t, 8>, 8> put_;
};

inline uint32_t* PixelAt(const BitMap& map, int h, int v) {
    return reinterpret_cast<uint32_t*>(map.baseAddr + static_cast<ptrdiff_t>(v - map.bounds.top) * map.rowBytes) +
           (h - map.bounds.left);
}

void PaintRects(GrafPort& port, std::span<const Rect> rects, const Ink& ink);
inline void PaintRegion(GrafPort& port, const Region& region, const Ink& ink) { PaintRects(port, region.rects(), ink); }

// Blends a colour by coverage from 0 to 255, one byte a pixel. Drawing in exclusive-or mode takes whole pixels.
struct Coverage {
    Rect rect;
    const uint8_t* bytes = nullptr;
    int rowBytes = 0;
};
void PaintCoverage(GrafPort& port, const DrawingArea& area, const Coverage& coverage, uint32_t color, int mode,
                   int strength = 255);

// The pixel map's record; a port on the screen follows the screen's pixels.
PixMap& MapOf(GrafPort& port);
const PixMap& MapOf(const GrafPort& port);
