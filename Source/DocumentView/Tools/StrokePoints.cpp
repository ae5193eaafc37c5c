#include "Source/DocumentView/Tools/StrokePoints.h"

#include "Platform/Basics/Rounding.h"
#include "Platform/Drawing/QuickDraw.h"
#include "RIPLib/Source/BrushEngine/Animators.h"
#include "RIPLib/Source/BrushEngine/CurrentBrush.h"
#include "RIPLib/Source/BrushEngine/DabBuilding.h"
#include "RIPLib/Source/BrushEngine/RakeBrush.h"
#include "RIPLib/Source/BrushEngine/StrokeEntry.h"
#include "RIPLib/Source/StrokeBrushes/BristleBrush.h"
#include "Source/BrushLibrary/BrushDefinition.h"
#include "Source/Dialogs/Hints.h"
#include "Source/Document/Picture.h"
#include "Source/Document/Undo/MetaUndo.h"
#include "Source/Document/Undo/UndoPool.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/DocumentView/Tools/SnapToShape.h"
#include "Source/brushcontrols/MediaControls.h"
#include "Source/strokes/Spooler.h"
#include "Source/strokes/StrokeDriver.h"

#include <numbers>

bool g_use_brush_inbetweens = true;
int32_t g_brush_inbetweens = 3;

namespace Tessary::Umbrane::Tools {
namespace {

constexpr double kOne = 65536;
constexpr double kPi = std::numbers::pi;

Fixed ToFixed(double value) { return Truncate(value * kOne + 0.5); }

struct Offset {
    double x, y;
    Offset(const BrushSavePnt& from, const BrushSavePnt& to) : x((to.x - from.x) / kOne), y((to.y - from.y) / kOne) {}
    double Length() const { return std::hypot(x, y); }
};

// Whether c goes on from a through b, in steps that are not too long.
bool CheckLine(const BrushSavePnt& a, const BrushSavePnt& b, const BrushSavePnt& c) {
    constexpr double kStraight = 0.031847, kShortest = 25, kLongest = 100;
    const Offset u(a, b), v(b, c);
    if (std::abs(std::atan2(u.x * v.y - u.y * v.x, u.x * v.x + u.y * v.y)) > kStraight) return false;
    const double limit = std::clamp<double>(bdef.radius, kShortest, kLongest);
    return limit * limit * bdef.boost >= v.x * v.x + v.y * v.y;
}

// Turns go the shorter way round.
Fixed BetweenTurns(Fixed from, Fixed to, double share) {
    constexpr Fixed kHalf = kFixedOne / 2;
    const Fixed near = to - from > kHalf ? to - kFixedOne : from - to > kHalf ? to + kFixedOne : to;
    return ToFixed((from + share * (near - from)) / kOne) & 0xFFFF;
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

// Rakes and ribbons lie across the way they take.
bool is_rake() { return rakes(bdef); }
bool is_ribbon() { return bdef.dab_type == DabType::Rendered; }
bool lies_across() { return is_rake() || is_ribbon(); }

bool draws_curves() { return g_use_brush_inbetweens && g_brush_inbetweens > 0; }

} // namespace

// A pixel of the screen counts the more, the broader the brush.
double least_step_across(double zoom) {
    if (!lies_across()) return 0;
    const double steady = is_rake() ? 2.5 : 2, radius = brush_radius() * (is_rake() ? bdef.bristle_scale : 1);
    return steady * std::sqrt(radius / std::clamp(zoom, 0.01, 16.0));
}

// --- Straight runs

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

// --- Directions

double nearest_octant(const Fixed* origin, const Fixed* point) {
    const double angle =
        std::atan2(static_cast<double>(origin[1]) - point[1], static_cast<double>(point[0]) - origin[0]);
    constexpr double kQuarter = kPi / 2, kCapture = kPi / 6;
    const double straight = std::round(angle / kQuarter) * kQuarter;
    if (std::abs(angle - straight) < kCapture) return straight;
    return (std::floor(angle / kQuarter) + 0.5) * kQuarter;
}

void snap_fixed_to_angle(const Fixed* origin, Fixed* point, double angle) {
    const double ox = origin[0] / kOne, oy = -origin[1] / kOne, c = std::cos(angle), s = std::sin(angle);
    const double t = (point[0] / kOne - ox) * c + (-point[1] / kOne - oy) * s;
    point[0] = ToFixed(ox + t * c);
    point[1] = -ToFixed(oy + t * s);
}

// --- The stroke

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
    latest_way = {p};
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

namespace {

struct Line {
    BrushSavePnt place, corner; // of the last sample: while the line goes on, and when it turns there
    double h, v;                // the direction
};

// Such samples lie too far apart to show how the line bends between them.
bool AreQuick(std::span<const BrushSavePnt> way) {
    constexpr double kQuick = 5;
    return Offset(way.front(), way.back()).Length() > kQuick * static_cast<double>(way.size() - 1);
}

// The straight line through the latest samples. Nothing when one of them lies beside its own pixel then, or when they
// come back.
std::optional<Line> LineThrough(std::span<const BrushSavePnt> way) {
    constexpr double kPixel = 0.7, kBack = 0.3;
    const BrushSavePnt& first = way.front();
    const double count = static_cast<double>(way.size());
    double x = 0, y = 0, h = 0, v = 0, weight = 1 - count;
    for (const BrushSavePnt& p : way) {
        const Offset o(first, p);
        x += o.x / count, y += o.y / count;
        h += weight * o.x, v += weight * o.y;
        weight += 2;
    }
    const double length = std::hypot(h, v);
    if (length == 0) return {};
    h /= length, v /= length;
    const auto along = [&](const Offset& o) { return (o.x - x) * h + (o.y - y) * v; };
    const double end = along(Offset(first, way.back()));
    for (const BrushSavePnt& p : way) {
        const Offset o(first, p);
        if (std::abs((o.x - x) * v - (o.y - y) * h) > kPixel || along(o) > end + kBack) return {};
    }
    const auto place = [&](double at) {
        BrushSavePnt p = way.back();
        p.x = first.x + ToFixed(x + at * h);
        p.y = first.y + ToFixed(y + at * v);
        return p;
    };
    // An arc meets its straight line a little before its end.
    constexpr double kMostCurve = 3;
    const double curve = AreQuick(way) ? 0 : (1 - std::sqrt((count + 1) / (3 * (count - 1)))) / 2;
    const double back = std::min(curve * (end - along(Offset(first, first))), kMostCurve);
    return Line{place(end - back), place(end - back / 2), h, v};
}

} // namespace

// A mouse tells whole pixels, and a line would show their steps, most of all a slow one, and one that is drawn in a
// small view. The hand's way is somewhere in those pixels, and as straight as they allow.
BrushSavePnt StrokePoints::Evened(const BrushSavePnt& p, bool snap) {
    constexpr double kLongest = 16, kSharp = 0.5;
    constexpr size_t kMost = 50, kSide = 5; // of a corner
    constexpr Fixed kPartOfPixel = kFixedOne - 1;
    const bool whole = ((p.x | p.y) & kPartOfPixel) == 0;
    if (!whole || (!latest_way.empty() && Offset(latest_way.back(), p).Length() > kLongest)) latest_way.clear();
    if (global_damping == 0 || !whole) return p;
    const bool is_side = latest_way.size() >= kSide && !AreQuick(latest_way);
    const std::optional<Line> before = is_side ? LineThrough(latest_way) : std::nullopt;
    if (latest_way.size() == kMost) latest_way.erase(latest_way.begin());
    latest_way.push_back(p);
    for (; latest_way.size() > 1; latest_way.erase(latest_way.begin())) {
        const std::optional<Line> line = LineThrough(latest_way);
        if (!line) continue;
        // The curve has yet to come to the point before: that goes on into the corner, and stays although it may be too
        // near for a broad brush.
        if (before && before->h * line->h + before->v * line->v < kSharp) {
            Latest() = before->corner;
            if (std::exchange(is_near, false)) DrawLatest(snap);
        }
        return line->place;
    }
    return p;
}

void StrokePoints::Add(const BrushSavePnt& sample, bool snap) {
    const BrushSavePnt p = ToWindow(sample);
    if (p.pressure > strongest.pressure) {
        const BrushSavePnt first = std::exchange(strongest, p);
        strongest.x = first.x;
        strongest.y = first.y;
    }
    if (p.x == last[0] && p.y == last[1]) {
        // A resting pen only paints with brushes whose paint goes on flowing.
        DrawPointProcessor::Instance().DrawRun();
        if (!bdef.continuous_time_deposition) return;
    }
    last[0] = p.x;
    last[1] = p.y;
    const BrushSavePnt evened = Evened(p, snap), before = Latest();
    if (!is_near) ++npoints;
    BrushSavePnt& newest = Latest();
    newest = evened;
    constexpr Fixed kMostDamping = 63488;
    const int64_t damping = global_damping < kFixedOne ? global_damping : kMostDamping;
    newest.x += static_cast<Fixed>((int64_t{before.x} - newest.x) * damping / kFixedOne);
    newest.y += static_cast<Fixed>((int64_t{before.y} - newest.y) * damping / kFixedOne);

    if (constrained && !moved) {
        // In the window, so that it does not depend on the zoom.
        constexpr double kSlop = 10;
        const Fixed origin[2] = {constrain_org[0], constrain_org[1]};
        Fixed shown[2];
        area->picture_fixed_to_window_fixed(origin, shown);
        moved = std::hypot((newest.x - shown[0]) / kOne, (newest.y - shown[1]) / kOne) > kSlop;
        if (!moved) return;
        const BrushSavePnt left = ToPicture(newest);
        const Fixed at[2] = {left.x, left.y};
        direction = nearest_octant(origin, at);
    }
    // The first pixels tell the direction wrongly: a line that swells with it would begin with a knob.
    constexpr double kTellsDirection = 4;
    const double first = npoints == 2 && follows(Animator::Angle) ? kTellsDirection : 0;
    is_near = Offset(Latest(1), newest).Length() < std::max(first, LeastWay());
    if (!is_near) DrawLatest(snap);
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
    return still = still && Offset(strongest, p).Length() < least;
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

namespace {

// A piece of ribbon as long as it is wide. Plain paint makes a round dot instead: the ribbon turns about on the spot,
// and its outer side goes all the way round.
void DrawPieceOfRibbon(const BrushSavePnt& middle) {
    constexpr int kSteps = 13;
    constexpr double kShortest = 0.1; // pixels; a script's text has hundredths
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
    place.x += ToFixed(std::max(0.1, 1.05 * least_step()));
    draw_next_point(&place);
}

} // namespace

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
    const auto share = [](float value) { return std::clamp(ToFixed(value), 0, kFixedOne); };
    for (int32_t k = 0; k <= g_brush_inbetweens; ++k) {
        const float u = static_cast<float>(k) / static_cast<float>(g_brush_inbetweens + 1);
        BrushSavePnt p;
        p.x = ToFixed(place.x.EvaluateAt(u));
        p.y = ToFixed(place.y.EvaluateAt(u));
        p.time = Truncate(b.time + u * (c.time - b.time) + 0.5);
        p.pressure = share(pressure.EvaluateAt(u));
        p.tilt = share(tilt.EvaluateAt(u));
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
        is_ribbon() ? DrawPieceOfRibbon(p) : BeginPiece(p);
        start.clear();
    } else if (!rests) {
        DrawStart();
        if (std::exchange(SnapToShape::m_bNeedDrawStart, false))
            BeginPiece(p);
        else
            points.QueueNext(p);
    }
    points.DrawRemaining();
    if (is_dot && (is_rake() || (bdef.uses_airbrush_controls() && !bdef.is_bristle_spray_brush()))) DrawPuff(p);
    if (is_dot && builds_up()) DrawPress(p);
    draw_end();
}

} // namespace Tessary::Umbrane::Tools
