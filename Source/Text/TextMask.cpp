#include "Source/Text/TextMask.h"

#include "Source/CanvasOps/MaskTransform.h"
#include "Source/Text/TextLayer.h"

namespace {

// Leads from one letter's own places to the page.
DTAffine2D letters_on_page(const text_parameters& p) {
    DTAffine2D map;
    map.Master({.scaleX = p.ratio,
                .scaleY = 1 - p.ratio,
                .slant = p.slant,
                .scale = p.point_size,
                .angle = p.angle,
                .translation = {p.centre.x, p.centre.y}});
    return map;
}

place_map places_by(const DTAffine2D& m) {
    return [m](Place at) { return Place{m.a * at.x + m.c * at.y + m.e, m.b * at.x + m.d * at.y + m.f}; };
}

} // namespace

void take_mask_along(text_cruiser& item, const text_parameters& before) {
    const text_parameters& now = item.text->Parameters();
    const DTAffine2D from = letters_on_page(before), to = letters_on_page(now);
    if (!item.layer_mask || from == to || before.curve_mode != kNoCurve || now.curve_mode != kNoCurve) return;
    transform_layer_mask(item, places_by(from), places_by(to));
    item.SetCacheDirty(true);
    item.text->RedrawFloater();
}
