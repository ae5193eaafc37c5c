// Brush libraries of earlier versions, which are resource files.
#pragma once

#include "Platform/Basics/Files.h"
#include "Source/BrushLibrary/ContentPaths.h"

#include <span>
#include <string>

// Makes a file a library among the user's content. Answers its name, or an empty one after a message when the file
// can't be read.
std::string import_brush_library(const FSSpec& file);
// The same for a file that the user chooses; empty too when he doesn't.
std::string ImportBrushLibrary();
// Makes a variant of the user's from a record of such a file, unless there is one of that name. False when it can't be
// written.
bool assure_variant(const BrushKeys& brush, std::span<const uint8_t> record);
