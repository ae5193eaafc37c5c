// The brush that paints now.
#pragma once

#include "RIPLib/Source/BrushEngine/BrushDefinitionRecord.h"

struct BrushDefinition : BrushDefinitionRecord {};

extern BrushDefinition bdef;
extern BrushDefinition built_bdef; // as it was when its dabs were built
