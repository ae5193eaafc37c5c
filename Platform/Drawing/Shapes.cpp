/*
 * Carries out drawing calls on the current port by building a region for the shape and painting it
 * with the ink for the pen, background, pattern or inversion. Between OpenRgn and CloseRgn the
 * shared outline exists, and LineTo and frame() add to it instead of painting. CloseRgn turns what
 * was gathered into one region and goes back to painting.
 */
#include "Platform/Drawing/PortDrawing.h"
#include "Platform/Drawing/QuickDraw.h"
#include "Platform/Drawing/ShapeRegions.h"

namespace {

// Lines and frames that OpenRgn collects instead of drawing them.
struct OutlineCollector {
    // Each entry is a chain of joined line ends. It is created with its starting point, so back()
    // on a chain is valid.
    std::vector<std::vector<Point>> contours;
    Region shapes;
};
// Null except while a region is being collected; the one collector serves whichever port is
// current.
std::unique_ptr<OutlineCollector> outline;

// A frame drawn while a region is collected adds its shape to the region.
void frame(const Region& shape, const Region& border) {
    // The whole shape is combined, not its border. Exclusive-or makes a second frame inside the
    // first cut a hole.
    if (outline)
        outline->shapes = outline->shapes ^ shape;
    else
        PaintRegion(CurrentPort(), border, Ink::OfPen(CurrentPort()));
}

void paint(const Region& region) { PaintRegion(CurrentPort(), region, Ink::OfPen(CurrentPort())); }
void erase(const Region& region) { PaintRegion(CurrentPort(), region, Ink::OfBackground(CurrentPort())); }
void invert(const Region& region) { PaintRegion(CurrentPort(), region, Ink::Inverting()); }
void fill(const Region& region, const Pattern& pattern) {
    PaintRegion(CurrentPort(), region, Ink::OfPattern(CurrentPort(), pattern));
}

Region ovalOf(const Rect& r) { return RoundRectRegion(r, RectWidthOf(r), RectHeightOf(r)); }

} // namespace

void MoveTo(int h, int v) { SetPt(&CurrentPort().pnLoc, h, v); }
void Move(int dh, int dv) { MoveTo(CurrentPort().pnLoc.h + dh, CurrentPort().pnLoc.v + dv); }
void Line(int dh, int dv) { LineTo(CurrentPort().pnLoc.h + dh, CurrentPort().pnLoc.v + dv); }

// The pen moves to the new point in both modes, so the old position has to be saved first.
void LineTo(int h, int v) {
    GrafPort& port = CurrentPort();
    Point from = port.pnLoc;
    SetPt(&port.pnLoc, h, v);
    if (!outline) {
        PaintRegion(port, LineRegion(from, port.pnLoc, port.pnSize), Ink::OfPen(port));
    } else {
        auto& contours = outline->contours;
        // A pen that is not at the end of the last chain was moved in between, so a new chain
        // starts. Lines to (4, 0) and (4, 4), then MoveTo(9, 9) and another line, give two
        // contours.
        if (contours.empty() || contours.back().back() != from) contours.push_back({from});
        contours.back().push_back(port.pnLoc);
    }
}

void FrameRect(const Rect* rect) {
    Rect inside = *rect;
    Point pen = CurrentPort().pnSize;
    // If the pen is too thick for the rectangle, inside becomes all zero and nothing is cut out,
    // so the border fills the rectangle.
    InsetRect(&inside, pen.h, pen.v);
    frame(Region(*rect), Region(*rect) - Region(inside));
}
void PaintRect(const Rect* rect) { paint(Region(*rect)); }
void EraseRect(const Rect* rect) { erase(Region(*rect)); }
void InvertRect(const Rect* rect) { invert(Region(*rect)); }

void FrameOval(const Rect* rect) { FrameRoundRect(rect, RectWidthOf(*rect), RectHeightOf(*rect)); }
void PaintOval(const Rect* rect) { paint(ovalOf(*rect)); }
void FillOval(const Rect* rect, const Pattern* pattern) { fill(ovalOf(*rect), *pattern); }

void FrameRoundRect(const Rect* rect, int ovalWidth, int ovalHeight) {
    frame(RoundRectRegion(*rect, ovalWidth, ovalHeight),
          RoundRectFrame(*rect, ovalWidth, ovalHeight, CurrentPort().pnSize));
}

void FrameArc(const Rect* rect, int startAngle, int arcAngle) {
    Region border = RoundRectFrame(*rect, RectWidthOf(*rect), RectHeightOf(*rect), CurrentPort().pnSize);
    // Only the curved band within the sector is painted, not the straight sides of the wedge.
    paint(border & SectorRegion(*rect, startAngle, arcAngle));
}
void PaintArc(const Rect* rect, int startAngle, int arcAngle) {
    paint(ovalOf(*rect) & SectorRegion(*rect, startAngle, arcAngle));
}

// Draws no line from the last point back to the first; the pen stays at the last point.
void FramePoly(PolyHandle polygon) {
    const auto& points = polygon->points;
    if (points.empty()) return;
    MoveTo(points[0].h, points[0].v);
    for (size_t i = 1; i < points.size(); ++i)
        LineTo(points[i].h, points[i].v);
}

void OpenRgn() { outline = std::make_unique<OutlineCollector>(); }

// Each chain is closed from its last point to its first by PolygonRegion. Without a matching
// OpenRgn the region is left as it was.
void CloseRgn(RgnHandle region) {
    if (!outline) return;
    *region = PolygonRegion(outline->contours) ^ outline->shapes;
    outline.reset();
}

void FrameRgn(RgnHandle region) {
    // Works on a copy, because the original is still needed for the subtraction and must not
    // shrink.
    Region inside = *region;
    InsetRgn(&inside, CurrentPort().pnSize.h, CurrentPort().pnSize.v);
    frame(*region, *region - inside);
}
void PaintRgn(RgnHandle region) { paint(*region); }
void EraseRgn(RgnHandle region) { erase(*region); }
void InvertRgn(RgnHandle region) { invert(*region); }
void FillRgn(RgnHandle region, const Pattern* pattern) { fill(*region, *pattern); }
