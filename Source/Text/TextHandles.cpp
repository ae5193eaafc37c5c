// Scaling, slanting and turning a text, also by the handles of its bounds, and bending its curve.
#include "Source/Dialogs/Cursors.h"
#include "Source/Document/Picture.h"
#include "Source/Document/Undo/UndoStep.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Shapes/ShapeEdit.h"
#include "Source/Text/TextLayer.h"
#include "Source/Text/TextMask.h"
#include "Source/Text/TextPanel.h"
#include "Source/Text/TextPlacement.h"
#include "Source/Text/TextTokens.h"
#include "Source/Text/TextTool.h"
#include "Source/Text/TextUndo.h"

#include <numbers>
#include <utility>

namespace {

constexpr double kTurn = 2 * std::numbers::pi;

// A share of 0.5 marks a direction in which the handle does nothing. The comparison with it is
// exact, which holds because the table below writes the same constant.
struct BoxHandle {
    Vector2D anchor; // what stays, in shares of the bounds
    int cursor;

    bool across() const { return anchor.x != 0.5f; }
    bool upright() const { return anchor.y != 0.5f; }
};
// Each handle lies opposite its anchor: entry 0 keeps the right top and so is the left bottom one.
// Corners have even numbers and sides odd ones, which text_handle_down relies on to choose between
// turning and slanting.
constexpr BoxHandle kHandles[] = {{{1, 0}, kScaleLeftBottomCursor},  {{1, 0.5f}, kScaleWidthCursor},
                                  {{1, 1}, kScaleLeftTopCursor},     {{0.5f, 1}, kScaleHeightCursor},
                                  {{0, 1}, kScaleRightTopCursor},    {{0, 0.5f}, kScaleWidthCursor},
                                  {{0, 0}, kScaleRightBottomCursor}, {{0.5f, 0}, kScaleHeightCursor}};

Vector2D PlaceIn(const Rect& r, Vector2D share) {
    return {std::lerp(r.left * 1.f, r.right * 1.f, share.x), std::lerp(r.top * 1.f, r.bottom * 1.f, share.y)};
}

// Brings an angle into one turn from 0 upwards: for minus a quarter turn floor gives -1, and the
// result is three quarters.
float WithinTurn(double angle) { return static_cast<float>(angle - kTurn * std::floor(angle / kTurn)); }

// The size is the sum of a part for the width and one for the height.
void Stretch(text_parameters& p, Vector2D factors) {
    // A size of 20 with ratio 0.5 is 10 wide and 10 high; factors of 2 and 1 make that 20 and 10,
    // so the size becomes 30 and the ratio 2/3. A negative factor mirrors its part.
    const float width = p.point_size * p.ratio * factors.x, height = p.point_size * (1 - p.ratio) * factors.y;
    p.point_size = width + height;
    p.ratio = width / p.point_size;
}

void Track(const DocEvent& e, int cursor, const std::function<void(Vector2D)>& step) {
    Tessary::Umbrane::CCursor::set_cursor(cursor);
    follow_pointer(
        e, {.snap = true}, [&](fixed_pair place) { step(FromFixed(place)); }, nullptr);
}

} // namespace

// A step that would flatten the text, or that has divided by 0, is passed over.
void CText::DragTo(const text_parameters& wanted) {
    constexpr float kThinnest = 0.01f;
    const Rect before = fLayer->bounds;
    const float width = wanted.point_size * wanted.ratio;
    // Width and height are tested apart, as one of them can vanish while their sum is still large.
    if (is_within(width, kThinnest) || is_within(wanted.point_size - width, kThinnest)) return;
    if (!SetParameters(wanted)) return;
    update_text_state(fLayer);
    RedrawChange(before, true);
}

void CText::AdjustDown(const DocEvent& e, int number) {
    const BoxHandle handle = kHandles[number];
    // Each step starts from the text as it was at the press. Building on the step before would
    // pile up the rounding of the centre, and dragging back would not restore the text.
    const text_parameters first = fParameters;
    const Vector2D anchor = PlaceIn(fLayer->bounds, handle.anchor), from = FromFixed(picture_place(e)) - anchor;
    const bool narrow = RectWidthOf(fLayer->bounds) <= RectHeightOf(fLayer->bounds);
    Track(e, handle.cursor, [&](Vector2D p) {
        // The factor is the pointer's distance from the anchor over that at the press: with the
        // anchor at 100 and the press at 200, 250 gives 1.5. A press level with the anchor gives 1
        // instead of dividing by 0.
        Vector2D f{handle.across() && from.x != 0 ? (p.x - anchor.x) / from.x : 1,
                   handle.upright() && from.y != 0 ? (p.y - anchor.y) / from.y : 1};
        // With shift a corner uses one factor for both directions, the height's in a narrow box
        // and the width's otherwise. copysign leaves each direction its own mirroring.
        if (handle.across() && handle.upright() && e.modifiers & shiftKey)
            f = narrow ? Vector2D{std::copysign(f.y, f.x), f.y} : Vector2D{f.x, std::copysign(f.x, f.y)};
        text_parameters now = first;
        // The centre is scaled about the anchor too; otherwise the edge opposite the handle would
        // drift away.
        now.centre = anchor + Vector2D{(first.centre.x - anchor.x) * f.x, (first.centre.y - anchor.y) * f.y};
        Stretch(now, f);
        DragTo(now);
    });
}

void CText::SkewDown(const DocEvent& e, int number) {
    const BoxHandle handle = kHandles[number];
    const text_parameters first = fParameters;
    const Vector2D anchor = PlaceIn(fLayer->bounds, handle.anchor), from = FromFixed(picture_place(e)) - anchor;
    Track(e, handle.across() ? kSlantUpwardsCursor : kSlantSidewaysCursor, [&](Vector2D p) {
        const Vector2D to = p - anchor, step = to - from, centre = first.centre - anchor;
        text_parameters now = first;
        // The centre moves by its share of the way: halfway between anchor and handle, it goes
        // half as far as the pointer.
        now.centre += step * (handle.across() ? centre.x / from.x : centre.y / from.y);
        if (handle.across()) {
            const float lengths = to.GetNorm() * from.GetNorm();
            const float sine = Determinant(to, from) / lengths, cosine = (to.x * from.x + to.y * from.y) / lengths;
            now.angle = WithinTurn(first.angle + std::asin(sine));
            // Taking the tangent of the turn from the slant keeps the uprights in their direction
            // while the line of writing turns. Moving the handle from {100, 0} to {100, 100} off
            // the anchor makes the width 1.41 times and the height 0.71 times what it was.
            now.slant -= sine / cosine;
            Stretch(now, {to.GetNorm() / from.GetNorm(), cosine});
        } else {
            // The sign of from.y serves both edges: 25 to the right changes the slant by 0.5 for a
            // handle 50 below the anchor, and by -0.5 for one 50 above it.
            now.slant += step.x / from.y;
            Stretch(now, {1, to.y / from.y});
        }
        DragTo(now);
    });
}

void CText::RotateDown(const DocEvent& e) {
    constexpr double kSnap = kTurn / 8;
    const text_parameters first = fParameters;
    const Vector2D pivot = PlaceIn(fLayer->bounds, {0.5f, 0.5f});
    // Places count downwards but angles count against the clock, hence the swapped order for y.
    const auto bearing = [pivot](Vector2D p) { return std::atan2(pivot.y - p.y, p.x - pivot.x); };
    const float pressed = bearing(FromFixed(picture_place(e)));
    const bool with_curve = first.curve_mode != kNoCurve && (e.modifiers & kToolModifiers) != shiftKey;
    Track(e, kRotateCursor, [&](Vector2D p) {
        double angle = first.angle + bearing(p) - pressed;
        // The resulting angle snaps, not the turn since the press: 50 degrees becomes 45 and 70
        // becomes 90.
        if (e.modifiers & shiftKey) angle = std::round(angle / kSnap) * kSnap;
        text_parameters now = first;
        now.angle = WithinTurn(angle);
        now.centre = pivot + Turned(first.centre - pivot, angle - first.angle);
        // This has to come before DragTo, while fParameters still has the angle of the step
        // before: the curve turns by the difference, so going from 30 to 40 degrees turns it by
        // 10.
        if (with_curve) fCurveTransform.RotateCurve(now.angle - fParameters.angle);
        DragTo(now);
    });
}

// Along a curve the letters follow its way from end to end.
void transform_text(text_cruiser* item, const DTAffine2D& change) {
    constexpr double kNoTurn = 1e-6;
    add_undo_text_parameters(item);
    add_undo_text_curve_parameters(item);
    text_parameters moved = item->text->Parameters();
    DTCurve curve = item->text->GetCurve();
    const bool on_curve = moved.curve_mode != kNoCurve && !curve.fBeziers.empty();
    const Vector2D way = on_curve ? Turned(curve.fBeziers.back().fEnd, curve.fAngle) : Vector2D();
    // On a curve the angle comes from the line between its two ends, with y negated because places
    // count downwards.
    const double stood = on_curve ? std::atan2(-way.y, way.x) : moved.angle;
    // Subtracting where the origin lands removes the shift, so directions and lengths change
    // without being moved.
    const auto changed = [&](Vector2D v) { return change.Transform(v) - change.Transform({}); };

    DTMasterAffine2D form = letter_form(moved, moved.point_size);
    form.angle = stood;
    DTAffine2D letters;
    letters.Master(form);
    const Vector2D across = changed({letters.a, letters.b});
    // A norm has no sign, so that of a mirrored width is put back from the old values.
    const float width = std::copysign(across.GetNorm(), moved.point_size * moved.ratio);
    // Dividing by the signed width undoes the mirroring before the angle is taken. remainder picks
    // the shorter way round: from 170 to -170 degrees is a turn of 20, not -340.
    double turn = std::remainder(std::atan2(-across.y / width, across.x / width) - stood, kTurn);
    if (std::abs(turn) < kNoTurn) turn = 0;
    // Turned back by the new angle, the upright stroke has its lean in x and its height in y,
    // ready to be split into slant and size.
    const Vector2D upright = Turned(changed({letters.c, letters.d}), -stood - turn);

    // Width and height add up to the size, as in Stretch: 30 wide and 20 high give 50 and a ratio
    // of 0.6.
    moved.point_size = width + upright.y;
    moved.ratio = width / moved.point_size;
    moved.slant = upright.x / upright.y;
    moved.angle = WithinTurn(moved.angle + turn);
    moved.centre = change.Transform(moved.centre);
    moved.shadow_offset = changed(moved.shadow_offset);
    for (TStandardProperties* part : {&moved.body, &moved.shadow}) {
        part->blur *= change.GetScale();
        if (part->blur > 0) part->direction = WithinTurn(part->direction - turn);
    }
    const float turned = on_curve ? WithinTurn(curve.fAngle + turn) : curve.fAngle;
    const auto on_page = [&](Vector2D p) {
        // The points are kept as if the curve's angle were 0. They are turned onto the page,
        // changed there, and turned back by the new angle.
        return on_curve ? Turned(changed(Turned(p, curve.fAngle)), -turned) : p * change.GetScale();
    };
    for (DTBezier& piece : curve.fBeziers)
        piece = {on_page(piece.fControl1), on_page(piece.fControl2), on_page(piece.fEnd), piece.fSmooth};
    curve.fAngle = turned;
    item->text->SetParameters(moved);
    // SetCurve starts from the parameters the text has at that moment and replaces centre and
    // offset, so the new ones must be set before it.
    item->text->SetCurve(curve, moved.centre);
    if (item->selected) update_text_state(item);
}

void text_handle_down(text_cruiser* item, const DocEvent& e, int handle) {
    CText& text = *item->text;
    const text_stand before(*item);
    const float curve_angle = text.GetCurve().fAngle;
    begin_item_edit(token_text_parameter_change);
    add_undo_text_parameters(item);
    add_undo_text_curve_parameters(item);
    // The step is complete before the drag begins, so one undo takes back the whole drag, however
    // many steps of the pointer it had.
    done_with_undo();
    // Plain drags scale. With the command key the sides slant and the corners turn.
    if (!(e.modifiers & cmdKey))
        text.AdjustDown(e, handle);
    else
        handle % 2 ? text.SkewDown(e, handle) : text.RotateDown(e);
    take_mask_along(*item, before);
    rec_text_parameter_change(item);
    // The curve's angle is compared with the one at the press, so its change is recorded when the
    // drag has turned it.
    if (text.GetCurve().fAngle != curve_angle) rec_text_curve_change(item);
}

bool CText::MoveCPDown(const DocEvent& e) {
    constexpr float kJitter = 3;
    if (fLayer->flags & (kCruiserHidden | kCruiserLocked)) return false;
    const Vector2D pressed = FromFixed(picture_place(e));
    const float zoom = zoom_of(*e.canvas);
    const int id = fCurveTransform.FindHandle(pressed, zoom);
    if (fCurveTransform.SelectBezierPoint(id)) RedrawChange(fLayer->bounds, true);
    const uint32_t keys = e.modifiers & kToolModifiers;
    const bool whole = id < 0;
    // A press beside the handles takes the whole curve, but needs command or control and a place
    // within the bounds.
    if (whole && !(keys & (cmdKey | controlKey) && PtInRect(e.docPoint, &fLayer->bounds))) return false;

    const text_stand first(*fLayer);
    bool moved = false;
    const auto step = [&](fixed_pair place) {
        const Vector2D p{std::round(FromFixed(place).x), std::round(FromFixed(place).y)};
        // Distances are measured on the screen: at a zoom of 2, 1.5 pixels of the picture make up
        // the 3. Once moved, the test is skipped, so the curve can also be brought back to its
        // start.
        if (!moved && is_within((p.x - pressed.x) * zoom, kJitter) && is_within((p.y - pressed.y) * zoom, kJitter))
            return;
        const bool is_first = !std::exchange(moved, true);
        // Remembered at the first real movement, before the curve changes, so a mere click on a
        // handle doesn't get here.
        if (is_first) remember_text_curve(fLayer);
        const Rect before = fLayer->bounds;
        // A copy is edited, because SetCurve refuses unsound curves and the text then keeps the
        // one it has.
        DTCurveTransformation edited = fCurveTransform;
        // The last argument is true for the first moving step at most; otherwise command or
        // control would act anew with each movement.
        if (!whole) edited.MoveHandle(id, p, keys == shiftKey, is_first && (keys == cmdKey || keys == controlKey));
        SetCurve(edited.GetCurve(), whole ? p : edited.GetCenter());
        RedrawChange(before, true);
    };
    follow_pointer(e, {}, step, nullptr);
    if (moved) {
        take_mask_along(*fLayer, first);
        rec_text_curve_change(fLayer);
    }
    return true;
}
