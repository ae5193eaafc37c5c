// The small value types in which pixels, rectangles, bounds and transforms are passed, and fixed-point helpers.
#pragma once

#include "Platform/Basics/Types.h"

#include <algorithm>
#include <bit>

// x as 16.16, rounded to nearest with ties to even; beyond the range it wraps.
inline Fixed DoubleToFixed(double x) {
    return static_cast<Fixed>(std::bit_cast<uint64_t>(x + 103079215104.0) & 0xFFFFFFFF);
}
// The 16.16 product, truncated toward zero.
inline Fixed ZFixMul(Fixed a, Fixed b) {
    const int64_t product = static_cast<int64_t>(a) * b / 65536;
    return product == static_cast<Fixed>(product) ? static_cast<Fixed>(product) : INT32_MIN;
}
// The 16.16 quotient, rounded to nearest; b is not 0.
inline Fixed ZFixDiv(Fixed a, Fixed b) { return DoubleToFixed(static_cast<double>(a) / b); }
// Quick square root; 0 below 1e-38.
double sqrt_(double x);
// 1 / sqrt(x) for k1 = 0.5 and k2 = 3; the second argument has no effect.
double sqrtinv_(double x, double, float k1, float k2);

// A pixel: from the highest byte transparency (0 opaque) or selection (0 selected), red, green, blue.
class CPixel {
public:
    CPixel() = default;
    constexpr explicit CPixel(uint32_t value) : value_(value) {}
    constexpr uint32_t Get() const { return value_; }
    void Put(uint32_t value) { value_ = value; }
    // A row of CPixel is a row of 32-bit words.
    uint32_t* GetP() { return &value_; }
    const uint32_t* GetP() const { return &value_; }
    bool Equal(CPixel other) const { return value_ == other.value_; }
    friend bool operator==(CPixel, CPixel) = default;

    constexpr uint8_t Top() const { return value_ >> 24; }
    constexpr uint8_t Red() const { return value_ >> 16; }
    constexpr uint8_t Green() const { return value_ >> 8; }
    constexpr uint8_t Blue() const { return value_; }

private:
    uint32_t value_ = 0;
};
inline constexpr CPixel kPixelBlack{0};

// The pixel of the filter layers.
class CPix {
public:
    void Put(uint32_t value) { value_ = value; }
    uint32_t value_ = 0;
};

// One bit of alpha, five bits for each colour.
class Pixel16 {
public:
    void Init(uint16_t alpha, uint16_t red, uint16_t green, uint16_t blue) {
        value_ = static_cast<uint16_t>(alpha << 15 | red << 10 | green << 5 | blue);
    }
    uint16_t Get() const { return value_; }
    uint16_t Alpha() const { return value_ >> 15; }
    uint16_t Red() const { return value_ >> 10 & 31; }
    uint16_t Green() const { return value_ >> 5 & 31; }
    uint16_t Blue() const { return value_ & 31; }
    void SetAlpha(uint16_t v) { value_ = static_cast<uint16_t>((value_ & 0x7FFF) | v << 15); }
    void SetRed(uint16_t v) { value_ = static_cast<uint16_t>((value_ & 0x83FF) | v << 10); }
    void SetGreen(uint16_t v) { value_ = static_cast<uint16_t>((value_ & 0xFC1F) | v << 5); }
    void SetBlue(uint16_t v) { value_ = static_cast<uint16_t>((value_ & 0xFFE0) | v); }

private:
    uint16_t value_ = 0;
};

struct CVector {
    int32_t x = 0;
    int32_t y = 0;
    CVector() = default;
    CVector(int32_t x_, int32_t y_) : x(x_), y(y_) {}
};

// 16.16 vectors and points.
struct CFixedVector2 {
    Fixed x = 0;
    Fixed y = 0;
    CFixedVector2() = default;
    CFixedVector2(Fixed x_, Fixed y_) : x(x_), y(y_) {}

    // Scaled by a 16.16 number.
    CFixedVector2 operator*(Fixed k) const { return {ZFixMul(x, k), ZFixMul(y, k)}; }
    Fixed Length() const;
    // To length 1.0; a zero vector stays.
    void Normalize();
    friend bool operator==(const CFixedVector2&, const CFixedVector2&) = default;
};
// The cross product.
Fixed operator&(const CFixedVector2& a, const CFixedVector2& b);

struct CFixedPoint2 {
    Fixed x = 0;
    Fixed y = 0;
    CFixedPoint2() = default;
    CFixedPoint2(Fixed x_, Fixed y_) : x(x_), y(y_) {}

    CFixedPoint2& operator-=(const CFixedVector2& v) { return *this = {x - v.x, y - v.y}; }
    // Becomes the point halfway between two others.
    void Average(const CFixedPoint2& a, const CFixedPoint2& b) { *this = {(a.x + b.x) >> 1, (a.y + b.y) >> 1}; }
    friend bool operator==(const CFixedPoint2&, const CFixedPoint2&) = default;
};
inline CFixedPoint2 operator+(const CFixedPoint2& p, const CFixedVector2& v) { return {p.x + v.x, p.y + v.y}; }
inline CFixedPoint2 operator-(const CFixedPoint2& p, const CFixedVector2& v) { return {p.x - v.x, p.y - v.y}; }

struct CPoint2D {
    float x = 0;
    float y = 0;
};

// A rectangle of pixels; right and bottom lie outside. Constructed top first, like Rect.
struct CRect {
    int32_t left = 0;
    int32_t top = 0;
    int32_t right = 0;
    int32_t bottom = 0;

    CRect() = default;
    CRect(int32_t top_, int32_t left_, int32_t bottom_, int32_t right_)
        : left(left_), top(top_), right(right_), bottom(bottom_) {}

    // A rectangle of width 0 is not null.
    bool Null() const { return left > right || top > bottom; }
    // Makes it the neutral element of Add.
    void Nullify() {
        left = top = INT32_MAX;
        right = bottom = INT32_MIN;
    }
    int32_t Width() const { return Null() ? 0 : static_cast<int16_t>(right - left); }
    int32_t Height() const { return Null() ? 0 : static_cast<int16_t>(bottom - top); }
    bool Inside(const CRect& other) const {
        return left >= other.left && right <= other.right && top >= other.top && bottom <= other.bottom;
    }
    // Touching edges count as outside.
    bool Outside(const CRect& other) const {
        return right <= other.left || bottom <= other.top || left >= other.right || top >= other.bottom;
    }
    void Add(const CRect& other) {
        left = std::min(left, other.left);
        top = std::min(top, other.top);
        right = std::max(right, other.right);
        bottom = std::max(bottom, other.bottom);
    }
    void Intersect(const CRect& other) {
        left = std::max(left, other.left);
        top = std::max(top, other.top);
        right = std::min(right, other.right);
        bottom = std::min(bottom, other.bottom);
    }
    void Translate(const CVector& v) {
        if (Null()) return;
        left += v.x;
        right += v.x;
        top += v.y;
        bottom += v.y;
    }
    void Inset(int32_t dx, int32_t dy) {
        if (Null()) return;
        left += dx;
        right -= dx;
        top += dy;
        bottom -= dy;
    }
    void TGet(Rect& out) const {
        out = {static_cast<int16_t>(top), static_cast<int16_t>(left), static_cast<int16_t>(bottom),
               static_cast<int16_t>(right)};
    }
    friend bool operator==(const CRect&, const CRect&) = default;
};

// A rectangle of 16.16 numbers in a picture.
struct FixRect {
    Fixed left = 0;
    Fixed top = 0;
    Fixed right = 0;
    Fixed bottom = 0;
};

// 16.16 bounds.
struct CBounds {
    Fixed min_x = 0;
    Fixed min_y = 0;
    Fixed max_x = 0;
    Fixed max_y = 0;

    bool Null() const { return min_x > max_x || min_y > max_y; }
    void Nullify() {
        min_x = min_y = INT32_MAX;
        max_x = max_y = INT32_MIN;
    }
    void AddPoint(const CFixedPoint2& p) {
        min_x = std::min(min_x, p.x);
        max_x = std::max(max_x, p.x);
        min_y = std::min(min_y, p.y);
        max_y = std::max(max_y, p.y);
    }
    void Add(const CBounds& other);
    void Translate(const CFixedVector2& v);
    void Inset(Fixed dx, Fixed dy);
    void ScaleAboutCenter(Fixed scale);
    Fixed Width() const { return Null() ? 0 : max_x - min_x; }
    Fixed Height() const { return Null() ? 0 : max_y - min_y; }
    // The corners: upper left, upper right, lower right, lower left.
    void GetPoints(CFixedPoint2& c1, CFixedPoint2& c2, CFixedPoint2& c3, CFixedPoint2& c4) const;
    // Become those of the transformed rectangle.
    template <class Affine>
    void TransformBy(const Affine& affine) {
        if (Null()) return;
        CFixedPoint2 corners[4];
        GetPoints(corners[0], corners[1], corners[2], corners[3]);
        Nullify();
        for (CFixedPoint2& corner : corners) {
            affine.Transform(corner);
            AddPoint(corner);
        }
    }
    // The pixels that the bounds touch.
    void ConvertToRect(CRect& rect) const;
};

struct CBounds2D {
    float min_x = 0;
    float min_y = 0;
    float max_x = 0;
    float max_y = 0;

    bool Null() const { return min_x > max_x || min_y > max_y; }
    void Nullify() {
        min_x = min_y = 1e37f;
        max_x = max_y = -1e37f;
    }
    void AddPoint(const CPoint2D& p) {
        min_x = std::min(min_x, p.x);
        max_x = std::max(max_x, p.x);
        min_y = std::min(min_y, p.y);
        max_y = std::max(max_y, p.y);
    }
    void ConvertToRect(CRect& rect) const;
};

// Maps (x, y) to (a x + c y + tx, b x + d y + ty); all 16.16.
struct CAffine2D {
    Fixed a = 0;
    Fixed b = 0;
    Fixed c = 0;
    Fixed d = 0;
    Fixed tx = 0;
    Fixed ty = 0;

    void Init(Fixed a_, Fixed b_, Fixed c_, Fixed d_, Fixed tx_, Fixed ty_) { *this = {a_, b_, c_, d_, tx_, ty_}; }
    void Translate(const CFixedVector2& v) {
        tx += v.x;
        ty += v.y;
    }
    void Transform(const CFixedPoint2& in, CFixedPoint2& out) const;
    void Transform(CFixedPoint2& p) const { Transform(p, p); }
    void TransformBounds(CBounds* bounds) const { bounds->TransformBy(*this); }
};

// Bilinear blends of four packed pixels (upper left, upper right, lower left, lower right) with 8-bit weights; the
// quick one works in quarters.
uint32_t InterpolatePixels(uint32_t p00, uint32_t p10, uint32_t p01, uint32_t p11, uint32_t fx, uint32_t fy);
uint32_t QuickInterpolatePixels(uint32_t p00, uint32_t p10, uint32_t p01, uint32_t p11, uint32_t fx, uint32_t fy);
