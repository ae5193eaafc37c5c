/*
 * Builds the layout grid's lines around (0, 0) in picture pixels and appends them to the caller's
 * vector; PlaceLines then turns the new ones and moves them to the grid's place.
 */
#include "Source/DocumentView/Overlays/LayoutGrid.h"

#include "Source/Document/Picture.h"
#include "Source/DocumentView/Overlays/Grids.h"

#include <numbers>

double grid_angle(double radians) {
    constexpr double kTurn = 2 * std::numbers::pi;
    return std::isfinite(radians) ? radians - kTurn * std::floor(radians / kTurn) : 0;
}

void PlaceLines(const canvas& doc, double x, double y, double angle, std::span<GridLine> lines) {
    const double left = (x + 0.5) * doc.width, top = (y + 0.5) * doc.height;
    const double c = std::cos(angle), s = std::sin(angle);
    const auto place = [&](double& h, double& v) {
        // Kept apart, because the next line still needs the old h.
        const double turned = c * h - s * v;
        v = top + s * h + c * v;
        h = left + turned;
    };
    for (GridLine& line : lines) {
        place(line.x0, line.y0);
        place(line.x1, line.y1);
    }
}

void AddLayoutGrid(const canvas& doc, std::vector<GridLine>& lines) {
    const LayoutGridParam& grid = doc.layout_grid;
    const double w = doc.width * grid.width_size / 200, h = doc.height * grid.height_size / 200;
    const size_t first = lines.size();
    for (int i = 0; grid.show_lines && i <= grid.columns; ++i) {
        // Runs from -w to w: 4 columns give five lines at -w, -w/2, 0, w/2 and w. The max keeps 0
        // columns from dividing by zero.
        const double x = w * (2.0 * i / std::max<int>(grid.columns, 1) - 1);
        lines.push_back({x, -h, x, h, grid.lines_color, grid.opacity});
    }
    for (int i = 0; grid.show_divisions && i <= grid.rows; ++i) {
        const double y = h * (2.0 * i / std::max<int>(grid.rows, 1) - 1);
        lines.push_back({-w, y, w, y, grid.divisions_color, grid.opacity});
    }
    PlaceLines(doc, grid.position_x, grid.position_y, grid.angle, std::span(lines).subspan(first));
}
