// Float outlines and quadrilaterals as pixels. A mapping leads into the picture, a view from there into the target.
#pragma once

#include "RIPLib/Source/Raster/PictureBuffers.h"
#include "Source/Text/Geometry/FloatOutline.h"

// Takes the 16.16 coverage of a run of the target's pixels.
using SpanPainter = std::function<void(int32_t y, int32_t x, int16_t count, const Fixed* coverage)>;

// Methods are those of ScanLineCombine.h. Targets are borrowed.
SpanPainter FlatPainter(CPicture* target, CPixel colour, float opacity, int16_t method);
SpanPainter LayerPainter(CPicture* target); // makes the pixels opaque and leaves their colour
SpanPainter MaskPainter(CMask8* target);

// All contours in one pass, so that strokes which overlap cover once. The area is the part of the target to fill.
void DTRenderShapes(std::span<const DTShape> contours, const PointMapping& map, const DTAffine2D& view,
                    const CRect& area, const SpanPainter& paint);
void DTRenderPolygon(std::span<const Vector2D> corners, const DTAffine2D& view, const CRect& clip,
                     const SpanPainter& paint);
// A frame inside the box, whose bars are so wide.
void DTRenderHollowRect(const DTBounds& box, Vector2D bars, const PointMapping& map, const DTAffine2D& view,
                        const CRect& clip, const SpanPainter& paint);
// One pixel thick, through all points.
void DTRenderLines(std::span<const Vector2D> points, uint32_t colour, const DTAffine2D& view, CPicture* target,
                   const CRect& clip);

// The box as a mapping bends it: a polygon that is true to a quarter of a pixel at that zoom.
std::vector<Vector2D> TransformedOutline(const DTBounds& box, const PointMapping& map, float zoom);

inline Fixed FixedOpacity(float opacity) { return static_cast<Fixed>(opacity * kFixedOne + 0.5f); }
