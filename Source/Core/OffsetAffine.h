// The 16.16 affine transform of the program's integer geometry: the source point (sx, sy) lands on (tx, ty), and
// everything around it is scaled and turned by the matrix.
#pragma once

#include "RIPLib/Source/Raster/RasterTypes.h"

// (x, y) becomes (a (x - sx) + c (y - sy) + tx, b (x - sx) + d (y - sy) + ty), truncated toward zero.
class COffsetAffine2D {
public:
    void Init(Fixed a, Fixed b, Fixed c, Fixed d, Fixed tx, Fixed ty, Fixed sx, Fixed sy);
    // Null pointers are skipped.
    void Fetch(Fixed* a, Fixed* b, Fixed* c, Fixed* d, Fixed* tx = nullptr, Fixed* ty = nullptr, Fixed* sx = nullptr,
               Fixed* sy = nullptr) const;
    void Translate(const CFixedVector2& v);
    void TranslateSource(const CFixedVector2& v);

    void Transform(CFixedPoint2& p) const;
    void Transform(const CFixedPoint2& in, CFixedPoint2& out) const;
    void Transform(double* p) const;           // 65536.0 is one unit
    void VecTransform(CFixedVector2& v) const; // the matrix alone
    void TransformBounds(CBounds* bounds) const { bounds->TransformBy(*this); }
    Fixed GetScale() const;

private:
    bool is_axis_aligned() const { return b == 0 && c == 0; }
    bool is_translation() const { return is_axis_aligned() && a == kFixedOne && d == kFixedOne; }

    Fixed a = 0, b = 0, c = 0, d = 0;
    Fixed tx = 0, ty = 0;
    Fixed sx = 0, sy = 0;
};

inline CFixedVector2 operator-(const CFixedPoint2& p, const CFixedPoint2& q) {
    return {static_cast<Fixed>(int64_t{p.x} - q.x), static_cast<Fixed>(int64_t{p.y} - q.y)};
}
