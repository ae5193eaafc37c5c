// Liquid ink: drops with a soft rim that add up to a field of heights, so that near ones run together. An ink layer
// keeps the heights in its depth plane and their colours in its wet plane.
#pragma once

#include "RIPLib/Source/StrokeBrushes/DabPainting.h"
#include "RIPLib/Source/StrokeBrushes/InkDrops.h"

#include <vector>

struct TBristlePoint;

struct metaball {
    CPoint2D at;
    float radius = 0;
    float smoothness = 0; // the rim's width, of the radius
    float volume = 0;
};

// Where a bristle left its last drop.
struct TVectorizationState {
    CPoint2D at;
    float pressure = 0;
    float size = 0; // the way still to go to the next one
};

// Drops ink on a layer, in the way that the current brush asks. `changed` grows by what was touched.
class InkRenderer {
public:
    InkRenderer(picture* layer, canvas* document);

    float hair_thickness = 1; // of a bristle's usual drops

    void RenderLiquidInk(CPoint2D at, float radius, uint32_t color, float amount, CRect& changed);
    // Along a bristle's way to its present place.
    void RenderLiquidInkVector(TBristlePoint&, const BrushTrackingState& pen, CRect& changed);

private:
    struct Amounts {
        float color, soften, presoften, color_soften;
    };

    void DropCopies(metaball, uint32_t color, const Amounts&, CRect& changed); // also over the edges that repeat
    void Drop(const metaball&, uint32_t color, const Amounts&, CRect& changed);
    InkDrop SofteningDrop(const metaball&) const;
    void SoftenHeights(const metaball&, float soften, CRect& changed);
    void SoftenColors(const metaball&, float soften, float amount, CRect& changed);
    template <typename Change>
    void ForRows(PlaneTiles&, const InkDrop&, const CRect& area, float middle, Change);

    // Lets the drops fall that have been collected.
    void Fall(CRect& changed);
    using Ink = void(const InkTile&, std::span<const InkDrop>);
    void Fall(std::vector<InkDrop>&, PlaneTiles&, Ink, CRect& changed);
    const float* OpenCells(const CRect& area, int left, int top);
    CRect Clipped(CRect area) const;

    canvas* document_;
    PictureView view_;
    PlaneCorner corner_;
    CRect bounds_ = corner_.Bounds();
    bool repeats_;
    SelectionBelow selection_;
    PlaneTiles shown_, heights_, colors_;
    std::vector<InkDrop> ink_drops_, color_drops_;
    std::vector<float> open_; // cells of a tile
};
