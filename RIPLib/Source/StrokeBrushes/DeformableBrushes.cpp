/*
 * Carries pen points through a bending brush head and back. A point becomes a position and pose
 * for media_, which bends its spines; the result returns as the point's own new place for dabs and
 * ribbons, or as a place and contact for each bristle. Points must come in stroke order, because
 * the offset of the tips, the drag and the warm-up carry over from one update to the next. The
 * head's y runs up and the page's down, so y changes sign on the way in and out.
 */
#include "RIPLib/Source/StrokeBrushes/DeformableBrushes.h"

#include "Platform/Basics/Rounding.h"
#include "RIPLib/Source/BrushEngine/Animators.h"
#include "RIPLib/Source/BrushEngine/BrushDefinitionRecord.h"
#include "RIPLib/Source/BrushEngine/CurrentBrush.h"
#include "RIPLib/Source/StrokeBrushes/BristleBrush.h"
#include "RIPLib/Source/StrokeBrushes/PagePlaces.h"

namespace {

double real(Fixed value) { return value / 65536.0; }

} // namespace

void CDeformableBrush::BuildHead(std::span<const CVector2D> bristles) {
    const BrushDefinitionRecord& b = brush();
    // Settings of 0 still leave a roundness of 0.1 and a fanness of 0.1, so the head never becomes
    // a mere line.
    const HeadSettings settings{.kind = b.dab_type,
                                .profile_type = b.oil_profile,
                                .size = b.painted_radius(),
                                .fanness = 0.35 * b.dm_fanness + 0.1,
                                .roundness = 0.1 + 0.9 * b.dm_roundness,
                                .profile = b.dm_profile,
                                .length = b.dm_length,
                                .rigidity = b.dm_rigidity,
                                .friction = b.dm_friction};
    media_.emplace(settings, bristles);
}

// Without pressure the hairs hang just clear of the paper.
HeadPoint CDeformableBrush::HeadPosition(const BrushSavePnt* p) const {
    constexpr double kHighest = 1.1;
    if (!p) return {0, 0, kHighest * media_->Height()};
    // With dm_height_min at 0, full pressure lowers the head to 0.35 of its height, and half
    // pressure to lerp(1.1, 0.35, 0.5) = 0.725 of it.
    const double lowest = 0.65 * brush().dm_height_min + 0.35;
    const double height = std::lerp(kHighest, lowest, real(p->pressure)) * media_->Height();
    const PlaneCorner corner;
    // A knife starts from 0 because the head's Update lifts the blade onto the paper itself.
    return {real(p->x) + corner.h, -real(p->y) - corner.v, media_->Settings().IsKnife() ? 0 : height};
}

HeadPose CDeformableBrush::Pose(const BrushSavePnt* p) {
    return p ? HeadPose{real(p->bearing), lean_of(*p), real(p->rotation)} : HeadPose{};
}

void CDeformableBitmapBrush::UpdateDeformableMedia(BrushTrackingState* state, bool reset) {
    if (!media_) InitializeDeformableMedia();
    BrushSavePnt* p = state ? state->point : nullptr;
    media_->Update(HeadPosition(p), Pose(p), 1, p, reset);
    if (!p) return;
    const HeadPoint& tip = media_->GetSpineTipPos(0);
    const PlaneCorner corner;
    // Undoes the conversion in HeadPosition. Adding 0.5 before floor rounds to the nearest step
    // for negative places too.
    p->x = Truncate(std::floor(65536 * tip.x + 0.5)) - corner.h * kFixedOne;
    p->y = Truncate(std::floor(-65536 * tip.y + 0.5)) - corner.v * kFixedOne;
}

void CDeformableBristleBrush::InitializeDeformableMedia(Bristles bristles) {
    std::vector<CVector2D> offsets(bristles.size());
    std::ranges::transform(bristles, offsets.begin(), &TBristlePoint::offset);
    BuildHead(offsets);
}

// Grows with points or distance, whichever is further on, so a fast pen with few points warms up
// as well. At radius 8 the usual step is 1 pixel: 20 pixels in 5 points count as 20, and of 50
// warm-up points that is 0.4, squared 0.16.
double CDeformableBristleBrush::WarmedUp() const {
    // Pixels between the points of a calm pen. A small brush makes small strokes.
    const double usual_step = std::clamp(brush().radius / 8.0, 0.25, 2.0);
    const double calm_points = std::max<double>(points_, way_ / usual_step);
    const double share = std::min(1.0, calm_points / warm_up_points_);
    return share * share;
}

// Hairs that are pushed instead of pulled spread out, little by little.
double CDeformableBristleBrush::Splay() {
    // Reads the latest move and adds to drag_, so it has to run once per update, after the head
    // has moved.
    const HeadPoint move = media_->LastMove();
    const double change = 0.005 * std::hypot(move.x, move.y) * WarmedUp();
    const double most = (1 - media_->Settings().rigidity) * media_->Settings().friction;
    const bool pushed = move.Dot(media_->GetTransfo(0).z_axis) < 0;
    drag_ = pushed ? std::min(drag_ + change, most) : std::max(drag_ - change, 0.0);
    // Two parabolas that meet at 0.5 ease the spread in and out: a drag of 0.1 gives 0.02, one of
    // 0.9 gives 0.98.
    return drag_ < 0.5 ? 2 * drag_ * drag_ : 1 - 2 * (1 - drag_) * (1 - drag_);
}

void CDeformableBristleBrush::UpdateDeformableMedia(Bristles bristles, BrushTrackingState* state, bool reset) {
    // Weights are made per bristle, so another number of bristles needs a new head.
    if (!media_ || media_->BristleCount() != bristles.size()) InitializeDeformableMedia(bristles);
    const BrushSavePnt* p = state ? state->point : nullptr;
    HeadPose pose = Pose(p);
    if (p) pose.rotation += 0.125; // the spines stand in the corners of the bristles' square
    // The offset was measured after the previous update. Taking it off keeps the middle of the
    // tips, not the head, under the pen.
    media_->Update(HeadPosition(p) - HeadPoint{tips_offset_.x, tips_offset_.y}, pose, p ? size_share(state) : 1, p,
                   reset);

    const double pressure = p ? real(p->pressure) * WarmedUp() : 0, splay = Splay();
    // Both branches give 0.75 at 0.75, so there is no jump. The factor for short hairs below falls
    // from 0.6 without pressure to 0.2 at full pressure.
    const double flattened = pressure >= 0.75 ? pressure : 0.33333 * pressure + 0.5;
    const double height = media_->Height(), reach = height / 4;
    for (size_t i = 0; i < bristles.size(); ++i) {
        const HeadPoint& tip = media_->GetInterpolatedSpineTipPos(i);
        const HeadPoint at = tip + (tip - media_->Position()) * splay;
        const double short_by = (1 - media_->GetInterpolatedSpineProfile(i)) * height * (1 - 0.8 * flattened);
        const double above = std::max(0.0, short_by + tip.z);
        bristles[i].current = {static_cast<float>(at.x), static_cast<float>(-at.y)};
        // With a height of 40 the reach is 10: a hair 5 above the paper gets half the pressure,
        // one at 10 or more gets none.
        bristles[i].contact = above < reach ? static_cast<float>(pressure * (reach - above) / reach) : 0;
    }
    tips_offset_ = media_->GetCenterSpineTrans();
    glbFunc.SetDeformableGhost(0, 0, 0, nullptr, 0, 0);
}

void CDeformableBristleBrush::DeformableMediaFirstPoint(Bristles bristles, BrushTrackingState* current) {
    constexpr float kMostWarmUp = 50, kLeastWarmUp = 10;
    InitializeDeformableMedia(bristles);
    media_->Reset();
    // From 50 points at a boost of 0 down to 10 at 1. At least 1, as WarmedUp divides by it.
    warm_up_points_ = std::max(1, Truncate(kMostWarmUp + (kLeastWarmUp - kMostWarmUp) * brush().boost));
    tips_offset_ = {};
    points_ = 0;
    way_ = 0;
    last_place_ = PlaneCorner().PlaceOf(*current->point);
    current->point->pressure = 0;
    UpdateDeformableMedia(bristles, current, true);
    drag_ = 0;
}

void CDeformableBristleBrush::DeformableMediaNextPoint(Bristles bristles, BrushTrackingState* previous,
                                                       BrushTrackingState* current, bool sample, CRect& changed) {
    const CPoint2D place = PlaneCorner().PlaceOf(*current->point);
    way_ += std::hypot(place.x - last_place_.x, place.y - last_place_.y);
    last_place_ = place;
    UpdateDeformableMedia(bristles, current, false);
    // Counted before the increment: the first call after DeformableMediaFirstPoint only moves the
    // head, the second paints the first point, later ones paint on from there.
    if (points_ == 1) PaintFirstPoint(previous, current);
    if (points_ > 1) PaintNextPoint(previous, current, sample, changed);
    ++points_;
}

void CDeformableBristleBrush::PressDeformableMedia(Bristles bristles, BrushSavePnt place) {
    BrushTrackingState touch{.point = &place};
    // The point is a copy, so the caller keeps its pressure. The head is first set down
    // weightless, then pressed at the same place with points_ at the full warm-up, so that
    // WarmedUp gives 1.
    const Fixed pressure = std::exchange(place.pressure, 0);
    points_ = 0;
    UpdateDeformableMedia(bristles, &touch, true);
    PaintFirstPoint(&touch, &touch);
    place.pressure = pressure;
    points_ = warm_up_points_;
    UpdateDeformableMedia(bristles, &touch, false);
}
