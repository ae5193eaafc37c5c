/*
 * Places the bristles of a CBristleBrush in a straight row or where a cone of rays from a nozzle
 * meets the canvas. The knife makes its own bristles in DoSetUp, and ComputeBristles then lines
 * them up from the pen; the spray moves the bristles it inherits, by their unit offsets. Both work
 * from the current tracking state alone.
 */
#include "RIPLib/Source/StrokeBrushes/KnifeAndSpray.h"

#include "RIPLib/Source/BrushEngine/Animators.h"
#include "RIPLib/Source/BrushEngine/BrushDefinitionRecord.h"
#include "RIPLib/Source/BrushEngine/CurrentBrush.h"
#include "RIPLib/Source/BrushEngine/TipWater.h"
#include "RIPLib/Source/StrokeBrushes/Airbrush.h"
#include "RIPLib/Source/StrokeBrushes/BristleBrush.h"

#include <cmath>
#include <numbers>

namespace {

// The row begins at the pen.
class CKnifeBrush : public CBristleBrush {
public:
    using CBristleBrush::CBristleBrush;

    void DoSetUp() override {
        constexpr float kMostBristles = 10000;
        // A radius of 10 and a distance of 1.5 give 13.3, cut to 13 bristles. The lower bound
        // leaves even the finest brush one bristle.
        const float count = std::clamp(2 * brush_radius() / bristle_distance(), 1.0f, kMostBristles);
        bristles_.clear();
        for (int i = 0; i < static_cast<int>(count); ++i) {
            bristles_.push_back(NewBristle(1));
            bristles_.back().offset = {-bristle_distance() * static_cast<float>(i), 0}; // for a bending blade
        }
    }

    void ComputeBristles(BrushTrackingState*, BrushTrackingState* current, bool) override {
        CStrokeData pen;
        ConvertTrackingState(current, &pen);
        float angle = 0;
        if (brush().angle_animator != Animator::None)
            angle =
                2 * std::numbers::pi_v<float> * static_cast<float>(angle_fraction(current, kProjectedAngle)) / 65536;
        // A full turn is 65536. A fraction of 16384 is thus a quarter turn, which for Rotation
        // comes off again, so the row runs to the left as at angle 0.
        if (brush().angle_animator == Animator::Rotation) angle -= std::numbers::pi_v<float> / 2;
        const CVector2D step = CVector2D{-std::cos(angle), std::sin(angle)} * bristle_distance();
        float place = 0;
        for (TBristlePoint& bristle : bristles_)
            bristle.current = CPoint2D{pen.x, pen.y} + step * place++;
    }

protected:
    void ChargeFromMixer(TBristlePoint&) override {}
    Wash WashOf(BrushTrackingState*) const override { // of a single row
        return {.water = held_by_line(*glbUmbrane.bdef)};
    }
};

class CSprayBrush : public CBristleBrush {
public:
    using CBristleBrush::CBristleBrush;

    void ComputeBristles(BrushTrackingState*, BrushTrackingState* current, bool option) override {
        constexpr float kMostTilt = 0.7854981f; // beyond, rays would miss the canvas
        CStrokeData pen;
        ConvertTrackingState(current, &pen);
        pen.tilt = std::min(pen.tilt, kMostTilt);
        // The bounds keep the tangent above 0 for the division below, and the angle short of a
        // right angle, where the tangent grows without limit.
        const float width = std::tan(std::clamp(brush().spread, 0.01f, 1.5f));
        // Height times width gives back the scaled radius: 20 with a width of 0.5 puts the nozzle
        // at 40.
        const float height = brush_radius() * size_share(current) / width;
        const CVector3D axis = spray_axis(pen, option);
        const auto [across, along] = spray_frame(axis, width);
        for (TBristlePoint& bristle : bristles_) {
            const CVector3D ray = axis + across * bristle.unit_offset.x + along * bristle.unit_offset.y;
            // Holding z at -0.001 or less avoids a division by zero and keeps rays that point
            // level or upwards from landing behind the nozzle. From a height of 40, a z of -0.5
            // gives a reach of 80.
            const float reach = -height / std::min(ray.z, -0.001f);
            bristle.current = {pen.x + reach * ray.x, pen.y + reach * ray.y};
        }
    }
};

} // namespace

std::unique_ptr<CBrush> MakeKnifeBrush(CBrushType type, CBrushGlobals* globals) {
    return std::make_unique<CKnifeBrush>(type, globals);
}
std::unique_ptr<CBrush> MakeSprayBrush(CBrushType type, CBrushGlobals* globals) {
    return std::make_unique<CSprayBrush>(type, globals);
}
