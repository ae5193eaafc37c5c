// A hand that rests still trembles, and so do a tablet's numbers. To and fro on one spot is no way to paint along.
#pragma once

#include "RIPLib/Source/BrushEngine/BrushState.h"

namespace Tessary::Umbrane::Tools {

class Tremble {
public:
    void Begin(const BrushSavePnt& p);
    bool Holds(const BrushSavePnt& p); // the next one, which is of no account then

private:
    BrushSavePnt spot, last; // the spot's pressure is the highest there
    double way = 0;          // since the pen came to the spot
};

} // namespace Tessary::Umbrane::Tools
