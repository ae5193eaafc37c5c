/*
 * Keeps a layer mask on its letters when the text is changed. A text_stand has to be made before
 * the change and handed to take_mask_along after it, which makes a second one and compares the
 * two. Each way of following builds a pair of maps from one common space, to the old letters and
 * to the new, and gives both to transform_layer_mask.
 */
#include "Source/Text/TextMask.h"

#include "Source/CanvasOps/MaskTransform.h"
#include "Source/Text/TextLayer.h"
#include "Source/Text/TextPlacement.h"

namespace {

// Leads from one letter's own places to the page.
DTAffine2D letters_on_page(const text_parameters& p) {
    DTMasterAffine2D form = letter_form(p, p.point_size);
    form.translation[0] = p.centre.x;
    form.translation[1] = p.centre.y;
    DTAffine2D map;
    map.Master(form);
    return map;
}

place_map places_by(const DTAffine2D& m) {
    return [m](Place at) { return Place{m.a * at.x + m.c * at.y + m.e, m.b * at.x + m.d * at.y + m.f}; };
}

place_map places_by(const text_stand& turned) {
    // The axes turn about the start: at a quarter turn (10, 0) lands at the start plus (0, -10).
    return [start = turned.parameters.centre, cosine = std::cos(turned.curve.fAngle),
            sine = std::sin(turned.curve.fAngle)](Place at) {
        return Place{start.x + cosine * at.x + sine * at.y, start.y + cosine * at.y - sine * at.x};
    };
}

place_map shares_of(const DTBounds& box) {
    // A share of (0.5, 0.5) is the middle of the box, whatever its size.
    return [box](Place at) {
        return Place{std::lerp(box.left, box.right, at.x), std::lerp(box.top, box.bottom, at.y)};
    };
}

void move_with_letters(text_cruiser& item, const text_parameters& before, const text_parameters& now) {
    const DTAffine2D from = letters_on_page(before), to = letters_on_page(now);
    if (from != to) transform_layer_mask(item, places_by(from), places_by(to));
}

// Letters that grow move on along their curve, which may get longer: the mask keeps its share of their bounds.
void move_with_curve(text_cruiser& item, const text_stand& before, const text_stand& now) {
    const auto size = [](const text_parameters& p) { return std::tuple(p.point_size, p.ratio, p.slant); };
    const auto end = [](const DTCurve& c) { return c.fBeziers.empty() ? Vector2D() : c.fBeziers.back().fEnd; };
    const bool moved = before.parameters.centre != now.parameters.centre || before.curve.fAngle != now.curve.fAngle;
    // True for a shorter curve as well. Bent or turned curves don't count: when only their end
    // moves, neither branch below runs and the mask stays.
    const bool longer = before.curve.IsAsMade() && now.curve.IsAsMade() && end(before.curve) != end(now.curve);
    // Growth goes first, because the new bounds already contain any move made along with it.
    if (longer || size(before.parameters) != size(now.parameters))
        transform_layer_mask(item, shares_of(before.letters), shares_of(now.letters));
    else if (moved && end(before.curve) == end(now.curve))
        transform_layer_mask(item, places_by(before), places_by(now));
}

} // namespace

text_stand::text_stand(const text_cruiser& item)
    : parameters(item.text->Parameters()), curve(item.text->GetCurve()),
      letters(item.text->Placement().GetTextDisplayBounds()), line_length(item.text->Placement().LineLength()) {}

void take_mask_along(text_cruiser& item, const text_stand& before) {
    const text_stand now(item);
    const bool had_curve = before.parameters.curve_mode != kNoCurve, has_curve = now.parameters.curve_mode != kNoCurve;
    // Between a straight line and a curve there is no common map, so the mask stays where it is.
    if (!item.layer_mask || had_curve != has_curve) return;
    has_curve ? move_with_curve(item, before, now) : move_with_letters(item, before.parameters, now.parameters);
    item.SetCacheDirty(true);
    item.text->RedrawFloater();
}
