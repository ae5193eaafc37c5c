// What a drawing context is made of, for the parts of the vector drawing.
#pragma once

#include "Platform/Drawing/CoreGraphics.h"
#include "Platform/Drawing/PathFiller.h"

#include <functional>

struct Affine {
    float a = 1, b = 0, c = 0, d = 1, tx = 0, ty = 0;
    PathPoint apply(float x, float y) const { return {a * x + c * y + tx, b * x + d * y + ty}; }
    float scale() const { return std::sqrt(std::fabs(a * d - b * c)); }
    // Applies `inner` first.
    Affine after(const Affine& inner) const;
    Affine inverse() const;
};

struct CGColorSpace {};

struct CGDataProvider {
    std::string path; // empty for data in memory
    std::vector<uint8_t> bytes;
};

// Pixels 0xAARRGGBB, colours weighted with alpha.
struct CGImage {
    int holders = 1;
    int width = 0;
    int height = 0;
    bool hasAlpha = true;
    std::vector<uint32_t> pixels;
};

struct ClipMask {
    Rect bounds;
    std::vector<uint8_t> coverage;
    const uint8_t* at(int x, int y) const {
        return &coverage[static_cast<size_t>(y - bounds.top) * RectWidthOf(bounds) + x - bounds.left];
    }
};

struct GraphicsState {
    Affine transform; // to pixels, y downwards
    Rect clip;
    std::shared_ptr<const ClipMask> mask; // null: all of the clip
    uint32_t fill = 0xFF000000;           // not weighted
    uint32_t stroke = 0xFF000000;
    float alpha = 1;
    float lineWidth = 1;
    CGLineCap cap = kCGLineCapButt;
    CGLineJoin join = kCGLineJoinMiter;
    bool smooth = true;
    CGInterpolationQuality quality = kCGInterpolationDefault;
};

// Writes `count` weighted colours for the pixels from (x, y).
using PaintRow = std::function<void(int x, int y, int count, uint32_t* colors)>;

struct CGContext {
    CGrafPtr port = nullptr;
    PixMap map; // bounds start at 0, 0
    bool hasAlpha = false;
    bool flipped = false;
    std::vector<uint32_t> pixels; // of bitmaps that own them
    GraphicsState state;
    std::vector<GraphicsState> saved;
    std::vector<Contour> path; // in pixels
    Rect damage;

    void fill(std::span<const Contour> contours, bool evenOdd, const PaintRow& paint);
    void fill(std::span<const Contour> contours, bool evenOdd, uint32_t color);
    void clipTo(std::span<const Contour> contours, bool evenOdd);
    std::vector<Contour> rectPath(const CGRect& rect) const;
};

inline uint32_t Weighted(uint32_t color) {
    uint32_t a = color >> 24, result = a << 24;
    for (int shift = 0; shift < 24; shift += 8)
        result |= ((color >> shift & 0xFF) * a + 127) / 255 << shift;
    return result;
}
