// A stroke as one ribbon: as wide as the brush, with colours or a pattern that run along or across it. Turns are
// rounded on their outer side.
#pragma once

#include "RIPLib/Source/BrushEngine/EngineMath.h"
#include "RIPLib/Source/StrokeBrushes/BilinearWarp.h"
#include "RIPLib/Source/StrokeBrushes/BrushGeometry.h"

#include <optional>

struct RibbonPoint {
    CPoint2D at;
    float radius = 0;
    float opacity = 1;
    uint32_t color = 0;
};

class CMappedStroke {
public:
    CMappedStroke(picture* target, canvas* document, const RibbonPoint& start) : warp_(target, document) {
        next_.point = start;
    }

    // Goes on to a point. What is painted lies one segment behind, since how a segment ends depends on the next one.
    void RenderLine(RibbonPoint to, CRect& changed);
    void RenderLineEnd(CRect& changed); // the last segment, with a square end

private:
    // Both edges at a point: where the segment before it ends and the one behind it begins, and the middle of the arc
    // between these.
    struct Edge {
        CPoint2D before, arc, after;
        bool rounded = false;
    };
    struct Joint {
        RibbonPoint point;
        Edge edges[2];                     // left and right of the way
        float along = 0;                   // how much of the pattern has run through
        float turn = 0;                    // radians
        bool begins = false, ends = false; // the stroke
    };

    float PatternStep(float width) const;
    void Join(CVector2D direction, float length, const RibbonPoint& to);
    void PaintSegment(const Joint& from, const Joint& to, CRect& changed) const;
    void PaintArc(CPoint2D centre, WarpPoint begin, WarpPoint end, CPoint2D centre_source, float radius,
                  const WarpSource&, CRect& changed) const;

    CBilinearWarpRenderer warp_;
    std::optional<Joint> last_; // where the segment that waits begins
    Joint next_;                // and where it ends
    CVector2D direction_;
    float length_ = 0;
    float start_ = urand(); // in a pattern that is used as opacity
};
