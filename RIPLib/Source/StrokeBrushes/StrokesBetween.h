// Whoever paints in the midst of a work that is to repeat to the bit has chance of his own, and a row of images.
#pragma once

#include "RIPLib/Source/BrushEngine/DyeFlow.h"
#include "RIPLib/Source/BrushEngine/ImageHose.h"
#include "RIPLib/Source/Raster/RasterLibrary.h"

// As long as one lives, strokes take nothing from the random numbers that come next after it, nor from the hose's
// images.
class StrokesBetween {
public:
    explicit StrokesBetween(const StructuredCloneParams& hose);
    ~StrokesBetween();
    StrokesBetween(const StrokesBetween&) = delete;
    StrokesBetween& operator=(const StrokesBetween&) = delete;

private:
    const int32_t seed_, bristles_, brushes_;
    const bool going_;
    const RIP::RRandomData roundings_;
    const StructuredCloneParams hose_;
    const uint16_t images_[3];
    RandomBuffer::OwnChances water_;
    const RandomBuffer::OwnChances::Use use_{water_};
};
