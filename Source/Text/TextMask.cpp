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

} // namespace

void take_mask_along(text_cruiser& item, const text_parameters& before) {
    const text_parameters& now = item.text->Parameters();
    const DTAffine2D from = letters_on_page(before), to = letters_on_page(now);
    const double area = double{from.a} * from.d - double{from.b} * from.c;
    if (!item.layer_mask || from == to || area == 0 || before.curve_mode != kNoCurve || now.curve_mode != kNoCurve)
        return;
    transform_layer_mask(item, [&](Place at) {
        const double x = at.x - from.e, y = at.y - from.f;
        const double u = (from.d * x - from.c * y) / area, v = (from.a * y - from.b * x) / area;
        return Place{to.a * u + to.c * v + to.e, to.b * u + to.d * v + to.f};
    });
    item.SetCacheDirty(true);
    item.text->RedrawFloater();
}
