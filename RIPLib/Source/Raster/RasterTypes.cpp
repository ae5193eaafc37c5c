/*
 * Works out quick square roots from a guess made on the bits of a double, and holds the longer
 * operations on fixed-point vectors, bounds, transforms and packed pixels. RootEstimate feeds both
 * root functions, on which Length and Normalize rest. No state is kept between calls.
 */
#include "RIPLib/Source/Raster/RasterTypes.h"

#include "Platform/Basics/Rounding.h"

namespace {
// Half the exponent: a first guess at the square root.
float RootEstimate(double x) {
    const auto bits = std::bit_cast<uint64_t>(x);
    // The shift halves the exponent together with its bias of 1023, and 0x1FF80000 restores the
    // missing 511.5. For 4 the upper word 0x40100000 becomes 0x40000000, exactly 2; for 2 the
    // guess is 1.5.
    const uint64_t upper = (bits >> 33) + 0x1FF80000;
    return static_cast<float>(std::bit_cast<double>(upper << 32 | (bits & 0xFFFFFFFF)));
}
} // namespace

double sqrt_(double x) {
    if (x < 1e-38) return 0;
    const float estimate = RootEstimate(x), squared = estimate * estimate;
    const double g = estimate, g2 = squared, xs = static_cast<float>(x);
    // This is already close to 1 / sqrt(x): x = 2 with g = 1.5 gives 8.75 / 12.375 = 0.70707. Two
    // Newton rounds refine it without dividing, and x * y turns it into the root.
    double y = (3.0 * g2 + xs) / (g * (g2 + 3.0 * xs));
    for (int i = 0; i < 2; ++i)
        y = y * 0.5 * (3.0 - y * (x * y));
    return x * y;
}

// x must be above zero: unlike sqrt_, nothing here stops 0, whose guess of 0 would lead to 0 / 0.
double sqrtinv_(double x, double, float k1, float k2) {
    const float g = RootEstimate(x), g2 = g * g, xs = static_cast<float>(x);
    double y = (g2 * k2 + xs) / (g * (g2 + xs * k2));
    for (int i = 0; i < 2; ++i)
        y = k1 * y * (k2 - y * (x * y));
    return y;
}

// Raw 16.16 values need no scaling, since the root of their squares is 16.16 again.
Fixed CFixedVector2::Length() const { return Truncate(sqrt_(static_cast<double>(x) * x + static_cast<double>(y) * y)); }

void CFixedVector2::Normalize() {
    // Vectors along an axis get length 1.0 exactly, and a zero vector never reaches sqrtinv_.
    if (x == 0 || y == 0) {
        const auto sign = [](Fixed v) { return v > 0 ? kFixedOne : v < 0 ? -kFixedOne : 0; };
        *this = {sign(x), sign(y)};
        return;
    }
    const double scale = sqrtinv_(static_cast<double>(x) * x + static_cast<double>(y) * y, 0, 0.5f, 3.0f);
    *this = {DoubleToFixed(x * scale), DoubleToFixed(y * scale)};
}

Fixed operator&(const CFixedVector2& a, const CFixedVector2& b) {
    return Truncate((static_cast<double>(a.x) * b.y - static_cast<double>(a.y) * b.x) / 65536);
}

// Bounds emptied by Nullify change nothing here, but default ones are the point (0, 0) and pull in
// the origin.
void CBounds::Add(const CBounds& other) {
    min_x = std::min(min_x, other.min_x);
    min_y = std::min(min_y, other.min_y);
    max_x = std::max(max_x, other.max_x);
    max_y = std::max(max_y, other.max_y);
}

void CBounds::Translate(const CFixedVector2& v) {
    if (Null()) return;
    min_x += v.x;
    max_x += v.x;
    min_y += v.y;
    max_y += v.y;
}

void CBounds::Inset(Fixed dx, Fixed dy) {
    if (Null()) return;
    min_x += dx;
    max_x -= dx;
    min_y += dy;
    max_y -= dy;
}

void CBounds::ScaleAboutCenter(Fixed scale) {
    if (Null()) return;
    // From 2.0 to 6.0 with scale 0.5, the centre 4.0 stays and the bounds become 3.0 to 5.0.
    const Fixed cx = (min_x + max_x) >> 1, cy = (min_y + max_y) >> 1;
    min_x = ZFixMul(min_x - cx, scale) + cx;
    max_x = ZFixMul(max_x - cx, scale) + cx;
    min_y = ZFixMul(min_y - cy, scale) + cy;
    max_y = ZFixMul(max_y - cy, scale) + cy;
}

void CBounds::GetPoints(CFixedPoint2& c1, CFixedPoint2& c2, CFixedPoint2& c3, CFixedPoint2& c4) const {
    c1 = {min_x, min_y};
    c2 = {max_x, min_y};
    c3 = {max_x, max_y};
    c4 = {min_x, max_y};
}

void CBounds::ConvertToRect(CRect& rect) const {
    // The 64-bit sum cannot overflow near INT32_MAX. 3.0 stays 3 and 3.5 becomes 4, while the
    // shifts below round down, -0.5 to -1.
    const auto ceiling = [](Fixed v) { return static_cast<int32_t>((int64_t{v} + 65535) >> 16); };
    rect = CRect(min_y >> 16, min_x >> 16, ceiling(max_y), ceiling(max_x));
}

void CBounds2D::ConvertToRect(CRect& rect) const {
    rect = CRect(Truncate<int16_t>(std::floor(min_y)), Truncate<int16_t>(std::floor(min_x)),
                 Truncate<int16_t>(std::ceil(max_y)), Truncate<int16_t>(std::ceil(max_x)));
}

void CAffine2D::Transform(const CFixedPoint2& in, CFixedPoint2& out) const {
    if (b == 0 && c == 0 && a == kFixedOne && d == kFixedOne) {
        out = {in.x + tx, in.y + ty};
        return;
    }
    // These copies let in and out be the same point, as in the one-argument Transform.
    const double x = in.x, y = in.y;
    out = {Truncate((a * x + c * y) * (1.0 / 65536)) + tx, Truncate((b * x + d * y) * (1.0 / 65536)) + ty};
}

uint32_t InterpolatePixels(uint32_t p00, uint32_t p10, uint32_t p01, uint32_t p11, uint32_t fx, uint32_t fy) {
    constexpr uint32_t kLow = 0x00FF00FF, kHigh = ~kLow;
    const auto lerp = [](uint32_t p, uint32_t q, uint32_t f) {
        // Blends two bytes at once. A falling byte borrows from the one above, but adding p
        // settles the borrow and the mask drops the fractions. From 0 to 255 with f = 128 gives
        // 127.
        const uint32_t low = ((p & kLow) + ((((q & kLow) - (p & kLow)) * f) >> 8)) & kLow;
        const uint32_t high = ((((q & kHigh) >> 8) - ((p & kHigh) >> 8)) * f + (p & kHigh)) & kHigh;
        return low | high;
    };
    return lerp(lerp(p00, p10, fx), lerp(p01, p11, fx), fy);
}

uint32_t QuickInterpolatePixels(uint32_t p00, uint32_t p10, uint32_t p01, uint32_t p11, uint32_t fx, uint32_t fy) {
    // Clearing two bits in each byte keeps the shift from spilling into the byte below. Weights
    // add up to 4, so a byte reaches at most 4 * 63 = 252 and never carries; four pixels of 255
    // give 252.
    const auto quarter = [](uint32_t p) { return (p & ~0x03030303u) >> 2; };
    const uint32_t wx = fx >> 6, wy = fy >> 6;
    const uint32_t top = quarter(quarter(p00) * (4 - wx) + quarter(p10) * wx);
    const uint32_t bottom = quarter(quarter(p01) * (4 - wx) + quarter(p11) * wx);
    return top * (4 - wy) + bottom * wy;
}
