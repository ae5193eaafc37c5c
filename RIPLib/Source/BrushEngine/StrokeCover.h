// How far a stroke has covered each place. The opacity of pens and of brushes with hairs is that of the whole stroke:
// it looks as at full opacity, only paler. Without this its dabs would add up until nothing showed through.
#pragma once

#include "Platform/Basics/FixMath.h"
#include "RIPLib/Source/BrushEngine/PlaceValues.h"

#include <algorithm>

class StrokeCover {
public:
    StrokeCover() = default; // paint adds up
    explicit StrokeCover(float opacity) : most_(opacity) {}
    explicit operator bool() const { return most_ < 1; }

    // What is left to lay of an amount of paint; both are 0 to 1.0.
    Fixed Left(int x, int y, Fixed amount) {
        float& covered = covered_.At(x, y);
        const float more = static_cast<float>(amount) * std::max(1 - covered / most_, 0.0f);
        const float left = more / (1 - covered);
        covered = std::min(covered + more / kFixedOne, most_);
        return static_cast<Fixed>(left + 0.5f);
    }

private:
    float most_ = 1;
    PlaceValues<float> covered_;
};
