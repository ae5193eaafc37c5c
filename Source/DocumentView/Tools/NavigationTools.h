// The tools that move the view, pick and pour colour, crop, and move the composition grids.
#pragma once

#include "Source/DocumentView/Tools/Tool.h"

// 7, 21 to 23 and 27 to 31.
std::unique_ptr<Tessary::Umbrane::Tools::CTool> MakeNavigationTool(int16_t id);
