// Makes regions from spans, for the shapes that drawing fills.
#pragma once

#include "Platform/Drawing/Regions.h"

#include <utility>

// Bands come from top to bottom, spans from left to right. Equal neighbours are joined.
class RegionBuilder {
public:
    void beginBand(int top, int bottom);
    void addSpan(int left, int right);
    Region take();

    std::vector<Rect> takeRects();
    // Rectangles that are in order already.
    Region adopt(std::vector<Rect> rects);

private:
    void closeBand();

    std::vector<Rect> rects_;
    size_t previous_ = 0; // where the last finished band starts
    size_t band_ = 0;     // where the open band starts
    int top_ = 0;
    int bottom_ = 0;
};
