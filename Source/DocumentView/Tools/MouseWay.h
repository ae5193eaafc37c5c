// The way of a hand that holds a mouse.
#pragma once

#include "RIPLib/Source/BrushEngine/BrushState.h"

#include <optional>
#include <vector>

namespace Tessary::Umbrane::Tools {

// A mouse tells whole pixels, and a line would show their steps, most of all a slow one, and one that is drawn in a
// small view. The hand's way is somewhere in those pixels, and as straight as they allow.
class MouseWay {
public:
    struct Place {
        BrushSavePnt sample;
        std::optional<BrushSavePnt> corner; // where the hand has turned with it: the point before belongs there
    };

    void Begin(const BrushSavePnt& sample) { samples = {sample}; }
    Place Follow(const BrushSavePnt& sample); // a pen's stay where they are

private:
    std::vector<BrushSavePnt> samples; // of the last straight piece
};

} // namespace Tessary::Umbrane::Tools
