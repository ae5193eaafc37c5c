/*
 * Builds contours from moves and curves and walks them, with their children, through callbacks;
 * bounds, area, direction and point tests are all such walks. Building runs from AddStart through
 * AddMoveTo and AddCurveTo to AddEnd, which closes the contour and measures it. A record holds its
 * point and both wings of the segment that leaves it. A closed contour keeps a copy of its first
 * record behind the fCount counted ones, so the last segment finds its end at the next index.
 */
#include "Source/Document/Outlines/OutlineShape.h"

#include "Source/Document/Picture.h"

#include <cmath>

namespace {

constexpr int16_t kMostPoints = 32766;
constexpr double kUnit = 1.0 / kFixedOne;

CBezierEvaluator shared_evaluator;

// Unlike CFixedPoint2::Average it is safe far from the origin.
CFixedPoint2 middle(const CFixedPoint2& a, const CFixedPoint2& b) {
    return {static_cast<Fixed>((int64_t{a.x} + b.x) >> 1), static_cast<Fixed>((int64_t{a.y} + b.y) >> 1)};
}

} // namespace

CBezierEvaluator* const the_bezier_evaluator = &shared_evaluator;

void BezierBounds(const TControlPoint* cp, const TControlPoint* next, CBounds* out) {
    out->Nullify();
    for (const CFixedPoint2& p : {cp->point, cp->out_wing, cp->next_in_wing, next->point})
        out->AddPoint(p);
}

int FindCrossing(const CFixedPoint2& p, const CFixedPoint2& a, const CFixedPoint2& b) {
    const int sign = a.y < b.y ? 1 : -1;
    const CFixedPoint2 &lower = sign > 0 ? b : a, &upper = sign > 0 ? a : b;
    // Counts edges to the right of p. The range leaves out the upper end and takes in the lower,
    // so a corner shared by two edges counts once and a level edge not at all. For p (2, 5) and an
    // edge from (0, 0) to (10, 10), side is 80 - 50 = 30, and the answer is 1.
    if (p.y <= upper.y || p.y > lower.y || (a.x < p.x && b.x < p.x)) return 0;
    if (a.x > p.x && b.x > p.x) return sign;
    const double px = 1.0 * p.x - lower.x, py = 1.0 * p.y - lower.y;
    const double dx = 1.0 * upper.x - lower.x, dy = 1.0 * upper.y - lower.y;
    constexpr double kLargestFixedFactor = 170.0 * kFixedOne;
    const bool small = std::max({std::abs(px), std::abs(py), std::abs(dx), std::abs(dy)}) <= kLargestFixedFactor;
    // Products that agree after truncation put the point on the edge, which is no crossing.
    const double side = small ? std::trunc(px * dy * kUnit) - std::trunc(py * dx * kUnit) : px * dy - py * dx;
    return side > 0 ? sign : 0;
}

void CBezierEvaluator::Evaluate(CFixedPoint2 b0, CFixedPoint2 b1, CFixedPoint2 b2, CFixedPoint2 b3, Fixed flatness) {
    fPoints.assign(1, b0);
    // Wings drawn in at both ends, or three equal points at one end, leave the curve on its chord,
    // so two points do.
    if ((b0 == b1 && (b2 == b3 || b1 == b2)) || (b1 == b2 && b2 == b3))
        fPoints.push_back(b3);
    else
        Subdivide(b0, b1, b2, b3, flatness, 1);
}

void CBezierEvaluator::Subdivide(CFixedPoint2 q0, CFixedPoint2 q1, CFixedPoint2 q2, CFixedPoint2 q3, Fixed flatness,
                                 int depth) {
    const CFixedPoint2 m01 = middle(q0, q1), m12 = middle(q1, q2), m23 = middle(q2, q3);
    const CFixedPoint2 m012 = middle(m01, m12), m123 = middle(m12, m23), mid = middle(m012, m123);
    CFixedVector2 chord = q3 - q0;
    chord.Normalize();
    // The first level is never tested: the middle of a symmetrical S-curve lies on the chord.
    if (depth >= fLevel || (depth > 1 && std::abs(chord & (mid - q0)) < flatness)) {
        fPoints.push_back(mid);
        fPoints.push_back(q3);
        return;
    }
    Subdivide(q0, m01, m012, mid, flatness, depth + 1);
    Subdivide(mid, m123, m23, q3, flatness, depth + 1);
}

void CShape::AddStart() {
    // A failure outlasts the restart; the other flags are cleared.
    fFlags &= kShapeFailed;
    fPoints.clear();
    fCount = 0;
}

void CShape::AddMoveTo(const CFixedPoint2& p) {
    if (fCount == kMostPoints) fFlags |= kShapeFailed;
    if (fFlags & kShapeFailed) return;
    fFlags |= kShapeOpen;
    // Cuts off the closing copy that ClosePath may have left before the new point is added.
    fPoints.resize(static_cast<size_t>(fCount++));
    fPoints.push_back({0, p, p, p});
}

void CShape::AddCurveTo(const CFixedPoint2& c1, const CFixedPoint2& c2, const CFixedPoint2& p) {
    AddMoveTo(p);
    if (fFlags & kShapeFailed || fCount < 2) return;
    // Taken after AddMoveTo, whose push_back may move the records. Without a point to start from,
    // the curve is reduced to a move.
    TControlPoint& from = fPoints[fCount - 2];
    from = {from.flags | TControlPoint::kSegment, from.point, c1, c2};
}

void CShape::ClosePath() {
    if (!(fFlags & kShapeOpen) || fCount == 0) return;
    fFlags &= ~kShapeOpen;
    // A copy, because the vector is resized below. Records A, B, C, A count three afterwards, with
    // the last A kept as the closing copy; A, B, C instead gets a straight segment from C back to
    // A. A single point counts none.
    const TControlPoint first = fPoints[0];
    TControlPoint& last = fPoints[fCount - 1];
    if (last.point == first.point) {
        --fCount;
    } else {
        last.flags |= TControlPoint::kSegment;
        last.next_in_wing = first.point;
    }
    fPoints.resize(static_cast<size_t>(fCount));
    fPoints.push_back(first);
}

void CShape::AddEnd() {
    ClosePath();
    ComputeBounds();
}

void CShape::UpdateRectangle(const CBounds* bounds) {
    CFixedPoint2 corners[4];
    bounds->GetPoints(corners[0], corners[1], corners[2], corners[3]);
    fCount = 4;
    fPoints.clear();
    // Runs to i = 4 to add the closing copy of the first corner.
    for (int i = 0; i <= fCount; ++i)
        fPoints.push_back({TControlPoint::kSegment, corners[i % 4], corners[i % 4], corners[(i + 1) % 4]});
    ComputeBounds();
}

bool CShape::Process(TShapeProcs& procs) {
    const bool result = procs.fFlags & kProcsInvert, stops = procs.fFlags & kProcsStop;
    if (procs.fStartProc) procs.fStartProc(*this);
    if (ProcessEdgeList(procs) && stops) return !result;
    if (procs.fFlags & kProcsNoChildren) return result;
    for (CShape& child : fChildren) {
        // Under kProcsInvert an unstopped child answers true, which turns its parent's answer to
        // false: the child is a hole.
        if (child.Process(procs) && stops) return !result;
        if (procs.fUpProc) procs.fUpProc(child, *this);
    }
    if (procs.fEndProc) procs.fEndProc(*this);
    return result;
}

bool CShape::ProcessEdgeList(TShapeProcs& procs) {
    procs.fHitIndex = -1;
    procs.fHitShape = nullptr;
    const auto stopped = [&](bool answer, int32_t index) {
        if (!answer || !(procs.fFlags & kProcsStop)) return false;
        procs.fHitIndex = index;
        procs.fHitShape = this;
        return true;
    };
    const bool flattens = procs.fFlags & kProcsPoints && fCount > 0, open = fFlags & kShapeOpen;
    if (flattens && procs.fFPProc) {
        if (stopped(procs.fFPProc(fPoints[0].point), 0)) return true;
    } else if (procs.fFirstProc) {
        procs.fFirstProc(*this);
    }
    // Its own evaluator, so a callback may walk other shapes without spoiling the points of this
    // one.
    CBezierEvaluator bez;
    for (int32_t i = 0; i < fCount; ++i) {
        const TControlPoint& cp = fPoints[i];
        if (procs.fFlags & kProcsControlPoints && procs.fCPProc) {
            // The wing arriving at a point is stored in the record before it; for the first point
            // of a closed contour that is the last record.
            const CFixedPoint2* in = i == 0 && open ? nullptr : &fPoints[(i ? i : fCount) - 1].next_in_wing;
            if (stopped(procs.fCPProc(cp, in), -1)) return true;
        } else if (flattens && procs.fNPProc && cp.flags & TControlPoint::kSegment) {
            bez.Evaluate(cp.point, cp.out_wing, cp.next_in_wing, fPoints[i + 1].point, procs.fFlatness);
            for (const CFixedPoint2& p : bez.GetBezier().subspan(1))
                if (stopped(procs.fNPProc(p), i)) return true;
        }
    }
    if (open && flattens && procs.fFlags & kProcsClose && procs.fNPProc) procs.fNPProc(fPoints[0].point);
    return procs.fLastProc && stopped(procs.fLastProc(*this), -1);
}

void CShape::ComputeBounds() {
    CShape* measured = this;
    TShapeProcs procs(kProcsPoints);
    procs.fStartProc = [&](CShape& contour) { (measured = &contour)->fBounds.Nullify(); };
    procs.fFPProc = procs.fNPProc = [&](const CFixedPoint2& p) { return measured->fBounds.AddPoint(p), false; };
    // A child's box is finished by now, so the parent's takes in all its descendants.
    procs.fUpProc = [](CShape& child, CShape& parent) { parent.fBounds.Add(child.fBounds); };
    Process(procs);
    if (!(fFlags & kShapeStroked)) return;

    constexpr int kSquareCap = 2;
    Fixed reach = fStrokeWidth / 2;
    // The corner of a square cap lies 1.41 half widths from the end, and 1.5 covers it: for a
    // width of 4, reach grows from 2 to 3.
    if (fFlags & kShapeOpen && (fCapJoin & 0xF) == kSquareCap) reach += reach / 2;
    fBounds.Inset(-reach, -reach);
    if (fCapJoin >> 4 == 0) QuickOutlineBounds();
}

bool MiterTip(const TControlPoint& before, const TControlPoint& cp, Fixed width, Fixed limit, CFixedPoint2& tip) {
    const bool no_in_wing = before.next_in_wing == cp.point, no_out_wing = cp.out_wing == cp.point;
    if (!(cp.flags & TControlPoint::kCorner) && !(no_in_wing && no_out_wing)) return false;
    // A wing drawn in gives no direction, so the tangent is taken from the segment's other wing.
    const CFixedVector2 in = cp.point - (no_in_wing ? before.out_wing : before.next_in_wing);
    const CFixedVector2 out = (no_out_wing ? cp.next_in_wing : cp.out_wing) - cp.point;
    const double x1 = in.x * kUnit, y1 = in.y * kUnit, x2 = out.x * kUnit, y2 = out.y * kUnit;
    const double cross = x1 * y2 - y1 * x2, length = std::hypot(x1, y1);
    // Catches a path that runs straight on or doubles back, and also a zero length, which is a
    // divisor below.
    if (cross == 0) return false;
    // This is minus the tangent of half the turn, and sqrt(t * t + 1) is the mitre's length over
    // the stroke width. Going right and then down gives t = -1 and a ratio of 1.41; for a width of
    // 4 the tip lies 2 right of and 2 above the point.
    const double t = (x1 * x2 + y1 * y2 - length * std::hypot(x2, y2)) / cross;
    if (std::round(std::sqrt(t * t + 1) * kFixedOne) > limit) return false;
    const double k = (t > 0 ? 0.5 : -0.5) * width * kUnit / length;
    tip = {DoubleToFixed(cp.point.x * kUnit + (t * x1 - y1) * k),
           DoubleToFixed(cp.point.y * kUnit + (x1 + t * y1) * k)};
    return true;
}

void CShape::QuickOutlineBounds() {
    const TControlPoint* before = nullptr;
    TShapeProcs procs(kProcsControlPoints);
    procs.fFirstProc = [&](CShape& contour) { before = contour.fCount ? &contour[contour.fCount - 1] : nullptr; };
    procs.fCPProc = [&](const TControlPoint& cp, const CFixedPoint2* in) {
        if (CFixedPoint2 tip; in && MiterTip(*before, cp, fStrokeWidth, fMiterLimit, tip)) fBounds.AddPoint(tip);
        before = &cp;
        return false;
    };
    Process(procs);
}

// Above 0 when the contour runs anticlockwise.
double CShape::DoubledArea() {
    double sum = 0;
    CFixedPoint2 first, last;
    TShapeProcs procs(kProcsPoints | kProcsNoChildren);
    procs.fFPProc = [&](const CFixedPoint2& p) { return first = last = p, false; };
    procs.fNPProc = [&](const CFixedPoint2& p) {
        // Sums twice the trapezoids under the pieces. Measuring y from the first point changes
        // nothing for a closed contour, and keeps the terms small far from the origin.
        sum += (1.0 * p.x - last.x) * kUnit * (1.0 * p.y + last.y - 2.0 * first.y) * kUnit;
        last = p;
        return false;
    };
    Process(procs);
    return sum;
}

int16_t CShape::BoundaryOrientation() { return DoubledArea() >= 0 ? kContourAnticlockwise : kContourClockwise; }

float CShape::Area() { return static_cast<float>(0.5 * std::abs(DoubledArea())); }

void CShape::ReverseBoundary() {
    if (fCount < 2) return;
    const std::vector<TControlPoint> old = fPoints;
    fPoints.clear();
    for (int32_t i = fCount - 1; i >= 0; --i) {
        // Backwards, the segment that leaves a point is the one that used to arrive there, with
        // its wings swapped. A, B, C becomes C, B, A, so the contour now starts at its former last
        // point.
        const TControlPoint& arriving = old[(i ? i : fCount) - 1];
        fPoints.push_back({old[i].flags, old[i].point, arriving.next_in_wing, arriving.out_wing});
    }
    fPoints.push_back(fPoints[0]);
}

void CShape::Orient(int16_t direction) {
    if (fFlags & kShapeOpen) return;
    if (BoundaryOrientation() != direction) ReverseBoundary();
    // Holes run against their parent. The two direction constants must add up to 1 for this.
    for (CShape& child : fChildren)
        child.Orient(static_cast<int16_t>(1 - direction));
}

bool CShape::PtInside(const CFixedPoint2& point) {
    int count = 0;
    CFixedPoint2 last;
    TShapeProcs procs(kProcsStop | kProcsInvert | kProcsPoints | kProcsClose);
    procs.fFPProc = [&](const CFixedPoint2& p) { return count = 0, last = p, false; };
    procs.fNPProc = [&](const CFixedPoint2& p) { return count += FindCrossing(point, p, last), last = p, false; };
    // True means outside and stops the walk, which kProcsInvert turns into false. Inside, the walk
    // goes on to the children, and one that holds the point makes the answer false. The outermost
    // shape's fill rule is used for the children too.
    procs.fLastProc = [&](CShape&) { return fFlags & kShapeEvenOdd ? count % 2 == 0 : count == 0; };
    return Process(procs);
}

bool CShape::Inside(CShape* other) {
    // Tests the points but not the curves between them, which may still bulge out. A shape without
    // points is inside any other.
    return std::all_of(fPoints.begin(), fPoints.begin() + fCount,
                       [&](const TControlPoint& cp) { return other->PtInside(cp.point); });
}
