#include "RIPLib/Source/StrokeBrushes/BristleBrush.h"

#include "Platform/Basics/Rounding.h"
#include "RIPLib/Source/BrushEngine/Animators.h"
#include "RIPLib/Source/BrushEngine/BrushDefinitionRecord.h"
#include "RIPLib/Source/BrushEngine/CurrentBrush.h"
#include "RIPLib/Source/BrushEngine/DabBuilding.h"
#include "RIPLib/Source/BrushEngine/ResaturationWell.h"
#include "RIPLib/Source/BrushEngine/StrokeState.h"
#include "RIPLib/Source/BrushEngine/TipWater.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <numbers>

namespace {

constexpr uint32_t kLevelDepth = 0x8000;

float part(Fixed fraction) { return static_cast<float>(fraction) / 65536; }

} // namespace

std::unique_ptr<CBrush> MakeBristleBrush(CBrushType type, CBrushGlobals* globals) {
    return std::make_unique<CBristleBrush>(type, globals);
}

float brush_radius() { return brush().painted_radius(); }
float bristle_distance() { return brush().feature_size > 0 ? brush().feature_size : 0.1f; }
float size_share(BrushTrackingState* ts) {
    return std::lerp(brush().min_radius_fraction, 1.0f, part(size_fraction(ts)));
}

Expression::Expression(Fixed (*fraction)(BrushTrackingState*), int8_t animator, BrushTrackingState* state)
    : fraction_(fraction), state_(state), by_chance_(animator == Animator::Random),
      value_(by_chance_ ? 0 : part(fraction(state))) {}

void CBristleBrush::SetUp() {
    const KeepRandomNumbers keep(*globals_->random);
    DoSetUp();
}

TBristlePoint CBristleBrush::NewBristle(float weight) {
    const auto between = [](float least, float share) { return 1 - least + least * share; };
    TBristlePoint bristle;
    bristle.weight = std::max(0.0f, weight - 0.5f * globals_->random->URandom());
    bristle.stroke_color = bristle.bristle_color = GetRandomColor(*glbUmbrane.fore_rgb_color).Get();
    bristle.volume_factor = between(brush().bristle_random_volume, urand());
    bristle.size_factor = std::max(0.1f, between(brush().bristle_random_size, urand()));
    return bristle;
}

bool CBristleBrush::FillsGaps() const {
    return brush().is_wet_brush() || IsLiquidInkBristleBrush() || IsBristleSpray();
}

// The hairs of a thin brush stand closer: with few of them it would leave lines with gaps in between. Ink closes these
// by itself. In a wash, more than fill the pixels would leave too little dye to each.
float CBristleBrush::HairDistance() const {
    constexpr float kClosest = 0.6f, kOfRadius = 0.25f, kOfSpray = 0.5f; // whose hairs may show
    if (IsLiquidInkBristleBrush()) return bristle_distance();
    const float share = IsBristleSpray() ? kOfSpray : kOfRadius;
    const float distance = std::min(bristle_distance(), std::max(kClosest, brush_radius() * share));
    return brush().is_wet_brush() ? std::max(distance, kClosest) : distance;
}

// A wash without gaps gets none on its way there: they would stand as dark lines until it flows.
float CBristleBrush::HairDistanceInStroke() const {
    constexpr float kClosest = 0.6f, kOfRoot = 0.33f, kClosedByWater = 2;
    const float distance = HairDistance();
    if (!brush().is_wet_brush() || IsBristleSpray() || distance * distance > kClosedByWater * brush().wetness)
        return distance;
    return std::min(distance, std::max(kClosest, std::sqrt(brush_radius()) * kOfRoot));
}

// More of them would fall behind the pen: those that take up paint, and more so those that lay a relief, cost several
// lines at each step. And a spray is as wide at any pressure.
double CBristleBrush::MostHairs() const {
    if (brush().z_drawing_mask & DepthDrawingMask::DrawDepth) return 2600;
    if (brush().bleed != 0 && brush().resat != 1) return 6000;
    return IsBristleSpray() ? 7000 : 10000;
}

// The speckles repeat cell by cell; those within the brush's circle are its bristles.
void CBristleBrush::DoSetUp() {
    bristles_.clear();
    if (speckles.points.empty() && !install_speckle_fpu()) return;
    double cell = HairDistanceInStroke() / speckles.avgmindist; // in pixels
    const double in_a_cell = static_cast<double>(speckles.points.size()) * std::numbers::pi;
    const double all_cells = brush_radius() / cell; // of the radius
    // A still wider brush has thicker hairs, further apart and so many fewer that a step costs no more.
    constexpr double kThickest = 30;
    const double too_wide = std::max(all_cells / std::sqrt(MostHairs() / in_a_cell), 1.0);
    const double further = std::pow(too_wide, 1.75), cells = all_cells / further;
    cell *= further;
    hair_thickness_ = static_cast<float>(std::min(further, kThickest));
    // Those of a relief are so few that they would leave gaps.
    if (HairsAreBundles() && (brush().z_drawing_mask & DepthDrawingMask::DrawDepth))
        hair_thickness_ += 0.7f * (hair_thickness_ - kBundle);
    const auto add = [&](double h, double v) {
        const double distance = std::hypot(h, v) / cells;
        const auto weight = static_cast<float>(std::min((1 - distance) * 5, 1.0)); // thinner at the rim
        if (!(weight > 0)) return;
        TBristlePoint bristle = NewBristle(weight);
        bristle.offset = {static_cast<float>(h * cell), static_cast<float>(v * cell)};
        bristle.unit_offset = {static_cast<float>(h / cells), static_cast<float>(v / cells)};
        bristle.radial_fraction = static_cast<float>(distance);
        bristles_.push_back(bristle);
    };
    const int reach = static_cast<int>(std::ceil(cells - 0.5));
    for (int row = -reach; row <= reach; ++row)
        for (int column = -reach; column <= reach; ++column)
            for (const SpeckleSet::Speckle& speckle : speckles.points) {
                const double h = column + speckle.x - 0.5, v = row + speckle.y - 0.5;
                if (h * h + v * v < cells * cells) add(h, v);
            }
    if (bristles_.empty()) add(0, 0);
    // Of many hairs some are thin by chance. Of few, one at least takes its full paint: no stroke goes missing.
    constexpr float kThin = 0.9f;
    TBristlePoint& strongest = *std::ranges::max_element(bristles_, {}, &TBristlePoint::weight);
    strongest.weight = std::max(strongest.weight, kThin);
    strongest.volume_factor = std::max(strongest.volume_factor, kThin);
}

void CBristleBrush::SetUpStroke(picture* target, canvas* document, mask_entry* mask) {
    constexpr int16_t kOutOfMemory = 11;
    target_picture_ = target;
    target_canvas_ = document;
    target_mask_ = mask;
    below_.Forget();
    SetUp(); // with this stroke's chance, which a script brings back
    if (bristles_.empty()) glbFunc.stop_alert(kOutOfMemory);
    set_brush_state_opacity(to_fixed(brush().opacity));
}

// What is longer is a stroke: the lines of its hairs meet. A flat brush prints but a bar. A bending one comes down
// slowly; once it is down, the print would show in the middle of a short stroke.
float CBristleBrush::LongestDab(BrushTrackingState* current) {
    constexpr float kMeet = 8; // distances between hairs
    BrushTrackingState widest{.point = &touch_};
    if (brush().is_deformable_brush()) return (WarmedUp() < 1 ? 2.6f : 1) * size_share(&widest) * brush_radius();
    return std::min((IsFlat() ? 1 : 2) * size_share(current) * brush_radius(),
                    kMeet * HairDistance() * hair_thickness_);
}

void CBristleBrush::PaintVector(BrushTrackingState* previous, BrushTrackingState* current, bool first, bool sample,
                                bool option) {
    if (bristles_.empty() || !target_picture_) return;
    CRect changed;
    changed.Nullify();
    line_.emplace(target_picture_, target_canvas_, &below_, hair_thickness_);
    line_->streaked = HairsAreBundles() && !brush().is_wet_brush();
    option_ = option;
    ComputeBristles(previous, current, option);
    if (first) start_ = touch_ = *current->point, has_marked_ = false;
    if (!brush().is_deformable_brush())
        first ? PaintFirstPoint(previous, current) : PaintNextPoint(previous, current, sample, changed);
    else if (first)
        DeformableMediaFirstPoint(bristles_, current);
    else
        DeformableMediaNextPoint(bristles_, previous, current, sample, changed);
    if (!has_marked_) {
        const Fixed dx = current->point->x - start_.x, dy = current->point->y - start_.y;
        touch_.x = start_.x + dx / 2, touch_.y = start_.y + dy / 2;
        touch_.pressure = std::max(touch_.pressure, current->point->pressure);
        const bool is_dab = std::hypot(part(dx), part(dy)) < LongestDab(current);
        has_marked_ = !changed.Null() && (FillsGaps() || !is_dab);
    }
    Update(changed, false);
}

// The way of a bristle in a touch, in pixels: row by row, without gaps unless water fills them.
std::vector<CVector2D> CBristleBrush::WayOfTouch() const {
    const float distance = HairDistance(), side = 1 + 1.5f * distance;
    if (IsLiquidInkBristleBrush() || IsBristleSpray()) {
        const CVector2D there{distance * hair_thickness_, 0};
        return {there, {}, there, {}, there};
    }
    const int rows = brush().is_wet_brush() ? 2 : Truncate(std::ceil(side));
    std::vector<CVector2D> way;
    for (int row = 0; row <= rows; ++row) {
        const float v = side * (static_cast<float>(row) / static_cast<float>(rows) - 0.5f), h = side / 2;
        way.push_back(CVector2D{row % 2 ? h : -h, v} * hair_thickness_);
        way.push_back(CVector2D{row % 2 ? -h : h, v} * hair_thickness_);
    }
    return way;
}

// The print of the bristles where the brush came down; on so short a way as a dab's they leave crumbs. Each fills its
// place, and so meets its neighbours; those that stand apart only go to and fro.
void CBristleBrush::PaintTouch() {
    if (has_marked_ || bristles_.empty() || !line_) return;
    BrushTrackingState from{.point = &touch_};
    if (brush().is_deformable_brush())
        PressDeformableMedia(bristles_, touch_);
    else
        ComputeBristles(nullptr, &from, false);
    CRect changed;
    changed.Nullify();
    line_.emplace(target_picture_, target_canvas_, &below_, hair_thickness_);
    std::vector<CPoint2D> stands;
    for (TBristlePoint& bristle : bristles_) {
        stands.push_back(bristle.previous = bristle.ink.at = bristle.current);
        bristle.ink.size = 0; // the first drop falls at once
    }
    touching_ = true;
    behind_.reset();
    BrushSavePnt before = touch_;
    for (const CVector2D& place : WayOfTouch()) {
        BrushSavePnt after = touch_;
        after.x += to_fixed(place.x);
        after.y += to_fixed(place.y);
        BrushTrackingState last{.point = &before}, next{.point = &after, .dir_h = kFixedOne};
        for (size_t i = 0; i < stands.size(); ++i)
            bristles_[i].current = stands[i] + place;
        PaintNextPoint(&last, &next, false, changed);
        before = after;
    }
    touching_ = false;
    Update(changed, false);
}

void CBristleBrush::ComeUp() {
    if (!has_marked_ || brush().is_deformable_brush() || !running.last_state.point) return;
    BrushTrackingState pen = running.last_state;
    ComputeBristles(&pen, &pen, option_);
    CVector2D left; // of all, as single hairs stray
    for (TBristlePoint& bristle : bristles_) {
        left = left + (bristle.current - bristle.previous);
        bristle.current = bristle.previous;
    }
    if (left.Magnitude() < static_cast<float>(bristles_.size())) return; // a pixel for each
    lifted_ = true;
    PaintVector(&pen, &pen, false, false, option_);
    lifted_ = false;
}

void CBristleBrush::RunOut() {
    if (!has_marked_ || !line_ || !line_->streaked || !running.draws_color) return;
    CRect changed;
    changed.Nullify();
    line_->hairs = CAntiAliasedLine::Hairs::Lifting;
    for (const TBristlePoint& bristle : bristles_) {
        if (!bristle.line || !(bristle.opacity > 0)) continue;
        CVector2D way = bristle.line->to - bristle.line->from;
        way.Unitize();
        const LineEnd end{bristle.line->to, bristle.opacity, bristle.stroke_color.Get()};
        line_->Paint(end, {end.at + way * hair_thickness_, end.opacity, end.color}, &*bristle.line, changed);
    }
    Update(changed, false);
}

void CBristleBrush::EndStroke(CRect& changed) {
    ComeUp();
    RunOut();
    PaintTouch();
    if (brush().is_deformable_brush() && !bristles_.empty()) UpdateDeformableMedia(bristles_, nullptr, false);
    changed.Nullify();
    line_.reset();
    below_.Forget();
}

uint32_t CBristleBrush::GetColor() {
    double sums[3] = {}, weight = 0;
    for (const TBristlePoint& bristle : bristles_) {
        weight += bristle.weight;
        for (int i = 0; i < 3; ++i)
            sums[i] += bristle.weight * bristle.stroke_color.channels[i];
    }
    if (weight == 0) return 0;
    uint32_t color = 0;
    for (int i = 0; i < 3; ++i)
        color |= static_cast<uint32_t>(std::lround(sums[i] / weight)) << (8 * i);
    return color;
}

void CBristleBrush::SetColor(CPixel) {
    for (TBristlePoint& bristle : bristles_)
        bristle.stroke_color = bristle.bristle_color = GetRandomColor(*glbUmbrane.fore_rgb_color).Get();
}

void CBristleBrush::ComputeBristles(BrushTrackingState*, BrushTrackingState* current, bool) {
    CStrokeData pen;
    ConvertTrackingState(current, &pen);
    float angle = std::numbers::pi_v<float>;
    if (brush().angle_animator != Animator::None) angle *= 1 + 2 * part(angle_fraction(current, kProjectedAngle));
    const float c = std::cos(angle), s = -std::sin(angle), size = size_share(current);
    const float across = IsFlat() ? brush().min_radius_fraction : size; // a flat brush keeps its thickness
    for (TBristlePoint& bristle : bristles_) {
        const float h = across * bristle.offset.x, v = size * bristle.offset.y;
        bristle.current = {pen.x + c * h + s * v, pen.y + s * h - c * v};
    }
}

void CBristleBrush::ChargeFromMixer(TBristlePoint& bristle) {
    if (!glbFunc.ChargeWellFromMixer()) return;
    const uint32_t mixed = glbFunc.MixerWellColor(bristle.unit_offset.x, bristle.unit_offset.y);
    bristle.bristle_color = mixed & 0xFFFFFF;
    bristle.weight *= static_cast<float>(mixed >> 24) / 255;
}

void CBristleBrush::PaintFirstPoint(BrushTrackingState*, BrushTrackingState* current) {
    const float first_drop = size_share(current) * brush_radius() * brush().advance;
    const PlaneCorner corner;
    heading_ = {};
    behind_.emplace(*current);
    for (TBristlePoint& bristle : bristles_) {
        bristle.previous = bristle.current;
        if (IsLiquidInkBristleBrush()) {
            bristle.ink = {bristle.current, part(current->point->pressure), first_drop * bristle.size_factor};
            continue;
        }
        ChargeFromMixer(bristle);
        BrushSavePnt place = corner.PointAt(bristle.current, *current->point);
        uint32_t well = WellStrokeInitialize(&place, bristle.bristle_color, brush().clone_sample, false);
        if (brush().clone_sample) bristle.bristle_color = well = GetRandomColor(well).Get();
        bristle.stroke_color = bristle.well_color = well;
        bristle.well_opacity = brush().resat == 0 && !brush().clone_sample ? opacity_of_paint(well) : 1;
        bristle.line.reset();
    }
}

void CBristleBrush::DragBristles(BrushTrackingState* current) {
    // In a touch each stays in its place: astray they leave holes and a frayed rim.
    if (touching_ && !FillsGaps()) return;
    const bool follow_at_once = lifted_ || glbFunc.get_draw_style_brush_value();
    const float damping = follow_at_once ? 0 : std::clamp(brush().damping, 0.0f, 0.99f);
    constexpr float kOfStep = 0.12f;
    const float most_jitter = brush().jitter > 0 ? size_share(current) * brush_radius() * brush().jitter : 0;
    const Expression jitter_share(jitter_fraction, brush().jitter_animator, current);
    for (TBristlePoint& bristle : bristles_) {
        bristle.current += (bristle.previous - bristle.current) * damping;
        if (most_jitter > 0) {
            float jitter = most_jitter * jitter_share();
            // On the steps of a wide brush, which are short beside it, its hairs would go zigzag.
            if (HairsAreBundles())
                jitter = std::min(jitter, kOfStep * (bristle.current - bristle.previous).Magnitude());
            bristle.current.x += (globals_->random->URandom() - 0.5f) * jitter;
            bristle.current.y += (globals_->random->URandom() - 0.5f) * jitter;
        }
    }
}

static CVector2D step_between(const BrushSavePnt& from, const BrushSavePnt& to) {
    const auto way = [&](Fixed BrushSavePnt::*axis) {
        return static_cast<float>((static_cast<double>(to.*axis) - from.*axis) / 65536);
    };
    return {way(&BrushSavePnt::x), way(&BrushSavePnt::y)};
}

CVector2D CBristleBrush::FindHeading(const BrushTrackingState* previous, const BrushTrackingState* current) {
    const CVector2D moved = step_between(*previous->point, *current->point);
    if (CVector2D unit = moved; unit.Unitize() > 0) heading_ = unit;
    return moved;
}

const std::vector<TBristlePoint*>& CBristleBrush::FrontToRear() {
    order_.clear();
    for (TBristlePoint& bristle : bristles_)
        order_.push_back(&bristle);
    std::ranges::stable_sort(order_, std::greater(), [this](const TBristlePoint* bristle) {
        return heading_.Dot(bristle->current - CPoint2D{});
    });
    return order_;
}

CBristleBrush::StepOpacity::StepOpacity(BrushTrackingState* previous, BrushTrackingState* current)
    : from(opacity_fraction, brush().opacity_animator, previous),
      to(opacity_fraction, brush().opacity_animator, current) {}

CBristleBrush::Opacities CBristleBrush::StepOpacity::Times(float weight) const {
    return {brush().opacity * from() * weight, brush().opacity * to() * weight};
}

// A thick hair touches as firmly as the thin ones do together that would stand there.
float CBristleBrush::Contact(const TBristlePoint& bristle) const {
    if (bristle.contact == 1 || hair_thickness_ == 1 || brush().is_wet_brush()) return bristle.contact;
    return 1 - std::pow(1 - bristle.contact, std::sqrt(hair_thickness_));
}

static float breadth_of_stroke(const std::vector<TBristlePoint>& bristles, CVector2D heading) {
    float least = 0, most = 0;
    for (const TBristlePoint& bristle : bristles) {
        const float aside = heading.Right90().Dot(bristle.current - bristles.front().current);
        least = std::min(least, aside), most = std::max(most, aside);
    }
    return most - least;
}

CBristleBrush::Wash CBristleBrush::WashOf(BrushTrackingState* current) const {
    constexpr float kUsualRadius = 16, kWettestRadius = 30, kThinnestRadius = 3, kMostCarried = 60;
    if (!brush().is_wet_brush()) return {};
    const float size = size_share(current), radius = size * brush_radius();
    // The water carries some dye away, though a flood hardly more than a wet brush.
    const float runs_out = 1 + 0.4f * std::min(brush().wetness, kMostCarried) / std::max(radius, kThinnestRadius);
    float thinned = 1;
    if (IsFlat() && !touching_ && heading_.Magnitude() > 0) {
        // Drawn along its edge, a flat brush leads many hairs over the same place. The water spreads some of their dye.
        const float spread = 5 * std::min(brush().wetness, kMostCarried), broadest = 2 * radius;
        thinned = std::min((breadth_of_stroke(bristles_, heading_) + spread) / (broadest + spread), 1.0f);
    }
    // Where there are more hairs than asked for, they share the dye. So do those of a very fine brush, which would
    // flood the page, and the few of a coarse one take that of many, or it would leave nothing.
    constexpr float kFine = 1.5f, kCoarse = 4, kCoarseSpray = 9;
    const float closer =
        HairDistanceInStroke() / std::clamp(bristle_distance(), kFine, IsBristleSpray() ? kCoarseSpray : kCoarse);
    const float passes = std::max(brush_radius(), 1.0f) / hair_thickness_;
    return {.dye = closer * closer * thinned * runs_out * size * kUsualRadius / passes,
            .water = std::min(radius / kWettestRadius, 1.0f) / runs_out * held_by_line(brush())};
}

void CBristleBrush::DropInk(BrushTrackingState* current, CRect& changed) {
    if (glbFunc.view_picture(target_picture_).kind != CruiserKind::LiquidInk) return;
    InkRenderer ink(target_picture_, target_canvas_);
    ink.hair_thickness = hair_thickness_;
    for (TBristlePoint& bristle : bristles_) {
        ink.RenderLiquidInkVector(bristle, *current, changed);
        bristle.previous = bristle.current;
    }
}

void CBristleBrush::TakeUpThicker(TBristlePoint& bristle, uint32_t below) {
    const float opacity = opacity_of_paint(below);
    if (opacity <= bristle.well_opacity) return;
    bristle.well_opacity = opacity;
    bristle.stroke_color = bristle.well_color = below;
}

// Thick hairs need no short steps, as long as its bends stay round.
bool CBristleBrush::StandsStill(float way_of_pen) const {
    constexpr float kSteps = 9, kJump = 0.0625f; // of the radius
    return !touching_ && !lifted_ && way_of_pen < std::min(kSteps * (hair_thickness_ - 1), kJump * brush_radius());
}

void CBristleBrush::PaintNextPoint(BrushTrackingState* previous, BrushTrackingState* current, bool, CRect& changed) {
    if (IsLiquidInkBristleBrush()) {
        DragBristles(current);
        return DropInk(current, changed);
    }
    if (!behind_) behind_.emplace(*previous);
    FindHeading(previous, current);
    const float way_of_pen = step_between(behind_->point, *current->point).Magnitude();
    if (StandsStill(way_of_pen)) return;
    DragBristles(current);
    const StepOpacity opacity(&behind_->state, current);
    const Expression refill(resaturation_fraction, brush().resat_animator, current);
    const Expression bleed(bleed_fraction, brush().bleed_animator, current);
    const Wash wash = WashOf(current);
    line_->water_share = wash.water;
    if (running.draws_depth) set_depth(current);
    const bool clones = brush().clone_sample && *glbUmbrane.clone_source;
    constexpr float kUsualStep = 8;                                 // pixels
    const bool takes_up = brush().bleed != 0 && brush().resat != 1; // a full refill leaves nothing of what was found
    const PlaneCorner corner;
    // On the long steps of a quick hand the hairs take as much fresh paint as on several short ones.
    const float steps = std::max(1.0f, way_of_pen / kUsualStep);
    const auto refilled = [&] {
        const float share = refill() * brush().resat;
        return steps > 1 ? 1 - std::pow(1 - share, steps) : share;
    };
    for (TBristlePoint* next : FrontToRear()) {
        TBristlePoint& bristle = *next;
        uint32_t below = 0;
        if (takes_up) {
            const std::optional<uint32_t> sample = line_->Sample(bristle.previous, bristle.current);
            below = sample ? *sample : ColorUnder(corner.PointAt(bristle.current, *current->point));
            if (!gives_off_paint(bristle.previous) || !gives_off_paint(bristle.current)) below |= kNoPaint;
            TakeUpThicker(bristle, below);
        }
        const CarriedPaint paint = clones ? GetRandomColor(PaintFor(bristle.current, 0)).Get() : bristle.bristle_color;
        const CarriedPaint before = bristle.stroke_color;
        bristle.stroke_color = brush().resat == 1 ? paint : bristle.well_color.Toward(paint, refilled());
        if (bristle.well_opacity > 0)
            DrawLine(bristle, opacity.Times(bristle.weight * Contact(bristle) * wash.dye), before, current, changed);
        const float way =
            brush().resat == 0 ? bristle.ShareOfStep(kUsualStep) : 1; // a refill keeps pace with the steps
        bristle.well_color =
            takes_up ? bristle.stroke_color.Toward(below, way * bleed() * brush().bleed * opacity_of_paint(below))
                     : bristle.stroke_color;
        bristle.previous = bristle.current;
    }
    behind_.emplace(*current);
}

namespace {

// A hair's way to where it stands now, out of its last direction and into the present one: thick hairs take long steps,
// whose joints would be corners.
class Bend {
public:
    Bend(const TBristlePoint& bristle, bool thick) : from_(bristle.previous), now_(bristle.current - from_) {
        constexpr float kCorner = 0.15f;
        constexpr int kMostParts = 4;
        if (!thick || !bristle.line) return;
        const float length = now_.Magnitude();
        before_ = bristle.line->to - bristle.line->from;
        if (!(length > 1) || !(before_.Unitize() > 0) || before_.Dot(now_) < 0) return; // it turns round
        parts = std::min(1 + Truncate(std::abs(before_.Cross(now_)) / (length * kCorner)), kMostParts);
        before_ = before_ * length;
    }
    CPoint2D At(float t) const {
        const float left = 1 - t;
        return from_ + now_ * (t * t * (3 - 2 * t) - t * t * left) + before_ * (t * left * left);
    }

    int parts = 1;

private:
    CPoint2D from_;
    CVector2D now_, before_;
};

} // namespace

void CBristleBrush::DrawLine(TBristlePoint& bristle, Opacities opacity, const CarriedPaint& old_color,
                             BrushTrackingState* current, CRect& changed) {
    const Bend bend(bristle, HairsAreBundles());
    line_->hairs = bristle.line ? CAntiAliasedLine::Hairs::AllDown : CAntiAliasedLine::Hairs::ComingDown;
    bristle.opacity = opacity.to;
    const auto paint = [&](uint32_t from, uint32_t to, auto between) {
        std::optional<CLineState> last = bristle.line;
        LineEnd begin{bristle.previous, opacity.from, from};
        for (int i = 1; i <= bend.parts; ++i) {
            const float t = static_cast<float>(i) / static_cast<float>(bend.parts);
            const LineEnd end = i == bend.parts
                                    ? LineEnd{bristle.current, opacity.to, to}
                                    : LineEnd{bend.At(t), std::lerp(opacity.from, opacity.to, t), between(from, to, t)};
            line_->Paint(begin, end, last ? &*last : nullptr, changed);
            last = {begin.at, end.at};
            begin = end;
        }
    };
    if (running.draws_color && (opacity.from > 0 || opacity.to > 0))
        paint(old_color.Get(), bristle.stroke_color.Get(), mix_colors_float);
    if (running.draws_depth) {
        if (brush().depth_animator == Animator::Random) set_depth(current);
        override_depth = true;
        const uint32_t depth = line_->Sample(bristle.previous, bristle.current).value_or(kLevelDepth);
        paint(bristle.line ? bristle.depth : depth, depth, [](uint32_t from, uint32_t to, float t) {
            return static_cast<uint32_t>(std::lerp(static_cast<float>(from), static_cast<float>(to), t));
        });
        override_depth = false;
        bristle.depth = depth;
    }
    if (running.draws_color || running.draws_depth) bristle.line = {bristle.previous, bristle.current};
}
