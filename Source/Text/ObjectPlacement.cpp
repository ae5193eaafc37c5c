/*
 * Paints a laid-out object and its shadow, sharp ones straight from the shape renderer and blurred
 * ones by way of 8-bit coverage masks. Covered finds the area to fill, PrepareMask renders and
 * blurs the coverage for it, ForEachRow hands that out row by row, and the compositing and layer
 * functions turn the rows into pixels. Body and shadow each keep one mask between calls, so that a
 * picture can be asked for in single rows without blurring anew for each.
 */
#include "Source/Text/ObjectPlacement.h"

#include "Source/Text/TextCombine.h"

namespace {

// The blur of one part in the view's pixels: a blur of 4 seen at scale 2 has radius 8, and none
// goes beyond 1000.
struct Blur {
    // A view that turns the picture turns the way of a motion blur too.
    explicit Blur(const TStandardProperties& part, const DTAffine2D& view = {})
        : radius(DoubleToFixed(std::min(part.blur * view.GetScale(), kWidest))),
          angle(DoubleToFixed(part.direction + std::atan2(view.b, view.a))), motion(part.blur_method != kDefocusBlur) {
        // The spread stays 0 here, so bounds and masks aren't widened, and Apply leaves the mask
        // as it is.
        if (radius <= 0) return;
        if (motion)
            CMask8::MotionBlurSidebearing(radius, angle, across, down);
        else
            across = down = CMask8::DefocusSidebearing(radius);
    }
    void Apply(CMask8& mask) const {
        if (radius > 0) motion ? mask.MotionBlur(radius, angle) : mask.Defocus(radius);
    }

    static constexpr float kWidest = 1000;
    Fixed radius, angle;
    bool motion;
    int16_t across = 0, down = 0; // how far it spreads
};

bool IsEmpty(const CRect& r) { return r.Width() <= 0 || r.Height() <= 0; }

} // namespace

// The mapping holds `this`: it must not outlive the object, and it follows later changes of
// fAffine.
PointMapping CObjectPlacement::FullTransform(Vector2D centre) const {
    return [this, centre](Vector2D p) { return TransformPoint(p, centre); };
}

// Takes the length that a unit along each axis has on the screen and inverts it: 2 picture units
// at zoom 2 give 0.25. The floor of 1e-4 keeps a collapsed axis from dividing by zero. The curve
// isn't counted.
Vector2D CObjectPlacement::OneScreenPixel(float zoom) const {
    const auto size = [zoom](Vector2D unit) { return 1 / std::max(unit.GetNorm() * zoom, 1e-4f); };
    return {size({fAffine.a, fAffine.b}), size({fAffine.c, fAffine.d})};
}

// The masks must go, because PrepareMask compares only views and would otherwise hand out the
// former shapes.
void CObjectPlacement::TransformUpdate(const DTBounds& text_bounds) {
    fTextBounds = text_bounds;
    fBodyMask = {};
    fShadowMask = {};
}

// No view is passed to Blur, so the spread is in picture units; Covered puts the widened bounds
// through the view afterwards.
DTBounds CObjectPlacement::DefocusOutsize(DTBounds bounds, const TStandardProperties& part) {
    const Blur blur(part);
    bounds.Inset(-blur.across, -blur.down);
    return bounds;
}

DTBounds CObjectPlacement::GetShadowDisplayBounds() const {
    DTBounds bounds = DefocusOutsize(fTextBounds, fParameters.shadow);
    bounds.Translate(fParameters.shadow_offset);
    return bounds;
}

// An inside shadow lies on the body.
CRect CObjectPlacement::Covered(bool shadow, const CRect& rect, const DTAffine2D& view) const {
    const DTBounds bounds = shadow && !HasInsideShadow() ? GetShadowDisplayBounds() : GetTextDisplayBounds();
    CRect area = view.TransformBounds(bounds).ConvertToRect();
    area.Intersect(rect);
    return area;
}

// Null when memory is short.
const CObjectPlacement::CachedMask* CObjectPlacement::PrepareMask(bool shadow, const CRect& area,
                                                                  const DTAffine2D& view) {
    constexpr int32_t kRowsAhead = 64;
    CachedMask& mask = shadow ? fShadowMask : fBodyMask;
    const Vector2D shift{std::round(view.e - mask.view.e), std::round(view.f - mask.view.f)};
    // A view moved by whole pixels gives the same coverage in another place, so the rectangles
    // move and the pixels stay. When f falls by 1, rows 0 to 64 of the mask become rows -1 to 63.
    // Rectangles and view have to change together.
    if (mask.pixels && mask.view.Translated(shift) == view) {
        for (CRect* r : {&mask.rect, &mask.good})
            r->Translate({static_cast<int32_t>(shift.x), static_cast<int32_t>(shift.y)});
        mask.view = view;
        if (area.Inside(mask.good)) return &mask;
    }
    const Blur blur(Part(shadow), view);
    mask.view = view;
    mask.good = area;
    // A single row is taken for the first of many. Asked for row 10, the good area runs from 10 up
    // to 75, and rows 11 to 74 then come without a new render.
    if (area.Height() == 1) mask.good.bottom += kRowsAhead;
    mask.rect = mask.good;
    // Blur at an edge draws on pixels beyond it. With a spread of 6, columns 0 to 100 need a mask
    // from -6 to 106; its rim lacks neighbours of its own and stays outside `good`.
    mask.rect.Inset(-blur.across, -blur.down);
    mask.pixels = IsEmpty(mask.rect) ? nullptr : std::make_unique<CMask8>(&mask.rect);
    // Pixels are dropped on failure, so that the next call tries again instead of finding a mask
    // to reuse.
    if (!mask.pixels || !mask.pixels->RowPointer(0)) return mask.pixels.reset(), nullptr;
    mask.pixels->Fill(0);
    RenderShapes(Offset(shadow), {0, 0, mask.rect.Height(), mask.rect.Width()}, view.From(mask.rect),
                 MaskPainter(mask.pixels.get()));
    blur.Apply(*mask.pixels);
    return &mask;
}

// An inside shadow is the part of the body that its moved copy leaves bare.
void CObjectPlacement::ForEachRow(bool shadow, const CRect& rect, const DTAffine2D& view, const RowVisitor& visit) {
    const CRect area = Covered(shadow, rect, view);
    if (IsEmpty(area)) return;
    const bool inside = shadow && HasInsideShadow();
    const CachedMask* mask = PrepareMask(shadow, area, view);
    // The two calls fill different members, so the first pointer stays good.
    const CachedMask* body = inside ? PrepareMask(false, area, view) : mask;
    if (!mask || !body) return;
    std::vector<uint8_t> bare(inside ? area.Width() : 0);
    for (int32_t y = area.top; y < area.bottom; ++y) {
        const uint8_t *row = mask->At(y, area.left), *body_row = body->At(y, area.left);
        // Shadow coverage 128 on body coverage 128 leaves (127 * 128 + 127) / 255 = 64; the 127
        // rounds to nearest. `bare` is overwritten for each row, so a visitor must not keep its
        // pointer.
        for (size_t x = 0; x < bare.size(); ++x)
            bare[x] = static_cast<uint8_t>(((UINT8_MAX - row[x]) * body_row[x] + 127) / UINT8_MAX);
        visit(y, area.left, static_cast<int16_t>(area.Width()), inside ? bare.data() : row);
    }
}

void CObjectPlacement::Composite(bool shadow, CPicture* picture, const CRect& rect, const DTAffine2D& view) {
    const TStandardProperties& part = Part(shadow);
    if (part.opacity == 0) return;
    const CPixel colour(part.colour);
    const int16_t method = convert_composite_method(part.method);
    // A sharp part needs no mask, and so no memory for one.
    if (part.blur == 0)
        return RenderShapes(Offset(shadow), rect, view, FlatPainter(picture, colour, part.opacity, method));
    ForEachRow(shadow, rect, view, [&](int32_t y, int32_t x, int16_t count, const uint8_t* coverage) {
        composite_flat_color8(method, FixedOpacity(part.opacity), picture->RowPointer(y) + x, colour, coverage, count);
    });
}

// The whole body is shaded, and gets its colour back where its moved copy covers it.
void CObjectPlacement::ForEachShadedRow(const CRect& rect, const DTAffine2D& view, const ShadedRowVisitor& visit) {
    const TStandardProperties &body = fParameters.body, &shadow = fParameters.shadow;
    const CRect area = Covered(false, rect, view);
    // `lit` is prepared for the body's area, the same that ForEachRow works out below, so each
    // visited pixel lies within it. ForEachRow(false) touches only the body's mask and leaves this
    // one valid.
    const CachedMask* lit = IsEmpty(area) ? nullptr : PrepareMask(true, area, view);
    if (!lit) return;
    std::vector<CPixel> row;
    ForEachRow(false, rect, view, [&](int32_t y, int32_t x, int16_t count, const uint8_t* coverage) {
        // The order matters: body colour, shadow over all of it, then body colour again by the
        // moved copy's coverage. Where that is 255 the plain body colour returns, where it is 0
        // the shade stays.
        row.assign(count, CPixel(body.colour));
        composite_overlay_flat_color(convert_composite_method(shadow.method), FixedOpacity(shadow.opacity), row.data(),
                                     CPixel(shadow.colour), count);
        composite_flat_color8(kScanReplace, kFixedOne, row.data(), CPixel(body.colour), lit->At(y, x), count);
        visit(y, x, row, coverage);
    });
}

// The colours already contain the shadow with its own opacity, so one pass with the body's method
// and opacity lays down both.
void CObjectPlacement::CompositeInsideShadowMask(CPicture* picture, const CRect& rect, const DTAffine2D& view) {
    const TStandardProperties& body = fParameters.body;
    ForEachShadedRow(rect, view, [&](int32_t y, int32_t x, std::span<CPixel> colours, const uint8_t* coverage) {
        composite_scan8(convert_composite_method(body.method), FixedOpacity(body.opacity), picture->RowPointer(y) + x,
                        colours.data(), coverage, static_cast<int16_t>(colours.size()));
    });
}

// The shadow goes first, so that the body lies over it.
void CObjectPlacement::RenderIntoPicture(CPicture* picture, const CRect& rect, const DTAffine2D& view) {
    if (HasInsideShadow()) return CompositeInsideShadowMask(picture, rect, view);
    if (fParameters.shadow_method != kNoShadow) Composite(true, picture, rect, view);
    Composite(false, picture, rect, view);
}

void CObjectPlacement::RenderIntoLayer(bool shadow, CPicture* picture, const CRect& rect, const DTAffine2D& view) {
    // The top byte holds what is not covered: coverage 200 with colour 0x112233 gives 0x37112233,
    // as 255 - 200 is 0x37.
    const auto put = [](CPixel& pixel, uint8_t coverage, uint32_t colour) {
        const uint32_t clear = UINT8_MAX - coverage;
        pixel.Put(clear << 24 | (colour & 0xFFFFFF));
    };
    if (!shadow && HasInsideShadow())
        return ForEachShadedRow(rect, view, [&](int32_t y, int32_t x, std::span<CPixel> colours, const uint8_t* at) {
            for (size_t i = 0; i < colours.size(); ++i)
                put(picture->RowPointer(y)[x + i], at[i], colours[i].Get());
        });
    // An inside shadow can't take this way even when sharp, since it is worked out from two masks.
    if (Part(shadow).blur == 0 && !(shadow && HasInsideShadow()))
        return RenderShapes(Offset(shadow), rect, view, LayerPainter(picture));
    ForEachRow(shadow, rect, view, [&](int32_t y, int32_t x, int16_t count, const uint8_t* coverage) {
        CPixel* row = picture->RowPointer(y) + x;
        // Each pixel gets its own colour back, so only the top byte changes; pixels outside the
        // covered area aren't touched.
        for (int i = 0; i < count; ++i)
            put(row[i], coverage[i], row[i].Get());
    });
}

// The view has to bring the wanted point to pixel 0, 0. The result stays 0 where nothing is
// covered or no mask could be made.
uint8_t CObjectPlacement::CoverageAt(bool shadow, const DTAffine2D& view) {
    uint8_t found = 0;
    ForEachRow(shadow, {0, 0, 1, 1}, view, [&](int32_t, int32_t, int16_t, const uint8_t* at) { found = *at; });
    return found;
}
