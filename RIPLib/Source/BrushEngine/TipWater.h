// What the size of a tip makes of the water and dye that its settings name: these fit a usual size.
#pragma once

#include "RIPLib/Source/BrushEngine/BrushDefinitionRecord.h"

// Shares of the brush's own.
struct TipWash {
    float dye = 1, water = 1;
};

// Water runs some pixels beyond a dab, however small it is.
TipWash wash_of_dab(const BrushDefinitionRecord&);
// Of the water of a brush that floods: on a thin line it would cover the page.
float held_by_line(const BrushDefinitionRecord&);
