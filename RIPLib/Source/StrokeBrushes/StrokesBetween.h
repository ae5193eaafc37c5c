// Whoever paints in the midst of a work that is to repeat to the bit has chance of his own.
#pragma once

#include "RIPLib/Source/BrushEngine/DyeFlow.h"
#include "RIPLib/Source/Raster/RasterLibrary.h"

// As long as one lives, strokes take nothing from the random numbers that come next after it.
class StrokesBetween {
public:
    StrokesBetween();
    ~StrokesBetween();
    StrokesBetween(const StrokesBetween&) = delete;
    StrokesBetween& operator=(const StrokesBetween&) = delete;

private:
    const int32_t seed_, bristles_, brushes_;
    const bool going_;
    const RIP::RRandomData roundings_;
    RandomBuffer::OwnChances water_;
    const RandomBuffer::OwnChances::Use use_{water_};
};
