// An airbrush as it is in the world: a nozzle above the canvas sprays a cone of paint in the direction in which the pen
// leans.
#pragma once

#include "RIPLib/Source/StrokeBrushes/Brush.h"
#include "RIPLib/Source/StrokeBrushes/BrushGeometry.h"

#include <optional>

class CPureAirbrush : public CBrush {
public:
    using CBrush::CBrush;

    void SetUp() override {}
    void SetUpStroke(picture*, canvas*, mask_entry*) override;
    void PaintVector(BrushTrackingState* previous, BrushTrackingState* current, bool first, bool sample,
                     bool option) override;
    void EndStroke(CRect& changed) override { changed.Nullify(); }
    uint32_t GetColor() override { return globals_->color.Get(); }
    void SetColor(CPixel) override {}

private:
    void SprayDab(float x, float y, float pressure, const CVector3D& axis, CRect& changed);

    CStrokeData last_;
    float to_next_dab_ = 0;
};

// What a nozzle sprays at: where it hangs, its direction (of length 1) and half the angle of its cone, in radians.
struct SprayCone {
    CPoint3D nozzle;
    CVector3D axis;
    float spread = 0;

    // Around its ellipse on the canvas; none when the cone reaches the horizon.
    std::optional<CBounds2D> Footprint() const;
};

// The direction in which a pen sprays; mirrored, it leans to the other side.
CVector3D spray_axis(const CStrokeData& pen, bool mirrored);
// Two vectors of that length that span the cone's section, square to the axis.
std::pair<CVector3D, CVector3D> spray_frame(const CVector3D& axis, float width);
// Paint by the place in the cone: 0 at its edge, 1 on its axis.
float spray_profile(int32_t profile, float place);
