// The digital oil brush: a row of bristles, each with its own colour and load of paint. It sweeps a quadrilateral from
// dab to dab (OilDabs), leaves paint under it (OilQuads) and takes up paint along its leading edge.
#pragma once

#include "RIPLib/Source/BrushEngine/PlaceValues.h"
#include "RIPLib/Source/StrokeBrushes/BitmapBrush.h"
#include "RIPLib/Source/StrokeBrushes/MixGeometry.h"
#include "RIPLib/Source/StrokeBrushes/ValueNoise.h"

std::unique_ptr<CBrush> MakeDigitalOilTool(CBrushType, CBrushGlobals*);

class CDigitalOilTool : public CBitmapBrush {
public:
    using CBitmapBrush::CBitmapBrush;

    void DoSetUp() override;
    void SetUpStroke(picture*, canvas*, mask_entry*) override;
    void ComputeBristles(BrushTrackingState* previous, BrushTrackingState* current, bool option) override;
    void PaintFirstPoint(BrushTrackingState* previous, BrushTrackingState* current) override;
    void PaintNextPoint(BrushTrackingState* previous, BrushTrackingState* current, bool sample,
                        CRect& changed) override;
    void EndStroke(CRect& changed) override;
    void Reset(int32_t seed) override;
    std::function<void()> AsItIs() override;

    int BristleCount() const { return count_; }

private:
    static constexpr int kMostBristles = 1650, kMixerWells = 100;
    static constexpr int kFadingBristles = 10; // on each side
    static constexpr int kLeastStep = 6;       // pixels between dabs
    static constexpr float kNothing = 0.000001f;

    template <typename T>
    using PerBristle = std::array<T, kMostBristles>;
    struct Wells {
        PerBristle<uint32_t> paint{}; // with plain alpha; 0 is an empty bristle
        PerBristle<int32_t> load{};
        PerBristle<int32_t> depth{};
    };
    enum class Dab : uint8_t { Standing, First, Ordinary, Last };
    // What the bristles over a pixel bring to it.
    struct Deposit {
        float alpha = 0; // to 255
        float color[3] = {};
        float profile = 0, fall_off = 0, load = 0, depth = 0;
        float well_position = 0;
        float laid = 0;     // this share of it lies there already
        float strength = 1; // over the stroke's own paint
        float touched = 1;  // less where the shape of the stroke's end thins it
        float grown = 1;    // how far the relief has come there
    };
    struct Spot {
        uint32_t* pixel;
        uint32_t* depth; // null while no depth is painted
        int protection;  // by the selection, to 255
        int grain;
        int x, y;
        float coverage; // less than 1 on the edge
    };
    // How much of a place the stroke has covered, and where on its way.
    struct Laid {
        float share = 0, at = 0;
    };

    // --- Settings and wells: OilTool.cpp
    void FindRepeats();
    void SetupOilParams();
    void SetupToolProfiles();
    void SetupGrain();
    void SetupImpasto();
    float AddNoiseToProfile(int bristle) const;
    void ShiftNoise(int64_t by);
    int32_t NoiseAt(double by) const; // a place so far from the noise's origin
    float Noise(int32_t x, int32_t y) const { return static_cast<float>(noise_.SNoise(x, y)) / 65535; }
    float GetProtectedRadius(float previous, float wanted) const;
    void LoadBrush(const CColorMixTabletPoint&);
    bool LoadFromMixer();
    bool CloneSampleAroundPoint(const CColorMixTabletPoint&);
    uint32_t CloneColor(int h, int v) const;
    void FilterWells();
    void KeepDirtyPaint();
    static bool Clones();

    // --- The way of the brush: OilDabs.cpp
    CColorMixTabletPoint PenAt(BrushTrackingState*);
    gCRPoint DabDirection() const;
    // What only blends takes up paint in smaller steps: some of its bristles would miss a thin edge, and show it.
    float PartOfStep() const { return load_ == 0 ? 1 / 3.0f : 1; }
    int Spacing() const { return std::max(RoundReal(diameter_) / 16, kLeastStep); } // of dabs on a straight way
    float UsedPaint() const;
    // Half the width of a stroke between its faded sides, as a share of the brush's.
    float Rim() const { return 0.5f - 0.6f * kFadingBristles / static_cast<float>(count_); }
    BrushEdge EdgeAt(gCRPoint middle) const { return BrushEdge::Across(middle, DabDirection(), diameter_ / 2); }
    bool AimAt(gCRPoint pen, gCRPoint from); // false when they are too near to tell a direction
    bool DoFirstDab(const CColorMixTabletPoint& start, gCRPoint pen, CRect& changed);
    gCRPoint FirstStep() const;
    void BeginWay(CRect& changed);
    void FinishWay(CRect& changed);
    void DoNextDabs(gCRPoint pen, CRect& changed);
    void DoDab(gCRPoint at, CRect& changed);
    void SweepRound(gCRPoint at, CRect& changed);
    void DoDabDown(const CColorMixTabletPoint&, CRect& changed);
    void DoLinetoDab(CRect& changed);
    void DoLastDab(CRect& changed);
    void Sweep(const BrushEdge& to, int filter_passes, CRect& changed);
    void DoQuad(BrushEdge to, CRect& changed);
    BrushEdge Fan(BrushEdge to, gCRPoint crossing) const;
    void SampleCanvasPaint(const BrushEdge&);
    // To the place that a pattern has there; none outside of what is painted.
    std::optional<CVector> ComeRound(const CRect& bounds, gCRPoint at) const;
    void PickUp(int bristle, uint32_t color, int alpha, int32_t found, int depth, float noise_scale);
    int Due();
    static int Mixed(int own, int added, int share, int due);
    uint32_t MixedIn(uint32_t color, uint32_t paint, int share);

    // --- Paint into pixels: OilQuads.cpp
    void DrawQuad(const BrushEdge& from, const BrushEdge& to); // and wherever it comes round
    void DrawRepeat(const BrushEdge& from, const BrushEdge& to);
    bool TakesPaint(const Spot&, Deposit&);
    void ApplyPaint(const Spot&, gCRPoint texture);
    bool AccumulatePixelComponents(gCRPoint texture, Deposit&) const;
    bool ApplyBrushProfile(gCRPoint texture, Deposit&) const;
    void DepthGrainMergePixel(const Spot&, const Deposit&) const;
    float ApplyGrain(float alpha, int grain, const Deposit&) const;
    float Furrows(const Deposit&, float width) const; // of the bristles, along the stroke; 0 to 1
    void ApplyDepth(const Spot&, const Deposit&, float alpha) const;

    int count_ = kMixerWells; // of bristles
    Wells wells_, previous_;  // after and before the last taking up
    PerBristle<uint32_t> dirty_paint_{};
    bool dirty_paint_valid_ = false;
    bool reversed_ = false; // as the mixer holds its colours
    PerBristle<float> length_profile_{}, edge_profile_{}, noise_profile_{}, fall_off_profile_{};
    gCRandom noise_;
    int32_t noise_offset_ = 0;

    // From the settings.
    bool round_ = true; // its dots and the ends of its strokes are
    int32_t load_ = 0;
    float trail_threshold_ = 0; // less load thins the paint
    float viscosity_amount_ = 0, blend_ = 0, grain_factor_ = 0, depth_scale_ = 0, depth_inverse_ = 0;

    // From the pen.
    float diameter_ = 25, angle_ = 0, pressure_ = 1, wetness_ = 0;
    int32_t wetness_amount_ = 0;
    float grain_expression_ = 1, depth_expression_ = 1, opacity_expression_ = 1;

    CColorMixTabletPoint start_, pen_;
    BrushPath path_;
    BrushEdge trailing_; // where the next quadrilateral begins
    Dab dab_ = Dab::Standing;
    bool first_point_pending_ = true;
    int32_t dab_count_ = 0;
    uint32_t mixed_ = 0;    // how often in this stroke
    bool on_layer_ = false; // the painted pixels have transparency

    // Of the quadrilateral being drawn. A slanted edge has more wells in each pixel of the stroke's breadth.
    float edge_length_ = 0, wells_per_pixel_ = 0, wells_abreast_ = 0;
    std::vector<gCRPoint> repeats_; // the stroke itself, and where it comes round the edges of a pattern
    float way_ = 0;                 // that the stroke has gone, in pixels
    PlaceValues<Laid> laid_;
};
