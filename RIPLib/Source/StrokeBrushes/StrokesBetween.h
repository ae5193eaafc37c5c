// Whoever paints in the midst of a work that is to repeat to the bit has chance of his own, and a row of images.
#pragma once

#include "RIPLib/Source/BrushEngine/DyeFlow.h"
#include "RIPLib/Source/Raster/RasterLibrary.h"

#include <array>
#include <functional>

// As long as one lives, strokes take nothing from the random numbers that come next after it, nor from the hose's
// images, and leave nothing in the brushes.
class StrokesBetween {
public:
    explicit StrokesBetween(std::array<uint16_t, 3>& hose_sequence);
    ~StrokesBetween();
    void Stay() { stay_ = true; } // they belong to the work after all, and what comes next goes on from them
    StrokesBetween(const StrokesBetween&) = delete;
    StrokesBetween& operator=(const StrokesBetween&) = delete;

private:
    bool stay_ = false;
    const int32_t seed_, bristles_, brushes_;
    const std::function<void()> put_engines_back_;
    const bool going_;
    const RIP::RRandomData roundings_;
    std::array<uint16_t, 3>& hose_sequence_;
    const std::array<uint16_t, 3> images_;
    RandomBuffer::OwnChances water_;
    const RandomBuffer::OwnChances::Use use_{water_};
};
