/*
 * Paints with bristles that hold paint, leave it on the canvas and take up what lies before them.
 * PaintFirstPoint loads them; PaintNextPoint cuts a long move into short steps, and PaintStep
 * gives a bristle its colour, draws its line and has Exchange move paint between hair and canvas.
 * What a bristle finds goes into its well and tints its line in the next step. Sampling relies on
 * heading_ and front_, so FindFront runs before the bristles are drawn. When the stroke ends, a
 * dirty brush gives its colours to the mixer.
 */
#include "RIPLib/Source/StrokeBrushes/BristleBlend.h"

#include "Platform/Basics/Rounding.h"
#include "RIPLib/Source/BrushEngine/CurrentBrush.h"
#include "RIPLib/Source/BrushEngine/StrokeState.h"
#include "RIPLib/Source/StrokeBrushes/BristleBrush.h"
#include "RIPLib/Source/StrokeBrushes/ValueNoise.h"

#include <cmath>
#include <map>

namespace {

float opacity_of(uint32_t paint) { return static_cast<float>(paint >> 24) / 255; }

class CBristleBlendBrush : public CBristleBrush {
public:
    using CBristleBrush::CBristleBrush;

    void PaintFirstPoint(BrushTrackingState* previous, BrushTrackingState* current) override;
    void PaintNextPoint(BrushTrackingState* previous, BrushTrackingState* current, bool sample,
                        CRect& changed) override;
    void EndStroke(CRect& changed) override;
    void Reset(int32_t seed) override { noise_offset_ = seed; }
    // The function returned holds `this`, so it must not outlive the brush.
    std::function<void()> AsItIs() override {
        return [this, noise = noise_offset_] { noise_offset_ = noise; };
    }

private:
    static constexpr float kLongestStep = 0.5f; // of the radius; bristles must not jump over paint
    static constexpr float kSmallest = 5;       // the radius below which a brush doesn't hold less paint

    void PaintStep(BrushTrackingState* previous, BrushTrackingState* current, CRect& changed);
    void Clump(BrushTrackingState* current);
    void Exchange(TBristlePoint&, uint32_t found, float way);
    static void TakeUp(TBristlePoint& bristle, uint32_t found) {
        bristle.well_color = found;
        bristle.well_opacity = opacity_of(found);
    }
    uint32_t SampleCanvasPaint(CPoint2D place, BrushTrackingState* current); // its opacity in the top byte
    void FindFront(const BrushTrackingState* previous, const BrushTrackingState* current);
    // Slides a place along the heading up to the front line and keeps its sideways position, which
    // needs a heading of length 1. With heading (1, 0) and front 20, (12, 5) becomes (20, 5).
    CPoint2D InFront(CPoint2D place) const { return place + heading_ * (front_ - heading_.Dot(place - CPoint2D{})); }
    void RunOut() override;
    uint32_t GetBrushColor(float u, float v) const;
    // b says how much of a goes in: at 1 the result is a, at 0 it is the random number alone. A
    // number is drawn even at 1, so the sequence doesn't depend on b.
    float RandomMix(float a, float b) { return globals_->random->URandom() * (1 - b) + b * a; }

    PictureView view_; // of what is painted
    CRect bounds_;
    float trail_off_ = 0;
    float front_ = 0; // the foremost place of the brush, along its heading
    CVector2D way_;   // the last few pixels of the stroke
    gCRandom noise_;
    int32_t noise_offset_ = 0;
};

uint32_t CBristleBlendBrush::SampleCanvasPaint(CPoint2D place, BrushTrackingState* current) {
    const int h = Truncate(std::floor(place.x)), v = Truncate(std::floor(place.y));
    if (!CRect(v, h, v + 1, h + 1).Inside(bounds_)) return 0;
    if (!brush().clone_sample) {
        constexpr float kFading = 3; // pixels at the side of a hair
        // Three pixels to the side of the heading, rounded to whole ones. At the first point
        // heading_ is zero, and so is this.
        const CVector2D rim = heading_.Right90() * kFading;
        return PaintAt(view_, bounds_, h, v, {Truncate(std::round(rim.x)), Truncate(std::round(rim.y))}, false);
    }
    BrushSavePnt point = PlaneCorner().PointAt(place, *current->point);
    return WellStrokeInitialize(&point, 0, true, false) | 0xFF000000;
}

void CBristleBlendBrush::PaintFirstPoint(BrushTrackingState*, BrushTrackingState* current) {
    const float load = 3 * brush().oil_load;
    view_ = glbFunc.view_picture(target_picture_);
    bounds_ = PlaneCorner().Bounds();
    // From 0.1005 with no trail-off down to 0.0005 at 1; the fifth power makes it fall early, to
    // about 0.0036 at 0.5.
    trail_off_ = std::pow(1 - brush().oil_trailoff, 5.0f) * 0.1f + 0.0005f;
    // Each stroke reads another part of the noise; the sum is taken unsigned because it may wrap.
    noise_offset_ = static_cast<int32_t>(static_cast<uint32_t>(noise_offset_) + 1000000);
    // SampleCanvasPaint uses the heading, the view and the bounds, so they are set before the
    // bristles are loaded.
    heading_ = way_ = {};
    const bool charged = glbFunc.ChargeWellFromMixer();
    for (TBristlePoint& bristle : bristles_) {
        bristle.mixing = globals_->random->URandom() * 0.9f + 0.1f;
        bristle.amount = bristle.weight * load * (1 + (globals_->random->URandom() - 0.5f) * brush().oil_bristling);
        if (charged) {
            const uint32_t mixed = glbFunc.MixerWellColor(bristle.unit_offset.x, bristle.unit_offset.y);
            bristle.stroke_color = bristle.bristle_color = mixed & 0xFFFFFF;
            bristle.amount *= opacity_of(mixed);
        }
        uint32_t found = SampleCanvasPaint(bristle.current, current);
        if (brush().clone_sample) { // beside the picture it finds nothing, but has the colour of the source's edge
            const uint32_t cloned = GetRandomColor(PaintFor(bristle.current, found)).Get() & 0xFFFFFF;
            bristle.stroke_color = bristle.bristle_color = cloned;
            found = (found & 0xFF000000) | cloned;
        }
        TakeUp(bristle, found);
        bristle.line.reset();
        bristle.previous = bristle.current;
    }
}

void CBristleBlendBrush::PaintNextPoint(BrushTrackingState* previous, BrushTrackingState* current, bool,
                                        CRect& changed) {
    const BrushSavePnt &from = *previous->point, &to = *current->point;
    const double distance = std::hypot(to.x - static_cast<double>(from.x), to.y - static_cast<double>(from.y)) / 65536;
    const double step = brush_radius() * kLongestStep;
    if (distance <= step) return PaintStep(previous, current, changed);

    // Rounding and adding 1 keeps the steps below the limit: a radius of 10 allows 5 pixels, and a
    // move of 12 gives 2.9, cut to 2, plus 1, so 3 steps of 4.
    const int count = Truncate(distance / step + 0.5) + 1;
    BrushSavePnt points[2] = {from, from}; // of the last step and of this one
    BrushTrackingState states[2] = {*previous, *previous};
    for (int i = 1; i <= count; ++i) {
        const double t = static_cast<double>(i) / count;
        const auto between = [t](Fixed a, Fixed b) { return Truncate(a * (1 - t) + b * t); };
        // Two slots are enough, since a step looks back at just the one before it; i & 1 picks
        // this step's slot and ~i & 1 the other.
        BrushSavePnt& point = points[i & 1];
        // Fields not listed keep the value of the earlier sample. In the last step t is 1, so the
        // move ends right at the new one.
        for (Fixed BrushSavePnt::*part :
             {&BrushSavePnt::x, &BrushSavePnt::y, &BrushSavePnt::time, &BrushSavePnt::pressure, &BrushSavePnt::tilt,
              &BrushSavePnt::bearing, &BrushSavePnt::wheel, &BrushSavePnt::rotation})
            point.*part = between(from.*part, to.*part);
        states[i & 1] = {&point, between(previous->velocity, current->velocity),
                         between(previous->dir_h, current->dir_h), between(previous->dir_v, current->dir_v)};
        BrushTrackingState* last = i == 1 ? previous : &states[~i & 1];
        ComputeBristles(last, &states[i & 1], false);
        if (brush().is_deformable_brush()) UpdateDeformableMedia(bristles_, &states[i & 1], false);
        PaintStep(last, &states[i & 1], changed);
    }
}

// Bristles lean toward their neighbours, differently in every stroke.
void CBristleBlendBrush::Clump(BrushTrackingState* current) {
    constexpr float kNear = 0.01f, kMostMove = 0.01f;
    if (!(brush().oil_clumpiness > 0)) return;
    const float radius = brush_radius(), strength = (brush().oil_clumpiness + 0.25f) * radius;
    const CPoint2D pen = PlaneCorner().PlaceOf(*current->point);
    const auto noise = [&](float x, float y) {
        const auto place = [&](float at) {
            return static_cast<int32_t>(static_cast<uint32_t>(noise_offset_) +
                                        static_cast<uint32_t>(Truncate((at + 1) * 4 * 65536.0 + 0.5)));
        };
        return static_cast<float>(noise_.SNoise(place(x), place(y))) / 65535;
    };
    for (TBristlePoint& bristle : bristles_) {
        // Two readings on either side give the slope of the noise. Bristles close together get
        // much the same slope, so they shift in tufts.
        const float u = (pen.x - bristle.current.x) / radius, v = (pen.y - bristle.current.y) / radius;
        bristle.current.x += std::min(kMostMove, noise(u + kNear, v) - noise(u - kNear, v)) * strength;
        bristle.current.y += std::min(kMostMove, noise(u, v + kNear) - noise(u, v - kNear)) * strength;
    }
}

// Paint is taken up before the foremost bristles. Behind them lies what the brush itself has just laid, thin at each
// hair, and would pale it in one stroke.
void CBristleBlendBrush::FindFront(const BrushTrackingState* previous, const BrushTrackingState* current) {
    constexpr float kClear = 1.5f, kWay = 10;
    // Earlier headings fade because the sum is cut to a length of ten: (10, 0) with (0, 10) added
    // becomes about (7.1, 7.1).
    way_ = way_ + FindHeading(previous, current);
    const float length = way_.Unitize();
    way_ = way_ * std::min(length, kWay);
    front_ = -std::numeric_limits<float>::max();
    for (const TBristlePoint& bristle : bristles_)
        front_ = std::max(front_, heading_.Dot(bristle.current - CPoint2D{}) + kClear);
}

void CBristleBlendBrush::PaintStep(BrushTrackingState* previous, BrushTrackingState* current, CRect& changed) {
    DragBristles(current);
    Clump(current);
    // Comes after Clump, which shifts the bristles that the front is measured from.
    FindFront(previous, current);
    const StepOpacity opacity(previous, current);
    if (running.draws_depth) set_depth(current);
    const float blend = touching_ ? 0 : brush().oil_blend * 0.2f,
                longest = std::max(kSmallest, brush_radius()) * kLongestStep;
    const bool clones = brush().clone_sample && *glbUmbrane.clone_source;
    for (TBristlePoint* next : FrontToRear()) {
        TBristlePoint& bristle = *next;
        const float way = bristle.ShareOfStep(longest);
        // A bristle can hold more than 1, but its line gets no more opaque for it; the line starts
        // to fade once the amount falls below 1.
        const float share = std::min(1.0f, bristle.amount);
        const CarriedPaint before = bristle.stroke_color;
        const CarriedPaint paint = clones ? GetRandomColor(PaintFor(bristle.current, 0)).Get() : before;
        const float chance = RandomMix(bristle.mixing, 1 - brush().oil_bristling);
        // Chance varies the blend by an eighth either way: at full way, full blend and an opaque
        // well, 0.2 becomes 0.175 to 0.225.
        const float mixed = way * blend * (1 + (chance - 0.5f) * 0.25f) * bristle.well_opacity;
        bristle.stroke_color = mixed > 0 ? paint.Toward(bristle.well_color, mixed) : paint;

        // Runs from the colour before to the new one, and comes before Exchange, so that the paint
        // found now counts from the next step on.
        DrawLine(bristle, opacity.Times(share * Contact(bristle)), before, current, changed);
        if (!touching_)
            Exchange(bristle, SampleCanvasPaint(clones ? bristle.current : InFront(bristle.current), current), way);
        bristle.previous = bristle.current;
    }
}

// Paint moves to where there is less of it.
void CBristleBlendBrush::Exchange(TBristlePoint& bristle, uint32_t found, float way) {
    constexpr float kDry = 1e-6f, kNearlyEmpty = 0.25f;
    const float there = opacity_of(found), most = there * bristle.weight;
    // A bristle without weight counts as full, so it takes up nothing.
    const float fullness = bristle.weight > 0 ? bristle.amount / bristle.weight : 1;
    const float chance = way * RandomMix(bristle.mixing, brush().oil_bristling);
    // The canvas holds more than the bristle. With weight 1, amount 0.2 and 0.8 found, a chance
    // and wetness of 1 add 0.08. A dry bristle takes the colour over, having none left to mix.
    if (there > fullness && most > bristle.amount) {
        if (bristle.amount < kDry) bristle.stroke_color = found;
        bristle.amount = std::min(bristle.amount + chance * most * brush().oil_wetness * 0.1f, most);
    } else if (there < 1 && bristle.amount > 0 && fullness > there) {
        // The less paint lies below, the faster it drains: 0.5 doubles the rate, 0.1 or less makes
        // it ten times, which also avoids a division by zero. Below a quarter full, trail_off_
        // takes the place of the viscosity.
        const float rate = fullness >= kNearlyEmpty ? brush().oil_viscosity * 0.01f : trail_off_;
        bristle.amount = std::max(0.0f, bristle.amount - rate * (there > 0.1f ? 1 / there : 10) * chance);
    }
    TakeUp(bristle, found);
}

// The streaks run on to the front of the brush: where it stopped, they would break up into specks, one of each hair.
void CBristleBlendBrush::RunOut() {
    if (!has_marked_ || !line_ || brush().clone_sample || !(way_.Unitize() > 0)) return;
    heading_ = way_;
    CRect changed;
    changed.Nullify();
    BrushTrackingState pen{.point = &touch_};
    std::map<int, CPoint2D> fronts; // of hairs that follow each other
    for (TBristlePoint* bristle : FrontToRear()) {
        const float across = heading_.Right90().Dot(bristle->current - CPoint2D{});
        // Hairs whose sideways position falls into the same strip follow each other. Going from
        // front to rear, try_emplace keeps the place of the foremost and hands it to those behind.
        const int track = Truncate(std::floor(across / (2 * HairDistance() * hair_thickness_)));
        const CPoint2D front = fronts.try_emplace(track, bristle->current).first->second;
        const float ragged = (1 - bristle->weight) * brush_radius();
        // A hair of less weight stops short: at radius 20 a weight of 0.9 takes off 2 pixels, so a
        // front 8 ahead leaves 6. The foremost hair is at its own front and has no way to go.
        const float left = heading_.Dot(front - bristle->current) - ragged;
        if (left < 1) continue;
        bristle->current += heading_ * left;
        DrawLine(*bristle, {bristle->opacity, bristle->opacity}, bristle->stroke_color, &pen, changed);
    }
    Update(changed, false);
}

uint32_t CBristleBlendBrush::GetBrushColor(float u, float v) const {
    // More than 8, the largest squared distance within the square from -1 to 1, so a bristle
    // inside it will do. Without bristles the colour stays 0.
    float nearest = 10;
    uint32_t color = 0;
    for (const TBristlePoint& bristle : bristles_) {
        const CVector2D off{bristle.unit_offset.x - (2 * u - 1), bristle.unit_offset.y - (2 * v - 1)};
        if (off.Dot(off) < nearest) {
            nearest = off.Dot(off);
            color = bristle.stroke_color.Get();
        }
    }
    return color;
}

// A dirty brush takes its colours back to the mixer.
void CBristleBlendBrush::EndStroke(CRect& changed) {
    constexpr int kSide = 100;
    CBristleBrush::EndStroke(changed);
    if (brush().oil_dirty_mode) {
        std::vector<uint32_t> colors;
        // u and v run from 0 to 0.99, and v changes fastest in the list.
        for (int i = 0; i < kSide; ++i)
            for (int j = 0; j < kSide; ++j)
                colors.push_back(GetBrushColor(static_cast<float>(i) / kSide, static_cast<float>(j) / kSide));
        glbFunc.CopyTo2DMixerBrushWells(colors.data());
    }
}

} // namespace

std::unique_ptr<CBrush> MakeBristleBlendBrush(CBrushType type, CBrushGlobals* globals) {
    return std::make_unique<CBristleBlendBrush>(type, globals);
}
