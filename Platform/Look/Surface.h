// Smooth shapes given by a distance: below 0 inside, above 0 outside, in pixels. One loop blends them all into the
// current port, within its clip.
#pragma once

#include "Platform/Drawing/QuickDraw.h"

#include <algorithm>
#include <cmath>
#include <cstdint>

namespace Look {

// The current port's pixels as the loop needs them.
class Surface {
public:
    Surface();

    void fill(const Rect& area, uint32_t colour) {
        for (const Rect& piece : pieces(area)) {
            for (int v = piece.top; v < piece.bottom; ++v) {
                uint32_t* row = pixels_ + (v - bounds_.top) * stride_ - bounds_.left;
                std::fill(row + piece.left, row + piece.right, ordered(colour));
            }
        }
    }

    // Calls `shade(x, y)` with pixel centres in local coordinates; it answers how much of `colour` covers the pixel,
    // from 0 to 1.
    template <class Shade>
    void paint(const Rect& reach, uint32_t colour, Shade shade) {
        for (const Rect& piece : pieces(reach)) {
            for (int v = piece.top; v < piece.bottom; ++v) {
                uint32_t* row = pixels_ + (v - bounds_.top) * stride_ - bounds_.left;
                for (int h = piece.left; h < piece.right; ++h) {
                    const int share = static_cast<int>(shade(h + 0.5f, v + 0.5f) * 256 + 0.5f);
                    if (share > 0) row[h] = ordered(share >= 256 ? colour : blend(ordered(row[h]), colour, share));
                }
            }
        }
    }

    // The same for a distance.
    template <class Distance>
    void paintShape(const Rect& reach, uint32_t colour, Distance distance) {
        paint(reach, colour, [&](float x, float y) { return std::clamp(0.5f - distance(x, y), 0.0f, 1.0f); });
    }

    // `share` of 256 parts of the second colour.
    static uint32_t blend(uint32_t one, uint32_t two, int share) {
        const uint32_t keep = 256 - share;
        const uint32_t redBlue = ((one & 0xFF00FF) * keep + (two & 0xFF00FF) * share + 0x800080) >> 8 & 0xFF00FF;
        const uint32_t green = ((one & 0x00FF00) * keep + (two & 0x00FF00) * share + 0x008000) >> 8 & 0x00FF00;
        return redBlue | green;
    }

private:
    std::vector<Rect> pieces(const Rect& reach);
    uint32_t ordered(uint32_t pixel) const { return swapped_ ? __builtin_bswap32(pixel) : pixel; }

    GrafPtr port_ = nullptr;
    uint32_t* pixels_ = nullptr;
    int stride_ = 0;
    Rect bounds_;
    bool swapped_ = false;
};

// --- Distances

struct RoundedBox {
    float left, top, right, bottom, radius;
    RoundedBox(const Rect& area, float corner)
        : left(area.left), top(area.top), right(area.right), bottom(area.bottom), radius(corner) {}
    float operator()(float x, float y) const {
        const float dx = std::max(left + radius - x, x - (right - radius));
        const float dy = std::max(top + radius - y, y - (bottom - radius));
        if (dx <= 0 || dy <= 0) return std::max(dx, dy) - radius;
        return std::sqrt(dx * dx + dy * dy) - radius;
    }
};

struct Disc {
    float x, y, radius;
    float operator()(float px, float py) const { return std::hypot(px - x, py - y) - radius; }
};

// A stroke with round ends.
struct Stroke {
    float x1, y1, x2, y2, width;
    float operator()(float x, float y) const {
        const float dx = x2 - x1, dy = y2 - y1;
        const float length = dx * dx + dy * dy;
        const float along = length > 0 ? std::clamp(((x - x1) * dx + (y - y1) * dy) / length, 0.0f, 1.0f) : 0;
        return std::hypot(x - x1 - along * dx, y - y1 - along * dy) - width / 2;
    }
};

} // namespace Look
