/*
 * Cuts a chain of Bezier pieces into short straight segments and sets letters along them. DTCurve
 * keeps the pieces unturned and from (0, 0), while DTCurveTransformation adds the start in the
 * picture, the mode and the selected anchor. There, a change of the pieces or the angle must end
 * in RebuildCurve, since Length, Transform and the drawn line read its samples. Follow needs no
 * rebuild: start, mode, offset and letter direction are applied only when a point is transformed.
 * Handles are worked out from the pieces on demand, and MoveHandle takes the ids that FindHandle
 * answers.
 */
#include "Source/Text/TextOnCurve.h"

#include "RIPLib/Source/Combine/ScanLineCombine.h"
#include "Source/Text/Geometry/FloatRenderers.h"

#include <numbers>

bool DTCurve::IsSound() const {
    // A curve without any pieces passes, so code that reads the first or last piece has to test
    // for that itself.
    return is_within(fAngle, 1000) && is_within(fTextPos, 1000) && std::ssize(fBeziers) <= kMostPieces &&
           std::ranges::all_of(fBeziers, [](const DTBezier& piece) {
               return is_place(piece.fControl1) && is_place(piece.fControl2) && is_place(piece.fEnd);
           });
}

// The curve of a new text, larger and then flatter, in whole numbers.
static DTBezier FirstPiece(float scale = 1, float lift = 1) {
    // Scale 1.5 and lift 0.5 make (70, -70) into (105, -53), as -52.5 is rounded away from zero,
    // and the end into (300, 0).
    const DTBezier first = DTCurve().fBeziers[0];
    const auto scaled = [=](Vector2D p) { return Vector2D{std::round(p.x * scale), std::round(p.y * scale * lift)}; };
    return {scaled(first.fControl1), scaled(first.fControl2), scaled(first.fEnd)};
}

constexpr float kLeastLift = 0.1f;

// How high such a curve rises, as a share of what it does at first.
static float LiftOf(const DTBezier& piece) {
    const DTBezier first = FirstPiece();
    // Height against width, so the scale cancels out: (105, -53) with its end at 300 gives 53 / 70
    // * 200 / 300, about 0.505. The end must lie to the right of the start, which IsAsMade tests
    // before it calls this.
    const float lift = piece.fControl1.y / first.fControl1.y * first.fEnd.x / piece.fEnd.x;
    return std::clamp(lift, kLeastLift, 1.0f);
}

bool DTCurve::IsAsMade() const {
    constexpr float kRounding = 1;
    if (fAngle != 0 || fBeziers.size() != 1 || fBeziers[0].fEnd.x <= 0) return false;
    // The scale comes from the end and the lift from the first control. If the piece made from
    // these two differs anywhere by more than the rounding, somebody has bent the curve.
    const DTBezier &piece = fBeziers[0], made = FirstPiece(piece.fEnd.x / FirstPiece().fEnd.x, LiftOf(piece));
    const auto near = [](Vector2D a, Vector2D b) {
        return is_within(a.x - b.x, kRounding) && is_within(a.y - b.y, kRounding);
    };
    return near(piece.fControl1, made.fControl1) && near(piece.fControl2, made.fControl2) &&
           near(piece.fEnd, made.fEnd);
}

void DTCurve::Fit(float length, float room) {
    constexpr float kRise = 0.27f; // at first, as a share of the length
    if (!IsAsMade()) return;
    DTCurveTransformation path;
    path.SetCurve(*this);
    // The curve never gets shorter here, even when the text does.
    const float whole = std::max(length, path.Length());
    const DTBezier before = fBeziers[0];
    // It is long enough and was fitted before. Only the very first curve goes on, to be flattened
    // if there is little room.
    if (whole > length && before != FirstPiece()) return;
    // A length of 400 with room for 54 gives 54 / 108, a lift of 0.5. The upper limit is the
    // present lift, so fitting can flatten a curve but not raise it.
    const float lift = std::clamp(room / (kRise * whole), kLeastLift, LiftOf(before));
    fBeziers[0] = FirstPiece(1, lift);
    // Length grows in step with scale but not with lift, so the flattened curve is measured at
    // scale 1 first and then enlarged by what it lacks.
    path.SetCurve(*this);
    fBeziers[0] = FirstPiece(whole / path.Length(), lift);
}

Vector2D DTCurve::WayTo(float share) const {
    if (fBeziers.empty()) return {};
    const Vector2D way = Turned(fBeziers.back().fEnd, fAngle) * share;
    return {std::round(way.x), std::round(way.y)};
}

void DTCurve::PackData(BigWriter& out) const {
    // Count, angle and offset fill kHeadSize, and six floats with one integer fill kPieceSize.
    // UnpackData reads in the same order.
    out.Int(static_cast<uint32_t>(fBeziers.size())).Put<float>(fAngle).Put<float>(fTextPos);
    for (const DTBezier& piece : fBeziers) {
        for (const Vector2D p : {piece.fControl1, piece.fControl2, piece.fEnd})
            out.Put<float>(p.x).Put<float>(p.y);
        out.Put<int32_t>(piece.fSmooth);
    }
}

bool DTCurve::UnpackData(BigReader& in, bool hostOrderFloats) {
    const auto number = [&] {
        const uint32_t bits = in.UInt();
        return std::bit_cast<float>(hostOrderFloats ? __builtin_bswap32(bits) : bits);
    };
    const uint32_t count = in.UInt();
    fAngle = number();
    fTextPos = number();
    // Tested before the resize, so that a damaged count can't ask for huge memory: 280 bytes left
    // allow 10 pieces. Angle and offset are overwritten by now, so after a false answer the curve
    // is not the old one.
    if (count > in.Left() / kPieceSize) return false;
    fBeziers.resize(count);
    for (DTBezier& piece : fBeziers) {
        // Values in braces are evaluated from left to right, which guarantees that x is read
        // before y.
        for (Vector2D* p : {&piece.fControl1, &piece.fControl2, &piece.fEnd})
            *p = {number(), number()};
        piece.fSmooth = in.Int() & 0xFF;
    }
    return in.Good() && IsSound();
}

void DTCurveTransformation::SetCurve(const DTCurve& curve) {
    fBaseCurve = curve;
    // Anchors run from 0 to Count(), one more than there are pieces, so Count() itself is still a
    // valid choice.
    if (fSelected > Count()) fSelected = -1;
    RebuildCurve();
}

void DTCurveTransformation::Follow(const text_parameters& text) {
    constexpr double kTurn = 6.283; // stored texts stand as this rounding leaves them
    const auto direction = static_cast<float>(text.angle * kTurn / (2 * std::numbers::pi));
    // At angle 0 this is (0, 1), the same as the normal of a curve that runs straight to the
    // right.
    fGlyphDirection = {std::sin(direction), std::cos(direction)};
    fStart = text.centre;
    fCurveMode = text.curve_mode;
    fBaseCurve.fTextPos = text.text_offset;
}

void DTCurveTransformation::RotateCurve(double delta) {
    constexpr double kTurn = 2 * std::numbers::pi;
    const double angle = fBaseCurve.fAngle + delta;
    // Taking the floor brings negative angles into the same turn as well: -0.5 becomes about 5.78.
    fBaseCurve.fAngle = static_cast<float>(angle - kTurn * std::floor(angle / kTurn));
    RebuildCurve();
}

void DTCurveTransformation::RebuildCurve() {
    // Lengths count from 1, so even a curve without pieces has a length that can be divided by.
    fSegments.assign(1, {{}, {1, 0}, 1});
    const auto turned = [this](Vector2D p) { return Turned(p, fBaseCurve.fAngle); };
    for (int i = 0; i < Count(); ++i) {
        const DTBezier& piece = fBaseCurve.fBeziers[i];
        AddBezier({turned(Anchor(i)), turned(piece.fControl1), turned(piece.fControl2), turned(piece.fEnd)}, 0);
    }
    // Inner samples take the direction between their neighbours, so that letters turn gradually
    // and not with a jerk at each joint. The first and the last keep the direction of their own
    // segment.
    for (size_t i = 1; i + 1 < fSegments.size(); ++i) {
        const Vector2D across = fSegments[i + 1].point - fSegments[i - 1].point;
        fSegments[i].tangent = across.GetNorm() < 1e-15f ? Vector2D{1, 0} : across / across.GetNorm();
    }
}

void DTCurveTransformation::AddBezier(const DTCubic& curve, int depth) {
    constexpr float kTolerance = 0.5f;
    constexpr int kDeepest = 16;
    const Vector2D chord = curve.end - curve.start, a = curve.control1 - curve.start, b = curve.end - curve.control2;
    const float length = chord.GetNorm();
    // A determinant is the chord's length times a control's distance from it, so this asks whether
    // both controls lie within half a unit of the chord. With a chord of 10, a distance of 0.4
    // gives 4 < 5 and is flat, while 1 gives 10 and is split.
    const bool flat = length * kTolerance > std::max(std::abs(Determinant(a, chord)), std::abs(Determinant(b, chord)));
    // A piece that ends where it starts has no chord and is never flat; this stops its halving
    // once it is small.
    const bool tiny = std::max({length, a.GetNorm(), b.GetNorm()}) < kTolerance;
    if (!flat && !tiny && depth < kDeepest) {
        for (const DTCubic& half : curve.Halves())
            AddBezier(half, depth + 1);
        return;
    }
    Sample& last = fSegments.back();
    // Also true for a length too small to change the sum. Two samples of equal length would make
    // Transform divide by zero.
    if (last.length + length == last.length) return; // it has no direction
    last.tangent = chord / length;
    fSegments.push_back({curve.end, last.tangent, last.length + length});
}

Vector2D DTCurveTransformation::Transform(Vector2D p, Vector2D ref) const {
    if (fCurveMode == kNoCurve || fSegments.size() == 1) return p + fStart;
    // The carried point follows the curve. For letters that turn as they are it is `ref`, and the
    // rest of the letter is added rigidly along tangent and normal; in the other modes nothing is
    // left over.
    const Vector2D carried = fCurveMode == kTurnedOnCurve ? ref : p;
    // An offset of 0.25 on a length of 200 starts the text 50 along the curve.
    const float s = carried.x + fBaseCurve.fTextPos * fSegments.back().length;
    // Beyond its ends the curve goes straight on.
    const Sample *before = s < 0 ? &fSegments.front() : &fSegments.back(), *after = before;
    float t = 0;
    if (s >= 0 && s < fSegments.back().length) {
        after = &*std::ranges::upper_bound(fSegments.begin() + 1, fSegments.end(), s, {}, &Sample::length);
        before = after - 1;
        // Below the first sample's length of 1, t is negative and leads back from the start. The
        // limit matters when the first segment is short: with 0.5, s = 0 would give -2.
        t = std::max((s - before->length) / (after->length - before->length), -1.f);
    }
    // Each of the two samples sends a straight line along its tangent, and t blends them. At a
    // sample its own line has the full weight, so the result passes through its point.
    const auto along = [s](const Sample* from) { return from->point + from->tangent * (s - from->length); };
    const Vector2D tangent = before->tangent * (1 - t) + after->tangent * t, normal{-tangent.y, tangent.x};
    const Vector2D up = fCurveMode == kUprightOnCurve ? fGlyphDirection : normal, rest = p - carried;
    return fStart + along(before) * (1 - t) + along(after) * t + up * carried.y + tangent * rest.x + normal * rest.y;
}

std::vector<DTCurveTransformation::DTHandle> DTCurveTransformation::Handles() const {
    std::vector<DTHandle> handles;
    if (fCurveMode == kNoCurve) return handles;
    for (int i = 0; i <= Count(); ++i)
        handles.push_back({i, InPicture(Anchor(i))});
    // The first anchor has no control before it and the last none behind it, but the ids don't
    // close up: with one piece and anchor 0 selected they are 0, 1 and 3.
    if (fSelected > 0) handles.push_back({Count() + 1, InPicture(fBaseCurve.fBeziers[fSelected - 1].fControl2)});
    if (fSelected >= 0 && fSelected < Count())
        handles.push_back({Count() + 2, InPicture(fBaseCurve.fBeziers[fSelected].fControl1)});
    return handles;
}

int DTCurveTransformation::FindHandle(Vector2D p, float zoom) const {
    constexpr float kHandleSize = 10;
    // In picture pixels: zoom 4 gives 2, and from zoom 11 on it stays at 1.
    const float reach = std::max(std::trunc(kHandleSize / zoom), 1.f);
    int found = -1;
    // The last match wins. Controls come after the anchors, so one that lies on its anchor can
    // still be taken hold of.
    for (const auto& [id, where] : Handles())
        if (std::abs(p.x - where.x) <= reach && std::abs(p.y - where.y) <= reach) found = id;
    return found;
}

bool DTCurveTransformation::SelectBezierPoint(int anchor) {
    if (anchor == fSelected || anchor > Count()) return false;
    fSelected = anchor;
    return true;
}

void DTCurveTransformation::MoveHandle(int id, Vector2D to, bool mirror, bool toggle) {
    // The pieces are stored unturned, so the point is turned back first. An id of -1 must not get
    // here, and a control's id needs a selected anchor.
    const Vector2D base = Turned(to - fStart, -fBaseCurve.fAngle);
    if (id > Count())
        MoveControl(id == Count() + 2, base, mirror, toggle);
    else
        MoveAnchor(id, base);
    if (id == 0) {
        // Anchor 0 has to stay at (0, 0), so the start moves and the pieces shift back by as much,
        // which leaves the other anchors where they are in the picture. For a step of (10, 0) an
        // end at 200 becomes 190, while the first control goes from 70 to 80 and back to 70.
        for (DTBezier& piece : fBaseCurve.fBeziers)
            piece = {piece.fControl1 - base, piece.fControl2 - base, piece.fEnd - base, piece.fSmooth};
        fStart = to;
    }
    RebuildCurve();
}

// Its controls travel with it.
void DTCurveTransformation::MoveAnchor(int id, Vector2D to) {
    const Vector2D step = to - Anchor(id);
    if (id < Count()) fBaseCurve.fBeziers[id].fControl1 += step;
    if (id == 0) return;
    fBaseCurve.fBeziers[id - 1].fEnd = to;
    fBaseCurve.fBeziers[id - 1].fControl2 += step;
}

void DTCurveTransformation::MoveControl(bool leaving, Vector2D to, bool mirror, bool toggle) {
    std::vector<DTBezier>& pieces = fBaseCurve.fBeziers;
    (leaving ? pieces[fSelected].fControl1 : pieces[fSelected - 1].fControl2) = to;
    // The ends of the curve have a single control, so there is nothing to keep in line.
    if (fSelected == 0 || fSelected == Count()) return;
    DTBezier& arriving = pieces[fSelected - 1];
    // An anchor that is still as made becomes smooth at the first toggle.
    if (toggle) arriving.fSmooth = arriving.fSmooth == DTBezier::kSmooth ? DTBezier::kCorner : DTBezier::kSmooth;
    if (arriving.fSmooth != DTBezier::kSmooth) return;
    Vector2D& opposite = leaving ? arriving.fControl2 : pieces[fSelected].fControl1;
    const Vector2D arm = to - arriving.fEnd;
    // Without `mirror` the opposite control keeps its own length and only turns: an arm of (30, 0)
    // puts one that is 10 long at (-10, 0). An arm of no length has no direction, and the opposite
    // one stays.
    if (mirror)
        opposite = arriving.fEnd - arm;
    else if (arm.GetNorm() > 1e-10f)
        opposite = arriving.fEnd - arm * ((opposite - arriving.fEnd).GetNorm() / arm.GetNorm());
}

// With all controls, so that choosing an anchor does not change a layer's bounds.
DTBounds DTCurveTransformation::BezierPictureBounds() const {
    DTBounds bounds;
    if (fCurveMode == kNoCurve) return bounds;
    bounds.AddPoint(fStart);
    for (const DTBezier& piece : fBaseCurve.fBeziers)
        for (const Vector2D p : {piece.fControl1, piece.fControl2, piece.fEnd})
            bounds.AddPoint(InPicture(p));
    // Anchors are drawn as squares that reach 2 to each side at full size.
    bounds.Inset(-2, -2);
    return bounds;
}

void DTCurveTransformation::RenderBezierIntoPicture(CPicture* picture, const CRect& rect,
                                                    const DTAffine2D& view) const {
    constexpr CPixel kBezierColor{0x4080FF};
    if (fCurveMode == kNoCurve) return;
    std::vector<Vector2D> line;
    // Samples are turned already and need only the start, unlike the stored pieces, which go
    // through InPicture.
    for (const Sample& sample : fSegments)
        line.push_back(fStart + sample.point);
    DTRenderLines(line, kBezierColor.Get(), view, picture, rect);
    for (const auto& [id, where] : Handles()) {
        const bool control = id > Count();
        if (control) DTRenderLines({{where, InPicture(Anchor(fSelected))}}, kBezierColor.Get(), view, picture, rect);
        // Divided by the scale, so that handles look equally large at any zoom: at 4 an anchor
        // reaches 0.5 in the picture.
        const float half = (control ? 1.f : 2.f) / view.GetScale();
        const DTBounds square{where.x - half, where.y - half, where.x + half, where.y + half};
        DTRenderPolygon(square.GetPoints(), view, rect, FlatPainter(picture, kBezierColor, 1, kScanReplace));
    }
}
