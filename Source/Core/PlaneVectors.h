// Places and directions in the plane, as complex numbers.
#pragma once

#include <complex>

using vector2 = std::complex<double>;

inline double dot(vector2 a, vector2 b) { return (std::conj(a) * b).real(); }
inline double cross(vector2 a, vector2 b) { return (std::conj(a) * b).imag(); }
inline vector2 unit(vector2 v) { return v == 0.0 ? v : v / std::abs(v); }
