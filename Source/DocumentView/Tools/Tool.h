// The current tool.
#pragma once

#include "Platform/Basics/Types.h"

namespace ToolNumber {
enum : int16_t { Text = 13, TextDirect = 14 };
}

namespace Tessary::Umbrane::Tools {
class CToolSelector {
public:
    static CToolSelector& Instance();
    int16_t CurrentTool() const;
};
} // namespace Tessary::Umbrane::Tools
