/*
 * Does the float arithmetic for boxes and affine maps: growing and moving boxes, rounding them to
 * pixels, and building matrices from fixed-point or separate parameters. A box starts out null,
 * and the methods that change or map it must keep a null box null.
 */
#include "Source/Document/Outlines/FloatGeometry.h"

#include "Source/Core/OffsetAffine.h"

Vector2D Turned(Vector2D v, double radians) {
    const double cosine = std::cos(radians), sine = std::sin(radians);
    return {static_cast<float>(v.x * cosine + v.y * sine), static_cast<float>(v.y * cosine - v.x * sine)};
}

void DTBounds::AddPoint(Vector2D p) {
    if (p.x < left) left = p.x;
    if (p.x > right) right = p.x;
    if (p.y < top) top = p.y;
    if (p.y > bottom) bottom = p.y;
}

void DTBounds::Add(const DTBounds& other) {
    // A null box has sides of 1e38 the wrong way round; adding its corners would stretch this box
    // across everything.
    if (other.Null()) return;
    AddPoint({other.left, other.top});
    AddPoint({other.right, other.bottom});
}

void DTBounds::Translate(Vector2D v) {
    if (!Null()) *this = {left + v.x, top + v.y, right + v.x, bottom + v.y};
}

void DTBounds::Inset(float dx, float dy) {
    if (!Null()) *this = {left + dx, top + dy, right - dx, bottom - dy};
}

CRect DTBounds::ConvertToRect() const {
    if (Null()) return {};
    // With room for the margins that callers add.
    constexpr float kFarthest = 32000;
    const auto side = [](float v) {
        // Clamping comes before the cast, as a float beyond the integer's range has no defined
        // result. The order of the comparisons also sends a NaN to -32000.
        return static_cast<int32_t>(v > kFarthest ? kFarthest : v > -kFarthest ? v : -kFarthest);
    };
    return {side(std::floor(top)), side(std::floor(left)), side(std::ceil(bottom)), side(std::ceil(right))};
}

Rect DTBounds::PixelRect() const {
    Rect r;
    ConvertToRect().TGet(r);
    return r;
}

void DTAffine2D::Init(const COffsetAffine2D& from) {
    Fixed m[8];
    from.Fetch(&m[0], &m[1], &m[2], &m[3], &m[4], &m[5], &m[6], &m[7]);
    double v[8];
    for (int i = 0; i < 8; ++i)
        v[i] = m[i] / 65536.0;
    a = static_cast<float>(v[0]);
    b = static_cast<float>(v[1]);
    c = static_cast<float>(v[2]);
    d = static_cast<float>(v[3]);
    // The source subtracts the offset m[6], m[7] before its linear part; here that is folded into
    // the translation. Doubles keep the differences exact until the end.
    e = static_cast<float>(v[4] - v[0] * v[6] - v[2] * v[7]);
    f = static_cast<float>(v[5] - v[1] * v[6] - v[3] * v[7]);
}

// Scales first, then shifts x by slant times y, then turns, and translates last.
void DTAffine2D::Master(const DTMasterAffine2D& from) {
    const double sine = std::sin(from.angle) * from.scale, cosine = std::cos(from.angle) * from.scale;
    a = static_cast<float>(cosine * from.scaleX);
    b = static_cast<float>(-sine * from.scaleX);
    c = static_cast<float>((cosine * from.slant + sine) * from.scaleY);
    d = static_cast<float>((cosine - sine * from.slant) * from.scaleY);
    e = static_cast<float>(from.translation[0]);
    f = static_cast<float>(from.translation[1]);
}

DTBounds DTAffine2D::TransformBounds(const DTBounds& box) const {
    DTBounds mapped;
    if (box.Null()) return mapped;
    // After a turn any corner may be the outermost, so all four are mapped.
    for (const Vector2D corner : box.GetPoints())
        mapped.AddPoint(Transform(corner));
    return mapped;
}
