// Writing finished records as a resource file.
#pragma once

#include "Tools/ResourceMaker/Records.h"

#include <span>

// False when the file can't hold or take them.
bool WriteResourceFile(const std::string& path, std::span<const Record> records, OSType type, OSType creator);
