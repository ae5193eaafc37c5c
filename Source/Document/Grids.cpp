/*
 * Draws the drawing, layout and golden grids over one band of a window's pixels. render_grid first
 * gathers the lines of the grids that are on, in picture coordinates, then BandDrawing maps each
 * to the window and strokes it into the band's buffer. Later lines lie over earlier ones, so the
 * golden grid comes out on top.
 */
#include "Source/Document/Grids.h"

#include "Platform/Drawing/CoreGraphics.h"
#include "Source/Document/Picture.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/DocumentView/Overlays/GoldenGrid.h"
#include "Source/DocumentView/Overlays/GridOverlay.h"
#include "Source/DocumentView/Overlays/LayoutGrid.h"

namespace {

// Lines of the drawing grid that cross a part of the picture.
void AddDrawingGrid(const grid_def& grid, const Rect& clip, std::vector<GridLine>& lines) {
    constexpr int16_t kBoth = 1, kUpright = 2, kLevel = 3, kDots = 4;
    // Gives the grid places in [from, to). With offset 3, spacing 10, from 25 and to 50, the start
    // is floor(22 / 10) * 10 + 3 = 23, which is skipped, and 33 and 43 are kept. A spacing of zero
    // or less gives none, as the loop would never end.
    const auto places = [](float offset, float spacing, int from, int to) {
        std::vector<double> made;
        if (!(spacing > 0)) return made;
        for (double at = std::floor((from - offset) / spacing) * spacing + offset; at < to; at += spacing)
            if (at >= from) made.push_back(at);
        return made;
    };
    const std::vector<double> across = places(grid.offset_x, grid.spacing_x, clip.left, clip.right);
    const std::vector<double> down = places(grid.offset_y, grid.spacing_y, clip.top, clip.bottom);
    if (grid.kind == kBoth || grid.kind == kLevel)
        for (const double y : down)
            lines.push_back({double(clip.left), y, double(clip.right), y, grid.line_color});
    if (grid.kind == kBoth || grid.kind == kUpright)
        for (const double x : across)
            lines.push_back({x, double(clip.top), x, double(clip.bottom), grid.line_color});
    // A dot is a line whose ends are the same; Draw gives it its width.
    if (grid.kind == kDots)
        for (const double y : down)
            for (const double x : across)
                lines.push_back({x, y, x, y, grid.line_color});
}

class BandDrawing {
public:
    // Draws straight into the caller's pixels, four bytes each and rows without padding. The area
    // and the band are kept by reference, so they and the buffer must outlive this object.
    BandDrawing(const UmbrEditArea& area, uint32_t* pixels, const Rect& band) : area(area), band(band) {
        const auto width = static_cast<size_t>(RectWidthOf(band)), height = static_cast<size_t>(RectHeightOf(band));
        const CGColorSpaceRef space = CGColorSpaceCreateDeviceRGB();
        context = CGBitmapContextCreate(pixels, width, height, 8, 4 * width, space, kCGImageAlphaNoneSkipFirst);
        CGColorSpaceRelease(space);
        FlipContext(context);
        CGContextSetLineWidth(context, 1);
    }
    ~BandDrawing() { CGContextRelease(context); }
    BandDrawing(const BandDrawing&) = delete;
    BandDrawing& operator=(const BandDrawing&) = delete;

    void Draw(const GridLine& line) const {
        // Whether a line is upright or level is judged after the mapping, as a turned page can
        // make a level line upright or slanted. Slanted lines are left where they fall.
        CGPoint ends[2] = {Shown(line.x0, line.y0), Shown(line.x1, line.y1)};
        // Level and upright lines cover whole pixels, a dot one.
        const bool upright = ends[0].x == ends[1].x, level = ends[0].y == ends[1].y;
        for (CGPoint& end : ends) {
            // A stroke one wide covers whole pixels only when centred on them: 12.3 becomes 12.5,
            // which fills 12 to 13. At 12.0 it would smear over two.
            if (upright) end.x = std::floor(end.x) + 0.5f;
            if (level) end.y = std::floor(end.y) + 0.5f;
        }
        // A line without length leaves no mark with the default butt caps, so a dot at 12.5 is
        // drawn from 12 to 13.
        if (upright && level) ends[0].x -= 0.5f, ends[1].x += 0.5f;
        // Takes one byte of the colour as 0 to 1: for 0xFF8000, shift 16 gives 1, shift 8 gives
        // 128 / 255 and shift 0 gives 0.
        const auto part = [&](int shift) { return static_cast<float>(line.color >> shift & 0xFF) / 255; };
        CGContextSetRGBStrokeColor(context, part(16), part(8), part(0), line.opacity / 100.0f);
        CGContextStrokeLineSegments(context, ends, 2);
    }

private:
    // Rounds to the nearest Fixed step, maps to the window, and makes the result relative to the
    // band's corner, where the buffer begins.
    CGPoint Shown(double x, double y) const {
        const Fixed picture[2] = {static_cast<Fixed>(std::floor(x * kFixedOne + 0.5)),
                                  static_cast<Fixed>(std::floor(y * kFixedOne + 0.5))};
        Fixed window[2];
        area.picture_fixed_to_window_fixed(picture, window);
        return {window[0] / 65536.0f - band.left, window[1] / 65536.0f - band.top};
    }

    const UmbrEditArea& area;
    const Rect& band;
    CGContextRef context = nullptr;
};

} // namespace

void render_grid(const UmbrEditArea& area, uint32_t* buffer, const Rect& band) {
    const canvas& doc = *area.GetCanvas();
    std::vector<GridLine> lines;
    if (grid_tracing) {
        Rect shown;
        area.window_rect_to_picture_rect(&band, &shown);
        // One pixel more on each side keeps lines that rounding would drop at the band's edge; the
        // page then limits the result.
        InsetRect(&shown, -1, -1);
        const Rect whole = doc.whole();
        if (SectRect(&shown, &whole, &shown)) AddDrawingGrid(global_grid_definition, shown, lines);
    }
    // These two are not given the band; what lies outside it is cut off by the bitmap context.
    if (doc.layout_grid.on) AddLayoutGrid(doc, lines);
    if (doc.golden_grid.on) AddGoldenGrid(doc, lines);
    if (lines.empty()) return;
    const BandDrawing drawing(area, buffer, band);
    for (const GridLine& line : lines)
        drawing.Draw(line);
}
