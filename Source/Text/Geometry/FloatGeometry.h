// The float geometry of text, in picture pixels.
#pragma once

class COffsetAffine2D;

// (x, y) becomes (a x + c y + e, b x + d y + f).
struct DTAffine2D {
    float a = 1, b = 0, c = 0, d = 1, e = 0, f = 0;

    void Init(const COffsetAffine2D& from);
};
