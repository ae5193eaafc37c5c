/*
 * Turns the golden grid settings of a document into coloured line segments and appends them to the
 * caller's list. The figure is first built in its own space, phi wide and 1 high, where each cut
 * takes a square off the rectangle that the cut before it left and can add a quarter turn of the
 * spiral. The segments of this call are then scaled around zero, turned upright or mirrored as the
 * orientation asks, and handed to PlaceLines with the position and angle.
 */
#include "Source/DocumentView/Overlays/GoldenGrid.h"

#include "Source/Document/Picture.h"
#include "Source/DocumentView/Overlays/Grids.h"
#include "Source/DocumentView/Overlays/LayoutGrid.h"

#include <numbers>

namespace {

constexpr double kPhi = std::numbers::phi;

// In a rectangle of phi by 1 whose first square is cut off at the left.
class GoldenCuts {
public:
    GoldenCuts(const GoldenGridParam& grid, std::vector<GridLine>& lines) : grid(grid), lines(lines) {}

    void Draw() {
        if (grid.show_grid) Frame();
        // The sides go left, top, right, bottom and round again, and each cut works on what the
        // last one left, so the order matters. With no levels only the frame and the axes remain.
        for (int i = 0; i < grid.levels; ++i)
            Cut(i % 4);
        if (!grid.show_axis) return;
        // They cross where the spiral ends.
        Add(0, 0, kPhi, 1, grid.axis_color);
        Add(1, 1, kPhi, 0, grid.axis_color);
    }

private:
    void Add(double x0, double y0, double x1, double y1, uint32_t color) {
        lines.push_back({x0, y0, x1, y1, color, grid.opacity});
    }
    void Frame() {
        for (const auto& [x0, y0, x1, y1] :
             {std::array<double, 4>{0, 0, kPhi, 0}, {kPhi, 0, kPhi, 1}, {0, 1, kPhi, 1}, {0, 0, 0, 1}})
            Add(x0, y0, x1, y1, grid.grid_color);
    }

    // Takes a square off the left, top, right or bottom of what is left.
    void Cut(int side) {
        // The first cut has s = 1 and leaves 0.618 by 1; the second has s = 0.618 and leaves 0.618
        // by 0.382.
        const double s = std::min(w, h);
        double centre_x = 0, centre_y = 0; // the corner around which its piece of the spiral turns
        switch (side) {
        case 0:
            // The centre is worked out before x and w change, since it belongs to the square being
            // cut off.
            centre_x = x + s, centre_y = y + s;
            x += s, w -= s;
            if (grid.show_grid) Add(x, y, x, y + h, grid.grid_color);
            break;
        case 1:
            centre_x = x, centre_y = y + s;
            y += s, h -= s;
            if (grid.show_grid) Add(x, y, x + w, y, grid.grid_color);
            break;
        case 2:
            centre_x = x + w - s, centre_y = y;
            w -= s;
            if (grid.show_grid) Add(x + w, y, x + w, y + h, grid.grid_color);
            break;
        default:
            centre_x = x + s, centre_y = y + h - s;
            h -= s;
            if (grid.show_grid) Add(x, y + h, x + w, y + h, grid.grid_color);
        }
        if (grid.show_spiral) Arc(centre_x, centre_y, s, side);
    }

    // Each side starts a quarter turn after the one before, so the arcs join: side 0 turns around
    // (1, 1) from (0, 1) to (1, 0), and side 1 starts at (1, 0) around (1, 0.618).
    void Arc(double centre_x, double centre_y, double radius, int side) {
        constexpr int kPieces = 16;
        constexpr double kQuarter = std::numbers::pi / 2;
        const auto at = [&](int i) {
            const double a = std::numbers::pi + kQuarter * (side + double(i) / kPieces);
            return std::pair{centre_x + radius * std::cos(a), centre_y + radius * std::sin(a)};
        };
        for (int i = 0; i < kPieces; ++i) {
            const auto from = at(i), to = at(i + 1);
            Add(from.first, from.second, to.first, to.second, grid.spiral_color);
        }
    }

    const GoldenGridParam& grid;
    std::vector<GridLine>& lines;
    double x = 0, y = 0, w = kPhi, h = 1; // what is left
};

} // namespace

void AddGoldenGrid(const canvas& doc, std::vector<GridLine>& lines) {
    const GoldenGridParam& grid = doc.golden_grid;
    // Lines already in the list belong to other callers and must not be moved below.
    const size_t first = lines.size();
    GoldenCuts(grid, lines).Draw();

    // Odd orientations stand upright; the four of each kind mirror one another.
    const bool upright = grid.orientation % 2 != 0;
    const bool mirrored =
        grid.orientation == 2 || grid.orientation == 3 || grid.orientation == 4 || grid.orientation == 5;
    const bool upsideDown = grid.orientation == 2 || grid.orientation == 3 || grid.orientation >= 6;
    const double longSide = (upright ? doc.height : doc.width) * grid.size / 100;
    const auto orient = [&](double& x, double& y) {
        // Centres the figure on zero: a long side of 1000 gives x from -500 to 500 and y from
        // about -309 to 309.
        x = (x / kPhi - 0.5) * longSide;
        y = (y - 0.5) * longSide / kPhi;
        // The swap comes before the mirroring, so that the signs apply to the final axes.
        if (upright) std::swap(x, y);
        if (mirrored) x = -x;
        if (upsideDown) y = -y;
    };
    // Taken only after drawing, because growing the vector may move its elements.
    const std::span own = std::span(lines).subspan(first);
    for (GridLine& line : own) {
        orient(line.x0, line.y0);
        orient(line.x1, line.y1);
    }
    PlaceLines(doc, grid.position_x, grid.position_y, grid.angle, own);
}
