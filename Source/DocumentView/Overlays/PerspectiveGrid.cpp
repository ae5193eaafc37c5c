/*
 * Turns the perspective settings of the global grid definition into line segments and hands them
 * one by one to the caller's draw function. Floor and wall are made of the same kind of strip: a
 * tile's edge is pushed back step by step towards the vanishing point, and its ends are then
 * joined. The strips are not clipped here, as the part in sight only sets how far the level lines
 * reach.
 */
#include "Source/DocumentView/Overlays/PerspectiveGrid.h"

#include "Source/Document/Picture.h"
#include "Source/DocumentView/Overlays/GridOverlay.h"
#include "Source/DocumentView/Overlays/Grids.h"

namespace {

using Draw = std::function<void(const GridLine&)>;

struct Place {
    double x, y;
};

// A strip of tiles that runs into the depth: its rungs, and the edge along their second ends, or along both.
void draw_strip(double rungs, bool both_edges, uint32_t colour, const Draw& draw,
                const std::function<std::pair<Place, Place>(int)>& rung) {
    const auto join = [&](Place a, Place b) { draw({a.x, a.y, b.x, b.y, colour}); };
    // There are no rungs when the spacing is larger than the picture's height, since rows is then
    // 0.
    if (rungs <= 0) return;
    const auto first = rung(0);
    auto last = first;
    for (int k = 0; k < rungs; ++k) {
        last = rung(k);
        join(last.first, last.second);
    }
    if (both_edges) join(last.first, first.first);
    join(last.second, first.second);
}

} // namespace

void enumerate_perspective_grid_lines(const canvas& doc, const Rect& shown, const Draw& draw) {
    grid_def& grid = global_grid_definition;
    const int width = doc.width, height = doc.height;
    // The first call uses up the reset flag and writes both points back to the shared definition.
    // A picture 800 wide and 600 high gets its horizon at 150 and its ground at 450.
    if (std::exchange(grid.persp_reset, 0)) {
        grid.persp_point1 = {static_cast<int16_t>(height / 4), static_cast<int16_t>(width / 4)};
        grid.persp_point2 = {static_cast<int16_t>(3 * (height / 4)), static_cast<int16_t>(3 * (width / 4))};
    }
    const double horizon = grid.persp_point1.v, vanishing = grid.persp_point1.h;
    const double ground = grid.persp_point2.v, wall = grid.persp_point2.h;
    const int spacing = grid.persp_spacing > 0 ? grid.persp_spacing : 10;
    const int rows = height / spacing, strips = 3 * (width / spacing);
    const double rungs = rows * (rows < 11 ? 3.5 : 2.5), eye = std::max(width / 2, 1); // its distance from the picture
    const uint32_t floor_colour = grid.persp_horizontal_color, wall_colour = grid.persp_vertical_color;
    const auto level = [&](double y) { draw({double{1} * shown.left, y, double{1} * shown.right, y, floor_colour}); };
    // A place of the picture, k tiles further in.
    const auto receded = [&](double x, double y, int k) {
        // At k = 0 the share is 1 and the place stays put. With a width of 800 and a spacing of
        // 20, eye is 400, so tile 20 has a share of 0.5 and lies halfway to the vanishing point.
        const double share = eye / (eye + k * spacing);
        return Place{vanishing + (x - vanishing) * share, horizon + (y - horizon) * share};
    };

    if (grid.persp_show_horizon) {
        level(horizon);
        draw({vanishing, horizon, vanishing, horizon + (ground > horizon ? -10 : 10), wall_colour});
        // When the floor is drawn, its nearest rungs already lie on this line.
        if (!grid.persp_show_horizontal) level(ground);
    }
    for (int i = -strips; grid.persp_show_horizontal && i < strips; ++i) {
        const int left = i * spacing + (width - spacing) / 2, right = i * spacing + (width + spacing) / 2;
        // Neighbouring strips share an edge, so only the first one draws both of its own.
        draw_strip(rungs, i == -strips, floor_colour, draw,
                   [&](int k) { return std::pair(receded(left, ground, k), receded(right, ground, k)); });
    }
    const int upwards = ground < horizon ? spacing : -spacing;
    for (int j = 0; grid.persp_show_vertical && j < strips; ++j) {
        const double foot = ground + j * upwards;
        draw_strip(rungs, j == 0, wall_colour, draw,
                   [&](int k) { return std::pair(receded(wall, foot, k), receded(wall, foot + upwards, k)); });
    }
}
