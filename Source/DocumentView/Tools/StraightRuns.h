// The last step before the engine: points that a brush needn't be told of are left out.
#pragma once

#include "RIPLib/Source/BrushEngine/BrushState.h"

namespace Tessary::Umbrane::Tools {

// Drops the points of a stroke that lie on a straight run with the pen held alike. Where the brush follows the speed,
// it joins steps that are suddenly short.
class DrawPointProcessor {
public:
    static DrawPointProcessor& Instance();

    void QueueFirst(const BrushSavePnt& p);
    void QueueNext(const BrushSavePnt& p);
    void DrawRemaining(); // the point that is held back
    void DrawRun();       // the same, but not amid a step
    void Clear() { holding = holding_step = false; }

private:
    void ComeDown(const BrushSavePnt& next) const;
    void DrawTo(const BrushSavePnt&);
    void QueueStep(const BrushSavePnt& p);

    BrushSavePnt anchor; // the last point drawn
    BrushSavePnt run_start, run_end;
    bool begins = false;                        // nothing is drawn after the first point yet
    bool holding = false, holding_step = false; // the step from the anchor to the start of the run
    double step = 0;                            // how long the last one was
};

} // namespace Tessary::Umbrane::Tools
