// The way of the oil brush: where its dabs lie, how it turns and ends, and what it takes up from the picture.
#include "RIPLib/Source/BrushEngine/BrushDefinitionRecord.h"
#include "RIPLib/Source/BrushEngine/CurrentBrush.h"
#include "RIPLib/Source/BrushEngine/StrokeState.h"
#include "RIPLib/Source/StrokeBrushes/BristleBrush.h"
#include "RIPLib/Source/StrokeBrushes/OilTool.h"

namespace {

// A leaning brush lays more of its length on the canvas.
float GetTiltFactor(float tilt) { return tilt <= 0.3142f ? 1 : std::min(2.0f, 1.6852f * tilt + 0.4706f); }

// An edge grows only by a tenth of the difference. It is shortened at both ends alike, so that it keeps its middle on
// the way.
BrushEdge Squished(const BrushEdge& old_edge, const BrushEdge& edge) {
    const float of_new = old_edge.Length() / edge.Length(), share = of_new + (1 - of_new) * 0.1f;
    if (!(share <= 0.99f)) return edge;
    const gCRPoint cut = (edge.b - edge.a) * ((1 - share) / 2);
    return {edge.a + cut, edge.b - cut};
}

} // namespace

CColorMixTabletPoint CDigitalOilTool::PenAt(BrushTrackingState* state) {
    CStrokeData pen;
    ConvertTrackingState(state, &pen);
    return {{pen.x, pen.y}, pen.pressure, pen.tilt, pen.bearing};
}

void CDigitalOilTool::PaintFirstPoint(BrushTrackingState*, BrushTrackingState* current) {
    start_ = pen_ = PenAt(current);
}

void CDigitalOilTool::PaintNextPoint(BrushTrackingState*, BrushTrackingState* current, bool, CRect& changed) {
    pen_ = PenAt(current);
    if (!first_point_pending_)
        DoNextDabs(pen_.at, changed);
    else if (glbFunc.get_draw_style_brush_value())
        DoLinetoDab(changed);
    else
        BeginWay(changed);
}

// Where the first dab ends: a quick pen's first sample lies far away, and the way there is painted too.
gCRPoint CDigitalOilTool::FirstStep() const {
    const gCRPoint way = pen_.at - start_.at;
    return start_.at + way * ((kLeastStep + 0.001f) / std::trunc(way.Length()));
}

void CDigitalOilTool::BeginWay(CRect& changed) {
    const bool far = (pen_.at - start_.at).Length() > 2 * kLeastStep;
    first_point_pending_ = !DoFirstDab(start_, far ? FirstStep() : pen_.at, changed);
    if (far && !first_point_pending_) DoNextDabs(pen_.at, changed);
}

void CDigitalOilTool::EndStroke(CRect& changed) {
    changed.Nullify();
    if (!target_picture_) return;
    if (dab_count_ == 0 && !DoFirstDab(start_, pen_.at, changed))
        DoDabDown(pen_, changed);
    else
        FinishWay(changed);
    if (brush().oil_dirty_mode) KeepDirtyPaint();
    ShiftNoise(2500000);
    laid_ = {};
    CBitmapBrush::EndStroke(changed);
}

// The smoothed way lags behind the pen.
void CDigitalOilTool::FinishWay(CRect& changed) {
    constexpr int kSamplesBehind = 3;
    if (!glbFunc.get_draw_style_brush_value())
        for (int i = 0; i < kSamplesBehind; ++i)
            DoNextDabs(pen_.at, changed);
    const gCRPoint left = pen_.at - path_.position;
    if (left.x * path_.direction.x + left.y * path_.direction.y > 1) { // less than the space between two dabs
        dab_ = Dab::Ordinary;
        Sweep(EdgeAt(pen_.at), 1, changed);
    }
    DoLastDab(changed);
}

gCRPoint CDigitalOilTool::DabDirection() const {
    return brush().angle_animator == Animator::None ? path_.direction : gCRPoint{std::cos(angle_), -std::sin(angle_)};
}

bool CDigitalOilTool::AimAt(gCRPoint pen, gCRPoint from) {
    if (from == pen) from = pen + gCRPoint{kLeastStep, kLeastStep};
    const float distance = std::trunc((pen - from).Length());
    if (distance < kLeastStep) return false;
    for (int back = kLeastStep; back >= 0; --back)
        path_.Aim(pen - (pen - from) / distance * static_cast<float>(back));
    return true;
}

void CDigitalOilTool::Sweep(const BrushEdge& to, int filter_passes, CRect& changed) {
    SampleCanvasPaint(to);
    for (int i = 0; i < filter_passes; ++i)
        FilterWells();
    DoQuad(to, changed);
}

// The way the pen went before its direction was known is painted too: small strokes are hardly longer.
bool CDigitalOilTool::DoFirstDab(const CColorMixTabletPoint& start, gCRPoint pen, CRect& changed) {
    if (pen == start.at || !AimAt(pen, start.at)) return false;
    LoadBrush(start);
    trailing_ = EdgeAt(start.at) - path_.direction * (diameter_ * GetTiltFactor(start.tilt));
    ++dab_count_;
    dab_ = Dab::First;
    Sweep(EdgeAt(start.at), Truncate(std::ceil(diameter_ / 5)), changed);
    dab_ = Dab::Ordinary;
    Sweep(EdgeAt(pen), 1, changed);
    ShiftNoise(RoundReal(path_.LastStep() * 50 + 50));
    return true;
}

// Dabs lie closer in bends.
void CDigitalOilTool::DoNextDabs(gCRPoint pen, CRect& changed) {
    const int steps = path_.Extend(pen);
    const float spacing = static_cast<float>(Spacing()) * PartOfStep();
    for (int i = 0; i < steps; ++i) {
        const gCRPoint at = path_.Along(static_cast<float>(i) / static_cast<float>(steps));
        const float straight = path_.Straightness();
        if (!((at - path_.position).Length() > (straight < 1.999f ? 0 : straight < 1.9999f ? 1.42f : spacing)))
            continue;
        path_.StepTo(at);
        ++dab_count_;
        DoDab(at, changed);
    }
}

void CDigitalOilTool::DoDab(gCRPoint at, CRect& changed) {
    dab_ = Dab::Ordinary;
    SampleCanvasPaint(EdgeAt(at));
    FilterWells();
    SweepRound(at, changed);
    ShiftNoise(RoundReal(path_.LastStep() * 50 + 50));
}

// In a bend the edge turns in small steps, or its outer end would cut the corner. Before it goes back it turns on the
// spot, or a corner of the way there would stand out.
void CDigitalOilTool::SweepRound(gCRPoint at, CRect& changed) {
    constexpr float kMostCut = 0.05f; // pixels
    const gCRPoint before = path_.previous_direction, after = path_.direction, from = path_.previous_position;
    const float ahead = before.x * after.x + before.y * after.y,
                turn = std::atan2(before.x * after.y - before.y * after.x, ahead);
    const float at_once = 2 * std::acos(std::max(0.0f, 1 - 2 * kMostCut / diameter_));
    const int steps = 1 + Truncate(std::abs(turn) / at_once);
    for (int i = 1; i < steps; ++i) {
        const float share = static_cast<float>(i) / static_cast<float>(steps), angle = turn * share;
        path_.direction = before * std::cos(angle) + gCRPoint{-before.y, before.x} * std::sin(angle);
        DoQuad(EdgeAt(ahead < 0 ? from : from + (at - from) * share), changed);
        previous_ = wells_;
    }
    path_.direction = after;
    DoQuad(EdgeAt(at), changed);
}

// What a straight line has painted stays: the next sample goes on from its end.
void CDigitalOilTool::DoLinetoDab(CRect& changed) {
    const float length = std::trunc((pen_.at - start_.at).Length());
    if (length < kLeastStep) return;
    if (dab_count_ == 0 && !DoFirstDab(start_, FirstStep(), changed)) return;
    const gCRPoint from = path_.position;
    const int dabs = Truncate(length) / 4;
    for (int i = 1; i <= dabs; ++i) {
        path_.StepTo(from + (pen_.at - from) * (static_cast<float>(i) / static_cast<float>(dabs)));
        DoDab(path_.position, changed);
    }
    start_ = pen_;
}

void CDigitalOilTool::DoDabDown(const CColorMixTabletPoint& pen, CRect& changed) {
    LoadBrush(pen);
    if (!AimAt(pen.at, path_.position == gCRPoint{} ? pen.at : path_.position) && path_.direction == gCRPoint{})
        AimAt(pen.at, pen.at);
    const BrushEdge edge = EdgeAt(pen.at);
    const gCRPoint length = DabDirection() * diameter_;
    const auto lay = [&](Dab dab, const BrushEdge& from, const BrushEdge& to) {
        dab_ = dab;
        trailing_ = from;
        DoQuad(to, changed);
    };
    if (round_) // the two ends of a stroke
        lay(Dab::First, edge - length, edge), lay(Dab::Last, edge, edge + length);
    else
        lay(Dab::Standing, edge - length / 4, edge + length / 4);
    ShiftNoise(RoundReal(path_.LastStep() * 100 + 100));
}

void CDigitalOilTool::DoLastDab(CRect& changed) {
    dab_ = Dab::Last;
    Sweep(EdgeAt(pen_.at) + path_.direction * (diameter_ * GetTiltFactor(pen_.tilt)),
          Truncate(std::ceil(diameter_ / 5)), changed);
    ShiftNoise(RoundReal(path_.LastStep() * 100 + 100));
}

// In a tight bend the inner end of the brush goes back over its own paint: only the outer one fans out.
BrushEdge CDigitalOilTool::Fan(BrushEdge to, gCRPoint crossing) const {
    constexpr float kOpen = 0.0001f; // an edge needs two ends
    const gCRPoint back = trailing_.b - to.b, inward = crossing - to.b;
    if (back.x * inward.y - back.y * inward.x >= 0)
        to.a = trailing_.a + (to.b - trailing_.b) * kOpen;
    else
        to.b = trailing_.b + (to.a - trailing_.a) * kOpen;
    return to;
}

void CDigitalOilTool::DoQuad(BrushEdge to, CRect& changed) {
    way_ += (Midpoint(to.a, to.b) - Midpoint(trailing_.a, trailing_.b)).Length();
    to = Squished(trailing_, to);
    const std::optional<gCRPoint> crossing = DabSelfIntersect(trailing_, to);
    DrawQuad(trailing_, crossing ? Fan(to, *crossing) : to);
    const auto [left, right] = std::minmax({trailing_.a.x, trailing_.b.x, to.a.x, to.b.x});
    const auto [top, bottom] = std::minmax({trailing_.a.y, trailing_.b.y, to.a.y, to.b.y});
    const float shadow = running.draws_depth ? 5 : 0;
    const CRect area(RoundReal(top - 1), RoundReal(left - 1 - shadow), RoundReal(bottom + 1 + shadow),
                     RoundReal(right + 1));
    const CRect bounds = PlaneCorner().Bounds();

    trailing_ = to;
    for (const gCRPoint shift : repeats_) {
        CRect shown = area;
        shown.Translate({RoundReal(shift.x), RoundReal(shift.y)});
        if (!shown.Outside(bounds)) changed.Add(shown);
    }
}

std::optional<CVector> CDigitalOilTool::ComeRound(const CRect& bounds, gCRPoint at) const {
    for (const gCRPoint shift : repeats_) {
        const gCRPoint there = at + shift;
        const int h = RoundReal(there.x), v = RoundReal(there.y);
        if (CRect(v, h, v + 1, h + 1).Inside(bounds)) return CVector(h, v);
    }
    return {};
}

void CDigitalOilTool::SampleCanvasPaint(const BrushEdge& edge) {
    constexpr int kLevel = 32768, kHighest = 1024;
    constexpr float kThinnest = 2.55f; // flat paint mixes as the thinnest that isn't
    previous_ = wells_;
    const float length = edge.Length();
    if (!(length >= kNothing)) return;
    const PictureView view = glbFunc.view_picture(target_picture_);
    const PlaneCorner corner;
    const CRect bounds = corner.Bounds();
    const float noise_scale = 2 * (500 * length + 20000) + 150;
    const gCRPoint fading = (edge.b - edge.a) * (static_cast<float>(kFadingBristles) / static_cast<float>(count_));
    const auto in_pixels = [](gCRPoint way) { return CVector(RoundReal(way.x), RoundReal(way.y)); };
    const CVector rim = in_pixels(fading), front = in_pixels(path_.direction * std::max(3.0f, fading.Length()));
    const bool only_thick_is_wet = running.draws_depth && load_ > 0 && !Clones() && !pBSR->pick_up_underlying;
    const float thinness = depth_inverse_ > 0 ? depth_inverse_ : 1 / kThinnest;
    const auto color_at = [&](int h, int v) {
        if (Clones()) return CloneColor(h, v);
        const uint32_t paint = PaintAt(view, bounds, h, v, rim, only_thick_is_wet);
        // An empty bristle keeps the first colour it meets: a soft edge across its way must not seem pale paint either.
        return load_ > 0 ? paint : std::min(paint, PaintAt(view, bounds, h, v, front, only_thick_is_wet));
    };
    for (int step = 1, done = 0; done < count_; ++step) {
        const float t = static_cast<float>(step) / length;
        const std::optional<CVector> at = ComeRound(bounds, edge.a + (edge.b - edge.a) * t);
        const int first = std::exchange(done, std::min(count_, RoundReal(t * static_cast<float>(count_))));
        if (first == done || !at) continue;

        const uint32_t color = color_at(at->x, at->y);
        int alpha = static_cast<int>(color >> 24), depth = 0;
        auto found = static_cast<int32_t>(int64_t{alpha} * wetness_amount_ >> 11);
        if (running.draws_depth && gives_off_paint(at->x, at->y)) {
            depth = std::clamp(static_cast<int>(view.depth->GetPixel(at->y - corner.v, at->x - corner.h)) - kLevel, 0,
                               kHighest);
            if (only_thick_is_wet) {
                found = Truncate(std::trunc(static_cast<float>(depth) * thinness * 1000000) * wetness_);
                alpha = std::min(depth, 255);
            }
        }
        for (int k = first; k < done; ++k) {
            const int bristle = reversed_ ? count_ - 1 - k : k;
            PickUp(bristle, color, alpha, found, depth, noise_scale);
        }
    }
}

// Dabs that lie closer in a bend use up less, or it would empty a wide brush, whose dabs lie many times closer there. A
// small one loses the same with each.
float CDigitalOilTool::UsedPaint() const {
    if (load_ == 0) return 1;
    const float wide = std::max(diameter_ / 16 / kLeastStep, 1.0f); // grows evenly with the size
    return std::clamp(path_.LastStep() / static_cast<float>(Spacing()), std::pow(wide, -4.0f), 1.0f);
}

// Paint moves to where there is less of it, and colours mix as it does.
void CDigitalOilTool::PickUp(int bristle, uint32_t color, int alpha, int32_t found, int depth, float noise_scale) {
    const int32_t load = wells_.load[bristle];
    const auto full = static_cast<float>(int64_t{wetness_amount_} * 255 >> 11);
    const float ratio = full > 0 ? static_cast<float>(found) / full : 1;
    const float chance = 1 + Noise(noise_offset_, RoundReal(static_cast<float>(bristle) * noise_scale));
    const float length = length_profile_[bristle];
    const float thirst = load_ == 0 ? 64 : load > 0 ? static_cast<float>(load_) / static_cast<float>(load) : 1;
    const float eagerness = (1 - edge_profile_[bristle]) * ratio * thirst * chance * blend_;
    int taken = 2 * RoundReal(std::clamp(eagerness, 0.0f, found <= load ? 16.0f : 32.0f) * PartOfStep());
    int32_t left;
    if (found <= load) {
        if (found == 0) taken = 0;
        int32_t drop = RoundReal(chance * viscosity_amount_ * (2 - length) * UsedPaint());
        if (drop > found >> 4) drop -= found >> 4;
        left = std::max(0, load - drop);
    } else {
        left = std::min(wetness_amount_, load + RoundReal(length * chance * 0.25f * static_cast<float>(found - load)));
    }
    if (!Clones()) wells_.load[bristle] = left;
    uint32_t& paint = wells_.paint[bristle];
    int32_t& height = wells_.depth[bristle]; // what only blends draws relief along, too
    height = load_ > 0 || paint == 0 ? depth : Mixed(height, depth, taken, Due());
    if (paint >> 24 == 255 && taken > 0)
        paint = MixedIn(color, paint, taken);
    else
        paint = gPixelAlphaBlend(WithAlpha(color, paint == 0 ? alpha : taken), paint);
}

// A bristle takes up little at a time, which rounding would lose: what is below a whole step counts as often as it is
// due.
int CDigitalOilTool::Due() {
    constexpr uint32_t kGoldenRatio = 2654435769u;
    return static_cast<int>(mixed_++ * kGoldenRatio >> 24);
}
int CDigitalOilTool::Mixed(int own, int added, int share, int due) {
    return own + (((added - own) * share + due) >> 8);
}

uint32_t CDigitalOilTool::MixedIn(uint32_t color, uint32_t paint, int share) {
    const int due = Due();
    const auto channel = [&](int shift) {
        const int own = static_cast<int>(paint >> shift & 255), added = static_cast<int>(color >> shift & 255);
        return static_cast<uint32_t>(Mixed(own, added, share, due)) << shift;
    };
    return (paint & 0xFF000000) | channel(16) | channel(8) | channel(0);
}
