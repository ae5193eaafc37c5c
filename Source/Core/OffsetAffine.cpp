/*
 * Applies an affine matrix to 16.16 points and vectors. A point is taken relative to (sx, sy),
 * multiplied by the matrix and moved to (tx, ty); VecTransform leaves out both offsets. Pure
 * translations take a shorter path without any multiplication.
 */
#include "Source/Core/OffsetAffine.h"

#include <cmath>

#include "Platform/Basics/Rounding.h"

namespace {

// The product of two 16.16 numbers carries 32 fraction bits; this factor brings it back to 16. For
// example, 1.5 * 2.0 is 98304 * 131072 / 65536 = 196608, or 3.0.
constexpr double kUnit = 1.0 / 65536;

Fixed add(int64_t a, int64_t b) { return static_cast<Fixed>(std::clamp<int64_t>(a + b, INT32_MIN, INT32_MAX)); }

} // namespace

void COffsetAffine2D::Init(Fixed a_, Fixed b_, Fixed c_, Fixed d_, Fixed tx_, Fixed ty_, Fixed sx_, Fixed sy_) {
    a = a_, b = b_, c = c_, d = d_;
    tx = tx_, ty = ty_;
    sx = sx_, sy = sy_;
}

void COffsetAffine2D::Fetch(Fixed* a_, Fixed* b_, Fixed* c_, Fixed* d_, Fixed* tx_, Fixed* ty_, Fixed* sx_,
                            Fixed* sy_) const {
    if (a_) *a_ = a;
    if (b_) *b_ = b;
    if (c_) *c_ = c;
    if (d_) *d_ = d;
    if (tx_) *tx_ = tx;
    if (ty_) *ty_ = ty;
    if (sx_) *sx_ = sx;
    if (sy_) *sy_ = sy;
}

void COffsetAffine2D::Translate(const CFixedVector2& v) { tx += v.x, ty += v.y; }

void COffsetAffine2D::TranslateSource(const CFixedVector2& v) { sx += v.x, sy += v.y; }

void COffsetAffine2D::Transform(CFixedPoint2& p) const { Transform(p, p); }

// Points of a zoomed view may lie beyond 32767: they stop there rather than come back from the other side.
void COffsetAffine2D::Transform(const CFixedPoint2& in, CFixedPoint2& out) const {
    if (is_translation()) {
        out = {add(in.x, int64_t{tx} - sx), add(in.y, int64_t{ty} - sy)};
        return;
    }
    const double dx = static_cast<double>(in.x) - sx, dy = static_cast<double>(in.y) - sy;
    if (is_axis_aligned()) {
        out = {add(Truncate<int64_t>(a * dx * kUnit), tx), add(Truncate<int64_t>(d * dy * kUnit), ty)};
        return;
    }
    // The sum is truncated once; truncating each product by itself could give a different last
    // digit.
    out = {add(Truncate<int64_t>((a * dx + c * dy) * kUnit), tx),
           add(Truncate<int64_t>((b * dx + d * dy) * kUnit), ty)};
}

void COffsetAffine2D::Transform(double* p) const {
    if (is_translation()) {
        p[0] += static_cast<double>(tx) - sx;
        p[1] += static_cast<double>(ty) - sy;
        return;
    }
    // Both differences are taken before p[0] is overwritten, as p[1] needs dx too.
    const double dx = p[0] - sx, dy = p[1] - sy;
    p[0] = (a * dx + c * dy) * kUnit + tx;
    p[1] = (b * dx + d * dy) * kUnit + ty;
}

void COffsetAffine2D::VecTransform(CFixedVector2& v) const {
    const double x = v.x, y = v.y;
    if (is_translation()) return;
    v = {Truncate((a * x + c * y) * kUnit), Truncate((b * x + d * y) * kUnit)};
}

Fixed COffsetAffine2D::GetScale() const {
    // The determinant is the area factor, so its root is a mean scale: 2 across and 8 down give 4.
    // Mirroring makes it negative, hence the absolute value.
    const double determinant = (a * kUnit) * (d * kUnit) - (b * kUnit) * (c * kUnit);
    return DoubleToFixed(std::sqrt(std::abs(determinant)));
}
