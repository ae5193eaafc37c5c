/*
 * Turns a fixed-point transform with an origin of its own into plain float coefficients.
 */
#include "Source/Text/Geometry/FloatGeometry.h"

#include "Source/Text/Outline/OffsetAffine.h"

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
    // The origin is taken off before the matrix: scale 2, origin 10 and shift 3 give 3 - 20 = -17.
    e = static_cast<float>(v[4] - v[0] * v[6] - v[2] * v[7]);
    f = static_cast<float>(v[5] - v[1] * v[6] - v[3] * v[7]);
}
