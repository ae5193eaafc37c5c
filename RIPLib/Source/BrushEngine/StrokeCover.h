// How far a stroke has covered each place. The opacity of pens and of brushes with hairs is that of the whole stroke:
// it looks as at full opacity, only paler. Without this its dabs would add up until nothing showed through.
#pragma once

#include "Platform/Basics/FixMath.h"
#include "RIPLib/Source/BrushEngine/PlaceValues.h"

#include <algorithm>

class StrokeCover {
public:
    // Many dabs that half cover a place fill it up. The edge of some tips stays along a line as it is in a dab; a soft
    // one is as firm as after a few of them.
    enum class Edge : uint8_t { FillsUp, Stays, StaysSoft };

    StrokeCover() = default; // paint adds up
    StrokeCover(float opacity, Edge edge) : most_(opacity), edge_(edge) {}
    explicit operator bool() const { return edge_ != Edge::FillsUp || most_ < 1; }

    // What is left to lay of an amount of paint; both are 0 to 1.0.
    Fixed Left(int x, int y, Fixed amount) {
        float& covered = covered_.At(x, y);
        if (amount >= kFixedOne) return covered = most_, amount;
        const float before = covered, fresh = static_cast<float>(amount) / kFixedOne;
        if (edge_ == Edge::FillsUp) {
            covered = std::min(before + fresh * std::max(1 - before / most_, 0.0f), most_);
        } else {
            const float open = std::max(1 - fresh / most_, 0.0f);
            covered = std::max(before, edge_ == Edge::Stays ? fresh : most_ * (1 - open * open * open));
        }
        return before < 1 ? static_cast<Fixed>((covered - before) / (1 - before) * kFixedOne + 0.5f) : 0;
    }

private:
    float most_ = 1;
    Edge edge_ = Edge::FillsUp;
    PlaceValues<float> covered_;
};
