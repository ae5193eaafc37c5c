/*
 * Gathers the lines of the grids in picture pixels and draws them into a band of window pixels,
 * and keeps a document's own grids in place when its picture is padded, flipped or turned.
 * render_grid sends perspective lines straight to BandDrawing, while plain, layout and golden
 * lines collect in one vector and are drawn in that order. PadGrids and RotateGrids take width and
 * height as the new sizes, so these must be set before the calls.
 */
#include "Source/DocumentView/Overlays/Grids.h"

#include "Platform/Basics/Rounding.h"
#include "Source/Core/Rectangles.h"
#include "Source/Document/Picture.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/DocumentView/Overlays/GoldenGrid.h"
#include "Source/DocumentView/Overlays/GridOverlay.h"
#include "Source/DocumentView/Overlays/LayoutGrid.h"
#include "Source/DocumentView/Overlays/PerspectiveGrid.h"
#include "Source/Text/Geometry/SmoothLine.h"

namespace {

// Lines of the drawing grid that cross a part of the picture.
void AddDrawingGrid(const grid_def& grid, const Rect& clip, std::vector<GridLine>& lines) {
    constexpr int16_t kBoth = 1, kUpright = 2, kLevel = 3, kDots = 4;
    // Begins with the last line at or before from and leaves out what lies ahead of it. With
    // offset 5, spacing 12 and from 10 the walk starts at 5 but keeps 17, 29 and so on, up to but
    // not including to.
    const auto places = [](float offset, float spacing, int from, int to) {
        std::vector<double> made;
        // Written so that NaN fails too; a spacing of 0 would never reach the end.
        if (!(spacing >= 1)) return made;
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
    if (grid.kind == kDots)
        for (const double y : down)
            for (const double x : across)
                lines.push_back({x, y, x, y, grid.line_color});
}

class BandDrawing {
public:
    BandDrawing(const canvas& doc, uint32_t* pixels, const Rect& band)
        : doc(doc), band(band), clip(0, 0, RectHeightOf(band), RectWidthOf(band)) {
        target.Init(static_cast<int16_t>(clip.bottom), static_cast<int16_t>(clip.right),
                    reinterpret_cast<CPixel*>(pixels));
        pen.SetContext(&target, &clip);
    }

    void Draw(const GridLine& line) {
        const auto [x0, y0] = Shown(line.x0, line.y0);
        const auto [x1, y1] = Shown(line.x1, line.y1);
        // A dot comes as a line without length. Both ends pass through the same sums, so they
        // compare equal, and it is drawn one pixel long.
        const bool dot = x0 == x1 && y0 == y1;
        pen.LineTo(x0, y0, dot ? x1 + 1 : x1, y1, kFixedOne * static_cast<float>(line.opacity) / 100, line.color);
    }

private:
    std::pair<float, float> Shown(double x, double y) const {
        const auto fixed = [](double value) { return Truncate(std::floor(value * kFixedOne + 0.5)); };
        const Fixed picture[2] = {fixed(x), fixed(y)};
        double window[2];
        doc.transforms.picture_fixed_to_window_real64(picture, window);
        return {static_cast<float>(window[0] / kFixedOne - band.left),
                static_cast<float>(window[1] / kFixedOne - band.top)};
    }

    const canvas& doc;
    const Rect& band;
    const CRect clip;
    CPicture target;
    CAALine pen;
};

} // namespace

void render_grid(const UmbrEditArea& area, uint32_t* buffer, const Rect& band) {
    const canvas& doc = *area.GetCanvas();
    BandDrawing drawing(doc, buffer, band);
    std::vector<GridLine> lines;
    if (grid_tracing) {
        Rect shown;
        const Rect around = inset_rect(band, -2, -2); // the soft sides of lines
        area.window_rect_to_picture_rect(&around, &shown);
        // AddDrawingGrid leaves out a line on the right or bottom edge, so the part grows by one
        // picture pixel.
        InsetRect(&shown, -1, -1);
        const Rect whole = doc.whole();
        if (global_grid_definition.perspective)
            enumerate_perspective_grid_lines(doc, shown, [&](const GridLine& line) { drawing.Draw(line); });
        else if (SectRect(&shown, &whole, &shown))
            AddDrawingGrid(global_grid_definition, shown, lines);
    }
    if (doc.layout_grid.on) AddLayoutGrid(doc, lines);
    if (doc.golden_grid.on) AddGoldenGrid(doc, lines);
    for (const GridLine& line : lines)
        drawing.Draw(line);
}

// --- Following the picture

namespace {

// They keep their sizes in pixels.
void ResizeGrids(canvas& doc, double kept_width, double kept_height) {
    // Layout sizes are percentages of the picture. When 400 pixels become 800, a width_size of 100
    // turns into 50, which is still 400 pixels.
    const double across = kept_width / doc.width, down = kept_height / doc.height;
    if (doc.golden_grid.on) doc.golden_grid.size *= doc.golden_grid.orientation % 2 == 0 ? across : down;
    LayoutGridParam& layout = doc.layout_grid;
    if (!layout.on) return;
    layout.width_size *= across;
    layout.height_size *= down;
    if (layout.width_size != layout.height_size) layout.equal_sizes = false;
}

template <typename Change>
void ChangeGrids(canvas& doc, Change change) {
    if (doc.golden_grid.on) {
        change(doc.golden_grid);
        update_golden_grid_controls(true);
    }
    if (doc.layout_grid.on) {
        change(doc.layout_grid);
        update_layout_grid_controls(true);
    }
}

} // namespace

// Positions count from the middle, with the edges at -0.5 and 0.5. With 100 pixels added at the
// left of 100, position 0 becomes (50 + 100) / 200 - 0.5 = 0.25, which is the old middle at pixel
// 150.
void canvas::PadGrids(int top, int left, int bottom, int right) {
    const int old_width = width - left - right, old_height = height - top - bottom;
    ResizeGrids(*this, old_width, old_height);
    ChangeGrids(*this, [&](auto& grid) {
        grid.position_x = (old_width * (grid.position_x + 0.5) + left) / width - 0.5;
        grid.position_y = (old_height * (grid.position_y + 0.5) + top) / height - 0.5;
    });
}

void canvas::FlipGrids(bool horizontal) {
    // Only orientations 0 to 7 are changed. Neither 4 nor 6 touches the lowest bit, so the size
    // goes on counting by the same side.
    if (golden_grid.on && golden_grid.orientation >> 3 == 0)
        golden_grid.orientation = static_cast<int8_t>(golden_grid.orientation ^ (horizontal ? 4 : 6));
    ChangeGrids(*this, [horizontal](auto& grid) {
        (horizontal ? grid.position_x : grid.position_y) *= -1;
        grid.angle = grid_angle(-grid.angle); // in a mirror it turns the other way
    });
}

void canvas::RotateGrids(double radians, int old_width, int old_height) {
    ResizeGrids(*this, old_width, old_height);
    ChangeGrids(*this, [&](auto& grid) {
        // Turned in pixels, as the two relative scales differ. For a quarter turn from 400 by 200
        // to 200 by 400, position_x 0.25 is x = 100, which becomes position_y -100 / 400 = -0.25.
        const double x = grid.position_x * old_width, y = grid.position_y * old_height;
        grid.position_x = (x * std::cos(radians) + y * std::sin(radians)) / width;
        grid.position_y = (y * std::cos(radians) - x * std::sin(radians)) / height;
        grid.angle = grid_angle(grid.angle - radians); // theirs goes with the clock
    });
}
