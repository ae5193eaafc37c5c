/*
 * Draws a smooth line by mixing its colour into the picture. The line is cut to the surroundings
 * of the clip, then followed along its longer axis; at each step up to three pixels across it get
 * their share of its width. LineTo draws nothing until SetContext has given it a picture and a
 * clip.
 */
#include "Source/Text/Geometry/SmoothLine.h"

#include "Platform/Basics/Rounding.h"

namespace {

constexpr Fixed kHalf = kFixedOne / 2;
constexpr int32_t kFull = 256;

// Both distances go from just above 0 to a whole pixel and are never 0: from 2.25 the next pixel
// is 0.75 away, from 2.0 it is 1.
Fixed ToNextPixel(Fixed v) { return ((v + kFixedOne) & ~0xFFFF) - v; }
Fixed FromLastPixel(Fixed v) { return v - ((v - 1) & ~0xFFFF); }

// For a line that covers only a part of its end pixel. At a joint the line before it has painted the rest, and both
// together are to give the fraction.
int32_t AtEnd(int32_t fraction, int32_t cover, bool joint) {
    if (!joint) return cover * fraction >> 8;
    // What the line before has left of the old pixel. With fraction and cover at 128 it painted 64
    // and left 192, and mixing in 85 now brings both to 128.
    const int32_t left = kFull - ((kFull - cover) * fraction >> 8);
    return (left ? kFixedOne / left * cover >> 8 : kFull) * fraction >> 8;
}

} // namespace

uint32_t cmix(uint32_t colour, uint32_t pixel, int32_t fraction) {
    // 255 and 256 both become 65535, which with the rounding below reaches the colour itself.
    const int32_t weight = fraction < kFull ? fraction * 257 : 0xFFFF;
    uint32_t mixed = pixel & 0xFF000000;
    for (const int shift : {0, 8, 16}) {
        const int32_t to = colour >> shift & 0xFF, from = pixel >> shift & 0xFF;
        mixed |= static_cast<uint32_t>(from + (((to - from) * weight + kHalf) >> 16)) << shift;
    }
    return mixed;
}

void CAALine::LineTo(float x0, float y0, float x1, float y1, float weight, uint32_t colour) {
    // The cut has to come before the change to Fixed, which cannot hold places far outside.
    if (!picture || !clip || !(weight > 0) || !std::isfinite(x0 + y0 + x1 + y1) || !Clip(x0, y0, x1, y1)) return;
    // The half is added across the line only, so that one at y 5 fills row 5 alone.
    if (std::abs(x0 - x1) > std::abs(y0 - y1))
        Inner(x0, y0 + 0.5f, x1, y1 + 0.5f, weight, colour, false);
    else if (y0 != y1)
        Inner(y0, x0 + 0.5f, y1, x1 + 0.5f, weight, colour, true);
}

bool CAALine::Clip(float& x0, float& y0, float& x1, float& y1) const {
    enum { kRight = 1, kLeft = 2, kAbove = 4, kBelow = 8 };
    // The margin keeps cut ends, which are painted in part, outside the clip.
    const auto left = static_cast<float>(clip->left - 2), top = static_cast<float>(clip->top - 2);
    const auto right = static_cast<float>(clip->right + 2), bottom = static_cast<float>(clip->bottom + 2);
    const auto outcode = [&](float x, float y) {
        return (x > right ? kRight : x < left ? kLeft : 0) | (y > bottom ? kBelow : y < top ? kAbove : 0);
    };
    for (int step = 0; step < 9; ++step) {
        const int first = outcode(x0, y0), second = outcode(x1, y1), code = first ? first : second;
        if (!code) return true;
        if (first & second) return false;
        float &x = first ? x0 : x1, &y = first ? y0 : y1;
        if (code & (kLeft | kRight)) {
            const float edge = code & kLeft ? left : right;
            // The other end is not beyond this edge, or the line would have been refused, so the
            // divisor is not 0. y has to move before x, which is one of the ends read here.
            y += (y1 - y0) * (edge - x) / (x1 - x0);
            x = edge;
        } else {
            const float edge = code & kBelow ? bottom : top;
            x += (x1 - x0) * (edge - y) / (y1 - y0);
            y = edge;
        }
    }
    return false;
}

void CAALine::Inner(float u0, float v0, float u1, float v1, float weight, uint32_t colour, bool vertical) {
    const bool forward = u0 < u1;
    if (!forward) std::swap(u0, u1), std::swap(v0, v1);
    const double du = u1 - u0, dv = v1 - v0;
    // Measured along v, half the width grows with the slope, from 0.5 to about 0.71 at 45 degrees.
    const Fixed half = dv == 0 ? kHalf : std::max(DoubleToFixed(sqrt_(du * du + dv * dv) / du * 0.5), kHalf);
    const Fixed start = DoubleToFixed(u0), end = DoubleToFixed(u1), slope = DoubleToFixed(dv / du);
    const int32_t first = start >> 16, last = ((end + 0xFFFF) >> 16) - 1, strength = Truncate(weight);
    const CRect area = vertical ? CRect(clip->left, clip->top, clip->right, clip->bottom) : *clip;

    int32_t u = std::max(first, area.left);
    Fixed centre = DoubleToFixed(v0) + ZFixMul(slope, u * kFixedOne - start);
    for (; u <= last && u < area.right; ++u, centre += slope) {
        const Fixed low = centre - half, high = centre + half;
        const int32_t top = low >> 16, rows = std::min(((high + 0xFFFF) >> 16) - top, 3);
        const int32_t a = ToNextPixel(low) >> 9, b = FromLastPixel(high) >> 9;
        // Shares of 256: from 5.25 to 6.25 the rows get 192 and 64. Of three rows, the outer ones
        // count half.
        const int32_t fractions[3] = {rows == 3 ? a : 2 * a, rows == 3 ? std::min((high - low) >> 8, 255) : 2 * b, b};
        for (int32_t v = std::max(top, area.top); v < std::min(top + rows, area.bottom); ++v) {
            int32_t fraction = fractions[v - top];
            if (strength <= kFixedOne) fraction = fraction * strength >> 16;
            // The joint is where the caller's line began, which after the swap is the last pixel.
            if (u == first) fraction = AtEnd(fraction, ToNextPixel(start) >> 8, forward);
            if (u == last) fraction = AtEnd(fraction, FromLastPixel(end) >> 8, !forward);
            CPixel& pixel = vertical ? picture->RowPointer(u)[v] : picture->RowPointer(v)[u];
            pixel.Put(cmix(colour, pixel.Get(), fraction));
        }
    }
}
