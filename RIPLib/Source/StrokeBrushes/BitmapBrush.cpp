/*
 * Draws a stroke as a ribbon that grows from sample to sample, in a colour made from the brush's
 * own paint and what its well carries along. PaintVector moves the bristles and the bending head
 * first, then hands over to PaintFirstPoint, which starts well and ribbon without drawing, or to
 * PaintNextPoint, which lengthens the ribbon. EndStroke draws the ribbon's end, drops the ribbon
 * and gives the head two last updates.
 */
#include "RIPLib/Source/StrokeBrushes/BitmapBrush.h"

#include "RIPLib/Source/BrushEngine/Animators.h"
#include "RIPLib/Source/BrushEngine/CurrentBrush.h"
#include "RIPLib/Source/BrushEngine/StrokeState.h"
#include "RIPLib/Source/StrokeBrushes/BristleBrush.h"
#include "RIPLib/Source/StrokeBrushes/MappedStroke.h"
#include "RIPLib/Source/StrokeBrushes/PagePlaces.h"

namespace {

class CRenderedBrush : public CBitmapBrush {
public:
    using CBitmapBrush::CBitmapBrush;

    void DoSetUp() override { color_ = GetRandomColor(*glbUmbrane.fore_rgb_color).Get(); }
    void SetUpStroke(picture* target, canvas* document, mask_entry* mask) override {
        target_picture_ = target;
        target_canvas_ = document;
        target_mask_ = mask;
        SetUpAnew(); // each stroke has a chance of its own
        set_brush_state_opacity(to_fixed(brush().opacity));
        set_brush_state_grain(to_fixed(brush().grain), to_fixed(brush_radius()));
    }
    void EndStroke(CRect& changed) override {
        changed.Nullify();
        Paint([&](CMappedStroke& ribbon) { ribbon.RenderLineEnd(changed); });
        ribbon_.reset();
        CBitmapBrush::EndStroke(changed);
    }

    void PaintFirstPoint(BrushTrackingState*, BrushTrackingState* current) override {
        well_ = WellStrokeInitialize(current->point, color_, brush().clone_sample, false);
        ribbon_.emplace(target_picture_, target_canvas_, PointAt(current, well_));
    }
    void PaintNextPoint(BrushTrackingState*, BrushTrackingState* current, bool, CRect& changed) override {
        if (!ribbon_) return;
        const BrushSavePnt& p = *current->point;
        // Read before the ribbon covers the place, or the well would take up the paint of this
        // very step.
        const uint32_t below = brush().bleed != 0 ? ColorUnder(p) : 0;
        const CarriedPaint paint =
            WellPreprocess(PaintFor(PlaneCorner().PlaceOf(p), color_), well_, brush().resat, current);
        const RibbonPoint point = PointAt(current, paint);
        Paint([&](CMappedStroke& ribbon) { ribbon.RenderLine(point, changed); });
        well_ = WellPostprocess(paint, below, current);
    }

private:
    static RibbonPoint PointAt(BrushTrackingState* ts, const CarriedPaint& paint) {
        // opacity_fraction counts in 65536ths: 32768 with a brush opacity of 0.8 gives 0.4.
        const float opacity = brush().opacity * static_cast<float>(opacity_fraction(ts)) / 65536;
        return {.at = PlaneCorner().PlaceOf(*ts->point),
                .radius = brush_radius() * size_share(ts),
                .opacity = opacity,
                .color = paint.Get()};
    }
    // Depth is painted with the same ribbon as colour.
    template <typename Step>
    void Paint(Step step) {
        if (!ribbon_) return;
        // Drawing changes the ribbon, so the depth pass gets back the state from before the colour
        // pass and covers the same stretch.
        const CMappedStroke before = *ribbon_;
        if (running.draws_color) step(*ribbon_);
        if (!running.draws_depth) return;
        ribbon_ = before;
        override_depth = true;
        step(*ribbon_);
        override_depth = false;
    }

    std::optional<CMappedStroke> ribbon_;
    uint32_t color_ = 0;
    CarriedPaint well_;
};

} // namespace

void CBitmapBrush::SetUp() {
    // Lives to the end of SetUp and so spans the random numbers drawn there. SetUpStroke calls
    // SetUpAnew without it.
    const KeepRandomNumbers keep(*globals_->random);
    SetUpAnew();
}

void CBitmapBrush::SetUpAnew() {
    DoSetUp();
    if (brush().is_deformable_brush()) InitializeDeformableMedia();
}

void CBitmapBrush::PaintVector(BrushTrackingState* previous, BrushTrackingState* current, bool first, bool sample,
                               bool option) {
    CRect changed;
    changed.Nullify();
    ComputeBristles(previous, current, option);
    // The head gets one more update at the first sample, before the first point is handled. For a
    // brush that isn't deformable the loop doesn't run.
    for (int updates = first ? 2 : 1; brush().is_deformable_brush() && updates > 0; --updates)
        UpdateDeformableMedia(current, false);
    first ? PaintFirstPoint(previous, current) : PaintNextPoint(previous, current, sample, changed);
    Update(changed, false);
}

void CBitmapBrush::EndStroke(CRect&) {
    for (int updates = 2; brush().is_deformable_brush() && updates > 0; --updates)
        UpdateDeformableMedia(nullptr, false);
}

std::unique_ptr<CBrush> MakeRenderedBrush(CBrushType type, CBrushGlobals* globals) {
    return std::make_unique<CRenderedBrush>(type, globals);
}
