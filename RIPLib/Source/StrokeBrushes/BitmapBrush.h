// Brushes that draw a picture along the stroke.
#pragma once

#include "RIPLib/Source/StrokeBrushes/Brush.h"
#include "RIPLib/Source/StrokeBrushes/DeformableBrushes.h"

// Follows the pen, or the tip of a bending head.
class CBitmapBrush : public CBrush, CDeformableBitmapBrush {
public:
    using CBrush::CBrush;

    void SetUp() override;
    void PaintVector(BrushTrackingState* previous, BrushTrackingState* current, bool first, bool sample,
                     bool option) override;
    void EndStroke(CRect& changed) override;
    uint32_t GetColor() override { return globals_->color.Get(); }
    void SetColor(CPixel) override {}

protected:
    void SetUpAnew(); // drawing new random numbers
};

std::unique_ptr<CBrush> MakeRenderedBrush(CBrushType, CBrushGlobals*);
