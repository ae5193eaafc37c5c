// A folder's pictures side by side, each with its preview, name and size.
#pragma once

#include "Platform/Basics/Files.h"

#include <span>

// Shows the files of these types. False when none was chosen.
bool browser(int16_t vRefNum, int32_t dirID, std::span<const OSType> types, FSSpec* file);
