/*
 * Readies the oil brush for a stroke and keeps its wells filled. Setup turns the brush's settings
 * into a bristle count, integer amounts and profiles across the row; each point of the pen then
 * refreshes width, angle, wetness and the expressions. Paint comes from earlier dirty paint, a
 * clone source, the mixer or the current colour, and used paint can be kept for the next stroke.
 * The bristle count has to be settled first, as profiles and wells are indexed by it.
 */
#include "RIPLib/Source/StrokeBrushes/OilTool.h"

#include "RIPLib/Source/BrushEngine/Animators.h"
#include "RIPLib/Source/BrushEngine/BrushDefinitionRecord.h"
#include "RIPLib/Source/BrushEngine/CurrentBrush.h"
#include "RIPLib/Source/BrushEngine/StrokeState.h"
#include "RIPLib/Source/StrokeBrushes/BristleBrush.h"
#include "RIPLib/Source/StrokeBrushes/PagePlaces.h"

#include <numbers>

namespace {

constexpr uint32_t kOpaque = 0xFF000000;
constexpr float kFullLoad = 1000000, kLeastLoad = 10000;

float part(Fixed fraction) { return static_cast<float>(fraction) / 65536; }
float square(float x) { return x * x; }

// The slider's upper half is where paint really smears.
float blend_strength(float b) {
    // Each piece starts where the last one ends: 0.25 gives 0.5, 0.5 gives 2.25, 0.75 gives 7.5
    // and 1 gives 20. There is a jump only at zero, as the least setting above it already gives
    // 0.25.
    if (b <= 0) return 0;
    return b <= 0.25f ? b + 0.25f : b <= 0.5f ? 7 * b - 1.25f : b <= 0.75f ? 21 * b - 8.25f : 50 * b - 30;
}

// How long a bristle is, of the longest.
float bristle_length(int32_t profile, int bristle, int bristles) {
    // The row has at least 100 bristles, so the divisors below cannot be zero. Mirrored shapes go
    // by the distance from the nearer end, the lopsided ones by the bristle's own place.
    const auto count = static_cast<float>(bristles), place = static_cast<float>(bristle);
    const int inward = std::min(bristle, bristles - 1 - bristle);
    const auto i = static_cast<float>(inward);
    const float t = i / static_cast<float>(bristles / 2), smooth = 3 * t * t - 2 * t * t * t;
    const auto share = [count](float of) { return static_cast<float>(RoundReal(of * count)); };
    const auto rising = [](float by) { return 0.35f + 0.65f * by; };
    const auto tooth = [](int at) { return square(static_cast<float>((at + 4) % 9 - 4) / 6); };
    switch (profile) {
    case DabProfile::Cusp:
        return rising(t * t);
    case DabProfile::Cubic:
        return rising(smooth);
    case DabProfile::Linear:
        return rising(t);
    case DabProfile::Rounded:
        return rising(1 - square(1 - t));
    case DabProfile::WaterColor: {
        const float slope = share(0.12f), ridge = share(0.06f);
        return 0.7f + 0.3f * square(std::clamp(std::min(i, 2 * slope + ridge - i) / slope, 0.0f, 1.0f));
    }
    case DabProfile::Trapezoid:
        return rising(std::min(i / share(0.18f), 1.0f));
    case DabProfile::PointedRake:
        return std::clamp(0.25f * tooth(inward) + smooth * 0.5f + 0.4f, 0.35f, 1.0f);
    case DabProfile::FlatRake:
        return std::min(1.0f, 0.3f * tooth(bristle) + 0.87f);
    case DabProfile::Flat:
        return 1;
    case DabProfile::Chisel: {
        // With 100 bristles the peak is 65: bristle 64 gives 64/64 and bristle 65 gives 35/35, so
        // the two slopes meet at full length.
        const float peak = std::trunc(0.65f * count);
        return rising(place < peak ? place / (peak - 1) : (count - place) / (count - peak));
    }
    case DabProfile::Wedge:
        return rising(place / count);
    default:
        return rising(1 - square(1 - std::min(i / share(0.18f), 1.0f)));
    }
}

} // namespace

std::unique_ptr<CBrush> MakeDigitalOilTool(CBrushType type, CBrushGlobals* globals) {
    return std::make_unique<CDigitalOilTool>(type, globals);
}

void CDigitalOilTool::Reset(int32_t seed) {
    noise_offset_ = seed & 0xFFFFFFF;
    reversed_ = false;
    path_ = {};
}

std::function<void()> CDigitalOilTool::AsItIs() {
    // The row of dirty paint is copied with the rest. The function holds the tool by pointer and
    // may only be called while the tool lives.
    return [this, noise = noise_offset_, reversed = reversed_, path = path_, dirt = dirty_paint_,
            is_dirty = dirty_paint_valid_] {
        noise_offset_ = noise;
        reversed_ = reversed;
        path_ = path;
        dirty_paint_ = dirt;
        dirty_paint_valid_ = is_dirty;
    };
}

void CDigitalOilTool::DoSetUp() {
    SetupOilParams();
    dirty_paint_valid_ = false;
    const float radius = std::clamp(brush_radius(), 1.0f, 750.0f);
    // Radius 50 gives 110 bristles and the upper bound of 750 gives 1650, just what the arrays
    // hold. The count is even, so the profiles can be filled in mirrored pairs.
    count_ = radius < 50 ? kMixerWells : std::min(kMostBristles, 2 * RoundReal(1.1f * radius));
}

void CDigitalOilTool::SetUpStroke(picture* target, canvas* document, mask_entry* mask) {
    target_picture_ = target;
    target_canvas_ = document;
    target_mask_ = mask && glbFunc.view_mask(mask).has_own_plane() ? mask : nullptr;
    on_layer_ = !target_mask_ && !glbFunc.view_picture(target).is_document;
    dab_count_ = 0;
    mixed_ = 0;
    first_point_pending_ = true;
    path_.primed = false;
    diameter_ = 2 * brush_radius();
    angle_ = 0;
    SetupGrain();
    SetupImpasto();
    SetupOilParams();
    // Needs the diameter set above, which spaces the noise along the row. The shift that follows
    // makes later reads of the noise start elsewhere.
    SetupToolProfiles();
    ShiftNoise(RoundReal(50 * diameter_));
    FindRepeats();
    way_ = 0;
    laid_ = {};
}

void CDigitalOilTool::FindRepeats() {
    repeats_.assign(1, {});
    gCRPoint shift;
    for (int16_t repeat = 0; target_canvas_ && NextWrapAroundAlias(repeat, shift.x, shift.y, target_canvas_);)
        repeats_.push_back(shift);
}

void CDigitalOilTool::SetupOilParams() {
    const BrushDefinitionRecord& b = brush();
    wetness_ = b.oil_wetness;
    wetness_amount_ = Truncate(wetness_ * kFullLoad);
    // A load of 0.5 becomes 510000. The cap at 100 keeps the amount well inside 32 bits.
    load_ = b.oil_load > 0 ? Truncate(std::min(b.oil_load, 100.0f) * kFullLoad + kLeastLoad) : 0;
    trail_threshold_ = std::max(kLeastLoad, b.oil_trailoff * (load_ ? static_cast<float>(load_) / 2 : kFullLoad / 4));
    viscosity_amount_ = 10000 * b.oil_viscosity;
    blend_ = blend_strength(b.oil_blend) * ((0.5f - b.oil_viscosity) * 0.25f + 1) *
             (((b.oil_wetness - 0.5f) * 0.25f + 1) * 0.5f);
}

void CDigitalOilTool::SetupGrain() {
    grain_expression_ = 1;
    const float bare = 1 - brush().grain;
    // Grain 0.9 gives 0.32, 0.5 gives 1 and 0 gives 2; root and line meet at 0.5. Over paper with
    // relief, factors above 1 are squared, so 2 becomes 4.
    grain_factor_ = bare <= 0 ? 0 : bare < 0.25f ? std::sqrt(bare) : 2 * bare;
    const bool has_relief = glbUmbrane.gGrainMax && *glbUmbrane.gGrainMax > *glbUmbrane.gGrainMin;
    if (has_relief && grain_factor_ > 1) grain_factor_ *= grain_factor_;
}

void CDigitalOilTool::SetupImpasto() {
    depth_scale_ = 255 * brush().depth;
    depth_inverse_ = depth_scale_ > 0 ? 1 / depth_scale_ : 0;
}

void CDigitalOilTool::SetupToolProfiles() {
    round_ = brush().oil_profile < DabProfile::FlatRake;
    const int half = count_ / 2, rim = half - RoundReal(0.2f * static_cast<float>(count_));
    float edge = 0.7f;
    for (int i = 0; i < half; ++i) {
        // Each step inward goes 40% of the way to 0.05: 0.7, 0.44, 0.284 and so on. Past the rim,
        // which is 30 for 100 bristles, the value is exactly 0.05.
        edge_profile_[i] = edge_profile_[count_ - 1 - i] = edge;
        edge = i < rim ? edge + (0.05f - edge) * 0.4f : 0.05f;
        fall_off_profile_[i] = fall_off_profile_[count_ - 1 - i] =
            i < kFadingBristles ? Gauss(1 - static_cast<float>(i) / kFadingBristles) : 1;
    }
    for (int i = 0; i < count_; ++i) {
        const float length = bristle_length(brush().oil_profile, i, count_);
        // Noise can only shorten, as what would exceed 1 is cut off. Being scaled by length, it
        // moves short bristles less than long ones.
        noise_profile_[i] = std::min(1 + AddNoiseToProfile(i) * length, 1.0f);
        length_profile_[i] = std::clamp(length, 0.0f, 1.0f);
    }
}

float CDigitalOilTool::AddNoiseToProfile(int bristle) const {
    const double apart = (1250 - 1000 * brush().oil_clumpiness) * diameter_;
    const float noise = static_cast<float>(noise_.SNoise(static_cast<uint32_t>(NoiseAt(250000 + bristle * apart))));
    const float bristling = brush().oil_bristling;
    return (noise / 65535 - 0.5f) * (running.draws_depth ? 0.25f * bristling + 0.75f : bristling * 0.75f);
}

void CDigitalOilTool::ShiftNoise(int64_t by) { noise_offset_ = std::max(0, static_cast<int32_t>(noise_offset_ + by)); }
int32_t CDigitalOilTool::NoiseAt(double by) const {
    return static_cast<int32_t>(noise_offset_ + Truncate<int64_t>(by));
}

// A wet brush cannot jump in width.
float CDigitalOilTool::GetProtectedRadius(float previous, float wanted) const {
    // From 100 with 50 wanted, the next value is 97; the first point of a stroke takes the wanted
    // one at once.
    return previous <= 0 || first_point_pending_ ? wanted : std::clamp(wanted, previous * 0.97f, previous * 1.03f);
}

void CDigitalOilTool::ComputeBristles(BrushTrackingState*, BrushTrackingState* current, bool) {
    const BrushDefinitionRecord& b = brush();
    if (b.angle_animator != Animator::None)
        angle_ = static_cast<float>((2 * part(angle_fraction(current, kProjectedAngle)) + 0.5) * std::numbers::pi);
    constexpr float kFinest = 1.7f; // finer lines would have gaps between two rows of pixels
    diameter_ = GetProtectedRadius(diameter_, std::max(size_share(current) * 2 * brush_radius(), kFinest));
    if (running.draws_depth) depth_expression_ = part(depth_fraction(current));
    pressure_ = std::clamp(part(current->point->pressure), 0.0f, 1.0f);
    // Replaces the value taken from the settings alone: no pressure still leaves half the wetness,
    // full pressure gives all of it.
    wetness_ = (pressure_ * 0.5f + 0.5f) * b.oil_wetness;
    wetness_amount_ = Truncate(wetness_ * kFullLoad);
    opacity_expression_ = part(opacity_fraction(current));
    if (b.grain_animator != Animator::None) grain_expression_ = part(grain_fraction(current)) * 0.5f + 0.5f;
}

void CDigitalOilTool::FilterWells() {
    const auto filter = [this](PerBristle<int32_t>& values) {
        // The row is filtered in place, so left carries the neighbour's value from before its
        // change. An end bristle stands in for its missing neighbour: 0, 4, 0 becomes 1, 2, 1.
        int32_t left = values[0];
        for (int i = 0; i < count_; ++i) {
            const int32_t own = values[i];
            values[i] = (left + 2 * own + values[std::min(i + 1, count_ - 1)]) >> 2;
            left = own;
        }
    };
    filter(wells_.load);
    if (running.draws_depth) filter(wells_.depth);
}

bool CDigitalOilTool::Clones() { return brush().clone_sample && *glbUmbrane.clone_source; }

// Dirty paint goes before the clone source, and that before the mixer. If cloning fails the row
// turns white, if the mixer fails it takes the current colour. With a load of 0 the wells stay
// cleared.
void CDigitalOilTool::LoadBrush(const CColorMixTabletPoint& pen) {
    wells_ = {};
    if (load_ > 0) {
        wells_.load.fill(load_);
        if (brush().oil_dirty_mode && dirty_paint_valid_)
            wells_.paint = dirty_paint_;
        else if (Clones() ? !CloneSampleAroundPoint(pen) : !LoadFromMixer())
            wells_.paint.fill(Clones() ? 0xFFFFFFFF : globals_->color.Get() | kOpaque);
    }
    // Has to come last, because LoadFromMixer uses the previous wells as its buffer.
    previous_ = wells_;
}

bool CDigitalOilTool::LoadFromMixer() {
    if (!glbFunc.GetMixerBrushWells(wells_.paint.data(), previous_.paint.data(), reversed_)) return false;
    // Rounded up, so that the index cannot pass the mixer's 100 wells: with 250 bristles three
    // share a well, and the last reads number 83.
    const int bristles_to_a_well = (count_ + kMixerWells - 1) / kMixerWells;
    for (int i = 0; i < count_; ++i)
        wells_.paint[i] = previous_.paint[i / bristles_to_a_well];
    return true;
}

uint32_t CDigitalOilTool::CloneColor(int h, int v) const {
    const CPoint2D place{static_cast<float>(h), static_cast<float>(v)};
    return PaintFor(place, 0) | kOpaque;
}

bool CDigitalOilTool::CloneSampleAroundPoint(const CColorMixTabletPoint& pen) {
    const gCRPoint side = gCRPoint{std::sin(pen.bearing), std::cos(pen.bearing)} * brush_radius();
    const float length = 2 * side.Length();
    if (!(length >= 1)) return false;
    const CRect bounds = PlaneCorner().Bounds();
    // Walks the row about a pixel at a time and fills the bristles passed. With radius 2 and 100
    // bristles, the first step colours bristles 0 to 24 from one pixel before the pen. Places
    // outside the plane leave theirs at 0, an empty bristle.
    for (int step = 1, filled = 0; filled < count_; ++step) {
        const float t = std::min(static_cast<float>(step) / length, 1.0f);
        const gCRPoint at = pen.at + side * (2 * t - 1);
        const int h = RoundReal(at.x), v = RoundReal(at.y), reached = RoundReal(t * static_cast<float>(count_));
        if (CRect(v, h, v + 1, h + 1).Inside(bounds))
            std::fill(wells_.paint.begin() + filled, wells_.paint.begin() + reached, CloneColor(h, v));
        filled = reached;
    }
    return true;
}

// For the next stroke, and for the mixer.
void CDigitalOilTool::KeepDirtyPaint() {
    // The whole row is kept for dirty mode, while the mixer gets 100 samples of it: with 110
    // bristles the last one is number 109.
    dirty_paint_ = wells_.paint;
    dirty_paint_valid_ = true;
    std::array<uint32_t, kMixerWells> wells;
    for (int i = 0; i < kMixerWells; ++i)
        wells[i] = wells_.paint[RoundReal(static_cast<float>(i * count_) / kMixerWells)];
    glbFunc.CopyToMixerBrushWells(wells.data(), reversed_);
}
