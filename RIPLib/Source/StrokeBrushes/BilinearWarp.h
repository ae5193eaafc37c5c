// Fills quadrilaterals and triangles of a picture with whatever belongs to the matching places of a source.
#pragma once

#include "RIPLib/Source/StrokeBrushes/DabPainting.h"

#include <array>
#include <optional>

struct WarpPoint {
    CPoint2D at;
    CPoint2D source;
};
struct WarpPaint {
    uint32_t color = 0;
    Fixed amount = 0;                // 1.0 covers
    std::optional<uint32_t> stencil; // with this pixel of a pattern, the brush's method lays the paint
};
using WarpSource = std::function<WarpPaint(CPoint2D source)>;

class CBilinearWarpRenderer {
public:
    CBilinearWarpRenderer(picture* target, canvas* document) : target_(target), document_(document) {}

    // Corners in order around the shape; `changed` grows by what was painted.
    void Render(const std::array<WarpPoint, 4>& corners, const WarpSource&, CRect& changed) const;
    void RenderTriangle(std::array<WarpPoint, 3> corners, const WarpSource&, CRect& changed) const;

private:
    void OutputWarp(const std::array<WarpPoint, 4>& corners, const WarpSource&, CRect& changed, int depth) const;

    picture* target_;
    canvas* document_;
};
