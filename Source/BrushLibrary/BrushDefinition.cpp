#include "Source/BrushLibrary/BrushDefinition.h"

BrushDefinition bdef;
BrushDefinition built_bdef;
