// Contours and ovals drawn into pictures and masks. Methods are those of ScanLineCombine.h; opacities are 16.16.
#pragma once

#include "RIPLib/Source/Raster/PictureBuffers.h"
#include "Source/Document/Outlines/OutlineShape.h"
#include "Source/Document/Outlines/ScanConverter.h"

// In the contour's colour and opacity.
void RenderShapeIntoPicture(CScanConverterBase* sc, const CShape* shape, int16_t method, const CAffine2D* xf,
                            CPicture* picture, const CRect* clip);
// Adds to what the mask holds.
void RenderShapeIntoMask8(CScanConverterBase* sc, const CShape* shape, const CAffine2D* xf, CMask8* mask,
                          const CRect* clip);
// The upright oval in the transformed bounds.
void RenderOvalIntoPicture(CScanConverterBase* sc, const CBounds* bounds, CPixel colour, Fixed opacity, int16_t method,
                           const CAffine2D* xf, CPicture* picture, const CRect* clip);

// The edges alone, counted from the area's corner.
void ShapeSegments(CScanConverterBase* sc, CBezierEvaluator* ev, const CShape* shape, const CAffine2D* xf,
                   const CRect* area);
void OvalSegments(CScanConverterBase* sc, const CBounds* bounds, const CAffine2D* xf, const CRect* area);

// Span procedures and their contexts.
struct PictureSpans {
    CPicture* target;
    CPixel colour;
    Fixed opacity;
    int16_t method;
};
void scanproc(void* picture_spans, int32_t y, int32_t x, int32_t count, Fixed* coverage);
struct MaskSpans {
    CMask8* target;
    Fixed opacity;
};
void scanprocmask8(void* mask_spans, int32_t y, int32_t x, int32_t count, Fixed* coverage);

// A mask value moves towards 255 by the covered part of what is left.
void composite_mask8(Fixed opacity, uint8_t* row, const Fixed* coverage, int32_t count);
uint8_t mixmask8(uint8_t value, Fixed coverage);
