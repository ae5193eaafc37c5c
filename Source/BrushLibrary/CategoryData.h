// The file in which a category of brushes remembers the variant that was used last in it.
#pragma once

#include "Source/BrushLibrary/ContentPaths.h"

std::string category_data(const std::string& variant); // what the file says
// Both answer false when the file can't be had; damage is reported.
bool save_category_data_file(const BrushKeys& brush);
bool open_category_data_file(const BrushKeys& category, std::string& variant);
