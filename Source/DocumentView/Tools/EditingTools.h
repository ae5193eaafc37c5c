// The tools for selections, shapes, paths and text.
#pragma once

#include "Source/DocumentView/Tools/Tool.h"

// 2 to 6, 8 to 18 and 32.
std::unique_ptr<Tessary::Umbrane::Tools::CTool> MakeEditingTool(int16_t id);
