/*
 * Finds where a turned and scaled rectangle lands and which place in the source belongs to each
 * covered pixel. The bounds and the spans both start from the same four corners, so they agree on
 * the outline. Everything is measured from the rectangle's middle, which lands at (h, v), and the
 * spans undo the turn that the corners apply.
 */
#include "RIPLib/Source/BrushEngine/ClipRotation.h"
#include "RIPLib/Source/BrushEngine/EngineMath.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

// 1/256 in 16.16. The spans divide by the size, so a scale of 0 is raised to this.
constexpr Fixed kLeastScale = 256;

// Rows count downwards, so a quarter turn, 0x4000, with c = 0 and s = 1 takes (x, 0) to (0, -x),
// which is up.
struct Turn {
    double c, s;
    explicit Turn(uint16_t angle) {
        const double radians = angle / 65536.0 * 2 * std::numbers::pi;
        c = std::cos(radians);
        s = std::sin(radians);
    }
};

} // namespace

void TurnedClip::corners(Corner out[4]) const {
    const Turn turn(angle);
    const double size = std::max(scale, kLeastScale) / 65536.0;
    const double x = (item.right - item.left) / 2.0 * size, y = (item.bottom - item.top) / 2.0 * size;
    const Corner unturned[4] = {{-x, -y}, {x, -y}, {x, y}, {-x, y}};
    for (int i = 0; i < 4; ++i)
        out[i] = {h / 65536.0 + turn.c * unturned[i].x + turn.s * unturned[i].y,
                  v / 65536.0 + turn.c * unturned[i].y - turn.s * unturned[i].x};
}

Rect TurnedClip::bounds() const {
    Corner c[4];
    corners(c);
    const auto [left, right] = std::minmax({c[0].x, c[1].x, c[2].x, c[3].x});
    const auto [top, bottom] = std::minmax({c[0].y, c[1].y, c[2].y, c[3].y});
    return {trueround(top), trueround(left), trueround(bottom), trueround(right)};
}

void TurnedClip::for_each_span(const Rect& area, const std::function<void(const Span&)>& lay) const {
    Corner c[4];
    corners(c);
    const Turn turn(angle);
    const double size = std::max(scale, kLeastScale) / 65536.0;
    const double middle_x = (item.left + item.right) / 2.0, middle_y = (item.top + item.bottom) / 2.0;
    for (int row = area.top; row < area.bottom; ++row) {
        // Where the row's middle line crosses the edges.
        const double y = row + 0.5;
        double left = 1e9, right = -1e9;
        for (int i = 0; i < 4; ++i) {
            const Corner &a = c[i], &b = c[(i + 1) % 4];
            // Level edges are skipped here, which would otherwise divide by zero, and a corner
            // lying on the line isn't counted twice.
            if ((a.y <= y) == (b.y <= y)) continue;
            const double x = a.x + (b.x - a.x) * (y - a.y) / (b.y - a.y);
            left = std::min(left, x);
            right = std::max(right, x);
        }
        // Rounding keeps the pixels whose centres are inside: a crossing at 2.3 starts at pixel 2,
        // one at 2.6 at pixel 3.
        const int first = std::max<int>(longtrueround(left), area.left);
        const int end = std::min<int>(longtrueround(right), area.right);
        if (left > right || first >= end) continue;
        // Back into the source.
        const double dx = first + 0.5 - h / 65536.0, dy = y - v / 65536.0;
        // The turn reversed and divided by the size: at scale 2 and angle 0 each step is half a
        // source pixel.
        lay({.row = row,
             .column = first,
             .count = end - first,
             .x = to_fixed(middle_x + (turn.c * dx - turn.s * dy) / size),
             .y = to_fixed(middle_y + (turn.s * dx + turn.c * dy) / size),
             .step_x = to_fixed(turn.c / size),
             .step_y = to_fixed(turn.s / size)});
    }
}
