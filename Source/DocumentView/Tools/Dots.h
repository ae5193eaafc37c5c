// What a brush leaves where the pen only touches the page.
#pragma once

#include "RIPLib/Source/BrushEngine/BrushState.h"

namespace Tessary::Umbrane::Tools {

void DrawDotOfRibbon(const BrushSavePnt& middle);
// After the first point, which for some brushes paints too little, or nothing.
void FinishDot(const BrushSavePnt& place);

} // namespace Tessary::Umbrane::Tools
