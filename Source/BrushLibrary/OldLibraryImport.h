// Brush libraries of earlier versions, which are resource files.
#pragma once

#include "Platform/Basics/Files.h"

#include <string>

// Makes a file a library among the user's content. Answers its name, or an empty one when the file can't be read.
std::string import_brush_library(const FSSpec& file);
// The same for a file that the user chooses; empty too when he doesn't.
std::string ImportBrushLibrary();
