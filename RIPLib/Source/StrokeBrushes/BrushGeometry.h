// Points and vectors of the stroke engines, and the densities of paint. x grows to the right, y downwards, z upwards
// from the canvas.
#pragma once

#include "RIPLib/Source/Raster/RasterTypes.h"

#include <array>
#include <span>

struct CVector2D {
    float x = 0;
    float y = 0;

    CVector2D operator+(CVector2D b) const { return {x + b.x, y + b.y}; }
    CVector2D operator*(float k) const { return {x * k, y * k}; }
    CVector2D operator/(float k) const { return {x / k, y / k}; }
    float Dot(CVector2D b) const { return x * b.x + y * b.y; }
    float Cross(CVector2D b) const { return x * b.y - b.x * y; }
    CVector2D Right90() const { return {-y, x}; } // clockwise on the screen
    CVector2D Left90() const { return {y, -x}; }
    float Magnitude() const;
    float Unitize(); // answers the length it had; a zero vector stays
};

inline CVector2D operator-(CPoint2D a, CPoint2D b) { return {a.x - b.x, a.y - b.y}; }
inline CPoint2D operator+(CPoint2D p, CVector2D v) { return {p.x + v.x, p.y + v.y}; }
inline CPoint2D& operator+=(CPoint2D& p, CVector2D v) { return p = p + v; }
inline CPoint2D& operator-=(CPoint2D& p, CVector2D v) { return p = {p.x - v.x, p.y - v.y}; }

struct CVector3D {
    float x = 0;
    float y = 0;
    float z = 0;

    CVector3D operator+(const CVector3D& b) const { return {x + b.x, y + b.y, z + b.z}; }
    CVector3D operator*(float k) const { return {x * k, y * k, z * k}; }
    CVector3D& operator*=(float k) { return *this = *this * k; }
    float Dot(const CVector3D& b) const { return x * b.x + y * b.y + z * b.z; }
    CVector3D Cross(const CVector3D& b) const { return {y * b.z - b.y * z, b.x * z - x * b.z, b.y * x - y * b.x}; }
    float Unitize(); // answers the square of the length it had
};

struct CPoint3D {
    float x = 0;
    float y = 0;
    float z = 0;

    CPoint3D& operator+=(const CVector3D& v) { return *this = {x + v.x, y + v.y, z + v.z}; }
    float Dot(const CVector3D& v) const { return x * v.x + y * v.y + z * v.z; }
    float Dot(const CPoint3D& p) const { return x * p.x + y * p.y + z * p.z; }
};

// Colours as densities of paint, which add up where paint lies over paint: 1024 steps for three decades.
namespace ColorConverter {
std::span<const uint16_t, 256> GetRGB2CMYTable();  // by channel value
std::span<const uint8_t, 10000> GetCMY2RGBTable(); // by density; room for sums of several
} // namespace ColorConverter
