// The settings with which the engine is painting.
#pragma once

#include "RIPLib/Source/BrushEngine/BrushDefinitionRecord.h"
#include "RIPLib/Source/BrushEngine/EngineContract.h"

inline const BrushDefinitionRecord& brush() { return *glbUmbrane.bdef; }
