// Places and directions in the plane, as complex numbers.
#pragma once

#include <array>
#include <complex>

using vector2 = std::complex<double>;

inline double dot(vector2 a, vector2 b) { return (std::conj(a) * b).real(); }
inline double cross(vector2 a, vector2 b) { return (std::conj(a) * b).imag(); }
inline vector2 unit(vector2 v) { return v == 0.0 ? v : v / std::abs(v); }

using plane_curve = std::array<vector2, 4>; // its ends, and the two points that it is drawn toward between them
inline vector2 point_on(const plane_curve& b, double t) {
    const double s = 1 - t;
    return s * s * s * b[0] + 3 * s * s * t * b[1] + 3 * s * t * t * b[2] + t * t * t * b[3];
}
