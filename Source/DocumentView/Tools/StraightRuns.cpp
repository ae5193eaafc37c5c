#include "Source/DocumentView/Tools/StraightRuns.h"

#include "RIPLib/Source/BrushEngine/Animators.h"
#include "RIPLib/Source/BrushEngine/CurrentBrush.h"
#include "Source/BrushLibrary/BrushDefinition.h"
#include "Source/DocumentView/Tools/PenPoints.h"
#include "Source/DocumentView/Tools/StrokePoints.h"
#include "Source/strokes/StrokeDriver.h"

namespace Tessary::Umbrane::Tools {
namespace {

// Whether c goes on from a through b, in steps that are not too long.
bool CheckLine(const BrushSavePnt& a, const BrushSavePnt& b, const BrushSavePnt& c) {
    constexpr double kStraight = 0.031847, kShortest = 25, kLongest = 100;
    const Offset u(a, b), v(b, c);
    if (std::abs(std::atan2(u.x * v.y - u.y * v.x, u.x * v.x + u.y * v.y)) > kStraight) return false;
    const double limit = std::clamp<double>(bdef.radius, kShortest, kLongest);
    return limit * limit * bdef.boost >= v.x * v.x + v.y * v.y;
}

BrushSavePnt Between(const BrushSavePnt& from, const BrushSavePnt& to, double share) {
    BrushSavePnt p;
    for (const auto value : {&BrushSavePnt::x, &BrushSavePnt::y, &BrushSavePnt::time, &BrushSavePnt::pressure,
                             &BrushSavePnt::tilt, &BrushSavePnt::wheel})
        p.*value = Truncate(from.*value + share * (1.0 * (to.*value) - from.*value));
    p.bearing = BetweenTurns(from.bearing, to.bearing, share);
    p.rotation = BetweenTurns(from.rotation, to.rotation, share);
    return p;
}

// Whether the pen is held alike: each value within 2 %.
bool CheckTabletParams(const BrushSavePnt& a, const BrushSavePnt& b) {
    constexpr Fixed BrushSavePnt::*kValues[] = {&BrushSavePnt::pressure, &BrushSavePnt::tilt, &BrushSavePnt::bearing,
                                                &BrushSavePnt::wheel, &BrushSavePnt::rotation};
    return std::ranges::all_of(
        kValues, [&](auto value) { return b.*value >= 0.98 * (a.*value) && 1.02 * (a.*value) >= b.*value; });
}

} // namespace

DrawPointProcessor& DrawPointProcessor::Instance() {
    static DrawPointProcessor processor;
    return processor;
}

void DrawPointProcessor::QueueFirst(const BrushSavePnt& p) {
    DrawRemaining();
    anchor = p;
    begins = true;
    step = 0;
    BrushSavePnt drawn = p;
    draw_first_point(&drawn);
}

// A bending brush paints nothing until it has come down, which takes it some steps. A quick hand makes long ones.
void DrawPointProcessor::ComeDown(const BrushSavePnt& p) const {
    constexpr int kSteps = 5;
    const double way = Offset(anchor, p).Length(), step = 1.05 * std::max(1.0f, least_step());
    for (int i = 1; i <= kSteps && way > kSteps * step; ++i) {
        BrushSavePnt drawn = Between(anchor, p, i * step / way);
        draw_next_point(&drawn);
    }
}

void DrawPointProcessor::DrawTo(const BrushSavePnt& p) {
    if (std::exchange(begins, false) && bdef.is_deformable_brush()) ComeDown(p);
    BrushSavePnt drawn = anchor = p;
    draw_next_point(&drawn);
}

void DrawPointProcessor::QueueNext(const BrushSavePnt& p) {
    if (follows_speed() && !bdef.continuous_time_deposition) return QueueStep(p);
    if (!holding) {
        run_start = run_end = p;
        holding = CheckTabletParams(anchor, p);
        if (!holding) DrawTo(run_end);
        return;
    }
    const bool goesOn =
        CheckLine(anchor, run_start, p) && CheckLine(anchor, run_end, p) && CheckTabletParams(anchor, p);
    if (!goesOn) {
        DrawTo(run_end);
        run_start = p;
    }
    run_end = p;
}

// A hand brakes before it lifts the pen, within so short a way that the line would end in a knob. So it takes some way
// until a brush is told of less speed; and the last step is held back, to take in what is left when the pen is lifted.
void DrawPointProcessor::QueueStep(const BrushSavePnt& p) {
    constexpr double kBraking = 0.95;
    double speed = Offset(holding ? run_end : anchor, p).Length();
    if (step == 0 && g_use_brush_inbetweens) speed /= std::max(g_brush_inbetweens, 0) + 1; // not between the first two
    run_end = p;
    holding = true;
    while (true) {
        const BrushSavePnt& from = holding_step ? run_start : anchor;
        const double left = Offset(from, p).Length(), next = std::max(speed, kBraking * step);
        if (next <= 0 || left < next) return;
        const BrushSavePnt to = Between(from, p, next / left);
        if (std::exchange(holding_step, true)) DrawTo(run_start);
        run_start = to;
        step = next;
    }
}

void DrawPointProcessor::DrawRun() {
    if (!follows_speed()) DrawRemaining();
}

void DrawPointProcessor::DrawRemaining() {
    if (!std::exchange(holding, false)) return;
    if (std::exchange(holding_step, false)) {
        constexpr double kCorner = 0.9;
        const double way = step + Offset(run_start, run_end).Length();
        if (Offset(anchor, run_end).Length() < kCorner * way) DrawTo(run_start);
    }
    DrawTo(run_end);
}

} // namespace Tessary::Umbrane::Tools
