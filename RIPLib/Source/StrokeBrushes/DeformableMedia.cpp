/*
 * Simulates a brush head as one spine, or as five when there are bristles, and derives each
 * bristle from a weighted blend of the spines. The weights and lengths of bristles are fixed on
 * construction; Update then eases the pose, bends the spines at the new position and blends their
 * tips. The blend relies on the spines being built in the same order as the places in
 * best_weights. If there is an overlay, the bent head is drawn on it after each update.
 */
#include "RIPLib/Source/StrokeBrushes/DeformableMedia.h"

#include "Platform/Basics/Rounding.h"
#include "RIPLib/Source/BrushEngine/BrushDefinitionRecord.h"
#include "RIPLib/Source/BrushEngine/EngineContract.h"

#include <numbers>

using std::numbers::pi;

namespace {

// Steps of 0.1 from -1 on. The 10.0 in grid_cell is half of this number, so the two change
// together.
constexpr int kGridSide = 20;

// The weights that sum to 1, give back the place, and favour the nearest spines most.
SpineWeights best_weights(double u, double v) {
    // Each row is 1, u, v of a spine: four corners and the middle, in the order in which the
    // constructor adds them.
    constexpr double kSpines[5][3] = {{1, -1, -1}, {1, -1, 1}, {1, 1, 1}, {1, 1, -1}, {1, 0, 0}};
    SpineWeights weights{};
    matrix moments(3, 3);
    for (size_t k = 0; k < weights.size(); ++k) {
        const double distance = std::hypot(kSpines[k][1] - u, kSpines[k][2] - v);
        // On a spine itself the inverse square would divide by zero; that spine simply takes all
        // the weight.
        if (distance == 0) {
            weights = {};
            weights[k] = 1;
            return weights;
        }
        weights[k] = 1 / (distance * distance);
        for (size_t r = 0; r < 3; ++r)
            for (size_t c = 0; c < 3; ++c)
                moments(r, c) += weights[k] * kSpines[k][r] * kSpines[k][c];
    }
    // Solving for 1, u and v makes the corrected weights sum to 1 and reproduce the place. The
    // five spines do not lie on one line, so there is a solution. At (0.5, 0) the middle gets
    // about 0.54, the two near corners 0.24 each and the far ones -0.01 each: weights can be
    // slightly negative.
    const std::vector<double> factors = SolveSystem(moments, std::array{1.0, u, v}).value();
    for (size_t k = 0; k < weights.size(); ++k)
        weights[k] *= factors[0] + factors[1] * kSpines[k][1] + factors[2] * kSpines[k][2];
    return weights;
}

const SpineWeights& grid_cell(int i, int j) {
    // Made on first use and shared by all heads, as the weights depend on the place alone and not
    // on a brush.
    static const auto cells = [] {
        std::vector<SpineWeights> made;
        for (int n = 0; n < kGridSide * kGridSide; ++n)
            made.push_back(best_weights(n / kGridSide / 10.0 - 1, n % kGridSide / 10.0 - 1));
        return made;
    }();
    // The cap lets GetWeights ask for the neighbour of the last cell without leaving the table.
    return cells[static_cast<size_t>(std::min(i, kGridSide - 1) * kGridSide + std::min(j, kGridSide - 1))];
}

// A share of the shorter way round.
double follow(double now, double wanted, double share) {
    // Angles are shares of a full turn. From 0.99 toward 0.1 with a share of 0.1, the goal becomes
    // 1.1 and the result 1.001, which wraps to 0.001 instead of turning back through 0.5.
    if (std::abs(wanted - now) >= 0.5) wanted += now > wanted ? 1 : -1;
    now += share * (wanted - now);
    return now > 1 ? now - 1 : now < 0 ? now + 1 : now;
}

} // namespace

// Blends the four grid cells around a place, which spares solving a system for each bristle. For
// (0.05, 0) x is 10.5 and y is 10: halfway between the cells of (0, 0) and (0.1, 0).
SpineWeights GetWeights(double u, double v) {
    const double x = (1 + u) * kGridSide / 2, y = (1 + v) * kGridSide / 2;
    const int i = std::clamp(Truncate(x), 0, kGridSide - 1), j = std::clamp(Truncate(y), 0, kGridSide - 1);
    SpineWeights weights;
    for (size_t k = 0; k < weights.size(); ++k)
        weights[k] = std::lerp(std::lerp(grid_cell(i, j)[k], grid_cell(i, j + 1)[k], y - j),
                               std::lerp(grid_cell(i + 1, j)[k], grid_cell(i + 1, j + 1)[k], y - j), x - i);
    return weights;
}

bool HeadSettings::IsKnife() const {
    return kind == DabType::PaletteKnife || kind == DabType::LiquidInkPaletteKnife ||
           kind == DabType::WaterColorPaletteKnife;
}
bool HeadSettings::IsFlat() const {
    return kind == DabType::Flat || kind == DabType::LiquidInkFlat || kind == DabType::WaterColorFlat ||
           kind == DabType::FlatBristleBlend;
}

// The distance to the corners of a square that reaches size to each side, where the outer spines
// of a bundle stand.
double CDeformableMedia::Radius() const { return settings_.size * std::numbers::sqrt2; }

CDeformableMedia::CDeformableMedia(const HeadSettings& settings, std::span<const CVector2D> bristles,
                                   std::unique_ptr<IHeadOverlay> overlay)
    : settings_(settings), overlay_(std::move(overlay)) {
    const double radius = Radius();
    const CSpine::Build build{radius, Height(), settings.rigidity, settings.friction, settings.IsKnife()};
    // Without bristles there is nothing to blend, and one spine is enough. With them, all five
    // weights need their spine.
    const int outer = bristles.empty() ? 0 : 4;
    for (int k = 0; k <= outer; ++k) {
        const double turn = (k + 1) * pi / 2;
        if (build.knife) // in a row along the blade
            spines_.emplace_back(build, radius * (k / 2.0 - 1), 0, 0);
        else if (k < outer)
            spines_.emplace_back(build, radius * std::cos(turn), radius * std::sin(turn),
                                 (1 - settings.fanness) * pi / 2);
        else
            spines_.emplace_back(build, 0, 0, pi / 2);
    }
    for (const CVector2D& offset : bristles)
        bristles_.push_back(MakeBristle(offset));
    Reset();
    if (overlay_) overlay_->Initialize(Truncate(2 * Height() + radius));
}

// The round bundle is pressed into the brush's outline.
CDeformableMedia::CInterpolatedSpine CDeformableMedia::MakeBristle(CVector2D offset) const {
    const double size = settings_.size, roundness = settings_.roundness;
    const double x = offset.x + (settings_.IsKnife() ? size : 0);
    double y = offset.y * roundness;
    if (settings_.IsFlat()) {
        const auto chord = [](double at) { return std::sqrt(std::max(1 - at * at, 1e-6)); };
        const double corner = 0.3 * roundness * size, into_corner = std::abs(x) - (size - corner);
        // Dividing by the circle's half height at x stretches each column of the round bundle to
        // the same 0.3 of size. At x = 0.6 size the rim lies at 0.8 size, and 0.8 * 0.3 / 0.8 is
        // 0.3 again. The lower limit in chord keeps this from dividing by zero at the ends.
        y = offset.y * 0.3 / chord(x / size);
        // Rounds off the ends: at the very tip a roundness of 1 brings y down to almost nothing,
        // while 0.1 leaves 0.9 of it.
        if (into_corner > 0) y *= 1 - roundness + roundness * chord(into_corner / corner);
    }
    return {GetWeights(x / size, y / size),
            GetSpineNormalizedLength(settings_.profile_type, settings_.profile, std::hypot(x, y) / size),
            {}};
}

template <typename Place>
HeadPoint CDeformableMedia::Blend(const CInterpolatedSpine& bristle, Place place_of_spine) const {
    HeadPoint sum;
    for (size_t k = 0; k < spines_.size(); ++k)
        sum = sum + place_of_spine(spines_[k]) * bristle.weights[k];
    return sum;
}

Transfo CDeformableMedia::GetTransfo(double length) const {
    // A tilt of 1 lays the head flat and 0.5 leans it by 45 degrees.
    const double toward = 2 * pi * pose_.bearing + pi / 2, lean = pi / 2 * pose_.tilt;
    // The length comes first and is then turned with the rest, so the origin of the result is the
    // far end of a stick of that length held in this pose. Rotation precedes the lean, so the head
    // spins about its own leaning axis.
    return Transfo::AlongZ(length) * Transfo::AboutZ(2 * pi * pose_.rotation) *
           Transfo::AboutX(std::cos(toward) * lean) * Transfo::AboutY(std::sin(toward) * lean);
}

void CDeformableMedia::UpdateSpines(const HeadPoint& position, bool optimize) {
    const Transfo pose = GetTransfo(0);
    for (CSpine& spine : spines_)
        spine.Update(position, pose, optimize);
}

void CDeformableMedia::Reset() {
    pose_ = {};
    position_ = {};
    std::ranges::for_each(spines_, &CSpine::Restart);
    UpdateSpines(position_, false);
}

void CDeformableMedia::Update(HeadPoint position, HeadPose pose, double spread, bool display, bool jump) {
    // Each update closes 1% of the gap at a boost of 0 and 10% at 1. Only the angles lag; the
    // position is taken as it comes.
    const double share = 0.01 + 0.09 * glbUmbrane.bdef->boost;
    for (double HeadPose::*angle : {&HeadPose::bearing, &HeadPose::tilt, &HeadPose::rotation})
        pose_.*angle = jump ? pose.*angle : follow(pose_.*angle, pose.*angle, share);
    if (jump) { // nothing was dragged to here
        std::ranges::for_each(spines_, &CSpine::Restart);
        UpdateSpines(position, false);
    }
    if (settings_.IsKnife()) { // a blade rests on the paper
        // A trial at the given height shows how far the blade would sink. If its lowest joint is
        // at -3, the head rises by 3; since lowest starts at 0, the blade is never pushed down.
        UpdateSpines(position, false);
        double lowest = 0;
        for (const CSpine& spine : spines_)
            lowest = std::min(lowest, spine.Joint(0).z);
        position.z -= lowest;
    }
    // Stored after the knife's correction, so that the position matches the one the spines are
    // bent at.
    previous_position_ = std::exchange(position_, position);
    UpdateSpines(position, true);

    const HeadPoint middle = spines_.back().Tip();
    for (CInterpolatedSpine& bristle : bristles_) {
        const HeadPoint tip = Blend(bristle, [](const CSpine& spine) { return spine.Tip(); });
        // Spread scales only sideways, about the tip of the last spine; the height over the paper
        // stays as blended.
        bristle.tip = {middle.x + (tip.x - middle.x) * spread, middle.y + (tip.y - middle.y) * spread, tip.z};
    }
    if (!overlay_) return;
    const double zoom = overlay_->Clear();
    if (display) Display(zoom);
    overlay_->Update({static_cast<float>(position.x), static_cast<float>(-position.y)});
}

HeadPoint CDeformableMedia::GetCenterSpineTrans() const {
    HeadPoint sum;
    for (const CInterpolatedSpine& bristle : bristles_)
        sum = sum + bristle.tip;
    // The mean of the tips, spread included, relative to the head; zero when there are no bristles
    // to average.
    return bristles_.empty() ? sum : sum * (1 / static_cast<double>(bristles_.size())) - position_;
}

void CDeformableMedia::Display(double zoom) const {
    const auto line = [&](IHeadOverlay::Line kind, const HeadPoint& from, const HeadPoint& to) {
        const auto shown = [&](const HeadPoint& p) {
            return CPoint2D{static_cast<float>((p.x - position_.x) * zoom),
                            static_cast<float>((p.y - position_.y) * zoom)};
        };
        overlay_->DrawLine(kind, shown(from), shown(to));
    };
    // Index 0 is the base and i the joint before it, so a chain of kJoints lines runs from base to
    // tip.
    const auto place = [](const CSpine& spine, size_t i) { return i == 0 ? spine.Base() : spine.Joint(i - 1); };
    const auto chain = [&](IHeadOverlay::Line kind, auto place_at) {
        for (size_t i = 0; i < CSpine::kJoints; ++i)
            line(kind, place_at(i), place_at(i + 1));
    };
    const bool knife = settings_.IsKnife();
    // A lone spine has no bristles to show, so copies of it are drawn in a circle of the brush's
    // size instead.
    for (int k = 0; spines_.size() == 1 && k <= 64; ++k) {
        const HeadPoint aside = HeadPoint{std::cos(k * pi / 32), std::sin(k * pi / 32)} * settings_.size;
        chain(IHeadOverlay::kBristle, [&](size_t i) { return place(spines_[0], i) - aside; });
    }
    for (const CInterpolatedSpine& bristle : bristles_)
        chain(knife ? IHeadOverlay::kBlade : IHeadOverlay::kBristle, [&](size_t i) {
            // The last place is the stored tip, because a fresh blend would miss the spread.
            return i == CSpine::kJoints ? bristle.tip : Blend(bristle, [&](const CSpine& s) { return place(s, i); });
        });

    if (knife) {
        // The handle is cranked: half a height along the pose, then one and a half heights more,
        // bent by 45 degrees.
        const Transfo neck = GetTransfo(Height() / 2);
        const HeadPoint end = (CJoint::GetTransfo(1.5 * Height(), {pi / 4, 0, 0}) * neck).origin;
        line(IHeadOverlay::kHandle, position_, position_ + neck.origin);
        line(IHeadOverlay::kHandle, position_ + neck.origin, position_ + end);
    } else {
        const HeadPoint handle = GetTransfo(2 * Height()).origin;
        const bool flat = settings_.IsFlat(), upright = handle.x == 0 && handle.y == 0;
        // The z of a unit stick is 1 when upright and shrinks as the head leans, which
        // foreshortens the ferrule.
        const double width = zoom * Radius(),
                     height = width * GetTransfo(1).origin.z * (flat ? 1 : settings_.roundness);
        // An upright round head has no direction of lean, and without the special case the quarter
        // turn would be added to nothing.
        const double angle = flat ? 2 * pi * pose_.rotation : upright ? 0 : std::atan2(handle.y, handle.x) + pi / 2;
        overlay_->DrawFerule({static_cast<float>(handle.x / 10), static_cast<float>(handle.y / 10)},
                             static_cast<float>(width), static_cast<float>(height), static_cast<float>(angle));
        line(IHeadOverlay::kHandle, position_ + handle * 0.1, position_ + handle);
    }
    for (const CSpine& spine : spines_)
        chain(IHeadOverlay::kRedLine, [&](size_t i) { return place(spine, i); });
}
