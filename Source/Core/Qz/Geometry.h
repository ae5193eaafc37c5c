// Points and rectangles of whole numbers, and the library's random numbers. Fixed-point points and vectors and blocks
// of pixels are the raster library's.
#pragma once

#include "Platform/Basics/Types.h"
#include "RIPLib/Source/Raster/PictureBuffers.h"
#include "RIPLib/Source/Raster/RasterTypes.h"

struct TQzPoint {
    int32_t h = 0;
    int32_t v = 0;
};

// Right and bottom lie outside. Unlike Rect and CRect, the left edge comes first.
struct TQzRect {
    int32_t left = 0;
    int32_t top = 0;
    int32_t right = 0;
    int32_t bottom = 0;

    int32_t GetWidth() const { return right - left; }
    int32_t GetHeight() const { return bottom - top; }
    void Inset(int32_t dx, int32_t dy) { left += dx, top += dy, right -= dx, bottom -= dy; }
    void Offset(int32_t dx, int32_t dy) { left += dx, top += dy, right += dx, bottom += dy; }
    bool PtInside(int32_t x, int32_t y) const { return left <= x && x < right && top <= y && y < bottom; }
    bool PtInside(TQzPoint p) const { return PtInside(p.h, p.v); }
};

// Positive when p2 lies on one side of the line from p0 to p1, negative on the other, 0 on it.
inline float isLeft(Point p0, Point p1, Point p2) {
    return static_cast<float>((p1.h - p0.h) * (p2.v - p0.v) - (p2.h - p0.h) * (p1.v - p0.v));
}

constexpr int32_t QzRandomStep(int32_t state) {
    return static_cast<int32_t>(static_cast<uint32_t>(state) * 1103515245u + 12345u);
}

class TQzRandom {
public:
    void SetSeed(int32_t seed) { state = seed; }
    int32_t Rand() { return state = QzRandomStep(state); }

private:
    int32_t state = 0;
};
