// Paints the clone source with strokes that follow its contours, level by level from coarse to fine.
#pragma once

#include "Source/ToneEffects/PaintedEffects.h"
#include "Source/autopainting/Styles.h"

// What a level's numbers come to for one radius. Lengths are in pixels.
struct SmartStrokeRules {
    double average, shortest, longest, randomness;
    int gradient;
    std::optional<double> details; // strokes that find no contour within this share of their length are left out

    SmartStrokeRules(const SmartStrokesLevel& level, double radius, bool drops, int width, int height);
};

class ContourWalker {
public:
    explicit ContourWalker(const LightMap& light) : light_(light) {}
    // A point for every pixel of the way; empty for a stroke that is left out.
    const std::vector<BrushSavePnt>& Walk(double x, double y, const SmartStrokeRules& rules);

private:
    const LightMap& light_;
    LightMap::Slope slope_; // the last one found
    std::vector<BrushSavePnt> points_;
};

// Into the current drawing target; how many strokes were painted. Without a style, with the current brush until the
// user stops it. A script knows how many there were at `most`.
int32_t DoSmartStrokes(const SmartStrokesStyle* style, std::optional<int32_t> most);
