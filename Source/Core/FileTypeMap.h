// What name extensions stand for which file types.
#pragma once

#include "Platform/Basics/Files.h"

// A type of the map stays; any other is replaced by the type of the name's extension, if there is one.
void GetFileTypeFromExt(const unsigned char* name, OSType& type);
void GetFileTypeFromExt(const FSRef* file, OSType& type);
// Null for a type that is not in the map, an empty text where it has no long form.
const char* GetExtFromFileType(OSType type, bool longForm);
