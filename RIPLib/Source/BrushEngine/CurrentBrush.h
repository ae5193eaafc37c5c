// The settings with which the engine is painting.
#pragma once

#include "RIPLib/Source/BrushEngine/BrushDefinitionRecord.h"
#include "RIPLib/Source/BrushEngine/EngineContract.h"

#include <algorithm>

inline const BrushDefinitionRecord& brush() { return *glbUmbrane.bdef; }

// Computed brushes space their steps by it: a bending head can't follow longer ones.
inline float stepping_radius() {
    constexpr float kLongest = 100;
    return brush().is_deformable_brush() ? std::min(brush().radius, kLongest) : brush().radius;
}

// How far the pen goes, at least, before a computed brush paints again.
inline float least_step() { return stepping_radius() * 0.25f * brush().boost; }
