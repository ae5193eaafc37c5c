/*
 * Starts the engine, then the strokes only if that succeeded, and estimates a dab's area.
 */
#include "Source/strokes/BrushStartUp.h"

#include "RIPLib/Source/BrushEngine/EngineContract.h"
#include "RIPLib/Source/Raster/RasterLibrary.h"
#include "Source/BrushLibrary/BrushDefinition.h"
#include "Source/strokes/StrokeLibrary.h"

#include <numbers>

bool brush_init() { return BrushEngine_brush_init(*RIP_instance()) && init_stroke(); }

float get_brush_area() {
    constexpr double kFullness[] = {1, 0.25, 0.5, 0.5, 0.75}; // by the profile
    const auto profile = static_cast<size_t>(bdef.profile);
    // Radius 10 with profile 1 counts as 2.5, so about 19.6 square pixels at thinness 1. Profiles
    // beyond the table count in full.
    const double radius = bdef.painted_radius() * (profile < std::size(kFullness) ? kFullness[profile] : 1);
    return static_cast<float>(radius * radius * std::numbers::pi * bdef.thinness);
}
