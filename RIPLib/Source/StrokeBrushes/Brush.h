// The engines behind the computed dab types: one interface, one table of instances, one block of shared state.
#pragma once

#include "RIPLib/Source/BrushEngine/EngineContract.h"
#include "RIPLib/Source/BrushEngine/EngineMath.h"
#include "RIPLib/Source/Raster/RasterTypes.h"

#include <functional>
#include <memory>

using CBrushType = uint8_t; // the index in the engine table

struct CBrushGlobals {
    CPixel color = kPixelBlack;
    std::unique_ptr<CRandom> random = std::make_unique<CRandom>();
    CBrush* current = nullptr; // the engine of the current variant, if it is a computed one
};

CRandom* BrushChance(); // that of the shared state; null before there is one
// Creates the shared state and the engines; they live as long as the process. An engine that can't be had is null.
void CBrushInit();
// Puts the chance of all engines into the state that belongs to a seed.
void ResetBrushEngines(int32_t seed);
// Puts back, when it is called, what strokes have left in each until now.
std::function<void()> BrushEnginesAsTheyAre();
// The index of the engine that paints a dab type; -1 for the types that are no computed ones.
int EngineOfDabType(int32_t dab_type);

// Laying out a brush must not change what the next stroke does.
class KeepRandomNumbers {
public:
    explicit KeepRandomNumbers(CRandom& engine) : engine_(engine) {}
    ~KeepRandomNumbers() {
        seed = seed_;
        random_going = going_;
        engine_.SetSeed(engine_seed_);
    }

private:
    CRandom& engine_;
    int32_t seed_ = seed, engine_seed_ = engine_.GetSeed();
    bool going_ = random_going;
};

// A stroke point in engine units: pixels of the document, radians, and fractions from 0 to 1.
struct CStrokeData {
    float x = 0;
    float y = 0;
    float pressure = 0;
    float pressure_cubed = 0;
    float bearing = 0; // this and rotation relative to the view
    float tilt = 0;
    float wheel = 0;
    float rotation = 0;
};

class CBrush {
public:
    CBrush(CBrushType type, CBrushGlobals* globals) : type_(type), globals_(globals) {}
    virtual ~CBrush() = default;
    CBrush(const CBrush&) = delete;
    CBrush& operator=(const CBrush&) = delete;

    // To be called whenever the colour, the variant or one of its settings changes.
    virtual void SetUp() = 0;
    // A stroke: its target, its first point (without a previous one), its further points, its end.
    virtual void SetUpStroke(picture*, canvas*, mask_entry*) = 0;
    virtual void PaintVector(BrushTrackingState* previous, BrushTrackingState* current, bool first, bool sample,
                             bool option) = 0;
    virtual void EndStroke(CRect& changed) = 0;
    virtual uint32_t GetColor() = 0;
    virtual void SetColor(CPixel) = 0;
    // Forgets what earlier strokes left in it, so that a script paints as its recording did.
    virtual void Reset(int32_t seed) {}
    // Puts back, when it is called, what they have left until now.
    virtual std::function<void()> AsItIs() {
        return [] {};
    }

    // Steps of the above that the families of engines share.
    virtual void DoSetUp() {}
    virtual void ComputeBristles(BrushTrackingState* previous, BrushTrackingState* current, bool option) {}
    virtual void PaintFirstPoint(BrushTrackingState* previous, BrushTrackingState* current) {}
    virtual void PaintNextPoint(BrushTrackingState* previous, BrushTrackingState* current, bool sample,
                                CRect& changed) {}

    // Reports what a stroke changed of the document; force: show it at once.
    void Update(CRect& changed, bool force);
    void ConvertTrackingState(BrushTrackingState*, CStrokeData*);

    // The colour that a bristle carries: at the stroke's start, refilled before a point, after taking up colour.
    uint32_t WellStrokeInitialize(BrushSavePnt*, uint32_t color, bool clone, bool map_clone);
    CarriedPaint WellPreprocess(CarriedPaint source, CarriedPaint well, float resaturation, BrushTrackingState*);
    CarriedPaint WellPostprocess(CarriedPaint well, uint32_t canvas_color, BrushTrackingState*);
    uint32_t ColorUnder(const BrushSavePnt&); // what a bristle takes up there
    // The same of one pixel within the bounds of the painted plane, with plain alpha.
    uint32_t PaintAt(const PictureView& target, const CRect& bounds, int h, int v) const;
    // Also on the soft side of a stroke, which fades within that way. A ground may be as good as bare paper.
    uint32_t PaintAt(const PictureView& target, const CRect& bounds, int h, int v, CVector rim,
                     bool flat_is_bare) const;
    // A clone brush paints what its source has for the place, others their own colour.
    static uint32_t PaintFor(CPoint2D place, uint32_t own);

    // Steps a point through its copies in a document that repeats, from index 0 on; false after the last.
    static bool NextWrapAroundAlias(int16_t& index, float& x, float& y, canvas*);

    bool IsFlat() const { return type_ == 1 || type_ == 10 || type_ == 15 || type_ == 20; }
    bool IsBristleSpray() const { return type_ == 7 || type_ == 12 || type_ == 17; }
    bool IsLiquidInkBristleBrush() const { return type_ >= 9 && type_ < 13; }

protected:
    CBrushType type_;
    CBrushGlobals* globals_;
    picture* target_picture_ = nullptr;
    canvas* target_canvas_ = nullptr;
    mask_entry* target_mask_ = nullptr;
};
