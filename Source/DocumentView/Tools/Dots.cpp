#include "Source/DocumentView/Tools/Dots.h"

#include "RIPLib/Source/BrushEngine/Animators.h"
#include "RIPLib/Source/BrushEngine/CurrentBrush.h"
#include "RIPLib/Source/BrushEngine/DabPlan.h"
#include "RIPLib/Source/BrushEngine/RakeBrush.h"
#include "RIPLib/Source/StrokeBrushes/BristleBrush.h"
#include "Source/BrushLibrary/BrushDefinition.h"
#include "Source/DocumentView/Tools/PenPoints.h"
#include "Source/strokes/StrokeDriver.h"

#include <numbers>

namespace Tessary::Umbrane::Tools {
namespace {

constexpr double kShortest = 0.1; // pixels; a script's text has hundredths

// Whether a stroke's dabs, which overlap, cover more than one alone.
bool builds_up() {
    const bool prints = bdef.dab_type == DabType::Circular || bdef.dab_type == DabType::StaticBristle ||
                        bdef.dab_type == DabType::Eraser;
    const bool covers = has_smooth_edge(bdef) || (bdef.profile == DabProfile::Trapezoid && bdef.opacity == 1 &&
                                                  bdef.opacity_animator == Animator::None);
    return prints && !covers && bdef.stroke_type == StrokeType::Single && bdef.jitter == 0;
}

// As many dabs as lie over each other in a stroke, by going to and fro.
void DrawPress(const BrushSavePnt& place) {
    constexpr int kSteps = 12;
    BrushSavePnt pen = place;
    BrushTrackingState state{.point = &pen};
    const double sway = brush_radius() * size_share(&state) / 20;
    for (int i = 0; i < kSteps; ++i) {
        BrushSavePnt p = place;
        if (i % 2 == 0) p.x += ToFixed(sway);
        draw_next_point(&p);
    }
}

// Sprays and rakes only paint on the pen's way: the shortest one.
void DrawPuff(BrushSavePnt place) {
    place.x += ToFixed(rakes(bdef) ? kShortest : std::max(kShortest, 1.05 * least_step()));
    draw_next_point(&place);
}

} // namespace

// A piece as long as it is wide. Plain paint makes a round dot instead: the ribbon turns about on the spot,
// and its outer side goes all the way round.
void DrawDotOfRibbon(const BrushSavePnt& middle) {
    constexpr double kPi = std::numbers::pi;
    constexpr int kSteps = 13;
    BrushSavePnt pen = middle;
    BrushTrackingState state{.point = &pen};
    const bool turns = bdef.brush_source == BrushSource::Color;
    const double half =
        turns ? kSteps / (2 * kPi) * std::max(1.2 * least_step(), kShortest) : brush_radius() * size_share(&state);
    for (int i = 0; i <= kSteps + turns; ++i) {
        const double angle = (turns ? 2 : 1) * kPi * i / kSteps;
        BrushSavePnt p = middle;
        p.x -= ToFixed(half * std::cos(angle));
        if (turns) p.y -= ToFixed(half * std::sin(angle));
        i == 0 ? draw_first_point(&p) : draw_next_point(&p);
    }
}

void FinishDot(const BrushSavePnt& place) {
    if (rakes(bdef) || (bdef.uses_airbrush_controls() && !bdef.is_bristle_spray_brush())) DrawPuff(place);
    if (builds_up()) DrawPress(place);
}

} // namespace Tessary::Umbrane::Tools
