// Brushes of single bristles, round and flat. Each bristle carries paint of its own: it starts with what lies under it
// or with the brush's colour, takes up more on its way, and leaves a thin line.
#pragma once

#include "RIPLib/Source/StrokeBrushes/Brush.h"
#include "RIPLib/Source/StrokeBrushes/BrushGeometry.h"
#include "RIPLib/Source/StrokeBrushes/LineRenderer.h"

#include <vector>

struct TBristlePoint {
    CPoint2D previous, current;
    CVector2D offset;      // from the brush's middle, in pixels
    CVector2D unit_offset; // the same in a brush of radius 1
    float radial_fraction = 0;
    uint32_t bristle_color = 0; // its own paint
    uint32_t stroke_color = 0;  // what it paints now
    uint32_t well_color = 0;    // what it carries
    uint32_t depth = 0;
    float weight = 1; // of its opacity
    float volume_factor = 1;
    float size_factor = 1;
    std::optional<CLineState> line; // its last one
};

class CBristleBrush : public CBrush {
public:
    using CBrush::CBrush;

    void SetUp() override { DoSetUp(); }
    void SetUpStroke(picture*, canvas*, mask_entry*) override;
    void PaintVector(BrushTrackingState* previous, BrushTrackingState* current, bool first, bool sample,
                     bool option) override;
    void EndStroke(CRect& changed) override;
    uint32_t GetColor() override; // the mean of all bristles
    void SetColor(CPixel) override;

    void DoSetUp() override; // lays out the bristles
    void ComputeBristles(BrushTrackingState* previous, BrushTrackingState* current, bool option) override;
    void PaintFirstPoint(BrushTrackingState* previous, BrushTrackingState* current) override;
    void PaintNextPoint(BrushTrackingState* previous, BrushTrackingState* current, bool sample,
                        CRect& changed) override;

protected:
    std::vector<TBristlePoint> bristles_;
    std::optional<CAntiAliasedLine> line_; // during a stroke

private:
    struct Opacities {
        float from, to;
    };
    void PaintBristle(TBristlePoint&, Opacities, BrushTrackingState* current, CRect& changed);
    uint32_t SourceColor(const TBristlePoint&) const;
};

std::unique_ptr<CBrush> MakeBristleBrush(CBrushType, CBrushGlobals*);
