// Brushes of single bristles, round and flat. Each bristle carries paint of its own: it starts with what lies under it
// or with the brush's colour, takes up more on its way, and leaves a thin line.
#pragma once

#include "RIPLib/Source/StrokeBrushes/Brush.h"
#include "RIPLib/Source/StrokeBrushes/BrushGeometry.h"
#include "RIPLib/Source/StrokeBrushes/DeformableBrushes.h"
#include "RIPLib/Source/StrokeBrushes/LineRenderer.h"
#include "RIPLib/Source/StrokeBrushes/Metaballs.h"

#include <vector>

struct TBristlePoint {
    CPoint2D previous, current;
    CVector2D offset;      // from the brush's middle, in pixels
    CVector2D unit_offset; // the same in a brush of radius 1
    float radial_fraction = 0;
    uint32_t bristle_color = 0; // its own paint
    CarriedPaint stroke_color;  // what it paints now
    CarriedPaint well_color;    // what it carries
    float well_opacity = 1;
    uint32_t depth = 0;
    float weight = 1;  // of its opacity
    float opacity = 0; // at the end of its last line
    float contact = 1; // how firmly a bending head presses it down
    float volume_factor = 1;
    float size_factor = 1;
    float amount = 0;               // of paint left, where it runs out
    float mixing = 0;               // how readily it mixes
    std::optional<CLineState> line; // its last one
    TVectorizationState ink;

    // A slow hand makes shorter steps, in which less paint mixes: so it carries colour as far as a quick one.
    float ShareOfStep(float longest) const { return std::min(1.0f, (current - previous).Magnitude() / longest); }
};

// A setting's expression at a point, as a share of 1. Only chance gives each bristle a value of its own.
class Expression {
public:
    Expression(Fixed (*fraction)(BrushTrackingState*), int8_t animator, BrushTrackingState*);
    float operator()() const { return by_chance_ ? static_cast<float>(fraction_(state_)) / 65536 : value_; }

private:
    Fixed (*fraction_)(BrushTrackingState*);
    BrushTrackingState* state_;
    bool by_chance_;
    float value_;
};

class CBristleBrush : public CBrush, protected CDeformableBristleBrush {
public:
    using CBrush::CBrush;

    void SetUp() override;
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
    TBristlePoint NewBristle(float weight); // in a variation of the brush's colour
    bool FillsGaps() const;                 // between the hairs, as paint that runs or flies does
    float HairDistance() const;             // of a brush that needs no thicker hairs
    float HairDistanceInStroke() const;
    double MostHairs() const;
    static constexpr float kBundle = 5;
    bool HairsAreBundles() const { return hair_thickness_ >= kBundle; } // and show it: one stands for many
    std::vector<CVector2D> WayOfTouch() const;
    virtual void ChargeFromMixer(TBristlePoint&);
    void DragBristles(BrushTrackingState* current); // they lag behind the pen, and stray
    CVector2D FindHeading(const BrushTrackingState* previous, const BrushTrackingState* current); // answers the step
    // So that those behind always cover those before them, and not only where a step ends.
    const std::vector<TBristlePoint*>& FrontToRear();
    struct Opacities {
        float from, to;
    };
    struct StepOpacity {
        StepOpacity(BrushTrackingState* previous, BrushTrackingState* current);
        Opacities Times(float weight) const;

        Expression from, to;
    };
    float Contact(const TBristlePoint&) const; // 0 to 1
    // Dye adds up, and over each pixel pass the more hairs the larger or the more squeezed the tuft is: each then
    // carries less. A small tuft is less wet, or its strokes would run out to many times their width, and what runs out
    // of them all the same is made up for: a colour is as dark at any size.
    struct Wash {
        float dye = 1, water = 1; // shares of the brush's own
    };
    virtual Wash WashOf(BrushTrackingState* current) const;
    void DropInk(BrushTrackingState* current, CRect& changed);
    // Its line from the old colour to the present one, in colour and depth.
    void DrawLine(TBristlePoint&, Opacities, const CarriedPaint& old_color, BrushTrackingState* current,
                  CRect& changed);
    float LongestDab(BrushTrackingState* current);
    virtual void RunOut(); // after the hairs have come up to the pen
    void PaintTouch();     // at the end of a stroke that has left no mark, or only crumbs
    // What a bristle without paint of its own has taken up is pushed out by thicker paint.
    static void TakeUpThicker(TBristlePoint&, uint32_t below);

    std::vector<TBristlePoint> bristles_;
    float hair_thickness_ = 1;             // in pixels; they stand so much further apart, too
    CVector2D heading_;                    // of the stroke
    std::optional<CAntiAliasedLine> line_; // of the step being painted
    ColorsBelow below_;
    bool has_marked_ = false, touching_ = false; // a touch lays paint and takes none up
    BrushSavePnt start_, touch_;                 // where the stroke began, and its middle while it is short

private:
    bool StandsStill(float way_of_pen) const;
    void ComeUp(); // to where the pen was lifted: a quick hand leaves the hairs behind

    std::vector<TBristlePoint*> order_;
    bool lifted_ = false, option_ = false;
    struct Place {
        explicit Place(const BrushTrackingState& pen) : point(*pen.point), state(pen) { state.point = &point; }
        Place(const Place&) = delete;

        BrushSavePnt point;
        BrushTrackingState state;
    };
    std::optional<Place> behind_; // where the hairs have last followed the pen
};

// Settings of the current brush, kept within what can be painted.
float brush_radius();
float bristle_distance();                 // in pixels
float size_share(BrushTrackingState* ts); // of the radius

std::unique_ptr<CBrush> MakeBristleBrush(CBrushType, CBrushGlobals*);
