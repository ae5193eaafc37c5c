// Smooth filling of flattened paths, and the outlines of strokes.
#pragma once

#include "Platform/Basics/Types.h"

#include <functional>
#include <span>
#include <vector>

struct PathPoint {
    float x = 0;
    float y = 0;
};

struct Contour {
    std::vector<PathPoint> points;
    bool closed = false;
};

// Coverage from 0 to 255 of `count` pixels from (x, y).
using CoverageRow = std::function<void(int x, int y, int count, const uint8_t* coverage)>;

// Calls `row` for each row of the clip that the path touches. Pixel (x, y) covers x to x + 1 and y to y + 1, y
// downwards.
void FillContours(std::span<const Contour> contours, const Rect& clip, bool evenOdd, bool smooth,
                  const CoverageRow& row);

enum class StrokeCap { butt, round, square };
enum class StrokeJoin { miter, round, bevel };
// The outline of a stroke, to be filled by the non-zero rule.
std::vector<Contour> StrokeContours(std::span<const Contour> contours, float width, StrokeCap cap, StrokeJoin join);
