// What the brushes of the mixer pad share: a stroke is a chain of quadrilaterals between the brush's edges at its dabs,
// and the brush carries paint in a row of wells across its width.
#pragma once

#include "RIPLib/Source/Raster/RasterTypes.h"
#include "RIPLib/Source/StrokeBrushes/MixGeometry.h"

#include <vector>

class CColorMixCanvas;

inline constexpr int kMixerWells = 100;
using MixerWells = std::array<uint32_t, kMixerWells>; // colours with plain alpha

class CColorMixToolBase {
public:
    virtual ~CColorMixToolBase() = default;

    void SetToolSize(float size) { size_ = size; }
    float ToolSize() const { return size_; }
    void ToggleMixingMode() { subtractive_ = !subtractive_; }
    bool IsSubtractiveMode() const { return subtractive_; }

    // A stroke, in pixels of the pad, which is told what changed. The brush comes down heading away from where it was.
    void ToolDown(CColorMixCanvas&, const CColorMixTabletPoint&);
    void ToolMove(CColorMixCanvas&, const CColorMixTabletPoint&);
    void ToolUp(CColorMixCanvas&, const CColorMixTabletPoint&);

protected:
    struct Wells {
        MixerWells colors{};
        std::array<int, kMixerWells> amounts{};
    };

    virtual void DoFirstDab(CColorMixCanvas&, gCRPoint) = 0;
    virtual void DoDab(CColorMixCanvas&, gCRPoint) = 0;
    virtual void DoLastDab(CColorMixCanvas&, gCRPoint) = 0;
    // uv: along the quadrilateral and across it. `width` is the brush's there.
    virtual void ApplyPaint(uint32_t& pixel, gCRPoint uv, float width, float coverage) = 0;

    BrushEdge EdgeAt(gCRPoint middle) const { return BrushEdge::Across(middle, dab_direction_, size_ / 2); }
    void StartQuad(CColorMixCanvas&, BrushEdge to); // from the last edge on
    void FilterWells();
    // Keeps a part of the pad, and puts it back.
    void ProtectArea(const CColorMixCanvas&, CRect area);
    void RestoreArea(CColorMixCanvas&);

    float size_ = 40;
    int dab_count_ = 0; // of this stroke
    bool reversed_ = false;
    BrushPath path_{.position = {400, 400}};
    float pressure_ = 0; // at the last dab
    gCRPoint dab_direction_{1, 0};
    BrushEdge edge_;
    Wells wells_, saved_; // after and before the last taking up

private:
    void MouseMove(gCRPoint);
    void DrawQuad(CColorMixCanvas&, const BrushEdge& from, const BrushEdge& to);

    bool subtractive_ = false;
    CRect protected_area_;
    std::vector<uint32_t> protected_pixels_;
};
