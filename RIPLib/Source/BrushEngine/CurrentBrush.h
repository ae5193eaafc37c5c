// The settings with which the engine is painting.
#pragma once

#include "RIPLib/Source/BrushEngine/BrushDefinitionRecord.h"
#include "RIPLib/Source/BrushEngine/EngineContract.h"

inline const BrushDefinitionRecord& brush() { return *glbUmbrane.bdef; }

// How far the pen goes, at least, before a computed brush paints again.
inline float least_step() { return brush().radius * 0.25f * brush().boost; }
