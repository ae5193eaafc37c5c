// The float geometry of text, in picture pixels with y downwards.
#pragma once

#include "RIPLib/Source/Raster/RasterTypes.h"

#include <array>
#include <cmath>

class COffsetAffine2D;

struct Vector2D {
    float x = 0, y = 0;

    Vector2D& operator+=(Vector2D v) { return x += v.x, y += v.y, *this; }
    float GetSqrNorm() const { return x * x + y * y; }
    float GetNorm() const { return std::sqrt(GetSqrNorm()); }
    friend bool operator==(Vector2D, Vector2D) = default;
};
inline Vector2D operator+(Vector2D u, Vector2D v) { return {u.x + v.x, u.y + v.y}; }
inline Vector2D operator-(Vector2D u, Vector2D v) { return {u.x - v.x, u.y - v.y}; }
inline Vector2D operator*(Vector2D v, float k) { return {v.x * k, v.y * k}; }
inline Vector2D operator/(Vector2D v, float k) { return {v.x / k, v.y / k}; }
inline float Determinant(Vector2D u, Vector2D v) { return u.x * v.y - u.y * v.x; }
inline Vector2D Midpoint(Vector2D u, Vector2D v) { return {(u.x + v.x) / 2, (u.y + v.y) / 2}; }
Vector2D Turned(Vector2D v, double radians); // anticlockwise on the screen
inline Vector2D FromFixed(const Fixed* p) {
    return {static_cast<float>(p[0]) / kFixedOne, static_cast<float>(p[1]) / kFixedOne};
}

using Quadrilateral = std::array<Vector2D, 4>;

// Null when made: then it is the neutral element of Add, and stays as it is when moved or inset.
struct DTBounds {
    float left = 1e38f, top = 1e38f, right = -1e38f, bottom = -1e38f;

    bool Null() const { return left > right || top > bottom; }
    void AddPoint(Vector2D p);
    void Add(const DTBounds& other);
    void Translate(Vector2D v);
    void Inset(float dx, float dy);
    Quadrilateral GetPoints() const { return {{{left, top}, {right, top}, {right, bottom}, {left, bottom}}}; }
    // The pixels that it touches, as far as 16 bits reach; an empty rectangle for a null box.
    CRect ConvertToRect() const;
    Rect PixelRect() const;
};

struct DTMasterAffine2D {
    double scaleX = 1, scaleY = 1; // negative ones mirror
    double slant = 0;
    double scale = 1;
    double angle = 0; // anticlockwise on the screen
    double translation[2] = {};
};

// (x, y) becomes (a x + c y + e, b x + d y + f).
struct DTAffine2D {
    float a = 1, b = 0, c = 0, d = 1, e = 0, f = 0;

    void Init(const COffsetAffine2D& from);
    void Master(const DTMasterAffine2D& from);

    DTAffine2D Translated(Vector2D v) const { return {a, b, c, d, e + v.x, f + v.y}; }
    // For a buffer that begins at the area's corner.
    DTAffine2D From(const CRect& area) const {
        return Translated({static_cast<float>(-area.left), static_cast<float>(-area.top)});
    }
    Vector2D Transform(Vector2D p) const { return {a * p.x + c * p.y + e, b * p.x + d * p.y + f}; }
    DTBounds TransformBounds(const DTBounds& box) const;
    float GetScale() const { return std::sqrt(std::abs(a * d - b * c)); }
    friend bool operator==(const DTAffine2D&, const DTAffine2D&) = default;
};
