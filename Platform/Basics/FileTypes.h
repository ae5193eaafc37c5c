// What name extensions and first bytes stand for which file types.
#pragma once

#include "Platform/Basics/Files.h"

#include <string_view>

// For the program, which goes by names: a type that it knows stays; any other is replaced by the type of the name's
// extension, if there is one.
void GetFileTypeFromExt(const unsigned char* name, OSType& type);
void GetFileTypeFromExt(const FSRef* file, OSType& type);
// Null for a type that the program doesn't know, an empty text where it has no long form.
const char* GetExtFromFileType(OSType type, bool longForm);

// For files that have no type stored with them: 0 for what only the program knows.
OSType TypeFromContents(std::string_view firstBytes);
OSType TypeFromExtension(std::string_view extension);
bool IsTypeToldByFiles(OSType type);
