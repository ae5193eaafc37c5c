// Liquid ink: drops with a soft rim that add up to a field of heights, so that near ones run together. An ink layer
// keeps the heights in its depth plane and their colours in its wet plane.
#pragma once

#include "RIPLib/Source/StrokeBrushes/DabPainting.h"

#include <optional>

struct TBristlePoint;

struct metaball {
    CPoint2D at;
    float radius = 0;
    float smoothness = 0; // the rim's width, of the radius
    float volume = 0;

    float Outer() const { return (1 + smoothness) * radius; }
    CRect Bounds() const;
};

// Where a bristle left its last drop.
struct TVectorizationState {
    CPoint2D at;
    float pressure = 0;
    float size = 0; // the way still to go to the next one
};

// Mixes a colour into a pixel with transparency.
uint32_t TransMix(uint32_t color, uint32_t pixel, Fixed weight);

// Drops ink on a layer, in the way that the current brush asks. `changed` grows by what was touched.
class InkRenderer {
public:
    InkRenderer(picture* layer, canvas* document);

    void RenderLiquidInk(CPoint2D at, float radius, uint32_t color, float amount, CRect& changed);
    // Along a bristle's way to its present place.
    void RenderLiquidInkVector(TBristlePoint&, const BrushTrackingState& pen, CRect& changed);

private:
    struct Amounts {
        float color, soften, presoften, color_soften;
    };

    void Drop(metaball, uint32_t color, const Amounts&, CRect& changed);
    void Apply(const metaball&, uint32_t color, const Amounts&);
    void AddHeightMetaball(const metaball&, float volume);
    void AddEraseMetaball(const metaball&);
    void AddColorMetaball(metaball, uint32_t color, float amount);
    void AddSoftenMetaball(metaball, float soften);
    void AddColorSoftenMetaball(metaball, float soften, float amount);
    CRect AreaOf(const metaball&) const;
    template <typename Change>
    void ForCells(PlaneTiles&, const metaball&, float middle, Change, std::optional<uint32_t> done = {});

    canvas* document_;
    PictureView view_;
    bool repeats_;
    SelectionBelow selection_;
    PlaneTiles shown_, heights_, colors_;
};
