/*
 * Turns pen events into a stroke on the pad. ToolDown aims the brush, ToolMove places dabs along
 * the path and ToolUp ends it, each calling the derived brush's hooks after position and pressure
 * are set. The brush can span the last edge and a new one with StartQuad, which scans the area
 * between them and calls ApplyPaint for its pixels.
 */
#include "Source/Colour/Mixer/MixerTool.h"

#include "Source/Colour/Mixer/MixerPad.h"

void CColorMixToolBase::MouseMove(gCRPoint pen) {
    path_.Aim(pen);
    dab_direction_ = path_.direction.NormalizedOr(dab_direction_);
}

void CColorMixToolBase::ToolDown(CColorMixCanvas& pad, const CColorMixTabletPoint& pen) {
    constexpr int kAimingSteps = 5;
    const gCRPoint way = pen.at - path_.position;
    const float distance = std::max(std::trunc(way.Length()), 1.0f);
    // Aims at up to five points about a pixel apart just behind the pen, so that the heading
    // settles along the way there. With a way 20 long they start 5/20 of it back. `distance` is at
    // least 1, so a pen that hasn't moved doesn't divide by zero.
    for (int back = std::min(Truncate(way.Length()), kAimingSteps); back >= 0; --back)
        MouseMove(pen.at - way * (static_cast<float>(back) / distance));
    MouseMove(pen.at);
    dab_count_ = 0;
    pressure_ = pen.pressure;
    // Drops what an earlier stroke may have left protected, so that RestoreArea can't put old
    // pixels back.
    protected_area_ = {};
    DoFirstDab(pad, pen.at);
}

void CColorMixToolBase::ToolMove(CColorMixCanvas& pad, const CColorMixTabletPoint& pen) {
    constexpr float kSpacing = 2.1f;
    const int steps = path_.Extend(pen.at);
    for (int i = 0; i < steps; ++i) {
        const gCRPoint at = path_.Along(static_cast<float>(i) / static_cast<float>(steps));
        // Points within 2.1 pixels of the path's position are passed over, so a slow pen makes no
        // dab until it has moved far enough.
        if (!((at - path_.position).Length() > kSpacing)) continue;
        path_.StepTo(at);
        dab_direction_ = path_.direction;
        pressure_ = pen.pressure;
        ++dab_count_;
        DoDab(pad, at);
    }
}

void CColorMixToolBase::ToolUp(CColorMixCanvas& pad, const CColorMixTabletPoint& pen) {
    // No further step when the pen lifts just where and as hard as the last dab was made.
    if (pen.at != path_.position || pen.pressure != pressure_) path_.StepTo(pen.at);
    pressure_ = pen.pressure;
    DoLastDab(pad, pen.at);
}

void CColorMixToolBase::ProtectArea(const CColorMixCanvas& pad, CRect area) {
    area.Intersect({0, 0, pad.kSide, pad.kSide});
    // An area wholly off the pad becomes an empty one, for which nothing is copied here or in
    // RestoreArea.
    protected_area_ = area.Null() ? CRect() : area;
    protected_pixels_.clear();
    for (int y = protected_area_.top; y < protected_area_.bottom; ++y)
        protected_pixels_.insert(protected_pixels_.end(), pad.Row(y) + area.left, pad.Row(y) + area.right);
}

void CColorMixToolBase::RestoreArea(CColorMixCanvas& pad) {
    // Taking the area out makes a second call do nothing. The kept pixels lie row after row: with
    // a width of 10, the third row starts at 20.
    const CRect area = std::exchange(protected_area_, {});
    for (int y = area.top; y < area.bottom; ++y)
        std::copy_n(protected_pixels_.begin() + (y - area.top) * area.Width(), area.Width(), pad.Row(y) + area.left);
    if (area.Width() > 0) pad.Invalidate(area);
}

// Where the new edge crosses the old one, the brush turns about that side.
void CColorMixToolBase::StartQuad(CColorMixCanvas& pad, BrushEdge to) {
    const BrushEdge from = edge_;
    const std::optional<gCRPoint> crossing = DabSelfIntersect(from, to);
    const gCRPoint back = from.b - to.b, inward = crossing.value_or(to.b) - to.b;
    const bool about_a = back.x * inward.y - back.y * inward.x >= 0;
    if (!crossing) {
        // Two edges that don't cross span a plain quadrilateral.
        DrawQuad(pad, from, to);
    } else if (path_.Straightness() < 1.99f) {
        const BrushEdge one{from.a, to.b}, other{to.a, from.b};
        about_a ? DrawQuad(pad, one, other) : DrawQuad(pad, other, one);
    } else if (about_a) {
        to = {from.a, Midpoint(from.b, to.b)};
        // The edge now shares corner a with the old one. The tiny shift keeps the two corners from
        // coinciding in the quadrilateral that is drawn.
        DrawQuad(pad, from, {to.a + (to.b - from.b) / 10000, to.b});
    } else {
        to = {Midpoint(from.a, to.a), from.b};
        DrawQuad(pad, from, {to.a, to.b + (to.a - from.a) / 10000});
    }
    // The edge as adjusted above, so that the next quadrilateral joins on to what was drawn.
    edge_ = to;
}

void CColorMixToolBase::DrawQuad(CColorMixCanvas& pad, const BrushEdge& from, const BrushEdge& to) {
    QuadScan scan(from, to, {0, 0, pad.kSide, pad.kSide});
    if (scan.Empty()) return;
    pad.Invalidate({scan.first_row, scan.first_column, scan.end_row, scan.end_column});
    // A level side has no row of its own.
    for (const auto& [level, other] :
         {std::pair{&BrushEdge::a, &BrushEdge::b}, std::pair{&BrushEdge::b, &BrushEdge::a}}) {
        // If both a corners are at y = 10 and b lies below, the first row is left out; if b lies
        // above, the last one.
        if ((from.*level).y != (to.*level).y) continue;
        scan.first_row += (to.*other).y > (to.*level).y;
        scan.end_row -= (to.*other).y < (to.*level).y;
    }
    for (int y = scan.first_row; y < scan.end_row; ++y) {
        const QuadRow row = scan.Row(y);
        for (int x = row.begin; x < row.end; ++x) {
            const gCRPoint uv = row.Texture(x);
            // The edges are blended as vectors, so between edges that are turned against each
            // other the width shrinks and may reach 0, where nothing is painted.
            const float width = ((from.b - from.a) * (1 - uv.x) + (to.b - to.a) * uv.x).Length();
            if (width > 0) ApplyPaint(pad.Row(y)[x], uv, width, row.Coverage(x));
        }
    }
}

// Each well runs a little into its neighbours, by how much paint they show.
void CColorMixToolBase::FilterWells() {
    // Reads from a copy, so that a well doesn't pick up its neighbour's new colour.
    const MixerWells before = wells_.colors;
    for (int i = 0; i < kMixerWells; ++i) {
        const uint32_t left = before[std::max(i - 1, 0)], own = before[i],
                       right = before[std::min(i + 1, kMixerWells - 1)];
        // Neighbours count half. The right one counts at least 1, so `all` is never 0 even among
        // empty wells. Three full wells give 127 + 255 + 127 = 509, and so an alpha of 254.
        const uint32_t of_left = left >> 25, of_own = own >> 24, of_right = std::max(right >> 25, 1u);
        const uint32_t all = of_left + of_own + of_right;
        const auto channel = [&](int shift) {
            return (of_left * (left >> shift & 255) + of_own * (own >> shift & 255) +
                    of_right * (right >> shift & 255)) /
                       all
                   << shift;
        };
        wells_.colors[i] = all >> 1 << 24 | channel(16) | channel(8) | channel(0);
    }
}
