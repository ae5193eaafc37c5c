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
            covered = std::max(before, InOneDab(fresh));
        }
        return before < 1 ? static_cast<Fixed>((covered - before) / (1 - before) * kFixedOne + 0.5f) : 0;
    }
    // The most that Left answers for amounts up to this one.
    Fixed MostLeft(Fixed amount) const {
        const float firm = InOneDab(static_cast<float>(amount) / kFixedOne);
        return std::clamp(static_cast<Fixed>(firm * kFixedOne + 0.5f), amount, kFixedOne);
    }

private:
    float InOneDab(float fresh) const {
        if (edge_ != Edge::StaysSoft) return fresh;
        const float open = std::max(1 - fresh / most_, 0.0f);
        return most_ * (1 - open * open * open);
    }

    float most_ = 1;
    Edge edge_ = Edge::FillsUp;
    PlaceValues<float> covered_;
};
