// A folder's pictures side by side, each with its preview, name and size.
#pragma once

#include "Platform/Basics/Files.h"

#include <span>
#include <vector>

// Shows the files of these types and answers the chosen ones: one at most unless `several` may be.
std::vector<FSSpec> browser(int16_t vRefNum, int32_t dirID, std::span<const OSType> types, bool several);
