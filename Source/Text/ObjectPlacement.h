// Puts a laid-out object into the picture, and paints it and its shadow, sharp or blurred.
#pragma once

#include "Source/Text/Geometry/FloatRenderers.h"
#include "Source/Text/TextOnCurve.h"

// In all renderers `view` leads from the picture to the target, and `rect` is the part of the target to fill.
class CObjectPlacement {
public:
    // Both are borrowed.
    CObjectPlacement(const text_parameters& parameters, const DTCurveTransformation& curve)
        : fParameters(parameters), fCurve(curve) {}
    virtual ~CObjectPlacement() = default;

    // From placement space into the picture; `centre` is the point by which a rigid letter goes along a curve.
    Vector2D TransformPoint(Vector2D p, Vector2D centre) const {
        return fCurve.Transform(fAffine.Transform(p), fAffine.Transform(centre));
    }
    PointMapping FullTransform(Vector2D centre = {}) const;
    Vector2D OneScreenPixel(float zoom) const; // in placement space

    // With the blur.
    DTBounds GetTextDisplayBounds() const { return DefocusOutsize(fTextBounds, fParameters.body); }
    DTBounds GetShadowDisplayBounds() const;

    void RenderIntoPicture(CPicture* picture, const CRect& rect, const DTAffine2D& view);
    // One of them without its opacity: the coverage, and for a body with an inside shadow the colours that both make.
    void RenderIntoLayer(bool shadow, CPicture* picture, const CRect& rect, const DTAffine2D& view);
    uint8_t CoverageAt(bool shadow, const DTAffine2D& view); // of the target's first pixel

protected:
    // The sharp object, moved by an offset in the picture.
    virtual void RenderShapes(Vector2D offset, const CRect& rect, const DTAffine2D& view, const SpanPainter& paint) = 0;
    // Due after every change.
    void TransformUpdate(const DTBounds& text_bounds);

    const text_parameters& fParameters;
    const DTCurveTransformation& fCurve;
    DTAffine2D fAffine;

private:
    // Blurred coverage, kept while the rows of a picture are asked for one by one.
    struct CachedMask {
        std::unique_ptr<CMask8> pixels;
        CRect rect, good; // where it lies in the present target, and where its blur has had all that it needs
        DTAffine2D view;

        const uint8_t* At(int32_t y, int32_t x) const { return pixels->RowPointer(y - rect.top) + (x - rect.left); }
    };
    using RowVisitor = std::function<void(int32_t y, int32_t x, int16_t count, const uint8_t* coverage)>;

    using ShadedRowVisitor =
        std::function<void(int32_t y, int32_t x, std::span<CPixel> colours, const uint8_t* coverage)>;

    static DTBounds DefocusOutsize(DTBounds bounds, const TStandardProperties& part);
    const TStandardProperties& Part(bool shadow) const { return shadow ? fParameters.shadow : fParameters.body; }
    Vector2D Offset(bool shadow) const { return shadow ? fParameters.shadow_offset : Vector2D(); }
    bool HasInsideShadow() const { return fParameters.shadow_method == kInsideShadow; }
    CRect Covered(bool shadow, const CRect& rect, const DTAffine2D& view) const;
    const CachedMask* PrepareMask(bool shadow, const CRect& area, const DTAffine2D& view);
    void ForEachRow(bool shadow, const CRect& rect, const DTAffine2D& view, const RowVisitor& visit);
    void Composite(bool shadow, CPicture* picture, const CRect& rect, const DTAffine2D& view);
    void ForEachShadedRow(const CRect& rect, const DTAffine2D& view, const ShadedRowVisitor& visit);
    void CompositeInsideShadowMask(CPicture* picture, const CRect& rect, const DTAffine2D& view);

    DTBounds fTextBounds;
    CachedMask fBodyMask, fShadowMask;
};
