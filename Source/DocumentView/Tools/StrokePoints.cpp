#include "Source/DocumentView/Tools/StrokePoints.h"

#include "Platform/Drawing/QuickDraw.h"
#include "RIPLib/Source/BrushEngine/Animators.h"
#include "RIPLib/Source/BrushEngine/CurrentBrush.h"
#include "RIPLib/Source/BrushEngine/RakeBrush.h"
#include "RIPLib/Source/BrushEngine/StrokeEntry.h"
#include "RIPLib/Source/BrushEngine/StrokeState.h"
#include "RIPLib/Source/StrokeBrushes/BristleBrush.h"
#include "Source/BrushLibrary/BrushDefinition.h"
#include "Source/CanvasOps/MetaUndo.h"
#include "Source/CanvasOps/UndoCommands.h"
#include "Source/Dialogs/Hints.h"
#include "Source/Document/Picture.h"
#include "Source/Document/Undo/UndoPool.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/DocumentView/Tools/Directions.h"
#include "Source/DocumentView/Tools/Dots.h"
#include "Source/DocumentView/Tools/PenPoints.h"
#include "Source/DocumentView/Tools/SnapToShape.h"
#include "Source/DocumentView/Tools/StraightRuns.h"
#include "Source/brushcontrols/MediaControls.h"
#include "Source/strokes/Spooler.h"
#include "Source/strokes/StrokeDriver.h"

bool g_use_brush_inbetweens = true;
int32_t g_brush_inbetweens = 3;

namespace Tessary::Umbrane::Tools {
namespace {

// Rakes and ribbons lie across the way they take.
bool is_rake() { return rakes(bdef); }
bool is_ribbon() { return bdef.dab_type == DabType::Rendered; }
bool lies_across() { return is_rake() || is_ribbon(); }

bool draws_curves() { return g_use_brush_inbetweens && g_brush_inbetweens > 0; }

// Held back toward the point before.
BrushSavePnt damped(BrushSavePnt p, const BrushSavePnt& before) {
    constexpr Fixed kMostDamping = 63488;
    const int64_t damping = global_damping < kFixedOne ? global_damping : kMostDamping;
    p.x += static_cast<Fixed>((int64_t{before.x} - p.x) * damping / kFixedOne);
    p.y += static_cast<Fixed>((int64_t{before.y} - p.y) * damping / kFixedOne);
    return p;
}

} // namespace

// A pixel of the screen counts the more, the broader the brush.
double least_step_across(double zoom) {
    if (!lies_across()) return 0;
    const double steady = is_rake() ? 2.5 : 2, radius = brush_radius() * (is_rake() ? bdef.bristle_scale : 1);
    return steady * std::sqrt(radius / std::clamp(zoom, 0.01, 16.0));
}

StrokePoints& StrokePoints::Instance() {
    static StrokePoints points;
    return points;
}

BrushSavePnt StrokePoints::ToWindow(BrushSavePnt sample) const {
    sample.x += screen_origin.h * kFixedOne;
    sample.y += screen_origin.v * kFixedOne;
    return sample;
}

BrushSavePnt StrokePoints::ToPicture(BrushSavePnt p) const {
    const Fixed window[2] = {p.x, p.y};
    Fixed picture[2];
    area->window_fixed_to_picture_fixed(window, picture);
    p.x = picture[0];
    p.y = picture[1];
    return p;
}

WinPoint StrokePoints::InWindow(const BrushSavePnt& sample) const {
    const BrushSavePnt p = ToWindow(sample);
    return {p.x >> 16, p.y >> 16};
}

WinPoint StrokePoints::OnScreen() const {
    constexpr Fixed kHalf = kFixedOne / 2;
    return {((last[0] + kHalf) >> 16) - screen_origin.h, ((last[1] + kHalf) >> 16) - screen_origin.v};
}

void StrokePoints::Begin(const UmbrEditArea& itsArea, const BrushSavePnt& sample, bool isConstrained, bool snap) {
    area = &itsArea;
    {
        const PortGuard port(GetWindowPort(area->GetWindow()));
        screen_origin = {};
        GlobalToLocal(&screen_origin);
    }
    const BrushSavePnt p = ToWindow(sample);
    last[0] = p.x;
    last[1] = p.y;
    fifo[0] = p;
    npoints = 1;
    mouse_way.Begin(p);
    tremble.Begin(p);
    is_near = false;
    pieces = 0;
    step_before = newest_undo_stamp(area->GetCanvas());
    constrained = isConstrained;
    moved = false;
    direction.reset();
    BrushSavePnt picture = ToPicture(p);
    constrain_org[0] = picture.x;
    constrain_org[1] = picture.y;
    // Without a path under the pen the stroke begins where it first meets one.
    SnapToShape::m_bNeedDrawStart = !SnapToShape::Begin(picture, snap);
    start.clear();
    strongest = picture;
    still = !SnapToShape::m_bNeedDrawStart;
    slip = still ? 0 : HUGE_VAL;
    way = 0;
    last_drawn = picture;
    pressed_harder = false;
    if (!still) return;
    const bool may_press_harder = p.pressure != global_mouse_pressure && !bdef.continuous_time_deposition;
    if (is_ribbon() || may_press_harder)
        start = {picture};
    else
        BeginPiece(picture);
}

void StrokePoints::BeginPiece(const BrushSavePnt& p) {
    DrawPointProcessor& points = DrawPointProcessor::Instance();
    if (pieces++ > 0) {
        points.DrawRemaining();
        draw_end();
    }
    points.QueueFirst(p);
}

void StrokePoints::Add(const BrushSavePnt& sample, bool snap) {
    const BrushSavePnt p = ToWindow(sample);
    if (p.pressure > strongest.pressure) {
        const BrushSavePnt first = std::exchange(strongest, p);
        strongest.x = first.x;
        strongest.y = first.y;
        pressed_harder = true;
    }
    const bool rests = (p.x == last[0] && p.y == last[1]) || tremble.Holds(p);
    last[0] = p.x;
    last[1] = p.y;
    if (rests) {
        // A resting pen only paints with brushes whose paint goes on flowing.
        DrawPointProcessor::Instance().DrawRun();
        if (!bdef.continuous_time_deposition) return;
    }
    const auto [evened, corner] = mouse_way.Follow(p);
    if (corner) {
        // The curve has yet to come to the point before: that goes on into the corner, and stays although it may be too
        // near for a broad brush.
        Latest() = *corner;
        if (std::exchange(is_near, false)) DrawLatest(snap);
    }
    const BrushSavePnt before = Latest();
    if (!is_near) ++npoints;
    Latest() = damped(evened, before);
    const BrushSavePnt newest = Latest();
    if (constrained && !moved) ChooseDirection(newest);
    if (constrained && !moved) return;
    // The first pixels tell the direction wrongly: a line that swells with it would begin with a knob.
    constexpr double kTellsDirection = 4;
    const double first = npoints == 2 && follows(Animator::Angle) ? kTellsDirection : 0;
    is_near = Offset(Latest(1), newest).Length() < std::max(first, LeastWay());
    if (!is_near) DrawLatest(snap);
}

// Once the pen has gone far enough in the window, whatever the zoom.
void StrokePoints::ChooseDirection(const BrushSavePnt& newest) {
    constexpr double kSlop = 10;
    Fixed shown[2];
    area->picture_fixed_to_window_fixed(constrain_org, shown);
    moved = std::hypot((newest.x - shown[0]) / kOne, (newest.y - shown[1]) / kOne) > kSlop;
    if (!moved) return;
    const BrushSavePnt left = ToPicture(newest);
    const Fixed at[2] = {left.x, left.y};
    direction = nearest_octant(constrain_org, at);
}

void StrokePoints::DrawLatest(bool snap) {
    if (draws_curves()) {
        if (npoints > 3) DrawCurve(snap);
    } else {
        Draw(ToPicture(Latest()), snap);
    }
}

// In the window.
double StrokePoints::LeastWay() const {
    const double zoom = area->GetCanvas()->zoom / kOne;
    return zoom * least_step_across(zoom);
}

BrushSavePnt StrokePoints::Constrained(BrushSavePnt p) const {
    if (!constrained || !direction) return p;
    const Fixed origin[2] = {constrain_org[0], constrain_org[1]};
    Fixed at[2] = {p.x, p.y};
    snap_fixed_to_angle(origin, at, *direction);
    p.x = at[0];
    p.y = at[1];
    return p;
}

// The tip moves a little also when a hand only sets a dot, of which a ribbon would show a sliver.
bool StrokePoints::IsStillDot(const BrushSavePnt& p) {
    constexpr double kTremble = 1.5; // in the window
    const double least = is_ribbon() ? brush_radius() / 2 : kTremble * kOne / area->GetCanvas()->zoom;
    slip = std::max(slip, Offset(strongest, p).Length());
    way += Offset(std::exchange(last_drawn, p), p).Length();
    return still = still && slip < least;
}

// In a quick dab with a broad brush the tip slips while it comes down. Then paint shows at once, as in a line, but only
// that of the first light touch: the next would need more way than there is.
bool StrokePoints::LacksDot(const BrushSavePnt& end) const {
    if (!pressed_harder || is_ribbon() || has_directed_dabs() || bdef.continuous_time_deposition) return false;
    if (bdef.stroke_type == StrokeType::ImageHose) return false; // it would lay a second item
    // Blenders work along the way.
    if (!brush_has_own_paint() && !only_changes_paint()) return false;
    // Without regard to the pressure the first dab is whole, but for brushes that paint along the way instead.
    if (!follows(Animator::Pressure) && (!bdef.is_computed_brush() || slip < least_step())) return false;
    BrushSavePnt pen = strongest;
    BrushTrackingState state{.point = &pen};
    const double radius = brush_radius() * size_share(&state);
    const double slipped = std::max(slip, Offset(strongest, end).Length());
    // Who rubs to and fro on the spot has laid much more than a dab.
    if (way >= radius || slipped >= radius / 2) return false;
    // Broad brushes and sprays come late to the hand's pressure. Until then little is seen. Brushes of several strokes
    // have painted nothing yet.
    if (running.painted_pressure < strongest.pressure / 2 && bdef.stroke_type != StrokeType::Multi) return true;
    // What is longer is a stroke. On an enlarged page it may be twice that, but not with a brush that is nearly as
    // broad and dark at the first touch as at the last.
    constexpr double kMostSlip = 8; // in the window
    const bool swells =
        bdef.min_radius_fraction < 0.6 || bdef.opacity < 0.85 || bdef.opacity_animator == Animator::Pressure;
    const bool scatters = bdef.uses_airbrush_controls() && !bdef.is_bristle_spray_brush() &&
                          bdef.dab_type != DabType::Projection; // drops all along the way
    const double zoom = area->GetCanvas()->zoom / kOne;
    return !scatters && slipped < kMostSlip * std::clamp(zoom, 1.0, swells ? 2.0 : 1.0) / zoom;
}

void StrokePoints::DrawStart() {
    DrawPointProcessor& points = DrawPointProcessor::Instance();
    bool first = true;
    for (const BrushSavePnt& p : std::exchange(start, {}))
        std::exchange(first, false) ? BeginPiece(p) : points.QueueNext(p);
}

void StrokePoints::Draw(BrushSavePnt p, bool snap) {
    p = Constrained(p);
    if (!SnapToShape::Move(p, snap)) return;
    if (IsStillDot(p) && !start.empty()) return start.push_back(p);
    DrawStart();
    if (std::exchange(SnapToShape::m_bNeedDrawStart, false))
        BeginPiece(p);
    else
        DrawPointProcessor::Instance().QueueNext(p);
}

// From the second of the last four points towards the third, which begins the next piece.
void StrokePoints::DrawCurve(bool snap) {
    const BrushSavePnt &a = Latest(3), &b = Latest(2), &c = Latest(1), &d = Latest();
    const auto curve = [&](Fixed BrushSavePnt::*value) {
        const auto real = [value](const BrushSavePnt& p) { return static_cast<float>(p.*value / kOne); };
        CubicCurve made;
        made.g0 = real(a), made.g1 = real(b), made.g2 = real(c), made.g3 = real(d);
        made.CatmullGeomToCoef();
        return made;
    };
    const CubicCurve2D place{curve(&BrushSavePnt::x), curve(&BrushSavePnt::y)};
    const CubicCurve pressure = curve(&BrushSavePnt::pressure), tilt = curve(&BrushSavePnt::tilt),
                     wheel = curve(&BrushSavePnt::wheel);
    const auto share = [](float value, Fixed least = 0) { return std::clamp(ToFixed(value), least, kFixedOne); };
    for (int32_t k = 0; k <= g_brush_inbetweens; ++k) {
        const float u = static_cast<float>(k) / static_cast<float>(g_brush_inbetweens + 1);
        BrushSavePnt p;
        p.x = ToFixed(place.x.EvaluateAt(u));
        p.y = ToFixed(place.y.EvaluateAt(u));
        p.time = Truncate(b.time + u * (c.time - b.time) + 0.5);
        p.pressure = share(pressure.EvaluateAt(u));
        p.tilt = share(tilt.EvaluateAt(u), std::min({b.tilt, c.tilt, 1})); // 0 means that it isn't told
        p.wheel = share(wheel.EvaluateAt(u));
        p.bearing = BetweenTurns(b.bearing, c.bearing, u);
        p.rotation = BetweenTurns(b.rotation, c.rotation, u);
        Draw(ToPicture(p), snap);
    }
}

// What damping and the curve still hold back, up to where the pen was lifted.
void StrokePoints::CatchUp(bool snap) {
    BrushSavePnt lifted = Latest();
    lifted.x = last[0];
    lifted.y = last[1];
    if (std::exchange(is_near, false)) --npoints;
    const double least = LeastWay();
    if (npoints > 1 && Offset(Latest(), lifted).Length() < least / 2) {
        // So short a last step would turn the end of a broad line.
        if (draws_curves())
            Latest() = lifted; // the step before is still to be drawn
        else
            lifted = Latest();
    }
    const bool behind = lifted.x != Latest().x || lifted.y != Latest().y;
    // A curve over a short last step would end in a hook.
    for (int pieces = behind && least == 0 ? 2 : 1; pieces > 0; --pieces) {
        ++npoints;
        Latest() = lifted;
        if (draws_curves() && npoints > 3) DrawCurve(snap);
    }
}

void StrokePoints::End(bool snap) {
    constexpr int16_t kNoPathNear = 298;
    EndPiece(snap);
    join_steps_after(area->GetCanvas(), step_before, L"Stroke"); // a script plays each piece as a stroke
    if (snap && pieces == 0) show_hint(kNoPathNear);
}

void StrokePoints::EndPiece(bool snap) {
    DrawPointProcessor& points = DrawPointProcessor::Instance();
    const bool rests = constrained && !moved;
    if (npoints > 1 && !rests) CatchUp(snap);
    points.DrawRun();
    BrushSavePnt p = Constrained(ToPicture(Latest()));
    if (!SnapToShape::End(p, snap)) return draw_end();
    // Where a dab turns with the stroke, the least of one is enough, and none would be too little.
    const bool is_dot = still && (rests || (!has_directed_dabs() && IsStillDot(p)));
    if (is_dot) {
        strongest.time = p.time;
        p = strongest;
    }
    if (is_dot && !start.empty()) {
        is_ribbon() ? DrawDotOfRibbon(p) : BeginPiece(p);
        start.clear();
    } else if (!rests) {
        DrawStart();
        if (std::exchange(SnapToShape::m_bNeedDrawStart, false))
            BeginPiece(p);
        else
            points.QueueNext(p);
    }
    points.DrawRemaining();
    const bool lacks_dot = !is_dot && LacksDot(p);
    if (is_dot) FinishDot(p);
    draw_end(!lacks_dot);
    if (!lacks_dot) return;

    // The light touch makes way, or it would show through thin paint as a darker spot.
    if (newest_undo_stamp(area->GetCanvas()) > step_before) undo(false);
    strongest.time = p.time;
    points.QueueFirst(strongest);
    FinishDot(strongest);
    draw_end();
}

} // namespace Tessary::Umbrane::Tools
